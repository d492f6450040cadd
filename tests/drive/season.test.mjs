import { test } from "node:test";

import { playSeason } from "./season.mjs";

test("after every day of a season the add-ons folder holds what it should", async () => {
  for (const world of [2, 3]) await playSeason(world, 3);
});
