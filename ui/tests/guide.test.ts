import { h, render } from "preact";
import { expect, test } from "vitest";
import type {
  CharacterGuide,
  GuideCharacterRecord,
  GuideRouteSettings,
  GuideStatePayload,
  GuideStep,
} from "../src/bridge/records";
import { fileNameOf } from "../src/state/guide/packs";
import { findSteps, groupByPath, summarize } from "../src/state/guide/progress";
import { guideStepState } from "../src/state/guide/marks";
import { isPlayedIn, racesOf } from "../src/state/guide/playable";
import { routeNotes, withSetting } from "../src/state/guide/settings";
import { instructionOf, locationLabel, questTrackerMacro, trainingLevelOf } from "../src/state/guide/steps";
import { packFlavorOf } from "../src/state/guide/template";
import { FakeCore } from "./fake-core";
import { freshStores, later, settled } from "./interface";

const orc: GuideRouteSettings = { race: "orc", class: "warrior", start: "durotar", spec: "arms" };

const step = (id: string, more: Partial<GuideStep> = {}): GuideStep => ({
  id,
  text: id,
  section: "",
  category: "note",
  secondaryCategories: [],
  conditions: [],
  noteLabel: "",
  ...more,
});

test("a step can take its state from others", () => {
  const from = step("x", { completionFrom: ["a", "b"] });
  const tracker = step("x", { questTracking: { variants: [] }, orderBefore: "a" });
  const cases: [Record<string, string>, GuideStep, string][] = [
    [{ a: "done", b: "skipped" }, from, "skipped"],
    [{ a: "done", b: "deferred" }, from, "deferred"],
    [{ a: "done" }, from, ""],
    [{ a: "skipped" }, tracker, "skipped"],
    [{ a: "skipped", x: "done" }, tracker, "done"],
  ];
  for (const [progress, one, state] of cases) expect(guideStepState(progress, one)).toBe(state);
});

test("a choice of the route brings or rules out others", () => {
  const cases: [GuideRouteSettings | null, "race" | "class" | "start" | "spec", string, string, string][] = [
    [null, "race", "orc", "horde", "orc  "],
    [orc, "race", "tauren", "horde", "tauren warrior durotar arms"],
    [orc, "race", "human", "all", "human warrior elwynn arms"],
    [orc, "race", "undead", "horde", "undead warrior durotar arms"],
    [{ ...orc, class: "shaman" }, "race", "undead", "horde", "undead  "],
    [{ ...orc, spec: "prot" }, "class", "rogue", "horde", "orc rogue durotar combat"],
    [{ race: "skyborne", class: "", start: "" }, "class", "druid", "alliance", "skyborne druid elwynn feral"],
    [orc, "spec", "prot", "horde", "orc warrior durotar prot"],
  ];
  for (const [before, setting, value, faction, expected] of cases) {
    const { race, class: playedClass, start, spec } = withSetting(before, setting, value, faction);
    expect(`${race} ${playedClass} ${start}${spec && ` ${spec}`}`).toBe(expected);
  }
  expect(routeNotes(orc)).toEqual([]);
  expect(routeNotes({ ...orc, start: "tauren" })).toHaveLength(2);
  expect(routeNotes({ race: "skyborne", class: "druid", start: "teldrassil" })).toEqual([]);
});

test("only who can be played in a client's game is offered there", () => {
  const offered = (flavor: string) => [
    racesOf("horde").filter((race) => isPlayedIn(flavor, race)).length,
    isPlayedIn(flavor, "undead", "paladin"),
  ];
  expect(["forever", "classic_era", "retail", "unknown"].map(offered)).toEqual([
    [5, true],
    [4, false],
    [4, true],
    [5, true],
  ]);
  expect(isPlayedIn("classic_era", "nightelf", "druid")).toBe(true);
});

