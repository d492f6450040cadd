// The Tallowick server's copy of the CurseForge search. It needs no key, but has fewer fields and its own names for the
// flavors.

import { addons, dateOf, logoOf, nameOfArchive, patchesOf } from "./addons.mjs";

const codes = { mop_classic: "classic", tbc_classic: "classic_anniversary" };

const mirrored = (addon, flavor) => ({
  id: addon.curseforge,
  name: addon.name,
  slug: addon.slug,
  summary: addon.summary,
  downloadCount: addon.downloads,
  authors: [{ name: addon.author }],
  categories: [{ id: 1, name: addon.category, slug: "any" }],
  logo: { thumbnailUrl: logoOf(addon) },
  links: null,
  dateModified: dateOf(addon, addon.versions[0]).toISOString(),
  latestFilesIndexes: patchesOf({ ...addon, flavors: [flavor] }, addon.versions[0]).map(({ patch }) => ({
    gameVersion: patch,
    fileId: addon.curseforge * 100 + addon.versions.length,
    filename: nameOfArchive(addon, addon.versions[0]),
    releaseType: addon.channel,
  })),
  searchScore: 0.75,
  provider: "curseforge",
  mirrored: true,
});

function search({ query }) {
  const code = query.get("flavor") ?? "retail";
  const flavor = codes[code] ?? code;
  const words = (query.get("searchFilter") ?? "").toLowerCase().split(/\s+/).filter(Boolean);
  const found = addons
    .filter((addon) => addon.curseforge && addon.flavors.includes(flavor))
    .filter((addon) => words.every((word) => `${addon.name} ${addon.summary}`.toLowerCase().includes(word)))
    .sort((one, other) => other.downloads - one.downloads)
    .slice(Number(query.get("index")), Number(query.get("index")) + Number(query.get("pageSize")))
    .map((addon) => mirrored(addon, flavor));
  // The real copy has such incomplete projects, too.
  return { data: [...found, { id: 1, name: "Half Mirrored", slug: "half-mirrored", summary: null }] };
}

export default { "GET /api/v1/cf/mods/search": search };
