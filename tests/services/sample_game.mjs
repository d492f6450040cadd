// A game installation like those of real players: several flavors, old and new add-ons, some files that are left over,
// and settings from many years.

import { execFileSync } from "node:child_process";
import { mkdirSync, symlinkSync, writeFileSync } from "node:fs";
import { dirname, join, resolve } from "node:path";
import { fileURLToPath } from "node:url";

import { filesOf, findAddon, flavors } from "./addons.mjs";
import { auctionatorFile, auctioneerFile } from "./auction_addons.mjs";
import { raidLog } from "./raid_log.mjs";

/**
 * For each flavor folder: its flavor and its add-ons. The number tells how old the installed version is; 0 is the
 * newest.
 */
const installed = {
  _retail_: {
    flavor: "retail",
    addons: {
      "Deadly Boss Mods (DBM)": 1,
      WeakAuras: 1,
      "Details! Damage Meter": 0,
      "Plater Nameplates": 2,
      ElvUI: 1,
      "Raider.IO Mythic Plus & Raid Progress": 1,
      Bartender4: 0,
      Masque: 1,
      OmniCC: 0,
      Auctionator: 0,
      BugSack: 0,
      Bagnon: 1,
      "Quest Herald": 1,
      "Rested Ledger": 0,
    },
    leftovers: { "Recount-master/Recount/Recount.toc": "## Title: Recount\n", "OldSkins/button.tga": "" },
  },
  _classic_: {
    flavor: "classic",
    addons: { Questie: 1, WeakAuras: 0, "Details! Damage Meter": 1, "AtlasLoot Classic": 1, TomTom: 0 },
  },
  _classic_era_: {
    flavor: "classic_era",
    addons: {
      Questie: 2,
      "BigWigs Bossmods": 1,
      "Shadowed Unit Frames": 1,
      "AtlasLoot Classic": 1,
      "Details! Damage Meter": 0,
      Bartender4: 1,
      ElvUI: 1,
      Postal: 1,
      Mapster: 0,
      "Quest Herald": 1,
    },
    leftovers: {
      "MyRaidNotes/MyRaidNotes.toc": "## Title: My Raid Notes\n## Version: 1\n",
      "OldSkins/button.tga": "",
    },
  },
  _anniversary_: {
    flavor: "classic_anniversary",
    addons: { Questie: 1, "Details! Damage Meter": 0, "AtlasLoot Classic": 0, TomTom: 0 },
  },
  _forever_: { flavor: "forever", addons: { Questie: 0, "Attune Notes": 0, "Leatrix Plus": 1 } },
};

const characters = { Sylvanas: ["Maerwyn", "Thokk", "Elodwen"] };
/** WoW Forever has no realms, so its files have a number in their place. Characters have two names. */
const foreverCharacters = { 70: ["Maerwyn-Vale", "Thokk-Ashmere", "Elodwen-Birchwell"] };

function write(path, content) {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, content);
}

const products = {
  retail: "wow",
  classic: "wow_classic",
  classic_era: "wow_classic_era",
  classic_anniversary: "wow_anniversary",
  forever: "wowf",
};

const buildInfo = () => {
  const titles =
    "Branch!STRING:0|Active!DEC:1|Build Key!HEX:16|CDN Key!HEX:16|Install Key!HEX:16|IM Size!DEC:4|CDN Path!STRING:0|" +
    "CDN Hosts!STRING:0|CDN Servers!STRING:0|Tags!STRING:0|Armadillo!STRING:0|Last Activated!STRING:0|Version!STRING:0|" +
    "KeyRing!HEX:16|Product!STRING:0";
  const rows = Object.entries(products).map(
    ([flavor, product]) =>
      `eu|1|aa11|bb22|cc33||tpr/wow|cdn.example|http://cdn.example/?maxhosts=4|Windows x86_64 EU? enUS speech?|||` +
      `${flavors[flavor].version}.62012|dd44|${product}`,
  );
  return [titles, ...rows, ""].join("\n");
};

/** An add-on's saved variables: a table that grows over the years. */
function savedVariables(name, entries) {
  const rows = Array.from(
    { length: entries },
    (_, at) =>
      `\t\t["entry${at}"] = {\n\t\t\t["seen"] = ${1.7e9 + at * 977},\n\t\t\t["count"] = ${at % 17},\n\t\t},`,
  );
  return `\n${name}DB = {\n\t["profileKeys"] = {\n\t\t["Maerwyn - Sylvanas"] = "Default",\n\t},\n\t["history"] = {\n${rows.join("\n")}\n\t},\n}\n`;
}

