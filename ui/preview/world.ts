import type { AddonSearchResult, InstalledAddon } from "../src/bridge/records";
import { addon, client, outdated, type FakeCore } from "../tests/fake-core";
import { furnishGuide } from "./leveling";
import { furnishLogs } from "./raid";

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

const picture = (hue: number, letters: string): string =>
  `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 80 80"><rect width="80" height="80" fill="hsl(${hue} 45% 28%)"/>` +
      `<text x="40" y="50" font-size="30" font-family="sans-serif" fill="hsl(${hue} 80% 80%)" text-anchor="middle">${letters}</text></svg>`,
  )}`;

const names = [
  "WeakAuras",
  "Deadly Boss Mods",
  "Details! Damage Meter",
  "ElvUI",
  "Bagnon",
  "Auctionator",
  "Questie",
  "Plater Nameplates",
  "Bartender4",
  "Leatrix Plus",
  "HandyNotes",
  "Method Dungeon Tools",
  "OmniCC",
  "GatherMate2",
  "Prat 3.0",
  "MoveAnything",
  "The Extraordinarily Long Named Collection of Useful Interface Improvements for Healers, Tanks and Everybody Else",
];

function installed(index: number): InstalledAddon {
  const name =
    names[index % names.length]! + (index >= names.length ? ` ${Math.floor(index / names.length) + 1}` : "");
  const common = {
    thumbnailUrl: index % 4 === 3 ? null : picture((index * 47) % 360, name.slice(0, 2)),
    folders: index % 3 ? [name] : [name, `${name}_Options`, `${name}_Core`],
    author: ["Stanzilla", "MysticalOS", "Terciob", "Tukz"][index % 4]!,
    hasRollback: index % 5 === 1,
    installedVersion:
      index === 16
        ? "2026.12.30-release-candidate-17-gdeadbeefcafe.zip"
        : `${index % 12}.${index % 7}.${index % 3}`,
  };
  if (index % 9 === 4)
    return addon(name, {
      ...common,
      provider: "local",
      externalId: null,
      id: `local:${name}`,
      status: "unknown",
    });
  if (index % 9 === 7) return addon(name, { ...common, pinned: true, status: "pinned" });
  return index % 6 === 0 ? outdated(name, common) : addon(name, common);
}

function result(index: number, query: string): AddonSearchResult {
  const name = names[index % names.length]! + (index >= names.length ? ` ${index}` : "");
  return {
    provider: (["curse_forge", "git_hub", "wow_interface", "tuk_ui"] as const)[index % 4]!,
    externalId: `${index}`,
    name: query ? `${name} (${query})` : name,
    author: index % 7 === 6 ? "" : "Somebody with a Name",
    summary:
      "Shows what matters at the right moment, and stays out of the way for the rest of the time you play.",
    downloadCount: [0, 950, 48_000, 312_000_000][index % 4]!,
    thumbnailUrl: picture((index * 31) % 360, name.slice(0, 2)),
    websiteUrl: null,
    manualDownloadUrl: null,
    sourceUrl: null,
    latestVersion: "3.2.1",
    latestFileId: "77",
    allowModDistribution: true,
    installed: index % 5 === 2,
    folders: [name],
    hasBuild: (["yes", "yes", "yes", "perhaps", "yes", "no"] as const)[index % 6]!,
    categories: ["Combat", "Boss Encounters", "Raid Frames"].slice(0, index % 4),
    gameVersions: ["12.0.1", "5.5.3", "1.15.8"].slice(0, (index % 3) + 1),
    lastUpdated: `ms:${Date.now() - index * 86_400_000 * 9}`,
    screenshots:
      index % 3
        ? []
        : [1, 2, 3].map((n) => ({
            title: `Picture ${n}`,
            thumbnailUrl: picture(n * 70, `${n}`),
            url: picture(n * 70, `${n}`),
          })),
  };
}

const description = `# What it does

