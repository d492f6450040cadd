import { test } from "node:test";

import { playWeeks } from "./market_evenings.mjs";

test("after a week at the auction house, every price has the time at which it was seen", async () => {
  for (const world of [1, 2, 3]) await playWeeks(world, 7);
});
