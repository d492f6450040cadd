import { useLayoutEffect, useRef } from "preact/hooks";
import type { AddonSearchResult } from "../../bridge/records";
import {
  countLabel,
  firstNames,
  formatDownloads,
  hueOf,
  initials,
  providerLabel,
  relativeAge,
  withoutMarks,
} from "../../format";
import * as browse from "../../state/addons/browse";
import { openAddonDetails } from "../../state/addons/details";
import { busy, install } from "../../state/addons/installing";
import { addonKey } from "../../state/addons/rows";
import * as overlays from "../../state/overlays";
import { InstallProgressBar, Thumb } from "../../widgets/addon";
import { SearchInput } from "../../widgets/field";
import { useFirstOf } from "../../widgets/game/pictures";
import { FilterIcon, GridIcon, ListIcon, SortIcon } from "../../widgets/icons";
import { IconMenu, MenuChoice, MenuHeader } from "../../widgets/menu";
import { EmptyCard } from "../../widgets/stage";
import { AddonsHeader } from "./header";
import { AddKeyButton, KeyNotice } from "./key-notice";

const SearchBox = () => (
  <SearchInput
    text={browse.query}
    label="Search addons"
    placeholder="Search addons or paste a CurseForge or GitHub link..."
    clearTitle="Clear search"
    status={browse.searching.value && "Searching..."}
    isFocused
    onSubmit={browse.search}
  />
);

function CategoryMenu() {
  const { chosenCategories, categories, toggleCategory } = browse;
  const chosen = chosenCategories.value;
  return (
    <IconMenu name="browse-filter" title="Filter by category" icon={<FilterIcon />} count={chosen.length}>
      <MenuHeader
        title="Categories"
        clear={chosen.length > 0 && "Clear"}
        onClear={() => (chosenCategories.value = [])}
      />
      {categories.map(([label], index) => (
        <MenuChoice key={label} chosen={chosen.includes(index)} onClick={() => toggleCategory(index)}>
          {label}
        </MenuChoice>
      ))}
    </IconMenu>
  );
}

function SortMenu() {
  const isChanged = browse.sortField.value !== browse.defaultSort;
  const sortBy = (field: number) => {
    browse.sortField.value = field;
    overlays.closeMenu();
  };
  return (
    <IconMenu name="browse-sort" title="Sort addons" icon={<SortIcon />} count={isChanged ? 1 : 0}>
      <MenuHeader title="Sort By" clear={isChanged && "Reset"} onClear={() => sortBy(browse.defaultSort)} />
      {browse.sorts.map(([field, label]) => (
        <MenuChoice key={field} radio chosen={browse.sortField.value === field} onClick={() => sortBy(field)}>
          {label}
        </MenuChoice>
      ))}
    </IconMenu>
  );
}

/** The catalogue may only have the add-on for other games than the player's, or for versions that are too old. */
const buildPills: Partial<Record<AddonSearchResult["hasBuild"], string>> = {
  perhaps: "Perhaps for Retail only",
  no: "No build for your game",
};

const StatePills = ({ result }: { result: AddonSearchResult }) => {
  const text = buildPills[browse.buildOf(result)];
  return (
    <>
      {browse.isThere(result) && <span class="pill ok">Installed</span>}
      {text && <span class="pill warn">{text}</span>}
    </>
  );
};

function InstallButton({ result }: { result: AddonSearchResult }) {
  const isBusy = busy(addonKey(result)).value;
  const label = browse.installWord(result);
  if (browse.needsKey(result)) return <AddKeyButton />;
  return (
    <button
      class={browse.isThere(result) && label !== "Update" ? "" : "primary"}
      disabled={isBusy || browse.buildOf(result) === "no"}
      aria-label={`${label} ${result.name}`}
      onClick={() => install({ ...result, fileId: browse.latestFileOf(result) })}
    >
      {isBusy ? "Installing..." : label}
    </button>
  );
}

/** A click on the card opens the details, except on its buttons. */
const openDetails = (result: AddonSearchResult) => (event: MouseEvent) => {
  if (!(event.target as Element).closest(".actions")) void openAddonDetails(result);
};

/** On GitHub, the summary is the first line of the release notes, which has Markdown marks. */
const summaryOf = ({ provider, summary }: AddonSearchResult): string =>
  provider === "git_hub" ? withoutMarks(summary) : summary;

function Banner({ result }: { result: AddonSearchResult }) {
  const cover = result.screenshots[0]?.thumbnailUrl;
  const [picture, next] = useFirstOf([cover ?? "", result.thumbnailUrl ?? ""].filter(Boolean));
  const downloads = formatDownloads(result.downloadCount);
  return (
    <div class="card-banner" style={{ "--hue": hueOf(result.name) }}>
      {picture ? (
        <img
          class={picture === cover ? "cover" : "logo-bg"}
          src={picture}
          alt=""
          loading="lazy"
          onError={next}
        />
      ) : (
        <span class="mono-badge">{initials(result.name)}</span>
      )}
      <span class="card-badge-top">
        {providerLabel(result.provider)}
        {downloads && ` • ${downloads}`}
      </span>
    </div>
  );
}

