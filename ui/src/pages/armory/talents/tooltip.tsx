import { isRequirementMet, pointsPerTier, rankDescription } from "../../../state/armory/talents";
import { nodeAt, nodeKey, type TalentNode } from "../../../state/armory/trees";
import { GameIcon } from "../../../widgets/game/icon";
import { canLearn, canUnlearn, learn, unlearn, type Panel } from "./panel";

const hints = {
  editable: "Hover any talent icon to inspect its description. Click it to spend a point.",
  shown: "Hover any talent icon in the tree to view its rank effects.",
};

/** The description of the talent under the pointer, like in the game. */
export function TalentTooltip({ panel }: { panel: Panel }) {
  const { tree, treeIdx, inspected, shown, editable, system } = panel;
  const node = nodeAt(tree, inspected.value);
  if (!node) {
    return (
      <aside class="talent-tooltip">
        <h3>Talent Tooltip</h3>
        <p class="talent-hint">{editable ? hints.editable : hints.shown}</p>
      </aside>
    );
  }
  const { name, icon, desc, maxRank } = node;
  const rank = shown[treeIdx]!.ranks[nodeKey(node)] ?? 0;
  const now = rankDescription(desc, rank, maxRank);
  const next = rankDescription(desc, rank + 1, maxRank);
  return (
    <aside class="talent-tooltip">
      <header>
        <GameIcon icon={icon} isSpell={system === "class"} size={40} />
        <div>
          <h3>{name}</h3>
          <small>{tree.name}</small>
        </div>
      </header>
      <p>
        Rank {rank}/{maxRank}
      </p>
      <Requirements panel={panel} node={node} />
      <p class="talent-effect">{now}</p>
      {rank > 0 && rank < maxRank && next !== now && (
        <>
          <p>Next rank:</p>
          <p class="talent-effect">{next}</p>
        </>
      )}
      {editable && !node.unknown && <Spend panel={panel} node={node} />}
      {!editable && (
        <p class="talent-hint">Hover any talent icon to inspect its rank bonus and prerequisites.</p>
      )}
    </aside>
  );
}

const Requirement = ({ isMet, text }: { isMet: boolean; text: string }) => (
  <p class={isMet ? "talent-met" : "talent-unmet"}>{text}</p>
);

function Requirements({ panel: { tree, shown, treeIdx }, node }: { panel: Panel; node: TalentNode }) {
  const { ranks, points } = shown[treeIdx]!;
  const needed = node.tier * pointsPerTier;
  const required = node.req && nodeAt(tree, node.req);
  return (
    <>
      {needed > 0 && (
        <Requirement isMet={points >= needed} text={`Requires ${needed} points in ${tree.name}`} />
      )}
      {required && (
        <Requirement
          isMet={isRequirementMet(tree, ranks, node)}
          text={`Requires ${required.maxRank} ${required.maxRank === 1 ? "point" : "points"} in ${required.name}`}
        />
      )}
    </>
  );
}

function Spend({ panel, node }: { panel: Panel; node: TalentNode }) {
  const { spent, treeIdx, left, maxPoints } = panel;
  const rank = spent.trees[treeIdx]!.ranks[nodeKey(node)] ?? 0;
  const isFull = rank >= node.maxRank;
  const label = isFull
    ? "✓ Max Rank Learned"
    : left === 0
      ? `Cap Reached (${maxPoints})`
      : `+ Learn Rank ${rank + 1}`;
  return (
    <div class="talent-spend">
      <button class="primary" disabled={!canLearn(panel, node)} onClick={() => learn(panel, node)}>
        {label}
      </button>
      {canUnlearn(panel, node) && <button onClick={() => unlearn(panel, node)}>− Unlearn</button>}
    </div>
  );
}
