import type { ComponentChildren } from "preact";
import { useLayoutEffect, useRef } from "preact/hooks";
import { displayNameFromBattletag } from "../../bridge/web";
import { battletag, openAccountModal } from "../../state/account";
import { selectedId } from "../../state/clients";
import { isTooShort, readPatch, type CommentDraft, type CommentThread } from "../../state/codex/comments";
import { UserIcon } from "../../widgets/icons";
import { useAnswer } from "../../widgets/use-answer";

interface EntryProps {
  draft: CommentDraft;
  label: string;
  placeholder?: string;
  /** Returns whether the text was accepted. */
  deliver: (text: string) => Promise<boolean>;
  /** The button's text, normally and while sending. */
  words: [send: string, sending: string];
  hint?: ComponentChildren;
  /** Called when the text was sent or the player cancelled it. Without this, the field stays open. */
  onEnd?: () => void;
}

export function Entry({ draft, label, placeholder, deliver, words, hint, onEnd }: EntryProps) {
  const { isSending, isWritten } = draft;
  const { text } = draft.fields;
  const field = useRef<HTMLTextAreaElement>(null);
  useLayoutEffect(() => {
    if (onEnd) field.current!.focus();
  }, []);
  const submit = async () => {
    if (isTooShort(text)) return;
    if (await draft.send((sent) => deliver(sent.text))) onEnd?.();
  };
  const cancel = () => {
    draft.discard();
    onEnd?.();
  };
  const press = (event: KeyboardEvent) => {
    if (event.key === "Enter" && (event.ctrlKey || event.metaKey)) void submit();
    else if (event.key === "Escape" && onEnd && !isWritten) onEnd();
    else return;
    event.preventDefault();
    event.stopPropagation();
  };
  return (
    <>
      <textarea
        ref={field}
        rows={3}
        aria-label={label}
        placeholder={placeholder}
        value={text}
        readOnly={isSending}
        onInput={(event) => draft.write({ text: event.currentTarget.value })}
        onKeyDown={press}
      />
      <div class="codex-line">
        <small>{hint}</small>
        {onEnd && (
          <button class="ghost codex-end" disabled={isSending} onClick={cancel}>
            Cancel
          </button>
        )}
        <button
          class={`primary ${onEnd ? "" : "codex-end"}`}
          disabled={isSending || isTooShort(text)}
          onClick={submit}
        >
          {words[isSending ? 1 : 0]}
        </button>
      </div>
    </>
  );
}

export function Composer({ thread, name }: { thread: CommentThread; name: string }) {
  const patch = useAnswer("", readPatch, [selectedId.value]);
  const { kind, id, draft } = thread;
  const insert = (addition: string) => {
    const { text } = draft.fields;
    draft.write({ text: text + (text && !text.endsWith(" ") ? " " : "") + addition });
  };
  return (
    <div class="codex-composer">
      <div class="codex-line">
        <small>
          Commenting as <b>{displayNameFromBattletag(battletag.value)}</b>
          {patch.value && ` · Patch ${patch.value}`}
        </small>
        <span class="codex-line codex-end">
          <button class="ghost" title="Insert map coordinates" onClick={() => insert("45.0, 52.0")}>
            + Coords
          </button>
          {kind !== "zone" && (
            <button
              class="ghost"
              title="Insert Codex entity tag"
              onClick={() => insert(`[${kind}=${id}${name && `:${name}`}]`)}
            >
              + Link Entry
            </button>
          )}
          <button class="ghost" title="Insert inline code" onClick={() => insert("`macro or command`")}>
            + Code
          </button>
        </span>
      </div>
      <Entry
        draft={draft}
        label="Your comment"
        placeholder="Share verified drop locations, spawn coordinates (e.g. 42.5, 68.1), quest chain notes, or mechanics…"
        deliver={(text) => thread.post(text, null)}
        words={["Post Comment", "Posting…"]}
        hint={
          <>
            Supports <code>42.5, 68.1</code> coords, <code>[item=19019]</code> links, <b>**bold**</b> and{" "}
            <code>&gt; quote</code>
          </>
        }
      />
    </div>
  );
}

export const SignInOffer = ({ kind, name }: { kind: string; name: string }) => (
  <div class="codex-line codex-composer">
    <span>
      Have verified coordinates, drop notes, or mechanics tips for {name ? <b>{name}</b> : `this ${kind}`}?
    </span>
    <button onClick={() => openAccountModal()}>
      <UserIcon />
      Sign in to Comment
    </button>
  </div>
);