function GridCard({ result }: { result: AddonSearchResult }) {
  const { author, categories, gameVersions, screenshots } = result;
  const about = [author && `by ${author}`, relativeAge(result.lastUpdated)].filter(Boolean).join(" • ");
  const label = screenshots.length > 0 ? countLabel(screenshots.length, "screenshot") : "Details";
  return (
    <li class="card" onClick={openDetails(result)}>
      <Banner result={result} />
      <div class="card-body">
        <button class="card-title">{result.name}</button>
        <div class="meta">{about}</div>
        <p class="card-summary">{summaryOf(result)}</p>
        <div class="card-tags">
          <StatePills result={result} />
          {[...categories.slice(0, 2), ...gameVersions.slice(0, 2)].map((tag) => (
            <span key={tag} class="pill">
              {tag}
            </span>
          ))}
        </div>
        <InstallProgressBar id={addonKey(result)} />
      </div>
      <div class="card-footer actions">
        <button
          class="ghost"
          aria-label={`${label} of ${result.name}`}
          onClick={() => openAddonDetails(result, screenshots.length > 0 ? "gallery" : "description")}
        >
          {label}
        </button>
        <InstallButton result={result} />
      </div>
    </li>
  );
}

function ListRow({ result }: { result: AddonSearchResult }) {
  const downloads = formatDownloads(result.downloadCount);
  const age = relativeAge(result.lastUpdated);
  return (
    <li class="addon-row clickable" onClick={openDetails(result)}>
      <Thumb url={result.thumbnailUrl} name={result.name} />
      <div class="info">
        <div class="title-line">
          <button class="addon-name link">{result.name}</button>
          <span class="pill">{providerLabel(result.provider)}</span>
          <StatePills result={result} />
          <span class="meta">{[downloads, age && `• ${age}`].filter(Boolean).join(" ")}</span>
        </div>
        <div class="meta">
          {result.author && `by ${result.author} — `}
          {summaryOf(result)}
        </div>
        <InstallProgressBar id={addonKey(result)} />
      </div>
      <div class="actions">
        <InstallButton result={result} />
      </div>
    </li>
  );
}

/** Without this, a player could take an add-on of these catalogues for one that does not exist. */
function SilentCatalogues() {
  const silent = browse.silent.value.map((provider) => ({ name: providerLabel(provider) }));
  if (silent.length === 0 || browse.searching.value || browse.problem.value) return null;
  return (
    <p class="silent-catalogues">
      No answer from {firstNames(silent)}. <button onClick={browse.search}>Try again</button>
    </p>
  );
}

function Results() {
  const results = browse.results.value;
  const isSearching = browse.searching.value;
  if (results.length === 0 && isSearching) {
    return (
      <EmptyCard title="Loading addons..." text="Fetching compatible addons for your selected WoW client." />
    );
  }
  if (browse.problem.value && !isSearching) {
    return <EmptyCard title="No addons to show" text={browse.problem.value} />;
  }
  if (results.length === 0) {
    return (
      <EmptyCard title="No matching addons" text="Try a different search query, category, or addon source." />
    );
  }
  const isGrid = browse.view.value === "grid";
  const Result = isGrid ? GridCard : ListRow;
  return (
    <>
      <ul class={isGrid ? "gallery-grid" : "addon-list"}>
        {results.map((result) => (
          <Result key={addonKey(result)} result={result} />
        ))}
      </ul>
      {browse.hasMore.value && (
        <button class="load-more" disabled={isSearching} onClick={browse.loadMore}>
          {isSearching ? "Loading..." : "Load More Addons"}
        </button>
      )}
    </>
  );
}

/** How far the player had scrolled in the results. */
const place = { question: "", top: 0 };

/** New results start at the top. If the player returns to the same results, the page scrolls to the old place. */
function ResultsStage() {
  const stage = useRef<HTMLDivElement>(null);
  const question = browse.answered.value;
  useLayoutEffect(() => {
    if (place.question !== question) Object.assign(place, { question, top: 0 });
    stage.current!.scrollTop = place.top;
  }, [question]);
  const { results } = browse;
  useLayoutEffect(() => {
    if (browse.takeKeyboard())
      stage.current!.querySelector<HTMLElement>("li .actions button:last-child")?.focus();
  }, [question, results.value]);
  return (
    <div ref={stage} class="stage-content" onScroll={() => (place.top = stage.current!.scrollTop)}>
      <KeyNotice />
      <SilentCatalogues />
      <Results />
    </div>
  );
}

export function BrowsePage() {
  const isGrid = browse.view.value === "grid";
  return (
    <>
      <AddonsHeader active="search" />
      <div class="search-bar-wrap">
        <div class="search-row">
          <SearchBox />
          <CategoryMenu />
          <SortMenu />
          <button
            class="icon-btn"
            title="Toggle Grid / List view"
            aria-label={isGrid ? "Show as a list" : "Show as a grid"}
            onClick={() => (browse.view.value = isGrid ? "list" : "grid")}
          >
            {isGrid ? <ListIcon /> : <GridIcon />}
          </button>
        </div>
      </div>
      <ResultsStage />
    </>
  );
}
