import { useEffect } from "preact/hooks";
import type { LevelingPackSummary } from "../../bridge/records";
import { displayNameFromBattletag } from "../../bridge/web";
import { hasCloud } from "../../state/account";
import { selected, selectedId } from "../../state/clients";
import { installing, isMissing } from "../../state/companion";
import * as guide from "../../state/guide/guide";
import * as packs from "../../state/guide/packs";
import {
  hasRoute,
  isOver,
  isPanelOpen,
  isStranger,
  otherGame,
  strangersRace,
} from "../../state/guide/settings";
import { raceLabel } from "../../state/guide/steps";
import * as overlays from "../../state/overlays";
import { EmptyCard, StageHeader } from "../../widgets/stage";
import { HelpIcon, RefreshIcon } from "../../widgets/icons";
import { CharacterBar } from "./characters";
import { ClassPlan } from "./class-plan";
import "./guide.css";
import { RoutePane } from "./route-pane";
import { RouteSettingsPanel } from "./route-settings";

/** The leveling guide: what to do next with the shown character. */
export function GuideView() {
  useEffect(() => void guide.load(), [selectedId.value]);
  useEffect(guide.followGame, []);
  useEffect(() => void (isPanelOpen.value = false), [guide.character.value?.id, hasRoute.value]);
  return (
    <>
      <StageHeader title="Leveling Guide" chip={<PackChip />} subtitle={<Subtitle />}>
        <Actions />
      </StageHeader>
      <div class="stage-content guide-page">
        <Content />
      </div>
    </>
  );
}

function PackChip() {
  const pack = guide.activePack.value;
  if (!pack || otherGame.value) return null;
  return (
    <button
      class="guide-pack-chip"
      title="Click to switch, build/export JSON, upload, or browse community Leveling Packs"
      onClick={() => overlays.open("guidePacks")}
    >
      <span>{pack.name}</span> <small>v{pack.version}</small>
    </button>
  );
}

function Subtitle() {
  const pack = guide.activePack.value;
  const client = selected.value?.name;
  if (otherGame.value) {
    return (
      <>
        No guide for <b>{client}</b> is in use
      </>
    );
  }
  const author = pack?.author ? ` • by ${displayNameFromBattletag(pack.author)}` : "";
  return (
    <>
      {guide.isOfficial.value || !pack
        ? "Route & Skills"
        : `${pack.tagline || "Custom Leveling Pack"}${author}`}
      {` • ${packs.inGame("Synced with ")}`}
      <b>{client}</b>
    </>
  );
}

function Actions() {
  const known = guide.state.value;
  const isServed = !otherGame.value;
  const count = guide.packs.value?.packs.length ?? 0;
  return (
    <>
      {isServed && known?.companionInstalled && !known.companionGuideReady && (
        <button class="primary" disabled={installing.value} onClick={guide.installInGameGuide}>
          {installing.value ? "Installing…" : "Upgrade In-Game Guide"}
        </button>
      )}
      <button
        title="Build/export JSON leveling packs, upload under your Battle.net login, or search community packs"
        onClick={() => overlays.open("guidePacks")}
      >
        Leveling Packs{count > 1 && ` (${count})`}
      </button>
      {isServed && known?.companionInstalled && (
        <button
          title="Read SavedVariables from WoW, auto-detect your current quest frontier, and push desktop changes"
          disabled={guide.syncing.value}
          onClick={guide.syncCompanion}
        >
          <RefreshIcon />
          {guide.syncing.value ? "Syncing…" : "Sync Companion"}
        </button>
      )}
      {isServed && guide.isOfficial.value && hasCloud.value && (
        <button
          title="Download the newest official route"
          disabled={guide.refreshing.value}
          onClick={guide.updateGuide}
        >
          {guide.refreshing.value ? "Updating…" : "Update Guide"}
        </button>
      )}
      <button
        class="icon-btn"
        title="In-Game HUD & Leveling Guide Setup"
        aria-label="In-Game HUD & Leveling Guide Setup"
        onClick={() => overlays.open("guideHelp")}
      >
        <HelpIcon />
      </button>
    </>
  );
}

