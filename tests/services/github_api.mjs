import { addons, dateOf, findAddon, newestElsewhere, notesOf } from "./addons.mjs";
import { archivesOf } from "./github.mjs";
import { Reply, redirect } from "./reply.mjs";

// Old names of repositories keep working.
const renamed = { "DeadlyBossMods/DBM-Retail": "DeadlyBossMods/DeadlyBossMods" };

const repositories = addons.filter((addon) => addon.github);

function latestRelease({ params, address }) {
  const repository = `${params.owner}/${params.name}`;
  if (renamed[repository])
    return redirect(address("github_api", `/repos/${renamed[repository]}/releases/latest`));
  const addon = findAddon("github", repository);
  if (!addon) return undefined;
  const newest = newestElsewhere(addon);
  const { version, notes } = notesOf(addon).find((change) => change.version === newest);
  const asset = (name) => ({
    name,
    content_type: name.endsWith(".zip") ? "application/zip" : "application/json",
    browser_download_url: address(
      "github",
      `/${addon.github}/releases/download/${encodeURIComponent(version)}/${name}`,
    ),
  });
  return {
    tag_name: version,
    name: version,
    draft: false,
    prerelease: false,
    html_url: `https://github.com/${addon.github}/releases/tag/${version}`,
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

const hour = 3_600_000;
let answered = []; // when, in the last hour

/** Without an account there are 60 answers an hour. */
function limited(handle) {
  return (request) => {
    const now = Date.now();
    answered = answered.filter((time) => time > now - hour);
    if (answered.length < 60) {
      answered.push(now);
      return handle(request);
    }
    const reset = Math.ceil((answered[0] + hour) / 1000);
    return new Reply(
      403,
      { message: "API rate limit exceeded" },
      { "X-RateLimit-Remaining": "0", "X-RateLimit-Reset": String(reset) },
    );
  };
}

export default {
  "GET /repos/:owner/:name/releases/latest": limited(latestRelease),
  "GET /search/repositories": search,
};
