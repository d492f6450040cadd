import * as packs from "../../state/guide/packs";
import { packFlavors, packSides } from "../../state/guide/template";
import * as overlays from "../../state/overlays";
import { Choice, Field, typedInto } from "../../widgets/field";
import { Modal } from "../../widgets/modal";
import { NewerNotice, submitLabel } from "../packs/newer-notice";

export function PublishGuideModal() {
  const form = packs.form.value;
  if (!form) return null;
  const { isRenewal, newer, texts } = form;
  const title = isRenewal
    ? "Update Leveling Pack on Tallowick Cloud"
    : "Upload Leveling Pack to Tallowick Cloud";
  const cancel = () => {
    texts.discard();
    overlays.close("publishGuide");
  };
  const submit = (event: Event) => {
    event.preventDefault();
    void packs.publish();
  };
  return (
    <Modal overlay="publishGuide" class="share-modal" title={title} isKept>
      <h2>{title}</h2>
      <p class="meta">Shown under the name of your BattleTag, without its number</p>
      {newer && <NewerNotice newer={newer} onPull={() => void packs.pullNewer(newer)} />}
      <form class="pack-form" onSubmit={submit}>
        <Field label="Pack Name">
          <input type="text" required {...typedInto(texts, "name")} />
        </Field>
        <Field label="Tagline">
          <input
            type="text"
            placeholder="e.g. Alliance speedrun route without dungeons"
            {...typedInto(texts, "tagline")}
          />
        </Field>
        <Field label="Description / Route Notes (optional)">
          <textarea
            rows={3}
            placeholder="Describe target classes, dungeon skips, gold-saving tips, or changelog..."
            {...typedInto(texts, "description")}
          />
        </Field>
        <div class="guide-publish-line">
          <Choice
            label="Faction"
            value={texts.fields.faction}
            options={packSides}
            onChange={(faction) => texts.write({ faction })}
          />
          <Choice
            label="WoW Flavor"
            value={texts.fields.flavor}
            options={packFlavors}
            onChange={(flavor) => texts.write({ flavor })}
          />
          <Field label="Version">
            <input type="text" placeholder="1.0.0" {...typedInto(texts, "version")} />
          </Field>
        </div>
        <Field label="Tags (comma-separated)">
          <input
            type="text"
            placeholder="1-60, hyjal, speedrun, solo, gold-saver"
            {...typedInto(texts, "tags")}
          />
        </Field>
        <footer class="modal-footer">
          <button type="button" disabled={texts.isSending} onClick={cancel}>
            Cancel
          </button>
          <button class="primary" disabled={texts.isSending || !texts.fields.name.trim()}>
            {submitLabel(texts.isSending, newer, isRenewal ? "Push Pack Update" : "Upload Leveling Pack")}
          </button>
        </footer>
      </form>
    </Modal>
  );
}