function Content() {
  const known = guide.state.value;
  const problem = guide.state.problem.value || guide.dataset.problem.value;
  if (problem && !(known && guide.dataset.value)) {
    return (
      <EmptyCard title="The leveling guide could not be read" text={problem}>
        <button onClick={() => guide.load()}>Try again</button>
      </EmptyCard>
    );
  }
  if (!known || !guide.dataset.value) return <p class="stage-loading">Loading Leveling Guide…</p>;
  if (otherGame.value) return <OtherGame game={otherGame.value} />;
  return (
    <>
      {!known.companionInstalled && isMissing.value && <InstallBanner />}
      <CharacterBar />
      {!isStranger.value && <RouteSettingsPanel />}
      {strangersRace.value ? (
        <>
          <OtherSide race={strangersRace.value} />
          <ClassPlan />
        </>
      ) : isOver.value ? (
        <Outland />
      ) : (
        <Route />
      )}
    </>
  );
}

const sharedFor = (whom: string): string =>
  hasCloud.value ? `Players share guides for ${whom}.` : "If you were sent one, import it.";

const FindGuides = ({ side = "all", children }: { side?: string; children: string }) => (
  <button onClick={() => packs.findFor(side)}>{hasCloud.value ? children : "Import a File or Code"}</button>
);

/** Packs of the player that fit this game, and a button to find others. */
const OtherPacks = ({
  fitting,
  side,
  wanted,
}: {
  fitting: LevelingPackSummary[];
  side: string;
  wanted: string;
}) => (
  <div class="guide-next-actions">
    {fitting.map((pack) => (
      <button key={pack.id} class="primary" onClick={() => packs.activate(pack)}>
        Use {pack.name}
      </button>
    ))}
    <FindGuides side={side}>{`Find Guides for ${wanted}`}</FindGuides>
  </div>
);

/** Not every game has the same old world, so a guide may be wrong for another one. */
function OtherGame({ game }: { game: string }) {
  const client = selected.value!;
  const [title, text] = guide.isOfficial.value
    ? [`There is no guide for ${client.name} yet`, "Tallowick's own one leads through the old world."]
    : [`Your guide is for ${game}`, `Its quests are not those of ${client.name}.`];
  return (
    <EmptyCard title={title} text={`${text} ${sharedFor("this game")}`}>
      <OtherPacks fitting={packs.packsThatServe()} side="all" wanted={client.name} />
    </EmptyCard>
  );
}

const Outland = () => (
  <EmptyCard
    title="Outland begins"
    text="From level 58 its quests bring more than those of the old world, and this guide ends. The Dark Portal is in the Blasted Lands."
  >
    <FindGuides>Find Guides for Outland</FindGuides>
  </EmptyCard>
);

function OtherSide({ race }: { race: string }) {
  const own = guide.dataset.value?.strangersSide;
  if (!own) return <OtherRace race={race} />;
  const other = own === "alliance" ? "horde" : "alliance";
  return (
    <EmptyCard
      title={`This guide is for the ${raceLabel(other)}`}
      text={`${guide.character.value?.name} is a ${raceLabel(race)} of the ${raceLabel(own)} and needs a guide for that side.`}
    >
      <OtherPacks fitting={packs.packsThatServe(own)} side={own} wanted={`the ${raceLabel(own)}`} />
    </EmptyCard>
  );
}

const OtherRace = ({ race }: { race: string }) => (
  <EmptyCard
    title={`This guide does not know ${guide.character.value?.name}'s race`}
    text={`It has no way for ${raceLabel(race)} characters. ${sharedFor("them")}`}
  >
    <FindGuides>Find Guides</FindGuides>
  </EmptyCard>
);

const InstallBanner = () => (
  <section class="guide-banner">
    <div>
      <h2>Enable the In-Game Leveling Guide HUD & Auto-Sync</h2>
      <p>
        Install <b>Tallowick Companion</b> into <b>{selected.value?.name}</b> to display a movable in-game
        step HUD (<code>/twguide</code>), track live quest objectives, set 1-click waypoints, and auto-detect
        where your character is in the route.
      </p>
    </div>
    <button class="primary" disabled={installing.value} onClick={guide.installInGameGuide}>
      Install Companion Addon
    </button>
  </section>
);

function Route() {
  if (!guide.character.value) {
    const text = (
      <>
        <b>Tallowick Companion</b> automatically tracks your characters, class, level, and quest progress. Log
        into WoW on any character and type <code>/reload</code> (or click <b>+ Character</b> above to plan a
        route offline).
      </>
    );
    return <EmptyCard title="Log Into WoW to Sync Your Tracked Characters" text={text} />;
  }
  if (hasRoute.value) return <RoutePane />;
  return (
    <EmptyCard
      title="Select Race, Class, and Route Above"
      text="Choose your character's Race, Class, and level 6–30 continuation route (Mulgore or Durotar) to build your tailored leveling route."
    />
  );
}
