import assert from "node:assert/strict";
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";

import { clientAt, startProgram } from "./program.mjs";
import { signIn } from "./sign_in.mjs";

function clientOf(program) {
  const path = join(program.home, "game/_retail_");
  mkdirSync(join(path, "WTF"), { recursive: true });
  return clientAt(path);
}

test("signing in, and settings that follow the player to another machine", async () => {
  const desk = await startProgram();
  const laptop = await startProgram({ outside: desk.outside, machine: "laptop" });
  const [home, away] = [clientOf(desk), clientOf(laptop)];
  writeFileSync(join(home.path, "WTF/Config.wtf"), "SET mine");

  assert.equal((await desk.call("create_wtf_backup", { client: home, label: "before" })).cloudId, undefined);
  await assert.rejects(desk.call("list_cloud_wtf_backups", {}), /Sign in with Battle.net first/);
  await signIn(desk);
  const backup = await desk.call("create_wtf_backup", { client: home, label: "raid night" });
  assert.ok(backup.cloudId);

  await signIn(laptop);
  const { backups } = await laptop.call("list_cloud_wtf_backups", {});
  assert.deepEqual(
    backups.map(({ label, machineName }) => [label, machineName]),
    [["raid night", "desk"]],
  );
  await laptop.call("restore_cloud_wtf_backup", { client: away, cloudBackup: backups[0], restoreNow: true });
  assert.equal(readFileSync(join(away.path, "WTF/Config.wtf"), "utf8"), "SET mine");

  await laptop.call("delete_cloud_wtf_backup", { cloudBackupId: backups[0].id });
  await desk.call("list_cloud_wtf_backups", {});
  assert.ok((await desk.call("list_wtf_backups", { client: home })).every(({ cloudId }) => !cloudId));

  assert.equal((await desk.call("logout_tallowick_account")).loggedIn, false);
  await laptop.end();
  await desk.end();
});

test("the page hears of the session's end from any request, and an unreachable server does not end it", async () => {
  const program = await startProgram();
  const client = clientOf(program);
  await signIn(program);
  const hasEnded = () =>
    program.events.some(({ event, payload }) => event === "tallowick-auth-updated" && !payload.loggedIn);
  program.outside.misbehave({ service: "server", status: 503, times: 3 });
  await assert.rejects(program.call("list_cloud_wtf_backups", {}), { kind: undefined });
  assert.equal((await program.call("get_tallowick_auth_status", { verify: true })).loggedIn, true);
  program.outside.forgive();

  await program.call("list_cloud_wtf_backups", {});
  const { authorization } = program.outside.requests.at(-1).headers;
  const logout = program.outside.address("server", "/api/v1/auth/logout");
  await fetch(logout, { method: "POST", headers: { authorization } });
  await program.call("create_wtf_backup", { client }); // the snapshot itself is made; only its copy on the server fails
  while (!hasEnded()) await program.call("get_app_version");
  assert.ok(!(await program.call("get_config")).authSession);
  await program.end();
});

test("an interrupted download of a cloud backup does not change the settings", async () => {
  const program = await startProgram();
  const client = clientOf(program);
  writeFileSync(join(client.path, "WTF/Config.wtf"), "SET mine");
  await signIn(program);
  await program.call("create_wtf_backup", { client });
  const {
    backups: [cloudBackup],
  } = await program.call("list_cloud_wtf_backups", {});
  writeFileSync(join(client.path, "WTF/Config.wtf"), "SET later");
  program.outside.misbehave({ service: "server", path: "/api/v1/wtf-backups", with: "cut" });
  await assert.rejects(
    program.call("restore_cloud_wtf_backup", { client, cloudBackup, restoreNow: true }),
    /^Error: Interrupted downloading/,
  );
  assert.equal(readFileSync(join(client.path, "WTF/Config.wtf"), "utf8"), "SET later");
  assert.equal((await program.call("list_wtf_backups", { client })).length, 1);
  await program.end();
});
