import type { AppConfig, CoreEvents, Flavor, InstalledAddon, WowClient } from "../src/bridge/records";
import type { Shell } from "../src/bridge/shell";

export const defaultConfig: AppConfig = {
  curseforgeApiKey: null,
  customPaths: [],
  selectedClientId: null,
  defaultChannel: "release",
  closeToTray: true,
  preferredProvider: "curse_forge",
  autoBackupWtf: false,
  cloudSyncWtfBackups: true,
  backgroundCheckMinutes: 0,
  autoUpdateInBackground: false,
  clientOrder: [],
  favoriteClientId: null,
  customPacks: [],
  customMarketLists: [],
  hiddenStapleIds: [],
  extraStapleItems: [],
  marketServerUrl: "https://cloud.test",
  marketRegion: "us",
  marketRegionChosen: false,
  marketRuleset: "default",
  marketSelectedRealms: {},
  wclClientId: null,
  wclClientSecret: null,
  wclLinkedCharacters: [],
  wclRecentReports: [],
};

export function client(name: string, flavor: Flavor = "retail"): WowClient {
  const path = `/games/World of Warcraft/_${flavor}_/${name}`;
  const addonsPath = `${path}/Interface/AddOns`;
  return { id: addonsPath, name, flavor, flavorDir: `_${flavor}_`, path, addonsPath, manual: false };
}

export function addon(name: string, changes: Partial<InstalledAddon> = {}): InstalledAddon {
  const externalId = name.toLowerCase();
  return {
    id: `CurseForge:${externalId}`,
    provider: "curse_forge",
    externalId,
    name,
    author: "Somebody",
    summary: "",
    installedVersion: "1.0.0",
    latestVersion: null,
    installedFileId: null,
    latestFileId: null,
    status: "up_to_date",
    folders: [name],
    websiteUrl: null,
    manualDownloadUrl: null,
    thumbnailUrl: null,
    gameVersion: null,
    pinned: false,
    hasRollback: false,
    isFirstVersion: false,
    notice: null,
    fault: null,
    ...changes,
  };
}

export const outdated = (name: string, changes: Partial<InstalledAddon> = {}): InstalledAddon =>
  addon(name, { status: "update_available", latestVersion: "2.0.0", latestFileId: "200", ...changes });

type Args = Record<string, any>;
type Answers = Record<string, (args: Args) => unknown>;

/** A stand-in for the core. Tests can replace every answer. An unknown command fails like in the program. */
export class FakeCore implements Shell {
  config = { ...defaultConfig };
  clients = [client("Retail"), client("Classic Era", "classic_era")];
  addons: Record<string, InstalledAddon[]> = {};
  calls: { name: string; args: Args }[] = [];
  private beforeRemoval: InstalledAddon[] = [];
  private listeners: Record<string, ((payload: unknown) => void)[]> = {};

  answers: Answers = {
    get_active_ota_ui: () => null,
    get_config: () => structuredClone(this.config),
    change_config: ({ changes }) => {
      this.config = { ...this.config, ...structuredClone(changes) };
      return structuredClone(this.config);
    },
    save_addon_pack: ({ pack }) => {
      const packs = this.config.customPacks;
      const isOlder = packs.some(({ id }) => id === pack.id);
      this.config.customPacks = isOlder
        ? packs.map((other) => (other.id === pack.id ? pack : other))
        : [pack, ...packs];
    },
    delete_addon_pack: ({ packId }) => {
      this.config.customPacks = this.config.customPacks.filter(({ id }) => id !== packId);
    },
    get_api_key_status: () => ({ configured: true, source: "built-in key" }),
    page_has_drawn: () => null,
    announce: () => null,
    check_curseforge_key: () => "accepted",
    get_app_version: () => "0.107.5",
    discover_wow_clients: () => this.clients,
    silent_disks: () => [],
    scan_installed_addons: ({ client }) => structuredClone(this.addons[client.id] ?? []),
    scan_addon_health: () => [],
    list_wtf_backups: () => [],
    install_addon: ({ client, provider, externalId, fileId }) =>
      this.install(client, provider, externalId, fileId),
    uninstall_addon: ({ client, folders }) => {
      this.beforeRemoval = this.addons[client.id] ?? [];
      this.addons[client.id] = this.beforeRemoval.filter((row) => row.folders[0] !== folders[0]);
      return true;
    },
    undo_uninstall: ({ client }) => {
      this.addons[client.id] = this.beforeRemoval;
      return [];
    },
    remove_other_addons: () => ({ addons: [], problem: "" }),
    spare_upload_line: () => null,
    toggle_pin_addon: ({ pinned }) => pinned,
  };

  invoke = async (name: string, args: Args = {}): Promise<unknown> => {
    this.calls.push({ name, args });
    const answer = this.answers[name];
    if (!answer) throw `Command ${name} not found`;
    return (await answer(args)) ?? null;
  };

  listen = (event: string, callback: (payload: unknown) => void): (() => void) => {
    (this.listeners[event] ??= []).push(callback);
    return () => (this.listeners[event] = this.listeners[event]!.filter((other) => other !== callback));
  };

  /** Answers the searches for add-ons. The results of these catalogues are missing. */
  answerSearches(answer: (args: Record<string, any>) => unknown, silent: readonly string[]): void {
    this.answers.search_addons = async (args) => {
      const results = await answer(args);
      const payload = { key: args.progressKey, results, silent: [...silent] };
      if (silent.length > 0) this.emit("addon-search-progress", payload);
      return results;
    };
  }

  emit(event: keyof CoreEvents, payload: unknown = null): void {
    this.listeners[event]?.forEach((callback) => callback(payload));
  }

  called = (name: string): Args[] => this.calls.filter((call) => call.name === name).map(({ args }) => args);

  private install(
    client: WowClient,
    provider: string,
    externalId: string,
    fileId: string | null,
  ): InstalledAddon {
    const rows = (this.addons[client.id] ??= []);
    const before = rows.find((row) => row.externalId === externalId && row.provider === provider);
    const version = fileId === "200" ? "2.0.0" : "1.0.0";
    const row = {
      ...(before ?? addon(externalId)),
      installedVersion: version,
      status: "up_to_date" as const,
    };
    this.addons[client.id] = [...rows.filter((other) => other !== before), row];
    return row;
  }
}
