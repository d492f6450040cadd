import * as doctor from "../../state/addons/doctor";
import { selected } from "../../state/clients";
import * as overlays from "../../state/overlays";
import { Modal } from "../../widgets/modal";

export function FolderDoctorModal() {
  const issues = doctor.issues.value;
  const isCleaning = doctor.cleaning.value;
  const title = `AddOn Folder Doctor — ${selected.value?.name}`;
  return (
    <Modal overlay="folderDoctor" class="share-modal" title={title}>
      <h2>{title}</h2>
      <p>
        Scans <code>Interface/AddOns</code> for empty or broken folders missing a <code>.toc</code> file
        (never touches Blizzard or valid addons).
      </p>
      {doctor.issues.isKnown.value && issues.length === 0 && (
        <p class="detail-empty-tab">All clean! No empty or broken addon folders detected.</p>
      )}
      <ul class="pack-addon-list">
        {issues.map(({ folderName, reason }) => (
          <li key={folderName} class="pack-addon-row">
            <div class="info">
              <b>{folderName}</b>
              <div class="meta">{reason}</div>
            </div>
            <button
              class="danger"
              disabled={isCleaning}
              aria-label={`Remove ${folderName}`}
              onClick={() => doctor.clean([folderName])}
            >
              Remove
            </button>
          </li>
        ))}
      </ul>
      <footer class="modal-footer">
        <button onClick={() => overlays.close("folderDoctor")}>Close</button>
        {issues.length > 0 && (
          <button
            class="danger"
            disabled={isCleaning}
            onClick={() => doctor.clean(issues.map(({ folderName }) => folderName))}
          >
            {isCleaning ? "Cleaning..." : `Clean All (${issues.length})`}
          </button>
        )}
      </footer>
    </Modal>
  );
}
