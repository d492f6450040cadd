import { useMemo } from "preact/hooks";
import type { CodexNpcDetail, LootEntry, VendorItem } from "../../bridge/codex";
import { formatNumber, levelRange } from "../../format";
import { FactionChip } from "../../widgets/game/badges";
import { CopperPrice } from "../../widgets/game/price";
import { Segmented } from "../../widgets/segmented";
import { DataTable, Section, type Column } from "../../widgets/views";
import { CodexComments } from "./comments";
import { RelatedGuides } from "./guides";
import { ZoneLink } from "./links";
import { dropSamples, lootSorts, outOf, sortLoot, type LootSort } from "./loot";
import { CopyButton, EntityGrid, EntityHead, Parts } from "./parts";
import { QuestList } from "./quest-list";
import { pinCategory, RankChip } from "./ranks";
import { RelationTabs } from "./relations";
import { SpawnMaps } from "./spawn-maps";
import { useKept } from "./use-kept";
import { DropShare, itemColumn, marketColumn, openItem, typeColumn } from "./wares";
import { pinsByZone, spotsOf, wayMacro } from "./ways";

export function NpcPage({ entry }: { entry: CodexNpcDetail }) {
  const { id, name, loot = [], vendorItems = [], startsQuests = [], endsQuests = [] } = entry;
  const places = useMemo(() => {
    const { subName, rank, faction, minLevel, maxLevel } = entry;
    const category = pinCategory(rank);
    const thing = { kind: "npc", id, name, subName, rank, faction, minLevel, maxLevel, category };
    return pinsByZone([{ thing, spots: spotsOf(entry) }]);
  }, [entry]);
  return (
    <EntityGrid
      main={
        <Parts>
          <Head npc={entry} />
          <SpawnMaps kind="npc" id={id} name={name} known={places} />
          {loot.length > 0 && <Loot loot={loot} />}
          {vendorItems.length > 0 && <Sells items={vendorItems} />}
          <RelationTabs kind="npc" id={id} />
          <RelatedGuides kind="npc" id={id} name={name} zoneNames={[entry.zoneName]} />
          <CodexComments kind="npc" id={id} name={name} known={entry.comments} />
        </Parts>
      }
      side={
        <Parts>
          <QuestList title={`Starts Quests (${startsQuests.length})`} mark="!" quests={startsQuests} />
          <QuestList title={`Ends Quests (${endsQuests.length})`} mark="?" quests={endsQuests} />
        </Parts>
      }
    />
  );
}

function Head({ npc }: { npc: CodexNpcDetail }) {
  const { name, subName, rank, faction, minLevel, maxLevel, zoneName, killSamples } = npc;
  const ways = wayMacro(name, zoneName, spotsOf(npc));
  return (
    <EntityHead
      name={name}
      subName={subName}
      chips={
        <>
          <RankChip rank={rank} />
          <FactionChip faction={faction} />
        </>
      }
      facts={[
        maxLevel > 0 && `Level ${levelRange(minLevel, maxLevel)}`,
        npc.classification && `Classification: ${npc.classification}`,
        npc.creatureType && `Type: ${npc.creatureType}`,
        npc.maxHealth > 0 && `Health: ${formatNumber(npc.maxHealth)}`,
        zoneName && (
          <>
            Zone: <ZoneLink name={zoneName} />
          </>
        ),
        npc.avgValueCopper > 0 && (
          <>
            Est. Value / Kill: <CopperPrice copper={npc.avgValueCopper} />
          </>
        ),
        killSamples > 0 && (
          <>
            <b>{formatNumber(killSamples)}</b> Looted Kills Sampled
          </>
        ),
        ways && (
          <CopyButton text={ways} told={`Copied /way macro for ${name}`}>
            Copy /way Macro
          </CopyButton>
        ),
      ]}
    />
  );
}

const QuestOnlyPill = () => (
  <span
    class="tw-codex-chip quest-only"
    title="Quest-only item — drop rate is measured strictly against on-quest kills/opens so non-quest kills do not dilute it."
  >
    Quest Only
  </span>
);

const DropRate = ({ drop }: { drop: LootEntry }) => (
  <span class="codex-drop">
    {typeof drop.dropPct === "number" ? (
      <DropShare pct={drop.dropPct} samples={outOf(dropSamples(drop))} />
    ) : (
      "Drops"
    )}{" "}
    {drop.isQuestOnly && <QuestOnlyPill />}
  </span>
);

const lootColumns: Column<LootEntry>[] = [
  itemColumn,
  typeColumn,
  { label: "iLvl", right: true, cell: ({ itemLevel }) => itemLevel || "—" },
  marketColumn,
  { label: "Drop Rate", right: true, cell: (drop) => <DropRate drop={drop} /> },
];

function Loot({ loot }: { loot: LootEntry[] }) {
  const sort = useKept<LootSort>("loot", "drop");
  return (
    <Section
      title={`Loot Table (${loot.length})`}
      aside={
        <Segmented
          label="Sort loot"
          options={lootSorts}
          chosen={sort.value}
          onChoose={(by) => (sort.value = by)}
        />
      }
    >
      <DataTable
        label="Loot"
        columns={lootColumns}
        rows={sortLoot(loot, sort.value)}
        keyOf={({ itemId }) => itemId}
        onOpen={openItem}
      />
    </Section>
  );
}

const wareColumns: Column<VendorItem>[] = [
  itemColumn,
  typeColumn,
  marketColumn,
  {
    label: "Vendor Price",
    right: true,
    cell: ({ priceCopper }) => (priceCopper > 0 ? <CopperPrice copper={priceCopper} /> : "Sold"),
  },
];

const Sells = ({ items }: { items: VendorItem[] }) => (
  <Section title={`Sells (${items.length})`}>
    <DataTable
      label="Wares"
      columns={wareColumns}
      rows={items}
      keyOf={({ itemId }) => itemId}
      onOpen={openItem}
    />
  </Section>
);
