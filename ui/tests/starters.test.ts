import { expect, test } from "vitest";
import type { Flavor } from "../src/bridge/records";
import { starterPacksFor } from "../src/state/packs/starters";

test("a starter pack has only what is made for the player's game", () => {
  const names = (flavor: Flavor) =>
    starterPacksFor(flavor).flatMap(({ addons }) => addons.map(({ name }) => name));
  expect(names("retail")).toContain("Raider.IO");
  expect(names("retail")).toContain("Hekili Priority Helper");
  for (const [flavor, missing] of [
    ["retail", ["WeakAuras", "Questie"]],
    ["retail_ptr", ["WeakAuras", "Questie"]],
    ["classic_era", ["Hekili Priority Helper", "LittleWigs"]],
    ["forever", ["Hekili Priority Helper", "ElvUI"]],
  ] as const) {
    expect(names(flavor).length).toBeGreaterThan(4);
    for (const name of missing) expect(names(flavor)).not.toContain(name);
  }
});
