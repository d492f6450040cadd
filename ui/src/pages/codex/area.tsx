import type { AreaNpc, AreaObject, AreaQuest, CodexAreaDetail, Named, SubZone } from "../../bridge/codex";
import { countLabel, levelRange } from "../../format";
import { zoneEntityId } from "../../state/codex/comments";
import { select } from "../../state/codex/route";
import { showInfo } from "../../state/toast";
import { ZoneMinimap } from "../../widgets/game/zone-map";
import { Tabs } from "../../widgets/tabs";
import { Section, type Column } from "../../widgets/views";
import { CodexComments } from "./comments";
import { GuideLinks } from "./guides";
import { EntityLink } from "./links";
import { LongTable } from "./long-table";
import { EntityGrid, EntityHead, Facts, Parts } from "./parts";
import { RankChip } from "./ranks";
import { RelationTabs } from "./relations";
import { useKept } from "./use-kept";
import { isPlaced, placeText } from "./ways";
import { finder } from "../../words";

/** The page of a zone, a dungeon or a part of one. */
export function AreaPage({ entry }: { entry: CodexAreaDetail }) {
  const { name, explorationLevel, parentAreaId, parentName, pins = [], subZones = [] } = entry;
  const { npcs = [], objects = [], quests = [] } = entry;
  return (
    <EntityGrid
      main={
        <Parts>
          <EntityHead
            name={name}
            chips={<span class="tw-codex-chip">ZONE / AREA</span>}
            facts={[
              explorationLevel > 0 && `Level ${explorationLevel}`,
              parentAreaId > 0 && parentName && (
                <>
                  Part of <EntityLink to={{ kind: "area", id: parentAreaId }}>{parentName}</EntityLink>
                </>
              ),
              `${countLabel(npcs.length, "NPC")} · ${objects.length} Objects & Herbs · ${countLabel(quests.length, "Quest")}`,
            ]}
          />
          <ZoneMinimap
            zoneName={name}
            pins={pins}
            showFilterBar
            onSelectEntity={select}
            onCopyWay={showInfo}
          />
          <Inhabitants area={entry} />
          <RelationTabs kind="area" id={entry.id} />
          <CodexComments kind="zone" id={zoneEntityId(name)} name={name} />
        </Parts>
      }
      side={
        <Parts>
          <GuideLinks kind="area" id={entry.id} name={name} zoneNames={[name, parentName]} />
          <Section title="Quick Facts">
            <Facts
              rows={{
                Level: explorationLevel > 0 && explorationLevel,
                "Map Pins": pins.length,
                "NPCs / Bosses": npcs.length,
                "Herbs & Objects": objects.length,
                Quests: quests.length,
              }}
            />
          </Section>
          {subZones.length > 0 && (
            <Section title={`Sub-Zones (${subZones.length})`}>
              {subZones.slice(0, 15).map((zone) => (
                <EntityLink key={zone.id} class="codex-row-link" to={{ kind: "area", id: zone.id }}>
                  {zone.name}
                  {zone.explorationLevel > 0 && <small>Lv {zone.explorationLevel}</small>}
                </EntityLink>
              ))}
            </Section>
          )}
        </Parts>
      }
    />
  );
}

type TabId = "npcs" | "objects" | "quests" | "zones";

