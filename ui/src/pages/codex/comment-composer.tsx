import type { ComponentChildren } from "preact";
import { useLayoutEffect, useRef } from "preact/hooks";
import { displayNameFromBattletag } from "../../bridge/web";
import { battletag, openAccountModal } from "../../state/account";
import { selectedId } from "../../state/clients";
import { isTooShort, readPatch, type CommentThread, type Draft } from "../../state/codex/comments";
import { during } from "../../state/work";
import { UserIcon } from "../../widgets/icons";
import { useAnswer } from "../../widgets/use-answer";

interface EntryProps {
  draft: Draft;
  label: string;
  placeholder?: string;
  /** Says whether the text is where it belongs. */
  send: () => Promise<boolean>;
  /** The button's words, and those while the text is under way. */
  words: [send: string, sending: string];
  hint?: ComponentChildren;
  onCancel?: () => void;
  /** What stood there before anything was written: Escape cancels nothing else. */
  before?: string;
}

/** A text on its way to the server. It stays until it has arrived. */
export function Entry({ draft, label, placeholder, send, words, hint, onCancel, before = "" }: EntryProps) {
  const { text, sending } = draft;
  const field = useRef<HTMLTextAreaElement>(null);
  useLayoutEffect(() => {
    if (onCancel) field.current!.focus();
  }, []);
  const submit = async () => {
    if (!isTooShort(text.value)) await during(sending, true, send);
  };
  const press = (event: KeyboardEvent) => {
    if (event.key === "Enter" && (event.ctrlKey || event.metaKey)) void submit();
    else if (event.key === "Escape" && onCancel && text.value === before) onCancel();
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
        readOnly={sending.value}
        onInput={(event) => (text.value = event.currentTarget.value)}
        onKeyDown={press}
      />
      <div class="codex-line">
        <small>{hint}</small>
        {onCancel && (
          <button class="ghost codex-end" onClick={onCancel}>
            Cancel
          </button>
        )}
        <button
          class={`primary ${onCancel ? "" : "codex-end"}`}
          disabled={sending.value || isTooShort(text.value)}
          onClick={submit}
        >
          {words[sending.value ? 1 : 0]}
        </button>
      </div>
    </>
  );
}

export function Composer({ thread, name }: { thread: CommentThread; name: string }) {
  const patch = useAnswer("", readPatch, [selectedId.value]);
  const { kind, id, draft } = thread;
  const { text } = draft;
  const insert = (addition: string) => {
    const before = text.value;
    text.value = before + (before && !before.endsWith(" ") ? " " : "") + addition;
  };
  const send = async () => {
    const isPosted = await thread.post(text.value, null);
    if (isPosted) text.value = "";
    return isPosted;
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
        send={send}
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
