import * as packs from "../../state/guide/packs";
import { packFlavors } from "../../state/guide/template";
import * as overlays from "../../state/overlays";
import { Choice, Field } from "../../widgets/field";
import { Modal } from "../../widgets/modal";

const factions = [
  ["horde", "Horde"],
  ["alliance", "Alliance"],
  ["all", "Both / Neutral"],
] as const;

function submitLabel(isRenewal: boolean): string {
  if (packs.publishing.value) return "Uploading...";
  return isRenewal ? "Push Pack Update" : "Upload Leveling Pack";
}

export function PublishGuideModal() {
  const form = packs.form.value;
  if (!form) return null;
  const title = form.isRenewal
    ? "Update Leveling Pack on Tallowick Cloud"
    : "Upload Leveling Pack to Tallowick Cloud";
  const bound = (key: keyof packs.PublishForm) => ({
    value: form[key] as string,
    onInput: (event: { currentTarget: HTMLInputElement | HTMLTextAreaElement }) =>
      packs.write({ [key]: event.currentTarget.value }),
  });
  const submit = (event: Event) => {
    event.preventDefault();
    void packs.publish();
  };
  return (
    <Modal overlay="publishGuide" class="share-modal" title={title} isKept>
      <h2>{title}</h2>
      <p class="meta">Shown under the name of your BattleTag, without its number</p>
      <form class="pack-form" onSubmit={submit}>
        <Field label="Pack Name">
          <input type="text" required {...bound("name")} />
        </Field>
        <Field label="Tagline">
          <input
            type="text"
            placeholder="e.g. Alliance speedrun route without dungeons"
            {...bound("tagline")}
          />
        </Field>
        <Field label="Description / Route Notes (optional)">
          <textarea
            rows={3}
            placeholder="Describe target classes, dungeon skips, gold-saving tips, or changelog..."
            {...bound("description")}
          />
        </Field>
        <div class="guide-publish-line">
          <Choice
            label="Faction"
            value={form.faction}
            options={factions}
            onChange={(faction) => packs.write({ faction })}
          />
          <Choice
            label="WoW Flavor"
            value={form.flavor}
            options={packFlavors}
            onChange={(flavor) => packs.write({ flavor })}
          />
          <Field label="Version">
            <input type="text" placeholder="1.0.0" {...bound("version")} />
          </Field>
        </div>
        <Field label="Tags (comma-separated)">
          <input type="text" placeholder="1-60, hyjal, speedrun, solo, gold-saver" {...bound("tags")} />
        </Field>
        <footer class="modal-footer">
          <button type="button" onClick={() => overlays.close("publishGuide")}>
            Cancel
          </button>
          <button class="primary" disabled={packs.publishing.value || !form.name.trim()}>
            {submitLabel(form.isRenewal)}
          </button>
        </footer>
      </form>
    </Modal>
  );
}
