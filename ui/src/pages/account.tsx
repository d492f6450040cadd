import * as account from "../state/account";
import { showOwn } from "../state/armory/hub";
import { openPlanner } from "../state/armory/route";
import { openBackups } from "../state/backups/page";
import { openInBrowser } from "../state/machine";
import * as overlays from "../state/overlays";
import { goTo } from "../state/page";
import { Modal } from "../widgets/modal";

const close = () => overlays.close("account");

function openArmory(show: () => void): void {
  show();
  goTo("armory");
}

/** The services that are linked to the account, with buttons that lead to them. */
const places: [label: string, open: () => void][] = [
  ["My Character Armory", () => openArmory(showOwn)],
  ["Gear & Talent Planner", () => openArmory(openPlanner)],
  ["Cloud WTF Backups", () => openBackups("snapshots")],
];

function SignedIn() {
  const { status, battletag } = account;
  const leaveFor = (open: () => void) => {
    close();
    open();
  };
  return (
    <>
      <div class="bnet-account-card">
        <b class="bnet-battletag">{battletag}</b>
        <span class="meta">
          Connected to <code>{status.value?.serverUrl}</code>
        </span>
      </div>
      <p>
        Your synced Character Armory profiles, private Cloud WTF Backups, Leveling Packs, Addon Packs, Combat
        Logs, and Auction House market uploads are linked to <b>{battletag}</b> here and on the web site.
      </p>
      <div class="settings-actions">
        {places.map(([label, open]) => (
          <button key={label} onClick={() => leaveFor(open)}>
            {label}
          </button>
        ))}
      </div>
      <footer class="modal-footer">
        <button class="danger" onClick={account.signOut}>
          Sign Out
        </button>
        <span class="spacer" />
        <button onClick={account.openWebApp}>Open Web App</button>
        <button class="primary" onClick={close}>
          Done
        </button>
      </footer>
    </>
  );
}

function Waiting({ authorizeUrl, callbackUrl }: { authorizeUrl: string; callbackUrl: string }) {
  return (
    <div class="bnet-pending-box" role="status">
      <b>Waiting for Battle.net sign-in in your browser...</b>
      <p>
        Complete sign-in on the Tallowick login page and it will redirect straight back to Tallowick (
        <code>{callbackUrl}</code>).
      </p>
      <div class="settings-actions">
        <button onClick={() => openInBrowser(authorizeUrl)}>Re-open Login Page</button>
        <button class="ghost" onClick={account.cancelLogin}>
          Cancel
        </button>
      </div>
    </div>
  );
}

function SignedOut() {
  const login = account.pendingLogin.value;
  const isStarting = account.starting.value;
  return (
    <>
      <p>
        Sign in to Tallowick Cloud with Blizzard Battle.net to link your BattleTag across{" "}
        <b>Leveling Packs</b>, <b>Addon Packs</b>, <b>Market Uploads</b>, and <b>Combat Logs</b>. Your browser
        will return to Tallowick automatically.
      </p>
      <p>
        While you are signed in, what the in-game companion records is <b>public</b>: your characters with
        their gear, professions and guild in the Armory, and your discoveries in the Codex. Cloud backups stay
        private.
      </p>
      {account.problem.value && (
        <p class="error-banner" role="alert">
          {account.problem.value}
        </p>
      )}
      {login ? (
        <Waiting {...login} />
      ) : (
        <footer class="modal-footer">
          <button onClick={close}>Cancel</button>
          <button class="primary" disabled={isStarting} onClick={() => account.startLogin()}>
            {isStarting ? "Opening Login Page..." : "Sign in with Battle.net"}
          </button>
        </footer>
      )}
    </>
  );
}

export function AccountModal() {
  const title = "Blizzard Battle.net Account";
  return (
    <Modal overlay="account" class="share-modal" title={title} isKept={!account.loggedIn.value}>
      <h2>{title}</h2>
      {account.loggedIn.value ? <SignedIn /> : <SignedOut />}
    </Modal>
  );
}
