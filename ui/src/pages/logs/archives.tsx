import type { ArchivedLogFile, CombatLogsOverview } from "../../bridge/records";
import { formatFileSize } from "../../format";
import { hasCloud, loggedIn } from "../../state/account";
import { askToDelete, codesOfLog, previewLog, rescan } from "../../state/logs/files";
import { openReport, preview } from "../../state/logs/report";
import { uploading, uploadLog } from "../../state/logs/upload";
import { showInFileManager } from "../../state/machine";
import { TrashIcon } from "../../widgets/icons";
import { FilePath } from "../../widgets/stage";
import { DataTable } from "../../widgets/views";
import { Time } from "./parts";

/** The core never lists more than this. */
const listedAtMost = 40;

/** The archived logs, with buttons to open, restore or delete them. */
export function Archives({ logs: { archives, archiveDir } }: { logs: CombatLogsOverview }) {
  const isBusy = preview.loading.value || uploading.value;
  const uploadLabel = (archive: ArchivedLogFile) =>
    !loggedIn.value ? "Sign in to Upload" : codesOfLog(archive).length > 0 ? "Re-Upload" : "Upload to Cloud";
  return (
    <div class="logs-archives">
      <header class="logs-line">
        <h3>
          Local Compressed Archives ({archives.length < listedAtMost ? "" : "the newest "}
          {archives.length})
        </h3>
        <FilePath path={archiveDir} />
        <button onClick={() => showInFileManager(archiveDir)}>Reveal Archive Folder</button>
        <button onClick={() => rescan()}>Rescan</button>
      </header>
      {archives.length === 0 ? (
        <p class="logs-note">
          No archived <code>.txt.gz</code> logs yet. {hasCloud.value ? "Upload or archive" : "Archive"} an
          active <code>WoWCombatLog.txt</code> above to rotate and compress it automatically.
        </p>
      ) : (
        <DataTable
          label="Archived logs"
          rows={archives}
          keyOf={({ path }) => path}
          columns={[
            { label: "Archived File", cell: ({ fileName }) => <code>{fileName}</code> },
            { label: "Compressed Size", right: true, cell: ({ sizeBytes }) => formatFileSize(sizeBytes) },
            hasCloud.value && {
              label: "Cloud Report",
              cell: (archive) =>
                codesOfLog(archive).length === 0 ? (
                  "Local only"
                ) : (
                  <span class="logs-line">
                    {codesOfLog(archive).map((code) => (
                      <button key={code} onClick={() => openReport(code)}>
                        #{code}
                      </button>
                    ))}
                  </span>
                ),
            },
            { label: "Archived Date", cell: ({ modifiedUnix }) => <Time of={modifiedUnix} /> },
            {
              label: "Actions",
              cell: (archive) => (
                <span class="logs-line">
                  <button disabled={isBusy} onClick={() => previewLog(archive.path)}>
                    Preview
                  </button>
                  {hasCloud.value && (
                    <button disabled={isBusy} onClick={() => uploadLog(archive.path)}>
                      {uploadLabel(archive)}
                    </button>
                  )}
                  <button
                    class="icon-btn"
                    title="Delete local .txt.gz archive"
                    aria-label={`Delete ${archive.fileName}`}
                    onClick={() => askToDelete(archive)}
                  >
                    <TrashIcon />
                  </button>
                </span>
              ),
            },
          ]}
        />
      )}
    </div>
  );
}
