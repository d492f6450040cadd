import * as doctor from "../../state/addons/doctor";
import { selected } from "../../state/clients";
import * as overlays from "../../state/overlays";
import { Modal } from "../../widgets/modal";

export function FolderDoctorModal() {
  const issues = doctor.issues.value;
  const empty = doctor.empty.value;
  const isCleaning = doctor.cleaning.value;
  const title = `AddOn Folder Doctor — ${selected.value?.name}`;
  return (
    <Modal overlay="folderDoctor" class="share-modal" title={title}>
      <h2>{title}</h2>
      <p>
        Scans <code>Interface/AddOns</code> for empty folders and those without a <code>.toc</code> file
        (never touches Blizzard or valid addons).
      </p>
      {doctor.issues.problem.value && <p class="detail-empty-tab">{doctor.issues.problem.value}</p>}
      {doctor.issues.isKnown.value && !doctor.issues.problem.value && issues.length === 0 && (
        <p class="detail-empty-tab">All clean! No empty or broken addon folders detected.</p>
      )}
      <ul class="pack-addon-list">
        {issues.map((issue) => (
          <li key={issue.folderName} class="pack-addon-row">
            <div class="info">
              <b>{issue.folderName}</b>
              <div class="meta">{issue.reason}</div>
            </div>
            <button
              class="danger"
              disabled={isCleaning}
              aria-label={`Remove ${issue.folderName}`}
              onClick={() => doctor.remove(issue)}
            >
              Remove
            </button>
          </li>
        ))}
      </ul>
      <footer class="modal-footer">
        <button onClick={() => overlays.close("folderDoctor")}>Close</button>
        {empty.length > 0 && (
          <button
            class="danger"
            disabled={isCleaning}
            title="Removes the empty folders"
            onClick={doctor.cleanEmpty}
          >
            {isCleaning
              ? "Cleaning..."
              : `Clean ${empty.length < issues.length ? "Empty" : "All"} (${empty.length})`}
          </button>
        )}
      </footer>
    </Modal>
  );
}
