import { useMemo } from "preact/hooks";
import type { SpawnZone } from "../../bridge/codex";
import { countLabel } from "../../format";
import { tellCopied } from "../../state/clipboard";
import { readSpawns } from "../../state/codex/relations";
import { select } from "../../state/codex/route";
import { ZoneMinimap } from "../../widgets/game/zone-map";
import { Segmented } from "../../widgets/segmented";
import { useAnswer } from "../../widgets/use-answer";
import { Section } from "../../widgets/views";
import { EntityLink } from "./links";
import { useKept } from "./use-kept";
import { gatherSpawns } from "./ways";

interface SpawnMapsProps {
  kind: string;
  id: number;
  name: string;
  /** Places that are in the entry's own record. */
  known: SpawnZone[];
}

/** Maps with more pins than this get a filter. */
const fewPins = 6;

/** The maps for these kinds. Their pins open nothing, but the places can be copied. */
const isOwnPin = (kind: string): boolean => kind === "npc" || kind === "object";

/** The maps of all zones where an entry was seen. */
export function SpawnMaps({ kind, id, name, known }: SpawnMapsProps) {
  const seen = useAnswer<SpawnZone[]>([], () => readSpawns(kind, id), []);
  const chosen = useKept("spawn zone", "");
  const zones = useMemo(() => gatherSpawns([...seen.value, ...known]), [seen.value, known]);
  const zone = zones.find(({ zoneName }) => zoneName === chosen.value) ?? zones[0];
  if (!zone) return null;
  const { zoneName, areaId, pins } = zone;
  return (
    <Section
      title={kind === "item" ? `Where to Find ${name}` : `${name} Locations`}
      aside={areaId > 0 && <EntityLink to={{ kind: "area", id: areaId }}>Open {zoneName} Zone →</EntityLink>}
    >
      <p class="codex-note">
        {zones.length === 1
          ? `Found in ${zoneName} (${countLabel(pins.length, "location")})`
          : `Found across ${zones.length} zones — pick a map below`}
      </p>
      {zones.length > 1 && (
        <Segmented
          label="Spawn zone maps"
          options={zones.map((one) => [one.zoneName, `${one.zoneName} (${one.pins.length})`])}
          chosen={zoneName}
          onChoose={(wanted) => (chosen.value = wanted)}
        />
      )}
      <ZoneMinimap
        key={zoneName}
        zoneName={zoneName}
        pins={pins}
        showFilterBar={pins.length > fewPins}
        onSelectEntity={isOwnPin(kind) ? undefined : select}
        onCopyWay={tellCopied}
      />
    </Section>
  );
}
