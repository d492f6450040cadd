import chains from "../../../../data/guide/quest_chains.json";
import type { GuideAudience, GuideRouteSettings, GuideStep } from "../../bridge/records";
import { entryOf } from "../keyed";

// Which steps of a guide a character follows, and in which order. The core and the companion in the game know the same
// rules; tests/guide/routes.json holds all three to them.

const hordeRaces = ["tauren", "orc", "troll", "undead", "skyborne"];
const allianceRaces = ["human", "dwarf", "nightelf", "gnome", "skyborne"];
const ownAllianceRaces = allianceRaces.slice(0, -1);
const hordeStarts = ["tauren", "durotar"];
const allianceStarts = ["elwynn", "dunmorogh", "teldrassil"];

const raceClasses: Record<string, string[]> = {
  tauren: ["druid", "hunter", "shaman", "warrior"],
  orc: ["hunter", "mage", "rogue", "shaman", "warlock", "warrior"],
  troll: ["hunter", "mage", "priest", "rogue", "shaman", "warlock", "warrior"],
  undead: ["mage", "paladin", "priest", "rogue", "warlock", "warrior"],
  skyborne: ["druid", "hunter", "mage", "rogue", "shaman", "warrior"],
  human: ["hunter", "mage", "paladin", "priest", "rogue", "warlock", "warrior"],
  dwarf: ["hunter", "mage", "paladin", "priest", "rogue", "shaman", "warlock", "warrior"],
  nightelf: ["druid", "hunter", "mage", "priest", "rogue", "warrior"],
  gnome: ["hunter", "mage", "priest", "rogue", "warlock", "warrior"],
};

/** The spec that a class levels with, and another one where there is a choice. */
const classSpecs: Record<string, [standard: string, other?: string]> = {
  druid: ["feral"],
  hunter: ["bm"],
  mage: ["frost"],
  paladin: ["ret", "prot"],
  priest: ["shadow"],
  rogue: ["combat"],
  shaman: ["enhancement"],
  warlock: ["affliction"],
  warrior: ["arms", "prot"],
};
export const playableClasses = Object.keys(classSpecs);

/** The side that a guide is for: "horde", "alliance" or "all". */
export type Faction = string;

export function racesOf(faction: Faction): string[] {
  if (faction === "all") return [...hordeRaces, ...ownAllianceRaces];
  return faction === "alliance" ? allianceRaces : hordeRaces;
}

export const isAllianceRace = (race: string, faction: Faction): boolean =>
  race === "skyborne" ? faction === "alliance" : ownAllianceRaces.includes(race);

export const startsOf = (race: string, faction: Faction): string[] =>
  isAllianceRace(race, faction) ? allianceStarts : hordeStarts;

const homes: Record<string, string> = {
  tauren: "tauren",
  human: "elwynn",
  dwarf: "dunmorogh",
  gnome: "dunmorogh",
  nightelf: "teldrassil",
};

export function defaultStart(race: string, faction: Faction): string {
  if (race === "skyborne") return faction === "alliance" ? "elwynn" : "tauren";
  return homes[race] ?? "durotar";
}

/** The classes that only one side of the Skyborne has, by the side that lacks them. */
const withheld: Record<string, string> = { horde: "mage", alliance: "shaman" };

export function isRaceClassAllowed(race: string, playedClass: string, faction: Faction = ""): boolean {
  if (race === "skyborne" && withheld[faction] === playedClass) return false;
  return entryOf(raceClasses, race)?.includes(playedClass) ?? false;
}

export function normalizeSpec(playedClass: string, spec = ""): string {
  const [standard = "", other] = entryOf(classSpecs, playedClass.toLowerCase()) ?? [];
  return spec && spec.toLowerCase() === other ? other : standard;
}

/** Whether the settings choose a route at all. */
export function isRouteSettingsValid(settings: GuideRouteSettings | null): settings is GuideRouteSettings {
  if (!settings || !isRaceClassAllowed(settings.race, settings.class)) return false;
  const { race, class: playedClass, start } = settings;
  if (ownAllianceRaces.includes(race) || (race === "skyborne" && playedClass === "mage"))
    return !!start.trim();
  return [...hordeStarts, ...(race === "skyborne" ? allianceStarts : [])].includes(start);
}

/** The region that a character grows up in, which audiences name rather than the start. */
const legOf = (start: string): string => (start === "tauren" ? "mulgore" : start || "durotar");

export function matchesAudience(
  audience: GuideAudience | null | undefined,
  settings: GuideRouteSettings,
): boolean {
  if (!audience) return true;
  if (audience.anyOf) return audience.anyOf.some((one) => matchesAudience(one, settings));
  const { race, class: playedClass, start, spec } = settings;
  const allows = (list: string[] | null | undefined, value: string) => !list || list.includes(value);
  return (
    allows(audience.starts, start) &&
    allows(audience.legs, legOf(start)) &&
    allows(audience.races, race) &&
    allows(audience.classes, playedClass) &&
    allows(audience.specs, normalizeSpec(playedClass, spec)) &&
    !audience.excludeClasses?.includes(playedClass)
  );
}

