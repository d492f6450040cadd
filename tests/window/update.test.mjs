import assert from "node:assert/strict";
import { execFileSync } from "node:child_process";
import { createHash } from "node:crypto";
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { after, afterEach, before, beforeEach, test } from "node:test";

import { zip } from "../services/zip.mjs";
import { build, interfaceLevel, makeHome, startDesktop, startProgram, until } from "./harness.mjs";
import { signatureOf } from "./release.mjs";

let desktop;
before(async () => void (desktop = await startDesktop()));
afterEach(() => desktop.endPrograms());
after(() => desktop.end());
beforeEach(() =>
  fetch(desktop.outside.address("downloads", "/latest/download/latest.json"), { method: "DELETE" }),
);

const publish = (path, body) => fetch(desktop.outside.address("downloads", path), { method: "PUT", body });
const starter = readFileSync(join(build, "starter"));

/** Offers an archive as the newest version. The signature is made for the bytes `signed`. */
async function release(version, archive, signed = archive) {
  await publish("/release.zip", archive);
  const url = desktop.outside.address("downloads", "/release.zip");
  const archives = {
    [`linux-${{ x64: "x86_64", arm64: "aarch64" }[process.arch]}`]: { url, signature: signatureOf(signed) },
  };
  await publish("/latest/download/latest.json", JSON.stringify({ version, notes: "Better", archives }));
}

/** A release in which this script is the program. The script can leave a sign in "$HOME/ran". */
const withProgram = (version, script) =>
  zip({
    [`tallowick-${version}/tallowick`]: starter,
    [`tallowick-${version}/program/tallowick`]: `#!/bin/sh\n${script}\n`,
    [`tallowick-${version}/NOTICES.txt`]: `licences of ${version}`,
  });

/** Unpacks a release like a player does, into a folder with one of the player's own files, and starts it. */
async function startRelease() {
  const home = makeHome();
  const folder = join(home, "apps/my tallowick");
  mkdirSync(join(folder, "program"), { recursive: true });
  copyFileSync(join(build, "starter"), join(folder, "tallowick"));
  copyFileSync(join(build, "tallowick-of-tests"), join(folder, "program/tallowick"));
  copyFileSync(join(build, "starter"), join(folder, "notes.txt"));
  writeFileSync(join(folder, "NOTICES.txt"), "licences");
  const program = await startProgram(desktop, { home, program: join(folder, "tallowick") });
  return { program, home, folder };
}

/** Updates the program like a player does. */
async function update(program) {
  await program.click(".nav-item", "Settings");
  await program.click("button", "Check for App Updates");
  await program.click("button", "Update & Relaunch");
}

const lines = (path) => (existsSync(path) ? readFileSync(path, "utf8").trim().split("\n") : []);
const files = ["NOTICES.txt", "notes.txt", "program", "tallowick"];

test("a signed release replaces the program as soon as its window was drawn", async () => {
  const { program, home, folder } = await startRelease();
  const install = () => program.call("plugin:updater|download_and_install");
  assert.equal(await program.call("plugin:updater|check"), null);

  const next = withProgram(
    "999.0.0",
    `echo "$0" >>"$HOME/ran"; exec "${join(build, "tallowick-of-tests")}" "$@"`,
  );
  await release("999.0.0", next, "other bytes");
  assert.deepEqual(await program.call("plugin:updater|check"), { version: "999.0.0", notes: "Better" });
  await assert.rejects(install, /integrity check/);
  await release("999.1.0", next); // the signature is right, but it is for an older version than the release claims
  await assert.rejects(install, /integrity check/);
  assert.deepEqual(readdirSync(folder), files);

  await release("999.0.0", next);
  await update(program);
  await until(
    "the new program in the old one's place",
    () => readFileSync(join(folder, "program/tallowick"))[0] === 0x23,
  );
  await until("the end of the update", () => readdirSync(folder).length === files.length);
  assert.deepEqual(readdirSync(folder), files);
  assert.deepEqual(lines(join(folder, "NOTICES.txt")), ["licences of 999.0.0"]);
  assert.deepEqual(lines(join(home, "ran")), [join(folder, "update/program/tallowick")]);
  assert.equal((await program.windows()).length, 1);
});

test("if a new release does not start, the program before it is used from then on", async () => {
  const { program, home, folder } = await startRelease();
  await release("999.0.0", withProgram("999.0.0", 'echo tried >>"$HOME/ran"; exit 1'));
  await update(program);
  await until("the first start", () => existsSync(join(home, "ran")));
  await until("the old program", async () => (await program.windows()).length === 1);
  assert.deepEqual(readdirSync(folder), files);
  await program.startAgain(); // this is answered after everything that the page asked for at its start
  assert.deepEqual(lines(join(home, "ran")), ["tried"]);
});

