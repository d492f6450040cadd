// The add-ons in the stand-in catalogues and in the sample game. Their files are made when somebody asks for them, and
// are always the same.

import { readFileSync } from "node:fs";

import { zip } from "./zip.mjs";

/**
 * The flavors' names in the game and in each catalogue. `before` is the last patch, for which most files are made as
 * well.
 */
export const flavors = {
  retail: {
    version: "12.1.5",
    before: "12.0.7",
    interface: 120107,
    type: 517,
    slug: "wow_retail",
    packager: "mainline",
  },
  classic: {
    version: "5.5.4",
    before: "5.5.3",
    interface: 50504,
    type: 79434,
    slug: "wow_mists",
    packager: "mists",
  },
  classic_era: {
    version: "1.15.9",
    before: "1.15.8",
    interface: 11509,
    type: 67408,
    slug: "wow_classic",
    packager: "classic",
  },
  classic_anniversary: {
    version: "2.5.6",
    before: "2.5.5",
    interface: 20506,
    type: 73246,
    slug: "wow_bcc",
    packager: "bcc",
  },
  forever: {
    version: "1.60.1",
    before: "1.60.0",
    interface: 16001,
    type: 88568,
    slug: "wow_forever",
    packager: "forever",
  },
};

/** Patches before these ones, such as "4.4.2", were those of the same client in an earlier game. */
const gameOfPatch = (patch) => {
  const [major, minor] = patch.split(".").map(Number);
  if (major === 1) return minor < 60 ? "classic_era" : "forever";
  return major === 2 ? "classic_anniversary" : major < 6 ? "classic" : "retail";
};
const numberOfPatch = (patch) => patch.split(".").reduce((number, piece) => number * 100 + Number(piece), 0);

const defaults = {
  folders: [],
  versions: [],
  flavors: Object.keys(flavors),
  lines: 400,
  distribution: true,
  channel: 1,
  numbered: true,
  versioned: true,
  tocs: {},
  mark: "",
};

/** The newest version comes first. `lines` is the size of the code, for downloads that take a while. */
export const complete = (addon) => ({
  ...defaults,
  ...addon,
  slug: addon.name
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, "-")
    .replace(/^-|-$/g, ""),
});

/** A test may add more add-ons, and new versions of these. */
export const addons = JSON.parse(readFileSync(new URL("addons.json", import.meta.url))).map(complete);

export const findAddon = (key, value) => addons.find((addon) => String(addon[key]) === String(value));

/**
 * The patches for which a version was made, and their games. Most files are for today's games. If an author has stopped
 * long ago, `madeFor` has the last patches of that time.
 */
export const patchesOf = (addon, version) =>
  addon.flavors.flatMap((flavor) => {
    const old = addon.madeFor?.[version]?.filter((patch) => gameOfPatch(patch) === flavor);
    return (old ?? [flavors[flavor].before, flavors[flavor].version]).map((patch) => ({ patch, flavor }));
  });

/** The numbers for the `.toc` files. */
export const interfacesOf = (addon, version) =>
  addon.madeFor?.[version]
    ? patchesOf(addon, version).map(({ patch }) => numberOfPatch(patch))
    : addon.flavors.map((flavor) => flavors[flavor].interface);

/** Authors add, rename and remove folders. If a version has other folders than the newest one, `foldersOf` has them. */
export const foldersIn = (addon, version) => addon.foldersOf?.[version] ?? addon.folders;

/** The newest version outside CurseForge. Some authors publish there later, or no longer. */
export const newestElsewhere = (addon) => addon.elsewhere ?? addon.versions[0];
/** What GitHub calls a release. */
export const tagOf = (addon, version) => addon.tags?.[version] ?? version;
export const nameOfArchive = (addon, version) => `${addon.folders[0]}-${version}.zip`;

/** Dates count back from the end of 2026, so that newer versions have later dates. */
export const dateOf = (addon, version) =>
  new Date(
    Date.UTC(2026, 11, 30, 18, 5) -
      (addon.versions.indexOf(version) * 17 + (addon.name.length % 23)) * 86_400_000,
  );

const numbersOf = ({ curseforge, wowinterface }) => [
  ...(curseforge ? [`## X-Curse-Project-ID: ${curseforge}`] : []),
  ...(wowinterface ? [`## X-WoWI-ID: ${wowinterface}`] : []),
];

/**
 * The `.toc` lines that packagers write: only the main folder has the project's numbers, and the other folders need the
 * main one. Folders that do it differently have their lines in `tocs`. `title` is the add-on's name in the game, if that is
 * not the catalogues' one; `titles` has those of single folders.
 */
function tocOf(addon, folder, version) {
  const [mainFolder] = foldersIn(addon, version);
  const main = folder === mainFolder;
  const title =
    addon.titles?.[folder] ??
    (main
      ? (addon.title ?? `|cff33ff99${addon.name}|r`)
      : `${addon.name} |cffaaaaaa${folder.split(/[-_]/).pop()}|r`);
  return [
    `## Interface: ${interfacesOf(addon, version).join(", ")}`,
    `## Title: ${title}`,
    `## Notes: ${addon.summary}`,
    `## Author: ${addon.author}`,
    ...(main || addon.versioned ? [`## Version: ${addon.mark}${version}`] : []),
    `## SavedVariables: ${folder.replace(/\W/g, "")}DB`,
    ...(addon.tocs[folder] ?? (main ? [] : [`Dependencies: ${mainFolder}`])).map((line) => `## ${line}`),
    ...(main && addon.numbered ? numbersOf(addon) : []),
    "",
    "Core.lua",
    "Data.lua",
    "",
  ].join("\r\n");
}

