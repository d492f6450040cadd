import { useSignal } from "@preact/signals";
import { useMemo } from "preact/hooks";
import type { BossKills, BossParse, SharedString } from "../../bridge/armory";
import { flavorSlug } from "../../bridge/flavors";
import { countLabel, formatDay, formatDurationMs, formatNumber } from "../../format";
import * as extras from "../../state/armory/extras";
import type { CharacterPlace } from "../../state/armory/extras";
import { openItem } from "../../state/armory/route";
import { Choice, typedInto } from "../../widgets/field";
import { OutwardLink, SiteLink } from "../../widgets/links";
import { useAnswer } from "../../widgets/use-answer";
import { DataTable, KindPills, Section, type Column } from "../../widgets/views";

type Extra = "parses" | "loot" | "strings";
const tabs: [Extra, string][] = [
  ["parses", "Boss Parses"],
  ["loot", "Loot & Reserves"],
  ["strings", "UI & Macros"],
];

interface ExtrasProps extends CharacterPlace {
  className: string;
}

/** A character's achievements and loot, and texts that players of its class share. */
export function CharacterExtras({ className, ...place }: ExtrasProps) {
  const tab = useSignal<Extra>("parses");
  return (
    <Section
      title="Raid History & Shared UI"
      aside={
        <KindPills
          label="Character extras"
          options={tabs}
          chosen={tab.value}
          onChoose={(id) => (tab.value = id)}
        />
      }
    >
      {tab.value === "parses" && <Parses {...place} />}
      {tab.value === "loot" && <Loot {...place} />}
      {tab.value === "strings" && <Strings flavor={place.flavor} className={className} />}
    </Section>
  );
}

/** The server's data about a character. They are loaded again when another one is shown. */
function useKnown<Value>(
  unknown: Value,
  read: (place: CharacterPlace) => Promise<Value>,
  place: CharacterPlace,
) {
  return useAnswer(unknown, () => read(place), [place.flavor, place.realm, place.name]);
}

const Loading = () => <p class="armory-muted">Loading…</p>;
const duration = (ms: number): string => (ms > 0 ? formatDurationMs(ms) : "—");

// --- Parses ---

const parseColors: [from: number, color: string][] = [
  [99, "#e268a8"],
  [95, "#ff8000"],
  [75, "#c266ff"],
  [50, "#3b9eff"],
  [25, "#1eff00"],
];
const parseColor = (parse: number): string => parseColors.find(([from]) => parse >= from)?.[1] ?? "#9d9d9d";

const output = ({ role, bestDps, bestHps }: BossParse): string =>
  formatNumber(Math.round(role === "healer" && bestHps > bestDps ? bestHps : bestDps));

const parseColumns = (flavor: string): Column<BossParse>[] => [
  {
    label: "Boss",
    cell: ({ bossName, zoneName }) => (
      <>
        <b>{bossName}</b> <small>{zoneName}</small>
      </>
    ),
  },
  {
    label: "Best %",
    cell: ({ bestParse }) => <b style={{ color: parseColor(bestParse) }}>{Math.round(bestParse)}</b>,
    right: true,
  },
  { label: "Spec", cell: ({ specName, role }) => specName || role },
  { label: "Kills", cell: ({ kills }) => kills, right: true },
  { label: "Fastest", cell: ({ fastestKillMs }) => duration(fastestKillMs), right: true },
  { label: "Best DPS / HPS", cell: output, right: true },
  {
    label: "Replay",
    cell: ({ bestReportCode, bestFightId }) =>
      bestReportCode && (
        <SiteLink path={`/${flavorSlug(flavor)}/logs/report/${bestReportCode}/${bestFightId}`}>
          View PB →
        </SiteLink>
      ),
    right: true,
  },
];

function Parses(place: CharacterPlace) {
  const parses = useKnown([], extras.readParses, place);
  if (!parses.isKnown.value) return <Loading />;
  if (parses.value.length === 0)
    return <p class="armory-muted">No logged boss kills found for {place.name} yet.</p>;
  return (
    <DataTable
      label="Boss Parses"
      columns={parseColumns(place.flavor)}
      rows={parses.value}
      keyOf={({ encounterId }) => encounterId}
    />
  );
}

// --- Loot ---

const LootItem = ({ id, name }: { id: number; name: string }) =>
  id > 0 ? (
    <button class="tw-text-link" onClick={() => openItem(id)}>
      <b>{name}</b>
    </button>
  ) : (
    <b>{name}</b>
  );

