import type { CombatLogsOverview } from "../../bridge/records";
import type { Visibility } from "../../bridge/reports";
import { formatFileSize, formatUnixDateTime } from "../../format";
import { hasCloud, loggedIn } from "../../state/account";
import { selected } from "../../state/clients";
import * as files from "../../state/logs/files";
import * as live from "../../state/logs/live";
import { preview } from "../../state/logs/report";
import * as choice from "../../state/logs/choice";
import * as tonight from "../../state/logs/tonight";
import * as upload from "../../state/logs/upload";
import { showInFileManager } from "../../state/machine";
import { CheckRow } from "../../widgets/field";
import { Remedy } from "../../widgets/remedy";
import { Section } from "../../widgets/views";
import { Archives } from "./archives";
import { SharingList } from "./sharing-list";

const visibilities: [id: Visibility, label: string][] = [
  ["public", "Public (Listed & Ranked)"],
  ["guild", "Guild Only"],
  ["private", "Private (Only Me)"],
];

/** The client's logs, with buttons to open, publish, follow and archive them. */
export function UploadCard() {
  const logs = files.logs.value;
  return (
    <Section
      title={hasCloud.value ? "Upload Combat Log" : "Your Combat Logs"}
      aside={hasCloud.value && <SharingChoice />}
    >
      <p class="logs-note">
        Enable <code>/combatlog</code> before raid pulls.
        {hasCloud.value && (
          <>
            {" "}
            Upload <code>WoWCombatLog.txt</code> or <code>.gz</code> for encounter analysis, boss rankings,
            and raw event inspection.
          </>
        )}
      </p>
      {files.logs.problem.value && (
        <p class="logs-note logs-bad">
          {files.logs.problem.value} <Remedy kind={files.logs.problemKind.value} />
        </p>
      )}
      {logs && (
        <>
          {logs.files.length > 0 ? <LogControls logs={logs} /> : !files.logs.problem.value && <NoLogs />}
          <Options logs={logs} />
          {(files.showsArchives.value || (logs.files.length === 0 && logs.archives.length > 0)) && (
            <Archives logs={logs} />
          )}
        </>
      )}
    </Section>
  );
}

function SharingChoice() {
  const { visibility, guilds, guildId } = choice;
  return (
    <div class="logs-line">
      <label class="logs-line">
        {tonight.live.value && !tonight.stopping.value ? "Sharing of the next upload:" : "Sharing:"}
        <select
          class="tw-select"
          value={visibility.value}
          onChange={(event) => (visibility.value = event.currentTarget.value as Visibility)}
        >
          {visibilities.map(([id, label]) => (
            <option key={id} value={id}>
              {label}
            </option>
          ))}
        </select>
      </label>
      {visibility.value === "guild" &&
        (guilds.value.length === 0 ? (
          <span class="logs-bad">
            {loggedIn.value ? "Join a guild on Tallowick Web first" : "Sign in to choose the guild"}
          </span>
        ) : (
          <select
            class="tw-select"
            aria-label="Guild"
            value={guildId.value ?? ""}
            onChange={(event) => choice.chooseGuild(Number(event.currentTarget.value))}
          >
            {guilds.value.map(({ id, name, realm }) => (
              <option key={id} value={id}>{`<${name}> (${realm})`}</option>
            ))}
          </select>
        ))}
    </div>
  );
}

const NoLogs = () => (
  <p class="logs-note">
    There is no combat log of <b>{selected.value?.name}</b>. Type <code>/combatlog</code> in the game before
    the next pull.
  </p>
);

