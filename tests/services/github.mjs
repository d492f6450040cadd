import { archiveOf, findAddon, flavors, nameOfArchive } from "./addons.mjs";
import { redirect } from "./reply.mjs";

/**
 * The files of a release. Like many real ones, it has an archive for Classic Era first, and then one for all other
 * games. Some authors have stopped publishing for a game for which CurseForge still has an old file; `atGithub` has the
 * other games.
 */
export function archivesOf(addon, version) {
  const archive = (suffix, games, nolib = false) => ({
    filename: nameOfArchive(addon, version + suffix),
    nolib,
    flavors: (addon.atGithub ?? addon.flavors).filter((name) => games.includes(name)),
  });
  if (addon.oneFile) return [archive("", Object.keys(flavors))];
  const others = Object.keys(flavors).filter((name) => name !== "classic_era");
  return [archive("-classic", ["classic_era"]), archive("-nolib", others, true), archive("", others)].filter(
    (archive) => archive.flavors.length > 0,
  );
}

/** The list of archives that the add-on packager adds to each release. */
const manifestOf = (addon, version) => ({
  releases: archivesOf(addon, version).map(({ filename, nolib, flavors: games }) => ({
    name: addon.name,
    version,
    filename,
    nolib,
    metadata: games.map((name) => ({ flavor: flavors[name].packager, interface: flavors[name].interface })),
  })),
});

export default {
  // The real service also redirects every download.
  "GET /:owner/:name/releases/download/:version/:file": ({ path, address }) =>
    redirect(address("github", `/stored${path}`)),
  "GET /stored/:owner/:name/releases/download/:version/:file": ({ params }) => {
    const addon = findAddon("github", `${params.owner}/${params.name}`);
    if (!addon) return undefined;
    if (params.file === "release.json") return manifestOf(addon, params.version);
    const archive = archivesOf(addon, params.version).find(({ filename }) => filename === params.file);
    return archive && archiveOf({ ...addon, flavors: archive.flavors }, params.version);
  },
};
