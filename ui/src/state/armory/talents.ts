import type {
  ForeignTalents,
  PointOrderEntry,
  Ranks,
  TalentBuild,
  TreeAllocation,
} from "../../bridge/armory";
import { flavorInfo } from "../../bridge/flavors";
import { games, type Game } from "../../bridge/records";
import {
  gamesWithTrees,
  hasPointsInTrees,
  inReadingOrder,
  legacyPerkTrees,
  nodeAt,
  nodeKey,
  treesIn,
  type TalentNode,
  type TalentTree,
} from "./trees";

// The game's rules for talent points, and how builds from outside are made to follow them.

export const pointsPerTier = 5;
export const legacyCap = 16;
export const firstTalentLevel = 10;

const isPoints = (value: unknown): value is number => typeof value === "number" && value > 0;
const sum = (numbers: number[]): number => numbers.reduce((total, number) => total + number, 0);

export const sumRanks = (ranks: Ranks): number => sum(Object.values(ranks).filter(isPoints));
export const spentIn = (trees: readonly Pick<TreeAllocation, "points">[]): number =>
  sum(trees.map(({ points }) => points));
export const summaryOf = (trees: readonly Pick<TreeAllocation, "points">[]): string =>
  trees.map(({ points }) => points).join(" / ");

/** The index of the tree with the most points. If several have the same number, it is the first one. */
export const mainTree = (trees: readonly TreeAllocation[]): number =>
  trees.reduce((best, { points }, index) => (points > trees[best]!.points ? index : best), 0);

export const allocate = ({ name, icon }: Pick<TreeAllocation, "name" | "icon">, ranks: Ranks = {}) => ({
  name,
  icon,
  points: sumRanks(ranks),
  ranks,
});

// --- Spending and refunding ---

export function canAddPoint(tree: TalentTree, ranks: Ranks, node: TalentNode, pointsLeft: number): boolean {
  const isFull = (ranks[nodeKey(node)] ?? 0) >= node.maxRank;
  if (node.unknown || pointsLeft <= 0 || isFull) return false;
  return isOpen(tree, ranks, node);
}

/** Whether a talent can be learned: the tree has enough points for its row, and the talent that it requires is full. */
export const isOpen = (tree: TalentTree, ranks: Ranks, node: TalentNode): boolean =>
  sumRanks(ranks) >= node.tier * pointsPerTier && isRequirementMet(tree, ranks, node);

export function isRequirementMet(tree: TalentTree, ranks: Ranks, { req }: TalentNode): boolean {
  const required = req && nodeAt(tree, req);
  return !required || (ranks[req] ?? 0) >= required.maxRank;
}

export function canRemovePoint(tree: TalentTree, ranks: Ranks, node: TalentNode): boolean {
  const key = nodeKey(node);
  if (!isPoints(ranks[key])) return false;
  const isNeeded = tree.nodes.some((other) => other.req === key && isPoints(ranks[nodeKey(other)]));
  return !isNeeded && standsOnItsTiers(tree, withRank(ranks, key, ranks[key] - 1));
}

/** Whether each row with points has enough points in the rows above it. */
function standsOnItsTiers(tree: TalentTree, ranks: Ranks): boolean {
  const held = tree.nodes.filter((node) => isPoints(ranks[nodeKey(node)]));
  const above = (tier: number) =>
    sum(held.filter((node) => node.tier < tier).map((node) => ranks[nodeKey(node)]!));
  const highest = Math.max(0, ...held.map(({ tier }) => tier));
  return Array.from({ length: highest }, (_, index) => index + 1).every(
    (tier) => above(tier) >= tier * pointsPerTier,
  );
}

export function withRank(ranks: Ranks, key: string, rank: number): Ranks {
  const { [key]: _, ...others } = ranks;
  return rank > 0 ? { ...others, [key]: rank } : others;
}

// --- The order in which points were spent ---

