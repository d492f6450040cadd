// Players' comments on the codex's entries. If a deleted comment has replies, only its text is removed.

import { Reply } from "./reply.mjs";

const player = { authorUserId: 1, authorName: "Tallow#1234", authorBattletag: "Tallow#1234" };
const refused = (status, error) => new Reply(status, { error }, { "Content-Type": "application/json" });
const now = () => Math.floor(Date.now() / 1000);

/** Comments by number. Each has the name of its thread. */
const comments = new Map();
const begun = new Set();
let latest = 0;

function add(thread, comment) {
  const id = ++latest;
  const fresh = {
    score: 0,
    viewerVote: 0,
    isDeleted: false,
    parentId: null,
    patchTag: "",
    createdAt: now(),
    ...comment,
  };
  comments.set(id, { thread, comment: { updatedAt: fresh.createdAt, ...fresh, id } });
  return comments.get(id).comment;
}

/** Every thread starts with two comments of other players. */
function begin(thread) {
  if (begun.has(thread)) return;
  begun.add(thread);
  const [first, second] = ["Maerwyn#2107", "Torgrimm#1188"].map((name, place) => ({
    authorUserId: place + 2,
    authorName: name,
    authorBattletag: name,
  }));
  const { id: parentId } = add(thread, {
    ...first,
    score: 14,
    createdAt: now() - 3 * 86400,
    patchTag: "1.60",
    body: "Seen most often around 42.5, 68.1, and **quickest** in a group.\n> Take the northern path.\nSee also [item=2589:Linen Cloth] and [npc=3975:Herod].",
  });
  add(thread, {
    ...second,
    parentId,
    score: 3,
    createdAt: now() - 7200,
    body: "Confirmed. `/way 42.5 68.1` leads there.",
  });
}

const threadOf = (flavor, kind, id) => `${flavor}/${kind}/${id}`;

/** The comments on an entry. */
export function commentsOn(flavor, kind, id) {
  const thread = threadOf(flavor, kind, id);
  begin(thread);
  return [...comments.values()].filter((one) => one.thread === thread).map(({ comment }) => comment);
}

function post({ body }) {
  const { flavor, kind, id, ...said } = JSON.parse(body);
  const comment = add(threadOf(flavor, kind, id), { ...player, score: 1, viewerVote: 1, ...said });
  return new Reply(201, comment, { "Content-Type": "application/json" });
}

/** Changes one comment, if it exists. */
const changing = (change) => (request) => {
  const found = comments.get(Number(request.params.id))?.comment;
  return found
    ? change(found, request.body.length ? JSON.parse(request.body) : {})
    : refused(404, "That comment is gone.");
};

function edit(comment, { body }) {
  if (comment.authorUserId !== player.authorUserId) return refused(403, "That comment is not yours.");
  Object.assign(comment, { body, updatedAt: now() + 1 });
  return { body, updatedAt: comment.updatedAt };
}

function vote(comment, { vote: viewerVote }) {
  comment.score += viewerVote - comment.viewerVote;
  comment.viewerVote = viewerVote;
  return { score: comment.score, viewerVote };
}

function remove(comment) {
  const softDeleted = [...comments.values()].some((one) => one.comment.parentId === comment.id);
  if (softDeleted)
    Object.assign(comment, { isDeleted: true, authorUserId: 0, authorName: "[deleted]", body: "" });
  else comments.delete(comment.id);
  return { softDeleted };
}

export const commentRoutes = (forPlayers) => ({
  "GET /api/v1/db/comments": ({ query }) => ({
    comments: commentsOn(query.get("flavor"), query.get("kind"), query.get("id")),
  }),
  "POST /api/v1/db/comments": forPlayers(post),
  "POST /api/v1/db/comments/:id/edit": forPlayers(changing(edit)),
  "POST /api/v1/db/comments/:id/vote": forPlayers(changing(vote)),
  "DELETE /api/v1/db/comments/:id": forPlayers(changing(remove)),
});
