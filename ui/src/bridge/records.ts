// The records that the core's commands take and answer, with the core's own names.

export type Provider = "curse_forge" | "wow_interface" | "tuk_ui" | "git_hub" | "local";
export type ReleaseChannel = "release" | "beta" | "alpha";
export type Flavor =
  | "retail"
  | "classic"
  | "classic_era"
  | "classic_anniversary"
  | "forever"
  | "retail_ptr"
  | "retail_beta"
  | "classic_ptr"
  | "unknown";
export type AddonStatus =
  "up_to_date" | "update_available" | "pinned" | "manual_download_required" | "unknown";

export interface AppConfig {
  curseforgeApiKey: string | null;
  customPaths: string[];
  selectedClientId: string | null;
  defaultChannel: ReleaseChannel;
  closeToTray: boolean;
  preferredProvider: Provider;
  autoBackupWtf: boolean;
  cloudSyncWtfBackups: boolean | null;
  backgroundCheckMinutes: number;
  autoUpdateInBackground: boolean;
  clientOrder: string[];
  favoriteClientId: string | null;
  customPacks: CustomAddonPack[];
  customMarketLists: CustomMarketList[];
  hiddenStapleIds: number[];
  extraStapleItems: MarketListItem[];
  marketServerUrl: string | null;
  marketRegion: string | null;
  marketRuleset: string;
  marketSelectedRealms: Record<string, string>;
  wclClientId: string | null;
  wclClientSecret: string | null;
  wclLinkedCharacters: WclLinkedCharacter[];
  wclRecentReports: WclSavedReport[];
  authSession?: { token: string; user: AccountUser; loggedInAt: number };
}

export interface CustomAddonPack {
  id: string;
  name: string;
  tagline: string;
  flavor: Flavor;
  addons: ExportedAddonEntry[];
  serverId?: string | null;
  author?: string | null;
  version?: string | null;
  tags?: string[];
  downloads?: number | null;
  updatedAt?: number | null;
}

export interface MarketListItem {
  itemId: number;
  name: string;
  category: string | null;
}

export interface CustomMarketList {
  id: string;
  name: string;
  items: MarketListItem[];
}

export interface WclLinkedCharacter {
  id: number;
  name: string;
  serverName: string;
  serverSlug: string;
  region: string;
  className: string;
  flavor: Flavor;
}

export interface WclSavedReport {
  code: string;
  title: string;
  zoneName: string;
  startTime: number;
  webUrl: string;
  playerName: string | null;
}

/** One flavor folder of a game installation; most commands act on one. */
export interface WowClient {
  id: string;
  name: string;
  flavor: Flavor;
  flavorDir: string;
  path: string;
  addonsPath: string;
  manual: boolean;
}

export interface InstalledAddon {
  id: string;
  provider: Provider;
  externalId: string | null;
  name: string;
  author: string;
  summary: string;
  installedVersion: string;
  latestVersion: string | null;
  latestFileId: string | null;
  status: AddonStatus;
  folders: string[];
  websiteUrl: string | null;
  manualDownloadUrl: string | null;
  thumbnailUrl: string | null;
  gameVersion: string | null;
  pinned: boolean;
  hasRollback: boolean;
}

export interface AddonProgress {
  key: string;
  stage: string;
  percent: number | null;
}

export interface AddonHealthIssue {
  folderName: string;
  kind: "missing_toc" | "empty_folder";
  reason: string;
}

export interface ExportedAddonEntry {
  provider: Provider;
  externalId: string;
  name: string;
}

export interface ExportedAddonPack {
  version: number;
  flavor: Flavor;
  name: string | null;
  tagline: string | null;
  addons: ExportedAddonEntry[];
}

export interface AddonScreenshot {
  title: string;
  thumbnailUrl: string;
  url: string;
}

export interface AddonSearchResult {
  provider: Provider;
  externalId: string;
  name: string;
  author: string;
  summary: string;
  downloadCount: number;
  thumbnailUrl: string | null;
  websiteUrl: string | null;
  manualDownloadUrl: string | null;
  sourceUrl: string | null;
  latestVersion: string | null;
  latestFileId: string | null;
  allowModDistribution: boolean;
  installed: boolean;
  categories: string[];
  gameVersions: string[];
  lastUpdated: string | null;
  screenshots: AddonScreenshot[];
}

export interface AddonFileEntry {
  fileId: string;
  displayName: string;
  gameVersion: string;
  releaseType: ReleaseChannel;
}

export interface AddonDetails extends Omit<AddonSearchResult, "installed"> {
  description: string;
  files: AddonFileEntry[];
}

export interface ApiKeyStatus {
  configured: boolean;
  source: string;
}

export interface MachineInfo {
  machineName: string;
  machineOs: string;
  machineArch: string;
  machineId: string;
}

export interface LocalWtfBackup {
  id: string;
  label: string | null;
  flavorDir: string;
  createdAt: number;
  sizeBytes: number;
  path: string;
  sha256: string | null;
  machineName: string | null;
  machineOs: string | null;
  machineArch: string | null;
  machineId: string | null;
  cloudId: string | null;
}

export interface CloudWtfBackupSummary {
  id: string;
  flavor: string;
  flavorDir: string;
  clientName: string;
  label: string;
  sha256: string;
  sizeBytes: number;
  machineName: string;
  machineOs: string;
  machineArch: string;
  machineId: string;
  appVersion: string;
  originalTs: number;
  uploadedAt: number;
  deduplicated: boolean;
}

export interface CloudWtfBackupList {
  backups: CloudWtfBackupSummary[];
  totalBytes: number;
  maxBackupsPerFlavor: number;
  maxBytesPerBackup: number;
}

export interface SavedVariablesFile {
  addonName: string;
  fileName: string;
  path: string;
  scope: string;
  sizeBytes: number;
  isBloated: boolean;
}

export interface AccountUser {
  id: number;
  bnetSub: string;
  battletag: string;
  createdAt: number;
}

export interface AccountAuthStatus {
  loggedIn: boolean;
  user: AccountUser | null;
  serverUrl: string;
  serverBnetConfigured: boolean;
  loginUrl: string;
  callbackUrl: string;
}

export interface BnetLoginStart {
  authorizeUrl: string;
  pollToken: string;
  callbackUrl: string;
  expiresIn: number;
}

export interface BnetLoginPoll {
  status: "pending" | "complete" | "expired" | "error";
  auth: AccountAuthStatus | null;
  error: string | null;
}

export interface DeepLinkInstall {
  addonId: string;
  fileId: string | null;
}

export interface OtaUiUpdate {
  version: string;
  notes: string | null;
  backendApiVersion: number;
}

export interface GithubAppUpdate {
  currentVersion: string;
  latestVersion: string;
  releaseUrl: string;
  downloadUrl: string | null;
  notes: string | null;
}
