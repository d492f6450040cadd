import { signal } from "@preact/signals";
import type { ComponentChildren } from "preact";
import { useEffect } from "preact/hooks";
import type { AreaSummary, CodexSearchResult, FactionSummary, ZoneOverview } from "../../bridge/codex";
import { flavorInfo } from "../../bridge/flavors";
import { nonsense } from "../../bridge/http";
import { formatNumber } from "../../format";
import { hasCloud } from "../../state/account";
import { serviceFlavor as flavor } from "../../state/clients";
import { tellCopied } from "../../state/clipboard";
import { zoneEntityId } from "../../state/codex/comments";
import { openList } from "../../state/codex/lists";
import { select } from "../../state/codex/route";
import * as search from "../../state/codex/search";
import { oldPriceOf, pricedRealm, priceOf } from "../../state/market/price-of";
import { jumpToMarket } from "../../state/page";
import { Boundary } from "../../widgets/boundary";
import { CheckRow } from "../../widgets/field";
import { FactionChip } from "../../widgets/game/badges";
import { SeenPrice } from "../../widgets/game/price";
import { ZoneMinimap } from "../../widgets/game/zone-map";
import { GlobeIcon } from "../../widgets/icons";
import { NoCloud, Unanswered } from "../../widgets/stage";
import { useAnswer } from "../../widgets/use-answer";
import { ViewToggle } from "../../widgets/view-toggle";
import { DataTable, Section, type Column } from "../../widgets/views";
import { CodexComments } from "./comments";
import { EntityLink, ItemPills, ThingLink, ZoneLink } from "./links";
import { CodexListView } from "./list-view";
import { CodexListsPanel } from "./lists";
import { KindTag, Waiting } from "./parts";

/** The results of a search. Without a search, some suggestions. */
export function SearchPane() {
  const { query, kind, zone, includeUnverified, results } = search;
  const hasList = kind.value === "area" || kind.value === "faction";
  useEffect(() => {
    if (!hasList) search.search();
  }, [query.value, kind.value, zone.value, includeUnverified.value, flavor.value]);
  if (!hasCloud.value) return <Lists />;
  if (kind.value === "area") return <Areas />;
  if (kind.value === "faction") return <Factions />;
  if (query.value.trim() || zone.value) {
    return (
      <Boundary
        of={results.loading.value || results.value}
        instead={<Unanswered why={nonsense} again={search.searchAgain} />}
      >
        <Results />
      </Boundary>
    );
  }
  return <Lists />;
}

function Lists() {
  const list = openList.value;
  return (
    <>
      {!hasCloud.value && (
        <NoCloud text="What other players have seen will be found here. Your lists work without it, with the prices of your own auction scans." />
      )}
      {list ? <CodexListView key={list.id} list={list} /> : <CodexListsPanel />}
    </>
  );
}

function Results() {
  const { results, zone } = search;
  if (results.loading.value) return <Waiting text="Searching Tallowick Codex..." />;
  if (results.problem.value) return <Unanswered why={results.problem.value} again={search.searchAgain} />;
  if (!results.isKnown.value) return null;
  return (
    <>
      {zone.value && <ZoneSection />}
      {results.value.length === 0 ? (
        <NothingFound />
      ) : (
        <>
          <Caption />
          {search.viewMode.value === "cards" ? <ResultCards /> : <ResultTable />}
        </>
      )}
      {zone.value && (
        <CodexComments key={zone.value} kind="zone" id={zoneEntityId(zone.value)} name={zone.value} />
      )}
    </>
  );
}

const isOfFiles = (): boolean => ["all", "item", "spell"].includes(search.kind.value);

function NothingFound() {
  const { includeUnverified, query, zone } = search;
  const withAll = includeUnverified.value;
  return (
    <div class="card empty-card">
      <GlobeIcon />
      <p>
        No {withAll ? "matching" : "in-game verified"} entries found for{" "}
        <b>{query.value.trim() || zone.value}</b> in <b>{flavorInfo(flavor.value).label}</b>.
      </p>
      <p>
        {withAll
          ? "Try a broader name, a numeric WoW ID, or switch the category tab above."
          : "Items and spells that only the game's files name are left out."}
      </p>
      {!withAll && isOfFiles() && (
        <button onClick={() => (includeUnverified.value = true)}>Include unverified datamined entries</button>
      )}
    </div>
  );
}

