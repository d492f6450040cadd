import { after, before, test } from "node:test";

import { startDesktop } from "./harness.mjs";
import { playSeason } from "./season.mjs";
import { playWriting } from "./written.mjs";

let desktop;
before(async () => void (desktop = await startDesktop()));
after(() => desktop.end());

test("the player's choices and unfinished work survive a season of restarts, renames and server failures", () =>
  playSeason(desktop, 12, 4));

test("a written text stays until it has arrived exactly once, and sending it does not send other texts", () =>
  playWriting(desktop, 15, 1));