/** Everything in the zone, with a field to search it by name. */
function Inhabitants({ area }: { area: CodexAreaDetail }) {
  const { name, npcs = [], objects = [], quests = [], subZones = [] } = area;
  const tabs: { id: TabId; label: string; rows: Named[] }[] = [
    { id: "npcs", label: "NPCs & Bosses", rows: npcs },
    { id: "objects", label: "Herbs & Objects", rows: objects },
    { id: "quests", label: "Quests", rows: quests },
    { id: "zones", label: "Sub-Zones", rows: subZones },
  ];
  const tab = useKept<TabId>("inhabitants", tabs.find(({ rows }) => rows.length > 0)?.id ?? "zones");
  const filter = useKept("inhabitants filter", "");
  const finds = finder(filter.value);
  const matching = <Row extends Named>(rows: Row[]): Row[] => rows.filter((row) => finds(row.name));
  return (
    <section class="tw-section-card">
      <Tabs
        look="tw-kind-pill"
        label={`What is in ${name}`}
        tabs={tabs
          .filter(({ id, rows }) => id !== "zones" || rows.length > 0)
          .map(({ id, label, rows }) => ({ id, label: `${label} (${rows.length})` }))}
        active={tab.value}
        onChoose={(id) => (tab.value = id)}
      />
      <input
        type="text"
        class="tw-input codex-filter"
        aria-label={`Filter entries in ${name}`}
        placeholder={`Filter in ${name}…`}
        value={filter}
        onInput={(event) => (filter.value = event.currentTarget.value)}
      />
      {tab.value === "npcs" && (
        <Entries kind="npc" what="NPCs" area={name} columns={npcColumns(name)} rows={matching(npcs)} />
      )}
      {tab.value === "objects" && (
        <Entries
          kind="object"
          what="herbs, veins, or objects"
          area={name}
          columns={objectColumns}
          rows={matching(objects)}
        />
      )}
      {tab.value === "quests" && (
        <Entries
          kind="quest"
          what="quests"
          area={name}
          columns={questColumns(name)}
          rows={matching(quests)}
        />
      )}
      {tab.value === "zones" && <SubZones zones={matching(subZones)} />}
    </section>
  );
}

interface EntriesProps<Row> {
  kind: string;
  what: string;
  area: string;
  columns: Column<Row>[];
  rows: Row[];
}

function Entries<Row extends Named>({ kind, what, area, columns, rows }: EntriesProps<Row>) {
  if (rows.length === 0) {
    return (
      <p class="codex-note">
        No {what} indexed in {area} yet.
      </p>
    );
  }
  return (
    <LongTable
      label={what}
      columns={columns}
      rows={rows}
      keyOf={({ id }) => id}
      onOpen={({ id }) => select({ kind, id })}
    />
  );
}

const nameColumn = <Row extends Named>(label: string, kind: string): Column<Row> => ({
  label,
  cell: ({ id, name }) => (
    <EntityLink to={{ kind, id }}>
      <b>{name}</b>
    </EntityLink>
  ),
});
const placeColumn: Column<{ x: number; y: number }> = {
  label: "Coords",
  right: true,
  cell: (thing) => (isPlaced(thing) ? placeText(thing) : "—"),
};

const npcColumns = (area: string): Column<AreaNpc>[] => [
  {
    label: "NPC",
    cell: ({ id, name, rank, subName }) => (
      <>
        <EntityLink to={{ kind: "npc", id }}>
          <b>{name}</b>
        </EntityLink>{" "}
        <RankChip rank={rank} />
        {subName && <small class="codex-sub-name">&lt;{subName}&gt;</small>}
      </>
    ),
  },
  { label: "Sub-Zone", cell: ({ zoneName }) => zoneName || area },
  { label: "Level", right: true, cell: ({ minLevel, maxLevel }) => levelRange(minLevel, maxLevel) || "—" },
  placeColumn,
];

const objectColumns: Column<AreaObject>[] = [
  nameColumn("Object / Herb / Node", "object"),
  { label: "Type", cell: ({ objectType }) => <span class="tw-codex-chip">{objectType || "Object"}</span> },
  placeColumn,
];

const questColumns = (area: string): Column<AreaQuest>[] => [
  nameColumn("Quest", "quest"),
  { label: "Zone", cell: ({ zoneName }) => zoneName || area },
  { label: "Level", right: true, cell: ({ maxLevel }) => (maxLevel > 0 ? `Lv ${maxLevel}` : "—") },
];

const SubZones = ({ zones }: { zones: SubZone[] }) => (
  <div class="codex-cards small">
    {zones.map(({ id, name, explorationLevel }) => (
      <EntityLink key={id} class="codex-card" to={{ kind: "area", id }}>
        <b>{name}</b>
        {explorationLevel > 0 && <small>Lv {explorationLevel}</small>}
      </EntityLink>
    ))}
  </div>
);
