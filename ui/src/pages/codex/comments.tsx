import { useSignal } from "@preact/signals";
import type { ComponentChildren } from "preact";
import { useLayoutEffect, useMemo } from "preact/hooks";
import type { CodexComment } from "../../bridge/codex";
import { flavorInfo } from "../../bridge/flavors";
import { displayNameFromBattletag } from "../../bridge/web";
import { relativeTime } from "../../format";
import { loggedIn, openAccountModal, userId } from "../../state/account";
import { serviceFlavor as flavor } from "../../state/clients";
import {
  buildCommentTree,
  commentThread,
  posted,
  type CommentDraft,
  type CommentNode,
  type CommentSort,
  type CommentThread,
} from "../../state/codex/comments";
import { Segmented } from "../../widgets/segmented";
import { Composer, Entry, SignInOffer } from "./comment-composer";
import { CommentText } from "./comment-text";

interface CodexCommentsProps {
  /** The kind of the entry, or "zone" for a zone that only has a name. */
  kind: string;
  id: number;
  name: string;
  /** Comments that are already in the entry's record. */
  known?: CodexComment[];
  /** The comments, if the page uses them for something else, too. */
  thread?: CommentThread;
}

const sorts: [id: CommentSort, label: string][] = [
  ["top", "Top"],
  ["newest", "Newest"],
  ["oldest", "Oldest"],
];

/** Players' comments on an entry. */
export function CodexComments({ kind, id, name, known, thread: own }: CodexCommentsProps) {
  const thread = useMemo(() => own ?? commentThread(kind, id, known), []);
  useLayoutEffect(() => void thread.load(), [userId.value, posted.value]);
  const sort = useSignal<CommentSort>("top");
  const { comments } = thread;
  const tree = useMemo(() => buildCommentTree(comments.value, sort.value), [comments.value, sort.value]);
  return (
    <section id="codex-comments" class="tw-section-card" aria-label="Codex Discussion & Comments">
      <header>
        <div>
          <h2>
            Community Notes & Discussion <span class="pill">{thread.count}</span>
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

const deepest = 6;

const authorOf = ({ isDeleted, authorName, authorBattletag }: CodexComment): string =>
  isDeleted ? "[deleted]" : displayNameFromBattletag(authorName || authorBattletag);

interface CommentProps {
  node: CommentNode;
  thread: CommentThread;
  depth: number;
}

/** A field for a text about a comment. Until the player opens or closes it, it is open if it has an unfinished text. */
function useText(draft: CommentDraft) {
  const chosen = useSignal<boolean | null>(null);
  const begin = () => void (chosen.value = true);
  const end = () => void (chosen.value = false);
  return { draft, isOpen: chosen.value ?? draft.isWritten, begin, end };
}

function Comment({ node, thread, depth }: CommentProps) {
  const { comment, children, descendantCount } = node;
  const isCollapsed = useSignal(false);
  const reply = useText(thread.replyTo(comment));
  const change = useText(thread.changeOf(comment));
  const author = authorOf(comment);
  const isOwn = userId.value !== undefined && comment.authorUserId === userId.value;

  // An unfinished text stays stored.
  const toggleReply = () => {
    if (reply.isOpen) reply.end();
    else if (loggedIn.value) reply.begin();
    else openAccountModal();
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
            {change.isOpen ? (
              <Entry
                draft={change.draft}
                label="Your comment"
                deliver={(text) => thread.edit(comment, text)}
                words={["Save Changes", "Saving…"]}
                onEnd={change.end}
              />
            ) : (
              <CommentText comment={comment} />
            )}
            {!comment.isDeleted && (
              <div class="codex-line">
                <button class="ghost" aria-expanded={reply.isOpen} onClick={toggleReply}>
                  Reply
                </button>
                {isOwn && !change.isOpen && (
                  <OwnActions onEdit={change.begin} onDelete={() => thread.askToRemove(comment)} />
                )}
              </div>
            )}
            {reply.isOpen && (
              <Entry
                draft={reply.draft}
                label={`Reply to ${author}`}
                placeholder={`Reply to ${author}… (coords like 42.5, 68.1 and [item=19019] auto-link)`}
                deliver={(text) => thread.post(text, comment.id)}
                words={["Post Reply", "Posting…"]}
                hint="⌘/Ctrl + Enter to post"
                onEnd={reply.end}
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
      {!isDeleted && patchTag && <small>Patch {patchTag}</small>}
      <a href={`#comment-${id}`} onClick={jump}>
        <small>{relativeTime(createdAt)}</small>
      </a>
      {!isDeleted && updatedAt > createdAt && <small>(edited)</small>}
      {children}
    </div>
  );
}