/** The order without points that the trees do not have. */
function validPointOrder(
  trees: readonly TalentTree[],
  allocations: readonly TreeAllocation[],
  order: readonly PointOrderEntry[],
): PointOrderEntry[] {
  const kept = new Map<string, number>();
  return order.filter((entry) => {
    if (!entry || typeof entry.key !== "string" || !nodeAt(trees[entry.treeIdx], entry.key)) return false;
    const place = `${entry.treeIdx}/${entry.key}`;
    const count = kept.get(place) ?? 0;
    if (count >= (allocations[entry.treeIdx]?.ranks[entry.key] ?? 0)) return false;
    kept.set(place, count + 1);
    return true;
  });
}

/**
 * The order, if it has all points, else an empty one. With missing points, the others would seem to be learned earlier
 * than possible.
 */
export function wholeOrder(
  trees: readonly TalentTree[],
  allocations: readonly TreeAllocation[],
  order: readonly PointOrderEntry[],
): PointOrderEntry[] {
  const valid = validPointOrder(trees, allocations, order);
  return valid.length === spentIn(allocations) ? valid : [];
}

/** An order for points whose real order is not known: the largest tree first, each from the top. */
export const defaultPointOrder = (
  trees: readonly TalentTree[],
  allocations: readonly TreeAllocation[],
): PointOrderEntry[] =>
  allocations
    .map(({ points, ranks }, treeIdx) => ({ points, ranks, treeIdx }))
    .sort((one, other) => other.points - one.points)
    .flatMap(({ ranks, treeIdx }) =>
      inReadingOrder(trees[treeIdx]!).flatMap((node) => {
        const key = nodeKey(node);
        const rank = Math.min(ranks[key] ?? 0, node.maxRank);
        return Array.from({ length: rank }, () => ({ treeIdx, key }));
      }),
    );

export function removeLastPoint(
  order: readonly PointOrderEntry[],
  treeIdx: number,
  key: string,
): PointOrderEntry[] {
  const last = order.findLastIndex((entry) => entry.treeIdx === treeIdx && entry.key === key);
  return order.filter((_, index) => index !== last);
}

/** Several points in a row for the same talent. */
export interface PlanRow {
  treeIdx: number;
  treeName: string;
  key: string;
  node: TalentNode;
  /** The numbers of the first and last point of this row. The character's first point has the number 1. */
  startStep: number;
  endStep: number;
  startLevel: number;
  endLevel: number;
  startRank: number;
  endRank: number;
}

interface LevelingPlan {
  steps: PlanRow[];
  groups: PlanRow[];
}

export function levelingPlan(
  trees: readonly TalentTree[],
  order: readonly PointOrderEntry[],
  firstLevel = firstTalentLevel,
): LevelingPlan {
  const spent = new Map<TalentNode, number>();
  const steps = order.flatMap(({ treeIdx, key }, index): PlanRow[] => {
    const tree = trees[treeIdx];
    const node = nodeAt(tree, key);
    if (!tree || !node) return [];
    const rank = (spent.get(node) ?? 0) + 1;
    spent.set(node, rank);
    const [step, level] = [index + 1, firstLevel + index];
    return [
      {
        treeIdx,
        treeName: tree.name,
        key,
        node,
        startStep: step,
        endStep: step,
        startLevel: level,
        endLevel: level,
        startRank: rank,
        endRank: rank,
      },
    ];
  });
  const groups: PlanRow[] = [];
  for (const step of steps) {
    const before = groups.at(-1);
    if (before?.node === step.node) {
      const { endStep, endLevel, endRank } = step;
      groups[groups.length - 1] = { ...before, endStep, endLevel, endRank };
    } else groups.push(step);
  }
  return { steps, groups };
}

// --- Builds from outside ---

const plain = (name: string | undefined): string => (name ?? "").trim().toLowerCase();

function isSameTree(name: string, other: string): boolean {
  return other !== "" && (name.startsWith(other) || other.startsWith(name));
}

/**
 * Older data have the names of talents, not their places. WoW Forever sends the coordinates at which it draws a talent,
 * and these are no places either: then only the tree's total is known.
 */
