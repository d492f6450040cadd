import { test } from "node:test";

import { playEvening } from "./evenings.mjs";

test("the program never deletes files for good that the player changed by hand", async () => {
  for (let evening = 1; evening <= 10; ++evening) await playEvening(evening, 12);
});
