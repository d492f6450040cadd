// A player's first week in which only one catalogue can be reached, with and without a key for CurseForge.

import assert from "node:assert/strict";
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";

import { addons } from "../services/addons.mjs";
import { clock } from "../services/github_api.mjs";
import { clientAt, startProgram } from "./program.mjs";

const daySeconds = 24 * 3600;
const catalogues = {
  curse_forge: "curseforge",
  wow_interface: "wowinterface",
  tuk_ui: "tukui",
  git_hub: "github_api",
};

/** The only messages that may appear for a player who makes no mistake. */
const fairSentences = [
  /^Could not reach GitHub right now\.$/,
  /^Could not open your browser to download Bagnon\.$/, // the test has no browser
  /^WoWInterface's file of .* is for another game than Classic Era\. CurseForge may have the right one/,
];

function letTimePass(home) {
  clock.ahead += daySeconds * 1000;
  const file = join(home, ".config/tallowick/github_answers.json");
  let answers;
  try {
    answers = JSON.parse(readFileSync(file, "utf8"));
  } catch {
    return; // in this week, GitHub was never asked
  }
  for (const answer of Object.values(answers)) answer.receivedAt -= daySeconds;
  writeFileSync(file, JSON.stringify(answers));
}

/** Installs the first add-ons that the page offers, and all updates on each evening. */
async function playWeek(catalogue, curseforgeKey, flavor) {
  let program = await startProgram({ curseforgeKey });
  for (const [provider, service] of Object.entries(catalogues))
    if (provider !== catalogue) program.outside.misbehave({ service, with: "refuse" });
  const addonsPath = join(program.home, "AddOns");
  mkdirSync(addonsPath);
  const client = { ...clientAt(program.home, flavor), addonsPath };
  const heard = new Set();
  const call = (command, more) =>
    program.call(command, { client, ...more }).catch(({ message }) => void heard.add(message));
  const install = ({ provider, externalId, latestFileId: fileId }) =>
    call("install_addon", { provider, externalId, fileId, progressKey: null, isChoice: false });

  // On a busy machine, a catalogue may need longer than the search waits for it.
  const isOpen = catalogue !== "curse_forge" || curseforgeKey !== null;
  let hits;
  do hits = await call("search_addons", { query: "", provider: "all", sortField: 2, categoryIds: [] });
  while (isOpen && hits.length === 0);
  for (const hit of hits.slice(0, 9)) await install(hit);
  let rows;
  for (const evening of [2, 7]) {
    program = await program.crash();
    letTimePass(program.home);
    for (const addon of addons) addon.versions = [`99.${evening}`, ...addon.versions];
    assert.notEqual(await call("check_curseforge_key"), "refused");
    const check = () => call("scan_installed_addons", { checkRemote: true });
    for (const row of await check()) if (row.status === "update_available") await install(row);
    rows = await check();
  }
  await program.end();
  return { rows, heard: [...heard] };
}

test("after a week with only one catalogue the list is right, and no message blames the player", async (t) => {
  const versions = addons.map((addon) => addon.versions);
  const restore = () => addons.forEach((addon, index) => (addon.versions = versions[index]));
  t.after(restore);
  for (const flavor of ["retail", "classic_era"]) {
    for (const catalogue of Object.keys(catalogues)) {
      for (const key of ["stand-in-key", null]) {
        const week = `${flavor}, ${catalogue}, ${key ? "with" : "without"} a key`;
        const { rows, heard } = await playWeek(catalogue, key, flavor);
        restore();
        for (const sentence of heard)
          assert.ok(
            fairSentences.some((fair) => fair.test(sentence)),
            `${week}: ${sentence}`,
          );
        assert.equal(rows.length > 0, catalogue !== "curse_forge" || key !== null, week);
        for (const { name, status, installedVersion } of rows)
          assert.deepEqual(
            [status, /99\.7$/.test(installedVersion)],
            ["up_to_date", true],
            `${week}: ${name}`,
          );
      }
    }
  }
});