function ranksByPlace({ nodes }: TalentTree, ranks: Record<string, unknown>): Ranks {
  const byPlace: Ranks = {};
  for (const [key, rank] of Object.entries(ranks)) {
    if (!isPoints(rank)) continue;
    const name = plain(key.replace(/^name:/i, ""));
    const node = nodes.find((candidate) => plain(candidate.name) === name);
    if (nodes.some((candidate) => nodeKey(candidate) === key)) byPlace[key] = rank;
    else if (node) byPlace[nodeKey(node)] = Math.min(rank, node.maxRank);
  }
  return byPlace;
}

/** The given trees in the order of the class's own. */
function matchTrees(defs: readonly TalentTree[], given: readonly Partial<TreeAllocation>[] = []) {
  return defs.map((def, index) => {
    const byName = given.find(({ name }) => isSameTree(plain(def.name), plain(name)));
    return byName ?? (given.length === defs.length ? given[index] : undefined);
  });
}

/** Talents of a game whose trees the program has, in the form of these trees. */
export function normalizeTalents(
  game: Game,
  className: string,
  talents: ForeignTalents | null | undefined = {},
): TalentBuild {
  const defs = treesIn(game, className);
  const given = matchTrees(defs, talents?.trees);
  const trees = defs.map((def, index): TreeAllocation => {
    const tree = given[index];
    const ranks = ranksByPlace(def, tree?.ranks ?? {});
    const points = Math.max(sumRanks(ranks), isPoints(tree?.points) ? tree.points : 0);
    return { name: def.name, icon: tree?.icon || def.icon, points, ranks };
  });
  const main = trees[mainTree(trees)]!;
  const legacy = normalizeLegacyPerks(talents?.legacyTrees, talents?.legacyOrder);
  return {
    game,
    specName: main.points > 0 ? main.name : (talents?.specName ?? ""),
    summary: summaryOf(trees),
    trees,
    pointOrder: validPointOrder(defs, trees, talents?.pointOrder ?? []),
    ...legacy,
  };
}

/** Talents of a game whose trees the program does not have. They stay as they came. */
function totalsOf(game: Game, talents: ForeignTalents): TalentBuild {
  const trees = (talents.trees ?? []).map(({ name = "", icon = "", points = 0, ranks = {} }) => ({
    name,
    icon,
    points: Math.max(points, sumRanks(ranks)),
    ranks: {},
  }));
  const main = trees[mainTree(trees)];
  const shown = hasPointsInTrees(game) ? trees : [];
  return {
    game,
    specName: main?.points ? main.name : (talents.specName ?? ""),
    summary: summaryOf(shown),
    trees: shown,
    pointOrder: [],
    ...normalizeLegacyPerks(talents.legacyTrees, talents.legacyOrder),
  };
}

const hasTrees = (game: Game): boolean => gamesWithTrees.includes(game);
const talentsIn = (game: Game, className: string, talents: ForeignTalents): TalentBuild =>
  hasTrees(game) ? normalizeTalents(game, className, talents) : totalsOf(game, talents);

/** The place of a talent in its tree. The coordinates at which WoW Forever draws it are larger numbers. */
const place = /^\d:\d$/;

/** Whether a game has these talents. Two games can have different talents at a place: the names tell them apart. */
function hasTalents(game: Game, className: string, { trees, game: from }: ForeignTalents): boolean {
  const defs = treesIn(game, className);
  const named = from && treesIn(from, className);
  return matchTrees(defs, trees).every((tree, index) =>
    Object.entries(tree?.ranks ?? {}).every(([key, rank]) => {
      if (!isPoints(rank) || !place.test(key)) return true;
      const node = nodeAt(defs[index], key);
      const isSame = !named || nodeAt(named[index], key)?.name === node?.name;
      return node !== undefined && rank <= node.maxRank && isSame;
    }),
  );
}

/**
 * The game to which these talents belong. Published builds need not tell it, and many for WoW Forever were made with the trees
 * of Classic Era.
 */
function gameOfTalents(flavor: string, className: string, talents: ForeignTalents): Game {
  const own = flavorInfo(flavor).game;
  const told = talents.game && games[talents.game] ? talents.game : undefined;
  const isSpent = talents.trees?.some(({ points, ranks }) => isPoints(points) || sumRanks(ranks ?? {}) > 0);
  if (told === own || !isSpent) return own;
  if (!hasTrees(own)) return told ?? own;
  if (told && !hasTrees(told)) return told;
  const isIn = (one: Game) => hasTalents(one, className, talents);
  return isIn(own) ? own : (told ?? gamesWithTrees.find(isIn) ?? own);
}

