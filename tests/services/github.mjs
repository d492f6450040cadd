import { archiveOf, findAddon, flavors, nameOfArchive } from "./addons.mjs";
import { redirect } from "./reply.mjs";

/** The list that the add-on packager attaches to each release. */
function manifestOf(addon, version) {
  const metadata = addon.flavors.map((name) => ({
    flavor: flavors[name].packager,
    interface: flavors[name].interface,
  }));
  const archive = (suffix, nolib) => ({
    name: addon.name,
    version,
    filename: nameOfArchive(addon, version + suffix),
    nolib,
    metadata,
  });
  return { releases: [archive("-nolib", true), archive("", false)] };
}

export default {
  // The real one also sends every download elsewhere.
  "GET /:owner/:name/releases/download/:version/:file": ({ path, address }) =>
    redirect(address("github", `/stored${path}`)),
  "GET /stored/:owner/:name/releases/download/:version/:file": ({ params }) => {
    const addon = findAddon("github", `${params.owner}/${params.name}`);
    if (!addon) return undefined;
    return params.file === "release.json"
      ? manifestOf(addon, params.version)
      : archiveOf(addon, params.version);
  },
};
