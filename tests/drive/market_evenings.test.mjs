import { test } from "node:test";

import { playWeeks } from "./market_evenings.mjs";

test("a week of evenings at the auction house, and every price has the time at which it was seen", async () => {
  for (const world of [1, 2]) await playWeeks(world, 7);
});
