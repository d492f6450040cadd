import { useSignal, type Signal } from "@preact/signals";
import type { ComponentChildren } from "preact";
import { useLayoutEffect, useMemo, useRef } from "preact/hooks";
import type { CodexComment } from "../../bridge/codex";
import { flavorInfo } from "../../bridge/flavors";
import { displayNameFromBattletag } from "../../bridge/web";
import { relativeTime } from "../../format";
import { battletag, loggedIn, openAccountModal, userId } from "../../state/account";
import { serviceFlavor as flavor } from "../../state/clients";
import {
  buildCommentTree,
  commentThread,
  isTooShort,
  type CommentNode,
  type CommentSort,
  type CommentThread,
} from "../../state/codex/comments";
import { ItemLink } from "../../widgets/game/item";
import { SpellLink } from "../../widgets/game/spell";
import { UserIcon } from "../../widgets/icons";
import { Segmented } from "../../widgets/segmented";
import { commentLines, type CommentPart } from "./comment-text";
import { EntityLink } from "./links";

interface CodexCommentsProps {
  /** The kind of the entry; "zone" for a zone that is known by its name. */
  kind: string;
  id: number;
  name: string;
  /** What came with the entry's record. */
  known?: CodexComment[];
}

const sorts: [id: CommentSort, label: string][] = [
  ["top", "Top"],
  ["newest", "Newest"],
  ["oldest", "Oldest"],
];

/** What players say of an entry. */
export function CodexComments({ kind, id, name, known }: CodexCommentsProps) {
  const thread = useMemo(() => commentThread(kind, id, known), []);
  useLayoutEffect(() => void thread.load(), [userId.value]);
  const sort = useSignal<CommentSort>("top");
  const { comments } = thread;
  const tree = useMemo(() => buildCommentTree(comments.value, sort.value), [comments.value, sort.value]);
  return (
    <section id="codex-comments" class="tw-section-card" aria-label="Codex Discussion & Comments">
      <header>
        <div>
          <h2>
            Community Notes & Discussion{" "}
            <span class="pill">{comments.value.filter(({ isDeleted }) => !isDeleted).length}</span>
          </h2>
          {name && (
            <small>
              on {name} ({flavorInfo(flavor.value).shortLabel})
            </small>
          )}
        </div>
        <Segmented
          label="Sort comments"
          options={sorts}
          chosen={sort.value}
          onChoose={(by) => (sort.value = by)}
        />
      </header>
      {loggedIn.value ? <Composer thread={thread} name={name} /> : <SignInOffer kind={kind} name={name} />}
      {tree.length > 0 ? (
        tree.map((node) => <Comment key={node.comment.id} node={node} thread={thread} depth={0} />)
      ) : comments.loading.value ? (
        <p class="codex-note">Loading discussion threads…</p>
      ) : (
        <p class="codex-note">No community notes or threads yet. Start the first discussion above.</p>
      )}
    </section>
  );
}

