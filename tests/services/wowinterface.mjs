import {
  addons,
  archiveOf,
  dateOf,
  findAddon,
  flavors,
  logoOf,
  nameOfArchive,
  newestElsewhere,
  notesOf,
} from "./addons.mjs";

const categories = {
  Quests: 18,
  "Action Bars": 19,
  "Bags & Inventory": 20,
  "Unit Frames": 21,
  "Map & Minimap": 24,
  Combat: 25,
  Data: 26, // what other add-ons need, such as boss mods
  "UI & Misc": 27,
  "Boss Encounters": 45,
  Chat: 55,
  "Auction & Economy": 94,
};

/**
 * If authors publish a file for each game, only the one for Retail can be downloaded. Some publish one file for all
 * games.
 */
const gamesOfMainFile = ({ flavors, oneFile }) =>
  oneFile || !flavors.includes("retail") ? flavors : ["retail"];

/**
 * The list has every game version for which there ever was a file, even if it can no longer be downloaded. Retail's
 * versions come first. Authors' tools only name versions that they know: Mists of Pandaria is called by Cataclysm's last
 * version, and WoW Forever is left out.
 */
const versionsOf = ({ flavors: games, versions, madeFor = {} }) =>
  versions.every((version) => madeFor[version])
    ? Object.values(madeFor)
        .flat()
        .map((patch) => (patch.startsWith("5.") ? "4.4.2" : patch))
    : versionsToday(games);
const versionsToday = (games) => [
  ...(games.includes("retail") ? ["11.2.7", "12.0.1", "12.0.7", "12.1.5"] : []),
  ...(games.includes("classic") ? ["4.4.2"] : []),
  ...["classic_anniversary", "classic_era"]
    .filter((flavor) => games.includes(flavor))
    .map((flavor) => flavors[flavor].version),
];

/** Names are sent as they would stand in the site's HTML. */
const inHtml = (text) =>
  text.replaceAll("&", "&amp;").replace(/[^\x20-\x7e]/gu, (letter) => `&#${letter.codePointAt(0)};`);

const published = (addon) => ({
  id: addon.wowinterface,
  categoryId: categories[addon.category],
  version: newestElsewhere(addon),
  lastUpdate: dateOf(addon, newestElsewhere(addon)).getTime(),
  title: inHtml(addon.name),
  author: inHtml(addon.author),
});

// Nearly half of the real list are such old entries, from a time when the site stored less about add-ons.
const forgotten = {
  id: 4,
  categoryId: null,
  version: "R1",
  lastUpdate: 1136073600000,
  title: "Old Minimap Button",
  author: "",
  downloads: null,
  gameVersions: null,
  addons: null,
};
const broken = { id: 5, title: "Odd Little Bag", version: {} };

const fileList = () => [
  ...addons
    .filter((addon) => addon.wowinterface)
    .map((addon) => ({
      ...published(addon),
      fileInfoUri: `https://www.wowinterface.com/downloads/info${addon.wowinterface}.html`,
      downloads: Math.floor(addon.downloads / 12),
      downloadsMonthly: Math.floor(addon.downloads / 900),
      favorites: 12,
      gameVersions: versionsOf(addon),
      checksum: null,
      addons: addon.folders.map((path) => ({ path })),
    })),
  forgotten,
  broken,
];

function fileDetails({ params, address }) {
  const addon = findAddon("wowinterface", params.id);
  if (!addon) return [];
  const archive = nameOfArchive(addon, newestElsewhere(addon));
  const changes = notesOf(addon).map(
    ({ version, notes }) => `[b]${version}[/b][list][*]${notes.join("[*]")}[/list]`,
  );
  return [
    {
      ...published(addon),
      checksum: null,
      downloadUri: address("wowinterface", `/files/${addon.wowinterface}/${encodeURIComponent(archive)}`),
      fileName: archive,
      description: `[b]${addon.name}[/b]\r\n${addon.summary}\r\n\r\n[url="https://www.wowinterface.com"]More[/url]`,
      changeLog: changes.join("\r\n"),
      images: [{ thumbUrl: "", imageUrl: logoOf(addon), description: addon.name }],
    },
  ];
}

export default {
  "GET /v4/game/WOW/filelist.json": fileList,
  "GET /v4/game/WOW/filedetails/:id.json": fileDetails,
  "GET /files/:id/:name": ({ params }) => {
    const addon = findAddon("wowinterface", params.id);
    return addon && archiveOf({ ...addon, flavors: gamesOfMainFile(addon) }, newestElsewhere(addon));
  },
};