function ZoneSection() {
  const zone = search.zone.value;
  const overview = useAnswer<ZoneOverview | null>(null, search.readZone, [zone, flavor.value]);
  const { zoneName = zone, pins = [], notableDrops = [] } = overview.value ?? {};
  return (
    <>
      <ZoneMinimap
        key={zone}
        zoneName={zoneName || zone}
        pins={pins}
        showFilterBar
        onSelectEntity={select}
        onCopyWay={tellCopied}
      />
      {notableDrops.length > 0 && (
        <Section title={`Notable Drops in ${zoneName || zone}`}>
          <ItemPills items={notableDrops.slice(0, 12)} />
        </Section>
      )}
    </>
  );
}

function Caption() {
  const { results, zone, includeUnverified } = search;
  const count = results.value.length;
  const hasPrices = pricedRealm.value && results.value.some((result) => buyoutOf(result) > 0);
  return (
    <div class="codex-caption">
      <span>
        Showing {count === search.resultsAtMost && "the first "}
        {formatNumber(count)} {includeUnverified.value ? "" : "in-game verified "}
        {count === 1 ? "match" : "matches"}
        {zone.value && ` in ${zone.value}`}
        {hasPrices && ` • Prices: ${pricedRealm.value}`}
      </span>
      {isOfFiles() && (
        <CheckRow
          checked={includeUnverified.value}
          onChange={(isIncluded) => (includeUnverified.value = isIncluded)}
        >
          Include unverified datamined
        </CheckRow>
      )}
      <ViewToggle mode={search.viewMode} />
    </div>
  );
}

// --- One result ---

const keyOf = ({ kind, id }: CodexSearchResult): string => `${kind}:${id}`;
/** Items and spells can come from the game's files only. All other kinds are always reported by players. */
const isOnlyInFiles = ({ kind, crowdsourced }: CodexSearchResult): boolean =>
  (kind === "item" || kind === "spell") && !crowdsourced;
const levelText = ({ kind, level }: CodexSearchResult): string =>
  level > 0 ? `${kind === "item" ? "iLvl" : "Lv"} ${level}` : "";

const Found = ({
  result,
  size,
  children,
}: {
  result: CodexSearchResult;
  size: number;
  children?: ComponentChildren;
}) => {
  const { kind, id, name, icon, quality, level, reqLevel, subtitle, marketCopper } = result;
  const seed = { quality, itemLevel: level, reqLevel, typeLabel: subtitle, marketCopper };
  return (
    <ThingLink kind={kind} id={id} name={name} icon={icon} size={size} seed={kind === "item" ? seed : {}}>
      {children}
    </ThingLink>
  );
};

const Matched = ({ line }: { line: string }) =>
  line ? <span class="codex-matched">Matched: “{line}”</span> : null;

const Where = ({ result: { subtitle = "", zone } }: { result: CodexSearchResult }) => (
  <>
    {subtitle}
    {zone && !subtitle.includes(zone) && (
      <>
        {subtitle && " · "}
        <ZoneLink name={zone} />
      </>
    )}
  </>
);

const buyoutOf = ({ kind, id, marketCopper }: CodexSearchResult): number =>
  kind === "item" ? priceOf(id, marketCopper) : 0;

function Price({ result }: { result: CodexSearchResult }) {
  const { id, name } = result;
  const copper = buyoutOf(result);
  if (copper === 0) return null;
  return (
    <button
      class="tw-text-link"
      title="Latest Auction House Buyout — click to open in Market"
      onClick={() => jumpToMarket(name, id)}
    >
      <SeenPrice copper={copper} old={oldPriceOf(id)} />
    </button>
  );
}

