import type { SavedVariablesFile } from "../../bridge/records";
import { countLabel, formatBytes, formatNumber } from "../../format";
import * as saved from "../../state/backups/saved-variables";
import { showInFileManager } from "../../state/machine";
import { Remedy } from "../../widgets/remedy";
import { EmptyCard } from "../../widgets/stage";

const listedAtMost = 120;

function Summary({ files }: { files: SavedVariablesFile[] }) {
  const total = files.reduce((sum, { sizeBytes }) => sum + sizeBytes, 0);
  const bloated = saved.bloated.value.length;
  return (
    <div class="sv-summary">
      <span>
        Found <b>{formatNumber(files.length)}</b> SavedVariables {files.length === 1 ? "file" : "files"}{" "}
        totaling <b>{formatBytes(total)}</b>
        {files.length > listedAtMost && `. The ${listedAtMost} largest:`}
      </span>
      {bloated > 0 ? (
        <span class="pill warn">{countLabel(bloated, "file")} ≥ 5 MB (may slow WoW load screens)</span>
      ) : (
        <span class="pill ok">{"All files healthy (< 5 MB)"}</span>
      )}
    </div>
  );
}

function Actions({ file }: { file: SavedVariablesFile }) {
  const { asked, resetting, reset } = saved;
  if (asked.value === file.path) {
    const isResetting = resetting.value === file.path;
    return (
      <div class="actions">
        <button class="danger" disabled={isResetting} onClick={() => reset(file)}>
          {isResetting ? "Resetting..." : "Confirm Backup & Reset"}
        </button>
        <button class="ghost" disabled={isResetting} onClick={() => (asked.value = "")}>
          Cancel
        </button>
      </div>
    );
  }
  return (
    <div class="actions">
      <button
        class="ghost"
        title="Show the file in its folder"
        aria-label={`Reveal ${file.fileName}`}
        onClick={() => showInFileManager(file.path)}
      >
        Reveal
      </button>
      <button
        class={file.isBloated ? "danger" : ""}
        title="Takes a WTF snapshot first, then resets this SavedVariables file"
        aria-label={`Backup & Reset ${file.fileName}`}
        disabled={resetting.value !== ""}
        onClick={() => (asked.value = file.path)}
      >
        Backup & Reset
      </button>
    </div>
  );
}

function FileRow({ file, largest }: { file: SavedVariablesFile; largest: number }) {
  const width = Math.max(3, Math.round((file.sizeBytes / largest) * 100));
  return (
    <li class="addon-row">
      <span class="thumb thumb-placeholder" aria-hidden="true">
        LUA
      </span>
      <div class="info">
        <div class="title-line">
          <span class="addon-name">{file.addonName}</span>
          <span class="pill">{formatBytes(file.sizeBytes)}</span>
          <span class="pill scope">{file.scope}</span>
          {file.isBloated && <span class="pill warn">Bloated</span>}
        </div>
        <div class="meta">{file.fileName}</div>
        <div class="sv-meter">
          <div class={`sv-meter-fill ${file.isBloated ? "bloated" : ""}`} style={{ width: `${width}%` }} />
        </div>
      </div>
      <Actions file={file} />
    </li>
  );
}

export function SavedVariables() {
  const { value: files, isKnown, problem, problemKind } = saved.files;
  if (!isKnown.value && problem.value) {
    return (
      <EmptyCard title="The settings are out of reach" text={problem.value}>
        <Remedy kind={problemKind.value} />
      </EmptyCard>
    );
  }
  if (!isKnown.value) return null;
  if (files.length === 0) {
    return (
      <EmptyCard
        title="No SavedVariables files found"
        text={
          <>
            Log into World of Warcraft once with addons enabled to generate{" "}
            <code>WTF/Account/*/SavedVariables/*.lua</code>.
          </>
        }
      />
    );
  }
  const largest = Math.max(1, ...files.map(({ sizeBytes }) => sizeBytes));
  return (
    <>
      <Summary files={files} />
      <ul class="addon-list">
        {files.slice(0, listedAtMost).map((file) => (
          <FileRow key={file.path} file={file} largest={largest} />
        ))}
      </ul>
    </>
  );
}
