import { after, before, test } from "node:test";

import { startDesktop } from "./harness.mjs";
import { playSeason } from "./season.mjs";
import { playWriting } from "./written.mjs";

let desktop;
before(async () => void (desktop = await startDesktop()));
after(() => desktop.end());

test("what the player has begun and chosen outlasts days, nights, names and servers", () =>
  playSeason(desktop, 12, 4));

test("what the player writes stays until it has arrived, once, and what he sends takes nothing else along", () =>
  playWriting(desktop, 15, 1));