test("what steps say is fit for the game, whoever wrote them", () => {
  const quests = [788, -1, 2.5, "1) evil()" as unknown as number].map((id) => ({ id, name: `${id}` }));
  const tracker = questTrackerMacro(step("a", { questTracking: { variants: [{ quests }] } }))!;
  expect(tracker.command).toContain("ipairs({788})");
  expect(tracker.quests).toHaveLength(1);
  const older = questTrackerMacro(step("a", { questTracking: { variants: [{ quests }] } }), "classic_era")!;
  expect(older.command).not.toContain("C_QuestLog");
  expect(older.command.length).toBeLessThan(256);

  const objective = (questId: number, action: string) => ({ quest: "", questId, action, requirements: [] });
  const place = { name: "", zone: "Durotar" };
  expect(locationLabel({ ...place, coordinates: [43, 68.44], note: "up" })).toBe("Durotar (43, 68.4) — up");
  expect(locationLabel({ ...place, area: [1, 2, 3.5, 4] })).toBe("Durotar (1–3.5, 2–4)");
  expect(instructionOf({ ...objective(1, "complete"), instruction: "COMPLETE:   Go." })).toBe("Go.");
  const levels = ["Train level 8 here", "Train"].map((text) =>
    trainingLevelOf(step("c", { category: "train", text, section: "Level 61" })),
  );
  expect(levels).toEqual([8, null]);
});

test("packs are named for the server and for the disk", () => {
  const name = (name: string) => fileNameOf({ name, version: "1.2.0" });
  expect(name("Forever 1–60 (Custom Fork)!")).toBe("forever-1-60-custom-fork-v1.2.0.json");
  expect(name("…")).toBe("leveling-pack-v1.2.0.json");
  const flavors = ["forever", "classic", "tbc", "retail_ptr"].map(packFlavorOf);
  expect(flavors).toEqual(["forever", "mists", "anniversary", "retail"]);
});

test("finished steps are listed as the player wishes, and all of them to who searches", () => {
  const route = Array.from({ length: 20 }, (_, n) =>
    step(`s${n}`, { path: n > 13 && n !== 17 ? "cave" : null }),
  );
  const done = Object.fromEntries(route.slice(0, 12).map(({ id }) => [id, "done"]));
  const summary = summarize(route, { ...done, s12: "deferred" });
  const list = (filter: object) =>
    findSteps(
      summary,
      { finished: "recent-5", category: "all", chapter: "all", query: "", ...filter },
      ({ text }) => text,
    );
  const places = (filter: object) => list(filter).map(({ position }) => position);
  expect(places({}).slice(0, 6)).toEqual([8, 9, 10, 11, 12, 14]);
  expect(places({ finished: "hidden" })[0]).toBe(14);
  expect(places({ finished: "all" })).toHaveLength(19);
  expect(places({ query: " S1 " })).toEqual([2, 11, 12, 14, 15, 16, 17, 18, 19, 20]);
  expect(places({ category: "travel" })).toEqual([]);

  const groups = groupByPath(list({ finished: "hidden" }), [{ id: "cave", title: "", description: "" }]);
  expect(groups.map((one) => ("path" in one ? one.steps.length : one.step.id))).toEqual(["s13", 3, "s17", 2]);
});

test("what is left out with a quest counts as skipped, but for what has a mark of its own", () => {
  const { steps, next } = summarize([step("a"), step("b"), step("c")], { a: "done" }, ["a", "b"]);
  expect(steps.map(({ state, isLeftOut }) => `${state} ${isLeftOut}`)).toEqual([
    "done false",
    "skipped true",
    " false",
  ]);
  expect(next?.step.id).toBe("c");
});

test("what the character can do now comes first, and the route's order only where nobody knows", () => {
  const route = ["a", "b", "c", "d"].map((id) => step(id));
  const see = (progress: Record<string, string>, steps: string[], level?: number) => {
    const { next, then, nextLevel } = summarize(route, progress, [], { steps, level });
    return next ? [next, ...then].map((one) => one.step.id).join("") : nextLevel;
  };
  expect(see({}, [])).toBe("abcd");
  expect(see({}, ["c", "b", "gone"])).toBe("cb");
  expect(see({ c: "done" }, ["c", "b"])).toBe("b");
  expect(see({ b: "deferred" }, ["b", "a"])).toBe("ba"); // the quest log is full
  expect(see({}, [], 12)).toBe(12);
  expect(summarize(route.slice(0, 2), { a: "deferred" }, [], undefined, ["b"]).next).toBeUndefined();
});