const SignInOffer = ({ kind, name }: { kind: string; name: string }) => (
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

// --- Writing ---

interface EntryProps {
  text: Signal<string>;
  label: string;
  placeholder?: string;
  /** Says whether the text is where it belongs. */
  send: () => Promise<boolean>;
  /** The button's words, and those while the text is under way. */
  words: [send: string, sending: string];
  hint?: ComponentChildren;
  onCancel?: () => void;
}

/** A text on its way to the server. It stays until it has arrived. */
function Entry({ text, label, placeholder, send, words, hint, onCancel }: EntryProps) {
  const sending = useSignal(false);
  const field = useRef<HTMLTextAreaElement>(null);
  useLayoutEffect(() => {
    if (onCancel) field.current!.focus();
  }, []);
  const submit = async () => {
    if (sending.value || isTooShort(text.value)) return;
    sending.value = true;
    await send();
    sending.value = false;
  };
  const press = (event: KeyboardEvent) => {
    if (event.key === "Enter" && (event.ctrlKey || event.metaKey)) void submit();
    else if (event.key === "Escape" && onCancel) onCancel();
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

function Composer({ thread, name }: { thread: CommentThread; name: string }) {
  const { kind, id, draft: text } = thread;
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
          Commenting as <b>{displayNameFromBattletag(battletag.value)}</b> · Patch{" "}
          {flavorInfo(flavor.value).patchTag}
        </small>
        <button class="ghost codex-end" title="Insert map coordinates" onClick={() => insert("45.0, 52.0")}>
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
      </div>
      <Entry
        text={text}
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

// --- Reading ---

const deepest = 6;

const authorOf = ({ isDeleted, authorName, authorBattletag }: CodexComment): string =>
  isDeleted ? "[deleted]" : displayNameFromBattletag(authorName || authorBattletag);

interface CommentProps {
  node: CommentNode;
  thread: CommentThread;
  depth: number;
}

function Comment({ node, thread, depth }: CommentProps) {
  const { comment, children, descendantCount } = node;
  const isCollapsed = useSignal(false);
  const reply = useSignal("");
  const isReplying = useSignal(false);
  const isEditing = useSignal(false);
  const author = authorOf(comment);
  const isOwn = userId.value !== undefined && comment.authorUserId === userId.value;

  const toggleReply = () => {
    if (!loggedIn.value) return openAccountModal();
    reply.value = "";
    isReplying.value = !isReplying.value;
  };
  const sendReply = async () => {
    const isPosted = await thread.post(reply.value, comment.id);
    if (isPosted) isReplying.value = isCollapsed.value = false;
    return isPosted;
  };
  const collapse = children.length > 0 && (
    <button
      class="tw-text-link"
      aria-expanded={!isCollapsed.value}
      onClick={() => (isCollapsed.value = !isCollapsed.value)}
    >
      {isCollapsed.value ? `[+] ${descendantCount} ${descendantCount === 1 ? "reply" : "replies"}` : "[–]"}
    </button>
  );
  return (
    <article id={`comment-${comment.id}`} class={`codex-comment ${depth > 0 ? "reply" : ""}`}>
      <Votes comment={comment} thread={thread} />
      <div class="codex-comment-main">
        <Byline comment={comment} author={author} isOwn={isOwn}>
          {collapse}
        </Byline>
        {!isCollapsed.value && (
          <>
            {isEditing.value ? (
              <EditBox comment={comment} thread={thread} close={() => (isEditing.value = false)} />
            ) : (
              <CommentText comment={comment} />
            )}
            {!comment.isDeleted && (
              <div class="codex-line">
                <button class="ghost" onClick={toggleReply}>
                  Reply
                </button>
                {isOwn && !isEditing.value && (
                  <OwnActions
                    onEdit={() => (isEditing.value = true)}
                    onDelete={() => thread.remove(comment)}
                  />
                )}
              </div>
            )}
            {isReplying.value && (
              <Entry
                text={reply}
                label={`Reply to ${author}`}
                placeholder={`Reply to ${author}… (coords like 42.5, 68.1 and [item=19019] auto-link)`}
                send={sendReply}
                words={["Post Reply", "Posting…"]}
                hint="⌘/Ctrl + Enter to post"
                onCancel={toggleReply}
              />
            )}
            <Replies
              node={node}
              thread={thread}
              depth={depth}
              onCollapse={() => (isCollapsed.value = true)}
            />
          </>
        )}
      </div>
    </article>
  );
}

const OwnActions = ({ onEdit, onDelete }: { onEdit: () => void; onDelete: () => void }) => (
  <>
    <button class="ghost" onClick={onEdit}>
      Edit
    </button>
    <button class="ghost" onClick={onDelete}>
      Delete
    </button>
  </>
);

const Replies = ({ node, thread, depth, onCollapse }: CommentProps & { onCollapse: () => void }) =>
  node.children.length > 0 ? (
    <div class={depth < deepest ? "codex-replies" : ""}>
      <button
        class="codex-rail"
        title="Collapse thread"
        aria-label="Collapse thread"
        tabIndex={-1}
        onClick={onCollapse}
      />
      {node.children.map((child) => (
        <Comment key={child.comment.id} node={child} thread={thread} depth={depth + 1} />
      ))}
    </div>
  ) : null;

interface EditBoxProps {
  comment: CodexComment;
  thread: CommentThread;
  close: () => void;
}

function EditBox({ comment, thread, close }: EditBoxProps) {
  const text = useSignal(comment.body);
  const send = async () => {
    const isSaved = await thread.edit(comment, text.value);
    if (isSaved) close();
    return isSaved;
  };
  return (
    <Entry
      text={text}
      label="Your comment"
      send={send}
      words={["Save Changes", "Saving…"]}
      onCancel={close}
    />
  );
}

const arrows = [
  { pressed: 1, glyph: "▲", label: "Upvote", title: "Upvote helpful tip" },
  { pressed: -1, glyph: "▼", label: "Downvote", title: "Downvote inaccurate info" },
] as const;

function Votes({ comment, thread }: { comment: CodexComment; thread: CommentThread }) {
  const { score = 0, viewerVote = 0, isDeleted } = comment;
  const [up, down] = arrows.map(({ pressed, glyph, label, title }) => (
    <button
      key={label}
      class={`ghost ${viewerVote === pressed ? "active" : ""}`}
      title={title}
      aria-label={label}
      aria-pressed={viewerVote === pressed}
      disabled={isDeleted}
      onClick={() => thread.vote(comment, pressed)}
    >
      {glyph}
    </button>
  ));
  return (
    <div class="codex-votes">
      {up}
      <b class={score > 0 ? "codex-good" : score < 0 ? "codex-bad" : ""}>{score}</b>
      {down}
    </div>
  );
}

interface BylineProps {
  comment: CodexComment;
  author: string;
  isOwn: boolean;
  children: ComponentChildren;
}

function Byline({ comment, author, isOwn, children }: BylineProps) {
  const { id, patchTag, createdAt, updatedAt, isDeleted } = comment;
  const jump = (event: MouseEvent) => {
    event.preventDefault();
    document.getElementById(`comment-${id}`)?.scrollIntoView({ block: "center" });
  };
  return (
    <div class="codex-line codex-byline">
      <b class={isOwn ? "codex-gold" : ""}>{author}</b>
      {!isDeleted && <small>Patch {patchTag || flavorInfo(flavor.value).patchTag}</small>}
      <a href={`#comment-${id}`} onClick={jump}>
        <small>{relativeTime(createdAt)}</small>
      </a>
      {!isDeleted && updatedAt > createdAt && <small>(edited)</small>}
      {children}
    </div>
  );
}

function CommentText({ comment: { body, isDeleted } }: { comment: CodexComment }) {
  if (isDeleted) return <p class="codex-note">[Comment deleted by author]</p>;
  return (
    <div class="codex-text">
      {commentLines(body).map(({ type, parts }, index) => {
        if (type === "space") return <div key={index} class="codex-space" />;
        const drawn = parts.map((part, place) => <Part key={place} part={part} />);
        return type === "quote" ? <blockquote key={index}>{drawn}</blockquote> : <p key={index}>{drawn}</p>;
      })}
    </div>
  );
}

function Part({ part }: { part: CommentPart }) {
  switch (part.type) {
    case "code":
      return <code class="tw-cmt-inline-code">{part.text}</code>;
    case "bold":
      return <strong>{part.text}</strong>;
    case "place":
      return (
        <span class="tw-codex-chip codex-place" title="Map coordinates">
          {part.text}
        </span>
      );
    case "entity":
      return <EntityChip part={part} />;
    default:
      return <>{part.text}</>;
  }
}

/** Named by its label until the entry itself is read. */
function EntityChip({ part: { kind, id, text, label } }: { part: Extract<CommentPart, { type: "entity" }> }) {
  if (id <= 0) return <span class="tw-cmt-entity-chip">[{text}]</span>;
  const known = { flavor: flavor.value, showIcon: true, iconSize: 16 };
  return (
    <EntityLink class="tw-cmt-entity-chip" to={{ kind, id }}>
      {kind === "item" ? (
        <ItemLink itemId={id} seed={label ? { name: label } : {}} {...known} />
      ) : kind === "spell" ? (
        <SpellLink spellId={id} seedName={label} {...known} />
      ) : (
        `[${text}]`
      )}
    </EntityLink>
  );
}
