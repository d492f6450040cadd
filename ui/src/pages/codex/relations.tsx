import { useMemo } from "preact/hooks";
import type { CodexEdge, CodexItemDetail } from "../../bridge/codex";
import { readEdges } from "../../state/codex/relations";
import { select } from "../../state/codex/route";
import { FactionChip } from "../../widgets/game/badges";
import { CopperPrice } from "../../widgets/game/price";
import { Tabs } from "../../widgets/tabs";
import { useAnswer } from "../../widgets/use-answer";
import type { Column } from "../../widgets/views";
import { Thing, ThingLink } from "./links";
import { LongTable } from "./long-table";
import { RankChip } from "./ranks";
import { isLinkable, relationTabs, typeText, type RelationRow } from "./relation-rows";
import { useKept } from "./use-kept";
import { DropShare } from "./wares";
import { finder } from "../../words";

interface RelationTabsProps {
  kind: string;
  id: number;
  /** For items, the item's own record has more details about where they come from. */
  item?: CodexItemDetail;
}

/** Tables with more rows than this get a filter. */
const fewRows = 8;

/** The relations of an entry to others. */
export function RelationTabs({ kind, id, item }: RelationTabsProps) {
  const edges = useAnswer<CodexEdge[]>([], () => readEdges(kind, id), []);
  const chosen = useKept("relations", "");
  const filter = useKept("relations filter", "");
  const tabs = useMemo(() => relationTabs(edges.value, item), [edges.value, item]);
  const tab = tabs.find((one) => one.id === chosen.value) ?? tabs[0];
  if (!tab) return null;
  const choose = (wanted: string) => {
    chosen.value = wanted;
    filter.value = "";
  };
  const finds = finder(filter.value);
  const rows = tab.rows.filter(({ name, zoneName, profession }) => finds(name, zoneName, profession));
  return (
    <section class="tw-section-card">
      <Tabs
        look="tw-kind-pill"
        label="Relationships"
        tabs={tabs.map((one) => ({ id: one.id, label: `${one.label} (${one.rows.length})` }))}
        active={tab.id}
        onChoose={choose}
      />
      {tab.rows.length > fewRows && (
        <input
          type="text"
          class="tw-input codex-filter"
          aria-label={`Filter ${tab.label}`}
          placeholder={`Filter ${tab.label.toLowerCase()}…`}
          value={filter}
          onInput={(event) => (filter.value = event.currentTarget.value)}
        />
      )}
      <LongTable
        label={tab.label}
        columns={columnsFor(tab.rows)}
        rows={rows}
        keyOf={({ entityType, entityId }) => `${entityType}:${entityId}`}
        onOpen={(row) => isLinkable(row) && select({ kind: row.entityType, id: row.entityId })}
      />
    </section>
  );
}

/** A column is only shown if some row has a value for it. */
function columnsFor(all: readonly RelationRow[]): (Column<RelationRow> | false)[] {
  const some = (column: Column<RelationRow>, has: (row: RelationRow) => unknown) => all.some(has) && column;
  return [
    { label: "Name", cell: (row) => <Name row={row} /> },
    some({ label: "Reagents", cell: (row) => <Reagents row={row} /> }, ({ reagents }) => reagents?.length),
    some(
      {
        label: "Skill",
        cell: ({ profession }) => (profession ? <span class="tw-codex-chip">{profession}</span> : "—"),
      },
      ({ profession }) => profession,
    ),
    some(
      {
        label: "Zone",
        cell: ({ zoneName, coords }) => (
          <>
            {zoneName || "—"} {coords && <small>({coords})</small>}
          </>
        ),
      },
      ({ zoneName }) => zoneName,
    ),
    some({ label: "Level", cell: ({ levelText }) => levelText || "—" }, ({ levelText }) => levelText),
    some(
      { label: "Faction", cell: ({ faction }) => (faction ? <FactionChip faction={faction} /> : "—") },
      ({ faction }) => faction,
    ),
    { label: "Info", right: true, cell: (row) => <Info row={row} /> },
  ];
}

function Name({ row }: { row: RelationRow }) {
  const { entityType: kind, entityId: id, name, icon, quality, count, rank = 0, type, subName } = row;
  // If tries were counted, `count` is the number of times that it was found, not an amount.
  const amount = row.sampleText ? 1 : count;
  const thing = { kind, id, name, icon, seed: kind === "item" ? { quality: quality ?? 1 } : {} };
  return (
    <span class="codex-line">
      {isLinkable(row) ? (
        <ThingLink {...thing} count={kind === "item" ? amount : 1} />
      ) : (
        <Thing {...thing}>{name}</Thing>
      )}
      <RankChip rank={rank} />
      {type && <span class="tw-codex-chip">{type}</span>}
      {subName && <small>&lt;{subName}&gt;</small>}
    </span>
  );
}

const Reagents = ({ row: { reagents = [] } }: { row: RelationRow }) => (
  <span class="codex-line">
    {reagents.map(({ itemId, name, icon, quality, count, unitCopper }) => (
      <ThingLink
        key={itemId}
        kind="item"
        id={itemId}
        icon={icon}
        size={16}
        name={`${count}× ${name}`}
        seed={{ name, quality, marketCopper: unitCopper }}
      />
    ))}
  </span>
);

/** The most important fact of a row. */
function Info({ row }: { row: RelationRow }) {
  const { dropPct, sampleText, priceCopper, profitCopper, craftCostCopper, thresholdText, count = 0 } = row;
  if (typeof dropPct === "number") return <DropShare pct={dropPct} samples={sampleText} />;
  if (priceCopper) return <CopperPrice copper={priceCopper} />;
  if (typeof profitCopper === "number") {
    return (
      <span class={profitCopper < 0 ? "codex-bad" : "codex-good"}>
        {profitCopper < 0 ? "−" : "+"}
        <CopperPrice copper={Math.abs(profitCopper)} />
      </span>
    );
  }
  if (craftCostCopper) {
    return (
      <small>
        <CopperPrice copper={craftCostCopper} />
      </small>
    );
  }
  if (thresholdText) return <span class="tw-codex-chip">{thresholdText}</span>;
  return count > 1 ? <>×{count}</> : <small>{typeText(row)}</small>;
}
