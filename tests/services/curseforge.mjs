import {
  addons,
  dateOf,
  findAddon,
  fingerprintOf,
  flavors,
  foldersIn,
  logoOf,
  nameOfArchive,
  notesOf,
  patchesOf,
  screenshotOf,
} from "./addons.mjs";
import { Reply } from "./reply.mjs";

/** A complete key contains "key" here. If a player copied only a part of the key, it is missing. */
export const isKey = (text) => /key/.test(text ?? "");

const projects = () => addons.filter((addon) => addon.curseforge);

const categories = [
  [1001, "Chat"],
  [1002, "Auction & Economy"],
  [1004, "PvP"],
  [1009, "Bags & Inventory"],
  [1011, "Map & Minimap"],
  [1013, "Quests"],
  [1014, "Boss Encounters"],
  [1016, "Unit Frames"],
  [1017, "UI & Misc"],
  [1018, "Action Bars"],
  [1019, "Combat"],
];

/** Most projects are in several categories. */
const categoriesOf = ({ category, alsoIn = [] }) =>
  categories.filter(([, name]) => [category, ...alsoIn].includes(name));

/** The service gives the game versions of a file in no order. */
const gameVersionsOf = (addon, version) =>
  [...addon.flavors].reverse().flatMap((flavor) => patchesOf({ ...addon, flavors: [flavor] }, version));

// The newest version of a project has the highest file id.
const fileId = (addon, version) =>
  addon.curseforge * 100 + addon.versions.length - addon.versions.indexOf(version);
export const versionOf = (addon, id) =>
  addon.versions.find((version) => String(fileId(addon, version)) === id);

const releaseType = (addon, version) => (addon.betas?.includes(version) ? 2 : addon.channel);

/** Some projects contain the files of another author, without any change. */
const madeBy = (addon) => (addon.copies ? findAddon("name", addon.copies) : addon);

/** For some files, the service sends null in place of lists. */
function fileOf(addon, version, address) {
  const id = fileId(addon, version);
  const fileName = nameOfArchive(addon, version);
  return {
    id,
    gameId: 1,
    modId: addon.curseforge,
    isAvailable: true,
    displayName: `${addon.name} ${version}`,
    fileName,
    releaseType: releaseType(addon, version),
    fileDate: dateOf(addon, version).toISOString(),
    downloadUrl: addon.distribution
      ? address("curseforge_files", `/files/${id}/${encodeURIComponent(fileName)}`, "edge")
      : null,
    gameVersions: gameVersionsOf(addon, version).map(({ patch }) => patch),
    // The real answers often contain the same dependency twice.
    dependencies: addon.hasNoLists
      ? null
      : (addon.needs ?? []).flatMap((modId) => [
          { modId, relationType: 3 },
          { modId, relationType: 3 },
        ]),
    modules: addon.hasNoLists
      ? null
      : foldersIn(addon, version).map((folder) => ({
          name: folder,
          fingerprint: fingerprintOf(madeBy(addon), version, folder),
        })),
  };
}

const indexesOf = (addon) =>
  addon.versions.flatMap((version) =>
    gameVersionsOf(addon, version).map(({ patch: gameVersion, flavor }) => ({
      gameVersion,
      fileId: fileId(addon, version),
      filename: nameOfArchive(addon, version),
      releaseType: releaseType(addon, version),
      gameVersionTypeId: flavors[flavor].type,
      modLoader: null,
    })),
  );

function modOf(addon, address) {
  return {
    id: addon.curseforge,
    gameId: 1,
    name: addon.name,
    slug: addon.slug,
    links: {
      websiteUrl: `https://www.curseforge.com/wow/addons/${addon.slug}`,
      wikiUrl: "",
      issuesUrl: null,
      sourceUrl: addon.github ? `https://github.com/${addon.github}` : null,
    },
    summary: addon.summary,
    status: 4,
    downloadCount: addon.downloads,
    categories: categoriesOf(addon).map(([id, name]) => ({ id, gameId: 1, name })),
    authors: [{ id: addon.curseforge + 7, name: addon.author }],
    logo: { id: 1, title: "", thumbnailUrl: logoOf(addon), url: logoOf(addon) },
    screenshots:
      addon.downloads > 2e7
        ? [{ title: `${addon.name} in a raid`, thumbnailUrl: null, url: screenshotOf(addon) }]
        : null,
    mainFileId: fileId(addon, addon.versions[0]),
    latestFiles: [fileOf(addon, addon.versions[0], address)],
    latestFilesIndexes: indexesOf(addon),
    dateModified: dateOf(addon, addon.versions[0]).toISOString(),
    allowModDistribution: addon.distribution,
    isFeatured: addon.downloads > 2e8,
  };
}

