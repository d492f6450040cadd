import { effect } from "@preact/signals";
import { expect, test, vi } from "vitest";
import { chatText, itemLinkCommand } from "../src/format";
import { tellingLines } from "../src/state/codex/compare";
import { upgradeFor } from "../src/state/codex/upgrades";
import { canWear, canWearIn } from "../src/state/wearing";
import { atMost } from "../src/state/work";
import { wayTo } from "../src/widgets/game/pins";
import { FakeCore } from "./fake-core";
import { freshStores, later, settled } from "./interface";

async function openCodex(answer: (path: string) => unknown = () => ({ results: [] })) {
  const core = new FakeCore();
  core.answers.codex_fetch_json = ({ relPathAndQuery }) => answer(relPathAndQuery);
  const stores = await freshStores(core);
  return {
    ...stores,
    page: await import("../src/state/page"),
    route: await import("../src/state/codex/route"),
    search: await import("../src/state/codex/search"),
    entries: await import("../src/state/codex/entries"),
  };
}

test("the way through the codex leads back and forward, and a new turn ends what lay ahead", async () => {
  const { page, route } = await openCodex();
  const seen: unknown[] = [];
  effect(() => void seen.push(page.codexEntity.value?.id ?? null));
  route.select({ kind: "item", id: 1 });
  route.select({ kind: "npc", id: 2 });
  route.go(-1);
  route.go(-1);
  route.go(-1);
  route.go(1);
  route.select({ kind: "quest", id: 3 });
  expect(route.canGoForward.value).toBe(false);
  route.go(-1);
  expect(seen).toEqual([null, 1, 2, 1, null, 1, 3, 1]);
});

test("from what another page led to, Back leads there", async () => {
  const { page, route } = await openCodex();
  const back = () => {
    route.go(-1);
    return [page.page.value, page.codexEntity.value?.id];
  };
  for (const from of ["armory", "market", "armory"] as const) {
    page.goTo(from);
    page.openInCodex({ kind: "item", id: 1 });
    route.select({ kind: "npc", id: 2 });
    expect(back()).toEqual(["codex", 1]);
    expect(back()).toEqual([from, 1]);
  }
});

test("who comes back finds what was chosen there, and a new visit begins anew", async () => {
  const { page, route } = await openCodex();
  page.openInCodex({ kind: "npc", id: 1 });
  route.keptHere("tab", "first").value = "second";
  route.select({ kind: "item", id: 2 });
  expect(route.keptHere("tab", "first").value).toBe("first");
  route.go(-1);
  expect(route.keptHere("tab", "first").value).toBe("second");
  route.select({ kind: "item", id: 2 });
  route.select({ kind: "npc", id: 1 });
  expect(route.keptHere("tab", "first").value).toBe("first");
});

test("Enter opens what has the name, or what is found first, once that is known", async () => {
  const results = [
    { kind: "item", id: 7718, name: "Herod's Shoulder" },
    { kind: "npc", id: 3975, name: "Herod" },
  ];
  const { search, page } = await openCodex(() => ({ results }));
  for (const [text, id] of [
    ["hero", 7718],
    [" herod ", 3975],
  ] as const) {
    search.query.value = text;
    const opened = search.openFirst();
    expect(page.codexEntity.value).toBeNull();
    await opened;
    expect(page.codexEntity.value?.id).toBe(id);
  }
});

