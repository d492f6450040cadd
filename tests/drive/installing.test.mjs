import assert from "node:assert/strict";
import { existsSync, mkdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { after, afterEach, before, test } from "node:test";

import { startProgram } from "./program.mjs";

let program;
before(async () => void (program = await startProgram()));
afterEach(() => program.outside.forgive());
after(() => program.end());

/** A client of its own for each test. */
function newClient(flavor = "retail") {
  const path = join(program.home, `game-${newClient.count++}`);
  const addonsPath = join(path, "AddOns");
  mkdirSync(addonsPath, { recursive: true });
  const client = { id: path, name: flavor, flavor, flavorDir: "_x_", path, addonsPath, manual: true };
  const call = (command, more) => program.call(command, { client, ...more });
  return {
    call,
    install: (externalId, provider = "curse_forge", fileId = null) =>
      call("install_addon", { provider, externalId, fileId, progressKey: null }),
    has: (folder) => existsSync(join(addonsPath, folder)),
    toc: (folder) => readFileSync(join(addonsPath, folder, `${folder}.toc`), "utf8"),
  };
}
newClient.count = 0;

test("CurseForge's file servers get the key, also where they send the download on to each other", async () => {
  const client = newClient();
  assert.equal((await client.install("13501")).installedVersion, "Bartender4 4.17.2");
  assert.ok(client.has("Bartender4"));
  const keys = program.outside.requests
    .filter(({ service }) => service === "curseforge_files")
    .map(({ headers }) => `${headers.host.split(".")[0]} ${headers["x-api-key"]}`);
  assert.deepEqual(keys, ["edge stand-in-key", "mediafilez stand-in-key"]);
});
