import { addons, dateOf, findAddon, newestElsewhere, notesOf, tagOf } from "./addons.mjs";
import { archivesOf } from "./github.mjs";
import { Reply, redirect } from "./reply.mjs";

// After a repository was renamed, its old name still works.
const renamed = { "oakenshade/old-ledger": "oakenshade/rested-ledger" };

const repositories = addons.filter((addon) => addon.github);

/** The latest release, or the one with the given tag. */
function release({ params, address }) {
  const repository = `${params.owner}/${params.name}`;
  if (renamed[repository])
    return redirect(address("github_api", `/repos/${renamed[repository]}/releases/latest`));
  const addon = findAddon("github", repository);
  if (!addon) return undefined;
  const wanted = params.tag ?? tagOf(addon, newestElsewhere(addon));
  const change = notesOf(addon).find(({ version }) => tagOf(addon, version) === wanted);
  if (!change) return undefined;
  const { version, notes } = change;
  const tag = tagOf(addon, version);
  const asset = (name) => ({
    name,
    content_type: name.endsWith(".zip") ? "application/zip" : "application/json",
    browser_download_url: address(
      "github",
      `/${addon.github}/releases/download/${encodeURIComponent(tag)}/${name}`,
    ),
  });
  return {
    tag_name: tag,
    name: version,
    draft: false,
    prerelease: false,
    html_url: `https://github.com/${addon.github}/releases/tag/${tag}`,
    published_at: dateOf(addon, version).toISOString(),
    body: `## ${version}\r\n\r\n${notes.map((note) => `- ${note}`).join("\r\n")}`,
    assets: [...archivesOf(addon, version).map(({ filename }) => filename), "release.json"].map(asset),
  };
}

function search({ query }) {
  const words = query
    .get("q")
    .toLowerCase()
    .split(/\s+/)
    .filter((word) => word && !word.startsWith("topic:"));
  const found = repositories
    .filter((addon) =>
      words.every((word) => `${addon.github} ${addon.name} ${addon.summary}`.toLowerCase().includes(word)),
    )
    .sort((one, other) => other.downloads - one.downloads);
  return {
    total_count: found.length,
    incomplete_results: false,
    items: found.slice(0, Number(query.get("per_page") ?? 30)).map((addon) => ({
      full_name: addon.github,
      name: addon.github.split("/")[1],
      description: addon.summary,
      html_url: `https://github.com/${addon.github}`,
      stargazers_count: Math.ceil(addon.downloads / 90_000),
      pushed_at: dateOf(addon, addon.versions[0]).toISOString(),
      owner: { login: addon.github.split("/")[0], avatar_url: null },
    })),
  };
}

const minute = 60_000;
const hour = 60 * minute;
const mostInAnHour = 60;
const mostInABurst = 40;
let answered = []; // the times of the answers in the last hour
let quietUntil = 0;

/** Lets a test move the time on. */
export const clock = { ahead: 0 };

/**
 * Without an account, GitHub gives 60 answers an hour. Answers for unchanged or unknown repositories count, too. If a
 * program asks very fast, it is refused earlier, but only has to wait for a minute.
 */
function limited(handle) {
  return (request) => {
    const now = Date.now() + clock.ahead;
    answered = answered.filter((time) => time > now - hour);
    const left = mostInAnHour - answered.length;
    const limits = {
      "X-RateLimit-Remaining": String(left),
      "X-RateLimit-Reset": String(Math.ceil(((answered[0] ?? now) + hour) / 1000)),
    };
    const refuse = (message) => new Reply(403, { message }, limits);
    if (left === 0) return refuse("API rate limit exceeded");
    const burst = answered.filter((time) => time > now - minute / 6).length;
    if (burst >= mostInABurst) quietUntil = now + minute;
    if (now < quietUntil) return refuse("You have exceeded a secondary rate limit");
    answered.push(now);
    return handle(request);
  };
}

export default {
  "GET /repos/:owner/:name/releases/latest": limited(release),
  "GET /repos/:owner/:name/releases/tags/:tag": limited(release),
  "GET /search/repositories": search,
};
