import assert from "node:assert/strict";
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { after, before, test } from "node:test";

import { addons } from "../services/addons.mjs";
import { startDesktop, startProgram, until } from "./harness.mjs";

let desktop;
before(async () => void (desktop = await startDesktop()));
after(() => desktop.end());

// The web view frees the data of a call if the page has done nothing for ten seconds.
const pause = 11;
const sizes = [1, 60_000, 70_000, 2_000_000];

test("the page also gets answers that come long after their calls", async () => {
  const marketServerUrl = desktop.outside.address("downloads"); // this stand-in returns whatever a test stores there
  const program = await startProgram(desktop, { config: { marketServerUrl } });
  const path = join(program.home, "_retail_");
  const addonsPath = join(path, "Interface/AddOns");
  mkdirSync(addonsPath, { recursive: true });
  const client = { id: path, name: "Retail", flavor: "retail", flavorDir: "_retail_", path, addonsPath };
  for (const size of sizes)
    await fetch(`${marketServerUrl}/long/${size}`, { method: "PUT", body: JSON.stringify("x".repeat(size)) });
  const delay = (pause + 1) * 1000;
  desktop.outside.misbehave({ service: "curseforge_files", path: "/stored", delay });
  desktop.outside.misbehave({ service: "downloads", path: "/long", delay });

  const ask = (command, args) =>
    program.evaluate(
      (command, args) => {
        window.answers ??= [];
        const keep = (answer) => void window.answers.push(answer.name ?? answer.length);
        window.__TALLOWICK_SHELL__.invoke(command, args).then(keep, (error) => keep(String(error)));
      },
      command,
      args,
    );
  const installed = addons.filter(({ curseforge, flavors }) => curseforge && flavors.includes("retail"));
  for (const [at, size] of sizes.entries()) {
    const { curseforge } = installed[at];
    const addon = { provider: "curse_forge", externalId: String(curseforge), fileId: null, progressKey: "a" };
    await ask("install_addon", { client: { ...client, manual: false }, ...addon });
    await ask("server_api_request", { method: "GET", relPathAndQuery: `/long/${size}`, body: null });
    await new Promise((resolve) => setTimeout(resolve, pause * 1000));
  }
  const answers = await until("all answers", () =>
    program.evaluate((count) => window.answers.length === count && window.answers, sizes.length * 2),
  );
  const expected = [...sizes, ...installed.slice(0, sizes.length).map(({ name }) => name)];
  assert.deepEqual(new Set(answers), new Set(expected));
});
