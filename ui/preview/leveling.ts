import classGuides from "../../data/guide/forever_class_guides.json";
import first from "../../data/guide/forever_guide.json";
import rest from "../../data/guide/forever_guide_30_60.json";
import type {
  GuideAudience,
  GuideCharacterRecord,
  GuideCompanionLive,
  GuideRouteSettings,
  GuideStatePayload,
  GuideStep,
  LevelingPackSummary,
} from "../src/bridge/records";
import { withStepState, type StepState } from "../src/state/guide/marks";
import { isRouteSettingsValid } from "../src/state/guide/playable";
import type { FakeCore } from "../tests/fake-core";

// Plays a leveling guide without the core. It has the steps of the official guide.

const noLists = { secondaryCategories: [], conditions: [], noteLabel: "" };
const steps = [...first.steps, ...rest.steps].map(
  (step) => ({ ...noLists, ...step }) as unknown as GuideStep,
);
const dataset = {
  id: "forever-session-1",
  title: "WoW Forever",
  classGuides,
  steps,
  chapters: [...first.chapters, ...rest.chapters],
  paths: [...first.paths, ...rest.paths],
};

/**
 * Nearly the same route as from the core. Parts that are for other characters stay in the steps, which does not matter
 * here.
 */
function routeOf(settings: GuideRouteSettings | null): GuideStep[] {
  if (!isRouteSettingsValid(settings)) return [];
  const { race, class: playedClass, start } = settings;
  const fits = ({ races, classes, legs, anyOf, excludeClasses }: GuideAudience): boolean =>
    anyOf?.some(fits) ??
    ((races?.includes(race) ?? true) &&
      (classes?.includes(playedClass) ?? true) &&
      (legs?.includes(start === "tauren" ? "mulgore" : start) ?? true) &&
      !excludeClasses?.includes(playedClass));
  return steps.filter(({ audience }) => !audience || fits(audience));
}

const now = () => Math.floor(Date.now() / 1000);

const pack = {
  id: "official",
  name: "WoW Forever 1–60",
  tagline: "Horde route with class plans",
  description: "",
  flavor: "forever",
  faction: "horde",
  version: "1.0.0",
  tags: ["official", "1-60"],
  author: "Tallowick",
  stepCount: steps.length,
  chapterCount: 8,
  isBuiltin: true,
  isActive: true,
  updatedAt: 0,
};
const own = {
  id: "own",
  name: "Solo without dungeons",
  author: "Chromie#21357",
  serverId: "7",
  isBuiltin: false,
};
const packs: LevelingPackSummary[] = [pack, { ...pack, ...own, version: "2.1.0", isActive: false }];

function character(name: string, settings: GuideRouteSettings | null, level: number, done: number) {
  const route = routeOf(settings);
  const live: GuideCompanionLive = {
    charKey: name,
    name,
    realm: "Tarnhold",
    classFile: settings?.class.toUpperCase() ?? "ROGUE",
    level,
    xp: 4100,
    xpMax: 9800,
    zone: "The Barrens",
    subZone: "The Crossroads",
    x: 51.9,
    y: 30.1,
    lastSeen: now() - done * 60,
    completedQuestIds: route.slice(0, done).flatMap(({ questId }) => questId ?? []),
    activeQuests: route
      .slice(done, done + 9)
      .flatMap(({ questId }) => (questId ? { questId, complete: false, objectivesText: "3/8" } : [])),
  };
  return {
    id: name,
    name,
    settings,
    stepNotes: {},
    history: [],
    redoHistory: [],
    updatedAt: 0,
    progress: Object.fromEntries(route.slice(0, done).map(({ id }) => [id, "done"])),
    live: level > 0 ? live : null,
  } as GuideCharacterRecord;
}

export function furnishGuide(core: FakeCore, wishes: URLSearchParams): void {
  const state: GuideStatePayload = {
    companionInstalled: !wishes.has("new"),
    companionGuideReady: !wishes.has("new"),
    guideSource: "bundled",
    guideRevision: "",
    activePackId: "official",
    activePackName: "Official",
    lastCharacterId: null,
    leftOut: { steps: [], questsInLog: [] },
    upNext: { steps: [] },
    canCatchUp: false,
    number: 0,
    characters: wishes.has("new")
      ? []
      : [
          character("Torgrimm", { race: "orc", class: "warrior", start: "durotar", spec: "arms" }, 14, 240),
          character("Maerwyn", { race: "tauren", class: "druid", start: "tauren", spec: "" }, 31, 700),
          character("Zarek", null, 3, 0),
          character("Planned", { race: "undead", class: "mage", start: "durotar" }, 0, 0),
        ],
  };
  type Args = Record<string, any>;
  const change = (work: (one: GuideCharacterRecord, args: Args) => void) => (args: Args) => {
    work(
      state.characters.find(({ id }) => id === args.characterId)!,
      args,
    );
    return structuredClone(state);
  };
  const progressTo = (one: GuideCharacterRecord, progress: Record<string, string>) => {
    one.history.push(one.progress);
    one.redoHistory = [];
    one.progress = progress;
  };
  const swap = (from: "history" | "redoHistory", to: "history" | "redoHistory") =>
    change((one) => {
      one[to].push(one.progress);
      one.progress = one[from].pop()!;
    });
  Object.assign(core.answers, {
    get_character_guide: ({ characterId }: Args) => {
      const follower = state.characters.find(({ id }) => id === characterId);
      return { ...dataset, steps: routeOf(follower?.settings ?? null) };
    },
    refresh_leveling_guide: () => dataset,
    get_guide_state: () => structuredClone(state),
    get_guide_news: () => null,
    list_leveling_packs: () => ({ activePackId: "official", packs }),
    search_community_packs: () => ({
      total: 2,
      packs: [1, 2].map((n) => ({
        ...pack,
        id: `${n}`,
        itemCount: 900 * n,
        downloads: 7 ** n,
        isOwner: n > 1,
      })),
    }),
    activate_leveling_pack: () => ({ activePackId: "official", packs }),
    select_guide_character: change((one) => (state.lastCharacterId = one.id)),
    add_guide_character: ({ name }: Args) => {
      state.characters.push(character(name, null, 0, 0));
      state.lastCharacterId = name;
      return structuredClone(state);
    },
    rename_guide_character: change((one, { name }) => (one.name = name)),
    delete_guide_character: change(
      (one) => (state.characters = state.characters.filter((other) => other !== one)),
    ),
    update_guide_route_settings: change((one, { settings }) => (one.settings = settings)),
    set_guide_step_status: change((one, { stepId, status }) => {
      if (wishes.has("error")) throw "The guide's file could not be written.";
      const step = steps.find(({ id }) => id === stepId)!;
      progressTo(one, withStepState(one.progress, step, (status ?? "") as StepState));
    }),
    set_guide_active_step: change((one, { stepId }) => {
      const ids = routeOf(one.settings).map(({ id }) => id);
      progressTo(one, Object.fromEntries(ids.slice(0, ids.indexOf(stepId)).map((id) => [id, "done"])));
    }),
    set_guide_step_note: change((one, { stepId, note }) => (one.stepNotes[stepId] = note)),
    undo_guide_progress: swap("history", "redoHistory"),
    redo_guide_progress: swap("redoHistory", "history"),
  });
}
