import { test } from "node:test";

import { playMovingFolders } from "./moving_folders.mjs";
import { playSeason } from "./season.mjs";
import { playSharedFolders } from "./shared_folders.mjs";

test("after every day of a season, the add-ons folder has the right files", async () => {
  for (const world of [2, 3]) await playSeason(world, 3);
});

test("after authors have moved, split, merged and renamed folders, every release is complete", async () => {
  for (const world of [2, 3, 72]) await playMovingFolders(world, 4);
});

test("add-ons that have folders in common stay complete, whatever the player does with the others", async () => {
  for (const world of [2, 3, 4, 5]) await playSharedFolders(world, 4);
});
