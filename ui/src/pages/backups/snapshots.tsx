import { flavorInfo } from "../../bridge/flavors";
import { formatBytes, formatDayTime } from "../../format";
import { hasCloud, loggedIn } from "../../state/account";
import * as snapshots from "../../state/backups/snapshots";
import { local } from "../../state/backups/stored";
import { selected, shownName } from "../../state/clients";
import { machine, showInFileManager } from "../../state/machine";
import { CloudIcon, FolderIcon, MonitorIcon, TrashIcon, UndoIcon } from "../../widgets/icons";
import { EmptyCard } from "../../widgets/stage";
import { CloudBanner } from "./cloud-banner";

type Row = snapshots.BackupRow;

/** The name of the computer that made the snapshot, if it is known. */
export function originOf({ local, cloud }: Row) {
  const here = machine.value;
  const id = cloud?.machineId || local?.machineId;
  return {
    name: cloud?.machineName || local?.machineName || (local && here?.machineName) || "",
    os: cloud?.machineOs || local?.machineOs || (local && here?.machineOs) || "",
    arch: cloud?.machineArch || local?.machineArch || "",
    isHere: !!id && id === here?.machineId,
  };
}

export function originText({ name, os, arch }: ReturnType<typeof originOf>): string {
  return `${name || "Computer"}${os && ` · ${os}`}${arch && ` (${arch})`}`;
}

/** The name of another client, if the snapshot has that client's settings. */
export function otherClientOf({ local, cloud }: Row): string {
  const here = selected.value;
  if (!here) return "";
  if (!local) {
    if (!cloud) return "";
    const name = shownName({ flavor: cloud.flavor, name: cloud.clientName });
    const isOwn = snapshots.isOfClient(cloud, here) && (!name || name === here.name);
    return isOwn ? "" : name || flavorInfo(cloud.flavor).shortLabel;
  }
  const maker = snapshots.makerOf(local, here);
  if (maker === here) return "";
  return maker?.name ?? local.clients[0]?.replace(/\/interface\/addons$/i, "") ?? "";
}

function StoragePills({ row }: { row: Row }) {
  const { cloud } = row;
  const uploaded = cloud?.uploadedAt
    ? `Synced to Tallowick Cloud ${formatDayTime(cloud.uploadedAt)}`
    : "Stored in Tallowick Cloud";
  if (row.local && snapshots.isInCloud(row)) {
    return (
      <>
        <span class="pill">Local</span>
        <span class="pill ok" title={uploaded}>
          Cloud Saved
        </span>
      </>
    );
  }
  if (row.local) return <span class="pill">Local Only</span>;
  return (
    <span
      class="pill ok"
      title="Stored in Tallowick Cloud — click Restore to download and apply to this computer"
    >
      Cloud
    </span>
  );
}

function Origin({ row }: { row: Row }) {
  const origin = originOf(row);
  const sha = row.cloud?.sha256 || row.local?.sha256;
  if (!origin.name && !origin.os) return null;
  const system = [origin.os, origin.arch].filter(Boolean).join(" · ");
  const title = `Originally created on ${origin.name}${system && ` (${system})`}${sha ? ` • SHA-256 ${sha.slice(0, 12)}…` : ""}`;
  return (
    <span class={`wtf-machine-pill ${origin.isHere ? "current" : ""}`} title={title}>
      <MonitorIcon /> {originText(origin)}
      {origin.isHere && " · This Computer"}
    </span>
  );
}

function RowActions({ row }: { row: Row }) {
  const { local } = row;
  const isBusy = snapshots.busy.value;
  const isUploading = local !== null && snapshots.uploading.value.has(local.id);
  const name = snapshots.labelOf(row);
  const restoreTitle = local
    ? "Restore WTF snapshot"
    : "Download from Tallowick Cloud and restore WTF snapshot";
  const uploadTitle = loggedIn.value
    ? "Upload this WTF snapshot to Tallowick Cloud"
    : "Sign in with Battle.net to save this snapshot to Tallowick Cloud";
  return (
    <div class="actions">
      {local && hasCloud.value && !snapshots.isInCloud(row) && (
        <button
          title={uploadTitle}
          aria-label={`Save to Cloud: ${name}`}
          disabled={isUploading}
          onClick={() => snapshots.upload(local)}
        >
          {isUploading ? "Saving..." : "Save to Cloud"}
        </button>
      )}
      {local && (
        <button
          class="icon-btn ghost"
          title="Show backup .zip in the file manager"
          aria-label={`Show the file of ${name}`}
          disabled={isBusy}
          onClick={() => showInFileManager(local.path)}
        >
          <FolderIcon />
        </button>
      )}
      <button
        class={local ? "icon-btn ghost" : ""}
        title={restoreTitle}
        aria-label={`${restoreTitle}: ${name}`}
        disabled={isBusy}
        onClick={() => snapshots.ask("restore", row)}
      >
        {local ? <UndoIcon /> : "Restore"}
      </button>
      <button
        class="icon-btn ghost"
        title="Delete WTF snapshot"
        aria-label={`Delete WTF snapshot: ${name}`}
        disabled={isBusy}
        onClick={() => snapshots.ask("delete", row)}
      >
        <TrashIcon />
      </button>
    </div>
  );
}

function SnapshotRow({ row }: { row: Row }) {
  const otherClient = otherClientOf(row);
  return (
    <li class="addon-row">
      <span class="thumb thumb-placeholder" aria-hidden="true">
        {row.local ? "WTF" : <CloudIcon />}
      </span>
      <div class="info">
        <div class="title-line">
          <span class="addon-name">{snapshots.labelOf(row)}</span>
          <span class="pill">{formatBytes(snapshots.sizeOf(row))}</span>
          <StoragePills row={row} />
          {otherClient && <span class="pill gold">{otherClient}</span>}
        </div>
        <div class="meta whole">
          {row.createdAt ? formatDayTime(row.createdAt) : "Unknown date"} <Origin row={row} />
        </div>
      </div>
      <RowActions row={row} />
    </li>
  );
}

function NoSnapshots() {
  return (
    <EmptyCard
      title="No WTF backups yet"
      text={
        <>
          Create a 1-click snapshot of your <code>WTF/</code> folder to safeguard ElvUI profiles, WeakAuras,
          and addon settings
          {loggedIn.value
            ? " — automatically backed up to Tallowick Cloud under your Battle.net login."
            : "."}
        </>
      }
    >
      <button class="primary" disabled={snapshots.busy.value} onClick={snapshots.createSnapshot}>
        Create First Snapshot
      </button>
    </EmptyCard>
  );
}

export function Snapshots() {
  const rows = snapshots.rows.value;
  return (
    <>
      <CloudBanner />
      {rows.length === 0 && local.isKnown.value && <NoSnapshots />}
      {!local.isKnown.value && local.problem.value && (
        <EmptyCard title="The snapshots are out of reach" text={local.problem.value} />
      )}
      <ul class="addon-list">
        {rows.map((row) => (
          <SnapshotRow key={row.key} row={row} />
        ))}
      </ul>
    </>
  );
}
