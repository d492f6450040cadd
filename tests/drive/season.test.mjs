import { test } from "node:test";

import { playSeason } from "./season.mjs";

test("after every day of a season, the add-ons folder has the right files", async () => {
  for (const world of [2, 3]) await playSeason(world, 3);
});