/** Each auction add-on writes the names of markets differently. */
function writeScans(folder, flavor) {
  const realms = {
    retail: ["Sylvanas"],
    classic_era: ["Sylvanas Horde"],
    classic_anniversary: ["Sylvanas Horde"],
    forever: ["PvP Horde"],
  };
  if (realms[flavor]) write(join(folder, "Auctionator.lua"), auctionatorFile(realms[flavor], flavor));
  if (flavor === "classic_era")
    write(join(folder, "Auc-Stat-Simple.lua"), auctioneerFile("Sylvanas", "Horde"));
}

/**
 * Records of the companion, as if the characters had been played. They are made by running the companion in the game's
 * stand-in.
 */
function playSession(file, flavor) {
  const root = fileURLToPath(new URL("../..", import.meta.url));
  execFileSync(
    "lua5.1",
    ["tests/companion/played_session.lua", resolve(file), String(flavors[flavor].interface)],
    {
      cwd: root,
    },
  );
}

function writeSettings(folder, addons, flavor) {
  write(
    join(folder, "Config.wtf"),
    'SET portal "EU"\nSET locale "enUS"\nSET realmName "Sylvanas"\nSET gxMaximize "1"\nSET Sound_MasterVolume "0.4"\n',
  );
  const account = join(folder, "Account", "PLAYER#1");
  write(join(account, "bindings-cache.wtf"), "bind W MOVEFORWARD\nbind SHIFT-1 ACTIONPAGE1\n");
  const names = addons.flatMap((addon) => addon.folders);
  for (const [at, name] of names.entries())
    write(
      join(account, "SavedVariables", `${name}.lua`),
      savedVariables(name.replace(/\W/g, ""), 40 + (at % 5) * 900),
    );
  playSession(join(account, "SavedVariables", "TallowickCompanion.lua"), flavor);
  writeScans(join(account, "SavedVariables"), flavor);
  for (const [realm, own] of Object.entries(flavor === "forever" ? foreverCharacters : characters)) {
    for (const character of own) {
      write(
        join(account, realm, character, "AddOns.txt"),
        names.map((name) => `${name}: enabled\n`).join(""),
      );
      write(
        join(account, realm, character, "SavedVariables", "Details.lua"),
        savedVariables("DetailsCharacter", 60),
      );
    }
  }
}

/** The log of last night's raid, with the file name that the game would use. */
function writeRaidLog(logs, flavor) {
  const start = new Date();
  start.setDate(start.getDate() - 1);
  start.setHours(20, 0, 0, 0);
  const two = (number) => String(number).padStart(2, "0");
  const date = [start.getMonth() + 1, start.getDate(), start.getFullYear() % 100].map(two).join("");
  write(join(logs, `WoWCombatLog-${date}_200000.txt`), raidLog(flavor, start));
}

/** Makes a Wine prefix with the game in the home folder, and returns the game's folder. */
export function makeSampleGame(home) {
  const prefix = join(home, ".wine");
  const game = join(prefix, "drive_c", "Program Files (x86)", "World of Warcraft");
  write(join(game, ".build.info"), buildInfo());
  mkdirSync(join(prefix, "dosdevices"));
  symlinkSync("../drive_c", join(prefix, "dosdevices", "c:"));

  for (const [folder, { flavor, addons, leftovers = {} }] of Object.entries(installed)) {
    const place = join(game, folder);
    const here = join(place, "Interface", "AddOns");
    write(join(place, ["retail", "forever"].includes(flavor) ? "Wow.exe" : "WowClassic.exe"), "");
    write(join(place, ".flavor.info"), `Product Flavor!STRING:0\n${products[flavor]}\n`);
    mkdirSync(join(here, "Skada"), { recursive: true });
    const all = Object.entries(addons).map(([name, age]) => ({ addon: findAddon("name", name), age }));
    for (const { addon, age } of all) {
      for (const [path, content] of Object.entries(filesOf(addon, addon.versions[age])))
        write(join(here, path), content);
    }
    for (const [path, content] of Object.entries(leftovers)) write(join(here, path), content);
    writeSettings(
      join(place, "WTF"),
      all.map(({ addon }) => addon),
      flavor,
    );
    writeRaidLog(join(place, "Logs"), flavor);
  }
  return game;
}
