import { providerLabel } from "../../format";
import * as cloning from "../../state/addons/cloning";
import { isAddonInstalled } from "../../state/addons/installed";
import { addonKey } from "../../state/addons/rows";
import { selected } from "../../state/clients";
import * as overlays from "../../state/overlays";
import { CheckRow, Choice } from "../../widgets/field";
import { Modal } from "../../widgets/modal";

function SourceNote() {
  const { value, loading, problem } = cloning.addons;
  const nothing = value.length === 0 && "No tracked remote addons found in that WoW client.";
  const note = loading.value ? "Scanning source client..." : problem.value || nothing;
  return note ? <p class="detail-empty-tab">{note}</p> : null;
}

function SourceAddons() {
  const addons = cloning.addons.value;
  if (addons.length === 0) return null;
  return (
    <ul class="pack-addon-list">
      {addons.map((addon) => (
        <li key={addonKey(addon)} class="pack-addon-row">
          <CheckRow checked={cloning.isChecked(addon)} onChange={(wanted) => cloning.check(addon, wanted)}>
            {addon.name}
          </CheckRow>
          {isAddonInstalled(addon) && <span class="pill ok">Installed</span>}
          <span class="pill">{providerLabel(addon.provider)}</span>
        </li>
      ))}
    </ul>
  );
}

export function CloneSetupModal() {
  const { sources, sourceId, cleanFirst, cloning: isCloning, checked } = cloning;
  const name = selected.value?.name ?? "";
  const title = `Clone Addons into ${name}`;
  const action = cleanFirst.value ? "Clear & Clone" : "Clone Selected";
  return (
    <Modal overlay="cloneSetup" class="share-modal" title={title}>
      <h2>{title}</h2>
      <Choice
        label="Copy addon setup from"
        value={sourceId.value}
        options={sources.value.map((client) => [client.id, client.name] as const)}
        onChange={cloning.loadSource}
      />
      <div class="field">
        <span>Remote addons found ({cloning.addons.value.length})</span>
        <SourceAddons />
        <SourceNote />
      </div>
      <CheckRow checked={cleanFirst.value} onChange={(wanted) => (cleanFirst.value = wanted)}>
        Clean install: afterwards remove the other addons in {name}
      </CheckRow>
      <footer class="modal-footer">
        <button onClick={() => overlays.close("cloneSetup")}>Cancel</button>
        <button
          class={cleanFirst.value ? "danger" : "primary"}
          disabled={isCloning.value || !cloning.addons.isKnown.value || checked.value.length === 0}
          onClick={cloning.clone}
        >
          {isCloning.value ? "Cloning..." : `${action} (${checked.value.length})`}
        </button>
      </footer>
    </Modal>
  );
}
