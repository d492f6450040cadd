import assert from "node:assert/strict";
import { once } from "node:events";
import { readFileSync } from "node:fs";
import { connect } from "node:net";
import { after, afterEach, before, test } from "node:test";

import { fileHash, findAddon, fingerprintOf } from "./addons.mjs";
import { startServices } from "./frame.mjs";

let outside;
before(async () => void (outside = await startServices()));
afterEach(() => outside.forgive());
after(() => outside.end());

const key = { headers: { "x-api-key": "stand-in-key" } };
const nearby = (address) => address.replace(/\w+\.localhost/, "127.0.0.1");
const json = async (address, options) => (await fetch(address, options)).json();

test("everything that the catalogues offer can be downloaded", async () => {
  const addresses = JSON.parse(readFileSync(outside.file));
  assert.equal((await fetch(`${addresses.curseforge}/v1/mods/search`)).status, 403);

  const { data } = await json(`${addresses.curseforge}/v1/mods/search?searchFilter=deadly%20boss`, key);
  const [{ version, url }, release, [details]] = await Promise.all([
    json(`${addresses.tukui}/v1/addon/elvui`),
    json(`${addresses.github_api}/repos/BigWigsMods/BigWigs/releases/latest`),
    json(`${addresses.wowinterface}/v4/game/WOW/filedetails/8814.json`),
  ]);
  assert.equal(version, "14.07");
  const first = nearby(data[0].latestFiles[0].downloadUrl);
  assert.equal((await fetch(first)).status, 401);
  const moved = await fetch(first, { ...key, redirect: "manual" });
  const second = nearby(moved.headers.get("location"));
  for (const address of [second, url, release.assets[1].browser_download_url, details.downloadUri]) {
    const bytes = Buffer.from(await (await fetch(address, key)).arrayBuffer());
    assert.equal(bytes.toString("latin1", 0, 2), "PK", address);
  }
});

test("an add-on's folder is recognised by its fingerprint", async () => {
  assert.equal(fileHash("a b\r\n\tc"), 1621425345);
  const addon = findAddon("name", "Questie");
  const fingerprint = fingerprintOf(addon, addon.versions[1], "Questie");
  const body = JSON.stringify({ fingerprints: [fingerprint] });
  const { data } = await json(outside.address("curseforge", "/v1/fingerprints/1"), {
    ...key,
    method: "POST",
    body,
  });
  assert.deepEqual(
    data.exactMatches.map(({ id, file }) => [id, file.displayName]),
    [[334372, "Questie 11.14.1"]],
  );
});

test("a service misbehaves in the way and as often as a test told it to", async () => {
  const address = outside.address("tukui", "/v1/addon/tukui");
  const order = (what) => outside.misbehave({ service: "tukui", times: 1, ...what });
  order({ status: 503 });
  assert.equal((await fetch(address)).status, 503);
  order({ with: "nonsense" });
  await assert.rejects(json(address), SyntaxError);
  order({ with: "refuse" });
  await assert.rejects(fetch(address));
  order({ with: "cut" });
  await assert.rejects(json(address));
  order({ with: "stall" });
  await assert.rejects(fetch(address, { signal: AbortSignal.timeout(1000) }));
  assert.equal((await json(address)).name, "Tukui");
});

test("the stand-ins go on if a program is killed in the middle of its requests", async () => {
  const begun = [
    "POST /server/any HTTP/1.1\r\nContent-Length: 9\r\n",
    "CONNECT pictures.example:443 HTTP/1.1\r\n",
  ];
  for (const head of begun) {
    const socket = connect(outside.port, "127.0.0.1");
    await once(socket, "connect");
    socket.write(`${head}Host: any\r\n\r\n`);
    // After this answer, the server has also read what was sent before.
    await fetch(outside.address("tukui", "/v1/addon/tukui"));
    socket.resetAndDestroy();
    await fetch(outside.address("tukui", "/v1/addon/tukui"));
  }
});
