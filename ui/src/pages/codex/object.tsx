import { useMemo } from "preact/hooks";
import type { CodexObjectDetail, LootEntry } from "../../bridge/codex";
import { formatNumber } from "../../format";
import { DataTable, Section, type Column } from "../../widgets/views";
import { CodexComments } from "./comments";
import { RelatedGuides } from "./guides";
import { outOf } from "./loot";
import { EntityGrid, EntityHead, Parts } from "./parts";
import { QuestList } from "./quest-list";
import { RelationTabs } from "./relations";
import { SpawnMaps } from "./spawn-maps";
import { DropShare, itemColumn, marketColumn, openItem, typeColumn } from "./wares";
import { pinsByZone, spotsOf } from "./ways";

/** The page of an object in the world, such as an herb, a vein or a chest. */
export function ObjectPage({ entry }: { entry: CodexObjectDetail }) {
  const {
    id,
    name,
    objectType,
    zoneName,
    openSamples,
    loot = [],
    startsQuests = [],
    endsQuests = [],
  } = entry;
  const places = useMemo(() => {
    const thing = { kind: "object", id, name, subName: objectType || "Node", category: "object" };
    return pinsByZone([{ thing, spots: spotsOf(entry) }]);
  }, [entry]);
  return (
    <EntityGrid
      main={
        <Parts>
          <EntityHead
            name={name}
            chips={objectType && <span class="tw-codex-chip">{objectType.toUpperCase()}</span>}
            facts={[
              "World Object",
              zoneName && `Zone: ${zoneName}`,
              openSamples > 0 && (
                <>
                  <b>{formatNumber(openSamples)}</b> Loots / Gathers Sampled
                </>
              ),
            ]}
          />
          <SpawnMaps kind="object" id={id} name={name} known={places} />
          {loot.length > 0 && (
            <Section title={`Contained Loot (${loot.length})`}>
              <DataTable
                label="Loot"
                columns={columns}
                rows={loot}
                keyOf={({ itemId }) => itemId}
                onOpen={openItem}
              />
            </Section>
          )}
          <RelationTabs kind="object" id={id} />
          <RelatedGuides kind="object" id={id} name={name} zoneNames={[zoneName]} />
          <CodexComments kind="object" id={id} name={name} known={entry.comments} />
        </Parts>
      }
      side={
        <Parts>
          <QuestList title="Starts Quests" mark="!" quests={startsQuests} />
          <QuestList title="Ends Quests" mark="?" quests={endsQuests} />
        </Parts>
      }
    />
  );
}

const columns: Column<LootEntry>[] = [
  itemColumn,
  typeColumn,
  marketColumn,
  {
    label: "Drop Rate",
    right: true,
    cell: ({ dropPct, dropCount, killSamples }) =>
      typeof dropPct === "number" ? (
        <DropShare pct={dropPct} samples={outOf([dropCount, killSamples])} />
      ) : (
        "Observed"
      ),
  },
];
