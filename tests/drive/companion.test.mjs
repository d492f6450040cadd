import assert from "node:assert/strict";
import { mkdirSync, readFileSync, readdirSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";

import { clientAt, startProgram } from "./program.mjs";

test("the companion can be installed into a client without an add-ons folder", async () => {
  const program = await startProgram();
  const path = join(program.home, "game/_classic_era_");
  const client = clientAt(path, "classic_era");
  const { addonsPath } = client;

  // The game's folder is missing, as when its disk is not connected.
  const away = program.call("install_companion_addon", { client });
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
