import { computed, signal } from "@preact/signals";
import type { CodexComment } from "../../bridge/codex";
import { desktopApi } from "../../bridge/desktop";
import { webApi } from "../../bridge/web";
import { loggedIn, openAccountModal } from "../account";
import { answer } from "../answer";
import { selected, serviceFlavor as flavor } from "../clients";
import { draftIn, type Draft } from "../drafts";
import { askFirst } from "../question";
import { attempt, showInfo } from "../toast";

/** Shorter comments are not accepted, because they say nothing useful. */
export const leastLetters = 3;
export const isTooShort = (text: string): boolean => text.trim().length < leastLetters;

/** A zone only has a name. The number of its thread is calculated from that name. */
export function zoneEntityId(name: string): number {
  let hash = 0x811c9dc5;
  const letters = name.trim().toLowerCase();
  for (let index = 0; index < letters.length; index++) {
    hash = Math.imul(hash ^ letters.charCodeAt(index), 16777619);
  }
  return hash >>> 1 || 1;
}

/** The version of the player's game; empty if it is not known. */
export const readPatch = async (): Promise<string> =>
  selected.value ? desktopApi.getInstalledPatch(selected.value).catch(() => "") : "";

// --- The tree of comments and their replies ---

export type CommentSort = "top" | "newest" | "oldest";

export interface CommentNode {
  comment: CodexComment;
  children: CommentNode[];
  /** The number of comments below this one. */
  descendantCount: number;
}

type Order = (one: CodexComment, other: CodexComment) => number;
const oldestFirst: Order = (one, other) => one.createdAt - other.createdAt || one.id - other.id;
const scoreOf = ({ score = 0 }: CodexComment): number => score;
const orders: Record<CommentSort, Order> = {
  oldest: oldestFirst,
  newest: (one, other) => oldestFirst(other, one),
  top: (one, other) =>
    scoreOf(other) - scoreOf(one) ||
    Number(one.isDeleted ?? false) - Number(other.isDeleted ?? false) ||
    other.createdAt - one.createdAt,
};

export function buildCommentTree(comments: readonly CodexComment[], sort: CommentSort): CommentNode[] {
  const ids = new Set(comments.map(({ id }) => id));
  const parentOf = ({ id, parentId }: CodexComment) =>
    parentId && parentId !== id && ids.has(parentId) ? parentId : null;
  const replies = new Map<number | null, CodexComment[]>();
  for (const comment of comments) {
    const parent = parentOf(comment);
    replies.set(parent, [...(replies.get(parent) ?? []), comment]);
  }
  // The tree is built from the top. So damaged data, in which two comments answer each other, cannot cause an endless
  // loop.
  const nodesOf = (parent: number | null, order: Order): CommentNode[] =>
    (replies.get(parent) ?? []).sort(order).map((comment) => {
      const children = nodesOf(comment.id, oldestFirst);
      const descendantCount = children.reduce((sum, child) => sum + 1 + child.descendantCount, 0);
      return { comment, children, descendantCount };
    });
  return nodesOf(null, orders[sort]);
}

// --- One thread ---

export type CommentDraft = Draft<{ text: string }>;

/**
 * The number of texts that were posted. Pages watch it, so that they show a new text that was still being sent when
 * they were opened.
 */
export const posted = signal(0);

const emptied = {
  isDeleted: true,
  authorUserId: 0,
  authorName: "[deleted]",
  authorBattletag: "[deleted]",
  body: "[Comment deleted by author]",
};

/** The comments on one entry. The entry's own record may already contain some of them. */
export function commentThread(kind: string, id: number, known: CodexComment[] = []) {
  const comments = answer(known);
  const count = computed(() => comments.value.filter(({ isDeleted }) => !isDeleted).length);

  const load = () => comments.ask(() => webApi.listCodexComments({ flavor: flavor.value, kind, id }));

  function changeShown(next: (comments: CodexComment[]) => CodexComment[]): void {
    const isCutShort = comments.loading.value;
    comments.set(next(comments.value));
    if (isCutShort) void load();
  }
  const changeOne = (changed: number, news: Partial<CodexComment>) =>
    changeShown((all) => all.map((one) => (one.id === changed ? { ...one, ...news } : one)));

  /** Returns whether the comment was posted. */
  async function post(text: string, parentId: number | null): Promise<boolean> {
    if (isTooShort(text)) return false;
    return attempt(async () => {
      const said = {
        flavor: flavor.value,
        kind,
        id,
        body: text.trim(),
        parentId,
        patchTag: await readPatch(),
      };
      const comment = await webApi.postCodexComment<CodexComment>(said);
      changeShown((all) => [...all, comment]);
      posted.value++;
      showInfo(parentId === null ? "Posted comment to Codex." : "Posted reply.");
    });
  }

  async function edit({ id: edited }: CodexComment, text: string): Promise<boolean> {
    if (isTooShort(text)) return false;
    return attempt(async () => {
      type Edited = Pick<CodexComment, "body" | "updatedAt">;
      const { body, updatedAt } = await webApi.editCodexComment<Edited>(edited, text.trim());
      changeOne(edited, { body, updatedAt });
      showInfo("Updated comment.");
    });
  }

  const remove = ({ id: removed }: CodexComment) =>
    attempt(async () => {
      const { softDeleted } = await webApi.deleteCodexComment<{ softDeleted?: boolean }>(removed);
      if (softDeleted) changeOne(removed, emptied);
      else changeShown((all) => all.filter((one) => one.id !== removed));
      showInfo("Comment deleted.");
    });

  const askToRemove = (comment: CodexComment): void =>
    askFirst({
      title: "Delete your comment?",
      text: "Nobody can read it any more, and it cannot be brought back. Replies to it stay.",
      answer: "Delete",
      run: () => remove(comment),
    });

  /** The vote is shown at once. Pressing the same arrow again takes it back. */
  async function vote(
    { id: voted, score = 0, viewerVote = 0 }: CodexComment,
    pressed: 1 | -1,
  ): Promise<void> {
    if (!loggedIn.value) return openAccountModal();
    const wished = pressed === viewerVote ? 0 : pressed;
    changeOne(voted, { score: score - viewerVote + wished, viewerVote: wished });
    await attempt(async () => {
      try {
        type Counted = Pick<CodexComment, "score" | "viewerVote">;
        const counted = await webApi.voteCodexComment<Counted>(voted, wished);
        changeOne(voted, { score: counted.score, viewerVote: counted.viewerVote });
      } catch (failure) {
        changeOne(voted, { score, viewerVote });
        throw failure;
      }
    });
  }

  const place = `comment ${flavor.value}:${kind}:${id}`;
  const draft: CommentDraft = draftIn(place, { text: "" });
  const replyTo = (comment: CodexComment): CommentDraft => draftIn(`${place}:${comment.id}`, { text: "" });
  const changeOf = (comment: CodexComment): CommentDraft =>
    draftIn(`${place}:${comment.id} changed`, { text: comment.body });
  return {
    kind,
    id,
    draft,
    replyTo,
    changeOf,
    comments,
    count,
    load,
    post,
    edit,
    remove,
    askToRemove,
    vote,
  };
}

export type CommentThread = ReturnType<typeof commentThread>;
