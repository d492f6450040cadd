import { archiveOf, dateOf, findAddon, notesOf, patchesOf } from "./addons.mjs";

export default {
  "GET /v1/addon/:slug": ({ params, address }) => {
    const addon = findAddon("tukui", params.slug);
    if (!addon) return undefined;
    const [version] = addon.versions;
    return {
      id: -2,
      slug: addon.tukui,
      name: addon.name,
      author: addon.author,
      version,
      url: address("tukui", `/download/${addon.tukui}/${version}.zip`),
      web_url: `https://tukui.org/${addon.tukui}`,
      small_desc: addon.summary,
      changelog_url: address("tukui", `/v1/changelog/${addon.tukui}`),
      last_update: dateOf(addon, version).toISOString().slice(0, 10),
      patch: addon.flavors.map((flavor) => patchesOf({ ...addon, flavors: [flavor] }, version).at(-1).patch),
      directories: addon.folders,
    };
  },
  "GET /v1/changelog/:slug": ({ params }) => {
    const addon = findAddon("tukui", params.slug);
    const text = ({ version, notes }) =>
      `### Version ${version}\n\n${notes.map((note) => `* ${note}\n`).join("")}`;
    return addon && notesOf(addon).map(text).join("\n___\n\n");
  },
  "GET /download/:slug/:version.zip": ({ params }) => {
    const addon = findAddon("tukui", params.slug);
    return addon && archiveOf(addon, params.version);
  },
};