// --- With the core ---

const character = (id: string, lastSeen: number, progress = {}): GuideCharacterRecord => ({
  id,
  name: id,
  settings: orc,
  progress,
  stepNotes: {},
  history: [],
  redoHistory: [],
  updatedAt: 0,
  live: {
    charKey: id,
    name: id,
    realm: "",
    classFile: "WARRIOR",
    level: 5,
    lastSeen,
    completedQuestIds: [],
    activeQuests: [],
  },
});

const stateOf = (lastCharacterId: string, ...characters: GuideCharacterRecord[]): GuideStatePayload => ({
  companionInstalled: true,
  companionGuideReady: true,
  guideSource: "",
  guideRevision: "",
  activePackId: "mine",
  activePackName: "",
  lastCharacterId,
  characters,
  leftOut: { steps: [], questsInLog: [] },
  upNext: { steps: [] },
  canCatchUp: false,
  number: characters.reduce((sum, { live }) => sum + (live?.lastSeen ?? 0), 0),
});

async function openGuide(
  state: GuideStatePayload,
  more: Partial<CharacterGuide> = {},
  steps = [step("one"), step("two")],
) {
  const core = new FakeCore();
  Object.assign(core.answers, {
    get_character_guide: () => ({ paths: [], chapters: [], classGuides: [], steps, ...more }),
    list_leveling_packs: () => ({ activePackId: "", packs: [] }),
    get_guide_state: () => structuredClone(state),
  });
  const stores = await freshStores(core);
  const guide = await import("../src/state/guide/guide");
  const progress = await import("../src/state/guide/progress");
  await guide.load();
  return { ...stores, guide, progress, steps };
}

test("a mark is shown at once, no earlier poll undoes it, and a refusal takes it back", async () => {
  const { core, guide, progress, steps, toast } = await openGuide(stateOf("a", character("a", 1)));
  const next = () => progress.summary.value.next?.step.id;
  const [polled, marked] = [later<GuideStatePayload>(), later<GuideStatePayload>()];
  core.answers.get_guide_news = () => polled.promise;
  core.answers.set_guide_step_status = () => marked.promise;

  const poll = guide.poll();
  const mark = progress.mark(steps[0]!, "done");
  expect(next()).toBe("two");
  polled.answer(stateOf("a", character("a", 1)));
  await poll;
  expect(next()).toBe("two");
  marked.answer(stateOf("a", character("a", 1, { one: "done" })));
  await mark;
  expect(next()).toBe("two");

  core.answers.set_guide_step_status = () => Promise.reject("The disk is full.");
  const refused = progress.mark(steps[1]!, "done");
  expect(next()).toBeUndefined();
  await refused;
  expect([next(), toast.error.value]).toEqual(["two", "The disk is full."]);
});

test("the first look at many characters is told in one line", async () => {
  const { core, guide, toast } = await openGuide(stateOf("a", character("a", 5)));
  const syncNote = Array.from({ length: 60 }, (_, n) => `Synced 5 steps for C${n}`).join(" · ");
  core.answers.get_guide_news = () => ({ ...stateOf("b", character("a", 5)), syncNote });
  await guide.poll();
  expect(toast.lines.value).toEqual(["Synced the steps of 60 characters from WoW quest progress"]);
});

test("the character that the player logs in with is shown, and news of nothing draws nothing", async () => {
  const { core, guide } = await openGuide(stateOf("a", character("a", 5), character("b", 3)));
  const before = guide.state.value;
  core.answers.get_guide_news = ({ number }) => (number === before!.number ? null : stateOf("a"));
  await guide.poll();
  expect(guide.state.value).toBe(before);

  const selected = (id: string) => stateOf(id, character("a", 5), character("b", 9), character("new", 99));
  core.answers.get_guide_news = () => selected("a");
  core.answers.select_guide_character = ({ characterId }) => selected(characterId);
  await guide.poll();
  await settled();
  expect(guide.character.value?.id).toBe("b");
  expect(guide.settings.value).toBe(before!.characters[1]!.settings);
});