test("a release that is closed while its window is blank gets a second try, and no third one", async () => {
  const { program, home, folder } = await startRelease();
  const closes = 'echo tried >>"$HOME/ran"; eval "printf - >&${TALLOWICK_REPORT% closed}"';
  await release("999.0.0", withProgram("999.0.0", closes));
  await update(program);
  await until("the first start", () => existsSync(join(home, "ran")));
  await program.ended();
  assert.ok(existsSync(join(folder, "update/program/tallowick")));
  const start = () => execFileSync(join(folder, "tallowick"), { env: { ...process.env, HOME: home } });
  start();
  assert.deepEqual(lines(join(home, "ran")), ["tried", "tried"]);
  assert.deepEqual(readdirSync(folder), files);
});

test("if an update is interrupted after the old program was moved away, the next start completes it", async () => {
  const home = makeHome();
  const folder = join(home, "apps");
  mkdirSync(join(folder, "update/program"), { recursive: true });
  writeFileSync(join(folder, "update/program/tallowick"), '#!/bin/sh\necho "$0" >"$HOME/ran"\n', {
    mode: 0o755,
  });
  copyFileSync(join(build, "starter"), join(folder, "tallowick"));
  execFileSync(join(folder, "tallowick"), { env: { ...process.env, HOME: home } });
  assert.deepEqual(lines(join(home, "ran")), [join(folder, "program/tallowick")]);
  assert.deepEqual(readdirSync(folder), ["program", "tallowick"]);
  rmSync(home, { recursive: true });
});

test("a start without the web view names what is missing, and how to get it", async () => {
  const home = makeHome();
  mkdirSync(join(home, "program"));
  copyFileSync(join(build, "starter"), join(home, "tallowick"));
  const program = readFileSync(join(build, "tallowick"), "latin1");
  const broken = program.replaceAll("libwebkit2gtk-4.1.so", "libwebkit2gtk-9.9.so");
  writeFileSync(join(home, "program/tallowick"), broken, { encoding: "latin1", mode: 0o755 });
  writeFileSync(join(home, "zenity"), `#!/bin/sh\necho "$*" >"${home}/told"\n`, { mode: 0o755 });
  const PATH = `${home}:${process.env.PATH}`;
  assert.throws(() => execFileSync(join(home, "tallowick"), { env: { PATH, HOME: home }, stdio: "ignore" }));
  const told = await until("the message", () => existsSync(join(home, "told")) && lines(join(home, "told")));
  assert.match(told.join(" "), /libwebkit2gtk-9\.9\.so\.0 => not found +Install .*start Tallowick again/);
  rmSync(home, { recursive: true });
});

test("an update is kept if another copy of the program is running", async () => {
  const { environment, home } = await startProgram(desktop);
  const folder = join(home, "apps");
  for (const place of [folder, join(folder, "update")]) {
    mkdirSync(join(place, "program"), { recursive: true });
    copyFileSync(join(build, "starter"), join(place, "tallowick"));
    copyFileSync(join(build, "tallowick"), join(place, "program/tallowick"));
  }
  const start = () => execFileSync(join(folder, "tallowick"), { env: { ...environment, DISPLAY: "" } });
  assert.throws(start, /Another copy/);
  assert.ok(existsSync(join(folder, "update/program/tallowick")));
});

test("if a downloaded interface draws nothing, the program's own one is used", async () => {
  const bundle = zip({
    "ui-bundle.js": "window.__TALLOWICK_MOUNT__ = () => {};",
    "ui-bundle.css": "body { display: none }",
  });
  const manifest = {
    uiVersion: "999.0.0",
    backendApiVersion: interfaceLevel,
    sha256: createHash("sha256").update(bundle).digest("hex"),
    bundleUrl: desktop.outside.address("downloads", "/interface.zip"),
    signature: signatureOf(bundle, "tallowick-ui-999.0.0"),
  };
  await publish("/interface.zip", bundle);
  await publish("/latest/download/ui-manifest.json", JSON.stringify(manifest));
  const program = await startProgram(desktop, { program: "tallowick-of-tests" });
  await program.click("button", "Apply Update");
  await program.sees("v999.0.0 did not start the last time");
  assert.equal(await program.call("get_active_ota_ui"), null);
});