test("an upgrade is for those who can wear it", () => {
  const who = (item: object, flavor = "classic_era") =>
    ["Warrior 60", "Warrior 39", "Shaman 60", "Mage 60", "Rogue 60", "Gambler 60"].filter((character) => {
      const [className, level] = character.split(" ");
      return canWear({ className: className!, level: Number(level), flavor }, item);
    });
  const everybody = who({});
  expect(everybody).toHaveLength(6);
  expect(who({ subtypeLabel: "Plate" })).toEqual(["Warrior 60", "Gambler 60"]);
  expect(who({ subtypeLabel: "Plate" }, "retail")).toContain("Warrior 39");
  expect(who({ subtypeLabel: "Cloth" })).toEqual(everybody);
  expect(who({ subtypeLabel: "Cloth", reqLevel: 56 })).not.toContain("Warrior 39");
  expect(who({ subtypeLabel: "Shields" })).toEqual(["Warrior 60", "Warrior 39", "Shaman 60", "Gambler 60"]);
  expect(who({ typeLabel: "Weapon", subtypeLabel: "Wands" })).toEqual(["Mage 60", "Gambler 60"]);
  expect(who({ tooltipLines: ["Classes: Mage, Rogue"] })).toEqual(["Mage 60", "Rogue 60"]);
  expect(
    who({ subtypeLabel: "Leather" }, "classic"),
    "each kind of armor is for its own classes there",
  ).toEqual(["Warrior 39", "Rogue 60", "Gambler 60"]);
});

test("each class fights with its own weapons", () => {
  const weapon = (kind: string, equipLoc = "INVTYPE_WEAPON") => ({ equipLoc, subtitle: `Weapon · ${kind}` });
  const can = (className: string, flavor: string, item: object, place = 16) =>
    canWearIn({ className, flavor, level: 90 }, item, place);
  const cases: [boolean, string, string, object, number?][] = [
    [false, "Rogue", "classic_era", weapon("One-Handed Axes")],
    [true, "Rogue", "retail", weapon("One-Handed Axes")],
    [false, "Rogue", "retail", weapon("Two-Handed Axes", "INVTYPE_2HWEAPON")],
    [false, "Druid", "classic_era", weapon("One-Handed Swords")],
    [false, "Mage", "classic_era", weapon("Bows", "INVTYPE_RANGED"), 18],
    [true, "Hunter", "classic_era", weapon("Bows", "INVTYPE_RANGED"), 18],
    [true, "Hunter", "classic", weapon("Bows", "INVTYPE_RANGED")],
    [true, "Mage", "classic", weapon("Wands", "INVTYPE_RANGEDRIGHT")],
    [false, "Mage", "classic_era", weapon("Daggers"), 17],
    [false, "Shaman", "classic_era", weapon("Daggers"), 17],
    [true, "Shaman", "classic_anniversary", weapon("Daggers"), 17],
    [false, "Warrior", "classic_era", weapon("Two-Handed Axes", "INVTYPE_2HWEAPON"), 17],
    [true, "Warrior", "classic", weapon("Two-Handed Axes", "INVTYPE_2HWEAPON"), 17],
    [false, "Hunter", "retail", { ...weapon("Polearms"), tooltipLines: ["Classes: Demon Hunter"] }],
    [true, "Warrior", "retail", { equipLoc: "INVTYPE_BODY", subtypeLabel: "Cloth" }, 4],
    [false, "Mage", "classic_era", { equipLoc: "INVTYPE_HEAD", tooltipLines: ["Head   Plate"] }, 1],
  ];
  for (const [expected, className, flavor, item, place] of cases)
    expect(can(className, flavor, item, place), `${className} ${flavor} ${JSON.stringify(item)}`).toBe(
      expected,
    );
});

test("items and spells belong to no zone; a zone's name leads to everything there, and new words to results", async () => {
  const { page, search } = await openCodex();
  search.chooseKind("quest");
  search.chooseZone("Durotar");
  search.chooseKind("npc");
  expect(search.zone.value).toBe("Durotar");
  search.chooseKind("item");
  expect(search.zone.value).toBe("");
  search.query.value = "wolf";
  search.openZone(" Westfall ");
  expect([search.kind.value, search.zone.value, search.query.value]).toEqual(["all", "Westfall", ""]);
  search.openZone("  ");
  expect(search.zone.value).toBe("Westfall");
  search.chooseKind("area");
  search.openZone("Westfall");
  expect(search.kind.value, "the list of zones is not what is in one").toBe("all");
  page.openInCodex({ kind: "npc", id: 1 });
  search.query.value = "wolf";
  expect(page.codexEntity.value).toBeNull();
});

