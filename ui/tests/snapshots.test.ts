import { expect, test } from "vitest";
import type { CloudWtfBackupSummary, LocalWtfBackup } from "../src/bridge/records";
import { client } from "./fake-core";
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
    onDisk("c", { sha256: "9" }),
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
    "snapshot",
  ]);
});
