import { siteOf } from "../../bridge/warcraft-logs";
import { selected } from "../../state/clients";
import { config } from "../../state/config";
import { openInBrowser } from "../../state/machine";
import * as connection from "../../state/warcraft-logs/connection";
import { Modal } from "../../widgets/modal";
import { Tabs } from "../../widgets/tabs";
import { CallbackBox, Credentials, OpenClientsPage } from "./setup";
import "../logs/logs.css";
import "./warcraft-logs.css";

const tabs = [
  { id: "api", label: "1. API Client Setup" },
  { id: "logging", label: "2. In-Game Logging" },
  { id: "claim", label: "3. Claim Character" },
  { id: "coaching", label: "4. Reading Your Coach" },
] as const;

function ApiHelp() {
  const { clientIdPreview, source } = connection.status.value ?? {};
  return (
    <>
      <h3>30-Second Warcraft Logs API Client Setup</h3>
      <ol>
        <li>
          Open the API clients page, sign in, and click <b>Create Client</b>. <OpenClientsPage />
        </li>
        <li>
          Enter any name, for example <code>Tallowick</code>, and paste the redirect URL: <CallbackBox />
        </li>
        <li>
          Leave <b>Public Client (PKCE)</b> unchecked and click <b>Create</b>.
        </li>
        <li>Copy the Client ID and Client Secret into the fields below.</li>
      </ol>
      <Credentials
        idLabel={`Client ID${clientIdPreview ? ` (Active: ${clientIdPreview} via ${source})` : ""}`}
        idPlaceholder="Paste Client ID"
        action="Verify & Save Credentials"
      >
        {config.value?.wclClientId && (
          <button type="button" class="danger" onClick={connection.clearCredentials}>
            Clear Saved Key
          </button>
        )}
      </Credentials>
    </>
  );
}

const LoggingHelp = () => (
  <>
    <h3>How to Record Valid Raid Logs in World of Warcraft</h3>
    <ol>
      <li>
        Turn on <b>Advanced Combat Logging</b> under <code>Options → System → Network</code>. Without it the
        game omits the <code>COMBATANT_INFO</code> snapshots, and Warcraft Logs may exclude your parse from
        rankings.
      </li>
      <li>
        Type <code>/combatlog</code> when you enter the raid, or let a raid add-on start logging.
      </li>
      <li>
        Only one raider has to upload <code>&lt;WoW Folder&gt;/Logs/WoWCombatLog.txt</code>. The raid then
        appears under <b>Character Scorecard → Recent Raid Logs</b>.
      </li>
    </ol>
  </>
);

function ClaimHelp() {
  const page = `${siteOf(selected.value?.flavor)}/profile`;
  return (
    <>
      <h3>How to Claim Your Character on Warcraft Logs</h3>
      <p class="logs-note">You need not claim a character for parses or coaching in Tallowick.</p>
      <ol>
        <li>
          Open{" "}
          <button class="tw-text-link" onClick={() => openInBrowser(page)}>
            {page.replace("https://", "")} ↗
          </button>{" "}
          while you are signed in there.
        </li>
        <li>
          Under <b>Battle.net Integration</b> connect your account, or click <b>Update</b> for your region.
        </li>
        <li>
          Is a Classic or WoW Forever character still missing? Select it as your posting avatar on the
          official game forums, then click <b>Update</b> again.
        </li>
      </ol>
    </>
  );
}

const CoachingHelp = () => (
  <>
    <h3>How Tallowick Calculates Your 90%+ Action Plan</h3>
    <ul>
      <li>
        <b>Percentile cutoffs:</b> the DPS that reaches 90%, 95% and 99% on each boss, as far as the live
        rankings of your spec go: Warcraft Logs lists 2,000 places.
      </li>
      <li>
        <b>A benchmark for every boss:</b> a top public log of your class and spec with a comparable kill
        duration.
      </li>
    </ul>
    <p>Five things are checked, since they cost the most:</p>
    <ol>
      <li>Consumables, and buffs that were not renewed after a wipe. The Market page has their prices.</li>
      <li>Full misses below the hit cap, and missing enchants.</li>
      <li>The share of damage on further bosses and adds.</li>
      <li>Ticks per channelled cast, procs and cooldowns.</li>
      <li>Early deaths, and casts into mind-controlled teammates, which count for nothing.</li>
    </ol>
  </>
);

const pages = { api: ApiHelp, logging: LoggingHelp, claim: ClaimHelp, coaching: CoachingHelp };

export function WarcraftLogsHelp() {
  const tab = connection.helpTab.value;
  const Page = pages[tab];
  return (
    <Modal
      overlay="warcraftLogsHelp"
      title="Warcraft Logs Setup & Raid Coaching Guide"
      class="share-modal wcl-help"
    >
      <h2>Warcraft Logs Setup & Raid Coaching Guide</h2>
      <p class="logs-note">
        Everything you need to connect your API key, log raids cleanly, claim your character, and hit 90%+
        parses.
      </p>
      <Tabs
        look="logs-tab"
        label="Guide"
        tabs={tabs}
        active={tab}
        onChoose={(id) => (connection.helpTab.value = id)}
      />
      <div class="wcl-help-page">
        <Page />
      </div>
    </Modal>
  );
}
