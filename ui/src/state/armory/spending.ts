import type { PointOrderEntry, Ranks, TreeAllocation } from "../../bridge/armory";
import * as rules from "./talents";
import {
  inReadingOrder,
  nodeAt,
  nodeKey,
  type TalentNode,
  type TalentPreset,
  type TalentTree,
} from "./trees";

// What a player can do with the points of several talent trees. Each function returns a new state and leaves the old
// one unchanged.

export interface Spending {
  trees: readonly TreeAllocation[];
  /** The order in which the points were spent. It has either all points or none. */
  order: readonly PointOrderEntry[];
}

/** The trees in which points can be spent, and the number of points. */
export interface Budget {
  defs: readonly TalentTree[];
  maxPoints: number;
}

export const pointsLeft = ({ maxPoints }: Budget, { trees }: Spending): number =>
  Math.max(0, maxPoints - rules.spentIn(trees));

const withRanks = (trees: readonly TreeAllocation[], treeIdx: number, ranks: Ranks): TreeAllocation[] =>
  trees.map((tree, index) => (index === treeIdx ? rules.allocate(tree, ranks) : tree));

export const canLearn = (budget: Budget, spent: Spending, treeIdx: number, node: TalentNode): boolean =>
  rules.canAddPoint(budget.defs[treeIdx]!, spent.trees[treeIdx]!.ranks, node, pointsLeft(budget, spent));

export const canUnlearn = (
  { defs }: Budget,
  { trees }: Spending,
  treeIdx: number,
  node: TalentNode,
): boolean => rules.canRemovePoint(defs[treeIdx]!, trees[treeIdx]!.ranks, node);

function changeRank({ trees }: Spending, treeIdx: number, node: TalentNode, by: 1 | -1): TreeAllocation[] {
  const { ranks } = trees[treeIdx]!;
  const key = nodeKey(node);
  return withRanks(trees, treeIdx, rules.withRank(ranks, key, (ranks[key] ?? 0) + by));
}

/** Adds a point. If the order of the earlier points is not known, the new point gets no place in an order either. */
export const learn = (spent: Spending, treeIdx: number, node: TalentNode): Spending => ({
  trees: changeRank(spent, treeIdx, node, 1),
  order:
    spent.order.length === rules.spentIn(spent.trees)
      ? [...spent.order, { treeIdx, key: nodeKey(node) }]
      : [],
});

export const unlearn = (spent: Spending, treeIdx: number, node: TalentNode): Spending => ({
  trees: changeRank(spent, treeIdx, node, -1),
  order: rules.removeLastPoint(spent.order, treeIdx, nodeKey(node)),
});

/** The talent that was learned last, if its point can be taken back. */
export function lastLearned(budget: Budget, spent: Spending): { treeIdx: number; node: TalentNode } | null {
  const last = spent.order.at(-1);
  const node = last && nodeAt(budget.defs[last.treeIdx], last.key);
  return node && canUnlearn(budget, spent, last.treeIdx, node) ? { treeIdx: last.treeIdx, node } : null;
}

export const resetTree = ({ trees, order }: Spending, treeIdx: number): Spending => ({
  trees: withRanks(trees, treeIdx, {}),
  order: order.filter((entry) => entry.treeIdx !== treeIdx),
});

export const resetAll = ({ trees }: Spending): Spending => ({
  trees: trees.map((tree) => rules.allocate(tree)),
  order: [],
});

const inDefaultOrder = ({ defs }: Budget, trees: readonly TreeAllocation[]): Spending => ({
  trees,
  order: rules.defaultPointOrder(defs, trees),
});

export const orderFromTrees = (budget: Budget, { trees }: Spending): Spending =>
  inDefaultOrder(budget, trees);

/** Fills the trees with a preset, tree by tree from the top, as far as there are enough points. */
export function loadPreset(budget: Budget, { trees }: Spending, preset: TalentPreset): Spending {
  let left = budget.maxPoints;
  const loaded = budget.defs.map((def, treeIdx) => {
    const ranks: Ranks = {};
    for (const node of inReadingOrder(def)) {
      const key = nodeKey(node);
      const rank = Math.min(node.maxRank, preset.trees[treeIdx]?.[key] ?? 0, left);
      if (rank > 0) ranks[key] = rank;
      left -= rank;
    }
    return rules.allocate(trees[treeIdx]!, ranks);
  });
  return inDefaultOrder(budget, loaded);
}

/** The trees as they were after a number of points. */
export function treesAfter({ trees, order }: Spending, points: number): TreeAllocation[] {
  const ranks = trees.map((): Ranks => ({}));
  for (const { treeIdx, key } of order.slice(0, points))
    ranks[treeIdx]![key] = (ranks[treeIdx]![key] ?? 0) + 1;
  return trees.map((tree, index) => rules.allocate(tree, ranks[index]));
}

export interface Comparison {
  matched: number;
  extra: number;
  missing: number;
}

export function comparePreset(trees: readonly TreeAllocation[], preset: TalentPreset): Comparison {
  const total = { matched: 0, extra: 0, missing: 0 };
  trees.forEach(({ ranks }, index) => {
    const wanted = preset.trees[index] ?? {};
    for (const key of new Set([...Object.keys(ranks), ...Object.keys(wanted)])) {
      const [has, wants] = [ranks[key] ?? 0, wanted[key] ?? 0];
      total.matched += Math.min(has, wants);
      total.extra += Math.max(0, has - wants);
      total.missing += Math.max(0, wants - has);
    }
  });
  return total;
}