Shows **everything** that *matters* in a fight. See the [guide](https://example.com/guide) or https://example.com.

- Timers for every boss
- Warnings that you can \`configure\`
- A long line that does not end for a while, because people write them like this and expect that the window copes with it

> It made our guild better.

\`\`\`
/dbm pull 10
\`\`\``;

/** The stand-in for our server, which `npm run dev` starts. */
async function askServer(method: string, path: string, body?: unknown): Promise<unknown> {
  const response = await fetch(`/server${path}`, { method, body: body ? JSON.stringify(body) : undefined });
  if (!response.ok) throw `Tallowick Cloud returned HTTP ${response.status}`;
  return response.json();
}

const signedIn = {
  loggedIn: true,
  user: { id: 1, bnetSub: "7", battletag: "Chromie#21357", createdAt: 0 },
  serverUrl: "https://tallowick.example",
  serverBnetConfigured: true,
  loginUrl: "https://tallowick.example/auth/login",
  callbackUrl: "https://tallowick.example/api/v1/auth/bnet/callback",
};
const signedOut = { ...signedIn, loggedIn: false, user: null };

const here = {
  machineName: "goldshire",
  machineOs: "Linux",
  machineArch: "x86_64",
  machineId: "0123456789ab",
};
const backups = [1, 2, 3].map((n) => ({
  id: `${n}.zip`,
  label: ["pre-update", null, "before the long raid night with everybody and their alts"][n - 1],
  flavorDir: "_retail_",
  createdAt: 1_798_000_000 - n * 90_000,
  sizeBytes: n * 4_300_000,
  path: `/backups/${n}.zip`,
  clients: n === 3 ? ["/games/lutris/World of Warcraft/_retail_/Interface/AddOns"] : [],
  sha256: `${n}`.repeat(64),
  ...here,
  cloudId: n === 1 ? "c1" : null,
}));
const stored = [1, 9].map((n) => ({
  id: `c${n}`,
  flavor: n === 9 ? "classic_era" : "retail",
  flavorDir: n === 9 ? "_classic_era_" : "_retail_",
  clientName: n === 9 ? "Classic Era" : "Retail",
  label: n === 9 ? "old computer" : "pre-update",
  sha256: `${n}`.repeat(64),
  sizeBytes: 4_300_000,
  ...here,
  machineName: "ironforge",
  machineId: `${n}`,
  appVersion: "0.107.5",
  originalTs: 1_797_000_000,
  uploadedAt: 1_797_100_000,
  deduplicated: false,
}));

const kinds = ["Items", "Quests", "Npcs", "Objects", "Spells", "DropSamples"];
const syncStatus = {
  ...Object.fromEntries(
    kinds.flatMap((kind) => [
      [`uploaded${kind}`, 0],
      [`pending${kind}`, 247],
    ]),
  ),
  ...Object.fromEntries(kinds.map((kind) => [`local${kind}Tracked`, 812])),
  requiresAuth: false,
};

const accountAnswers = (wishes: URLSearchParams) => ({
  get_tallowick_auth_status: () => (wishes.has("signedIn") ? signedIn : signedOut),
  logout_tallowick_account: () => signedOut,
  start_bnet_oauth_login: () => ({
    authorizeUrl: "https://tallowick.example/auth/login?state=1",
    callbackUrl: "http://127.0.0.1:53682/callback",
    pollToken: "token",
    expiresIn: 600,
  }),
  poll_bnet_oauth_login: () => ({ status: "pending", auth: null, error: null }),
  cancel_bnet_oauth_login: () => null,
});

const backupAnswers = {
  list_wtf_backups: () => backups,
  list_cloud_wtf_backups: () => ({
    backups: stored,
    totalBytes: 48_000_000,
    maxBackupsPerFlavor: 10,
    maxBytesPerBackup: 1,
  }),
  create_wtf_backup: async () => {
    await pause(700);
    return backups[0];
  },
  restore_wtf_backup: () => pause(700),
  delete_wtf_backup: () => pause(700),
  scan_saved_variables: () =>
    ["WeakAuras", "Details", "TomTom", "ElvUI", "Bartender4"].map((addonName, index) => ({
      addonName,
      fileName: `${addonName}.lua`,
      path: `/games/${addonName}.lua`,
      scope: index % 2 ? "Everlook-With-A-Long-Name / Someplayerwithalongname" : "Account (12345#1)",
      sizeBytes: [31_000_000, 7_000_000, 400_000, 9000, 0][index],
      isBloated: index < 2,
    })),
  reset_saved_variable: () => pause(700),
  get_machine_info: () => here,
};

/** Fills the stand-in for the core with the things that a player might have. */
export function furnish(core: FakeCore, wishes: URLSearchParams): void {
  const count = Number(wishes.get("addons") ?? 17);
  core.clients = [
    client("Retail: Midnight"),
    client("WoW Forever", "forever"),
    client("Classic: Mists of Pandaria", "classic"),
    client("Classic Era", "classic_era"),
    client("Custom (A folder with a rather long name)", "unknown"),
  ].slice(0, Number(wishes.get("clients") ?? 5));
  core.config.marketServerUrl = `${location.origin}/server`; // this server has its own pictures
  core.config.customPaths = ["/home/player/Games/battlenet/drive_c/Program Files (x86)/World of Warcraft"];
  core.addons = Object.fromEntries(
    core.clients.map(({ id }, place) => [
      id,
      Array.from({ length: place ? 4 : count }, (_, index) => installed(index)),
    ]),
  );

  furnishLogs(core);
  furnishGuide(core, wishes);
  const install = core.answers.install_addon!;
  Object.assign(core.answers, accountAnswers(wishes), backupAnswers, {
    install_addon: async (args: Record<string, string>) => {
      for (let percent = 0; percent <= 100; percent += 4) {
        core.emit("addon-progress", { key: args.progressKey, stage: "downloading", percent });
        await pause(60 + Math.random() * 120);
      }
      core.emit("addon-progress", { key: args.progressKey, stage: "extracting", percent: null });
      await pause(500);
      if (wishes.has("error")) throw "Could not download the addon archive. Check your internet connection.";
      return install(args);
    },
    search_addons: async ({ query, page }: { query: string; page: number }) => {
      await pause(300);
      const results = Array.from({ length: 18 }, (_, index) => result(page * 18 + index, query));
      return { results, silent: wishes.has("offline") ? ["curse_forge", "wow_interface"] : [] };
    },
    get_addon_details: async ({ externalId }: { externalId: string }) => {
      await pause(300);
      const files = Array.from({ length: 9 }, (_, n) => ({
        fileId: `${n}`,
        displayName: `Release-${9 - n}.0.${n}-long-file-name-of-a-package.zip`,
        gameVersion: "12.0.1",
        releaseType: (["release", "beta", "alpha"] as const)[n % 3],
      }));
      return { ...result(Number(externalId) || 3, ""), description, files };
    },
    get_addon_changelog: async () =>
      "## 3.2.1\n\n- Fixed a thing\n- Improved another\n\n## 3.2.0\n\n- First release",
    scan_addon_health: () => [
      {
        folderName: "OldAddon",
        kind: "missing_toc",
        reason: "Untracked folder with no .toc file (WoW cannot load it)",
      },
      {
        folderName: "Leftover",
        kind: "empty_folder",
        reason: "Empty directory left behind in Interface/AddOns",
      },
    ],
    clean_addon_folders: ({ folders }: { folders: string[] }) => folders,
    export_addon_list: () => `TW1:${"eyJ2ZXJzaW9uIjoxLCJmbGF2b3IiOiJyZXRhaWwifQ".repeat(9)}==`,
    codex_fetch_json: ({ relPathAndQuery }: { relPathAndQuery: string }) => {
      if (wishes.has("offline"))
        throw "Failed reaching Tallowick Cloud: the server cannot be reached right now.";
      return askServer("GET", relPathAndQuery);
    },
    server_api_request: ({ method, relPathAndQuery, body }: Record<string, string>) =>
      askServer(method!, relPathAndQuery!, body),
    sync_codex_from_client: () => syncStatus,
    launch_wow_client: () => "Launching World of Warcraft via Battle.net...",
    "plugin:opener|open_url": () => null,
  });
}