test("a character of the other side gets no route, and only a planned one may become another", async () => {
  const seen = character("a", 1);
  const human = { ...seen, settings: null, live: { ...seen.live!, raceKey: "human" } };
  const planned = { ...seen, settings: { ...orc, race: "human", start: "elwynn" }, live: null };
  for (const [one, isStranger] of [
    [human, true],
    [planned, false],
  ] as const) {
    await openGuide(stateOf("a", one), { strangersRace: "human" }, []);
    const settings = await import("../src/state/guide/settings");
    expect([settings.strangersRace.value, settings.isStranger.value]).toEqual(["human", isStranger]);
  }
});

test("a character of the other side keeps the plan for its class, and is led to the import if nobody shares a guide", async () => {
  const seen = character("a", 1);
  const human = { ...seen, settings: null, live: { ...seen.live!, raceKey: "human" } };
  const arms = { id: "arms", name: "Arms Warrior", shortName: "Arms", talents: [], training: [] };
  const classGuides = [{ class: "warrior", defaultSpec: "arms", specs: [arms as never] }];
  const strange = { strangersRace: "human", strangersSide: "alliance", classGuides };
  const { core } = await openGuide(stateOf("a", human), strange, []);
  core.answers.search_community_packs = () => ({ packs: [], total: 0 });
  const { GuideView } = await import("../src/pages/guide/view");
  const { GuidePacksModal } = await import("../src/pages/guide/packs");
  const [page, dialog] = [document.createElement("div"), document.createElement("div")];
  const click = (place: HTMLElement, label: string) =>
    [...place.querySelectorAll("button")].find(({ textContent }) => textContent === label)!.click();
  render(h(GuideView, null), page);
  expect(page.textContent).toContain("Arms Warrior");
  click(page, "Find Guides for the Alliance");
  render(h(GuidePacksModal, null), dialog);
  await (await import("../src/state/guide/packs")).directory.search();
  await settled();
  click(dialog, "Import a File or Code");
  await settled();
  expect(dialog.querySelector("textarea")).not.toBeNull();

  const packs = await import("../src/state/guide/packs");
  packs.pasted.value = null;
  packs.tab.value = "community";
  const { config } = await import("../src/state/config");
  config.value = { ...config.value!, marketServerUrl: null };
  await settled();
  expect(page.textContent).not.toContain("Find Guides");
  click(page, "Import a File or Code");
  await settled();
  expect(dialog.querySelector("textarea"), "at once, as there is no Tallowick Cloud").not.toBeNull();
  for (const place of [page, dialog]) render(null, place);
});

test("a leveling pack leads a race that the official guide does not know, and goes on in Outland", async () => {
  const seen = character("a", 1);
  const draenei = { ...seen, settings: null, live: { ...seen.live!, level: 62, unknownRace: "Draenei" } };
  const { clients } = await openGuide(stateOf("a", draenei), { isInOrder: true });
  clients.open([{ ...clients.selected.value!, flavor: "classic_anniversary" }]);
  const { GuideView } = await import("../src/pages/guide/view");
  const place = document.createElement("div");
  render(h(GuideView, null), place);
  expect(place.querySelector(".guide-next")?.textContent).toContain("one");
  expect(place.textContent).not.toMatch(/1. Race|Outland/);
  render(null, place);
});

