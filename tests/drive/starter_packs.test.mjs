// Installs every starter pack in its game. What Tallowick suggests must be there, and the game must load it.

import assert from "node:assert/strict";
import { mkdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { after, before, test } from "node:test";
import { fileURLToPath } from "node:url";

import { createServer } from "../../ui/node_modules/vite/dist/node/index.js";
import { flavors } from "../services/addons.mjs";
import { clock } from "../services/github_api.mjs";
import { clientAt, startProgram } from "./program.mjs";

let program, interfaceFiles, starterPacksFor;
before(async () => {
  program = await startProgram({ curseforgeKey: null });
  const root = fileURLToPath(new URL("../../ui", import.meta.url));
  interfaceFiles = await createServer({
    root,
    configFile: false,
    server: { middlewareMode: true, ws: false },
  });
  ({ starterPacksFor } = await interfaceFiles.ssrLoadModule("/src/state/packs/starters.ts"));
});
after(async () => {
  await interfaceFiles.close();
  await program.end();
});

/** Retail never loads add-ons that were made for versions before 12.0. */
const isTooOld = ({ addonsPath, flavor }, folder) => {
  const toc = readFileSync(join(addonsPath, folder, `${folder}.toc`), "utf8");
  const numbers = /Interface: (.*)/.exec(toc)[1].split(",").map(Number);
  return flavor === "retail" && Math.max(...numbers) < 120000;
};

for (const flavor of Object.keys(flavors)) {
  test(`every add-on of the starter packs for ${flavor} can be installed, and the game loads it`, async () => {
    clock.ahead += 3_600_000; // GitHub only answers some requests an hour
    const client = clientAt(join(program.home, flavor), flavor);
    mkdirSync(client.addonsPath, { recursive: true });
    const packs = starterPacksFor(flavor);
    assert.ok(packs.length > 1);
    const wrong = [];
    for (const { provider, externalId } of packs.flatMap(({ addons }) => addons))
      await program
        .call("install_addon", { client, provider, externalId })
        .catch(({ message }) => wrong.push(message));
    const rows = await program.call("scan_installed_addons", { client, checkRemote: true });
    for (const { name, folders, fault, status } of rows)
      if (fault || status !== "up_to_date" || isTooOld(client, folders[0]))
        wrong.push(`${name}: ${status}, ${fault}`);
    assert.deepEqual(wrong, []);
  });
}
