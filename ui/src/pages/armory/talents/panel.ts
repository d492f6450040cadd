import { useSignal, type Signal } from "@preact/signals";
import type { PointOrderEntry, TreeAllocation } from "../../../bridge/armory";
import * as spending from "../../../state/armory/spending";
import { mainTree, wholeOrder } from "../../../state/armory/talents";
import type { TalentNode, TalentPreset, TalentTree } from "../../../state/armory/trees";

export interface TalentWindowProps {
  /** Legacy perks lie on their side, and are counted from the first point. */
  system: "class" | "legacy";
  frameTitle: string;
  frameSubtitle: string;
  accentColor: string;
  treeDefs: readonly TalentTree[];
  /** One for each tree. */
  allocations: readonly TreeAllocation[];
  order: readonly PointOrderEntry[];
  maxPoints: number;
  firstPointLevel: number;
  presets: readonly TalentPreset[];
  /** The player has the companion, and needs no advice to install it. */
  isFromCompanion?: boolean;
  /** Hears of every change. Without it the window only shows. */
  onChange?: (trees: TreeAllocation[], order: PointOrderEntry[]) => void;
  /** Takes back the last change: of these points, or of the whole build for another one. */
  onUndo?: () => void;
}

/** What the parts of a talent window share. */
export interface Panel extends TalentWindowProps {
  budget: spending.Budget;
  spent: spending.Spending;
  left: number;
  editable: boolean;
  /** The trees as they are drawn: those of an earlier level while that is looked at. */
  shown: readonly TreeAllocation[];
  treeIdx: number;
  tree: TalentTree;
  chooseTree: (index: number) => void;
  /** The place of the talent that is explained. Only what shows it may read it, so that hovering draws little. */
  inspected: Signal<string>;
  inspect: (treeIdx: number, key: string) => void;
  /** After how many points the build is looked at; null is the whole. */
  previewed: number | null;
  preview: (points: number | null) => void;
  compared: TalentPreset | null;
  compare: (preset: TalentPreset | null) => void;
  change: (next: spending.Spending) => void;
}

export function usePanel(props: TalentWindowProps): Panel {
  const { treeDefs, allocations, order, maxPoints, onChange } = props;
  const chosenTree = useSignal(mainTree(allocations));
  const inspected = useSignal("");
  const step = useSignal<number | null>(null);
  const compared = useSignal<TalentPreset | null>(null);

  const budget = { defs: treeDefs, maxPoints };
  const spent = { trees: allocations, order: wholeOrder(treeDefs, allocations, order) };
  const previewed = step.value !== null && step.value < spent.order.length ? step.value : null;
  const treeIdx = Math.min(chosenTree.value, treeDefs.length - 1);

  const chooseTree = (index: number) => {
    if (index !== chosenTree.peek()) inspected.value = "";
    chosenTree.value = index;
  };
  return {
    ...props,
    budget,
    spent,
    left: spending.pointsLeft(budget, spent),
    editable: onChange !== undefined,
    shown: previewed === null ? allocations : spending.treesAfter(spent, previewed),
    treeIdx,
    tree: treeDefs[treeIdx]!,
    chooseTree,
    inspected,
    inspect: (index, key) => {
      chooseTree(index);
      inspected.value = key;
    },
    previewed,
    preview: (points) => void (step.value = points),
    compared: compared.value,
    compare: (preset) => void (compared.value = preset),
    change: ({ trees, order: next }) => {
      step.value = null;
      onChange?.([...trees], [...next]);
    },
  };
}

export const canLearn = ({ budget, spent, treeIdx, editable }: Panel, node: TalentNode): boolean =>
  editable && spending.canLearn(budget, spent, treeIdx, node);
export const canUnlearn = ({ budget, spent, treeIdx, editable }: Panel, node: TalentNode): boolean =>
  editable && spending.canUnlearn(budget, spent, treeIdx, node);

export function learn(panel: Panel, node: TalentNode): void {
  if (canLearn(panel, node)) panel.change(spending.learn(panel.spent, panel.treeIdx, node));
}
export function unlearn(panel: Panel, node: TalentNode): void {
  if (canUnlearn(panel, node)) panel.change(spending.unlearn(panel.spent, panel.treeIdx, node));
}
