import assert from "node:assert/strict";
import { join } from "node:path";
import { test } from "node:test";

import { startProgram } from "./program.mjs";

function clientOf(program) {
  const path = join(program.home, "game/_forever_");
  const addonsPath = join(path, "Interface/AddOns");
  return { id: addonsPath, name: "Forever", flavor: "forever", flavorDir: "_forever_", path, addonsPath, manual: false };
}

const selected = (state) => state.characters.find(({ id }) => id === state.lastCharacterId);

test("a character is guided, marked and taken back, and every pack keeps its own progress", async () => {
  const program = await startProgram();
  const client = clientOf(program);
  const guide = (command, args) => program.call(command, { client, ...args });

  const { steps } = await program.call("get_leveling_guide_dataset");
  assert.ok(steps.every(({ targetLevel }) => targetLevel > 0));
  let state = await guide("add_guide_character", { name: " Thrall " });
  const characterId = state.lastCharacterId;
  assert.equal(characterId, "thrall");
  await assert.rejects(guide("add_guide_character", { name: "THRALL" }), /already exists/);
  const settings = { race: "orc", class: "warrior", start: "durotar" };
  state = await guide("update_guide_route_settings", { characterId, settings });
  assert.equal(selected(state).settings.spec, "arms");

  const [first, second] = steps.filter(({ audience }) => audience?.races?.includes("orc")).map(({ id }) => id);
  await guide("set_guide_step_status", { characterId, stepId: first, status: "done" });
  await guide("set_guide_step_status", { characterId, stepId: second, status: "skipped" });
  state = await guide("undo_guide_progress", { characterId });
  assert.deepEqual(selected(state).progress, { [first]: "done" });
  state = await guide("redo_guide_progress", { characterId });
  assert.deepEqual(selected(state).progress, { [first]: "done", [second]: "skipped" });
  await guide("set_guide_step_note", { characterId, stepId: second, note: " later " });

  const code = await program.call("encode_leveling_pack_share_code", {});
  assert.match(code, /^TWG1:[\w+/]+=*$/);
  const pack = await guide("import_leveling_pack_input", { rawInput: `\n${code} `, activate: true });
  assert.deepEqual([pack.id, pack.isActive], ["my-forever-1-60-pack", true]);
  state = await guide("get_guide_state");
  assert.equal(state.guideSource, "pack:my-forever-1-60-pack");
  assert.deepEqual(selected(state).progress, {});
  const { packs } = await guide("delete_local_leveling_pack", { packId: pack.id });
  assert.equal(packs.length, 1);
  state = await guide("get_guide_state");
  assert.deepEqual(selected(state).progress, { [first]: "done", [second]: "skipped" });

  const backup = await program.call("export_guide_backup");
  state = await guide("import_guide_backup", { rawJson: backup });
  assert.equal(selected(state).name, "Thrall (imported 1)");
  assert.deepEqual(selected(state).stepNotes, { [second]: "later" });
  await program.end();
});

test("the guide is refreshed from its host, and says what went wrong", async () => {
  const program = await startProgram();
  const refresh = () => program.call("refresh_leveling_guide", {});
  program.outside.misbehave({ service: "guide", status: 503, times: 1 });
  await assert.rejects(refresh(), /\/guide returned HTTP 503$/);
  program.outside.misbehave({ service: "guide", with: "nonsense", times: 1 });
  await assert.rejects(refresh(), /^Error: Invalid guide.json schema: /);
  assert.equal((await program.call("get_guide_state", {})).guideSource, "bundled");

  assert.equal((await refresh()).id, "forever-session-1");
  assert.equal((await program.call("get_guide_state", {})).guideSource, "live-cache");
  await program.end();
});
