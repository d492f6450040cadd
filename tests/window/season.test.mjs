import { after, before, test } from "node:test";

import { startDesktop } from "./harness.mjs";
import { playSeason } from "./season.mjs";

let desktop;
before(async () => void (desktop = await startDesktop()));
after(() => desktop.end());

test("what the player has begun and chosen outlasts days, nights, names and servers", () =>
  playSeason(desktop, 12, 4));
