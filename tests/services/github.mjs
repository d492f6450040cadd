import { archiveOf, findAddon, flavors, interfacesOf, nameOfArchive, tagOf } from "./addons.mjs";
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
    flavors: (addon.atGithub ?? addon.flavors).filter(
      (name) => games.includes(name) && interfacesOf({ ...addon, flavors: [name] }, version).length > 0,
    ),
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
    metadata: games.map((name) => ({
      flavor: flavors[name].packager,
      interface: interfacesOf({ ...addon, flavors: [name] }, version)[0],
    })),
  })),
});

export default {
  // The real service also redirects every download.
  "GET /:owner/:name/releases/download/:tag/:file": ({ path, address }) =>
    redirect(address("github", `/stored${path}`)),
  "GET /stored/:owner/:name/releases/download/:tag/:file": ({ params }) => {
    const addon = findAddon("github", `${params.owner}/${params.name}`);
    const version = addon?.versions.find((one) => tagOf(addon, one) === params.tag);
    if (!version) return undefined;
    if (params.file === "release.json") return manifestOf(addon, version);
    const archive = archivesOf(addon, version).find(({ filename }) => filename === params.file);
    return archive && archiveOf({ ...addon, flavors: archive.flavors }, version);
  },
};
