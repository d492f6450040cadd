import type { ComponentChildren } from "preact";
import { countLabel, formatNumber, formatUnixDateTime } from "../../format";
import { hasCloud, loggedIn, openAccountModal } from "../../state/account";
import { filterText } from "../../state/addons/installed";
import * as clients from "../../state/clients";
import * as companion from "../../state/companion";
import { cooldowns, exampleCrafts, readyCount } from "../../state/cooldowns";
import { tab } from "../../state/market/lists";
import { goTo } from "../../state/page";
import { StageHeader } from "../../widgets/stage";
import { Section } from "../../widgets/views";
import "./companion.css";

/** The companion's page: what it can do in the game, what it has recorded, and how much of that was uploaded. */
export function CompanionPage() {
  const addon = companion.companion.value;
  const version = addon?.installedVersion.replace(/^v/, "");
  return (
    <>
      <StageHeader
        title="Tallowick Companion"
        subtitle={
          <>
            In-game addon suite for <b>{clients.selected.value?.name}</b>
          </>
        }
      >
        {addon && <span class="pill ok">{`Installed${version && ` v${version}`} · Auto-updated`}</span>}
        {companion.isMissing.value && <span class="pill">Not Installed</span>}
        {!addon && <InstallButton>Install Companion Suite</InstallButton>}
        {addon && hasCloud.value && (
          <button
            title="Send what the companion has seen since the last time"
            disabled={companion.syncing.value || companion.installing.value}
            onClick={companion.syncCompanion}
          >
            {companion.syncing.value ? "Syncing..." : "Sync Now"}
          </button>
        )}
      </StageHeader>
      <div class="stage-content shell-colors companion-page">
        <Discoveries />
        <Modules />
      </div>
    </>
  );
}

export const InstallButton = ({ children }: { children: string }) =>
  companion.isMissing.value && (
    <button class="primary" disabled={companion.installing.value} onClick={companion.installCompanion}>
      {companion.installing.value ? "Installing..." : children}
    </button>
  );

function LastSent() {
  const earlier = companion.syncStatus.value?.lastUploadedAt;
  const { time, uploaded } = companion.lastUpload.value ?? { time: earlier, uploaded: "" };
  if (!time) return null;
  return (
    <small>
      Last sent {formatUnixDateTime(time)}
      {uploaded && `: ${uploaded}`}
    </small>
  );
}

function Discoveries() {
  const waiting = companion.waiting.value;
  const queued = formatNumber(waiting);
  const state = loggedIn.value ? (
    <span class="pill ok" title="Looks for something new every 10 minutes">
      Auto-Sync (10m)
    </span>
  ) : (
    <span class="pill">{waiting > 0 ? `${queued} Waiting` : "On This Computer Only"}</span>
  );
  return (
    <Section title="What Your Companion Has Seen" aside={state}>
      <p>
        In the game the companion only writes to your own disk (
        <code>SavedVariables/TallowickCompanion.lua</code>).{" "}
        {hasCloud.value
          ? "While you are signed in, Tallowick shares what is new in the public Codex and Armory, each thing once. Until then it waits here."
          : "It waits here until there is a Tallowick Cloud to share it with."}
      </p>
      {!hasCloud.value ? null : loggedIn.value ? (
        <div class="companion-buttons">
          <button disabled={companion.syncing.value} onClick={companion.syncCompanion}>
            Send What Is New
          </button>
          <LastSent />
        </div>
      ) : (
        <button class="primary" onClick={() => openAccountModal()}>
          {waiting > 0 ? `Sign in to Sync (${queued})` : "Sign in with Battle.net"}
        </button>
      )}
    </Section>
  );
}

interface ModuleProps {
  title: string;
  folder: string;
  about: ComponentChildren;
  children: ComponentChildren;
}

function Module({ title, folder, about, children }: ModuleProps) {
  const isActive = companion.hasModule(folder);
  return (
    <Section
      title={title}
      aside={<span class={`pill ${isActive ? "ok" : ""}`}>{isActive ? "Active" : "Not Installed"}</span>}
    >
      <p>
        <code>{folder}</code> — {about}
      </p>
      {children}
    </Section>
  );
}

const Modules = () => (
  <div class="companion-modules">
    <CoreHub />
    <CodexCollector />
    <LevelingGuide />
    <Cooldowns />
  </div>
);

function CoreHub() {
  const showAddons = () => {
    filterText.value = "Tallowick";
    goTo("installed");
  };
  return (
    <Module
      title="Core Hub & Module Manager"
      folder="TallowickCompanion"
      about={
        <>
          Lightweight shared <code>SavedVariables</code> hub, minimap launcher, character & realm roster
          detection, and per-module enable/disable manager (like BigWigs).
        </>
      }
    >
      <p>
        In-game commands: <code>/tc</code> • <code>/tc modules</code> • Right-click minimap icon
      </p>
      <button onClick={showAddons}>View in Installed Addons</button>
    </Module>
  );
}

function CodexCollector() {
  const seen = companion.syncStatus.value;
  const tracked = (count = 0, word: string) => (
    <>
      <b>{formatNumber(count)}</b> {count === 1 ? word : `${word}s`}
    </>
  );
  const waiting = companion.waiting.value;
  return (
    <Module
      title="Codex Collector"
      folder="TallowickCompanion_Codex"
      about="Passively collects item tooltips, spells, quests, multi-pin NPC & object spawn coordinates, vendor inventories, and real loot drop counts out of combat."
    >
      <p>
        On this computer: {tracked(seen?.localItemsTracked, "item")} •{" "}
        {tracked(seen?.localQuestsTracked, "quest")} • {tracked(seen?.localNpcsTracked, "NPC")}
        {waiting > 0 &&
          ` (${formatNumber(waiting)} ${clients.list.value.length > 1 ? "of all clients " : ""}waiting to be sent)`}
      </p>
      <button onClick={() => goTo("codex")}>Open Codex</button>
    </Module>
  );
}

const LevelingGuide = () => (
  <Module
    title="In-Game Leveling Guide HUD"
    folder="TallowickCompanion_Guide"
    about={
      <>
        Draggable class & spec questing HUD (<code>/twguide</code>), live quest-log step auto-advance, skill
        trainer reminders, and custom community route sync.
      </>
    }
  >
    <p>
      In-game command: <code>/twguide</code> (auto-syncs on <code>/reload</code>)
    </p>
    <button onClick={() => goTo("guide")}>Open Leveling Guide</button>
  </Module>
);

function Cooldowns() {
  const ready = readyCount.value;
  const showProfits = () => {
    tab.value = "cooldowns";
    goTo("market");
  };
  return (
    <Module
      title="Tradeskill Cooldowns"
      folder="TallowickCompanion_Cooldowns"
      about={`Tracks 1h+ profession cooldowns ${exampleCrafts.value && `(${exampleCrafts.value}) `}across all characters with desktop ready notifications & Market profit checks.`}
    >
      <p>
        Characters tracked: <b>{cooldowns.value?.characters.length ?? 0}</b>
        {ready > 0 && ` • ${countLabel(ready, "cooldown")} ready now`}
      </p>
      <span class="companion-buttons">
        <button onClick={() => goTo("tradeskills")}>Open Trade Skills</button>
        <button onClick={showProfits}>Cooldown Profits</button>
      </span>
    </Module>
  );
}
