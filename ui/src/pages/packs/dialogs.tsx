import { countLabel, providerLabel } from "../../format";
import { addonKey } from "../../state/addons/rows";
import { hasCloud } from "../../state/account";
import { selected } from "../../state/clients";
import * as overlays from "../../state/overlays";
import * as creating from "../../state/packs/creating";
import * as publishing from "../../state/packs/publishing";
import { CheckRow, Field, typedInto } from "../../widgets/field";
import { Modal } from "../../widgets/modal";
import { PublishForm } from "./publish-form";

function PackNames() {
  const draft = creating.newPack();
  return (
    <>
      <Field label="Pack Name">
        <input type="text" placeholder="e.g. Friday Raid Loadout" {...typedInto(draft, "name")} />
      </Field>
      <Field label="Tagline / Notes (optional)">
        <input
          type="text"
          placeholder="e.g. Everything that our raid needs"
          {...typedInto(draft, "tagline")}
        />
      </Field>
    </>
  );
}

export function CreatePackModal() {
  const { shareable } = creating;
  const changed = creating.changed.value;
  const title = changed ? `Addons of "${changed.name}"` : "Create Shareable Pack";
  const cancel = () => {
    if (!changed) creating.newPack().discard();
    overlays.close("createPack");
  };
  return (
    <Modal overlay="createPack" class="share-modal" title={title} isKept>
      <h2>{title}</h2>
      {!changed && <PackNames />}
      <div class="field">
        <span>
          {changed ? (
            "Select what the pack holds, installed here or not"
          ) : (
            <>
              Select installed remote addons to include from <b>{selected.value?.name}</b>
            </>
          )}
        </span>
        {shareable.value.length === 0 && (
          <p class="detail-empty-tab">No tracked remote addons installed in {selected.value?.name} yet.</p>
        )}
        <ul class="pack-addon-list">
          {shareable.value.map((addon) => (
            <li key={addonKey(addon)} class="pack-addon-row">
              <CheckRow
                checked={creating.isIncluded(addon)}
                onChange={(wanted) => creating.include(addon, wanted)}
              >
                {addon.name}
              </CheckRow>
              <span class="pill">{providerLabel(addon.provider)}</span>
            </li>
          ))}
        </ul>
      </div>
      <footer class="modal-footer">
        <button onClick={cancel}>Cancel</button>
        {changed ? (
          <button class="primary" onClick={() => void creating.renew(changed)}>
            Continue
          </button>
        ) : (
          <>
            <button onClick={() => void creating.create("keep")}>Save Local</button>
            <button onClick={() => void creating.create("copy")}>Save & Copy Code</button>
            {hasCloud.value && (
              <button class="primary" onClick={() => void creating.create("publish")}>
                Save & Upload
              </button>
            )}
          </>
        )}
      </footer>
    </Modal>
  );
}

export function ImportPackModal() {
  const { importText, importing } = creating;
  const title = "Import Shared Pack";
  return (
    <Modal overlay="importPack" class="share-modal" title={title}>
      <h2>{title}</h2>
      <Field label="Paste a friend's share code to save it as a reusable pack card">
        <textarea
          autofocus
          rows={5}
          placeholder="Paste Tallowick share code here..."
          value={importText}
          onInput={(event) => (importText.value = event.currentTarget.value)}
        />
      </Field>
      <footer class="modal-footer">
        <button onClick={() => overlays.close("importPack")}>Cancel</button>
        <button
          class="primary"
          disabled={importing.value || !importText.value.trim()}
          onClick={() => void creating.importPack()}
        >
          Save to My Packs
        </button>
      </footer>
    </Modal>
  );
}

export function PublishPackModal() {
  const form = publishing.form.value;
  if (!form) return null;
  return (
    <PublishForm
      overlay="publishPack"
      kind="Addon Pack"
      about={<> • {countLabel(form.addons.length, "addon")}</>}
      isRenewal={form.serverPackId !== null}
      newer={form.newer}
      texts={form.texts}
      labels={{
        tagline: "Short Tagline",
        description: "Description / Setup Notes (optional)",
        upload: "Upload Pack",
      }}
      examples={{
        tagline: "e.g. Clean raid & leveling UI essentials",
        description: "Optional notes on included addons, slash commands, or intended role...",
        tags: "raiding, leveling, minimal",
      }}
      onPull={creating.pullNewer}
      onPublish={publishing.publish}
    />
  );
}
