import { useEffect } from "preact/hooks";
import type { CharacterSummary } from "../../bridge/armory";
import { flavorInfo } from "../../bridge/flavors";
import { games } from "../../bridge/records";
import { hasCloud, loggedIn, openAccountModal, userId } from "../../state/account";
import { classesFor } from "../../state/armory/gear";
import * as hub from "../../state/armory/hub";
import {
  characterWebPath,
  copyLink,
  flavor,
  nameInPath,
  openCharacter,
  openPlanner,
} from "../../state/armory/route";
import { gamesWithTrees } from "../../state/armory/trees";
import { Boundary } from "../../widgets/boundary";
import { SearchInput } from "../../widgets/field";
import { classColor } from "../../widgets/game/colors";
import { SiteLink } from "../../widgets/links";
import { EmptyCard, NoCloud, Unanswered } from "../../widgets/stage";
import { useReturn } from "../../widgets/use-return";
import { ViewToggle } from "../../widgets/view-toggle";
import { DataTable, type Column } from "../../widgets/views";
import { ClassPill, Hero, ItemLevel, Portrait } from "./parts";

const plannedGames = gamesWithTrees.map((game) => games[game].name).join(" and ");

/** The player's own characters, and a search for those of others. */
export function Hub() {
  const { shortLabel } = flavorInfo(flavor.value);
  useEffect(hub.search, [hub.query.value, hub.className.value, userId.value, flavor.value]);
  useReturn(hub.searchAgain);
  return (
    <>
      <Hero
        kicker={`CHARACTER ARMORY · ${shortLabel.toUpperCase()}`}
        title={`${shortLabel} Character Armory`}
        text={
          hasCloud.value
            ? "Search live synced characters by name, realm, or guild to inspect equipment, talents, reputations, and raid history."
            : `Plan the talents of your characters in ${plannedGames}.`
        }
      >
        {loggedIn.value ? (
          <button
            class={hub.isOwn.value ? "active" : ""}
            aria-pressed={hub.isOwn.value}
            onClick={hub.showOwn}
          >
            My Characters
          </button>
        ) : (
          hasCloud.value && <button onClick={() => openAccountModal()}>Sign in with Battle.net</button>
        )}
        <button class="primary" onClick={() => openPlanner()}>
          ⚒ Gear & Talent Planner
        </button>
      </Hero>
      {hasCloud.value ? (
        <>
          <Search shortLabel={shortLabel} />
          <ClassPills />
          <Boundary of={hub.results.value}>
            <Results shortLabel={shortLabel} />
          </Boundary>
        </>
      ) : (
        <NoCloud text="Your characters and those of others will be found here, and the gear for your plans." />
      )}
    </>
  );
}

const Search = ({ shortLabel }: { shortLabel: string }) => (
  <div class="search-row">
    <SearchInput
      isFocused
      text={hub.query}
      label={`Search ${shortLabel} Armory`}
      placeholder={`Search ${shortLabel} characters by name, realm, or guild...`}
      clearTitle="Clear Armory search"
    />
    <ViewToggle mode={hub.viewMode} />
  </div>
);

const ClassPills = () => (
  <div class="armory-classes" role="group" aria-label="Class">
    {["", ...classesFor(flavor.value).map(({ name }) => name)].map((name) => (
      <ClassPill
        key={name}
        name={name}
        isChosen={hub.className.value === name}
        onChoose={() => hub.chooseClass(name)}
      />
    ))}
  </div>
);

function Results({ shortLabel }: { shortLabel: string }) {
  const wanted = hub.query.value.trim() || hub.className.value;
  if (!wanted && !hub.isOwn.value) {
    return (
      <EmptyCard
        title={`Search the ${shortLabel} Armory`}
        text="Start typing a character name, realm, or guild — or filter by class above — to view live Armory profiles."
      />
    );
  }
  const { value: found, isKnown, loading, problem } = hub.results;
  if (loading.value || !(isKnown.value || problem.value))
    return <p class="armory-waiting">Searching Armory...</p>;
  if (problem.value) return <Unanswered why={problem.value} again={hub.search} />;
  if (found.length === 0) {
    return (
      <div class="card empty-card">
        <p>
          {wanted
            ? `No characters found in ${shortLabel} for ${wanted}.`
            : `None of your ${shortLabel} characters is here yet. They come by themselves once you have played with Tallowick Companion.`}
        </p>
      </div>
    );
  }
  if (hub.viewMode.value === "cards") {
    return (
      <div class="armory-cards">
        {found.map((character) => (
          <Card key={keyOf(character)} character={character} />
        ))}
      </div>
    );
  }
  return <DataTable label="Characters" columns={columns} rows={found} keyOf={keyOf} onOpen={open} />;
}

const keyOf = ({ flavor: of, realmSlug, name }: CharacterSummary): string => `${of}/${realmSlug}/${name}`;
const open = ({ flavor: of, realmSlug, name }: CharacterSummary) =>
  openCharacter(realmSlug, nameInPath(of, name));
const pathOf = ({ flavor: of, realmSlug, name }: CharacterSummary) => characterWebPath(of, realmSlug, name);

const Name = ({ character }: { character: CharacterSummary }) => (
  <SiteLink path={pathOf(character)} open={() => open(character)}>
    <b style={{ color: classColor(character.className) }}>{character.name}</b>
  </SiteLink>
);

const ShareButton = ({ character }: { character: CharacterSummary }) => (
  <button title="Copy Public Armory URL" onClick={() => copyLink(pathOf(character))}>
    Share
  </button>
);

const guildAndRealm = ({ guildName, realm }: CharacterSummary): string =>
  (guildName ? `<${guildName}> · ` : "") + realm;

const columns: Column<CharacterSummary>[] = [
  {
    label: "Character",
    cell: (character) => (
      <span class="armory-cell">
        <Portrait url={character.avatarUrl} className={character.className} size={26} />
        <Name character={character} />
      </span>
    ),
  },
  {
    label: "Class / Spec",
    cell: ({ className, specName }) => [className, specName].filter(Boolean).join(" · "),
  },
  { label: "Guild & Realm", cell: guildAndRealm },
  {
    label: "Level / iLvl",
    cell: ({ level, avgItemLevel }) => (avgItemLevel > 0 ? `${level} / ${avgItemLevel}` : level),
    right: true,
  },
  { label: "Share", cell: (character) => <ShareButton character={character} />, right: true, width: 90 },
];

function Card({ character }: { character: CharacterSummary }) {
  const { avatarUrl, className, level, race, specName, avgItemLevel } = character;
  const follow = (event: Event) => {
    if (!(event.target as Element).closest("a, button")) open(character);
  };
  return (
    <article class="armory-card" style={{ "--accent": classColor(className) }} onClick={follow}>
      <Portrait url={avatarUrl} className={className} size={46} />
      <div>
        <span class="armory-cell">
          <Name character={character} />
          <ItemLevel level={avgItemLevel} />
        </span>
        <p>
          Lv {level} {race} {className}
          {specName && ` · ${specName}`}
        </p>
        <small>{guildAndRealm(character)}</small>
      </div>
      <ShareButton character={character} />
    </article>
  );
}