test("where the guide is for another game, the page speaks of no other and offers what would serve", async () => {
  const { guide, clients } = await openGuide(stateOf("", character("a", 1)), { madeFor: "WoW Forever" }, []);
  const pack = (name: string, flavor: string) => ({ name, id: name, flavor, faction: "horde", tags: [] });
  const { GuideView } = await import("../src/pages/guide/view");
  const place = document.createElement("div");
  for (const [isBuiltin, title] of [
    [true, "There is no guide for Retail"],
    [false, "Your guide is for WoW Forever"],
  ] as const) {
    const packs = [{ ...pack("Chosen", "forever"), isBuiltin }, pack("Mine", clients.selected.value!.flavor)];
    guide.packs.set({ activePackId: "Chosen", packs: packs as never });
    render(h(GuideView, null), place);
    await settled();
    expect(place.textContent).toContain(title);
  }
  expect(place.textContent).not.toMatch(/Sync|Update Guide/);
  const buttons = [...place.querySelectorAll(".guide-next-actions button")];
  expect(buttons.map((button) => button.textContent)).toEqual([
    "Use Mine",
    expect.stringContaining("Find Guides for Retail"),
  ]);
  render(null, place);
});

test("the packs that are offered to a character lead through its game, on its side", async () => {
  const { guide, clients } = await openGuide(stateOf("", character("a", 1)));
  const { packsThatServe } = await import("../src/state/guide/packs");
  const rows = ["forever horde", "retail horde", "retail alliance", "TBC all", "classic_era alliance"];
  const packs = rows.map((name, at) => {
    const [flavor, faction] = name.split(" ");
    return { id: name, name, flavor, faction, isBuiltin: at === 0 };
  });
  guide.packs.set({ activePackId: "", packs: packs as never });
  const offered = (flavor: string, side?: string) => {
    clients.open([{ ...clients.selected.value!, flavor: flavor as never }]);
    return packsThatServe(side).map(({ name }) => name);
  };
  expect(offered("retail", "alliance")).toEqual(["retail alliance"]);
  expect(offered("classic_anniversary", "alliance")).toEqual(["TBC all"]);
  expect(offered("classic_era")).toEqual(["forever horde", "classic_era alliance"]);
  expect(offered("classic")).toEqual([]);
});

test("the page speaks of a sync only where the companion is installed", async () => {
  const { guide } = await openGuide(stateOf("a", character("a", 1)));
  const { GuideView } = await import("../src/pages/guide/view");
  const place = document.createElement("div");
  render(h(GuideView, null), place);
  expect(place.textContent).toContain("Sync Companion");
  const without = { companionInstalled: false, companionGuideReady: false };
  await guide.changeGuide(async () => ({
    ...stateOf("a", { ...character("a", 1), live: null }),
    ...without,
  }));
  expect(place.textContent).not.toMatch(/Sync Companion|Synced with/);
  render(null, place);
});

test("a note that was written for later is there when the step is done", async () => {
  const noted = { ...character("a", 1), stepNotes: { one: "Bring a friend" } };
  const { steps } = await openGuide(stateOf("a", noted));
  const { StepDetails } = await import("../src/pages/guide/step-details");
  const place = document.createElement("div");
  render(h(StepDetails, { step: steps[0]! }), place);
  expect(place.textContent).toContain("Bring a friend");
});

test("a note for later stays while it is written, whatever else happens on the page", async () => {
  const { core, guide } = await openGuide(stateOf("a", character("a", 1, { one: "deferred" })));
  const progress = await import("../src/state/guide/progress");
  const { readKept } = await import("../src/state/drafts");
  const note = () => progress.noteOn("one").fields.note;
  progress.noteOn("one").write({ note: "Bring a fri" });
  await guide.changeGuide(async () => stateOf("b", character("a", 2), character("b", 3)));
  expect(note()).toBe("");
  await guide.changeGuide(async () => ({ ...stateOf("a", character("a", 2)), activePackId: "another" }));
  expect(note(), "another pack's step of that name").toBe("");
  await guide.changeGuide(async () => stateOf("a", character("a", 2), character("b", 3)));
  expect(note()).toBe("Bring a fri");
  expect(readKept("note mine a one"), "for the next start").toEqual({ note: "Bring a fri" });
  core.answers.set_guide_step_note = ({ note }) =>
    stateOf("a", { ...character("a", 2), stepNotes: { one: note } });
  await progress.saveNote("one");
  expect([note(), readKept("note mine a one")]).toEqual(["Bring a fri", null]);
});

