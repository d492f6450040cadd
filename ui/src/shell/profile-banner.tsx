import * as account from "../state/account";

export function ProfileBanner() {
  if (!account.lacksProfileAccess.value) return null;
  const isStarting = account.starting.value;
  return (
    <div class="stage-banner" role="status">
      <span>
        Grant Battle.net <b>WoW Profile</b> access once to auto-sync your characters to Armory.
      </span>
      <button disabled={isStarting} onClick={account.requestProfileAccess}>
        {isStarting ? "Opening Battle.net…" : "Authorize WoW Profile →"}
      </button>
      <button
        class="ghost"
        title="Dismiss"
        aria-label="Dismiss WoW Profile banner"
        onClick={() => (account.bannerDismissed.value = true)}
      >
        ×
      </button>
    </div>
  );
}