/** The talents of a character or a build of this flavor. Those of another game are left out. */
export function talentsOf(flavor: string, className: string, talents?: ForeignTalents | null): TalentBuild {
  const own = flavorInfo(flavor).game;
  const given = talents ?? {};
  const game = gameOfTalents(flavor, className, given);
  if (game === own) return talentsIn(own, className, given);
  const { legacyTrees, legacyOrder } = given;
  return { ...talentsIn(own, className, { legacyTrees, legacyOrder }), cameFrom: game };
}

/**
 * The talents that a build in the planner has in its game. The others wait until the player chooses their game again, and so
 * do the perks of WoW Forever.
 */
export function plannedTalents(flavor: string, className: string, talents: TalentBuild): TalentBuild {
  const own = talentsOf(flavor, className, talents);
  return own.game === "forever" ? own : { ...own, ...normalizeLegacyPerks() };
}

/**
 * Talents for the planner, which keeps those of another game until the player spends a point. Points whose talents are
 * not known are removed. Otherwise the player could not spend them again.
 */
export function talentsToPlan(
  flavor: string,
  className: string,
  talents?: ForeignTalents | null,
): TalentBuild {
  const game = gameOfTalents(flavor, className, talents ?? {});
  const build = talentsIn(game, className, talents ?? {});
  if (!hasTrees(game)) return build;
  const trees = build.trees.map((tree) => allocate(tree, tree.ranks));
  return normalizeTalents(game, className, { ...build, specName: "", trees });
}

/**
 * All three trees share the character's points. Points above that number are removed, and so are points in reserved
 * perks.
 */
export function normalizeLegacyPerks(
  given: readonly Partial<TreeAllocation>[] | null = [],
  order: readonly PointOrderEntry[] | null = [],
): Pick<TalentBuild, "legacySummary" | "legacyTrees" | "legacyOrder"> {
  let left = legacyCap;
  const isNamed = (tree: Partial<TreeAllocation> | undefined) =>
    legacyPerkTrees.some(({ name }) => plain(name) === plain(tree?.name));
  const trees = legacyPerkTrees.map((def, index) => {
    const byName = given?.find(({ name }) => plain(name) === plain(def.name));
    const byPlace = isNamed(given?.[index]) ? undefined : given?.[index];
    const ranks = ranksByPlace(def, (byName ?? byPlace)?.ranks ?? {});
    const kept: Ranks = {};
    for (const node of def.nodes) {
      const wanted = ranks[nodeKey(node)];
      if (node.unknown || !isPoints(wanted)) continue;
      const rank = Math.min(node.maxRank, Math.floor(wanted), left);
      if (rank > 0) kept[nodeKey(node)] = rank;
      left -= rank;
    }
    return allocate(def, kept);
  });
  return {
    legacySummary: summaryOf(trees),
    legacyTrees: trees,
    legacyOrder: validPointOrder(legacyPerkTrees, trees, order ?? []),
  };
}

// --- What a talent does ---

const number = /\d+(?:\.\d+)?/.source;
const perRankList = new RegExp(`${number}(?:/${number})+(%?)`, "g");
const perRank = new RegExp(`(${number})(%?) per rank`, "gi");
const rounded = (value: number): number => Math.round(value * 100) / 100;

/** The description of a talent at one rank: "1/2/3%" becomes "2%", and "2% per rank" becomes "4%". */
export function rankDescription(text: string, rank: number, maxRank: number): string {
  if (maxRank <= 1) return text;
  const shown = Math.min(Math.max(rank, 1), maxRank);
  const chosen = text.replace(perRankList, (run: string, percent: string) => {
    const values = run.replace("%", "").split("/");
    return values.length === maxRank ? values[shown - 1] + percent : run;
  });
  if (chosen !== text) return chosen;
  return text.replace(
    perRank,
    (_, value: string, percent: string) => `${rounded(Number(value) * shown)}${percent}`,
  );
}
