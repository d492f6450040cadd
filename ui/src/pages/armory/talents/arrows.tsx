import { isRequirementMet, pointsPerTier } from "../../../state/armory/talents";
import { nodeAt, nodeKey, type TalentNode } from "../../../state/armory/trees";
import type { Panel } from "./panel";

// Draws the arrows from a talent to those that require it, below the icons.

type Point = [x: number, y: number];

/** The distance from an icon's centre to its border. */
const iconEdge = 25;
const headLength = 9;
const headWidth = 6;

const grey = "#4b5563";
const gold = "#f5c542";
const green = "#4ade80";

/** The line first follows the row, then the column, and ends at the icon's border. */
function wayOf([fromX, fromY]: Point, [toX, toY]: Point): { line: string; head: string } {
  const isFlat = fromY === toY;
  const [stepX, stepY] = isFlat ? [Math.sign(toX - fromX), 0] : [0, Math.sign(toY - fromY)];
  const tip: Point = [toX - stepX * iconEdge, toY - stepY * iconEdge];
  const foot: Point = [tip[0] - stepX * headLength, tip[1] - stepY * headLength];
  const side = (way: 1 | -1): Point => [foot[0] + stepY * headWidth * way, foot[1] + stepX * headWidth * way];
  const corner = isFlat ? [] : [[toX, fromY]];
  return {
    line: [[fromX, fromY], ...corner, foot].join(" "),
    head: [tip, side(1), side(-1)].join(" "),
  };
}

function colorOf({ tree, shown, treeIdx }: Panel, node: TalentNode, required: TalentNode): string {
  const { ranks, points } = shown[treeIdx]!;
  if (node.unknown || required.unknown) return grey;
  if (ranks[nodeKey(node)]) return gold;
  return isRequirementMet(tree, ranks, node) && points >= node.tier * pointsPerTier ? green : grey;
}

interface ArrowsProps {
  panel: Panel;
  width: number;
  height: number;
  middleOf: (node: TalentNode) => Point;
}

export function Arrows({ panel, width, height, middleOf }: ArrowsProps) {
  return (
    <svg
      class="talent-arrows"
      viewBox={`0 0 ${width} ${height}`}
      preserveAspectRatio="none"
      aria-hidden="true"
    >
      {panel.tree.nodes.map((node) => {
        const required = node.req && nodeAt(panel.tree, node.req);
        if (!required) return null;
        const { line, head } = wayOf(middleOf(required), middleOf(node));
        const color = colorOf(panel, node, required);
        return (
          <g key={nodeKey(node)}>
            <polyline points={line} fill="none" stroke={color} stroke-width="4" />
            <polygon points={head} fill={color} />
          </g>
        );
      })}
    </svg>
  );
}
