import assert from "node:assert/strict";
import { mkdirSync, readFileSync, readdirSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";

import { clientAt, startProgram } from "./program.mjs";

test("the companion is put into a client that has no add-ons folder yet", async () => {
  const program = await startProgram();
  const path = join(program.home, "game/_classic_era_");
  const client = clientAt(path, "classic_era");
  const { addonsPath } = client;

  const away = program.call("install_companion_addon", { client }); // as when the game's disk is not there
  await assert.rejects(away, /Failed creating AddOns directory/);
  mkdirSync(join(path, "WTF"), { recursive: true });
  assert.equal(await program.call("install_companion_addon", { client }), null);
  assert.deepEqual(readdirSync(addonsPath).sort(), [
    "TallowickCompanion",
    "TallowickCompanion_Armory",
    "TallowickCompanion_Codex",
    "TallowickCompanion_Cooldowns",
    "TallowickCompanion_Guide",
    "TallowickCompanion_LootCouncil",
  ]);
  assert.match(
    readFileSync(join(addonsPath, "TallowickCompanion/TallowickCompanion.toc"), "utf8"),
    /^## Version: \d/m,
  );
  await program.end();
});