const racesNamed = ({ races, anyOf }: GuideAudience): string[] => [
  ...(races ?? []),
  ...(anyOf ?? []).flatMap(racesNamed),
];

/** A guide whose audiences name only races of the other side would lead a character to its enemies. */
export function isGuideForRace(steps: readonly GuideStep[], race: string): boolean {
  if (race === "skyborne") return true;
  const named = new Set(steps.flatMap(({ audience }) => (audience ? racesNamed(audience) : [])));
  named.delete("skyborne");
  const isOwnSide = (other: string) => ownAllianceRaces.includes(other) === ownAllianceRaces.includes(race);
  return named.size === 0 || [...named].some(isOwnSide);
}

/** A step that stands beside another one, whatever the guide's order. */
type Move = [step: GuideStep, anchor: GuideStep];

const byId = (steps: readonly GuideStep[]) => new Map(steps.map((step) => [step.id, step]));

/**
 * The steps that stand behind the anchor of their first fitting rule. An anchor that moves itself goes first, and a step
 * that is already on its way ends a circle of rules.
 */
function movesBehind(route: readonly GuideStep[], settings: GuideRouteSettings): Move[] {
  const known = byId(route);
  const anchors = new Map<GuideStep, GuideStep>(); // of the steps that are not on their way yet
  for (const step of route) {
    const rule = step.orderAfter?.find(({ audience }) => matchesAudience(audience, settings));
    const anchor = rule && known.get(rule.stepId);
    if (anchor) anchors.set(step, anchor);
  }
  return [...anchors.keys()].flatMap((first) => {
    const moves: Move[] = [];
    for (let step = first, anchor; (anchor = anchors.get(step)); step = anchor) {
      anchors.delete(step);
      moves.push([step, anchor]);
    }
    return moves.reverse();
  });
}

function movesBefore(route: readonly GuideStep[]): Move[] {
  const known = byId(route);
  return route.flatMap((step): Move[] => {
    const anchor = known.get(step.orderBefore ?? "");
    return anchor && anchor !== step ? [[step, anchor]] : [];
  });
}

/** The steps in the guide's order, but for those that a rule puts behind or before another one. */
export function buildGuideRoute(
  settings: GuideRouteSettings | null,
  steps: readonly GuideStep[],
): GuideStep[] {
  if (!isRouteSettingsValid(settings) || !isGuideForRace(steps, settings.race)) return [];
  const route = steps.filter((step) => matchesAudience(step.audience, settings));
  const move = ([step, anchor]: Move, places: 0 | 1) => {
    route.splice(route.indexOf(step), 1);
    const at = route.indexOf(anchor);
    route.splice(at < 0 ? route.length : at + places, 0, step);
  };
  for (const behind of movesBehind(route, settings)) move(behind, 1);
  for (const before of movesBefore(route)) move(before, 0);
  return route;
}

// --- Progress ---

export type StepState = "done" | "skipped" | "deferred" | "";
export type Progress = Readonly<Record<string, string>>; // a StepState by the step's id

/** What a step shows: its own state, or the one that it takes from other steps. Empty while it is to be done. */
export function guideStepState(progress: Progress, step: GuideStep): StepState {
  const stateOf = (id: string) => entryOf(progress, id) as StepState | undefined;
  const own = stateOf(step.id);
  if (own !== undefined) return own;
  const next = step.questTracking && step.orderBefore ? stateOf(step.orderBefore) : undefined;
  if (next === "done" || next === "skipped") return next;
  const sources = (step.completionFrom ?? []).map(stateOf);
  if (sources.length === 0 || sources.some((state) => !state)) return "";
  if (sources.includes("deferred")) return "deferred";
  return sources.every((state) => state === "done") ? "done" : "skipped";
}

/**
 * The quests that the character does without, as the steps of a route are met one after another: the step to take it is
 * skipped, or it is offered only to those who have done another such quest.
 */
export class ForgoneQuests {
  private readonly known = new Map<number, boolean>();

  constructor(private readonly isTaken: (quest: number) => boolean) {}

  /** Whether a step that is to be done is only about such quests. */
  meet(quests: readonly number[], state: StepState): boolean {
    for (const quest of quests) {
      if (this.known.has(quest)) continue;
      this.known.set(quest, !this.isTaken(quest) && (state === "skipped" || this.isBarred(quest)));
    }
    return !state && quests.length > 0 && quests.every((quest) => this.known.get(quest));
  }

  private isBarred(quest: number): boolean {
    const before: number[][] = entryOf(chains as Record<string, number[][]>, String(quest)) ?? [];
    const isForgone = (one: number) => (this.isTaken(one) ? false : this.known.get(one));
    return before.some((either) => {
      const met = either.map(isForgone);
      return met.includes(true) && !met.includes(false);
    });
  }
}

/** The progress after a mark. Without a state the step is to be done again, and what it takes its state from. */
export function withStepState(progress: Progress, step: GuideStep, state: StepState): Record<string, string> {
  if (state) return { ...progress, [step.id]: state };
  const reopened = new Set([step.id, ...(step.completionFrom ?? [])]);
  return Object.fromEntries(Object.entries(progress).filter(([id]) => !reopened.has(id)));
}
