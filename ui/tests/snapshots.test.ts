import { expect, test } from "vitest";
import type { CloudWtfBackupSummary, LocalWtfBackup } from "../src/bridge/records";
import { client, FakeCore } from "./fake-core";
import { freshStores } from "./interface";

const onDisk = (id: string, changes: Partial<LocalWtfBackup>) =>
  ({ id, createdAt: 5, ...changes }) as LocalWtfBackup;
const stored = (id: string, changes: Partial<CloudWtfBackupSummary>) =>
  ({ id, flavor: "retail", flavorDir: "_retail_", originalTs: 3, ...changes }) as CloudWtfBackupSummary;

test("a snapshot on the disk and in the cloud is one row, other flavors show only when asked for", async () => {
  await freshStores();
  const { labelOf, mergeBackups } = await import("../src/state/backups/snapshots");
  const local = [
    onDisk("a", { cloudId: "c1", label: "before_patch_12_1__" }),
    onDisk("b", { sha256: "2" }),
    onDisk("c", { sha256: "9", label: "패치 전_1" }),
  ];
  const cloud = [
    stored("c1", { sha256: "1" }),
    stored("c2", { sha256: "2", flavor: "classic", flavorDir: "_classic_" }),
    stored("c3", { sha256: "2" }),
    stored("c4", { sha256: "4", flavor: "classic", flavorDir: "_classic_" }),
  ];
  const rows = (scope: "client" | "all") =>
    mergeBackups(local, cloud, client("Retail"), scope).map((row) => [row.key, row.cloud?.id]);
  const ofClient = [
    ["local:a", "c1"],
    ["local:b", "c3"],
    ["local:c", undefined],
  ];
  expect(rows("client")).toEqual(ofClient);
  expect(rows("all")).toEqual([...ofClient, ["cloud:c2", "c2"], ["cloud:c4", "c4"]]);
  expect(mergeBackups(local, [], client("Retail"), "all").map(labelOf)).toEqual([
    "before patch 12 1",
    "snapshot",
    "패치 전_1",
  ]);
});

test("while the server is away, its snapshots of last time are listed, and none counts as lost", async () => {
  const core = new FakeCore();
  const user = { id: "7", battletag: "Lantern#1" };
  core.config.authSession = { user } as never;
  const backup = onDisk("a", { cloudId: "c1", sha256: "1" });
  core.answers.list_wtf_backups = () => [backup];
  let unsyncedMeanwhile: unknown;
  core.answers.list_cloud_wtf_backups = () => {
    unsyncedMeanwhile = snapshots.unsynced.value;
    return { backups: [stored("c2", { sha256: "2" })], totalBytes: 9 };
  };
  await freshStores(core);
  const { loadLocalBackups, cloud } = await import("../src/state/backups/stored");
  const snapshots = await import("../src/state/backups/snapshots");
  const kept = () => snapshots.rows.value.map((row) => [row.key, snapshots.isInCloud(row)]);
  await loadLocalBackups(core.clients[0]!);
  expect(unsyncedMeanwhile).toEqual([]); // it may have been saved there just now
  expect(kept()).toEqual([
    ["local:a", false], // deleted there
    ["cloud:c2", true],
  ]);

  core.answers.list_cloud_wtf_backups = () => Promise.reject("Failed reaching Tallowick Cloud: x");
  cloud.forget(); // as after a start
  await loadLocalBackups(core.clients[0]!);
  expect(cloud.problem.value).not.toBe("");
  expect(kept()).toEqual([
    ["local:a", true],
    ["cloud:c2", true],
  ]);
  expect(snapshots.unsynced.value).toEqual([]);
});
