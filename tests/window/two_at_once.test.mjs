import { after, before, test } from "node:test";

import { startDesktop } from "./harness.mjs";
import { playTwoAtOnce } from "./two_at_once.mjs";

let desktop;
before(async () => void (desktop = await startDesktop()));
after(() => desktop.end());

test("actions during other work are all carried out, except for those that the player cancelled", () =>
  playTwoAtOnce(desktop, 2, 1));