const order = {
  3: (one, other) => dateOf(other, other.versions[0]) - dateOf(one, one.versions[0]),
  4: (one, other) => one.name.localeCompare(other.name),
};
const byDownloads = (one, other) => other.downloads - one.downloads;

function search({ query, address }) {
  const words = (query.get("searchFilter") ?? "").toLowerCase().split(/\s+/).filter(Boolean);
  const type = Number(query.get("gameVersionTypeId") ?? 0);
  // An add-on must be in all of these categories.
  const wanted = [query.get("categoryId"), ...(query.get("categoryIds") ?? "").split(/[[\],]/)]
    .filter(Boolean)
    .map(Number);
  const found = projects()
    .filter((addon) => !query.has("slug") || addon.slug === query.get("slug"))
    .filter((addon) =>
      words.every((word) => `${addon.name} ${addon.summary} ${addon.author}`.toLowerCase().includes(word)),
    )
    .filter((addon) => !type || addon.flavors.some((flavor) => flavors[flavor].type === type))
    .filter((addon) => wanted.every((id) => categoriesOf(addon).some(([own]) => own === id)))
    .sort(order[query.get("sortField")] ?? byDownloads);
  const index = Number(query.get("index") ?? 0);
  const pageSize = Number(query.get("pageSize") ?? 50);
  if (wanted.length > 10 || pageSize > 50 || index + pageSize > 10_000) return new Reply(400, "");
  const page = found.slice(index, index + pageSize);
  return {
    data: page.map((addon) => modOf(addon, address)),
    pagination: { index, pageSize, resultCount: page.length, totalCount: found.length },
  };
}

function matches({ body, address }) {
  const asked = new Set(JSON.parse(body).fingerprints);
  const exactMatches = projects().flatMap((addon) =>
    addon.versions
      .map((version) => fileOf(addon, version, address))
      .filter((file) => file.modules?.some(({ fingerprint }) => asked.has(fingerprint)))
      .map((file) => ({
        id: addon.curseforge,
        file,
        latestFiles: [fileOf(addon, addon.versions[0], address)],
      })),
  );
  return {
    data: {
      isCacheBuilt: true,
      exactMatches,
      exactFingerprints: [],
      partialMatches: [],
      partialMatchFingerprints: {},
    },
  };
}

function changelog({ addon, params }) {
  const change = notesOf(addon).find(({ version }) => version === versionOf(addon, params.file));
  return (
    change && {
      data: `<h2>${change.version}</h2><ul>${change.notes.map((note) => `<li>${note}</li>`).join("")}</ul>`,
    }
  );
}

/** How many requests are answered before it refuses more for a while. The real number is not known, so tests set it. */
export const patience = { left: Infinity };

/**
 * Answers only requests with a complete key. The real service refuses a wrong key and too many requests in the same
 * way.
 */
const withKey = (handle) => (request) => {
  if (!isKey(request.headers["x-api-key"])) return new Reply(403, "");
  if (patience.left <= 0) return new Reply(403, "Request blocked");
  patience.left -= 1;
  return handle(request);
};

/** For the routes of a single project. */
const ofProject = (handle) =>
  withKey((request) => {
    const addon = findAddon("curseforge", request.params.id);
    return addon && handle({ ...request, addon });
  });

const description = ({ name, summary }) =>
  `<p><strong>${name}</strong></p><p>${summary}</p><h3>Getting started</h3><ul><li>Install it and log in.</li>` +
  `<li>Open the settings from the game menu under <em>Options, AddOns</em>.</li></ul>`;

export default {
  "GET /v1/games/1/version-types": withKey(() => ({
    data: Object.values(flavors).map(({ type, slug }) => ({
      id: type,
      gameId: 1,
      name: slug,
      slug,
      status: 1,
    })),
  })),
  "GET /v1/mods/search": withKey(search),
  "GET /v1/mods/:id": ofProject(({ addon, address }) => ({ data: modOf(addon, address) })),
  "GET /v1/mods/:id/description": ofProject(({ addon }) => ({ data: description(addon) })),
  "GET /v1/mods/:id/files/:file": ofProject(({ addon, params, address }) => {
    const version = versionOf(addon, params.file);
    return version && { data: fileOf(addon, version, address) };
  }),
  "GET /v1/mods/:id/files/:file/changelog": ofProject(changelog),
  "POST /v1/mods": withKey(({ body, address }) => {
    const { modIds } = JSON.parse(body);
    return {
      data: projects()
        .filter(({ curseforge }) => modIds.includes(curseforge))
        .map((addon) => modOf(addon, address)),
    };
  }),
  "POST /v1/fingerprints/1": withKey(matches),
};