function LogControls({ logs }: { logs: CombatLogsOverview }) {
  const isParsing = preview.loading.value;
  const isUploading = upload.uploading.value;
  const isArchiving = upload.archiving.value;
  const isBusy = isParsing || isUploading || isArchiving;
  const uploadLabel = loggedIn.value ? "Upload Raw to Cloud" : "Sign in to Upload to Cloud";
  return (
    <div class="logs-upload">
      <select
        class="tw-select"
        aria-label="Combat log"
        value={files.selectedPath.value}
        onChange={(event) => files.select(event.currentTarget.value)}
      >
        {logs.files.map(({ path, fileName, sizeBytes, modifiedUnix }) => (
          <option key={path} value={path}>
            {`${fileName} — ${formatFileSize(sizeBytes)} (${formatUnixDateTime(modifiedUnix)})`}
          </option>
        ))}
      </select>
      {hasCloud.value && (
        <input
          type="text"
          class="tw-input"
          aria-label="Title of the report"
          placeholder="Optional report title (e.g. Guild Hyjal Clear)"
          value={tonight.title.text}
          disabled={tonight.title.isSending}
          onInput={(event) => tonight.title.write(event.currentTarget.value)}
        />
      )}
      <span class="logs-line">
        <button
          disabled={isBusy}
          title="Read the log on this computer, without uploading it"
          onClick={() => files.previewLog()}
        >
          {isParsing ? "Parsing..." : "Preview Locally"}
        </button>
        {hasCloud.value && (
          <button
            class="primary"
            disabled={isBusy}
            title={
              loggedIn.value
                ? "Compress and upload raw WoWCombatLog.txt to Tallowick Cloud"
                : "Battle.net login required to upload combat logs to Tallowick Cloud"
            }
            onClick={() => upload.uploadLog()}
          >
            {isUploading ? "Uploading Raw to Cloud..." : uploadLabel}
          </button>
        )}
        <button
          disabled={isUploading || isArchiving}
          title="Compress WoWCombatLog.txt into Logs/TallowickArchive/*.txt.gz and rotate the active file locally without uploading"
          onClick={upload.archiveLog}
        >
          {isArchiving ? "Archiving..." : "Archive Locally (.txt.gz)"}
        </button>
      </span>
    </div>
  );
}

function Options({ logs }: { logs: CombatLogsOverview }) {
  return (
    <div class="logs-options">
      {hasCloud.value && (
        <CheckRow
          checked={upload.archivesAfterUpload.value}
          onChange={(on) => (upload.archivesAfterUpload.value = on)}
        >
          Auto-archive & rotate local <code>WoWCombatLog.txt</code> into{" "}
          <code>Logs/TallowickArchive/*.txt.gz</code> after Cloud upload (~92% disk saved)
        </CheckRow>
      )}
      <div class="logs-line">
        {hasCloud.value && <LiveButton />}
        <button onClick={() => (files.showsArchives.value = !files.showsArchives.value)}>
          Local Archives ({logs.archives.length})
        </button>
        {!logs.advancedLoggingEnabled && (
          <button onClick={files.enableAdvancedLogging}>Enable Advanced Combat Logging (Config.wtf)</button>
        )}
        <button onClick={() => showInFileManager(logs.logsDir)}>Open Logs Folder</button>
      </div>
    </div>
  );
}

function LiveButton() {
  const isStopping = tonight.stopping.value;
  const followed = isStopping ? null : tonight.tonight.value;
  const code = followed?.code ? ` (${followed.code})` : "";
  return (
    <>
      <button
        class={followed ? "danger logs-live" : ""}
        disabled={live.starting.value || (!tonight.live.value && live.syncing.value)}
        title="Continuously upload new fights from your active WoWCombatLog.txt every 30s into one deduplicated Cloud report"
        onClick={live.toggle}
      >
        {followed ? `● Stop Live Log${code}` : "● Start Live Logging"}
      </button>
      {followed && (
        <SharingList
          label="Who may see tonight's report"
          sharing={followed.sharing}
          onChoose={tonight.shareTonight}
        />
      )}
      {isStopping && <span class="logs-note logs-live-state">Sending what came last…</span>}
      {followed && (
        <span class="logs-note logs-live-state">{liveState()} · Ends when you leave this page</span>
      )}
    </>
  );
}

function liveState(): string {
  const { syncedAt, logs, path } = tonight.tonight.value!;
  if (live.syncing.value) return "Syncing…";
  if (live.problem.value) return `Not sent yet: ${live.problem.value}`;
  const known = [...logs.values()];
  if (known.every(({ isOver }) => isOver) && syncedAt === null)
    return "Waiting for combat data… Type /combatlog in the game to start the log";
  if (syncedAt === null) return "Waiting for combat data…";
  const { begin = 0, end = 0 } = known.find((log) => log.path === path) ?? {};
  const size = formatFileSize(end - begin);
  return `Synced ${new Date(syncedAt * 1000).toLocaleTimeString()} · ${size}`;
}
