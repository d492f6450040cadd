import { formatBytes, formatDayTime } from "../../format";
import * as snapshots from "../../state/backups/snapshots";
import { selected } from "../../state/clients";
import * as overlays from "../../state/overlays";
import { Modal } from "../../widgets/modal";
import { originOf, originText, otherClientOf } from "./snapshots";

type Row = snapshots.BackupRow;

/**
 * Describes a snapshot so that it cannot be confused with others of the same name: "snapshot of Dec 31, 2:10 PM (2
 * MB)".
 */
function Which({ row }: { row: Row }) {
  const [label, size] = [snapshots.labelOf(row), formatBytes(snapshots.sizeOf(row))];
  const time = row.createdAt > 0 ? formatDayTime(row.createdAt) : "";
  if (time && label === snapshots.withoutLabel) {
    return (
      <>
        snapshot of <b>{time}</b> ({size})
      </>
    );
  }
  return (
    <>
      snapshot <b>{label}</b> ({[time, size].filter(Boolean).join(" • ")})
    </>
  );
}

function RestoreText({ row }: { row: Row }) {
  return (
    <p>
      This will overwrite your current <code>WTF/</code> folder for <b>{selected.value?.name}</b> with the{" "}
      <Which row={row} />
      {!row.local && " downloaded from Tallowick Cloud"}. The present settings are kept as a backup of their
      own.
    </p>
  );
}

function DeleteText({ row }: { row: Row }) {
  if (row.local && row.cloud) {
    return (
      <p>
        The <Which row={row} /> is stored both on local disk and in Tallowick Cloud. Choose where to remove
        it:
      </p>
    );
  }
  return (
    <p>
      Permanently delete the <Which row={row} /> from{" "}
      {row.cloud ? "Tallowick Cloud?" : "local disk? This cannot be undone."}
    </p>
  );
}

function ForeignNote({ row }: { row: Row }) {
  const otherClient = otherClientOf(row);
  if (!otherClient) return null;
  return (
    <p class="error-banner">
      Note: This {!row.local && "Cloud "}backup was captured from <b>{otherClient}</b>
      {!row.local && (
        <>
          {" "}
          (<code>{row.cloud?.flavorDir}</code>)
        </>
      )}
      , which differs from <b>{selected.value?.name}</b>.
    </p>
  );
}

function DeleteButtons({ row }: { row: Row }) {
  const isBusy = snapshots.busy.value;
  const { remove } = snapshots;
  if (row.local && row.cloud) {
    return (
      <>
        <button
          title="Delete local .zip file while keeping the Cloud backup"
          disabled={isBusy}
          onClick={() => remove(row, "local")}
        >
          {isBusy ? "Deleting..." : "Remove Local Copy"}
        </button>
        <button
          title="Remove from Tallowick Cloud while keeping the local .zip file"
          disabled={isBusy}
          onClick={() => remove(row, "cloud")}
        >
          {isBusy ? "Deleting..." : "Remove from Cloud"}
        </button>
        <button class="danger" disabled={isBusy} onClick={() => remove(row, "both")}>
          {isBusy ? "Deleting..." : "Delete Everywhere"}
        </button>
      </>
    );
  }
  const label = row.cloud ? "Delete from Cloud" : "Delete Snapshot";
  return (
    <button class="danger" disabled={isBusy} onClick={() => remove(row, row.cloud ? "cloud" : "local")}>
      {isBusy ? "Deleting..." : label}
    </button>
  );
}

function RestoreButton({ row }: { row: Row }) {
  const isBusy = snapshots.busy.value;
  const label = row.local ? "Restore Snapshot" : "Download & Restore";
  return (
    <button class="primary" disabled={isBusy} onClick={() => snapshots.restore(row)}>
      {isBusy ? "Restoring..." : label}
    </button>
  );
}

function titleOf(kind: "restore" | "delete", row: Row): string {
  if (kind === "delete") return "Delete WTF Snapshot?";
  return row.local ? "Restore WTF Snapshot?" : "Download & Restore Cloud WTF Snapshot?";
}

export function ConfirmBackupModal() {
  const asked = snapshots.question.value;
  if (!asked) return null;
  const { kind, row } = asked;
  const origin = originOf(row);
  const otherClient = otherClientOf(row);
  const title = titleOf(kind, row);
  return (
    <Modal overlay="confirmBackup" class="share-modal" title={title}>
      <h2>{title}</h2>
      {kind === "restore" ? <RestoreText row={row} /> : <DeleteText row={row} />}
      {(origin.name || origin.os) && <span class="pill">Originally saved on {originText(origin)}</span>}
      {kind === "restore" && <ForeignNote row={row} />}
      {kind === "delete" && otherClient && <span class="pill gold">{otherClient}</span>}
      <footer class="modal-footer">
        <button onClick={() => overlays.close("confirmBackup")}>Cancel</button>
        {kind === "restore" ? <RestoreButton row={row} /> : <DeleteButtons row={row} />}
      </footer>
    </Modal>
  );
}
