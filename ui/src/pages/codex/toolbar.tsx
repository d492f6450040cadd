import { useEffect } from "preact/hooks";
import type { QuickSearch, ZoneSummary } from "../../bridge/codex";
import { levelRange } from "../../format";
import { serviceFlavor as flavor } from "../../state/clients";
import * as search from "../../state/codex/search";
import { codexEntity } from "../../state/page";
import { SearchInput } from "../../widgets/field";
import { useAnswer } from "../../widgets/use-answer";
import { KindPills } from "../../widgets/views";

const kinds: [id: search.SearchKind, label: string][] = [
  ["all", "All"],
  ["item", "Items"],
  ["spell", "Spells"],
  ["quest", "Quests"],
  ["npc", "NPCs"],
  ["object", "Objects"],
  ["area", "Zones"],
  ["faction", "Factions"],
];
const withZones: search.SearchKind[] = ["quest", "npc", "object"];
const zonesAtMost = 14;
const shownZones = (): ZoneSummary[] => search.zones.value.slice(0, zonesAtMost);

export function Toolbar() {
  const { query, kind, zone, zones } = search;
  // The zones are loaded early, so that they do not move anything when they are shown.
  useEffect(() => void search.loadZones(), [flavor.value]);
  return (
    <div class="codex-toolbar">
      <div class="search-row">
        <SearchInput
          text={query}
          filter={zone}
          label="Search the codex"
          placeholder="Search item names, tooltip stats (+hit, spell power), spells, quests, NPCs, nodes, or #ID..."
          clearTitle="Clear the search"
          isFocused={codexEntity.peek() === null}
          onSubmit={search.openFirst}
        />
      </div>
      <KindPills label="Kind" options={kinds} chosen={kind.value} onChoose={search.chooseKind} />
      {!query.value.trim() && !zone.value && <Popular />}
      {withZones.includes(kind.value) && zones.value.length > 0 ? <Zones /> : zone.value && <ChosenZone />}
    </div>
  );
}

/** The line has its full height while its content is still being loaded. */
function Popular() {
  const searches = useAnswer<QuickSearch[]>([], search.readQuickSearches, [flavor.value]);
  const isSettled = searches.isKnown.value || searches.problem.value;
  if (isSettled && searches.value.length === 0) return null;
  return (
    <div class="codex-line">
      <span class="codex-line-name">Popular:</span>
      {searches.value.map((one) => (
        <button key={one.label} class="tw-kind-pill" onClick={() => search.searchQuickly(one)}>
          {one.label}
        </button>
      ))}
    </div>
  );
}

const Zones = () => (
  <div class="codex-line" role="group" aria-label="Zones">
    <span class="codex-line-name">Zones:</span>
    <ZonePill name="" />
    {search.zone.value && !shownZones().some(({ zoneName }) => zoneName === search.zone.value) && (
      <ZonePill name={search.zone.value} />
    )}
    {shownZones().map((zone) => (
      <ZonePill key={zone.zoneName} name={zone.zoneName} zone={zone} />
    ))}
  </div>
);

/** Shows the chosen zone if there is no list of zones. */
const ChosenZone = () => (
  <div class="codex-line">
    <span class="codex-line-name">Zone:</span>
    <button
      class="tw-kind-pill active"
      title="Search everywhere"
      onClick={() => search.chooseZone(search.zone.value)}
    >
      {search.zone.value} ✕
    </button>
  </div>
);

/** Without a name, this is the button for all zones. */
function ZonePill({ name, zone }: { name: string; zone?: ZoneSummary }) {
  const isChosen = search.zone.value === name;
  return (
    <button
      class={`tw-kind-pill ${isChosen ? "active" : ""} ${zone?.isCustomForever ? "forever" : ""}`}
      aria-pressed={isChosen}
      onClick={() => search.chooseZone(name)}
    >
      {name || "All Zones"}
      {zone && <small>{levelRange(zone.minLevel, zone.maxLevel)}</small>}
    </button>
  );
}
