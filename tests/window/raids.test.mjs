import { after, before, test } from "node:test";

import { startDesktop } from "./harness.mjs";
import { playRaids } from "./raids.mjs";

let desktop;
before(async () => void (desktop = await startDesktop()));
after(() => desktop.end());

test("each raid has its own report, with its game, its title and the sharing chosen for it", () =>
  playRaids(desktop, 9, 31));
