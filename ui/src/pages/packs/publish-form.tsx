import type { ComponentChildren } from "preact";
import type { CommunityPackSummary } from "../../bridge/records";
import { formatUnixDateTime } from "../../format";
import type { Draft } from "../../state/drafts";
import * as overlays from "../../state/overlays";
import { firstVersion, type PackTexts } from "../../state/packs/publishing";
import { Field, typedInto } from "../../widgets/field";
import { Modal } from "../../widgets/modal";
import "./packs.css";

interface NewerNoticeProps {
  newer: CommunityPackSummary;
  onPull: () => void;
}

/** Warns the player that publishing would replace a newer version from another computer. */
const NewerNotice = ({ newer: { name, version, updatedAt }, onPull }: NewerNoticeProps) => (
  <div class="pack-newer" role="alert">
    <p>
      "{name}" was updated on Tallowick Cloud from another computer: v{version},{" "}
      {formatUnixDateTime(updatedAt)}. What you publish now takes its place.
    </p>
    <button type="button" onClick={onPull}>
      Pull It First
    </button>
  </div>
);

interface PublishFormProps {
  overlay: string;
  kind: "Addon Pack" | "Leveling Pack";
  about?: ComponentChildren;
  isRenewal: boolean;
  newer: CommunityPackSummary | null;
  texts: Draft<PackTexts>;
  /** The labels of the fields that have another name for each kind. */
  labels: { tagline: string; description: string; upload: string };
  /** What the empty fields show. */
  examples: { tagline: string; description: string; tags: string };
  onPull: (newer: CommunityPackSummary) => void;
  onPublish: () => void;
  /** Fields that only this kind of pack has. */
  children?: ComponentChildren;
}

/** The form with which players publish a pack, or a new version of it. */
export function PublishForm(props: PublishFormProps) {
  const { overlay, kind, isRenewal, newer, texts, labels, examples } = props;
  const title = isRenewal ? `Update ${kind} on Tallowick Cloud` : `Upload ${kind} to Tallowick Cloud`;
  const submitLabel = newer ? "Replace It" : isRenewal ? "Push Pack Update" : labels.upload;
  const cancel = () => {
    texts.discard();
    overlays.close(overlay);
  };
  const submit = (event: Event) => {
    event.preventDefault();
    props.onPublish();
  };
  return (
    <Modal overlay={overlay} class="share-modal" title={title} isKept>
      <h2>{title}</h2>
      <p class="meta">Shown under the name of your BattleTag, without its number{props.about}</p>
      {newer && <NewerNotice newer={newer} onPull={() => props.onPull(newer)} />}
      <form class="pack-form" onSubmit={submit}>
        <Field label="Pack Name">
          <input type="text" required {...typedInto(texts, "name")} />
        </Field>
        <Field label={labels.tagline}>
          <input type="text" placeholder={examples.tagline} {...typedInto(texts, "tagline")} />
        </Field>
        <Field label={labels.description}>
          <textarea rows={3} placeholder={examples.description} {...typedInto(texts, "description")} />
        </Field>
        <div class="pack-form-lines">
          {props.children}
          <Field label="Version">
            <input type="text" placeholder={firstVersion} {...typedInto(texts, "version")} />
          </Field>
          <Field label="Tags (comma-separated)">
            <input type="text" placeholder={examples.tags} {...typedInto(texts, "tags")} />
          </Field>
        </div>
        <footer class="modal-footer">
          <button type="button" disabled={texts.isSending} onClick={cancel}>
            Cancel
          </button>
          <button class="primary" disabled={texts.isSending || !texts.fields.name.trim()}>
            {texts.isSending ? "Uploading..." : submitLabel}
          </button>
        </footer>
      </form>
    </Modal>
  );
}