function codeOf(folder, version, lines) {
  let random = lines + version.length;
  const next = () => (random = (random * 48271) % 2147483647);
  const rows = Array.from(
    { length: lines },
    () => `    [${next()}] = { spell = ${next() % 470000}, sound = "${next().toString(36)}" },`,
  );
  return `local _, addon = ...\n\naddon.version = "${version}"\naddon.data = {\n${rows.join("\n")}\n}\n`;
}

/**
 * The files of a version. The keys are their paths below the add-ons folder. If an add-on brings another one, `bundles`
 * has that one under its folder's name, and the copy is from its first version.
 */
export function filesOf(addon, version) {
  const files = {};
  for (const folder of foldersIn(addon, version)) {
    const copied = addon.bundles?.[folder];
    if (copied) {
      Object.assign(
        files,
        filesOf({ ...copied, foldersOf: undefined, folders: [folder] }, copied.versions.at(-1)),
      );
      continue;
    }
    files[`${folder}/${folder}.toc`] = tocOf(addon, folder, version);
    files[`${folder}/Core.lua`] =
      `local name, addon = ...\n\n${folder.replace(/\W/g, "")} = addon\naddon.name = name\n`;
    files[`${folder}/Data.lua`] = codeOf(folder, version, folder === addon.folders[0] ? addon.lines : 200);
  }
  return files;
}

export const archiveOf = (addon, version) =>
  addon.versions.includes(version) ? zip(filesOf(addon, version)) : undefined;

/** CurseForge identifies files by this hash: MurmurHash2 of the text without white space. */
export function fileHash(text) {
  const bytes = Buffer.from(text.replace(/[\t\n\r ]+/g, ""));
  const multiplier = 0x5bd1e995;
  let hash = 1 ^ bytes.length;
  let at = 0;
  for (; at + 4 <= bytes.length; at += 4) {
    let block = Math.imul(bytes.readInt32LE(at), multiplier);
    block = Math.imul(block ^ (block >>> 24), multiplier);
    hash = Math.imul(hash, multiplier) ^ block;
  }
  if (at < bytes.length) hash = Math.imul(hash ^ bytes.readUIntLE(at, bytes.length - at), multiplier);
  hash = Math.imul(hash ^ (hash >>> 13), multiplier);
  return (hash ^ (hash >>> 15)) >>> 0;
}

const known = new Map();

/** The fingerprint of one folder in one version. Its `.toc` loads every file, so all of them are part of it. */
export function fingerprintOf(addon, version, folder) {
  const key = `${addon.name} ${folder} ${version}`;
  if (!known.has(key)) {
    const files = Object.entries(filesOf(addon, version)).filter(([path]) => path.startsWith(`${folder}/`));
    const hashes = files.map(([, content]) => fileHash(content)).sort((one, other) => one - other);
    known.set(key, fileHash(hashes.join("")));
  }
  return known.get(key);
}

const colourOf = ({ name }) => [...name].reduce((sum, letter) => sum + letter.charCodeAt(0) * 37, 0) % 360;

const picture = (width, height, content) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}">${content}</svg>`)}`;

/** A logo that needs no server: the add-on's first letter on a coloured square. */
export const logoOf = (addon) =>
  picture(
    64,
    64,
    `<rect width="64" height="64" rx="12" fill="hsl(${colourOf(addon)} 45% 38%)"/>` +
      `<text x="32" y="43" font-family="sans-serif" font-size="32" text-anchor="middle" fill="#fff">${addon.name[0]}</text>`,
  );

/** A picture of the game with the add-on: hills at dusk with bars in front of them. */
export function screenshotOf(addon) {
  const colour = colourOf(addon);
  const bars = [150, 118, 96, 60].map((width, row) => {
    const place = `x="24" y="${116 + row * 15}" height="11" rx="2"`;
    return `<rect ${place} width="160" fill="#0008"/><rect ${place} width="${width}" fill="hsl(${colour + row * 28} 60% 52%)"/>`;
  });
  return picture(
    480,
    270,
    `<rect width="480" height="270" fill="hsl(${colour} 35% 24%)"/><circle cx="372" cy="96" r="26" fill="hsl(${colour + 40} 70% 72%)"/>` +
      `<path d="M0 190 90 128l70 44 96-84 110 92 114-52v142H0z" fill="hsl(${colour} 32% 16%)"/>${bars.join("")}`,
  );
}

/** The changes of each version, the newest first. */
export const notesOf = (addon) =>
  addon.versions.map((version, age) => ({
    version,
    notes: [
      `Updated for patch ${flavors[addon.flavors[0]].version}`,
      age % 2 ? "Fixed an error when logging in during combat" : "Settings are kept when a profile is copied",
      `Less memory for ${addon.category.toLowerCase()}`,
    ],
  }));