test("while somebody types, one search is made, for the last words", async () => {
  const { search, core } = await openCodex((path) => ({ results: [{ id: 1, name: path }] }));
  vi.useFakeTimers();
  for (const text of ["l", "li", "lin"]) {
    search.query.value = text;
    search.search();
    await vi.advanceTimersByTimeAsync(100);
  }
  expect([search.results.loading.value, core.called("codex_fetch_json").length]).toEqual([true, 0]);
  await vi.advanceTimersByTimeAsync(40);
  vi.useRealTimers();
  expect(core.called("codex_fetch_json")).toHaveLength(1);
  expect(search.results.value[0]!.name).toContain(
    "q=lin&kind=all&flavor=retail&limit=60&includeUnverified=true",
  );
  search.query.value = "";
  search.search();
  expect([search.results.value, search.results.loading.value]).toEqual([[], false]);
});

test("hundreds of entries are asked for eight at a time, and each once", async () => {
  const doors: (() => void)[] = [];
  const { entries, core } = await openCodex(() => {
    const { promise, answer } = later<unknown>();
    doors.push(() => answer({ name: "Linen" }));
    return promise;
  });
  const loads = Array.from({ length: 40 }, (_, id) => entries.loadCodexItem((id % 20) + 1));
  await settled();
  expect(doors).toHaveLength(8);
  while (doors.length > 0) {
    doors.splice(0).forEach((open) => open());
    await settled();
  }
  expect((await Promise.all(loads)).every((item) => item?.name === "Linen")).toBe(true);
  expect(core.called("codex_fetch_json")).toHaveLength(20);
});

test("a task that fails makes room for the next one", async () => {
  const inTurn = atMost(1);
  const failing = inTurn(() => Promise.reject("no"));
  const next = inTurn(async () => "yes");
  await expect(failing).rejects.toBe("no");
  expect(await next).toBe("yes");
});

test("names that strangers wrote add nothing to what is copied into the game", () => {
  expect(chatText("A\n/script evil()\tB")).toBe("A /script evil() B");
  expect(wayTo("Du\nrotar", { x: 1, y: 2.25 }, "Ore\r\n/quit")).toBe("/way Du rotar 1.0 2.3 Ore /quit");
  expect(itemLinkCommand({ id: 7.5, name: 'x"); evil("\\' })).toBe(
    String.raw`/run DEFAULT_CHAT_FRAME:AddMessage("\124cffffffff\124Hitem:7:0:0:0\124h[x\"); evil(\"\\]\124h\124r")`,
  );
});

test("an item is compared with the weaker of what a character wears there", () => {
  const ring = (slot: number, itemId: number, itemLevel: number) => ({
    slot,
    itemId,
    itemLevel,
    name: `${itemId}`,
    quality: 3,
    tooltipLines: ["+4 Spirit"],
  });
  const hero = { name: "A", realm: "B", level: 60, className: "Rogue", specName: "" };
  const item = {
    id: 9,
    flavor: "classic_era",
    itemLevel: 50,
    equipLoc: " invtype_finger",
    tooltipLines: ["+7 Stamina", "+4 Spirit", "Equip: Improves your chance to hit by 1%."],
  };
  const verdictFor = (...equipment: ReturnType<typeof ring>[]) => {
    const { takenOff, verdict, changes } = upgradeFor(item, { ...hero, equipment });
    return [takenOff[0]?.itemId, verdict, changes.map(({ label, delta }) => `${label} ${delta}`)];
  };
  expect(verdictFor(ring(11, 1, 60), ring(12, 2, 45), ring(13, 3, 10))).toEqual([
    2,
    "+5 ilvl",
    ["Stamina 7", "Hit 1"],
  ]);
  expect(verdictFor(ring(11, 1, 60))).toEqual([1, "-10 ilvl", ["Stamina 7", "Hit 1"]]);
  expect(verdictFor(ring(11, 9, 50))).toEqual([9, "Equipped", []]);
  expect(verdictFor()[1]).toBe("Empty Slot");
  const forAMage = upgradeFor(item, { ...hero, className: "Mage" }).changes;
  expect(
    forAMage.map(({ label }) => label),
    "hit with weapons is nothing for a mage",
  ).toEqual(["Stamina", "Spirit"]);
  const claws = {
    ...item,
    tooltipLines: ["Equip: +280 Attack Power in Cat, Bear, and Dire Bear forms only."],
  };
  const powerFor = (className: string) => upgradeFor(claws, { ...hero, className }).changes.length;
  expect([powerFor("Druid"), powerFor("Warrior")]).toEqual([1, 0]);
});

