import assert from "node:assert/strict";
import { copyFileSync, existsSync, mkdirSync, readdirSync } from "node:fs";
import { join } from "node:path";
import { after, before, test } from "node:test";

import { zip } from "../services/zip.mjs";
import { build, makeHome, startDesktop, startProgram, until } from "./harness.mjs";
import { signatureOf } from "./release.mjs";

let desktop;
before(async () => void (desktop = await startDesktop()));
after(() => desktop.end());

const publish = (path, body) => fetch(desktop.outside.address("downloads", path), { method: "PUT", body });

/** Offers an archive as the newest version, with the signature of these bytes. */
async function release(version, archive, signed = archive) {
  await publish("/release.zip", archive);
  const url = desktop.outside.address("downloads", "/release.zip");
  const archives = { [`linux-${{ x64: "x86_64", arm64: "aarch64" }[process.arch]}`]: { url, signature: signatureOf(signed) } };
  await publish("/latest/download/latest.json", JSON.stringify({ version, notes: "Better", archives }));
}

test("a signed release takes the program's place and runs after the restart", async () => {
  const home = makeHome();
  const folder = join(home, "apps/my tallowick");
  mkdirSync(folder, { recursive: true });
  copyFileSync(join(build, "tallowick-of-tests"), join(folder, "tallowick"));
  const program = await startProgram(desktop, { home, program: join(folder, "tallowick") });
  const install = () => program.call("plugin:updater|download_and_install");
  assert.equal(await program.call("plugin:updater|check"), null);

  const next = (name) => zip({ [`${name}/tallowick`]: `#!/bin/sh\ntouch "${home}/the new one ran"\n` });
  await release("0.108.0", next("tallowick-0.108.0"), "other bytes");
  assert.deepEqual(await program.call("plugin:updater|check"), { version: "0.108.0", notes: "Better" });
  await assert.rejects(install, /integrity check/);
  await release("0.109.0", next("tallowick-0.108.0")); // signed, but older than it says
  await assert.rejects(install, /integrity check/);
  assert.deepEqual(readdirSync(join(home, "apps")), ["my tallowick"]);

  await release("0.108.0", next("tallowick-0.108.0"));
  await program.evaluate(() => {
    window.stages = new Set();
    window.__TALLOWICK_SHELL__.listen("updater-progress", ({ stage }) => window.stages.add(stage));
  });
  await install();
  assert.deepEqual(await program.evaluate(() => [...window.stages]), ["started", "progress", "finished"]);
  await program.call("plugin:process|restart").catch(() => "it is gone before it answers");
  await until("the new program", () => existsSync(join(home, "the new one ran")));
  assert.deepEqual(readdirSync(join(home, "apps")), ["my tallowick"]);
});

test("a folder that holds other things is not replaced", async () => {
  const program = await startProgram(desktop, { program: "tallowick-of-tests" });
  await release("0.108.0", zip({ "tallowick-0.108.0/tallowick": "" }));
  assert.equal(await program.call("plugin:updater|check"), null);
  await assert.rejects(() => program.call("plugin:updater|download_and_install"), /no update that can be installed/);
});
