import { useSignal } from "@preact/signals";
import { useEffect } from "preact/hooks";
import type { CharacterParses as Profile } from "../../bridge/reports";
import { formatDurationMs } from "../../format";
import { openReport } from "../../state/logs/report";
import { loadProfile, profile } from "../../state/logs/rankings";
import { flavor, openCharacter, route } from "../../state/logs/route";
import { Boundary } from "../../widgets/boundary";
import { ParseBadge } from "../../widgets/game/badges";
import { parseColor } from "../../widgets/game/colors";
import { DataTable, Section } from "../../widgets/views";
import { CharacterPills } from "./own-characters";
import { callingOf, Figure, Missing, PlayerName } from "./parts";

/** A character's results at each boss. */
export function CharacterParses() {
  const { charName, charRealm } = route.value;
  const name = useSignal(charName ?? "");
  const realm = useSignal(charRealm ?? "");
  useEffect(() => {
    name.value = charName ?? "";
    realm.value = charRealm ?? "";
    void loadProfile(name.value, realm.value);
  }, [route.value, flavor.value]); // if the player searches for the same character again, the data must be loaded again
  const submit = (event: Event) => {
    event.preventDefault();
    openCharacter(name.value.trim(), realm.value.trim());
  };
  const field = (value: typeof name, placeholder: string) => (
    <input
      type="text"
      class="tw-input"
      aria-label={placeholder}
      placeholder={placeholder}
      value={value}
      onInput={(event) => (value.value = event.currentTarget.value)}
    />
  );
  return (
    <Section title="Character Parses">
      <form class="logs-toolbar" onSubmit={submit}>
        {field(name, "Character Name (e.g. Thrall)")}
        {field(realm, "Realm (optional)")}
        <button class="primary" disabled={profile.loading.value}>
          Lookup Character
        </button>
      </form>
      <CharacterPills
        label="Your Characters:"
        active={charName ?? ""}
        onChoose={(character) => openCharacter(character.name, character.realm)}
      />
      <Boundary>
        <Found />
      </Boundary>
    </Section>
  );
}

function Found() {
  const name = route.value.charName;
  if (!name) {
    return (
      <p class="logs-note">
        Enter a character name above to inspect their best boss parses and kill history.
      </p>
    );
  }
  if (profile.loading.value) return <Missing of={profile} text="Loading character parses..." />;
  if (profile.value && !profile.problem.value) return <Parses {...profile.value} />;
  const nobody = `No boss parses of ${name} yet: they come with the first shared report of a kill.`;
  return <Missing of={profile} text={nobody} />;
}

/** A character without a boss kill has no such data. */
const Percentile = ({ of, digits }: { of?: number; digits: number }) =>
  of === undefined ? <>—</> : <span style={{ color: parseColor(of) }}>{of.toFixed(digits)}</span>;

const Parses = ({
  name,
  realm,
  specName,
  className,
  bestAvgParse,
  medianParse,
  totalKills = 0,
  bosses = [],
}: Profile) => (
  <>
    <p class="logs-character">
      <PlayerName name={name} className={className} /> {realm} • {callingOf({ specName, className })}
    </p>
    <div class="logs-figures">
      <Figure label="Best Perf. Avg" value={<Percentile of={bestAvgParse} digits={1} />} />
      <Figure label="Median %" value={<Percentile of={medianParse} digits={0} />} />
      <Figure label="Total Kills" value={totalKills} />
    </div>
    <DataTable
      label="Bosses"
      rows={bosses}
      keyOf={({ encounterId }) => encounterId}
      onOpen={({ bestReportCode, bestFightId }) => void openReport(bestReportCode, bestFightId)}
      columns={[
        { label: "Boss", cell: ({ bossName }) => <b>{bossName}</b> },
        { label: "Zone", cell: ({ zoneName }) => zoneName },
        { label: "Best %", cell: ({ bestParsePct }) => <ParseBadge pct={bestParsePct} /> },
        {
          label: "Best DPS",
          right: true,
          cell: ({ bestDps = 0, bestHps = 0 }) =>
            bestHps > bestDps ? `${bestHps.toFixed(1)} HPS` : bestDps.toFixed(1),
        },
        { label: "Kills", right: true, cell: ({ kills }) => kills },
        { label: "Fastest", right: true, cell: ({ fastestMs }) => formatDurationMs(fastestMs) },
      ]}
    />
  </>
);
