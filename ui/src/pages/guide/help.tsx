import { useSignal } from "@preact/signals";
import type { JSX } from "preact";
import * as overlays from "../../state/overlays";
import { Modal } from "../../widgets/modal";
import { Tabs } from "../../widgets/tabs";

const title = "Leveling Guide & In-Game Companion Sync";

const InGame = () => (
  <>
    <h3>How Tallowick Companion Works In-Game</h3>
    <ul>
      <li>
        Installing or upgrading the in-game guide puts the compiled route into <code>TallowickCompanion</code>
        .
      </li>
      <li>
        While you play, the companion sees your race, class, level, zone and coordinates, every quest turned
        in on the server and live objective counts.
      </li>
      <li>
        The gold “TW” minimap button, <code>/twguide</code> or <code>/tc guide</code> toggle the movable HUD.
        Its Build button shows your spec, talent points and skill list.
      </li>
      <li>
        <code>/tc catchup</code> or <code>/tc sync</code> fast-forward the route after dungeon runs.
      </li>
      <li>
        Steps advance in game as quests are accepted, completed and turned in. WoW writes its saved variables
        on <code>/reload</code> or log-out: <b>Sync Companion</b> pulls them here, and <code>/reload</code>{" "}
        pulls changes of the desktop into the game.
      </li>
    </ul>
  </>
);

const Route = () => (
  <>
    <h3>Following the Route</h3>
    <ul>
      <li>
        Your race decides the opening quests of levels 1–6, the continuation route (Mulgore or Durotar) the
        6–30 Kalimdor leg before the unified 30–60 route.
      </li>
      <li>
        Each class has a leveling spec, warriors Arms or Protection and paladins Retribution or Protection. It
        says which skills to train and which to skip, to afford the mounts at level 40 and 60.
      </li>
      <li>Catch up after 2 or more levels gained elsewhere. At 3 levels more, syncing does so by itself.</li>
      <li>
        <b>COMPLETE</b>: finish the quest before you move on. <b>PARTIALLY COMPLETE</b>: only what is listed.{" "}
        <b>PROGRESS</b> or <b>Along the way</b>: whatever you meet anyway.
      </li>
      <li>
        <b>Do Later</b> parks a step with a note of yours, and <b>Resume</b> brings it back. <b>Skip</b>{" "}
        passes by what is optional.
      </li>
    </ul>
  </>
);

const Backups = () => (
  <>
    <h3>Backups & Quest Tracker</h3>
    <ul>
      <li>
        <b>Export JSON</b> and <b>Import JSON</b>, in the menu beside your characters, keep and bring back the
        progress of all of them. Backups of the web guide work here, and the other way round.
      </li>
      <li>An imported character is linked to its companion data when its name matches a WoW character.</li>
      <li>
        Quest tracker steps can be synced on the HUD, or with the <code>/run</code> macro that is copied here.
      </li>
    </ul>
  </>
);

const panes = { ingame: InGame, how: Route, backup: Backups } satisfies Record<string, () => JSX.Element>;
const tabs = [
  { id: "ingame", label: "1. In-Game HUD & Auto-Sync" },
  { id: "how", label: "2. Using the Route" },
  { id: "backup", label: "3. Backups & Quest Tracker" },
] as const;

export function GuideHelpModal() {
  const tab = useSignal<keyof typeof panes>("ingame");
  const Pane = panes[tab.value];
  return (
    <Modal overlay="guideHelp" class="share-modal guide-help" title={title}>
      <h2>{title}</h2>
      <Tabs
        look="stage-tab"
        label="Help"
        tabs={tabs}
        active={tab.value}
        onChoose={(id) => (tab.value = id)}
      />
      <div>
        <Pane />
      </div>
      <footer class="modal-footer">
        <button onClick={() => overlays.close("guideHelp")}>Close</button>
      </footer>
    </Modal>
  );
}
