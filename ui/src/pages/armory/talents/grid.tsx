import { useComputed } from "@preact/signals";
import { isOpen, isRequirementMet, pointsPerTier } from "../../../state/armory/talents";
import { nodeAt, nodeKey, type TalentNode } from "../../../state/armory/trees";
import { GameIcon } from "../../../widgets/game/icon";
import { Arrows } from "./arrows";
import { canUnlearn, learn, unlearn, type Panel } from "./panel";

const columns = 4;
const tierHeight = 76;
const tierWidth = 100;
const tiersAtLeast = { class: 7, legacy: 4 };

const range = (count: number): number[] => Array.from({ length: count }, (_, index) => index);

export function TalentGrid({ panel }: { panel: Panel }) {
  const { system, tree, treeIdx } = panel;
  const tiers = Math.max(tiersAtLeast[system], ...tree.nodes.map(({ tier }) => tier + 1));
  const isLying = system === "legacy";
  const [across, down] = isLying ? [tiers, columns] : [columns, tiers];
  const middleOf = ({ tier, col }: TalentNode): [number, number] => {
    const [x, y] = isLying ? [tier, col] : [col, tier];
    return [x * tierWidth + tierWidth / 2, y * tierHeight + tierHeight / 2];
  };
  const [width, height] = [across * tierWidth, down * tierHeight];
  return (
    <div>
      {isLying && <TierHeads panel={panel} tiers={tiers} />}
      <div class="talent-grid" style={{ aspectRatio: `${width} / ${height}`, "--across": across }}>
        <Arrows panel={panel} width={width} height={height} middleOf={middleOf} />
        {range(down).flatMap((row) =>
          range(across).map((column) => {
            const key = isLying ? `${column}:${row}` : `${row}:${column}`;
            const node = nodeAt(tree, key);
            if (node) return <Talent key={`${treeIdx}/${key}`} panel={panel} node={node} />;
            return <span key={`${treeIdx}/${key}`} class={isLying ? "talent-socket" : ""} />;
          }),
        )}
      </div>
    </div>
  );
}

function TierHeads({ panel: { shown, treeIdx }, tiers }: { panel: Panel; tiers: number }) {
  return (
    <div class="talent-tier-heads">
      {range(tiers).map((tier) => (
        <span key={tier} class={shown[treeIdx]!.points >= tier * pointsPerTier ? "unlocked" : ""}>
          Tier {tier + 1}
          <small>{tier === 0 ? "Open" : `${tier * pointsPerTier} pts`}</small>
        </span>
      ))}
    </div>
  );
}

type NodeState = "maxed" | "active" | "available" | "locked";

function stateOf(panel: Panel, node: TalentNode): NodeState {
  const { tree, shown, treeIdx, editable, left } = panel;
  const { ranks, points } = shown[treeIdx]!;
  const rank = ranks[nodeKey(node)] ?? 0;
  if (rank >= node.maxRank) return "maxed";
  if (rank > 0) return "active";
  const isAvailable = editable
    ? !node.unknown && left > 0 && isOpen(tree, ranks, node)
    : points >= node.tier * pointsPerTier && isRequirementMet(tree, ranks, node);
  return isAvailable ? "available" : "locked";
}

/** On a touch screen, the first tap on a talent shows its description and the second one learns it. */
const hasOnlyTouch = (): boolean => matchMedia("(hover: none), (pointer: coarse)").matches;
let lastPointer = "";
const isTouched = (): boolean => lastPointer === "touch" || hasOnlyTouch();

function Talent({ panel, node }: { panel: Panel; node: TalentNode }) {
  const { system, shown, treeIdx, inspected, inspect, editable, preview } = panel;
  const key = nodeKey(node);
  const isInspected = useComputed(() => inspected.value === key);
  const look = isInspected.value ? "inspected" : "";
  if (node.unknown) {
    return (
      <div class={`talent locked ${look}`}>
        <button
          class="talent-icon"
          aria-label="Unknown reserved Legacy node"
          onMouseEnter={() => inspect(treeIdx, key)}
          onClick={() => inspect(treeIdx, key)}
        >
          ?
        </button>
      </div>
    );
  }

  const rank = shown[treeIdx]!.ranks[key] ?? 0;
  const press = () => {
    const isFirstTap = isTouched() && !isInspected.peek();
    inspect(treeIdx, key);
    if (!editable || isFirstTap) return;
    preview(null);
    learn(panel, node);
  };
  const refund = (event: Event) => {
    if (!editable) return;
    event.preventDefault();
    inspect(treeIdx, key);
    unlearn(panel, node);
  };
  return (
    <div class={`talent ${stateOf(panel, node)} ${look}`} onContextMenu={refund}>
      <button
        class="talent-icon"
        aria-label={`${node.name}, rank ${rank} of ${node.maxRank}`}
        onPointerDown={(event) => void (lastPointer = event.pointerType)}
        onPointerEnter={(event) => event.pointerType === "mouse" && inspect(treeIdx, key)}
        onClick={press}
      >
        <GameIcon icon={node.icon} isSpell={system === "class"} size={44} />
        <span class="talent-rank">
          {rank}/{node.maxRank}
        </span>
      </button>
      <FirstPoint panel={panel} nodeKey={key} />
      <Difference panel={panel} nodeKey={key} rank={rank} />
      {canUnlearn(panel, node) && (
        <button class="talent-minus" aria-label={`Unlearn ${node.name}`} onClick={refund}>
          −
        </button>
      )}
    </div>
  );
}

/** The point at which the talent is learned first. */
function FirstPoint({ panel, nodeKey: key }: { panel: Panel; nodeKey: string }) {
  const { spent, treeIdx, system, firstPointLevel } = panel;
  const index = spent.order.findIndex((entry) => entry.treeIdx === treeIdx && entry.key === key);
  if (index < 0) return null;
  return system === "legacy" ? (
    <span class="talent-pip" title={`First unlocked at Legacy Point #${index + 1}`}>
      #{index + 1}
    </span>
  ) : (
    <span class="talent-pip" title={`First learned at Level ${firstPointLevel + index}`}>
      L{firstPointLevel + index}
    </span>
  );
}

function Difference({ panel, nodeKey: key, rank }: { panel: Panel; nodeKey: string; rank: number }) {
  const { compared, treeIdx } = panel;
  const wanted = compared?.trees[treeIdx]?.[key] ?? 0;
  if (!compared || wanted === rank) return null;
  const difference = rank - wanted;
  return (
    <span
      class={`talent-difference ${difference > 0 ? "cmp-extra" : "cmp-missing"}`}
      title={`vs. ${compared.label}: ${rank} vs ${wanted}`}
    >
      {difference > 0 ? `+${difference}` : difference}
    </span>
  );
}
