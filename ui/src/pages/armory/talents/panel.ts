import { useSignal, type Signal } from "@preact/signals";
import type { PointOrderEntry, TreeAllocation } from "../../../bridge/armory";
import * as spending from "../../../state/armory/spending";
import { mainTree, wholeOrder } from "../../../state/armory/talents";
import type { TalentNode, TalentPreset, TalentTree } from "../../../state/armory/trees";

export interface TalentWindowProps {
  /** Legacy perks are drawn from left to right, and their count starts with the first point. */
  system: "class" | "legacy";
  frameTitle: string;
  frameSubtitle: string;
  accentColor: string;
  treeDefs: readonly TalentTree[];
  /** One for each talent tree. */
  allocations: readonly TreeAllocation[];
  order: readonly PointOrderEntry[];
  maxPoints: number;
  firstPointLevel: number;
  presets: readonly TalentPreset[];
  /** Whether the companion is installed. If so, there is no advice to install it. */
  isFromCompanion?: boolean;
  /** Called after every change. Without it, the window is read-only. `hasPointBack` tells that it was Undo. */
  onChange?: (trees: TreeAllocation[], order: PointOrderEntry[], hasPointBack?: boolean) => void;
  /** Undoes the last change. That may be a change of these points, or another build. */
  onUndo?: () => void;
}

/** The data that all parts of a talent window need. */
export interface Panel extends TalentWindowProps {
  budget: spending.Budget;
  spent: spending.Spending;
  left: number;
  editable: boolean;
  /** The trees that are drawn. They are those of an earlier level if the player looks at that. */
  shown: readonly TreeAllocation[];
  treeIdx: number;
  tree: TalentTree;
  chooseTree: (index: number) => void;
  /**
   * The talent whose description is shown. Only the description may read this signal, so that moving the pointer
   * redraws little else.
   */
  inspected: Signal<string>;
  inspect: (treeIdx: number, key: string) => void;
  /** The number of points after which the build is shown; null shows all points. */
  previewed: number | null;
  preview: (points: number | null) => void;
  compared: TalentPreset | null;
  compare: (preset: TalentPreset | null) => void;
  change: (next: spending.Spending, hasPointBack?: boolean) => void;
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
    change: ({ trees, order: next }, hasPointBack) => {
      step.value = null;
      onChange?.([...trees], [...next], hasPointBack);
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