function Loot(place: CharacterPlace) {
  const loot = useKnown(extras.noLoot, extras.readLoot, place);
  if (!loot.isKnown.value) return <Loading />;
  const { awards, activeReserves } = loot.value;
  return (
    <div class="armory-lists">
      <p class="armory-actions">
        <OutwardLink address={extras.lootExport(place, "csv")}>Export CSV</OutwardLink>
        <OutwardLink address={extras.lootExport(place, "json")}>Export JSON</OutwardLink>
      </p>
      <h3>Active Soft Reserves ({activeReserves.length})</h3>
      {activeReserves.length === 0 && <p class="armory-muted">No active Soft Reserves on upcoming raids.</p>}
      {activeReserves.map(({ eventId, srItem, srItemId, eventTitle, status }) => (
        <p key={`${eventId}/${srItemId}`}>
          <LootItem id={srItemId} name={srItem} /> · {eventTitle} <span class="pill">{status}</span>
        </p>
      ))}
      <h3>Awarded Loot History ({awards.length})</h3>
      {awards.length === 0 && <p class="armory-muted">No loot awards recorded for {place.name} yet.</p>}
      {awards.map(({ id, itemId, itemName, bossName, note, awardedAt }) => (
        <p key={id}>
          <LootItem id={itemId} name={itemName} /> {bossName && `(${bossName})`} {note}{" "}
          <small>{formatDay(awardedAt)}</small>
        </p>
      ))}
    </div>
  );
}

// --- Macros and settings ---

interface StringsProps {
  flavor: string;
  className: string;
}

function Strings({ flavor, className }: StringsProps) {
  const draft = extras.newStringFor(flavor, className);
  const isBegun = useSignal(false);
  const before = useMemo(() => extras.published.value, []);
  const published = extras.published.value;
  const strings = useAnswer<SharedString[]>([], () => extras.readStrings(flavor, className), [
    flavor,
    className,
    published,
  ]);
  const isSharing = isBegun.value || draft.isWritten;
  const toggle = () => {
    if (isSharing) draft.discard();
    isBegun.value = !isSharing;
  };
  if (!strings.isKnown.value) return <Loading />;
  return (
    <div class="armory-lists">
      <p class="armory-actions">
        <button disabled={draft.isSending} onClick={toggle}>
          {isSharing ? "Cancel" : "+ Share String"}
        </button>
        {published > before && !isSharing && <span class="armory-good">Published!</span>}
      </p>
      {isSharing && (
        <ShareForm flavor={flavor} className={className} onPublished={() => (isBegun.value = false)} />
      )}
      {strings.value.length === 0 && (
        <p class="armory-muted">No UI or macro strings shared for {className} yet.</p>
      )}
      {strings.value.map((string) => (
        <StringRow key={string.id} string={string} />
      ))}
    </div>
  );
}

const toldForMs = 1800;

function StringRow({ string }: { string: SharedString }) {
  const copies = useSignal(0);
  const isTold = useSignal(false);
  const copy = async () => {
    if (!(await extras.copyString(string))) return;
    copies.value++;
    isTold.value = true;
    setTimeout(() => (isTold.value = false), toldForMs);
  };
  const { title, kind, authorName, version, downloads } = string;
  return (
    <div class="armory-string">
      <div>
        <b>{title}</b> <span class="pill">{kind.toUpperCase()}</span>
        <small>
          by {authorName} · v{version} · {countLabel(downloads + copies.value, "copy", "copies")}
        </small>
      </div>
      <button onClick={copy}>{isTold.value ? "Copied!" : "Copy String"}</button>
    </div>
  );
}

function ShareForm({ flavor, className, onPublished }: StringsProps & { onPublished: () => void }) {
  const draft = extras.newStringFor(flavor, className);
  const { kind, title, bodyText } = draft.fields;
  const publish = async (event: Event) => {
    event.preventDefault();
    if (await extras.publishString(flavor, className)) onPublished();
  };
  return (
    <form class="armory-share" onSubmit={publish}>
      <Choice
        label="Kind"
        value={kind}
        options={extras.stringKinds}
        onChange={(chosen) => draft.write({ kind: chosen })}
      />
      <input
        type="text"
        aria-label="Title"
        placeholder={`Title (e.g. ${className} Mouseover Macro)`}
        {...typedInto(draft, "title")}
      />
      <textarea
        rows={3}
        aria-label="String"
        placeholder="Paste macro, WeakAura, Plater, ElvUI, or MRT string…"
        {...typedInto(draft, "bodyText")}
      />
      <button class="primary" disabled={draft.isSending || !title.trim() || !bodyText.trim()}>
        Publish String
      </button>
    </form>
  );
}

// --- Boss kills ---

const killColumns: Column<BossKills>[] = [
  { label: "Boss", cell: ({ bossName }) => <b>{bossName}</b> },
  { label: "Zone", cell: ({ zoneName }) => zoneName },
  { label: "Kills", cell: ({ kills }) => kills, right: true },
  { label: "Best Time", cell: ({ bestDurationMs }) => duration(bestDurationMs), right: true },
];

export function BossKillsCard(place: CharacterPlace) {
  const bosses = useKnown([], extras.readKills, place);
  if (bosses.value.length === 0) return null;
  const total = bosses.value.reduce((sum, { kills }) => sum + kills, 0);
  return (
    <Section title={`Boss Kills & Fastest Times (${formatNumber(total)} logged)`}>
      <DataTable
        label="Boss kills"
        columns={killColumns}
        rows={bosses.value}
        keyOf={({ bossName, zoneName }) => `${zoneName}/${bossName}`}
      />
    </Section>
  );
}
