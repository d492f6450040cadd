import { expect, test } from "vitest";
import type { CodexComment } from "../src/bridge/codex";
import { commentLines } from "../src/pages/codex/comment-markup";
import { buildCommentTree, zoneEntityId, type CommentNode } from "../src/state/codex/comments";
import { FakeCore } from "./fake-core";
import { freshStores, later, settled } from "./interface";
import { processorTime } from "./processor-time";

const comment = (id: number, facts: Partial<CodexComment> = {}): CodexComment => ({
  id,
  parentId: null,
  authorUserId: 1,
  authorName: "A#1",
  authorBattletag: "A#1",
  body: "text",
  createdAt: id,
  updatedAt: id,
  score: 0,
  viewerVote: 0,
  ...facts,
});

test("a zone's thread has one number however the zone is written", () => {
  expect(["abc", " ABC "].map(zoneEntityId)).toEqual([220460165, 220460165]);
});

test("a hostile comment costs time that grows with its length alone", () => {
  for (const piece of ["[item=1:", "`", "**a", "1 ", "1,", "["]) {
    expect(
      processorTime(() => commentLines(piece.repeat(200_000 / piece.length))),
      piece,
    ).toBeLessThan(2000);
  }
});

test("replies lie below what they answer, and those to nothing or in a circle hold nobody up", () => {
  const shape = (nodes: CommentNode[]): unknown[] =>
    nodes.map(({ comment: { id }, children, descendantCount }) => [id, descendantCount, ...shape(children)]);
  const all = [
    comment(1, { score: 2 }),
    comment(2, { score: 2, isDeleted: true }),
    comment(3, { parentId: 1 }),
    comment(4, { parentId: 3 }),
    comment(5, { parentId: 99, score: 7 }),
    comment(6, { parentId: 6 }),
    comment(7, { parentId: 8 }),
    comment(8, { parentId: 7 }),
    comment(9, { parentId: 1 }),
  ];
  const first = [1, 3, [3, 1, [4, 0]], [9, 0]];
  expect(shape(buildCommentTree(all, "top"))).toEqual([[5, 0], first, [2, 0], [6, 0]]);
  expect(shape(buildCommentTree(all, "newest"))).toEqual([[6, 0], [5, 0], [2, 0], first]);
});

test("the light markup of comments", () => {
  const parts = (text: string) => commentLines(text)[0]!.parts.map((part) => `${part.type}:${part.text}`);
  const cases: [text: string, parts: string[]][] = [
    ["at 42.5, 68.1.", ["text:at ", "place:42.5, 68.1", "text:."]],
    ["5,7", ["place:5.0, 7.0"]],
    [
      "42.55, 68.12 and 105, 20 and 1.42, 68.1 and 20, 105",
      ["text:42.55, 68.12 and 105, 20 and 1.42, 68.1 and 20, 105"],
    ],
    ["[ITEM=19019: Sword ]x", ["entity:Sword", "text:x"]],
    ["[npc=7] `**a**` **b**", ["entity:npc #7", "text: ", "code:**a**", "text: ", "bold:b"]],
    ["[zone=7] ** **", ["text:[zone=7] ", "bold: "]],
  ];
  for (const [text, expected] of cases) expect(parts(text), text).toEqual(expected);
  expect(commentLines("a\n \n> b\n>c").map(({ type }) => type)).toEqual([
    "paragraph",
    "space",
    "quote",
    "quote",
  ]);
});

async function openThread(answers: FakeCore["answers"]) {
  const core = new FakeCore();
  core.answers.codex_fetch_json = () => ({
    comments: [comment(1, { score: 3 }), comment(2, { parentId: 1 })],
  });
  Object.assign(core.answers, answers);
  const stores = await freshStores(core);
  const user = { id: 1, bnetSub: "", battletag: "A#1", createdAt: 0 };
  stores.account.status.set({ loggedIn: true, user } as any);
  const { commentThread } = await import("../src/state/codex/comments");
  const thread = commentThread("item", 5);
  await thread.load();
  return { ...stores, thread };
}

test("a vote counts at once, the same arrow takes it back, and a refusal leaves things as they were", async () => {
  const refusal = later<unknown>();
  const { thread, toast } = await openThread({
    server_api_request: ({ body }) =>
      body.vote < 0 ? refusal.promise : { score: 3 + body.vote, viewerVote: body.vote },
  });
  const first = () => thread.comments.value[0]!;
  await thread.vote(first(), 1);
  await thread.vote(first(), 1);
  expect([first().score, first().viewerVote]).toEqual([3, 0]);
  const vote = thread.vote(first(), -1);
  expect([first().score, first().viewerVote]).toEqual([2, -1]);
  refusal.answer(Promise.reject("Too many votes."));
  await vote;
  expect([first().score, first().viewerVote, toast.error.value]).toEqual([3, 0, "Too many votes."]);
});

test("what is deleted stays as a place for its replies, and else goes", async () => {
  const { thread } = await openThread({
    server_api_request: ({ relPathAndQuery }) => ({ softDeleted: relPathAndQuery.endsWith("/1") }),
  });
  for (const one of thread.comments.value) await thread.remove(one);
  expect(thread.comments.value.map(({ id, isDeleted, authorName }) => [id, isDeleted, authorName])).toEqual([
    [1, true, "[deleted]"],
  ]);
});

test("a comment that is posted while the others are on their way hides none of them", async () => {
  const { thread, core } = await openThread({
    server_api_request: ({ body }) => comment(3, { body: body.body, parentId: body.parentId }),
    get_installed_patch: () => "12.1.0",
  });
  expect(await thread.post(" ab ", null)).toBe(false);
  const slow = later<unknown>();
  const { codex_fetch_json: atOnce } = core.answers;
  core.answers.codex_fetch_json = () => slow.promise;
  void thread.load();
  core.answers.codex_fetch_json = (args) => ({
    comments: [...(atOnce!(args) as { comments: CodexComment[] }).comments, comment(3)],
  });
  expect(await thread.post(" abc ", 1)).toBe(true);
  slow.answer({ comments: [] });
  await settled();
  expect(thread.comments.value.map(({ id }) => id)).toEqual([1, 2, 3]);
  expect(core.called("server_api_request")[0]!.body).toEqual({
    flavor: "retail",
    kind: "item",
    id: 5,
    body: "abc",
    parentId: 1,
    patchTag: "12.1.0",
  });
});
