import { formatBytes } from "../../format";
import { battletag, hasCloud, loggedIn, openAccountModal } from "../../state/account";
import { refreshSnapshots } from "../../state/backups/page";
import * as snapshots from "../../state/backups/snapshots";
import * as backups from "../../state/backups/stored";
import { selected } from "../../state/clients";
import { machine } from "../../state/machine";
import { CheckRow } from "../../widgets/field";
import { CloudIcon } from "../../widgets/icons";
import { Segmented } from "../../widgets/segmented";

function CloudText() {
  if (!hasCloud.value)
    return <p>There is no Tallowick Cloud yet. Your snapshots are kept on this computer.</p>;
  if (!loggedIn.value) {
    return (
      <p>
        Sign in with Battle.net to back up your <code>WTF/</code> snapshots to Tallowick Cloud so your ElvUI
        profiles, WeakAuras, and keybinds are never lost across PCs or OS reinstalls.
      </p>
    );
  }
  const { backups: all, totalBytes } = backups.cloud.value;
  const mine = snapshots.ofClient.value.length;
  const { problem, problemKind } = backups.cloud;
  if (problem.value) {
    return (
      <p role="status" title={problem.value}>
        <b class="wtf-cloud-away">
          {problemKind.value === "offline"
            ? "Tallowick Cloud can't be reached."
            : problem.value.replace(/\.?$/, ".")}
        </b>{" "}
        {all.length > 0
          ? "The snapshots that it had last time are listed, and can be restored once it is back."
          : "What you saved there is listed once it is back."}
      </p>
    );
  }
  return (
    <p>
      Private to <b>{battletag}</b> • <b>{mine}</b> cloud snapshot{mine === 1 ? "" : "s"} for{" "}
      <b>{selected.value?.name}</b>
      {all.length > mine && ` (${all.length} across all WoW editions)`} • {formatBytes(totalBytes)} stored.
      Each backup keeps the computer name & OS where it was originally created.
    </p>
  );
}

function CloudControls() {
  const { scope, ofClient, syncsToCloud, setCloudSync } = snapshots;
  const all = backups.cloud.value.backups.length;
  const scopes = [
    ["client", `${selected.value?.name} (${ofClient.value.length})`],
    ["all", `All Cloud (${all})`],
  ] as const;
  return (
    <div class="wtf-cloud-banner-controls">
      <CheckRow checked={syncsToCloud.value} onChange={setCloudSync}>
        Automatically save new snapshots to Tallowick Cloud
      </CheckRow>
      {all > ofClient.value.length && (
        <Segmented
          label="Snapshots shown"
          options={scopes}
          chosen={scope.value}
          onChoose={(id) => (scope.value = id)}
        />
      )}
    </div>
  );
}

function CloudActions() {
  const { unsynced, uploading, uploadUnsynced } = snapshots;
  const isLoading = backups.cloud.loading.value;
  if (!hasCloud.value) return null;
  if (!loggedIn.value) {
    return (
      <button class="primary" onClick={() => openAccountModal()}>
        Sign in for Cloud Backups
      </button>
    );
  }
  return (
    <div class="wtf-cloud-banner-actions">
      {unsynced.value.length + uploading.value.size > 0 && (
        <button
          class="primary"
          title="Upload all local snapshots not yet saved in Tallowick Cloud"
          disabled={unsynced.value.length === 0}
          onClick={uploadUnsynced}
        >
          {unsynced.value.length > 0 ? `Upload Unsynced (${unsynced.value.length})` : "Uploading..."}
        </button>
      )}
      <button title="Refresh local and Cloud WTF snapshots" disabled={isLoading} onClick={refreshSnapshots}>
        {isLoading ? "Syncing..." : "Refresh"}
      </button>
    </div>
  );
}

export function CloudBanner() {
  const here = machine.value;
  const isOn = snapshots.syncsToCloud.value;
  return (
    <section class="card wtf-cloud-banner" aria-label="Tallowick Cloud WTF Storage">
      <div class="wtf-cloud-banner-main">
        <div class="title-line">
          <CloudIcon />
          <h2>Tallowick Cloud WTF Storage</h2>
          {loggedIn.value ? (
            <span class={`pill ${isOn ? "ok" : ""}`}>{isOn ? "Auto-Sync On" : "Manual Cloud Sync"}</span>
          ) : (
            <span class="pill">Local Disk Only</span>
          )}
        </div>
        <CloudText />
        {here && (
          <span class="pill wtf-machine-pill current" title={`Machine ID: ${here.machineId}`}>
            This computer: {here.machineName} · {here.machineOs}
            {here.machineArch && ` (${here.machineArch})`}
          </span>
        )}
        {loggedIn.value && <CloudControls />}
      </div>
      <CloudActions />
    </section>
  );
}