const columns: Column<CodexSearchResult>[] = [
  { label: "Type", width: 84, cell: ({ kind }) => <KindTag kind={kind} /> },
  {
    label: "Name",
    cell: (result) => (
      <span class="codex-line">
        <Found result={result} size={result.matchedLine ? 34 : 26}>
          <Matched line={result.matchedLine} />
        </Found>
        <FactionChip faction={result.faction} />
        {isOnlyInFiles(result) && (
          <span
            class="tw-codex-chip neutral"
            title="Present in client files, not yet confirmed in-game by a player"
          >
            Datamined
          </span>
        )}
      </span>
    ),
  },
  { label: "Category / Zone", cell: (result) => <Where result={result} /> },
  {
    label: "AH / Level",
    width: 130,
    right: true,
    cell: (result) => (
      <>
        <Price result={result} />
        <small class="codex-level">{levelText(result) || (buyoutOf(result) > 0 ? "" : "—")}</small>
      </>
    ),
  },
];

const firstScreen = 16;
const drawnWhole = signal<readonly CodexSearchResult[] | null>(null);

/** Draws the first screen of new results at once, and the rest one frame later. */
function useResults(): readonly CodexSearchResult[] {
  const { value: results } = search.results;
  useEffect(() => void (drawnWhole.value = results), [results]);
  return drawnWhole.value === results ? results : results.slice(0, firstScreen);
}

const ResultTable = () => (
  <div class="tw-section-card codex-wide">
    <DataTable
      label="Results"
      columns={columns}
      rows={useResults()}
      keyOf={keyOf}
      onOpen={({ kind, id }) => select({ kind, id })}
      lookOf={(result) => (isOnlyInFiles(result) ? "codex-unverified" : "")}
    />
  </div>
);

const ResultCards = () => (
  <div class="codex-cards">
    {useResults().map((result) => (
      <ResultCard key={keyOf(result)} result={result} />
    ))}
  </div>
);

function ResultCard({ result }: { result: CodexSearchResult }) {
  const { kind, id, faction, matchedLine } = result;
  const copper = buyoutOf(result);
  const open = (event: MouseEvent) => {
    if (!(event.target as Element).closest("a, button")) select({ kind, id });
  };
  return (
    <article class={`codex-card ${isOnlyInFiles(result) ? "codex-unverified" : ""}`} onClick={open}>
      <header>
        <Found result={result} size={34} />
        <KindTag kind={kind} />
      </header>
      <p>
        <Where result={result} /> <Matched line={matchedLine} />
      </p>
      <footer>
        <small>{levelText(result)}</small>
        <FactionChip faction={faction} />
        {copper > 0 && <SeenPrice copper={copper} old={oldPriceOf(id)} />}
      </footer>
    </article>
  );
}

// --- Zones and factions ---

function Areas() {
  const areas = useAnswer<AreaSummary[]>([], search.readAreas, [search.query.value, flavor.value]);
  if (!areas.isKnown.value && areas.loading.value) return <Waiting text="Loading zones & dungeons…" />;
  if (areas.problem.value) return <p class="codex-note">{areas.problem.value}</p>;
  if (areas.value.length === 0) return <p class="codex-note">No zones or dungeons matched that search.</p>;
  return (
    <div class="codex-cards small">
      {areas.value.map(({ areaId, name, explorationLevel, parentName }) => (
        <EntityLink key={areaId} class="codex-card" to={{ kind: "area", id: areaId }}>
          <b>{name}</b>
          <footer>
            {explorationLevel > 0 && <small>Lv {explorationLevel}</small>}
            <small>{parentName || "Zone / Instance"}</small>
          </footer>
        </EntityLink>
      ))}
    </div>
  );
}

function Factions() {
  const factions = useAnswer<FactionSummary[]>([], search.readFactions, [search.query.value, flavor.value]);
  if (!factions.isKnown.value && factions.loading.value) return <Waiting text="Loading factions…" />;
  if (factions.problem.value) return <p class="codex-note">{factions.problem.value}</p>;
  if (factions.value.length === 0 && search.query.value.trim()) {
    return <p class="codex-note">No factions matched that search.</p>;
  }
  if (factions.value.length === 0) {
    return (
      <p class="codex-note">
        No factions recorded yet for this edition. Sync a character with <b>TallowickCompanion_Armory</b>{" "}
        enabled to populate reputations automatically.
      </p>
    );
  }
  return (
    <div class="codex-cards small">
      {factions.value.map(({ slug, name, sampleCount }) => (
        <article key={slug} class="codex-card quiet">
          <b>{name}</b>
          <small>{formatNumber(sampleCount)} seen</small>
        </article>
      ))}
    </div>
  );
}
