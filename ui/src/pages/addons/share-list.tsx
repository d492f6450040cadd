import { countLabel, firstNames } from "../../format";
import * as sharing from "../../state/addons/sharing";
import { selected } from "../../state/clients";
import * as overlays from "../../state/overlays";
import { CheckRow, Field } from "../../widgets/field";
import { CopyIcon } from "../../widgets/icons";
import { Modal } from "../../widgets/modal";

function importLabel(): string {
  const isClean = sharing.cleanFirst.value;
  if (sharing.importing.value) return isClean ? "Cleaning & Importing..." : "Importing...";
  return isClean ? "Clear & Import All" : "Import & Install All";
}

/** Discord takes messages up to this length. */
const longestMessage = 2000;

export function ShareListModal() {
  const { exportCode, importText, cleanFirst, importing, leftOut } = sharing;
  const place = exportCode.value.length > longestMessage ? "on another PC" : "in Discord or another PC";
  return (
    <Modal overlay="shareList" class="share-modal" title="Share & Import Addon List">
      <h2>Share & Import Addon List</h2>
      <Field label={`Export your current ${selected.value?.name} addon list (paste ${place})`}>
        <textarea
          readOnly
          rows={4}
          placeholder={exportCode.loading.value ? "Finding out which addons you have..." : ""}
          value={exportCode}
          onFocus={(event) => event.currentTarget.select()}
        />
      </Field>
      {exportCode.value && leftOut.value.length > 0 && (
        <p class="meta">
          {countLabel(leftOut.value.length, "local addon")} left out, which no catalogue gives updates for:{" "}
          {firstNames(leftOut.value)}.
        </p>
      )}
      <button disabled={!exportCode.value} onClick={sharing.copyCode}>
        <CopyIcon /> Copy Share Code
      </button>
      <Field label="Import a Tallowick share code">
        <textarea
          rows={4}
          placeholder="Paste Tallowick share code here to install addons into this client..."
          value={importText}
          onInput={(event) => (importText.value = event.currentTarget.value)}
        />
      </Field>
      <CheckRow checked={cleanFirst.value} onChange={(checked) => (cleanFirst.value = checked)}>
        Clean install: afterwards remove the addons that are not in the list
      </CheckRow>
      <footer class="modal-footer">
        <button onClick={() => overlays.close("shareList")}>Close</button>
        <button
          class={cleanFirst.value ? "danger" : "primary"}
          disabled={importing.value || !importText.value.trim()}
          onClick={sharing.importList}
        >
          {importLabel()}
        </button>
      </footer>
    </Modal>
  );
}