test("items stand side by side with what tells them apart, thousands of armor and damage too", () => {
  const telling = ["1,234 Armor", "1,012 - 1,890 Damage   Speed 3.60", "+212 Agility", "Equip: Sings."];
  const tooltipLines = ["Binds when picked up", ...telling, "Durability 55 / 55"];
  expect(tellingLines({ tooltipLines })).toEqual(telling);
});

test("armor of Retail is compared by the attribute of the character, whoever saw it first", () => {
  const [flavor, equipLoc] = ["retail", "INVTYPE_CHEST"];
  const druid = { name: "A", realm: "B", level: 90, className: "Druid", specName: "Balance" };
  const robe = { slot: 5, itemId: 1, itemLevel: 250, name: "Robe", quality: 4, equipLoc };
  const equipment = [{ ...robe, tooltipLines: ["+1,200 Intellect", "+345 Stamina"] }];
  for (const seen of ["+1,212 Agility", "+1,212 Agility or Intellect"]) {
    const item = { id: 2, flavor, equipLoc, itemLevel: 259, tooltipLines: [seen, "+345 Stamina"] };
    const { changes } = upgradeFor(item, { ...druid, equipment });
    expect(changes.map(({ label, delta }) => `${label} ${delta}`)).toEqual(["Intellect 12"]);
  }
});

test("a weapon is compared with the weapon of who fights with one, and with the weaker of two", () => {
  const held = (slot: number, itemLevel: number, equipLoc: string, subtypeLabel: string) =>
    ({ slot, itemId: slot, itemLevel, equipLoc, subtypeLabel, name: subtypeLabel, quality: 3 }); // prettier-ignore
  const sword = {
    id: 9,
    flavor: "classic_era",
    itemLevel: 62,
    equipLoc: "INVTYPE_WEAPON",
    subtypeLabel: "One-Handed Swords",
  };
  const verdictFor = (...equipment: ReturnType<typeof held>[]) =>
    upgradeFor(sword, { name: "A", realm: "B", level: 60, className: "Mage", specName: "", equipment })
      .verdict;
  const main = held(16, 65, "INVTYPE_WEAPONMAINHAND", "Daggers");
  expect(verdictFor(main, held(17, 56, "INVTYPE_HOLDABLE", "Miscellaneous"))).toBe("-3 ilvl");
  expect(verdictFor(main, held(17, 56, "INVTYPE_WEAPON", "Daggers"))).toBe("+6 ilvl");
});

test("a staff is compared with both hands, and an orb with the staff that it takes away", () => {
  const thing = (slot: number, itemLevel: number, equipLoc: string, power: number) => {
    const tooltipLines = [`+${power} Spell Power`];
    return { id: slot, flavor: "classic_era", slot, itemId: slot, itemLevel, equipLoc, name: equipLoc, quality: 3, tooltipLines }; // prettier-ignore
  };
  const sword = thing(16, 60, "INVTYPE_WEAPON", 20);
  const orb = thing(17, 63, "INVTYPE_HOLDABLE", 15);
  const staff = { ...thing(16, 62, "INVTYPE_2HWEAPON", 30), itemId: 1, id: 1 };
  const compare = (item: typeof orb, ...equipment: (typeof orb)[]) => {
    const mage = { name: "A", realm: "B", level: 60, className: "Mage", specName: "", equipment };
    const { takenOff, verdict, changes } = upgradeFor(item, mage);
    return [takenOff.map(({ name }) => name), verdict, changes[0]?.delta];
  };
  expect(compare(staff, sword, orb)).toEqual([["INVTYPE_WEAPON", "INVTYPE_HOLDABLE"], "-1 ilvl", -5]);
  expect(compare(orb, staff)).toEqual([["INVTYPE_2HWEAPON"], "+1 ilvl", -15]);
});
