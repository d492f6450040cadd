import { expect, test } from "vitest";
import type { Flavor } from "../src/bridge/records";
import { starterPacksFor } from "../src/state/packs/starters";

test("a starter pack has only what is made for the player's game", () => {
  const names = (flavor: Flavor) =>
    starterPacksFor(flavor).flatMap(({ addons }) => addons.map(({ name }) => name));
  expect(names("retail")).toContain("Raider.IO");
  for (const [flavor, missing] of [
    ["retail", ["Questie", "DBM Classic Raids"]],
    ["retail_ptr", ["Questie", "DBM Classic Raids"]],
    ["classic", ["Mapster", "DBM Burning Crusade Raids"]],
    ["classic_era", ["Mapster", "DBM Pandaria Raids"]],
    ["forever", ["Mapster", "OmniCC", "DBM Pandaria Raids"]],
  ] as const) {
    expect(names(flavor).length).toBeGreaterThan(3);
    for (const name of missing) expect(names(flavor)).not.toContain(name);
  }
});

test("where a starter pack has the boss mod, it has all parts for the bosses of the player's game", () => {
  const parts = {
    retail: ["DBM-Dungeons"],
    classic: ["DBM-Dungeons", "DBM-MoP"],
    classic_anniversary: ["DBM-Dungeons", "DBM-BurningCrusade"],
    classic_era: ["DBM-Dungeons", "DBM-Vanilla"],
    forever: ["DBM-Dungeons", "DBM-Vanilla"],
  };
  for (const [flavor, repositories] of Object.entries(parts)) {
    const packs = starterPacksFor(flavor as Flavor).map(({ addons }) =>
      addons.flatMap(({ externalId }) => externalId.match(/^DeadlyBossMods.(.*)/)?.[1] ?? []),
    );
    const withMod = packs.filter((names) => names.includes("DeadlyBossMods"));
    expect(withMod.length).toBeGreaterThan(0);
    for (const names of withMod) expect(names).toEqual(["DeadlyBossMods", ...repositories]);
  }
});
