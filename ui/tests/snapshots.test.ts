import { expect, test, vi } from "vitest";
import type { CloudWtfBackupSummary, LocalWtfBackup } from "../src/bridge/records";
import { client, FakeCore } from "./fake-core";
import { freshStores, later, settled } from "./interface";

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

test("a snapshot tells whose settings it has, and that the game has not written the newest ones", async () => {
  const core = new FakeCore();
  core.answers.is_wow_running = () => true;
  core.answers.create_wtf_backup = () => onDisk("a", { sizeBytes: 1 });
  const { clients, toast } = await freshStores(core);
  const { createSnapshot } = await import("../src/state/backups/snapshots");
  await createSnapshot();
  expect(toast.lines.value.join()).toMatch(/^Saved WTF snapshot.*writes its settings at logout or \/reload/);

  const { otherClientOf } = await import("../src/pages/backups/snapshots");
  clients.open([{ ...client("Retail"), flavor: "retail" }]);
  const nameOf = (clientName: string) =>
    otherClientOf({ key: "", local: null, cloud: stored("c", { clientName }), createdAt: 0 });
  expect(["Retail", "Retail: Midnight", "", "Retail (SSD)"].map(nameOf)).toEqual([
    "",
    "",
    "",
    "Retail (SSD)",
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
  expect(unsyncedMeanwhile).toEqual([]); // it may just have been uploaded
  expect(kept()).toEqual([
    ["local:a", false], // it was deleted in the cloud
    ["cloud:c2", true],
  ]);

  core.answers.list_cloud_wtf_backups = () => Promise.reject("Failed reaching Tallowick Cloud: x");
  cloud.forget(); // the same as after a start
  await loadLocalBackups(core.clients[0]!);
  expect(cloud.problem.value).not.toBe("");
  expect(kept()).toEqual([
    ["local:a", true],
    ["cloud:c2", true],
  ]);
  expect(snapshots.unsynced.value).toEqual([]);
});

test("each snapshot that is to be saved in the cloud gets there, one after the other", async () => {
  const core = new FakeCore();
  core.config.authSession = { user: { id: "7", battletag: "Lantern#1" } } as never;
  const saved: string[] = [];
  core.answers.list_wtf_backups = () =>
    ["a", "b", "c"].map((id) =>
      onDisk(id, { sha256: id, clients: [], cloudId: saved.includes(id) ? id : null }),
    );
  core.answers.list_cloud_wtf_backups = () => ({
    backups: saved.map((id) => stored(id, { sha256: id })),
    totalBytes: 9,
  });
  core.answers.upload_wtf_backup_to_cloud = async ({ backupId }) => {
    await settled();
    if (backupId === "b") throw "The server is busy.";
    saved.push(backupId);
    return stored(backupId, {});
  };
  const { toast } = await freshStores(core);
  const { loadLocalBackups } = await import("../src/state/backups/stored");
  const snapshots = await import("../src/state/backups/snapshots");
  await loadLocalBackups(core.clients[0]!);
  const uploads = snapshots.unsynced.value.map(snapshots.upload);
  expect([...snapshots.uploading.value]).toEqual(["a", "b", "c"]);
  await Promise.all(uploads);
  await vi.waitFor(() => expect(snapshots.uploading.value.size).toBe(0));
  expect(saved).toEqual(["a", "c"]);
  expect(snapshots.unsynced.value.map(({ id }) => id)).toEqual(["b"]);
  expect(toast.error.value).toBe("The server is busy.");
});

test("a restore that can't be undone is asked for once more, and then done for the game it was begun for", async () => {
  const { clients, core, toast } = await freshStores();
  const problem = Object.assign(new Error("The disk is full."), { kind: "no_copy" });
  const isFull = later<never>();
  core.answers.restore_wtf_backup = ({ withoutCopy }) => (withoutCopy ? null : isFull.promise);
  const snapshots = await import("../src/state/backups/snapshots");
  const { agree, question } = await import("../src/state/question");
  const restored = snapshots.restore({ key: "a", local: onDisk("a", {}), cloud: null, createdAt: 5 });
  clients.select(core.clients[1]!.id);
  isFull.answer(Promise.reject(problem) as never);
  await restored;
  expect([question.value?.text, toast.error.value]).toEqual([
    expect.stringContaining("The disk is full."),
    "",
  ]);
  agree();
  await vi.waitFor(() => expect(toast.info.value).toMatch("Restored WTF snapshot"));
  const games = core.called("restore_wtf_backup").map(({ client }) => client.id);
  expect(games).toEqual([core.clients[0]!.id, core.clients[0]!.id]);
});

test("the snapshots of an account are not listed for the next one, even if the server is away", async () => {
  const core = new FakeCore();
  core.answers.list_cloud_wtf_backups = () => ({ backups: [stored("c1", {})], totalBytes: 9 });
  const { account } = await freshStores(core);
  const { cloud, loadCloudBackups } = await import("../src/state/backups/stored");
  account.status.set({ loggedIn: true, user: { id: 7 } } as never);
  await loadCloudBackups();
  expect(cloud.value.backups).toHaveLength(1);
  core.answers.list_cloud_wtf_backups = () => Promise.reject("Tallowick Cloud can't be reached.");
  account.status.set({ loggedIn: true, user: { id: 8 } } as never);
  await loadCloudBackups();
  expect(cloud.value.backups).toEqual([]);
});
