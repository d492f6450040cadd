import type {
  AccountAuthStatus,
  AddonDetails,
  AddonHealthIssue,
  AddonSearchResult,
  ApiKeyStatus,
  AppConfig,
  BnetLoginPoll,
  BnetLoginStart,
  CloudWtfBackupList,
  CloudWtfBackupSummary,
  DeepLinkInstall,
  ExportedAddonPack,
  Flavor,
  GithubAppUpdate,
  InstalledAddon,
  LocalWtfBackup,
  MachineInfo,
  OtaUiUpdate,
  Provider,
  SavedVariablesFile,
  WowClient,
} from "./records";
import { invoke } from "./shell";

type Signature = (...args: never[]) => unknown;

/** The method that sends its arguments, in order, under these keys: an absent one as null, or as its default. */
function command<Call extends Signature>(name: string, keys = "", defaults: Record<string, unknown> = {}) {
  const named = keys.split(" ");
  const pack = (args: unknown[]) => named.map((key, index) => [key, args[index] ?? defaults[key] ?? null]);
  return (...args: Parameters<Call>): Promise<ReturnType<Call>> =>
    invoke(name, keys ? Object.fromEntries(pack(args)) : undefined);
}

/** Every command of the core that the interface calls. */
export const commands = {
  getConfig: command<() => AppConfig>("get_config"),
  saveConfig: command<(config: AppConfig) => null>("save_config", "config"),
  getApiKeyStatus: command<() => ApiKeyStatus>("get_api_key_status"),
  getAppVersion: command<() => string>("get_app_version"),
  checkOtaUiUpdate: command<() => OtaUiUpdate | null>("check_ota_ui_update"),
  installOtaUiUpdate: command<() => string>("install_ota_ui_update"),
  checkGithubAppUpdate: command<() => GithubAppUpdate | null>("check_github_app_update"),
  parseDeeplinkUrl: command<(url: string) => DeepLinkInstall | null>("parse_deeplink_url", "url"),
  revealInFileManager: command<(path: string) => null>("reveal_in_file_manager", "path"),
  launchUninstaller: command<() => string>("launch_uninstaller"),

  discoverClients: command<() => WowClient[]>("discover_wow_clients"),
  addCustomPath: command<(path: string) => WowClient[]>("add_custom_wow_path", "path"),
  removeCustomPath: command<(path: string) => WowClient[]>("remove_custom_wow_path", "path"),
  launchWowClient: command<(client: WowClient) => string>("launch_wow_client", "client"),
  isWowRunning: command<() => boolean>("is_wow_running"),

  scanInstalled: command<(client: WowClient, checkRemote: boolean) => InstalledAddon[]>(
    "scan_installed_addons",
    "client checkRemote",
  ),
  scanAddonHealth: command<(client: WowClient) => AddonHealthIssue[]>("scan_addon_health", "client"),
  cleanAddonFolders: command<(client: WowClient, folders: string[]) => string[]>(
    "clean_addon_folders",
    "client folders",
  ),
  installAddon: command<
    (
      client: WowClient,
      provider: Provider,
      externalId: string,
      fileId: string | null,
      progressKey?: string,
    ) => InstalledAddon
  >("install_addon", "client provider externalId fileId progressKey"),
  installLocalZip: command<(client: WowClient, zipPath: string) => string[]>(
    "install_local_zip",
    "client zipPath",
  ),
  uninstallAddon: command<
    (client: WowClient, provider: Provider, externalId: string | null, folders: string[]) => null
  >("uninstall_addon", "client provider externalId folders"),
  togglePinAddon: command<
    (client: WowClient, provider: Provider, externalId: string, pinned: boolean) => boolean
  >("toggle_pin_addon", "client provider externalId pinned"),
  rollbackAddon: command<(client: WowClient, provider: Provider, externalId: string) => string[]>(
    "rollback_addon",
    "client provider externalId",
  ),

  searchAddons: command<
    (
      client: WowClient,
      query: string,
      provider: Provider | "all",
      sortField: number,
      categoryIds: number[],
      page: number,
    ) => AddonSearchResult[]
  >("search_addons", "client query provider sortField categoryIds page"),
  getAddonDetails: command<(client: WowClient, provider: Provider, externalId: string) => AddonDetails>(
    "get_addon_details",
    "client provider externalId",
  ),
  getAddonChangelog: command<
    (client: WowClient, provider: Provider, externalId: string, fileId: string | null) => string
  >("get_addon_changelog", "client provider externalId fileId"),

  exportAddonList: command<(client: WowClient) => string>("export_addon_list", "client"),
  encodeAddonPack: command<(pack: ExportedAddonPack) => string>("encode_addon_pack", "pack"),
  parseAddonPack: command<(payload: string) => ExportedAddonPack>("parse_addon_pack", "payload"),

  createWtfBackup: command<(client: WowClient, label: string | null) => LocalWtfBackup>(
    "create_wtf_backup",
    "client label",
  ),
  getMachineInfo: command<() => MachineInfo>("get_machine_info"),
  listWtfBackups: command<(client: WowClient) => LocalWtfBackup[]>("list_wtf_backups", "client"),
  restoreWtfBackup: command<(client: WowClient, backupId: string) => null>(
    "restore_wtf_backup",
    "client backupId",
  ),
  deleteWtfBackup: command<(backupId: string) => null>("delete_wtf_backup", "backupId"),
  listCloudWtfBackups: command<(flavor?: Flavor) => CloudWtfBackupList>("list_cloud_wtf_backups", "flavor"),
  uploadWtfBackupToCloud: command<(client: WowClient, backupId: string) => CloudWtfBackupSummary>(
    "upload_wtf_backup_to_cloud",
    "client backupId",
  ),
  restoreCloudWtfBackup: command<
    (client: WowClient, cloudBackup: CloudWtfBackupSummary, restoreNow?: boolean) => LocalWtfBackup
  >("restore_cloud_wtf_backup", "client cloudBackup restoreNow", { restoreNow: true }),
  deleteCloudWtfBackup: command<(cloudBackupId: string) => null>("delete_cloud_wtf_backup", "cloudBackupId"),
  scanSavedVariables: command<(client: WowClient) => SavedVariablesFile[]>("scan_saved_variables", "client"),
  resetSavedVariable: command<(client: WowClient, filePath: string, backupFirst: boolean) => null>(
    "reset_saved_variable",
    "client filePath backupFirst",
  ),

  installCompanionAddon: command<(client: WowClient) => null>("install_companion_addon", "client"),

  getTallowickAuthStatus: command<(verify?: boolean) => AccountAuthStatus>(
    "get_tallowick_auth_status",
    "verify",
    { verify: false },
  ),
  startBnetOAuthLogin: command<() => BnetLoginStart>("start_bnet_oauth_login"),
  pollBnetOAuthLogin: command<(pollToken: string) => BnetLoginPoll>("poll_bnet_oauth_login", "pollToken"),
  cancelBnetOAuthLogin: command<() => null>("cancel_bnet_oauth_login"),
  logoutTallowickAccount: command<() => AccountAuthStatus>("logout_tallowick_account"),
  getAuthenticatedWebUrl: command<(relPath?: string) => string>("get_authenticated_web_url", "relPath"),
  handleAuthDeeplinkUrl: command<(url: string) => AccountAuthStatus | null>(
    "handle_auth_deeplink_url",
    "url",
  ),

  saveWclCredentials: command<
    (clientId: string | null, clientSecret: string | null, flavor: Flavor) => unknown
  >("save_wcl_credentials", "clientId clientSecret flavor"),
};
