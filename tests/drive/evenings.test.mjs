import { test } from "node:test";

import { playEvening } from "./evenings.mjs";

test("whatever the player does by hand, the program takes nothing of it that does not come back", async () => {
  for (let evening = 1; evening <= 10; ++evening) await playEvening(evening, 12);
});
