import { after, before, test } from "node:test";

import { startDesktop } from "./harness.mjs";
import { playTwoAtOnce } from "./two_at_once.mjs";

let desktop;
before(async () => void (desktop = await startDesktop()));
after(() => desktop.end());

test("what the player does while something else still runs is done, and what was called off is not", () =>
  playTwoAtOnce(desktop, 2, 1));