test("a chapter that another guide does not have hides none of its steps", async () => {
  const chapters = ["one", "two"].map((id) => ({ id, title: id }));
  const steps = [step("a", { chapter: "one" }), step("b", { chapter: "two" })];
  const { guide, progress } = await openGuide(stateOf("a", character("a", 1)), { chapters }, steps);
  progress.chosenChapter.value = "two";
  expect(progress.listed.value).toHaveLength(1);
  guide.dataset.set({ ...guide.dataset.value!, chapters: [], steps: [step("c"), step("d")] });
  expect(progress.listed.value).toHaveLength(2);
});

test("the guide is read again for another character, and not after each mark", async () => {
  const { core, guide } = await openGuide(stateOf("a", character("a", 1), character("b", 1)));
  const asked: (string | null)[] = [];
  core.answers.get_character_guide = ({ characterId }) => {
    asked.push(characterId);
    return { paths: [], chapters: [], classGuides: [], steps: [step(characterId)] };
  };
  await guide.changeGuide(async () => stateOf("a", character("a", 1, { one: "done" }), character("b", 1)));
  expect(asked).toEqual([]);
  await guide.changeGuide(async () => stateOf("b", character("a", 1), character("b", 1)));
  expect([asked, guide.dataset.value?.steps[0]?.id]).toEqual([["b"], "b"]);
});

test("the guide is shown again after a look at a client whose state could not be read", async () => {
  const { core, guide, clients } = await openGuide(stateOf("a", character("a", 1)));
  const healthy = clients.selected.value!;
  const { get_guide_state } = core.answers;
  core.answers.get_guide_state = () => Promise.reject("The disk has a fault.");
  clients.open([{ ...healthy, id: "broken" }]);
  await guide.load();
  core.answers.get_guide_state = get_guide_state!;
  clients.open([healthy]);
  await guide.load();
  expect(guide.dataset.value?.steps).toHaveLength(2);
});

test("an edited file that renews the guide which is followed shows its steps at once, and tells no sync without a companion", async () => {
  const state = { ...stateOf("a", character("a", 1)), companionGuideReady: false };
  const { core, guide, toast } = await openGuide(state);
  const packs = await import("../src/state/guide/packs");
  core.answers.get_character_guide = () => ({
    paths: [],
    chapters: [],
    classGuides: [],
    steps: [step("new")],
  });
  core.answers.import_leveling_pack_input = () => ({ name: "Mine", stepCount: 1, isActive: true });
  await packs.importText("{}", false);
  expect(guide.dataset.value?.steps.map(({ id }) => id)).toEqual(["new"]);
  expect(toast.info.value).toBe('Imported & activated "Mine" (1 step)!');
});

test("a pack is offered to the server for the game and the sides that its file names, however it is written", async () => {
  const { account } = await openGuide(stateOf("a", character("a", 1)));
  account.status.set({ loggedIn: true, user: { battletag: "Chromie#1" } } as never);
  const packs = await import("../src/state/guide/packs");
  const offered = (flavor: string, faction: string) => {
    packs.openPublishForm({ id: flavor, name: "", flavor, faction, tags: [] } as never);
    const { fields } = packs.form.value!.texts;
    return [fields.flavor, fields.faction];
  };
  expect(offered("Classic_Era", "Alliance")).toEqual(["classic_era", "alliance"]);
  expect(offered("Classic", "Both")).toEqual(["mists", "all"]);
  expect(offered("vanilla", "horde"), "the game of the selected client").toEqual(["retail", "horde"]);
});

test("who pulls what another computer has published goes on in the pack that he follows", async () => {
  const { core } = await openGuide(stateOf("a", character("a", 1)));
  const packs = await import("../src/state/guide/packs");
  core.answers.pull_community_leveling_pack = () => ({});
  await packs.pullNewer({ id: "s1", name: "Mine" } as never);
  expect(core.called("pull_community_leveling_pack")).toMatchObject([
    { serverPackId: "s1", activate: false },
  ]);
});
