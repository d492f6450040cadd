import { core, type CloudWtfBackupSummary, type Flavor, type WowClient } from "./records";
import { invoke } from "./shell";

/** What the interface calls the core's commands. */
export const commands = {
  getConfig: core.get_config,
  saveConfig: core.save_config,
  getApiKeyStatus: core.get_api_key_status,
  getAppVersion: core.get_app_version,
  checkOtaUiUpdate: core.check_ota_ui_update,
  installOtaUiUpdate: core.install_ota_ui_update,
  checkGithubAppUpdate: core.check_github_app_update,
  parseDeeplinkUrl: core.parse_deeplink_url,
  revealInFileManager: core.reveal_in_file_manager,
  launchUninstaller: core.launch_uninstaller,

  discoverClients: core.discover_wow_clients,
  addCustomPath: core.add_custom_wow_path,
  removeCustomPath: core.remove_custom_wow_path,
  launchWowClient: core.launch_wow_client,
  isWowRunning: core.is_wow_running,

  scanInstalled: core.scan_installed_addons,
  scanAddonHealth: core.scan_addon_health,
  cleanAddonFolders: core.clean_addon_folders,
  installAddon: core.install_addon,
  installLocalZip: core.install_local_zip,
  uninstallAddon: core.uninstall_addon,
  togglePinAddon: core.toggle_pin_addon,
  rollbackAddon: core.rollback_addon,

  searchAddons: core.search_addons,
  getAddonDetails: core.get_addon_details,
  getAddonChangelog: core.get_addon_changelog,

  exportAddonList: core.export_addon_list,
  encodeAddonPack: core.encode_addon_pack,
  parseAddonPack: core.parse_addon_pack,
  searchCommunityPacks: core.search_community_packs,
  publishAddonPack: core.publish_addon_pack_to_server,
  pullCommunityAddonPack: core.pull_community_addon_pack,
  deleteCommunityPack: core.delete_community_pack,

  createWtfBackup: core.create_wtf_backup,
  getMachineInfo: core.get_machine_info,
  listWtfBackups: core.list_wtf_backups,
  restoreWtfBackup: core.restore_wtf_backup,
  deleteWtfBackup: core.delete_wtf_backup,
  listCloudWtfBackups: core.list_cloud_wtf_backups,
  uploadWtfBackupToCloud: core.upload_wtf_backup_to_cloud,
  restoreCloudWtfBackup: (client: WowClient, cloudBackup: CloudWtfBackupSummary, restoreNow = true) =>
    core.restore_cloud_wtf_backup(client, cloudBackup, restoreNow),
  deleteCloudWtfBackup: core.delete_cloud_wtf_backup,
  scanSavedVariables: core.scan_saved_variables,
  resetSavedVariable: core.reset_saved_variable,

  inspectDesktopCombatLogs: core.inspect_local_combat_logs,
  previewDesktopCombatLog: core.preview_local_combat_log,
  queryDesktopLocalRawEvents: core.query_local_combat_log_events,
  uploadDesktopCombatLog: core.upload_local_combat_log,
  archiveDesktopCombatLog: core.archive_local_combat_log,
  deleteDesktopCombatLogFile: core.delete_local_combat_log_file,
  enableDesktopAdvancedLogging: core.enable_client_advanced_logging,

  installCompanionAddon: core.install_companion_addon,
  syncCodexFromClient: core.sync_codex_from_client,

  getTallowickAuthStatus: (verify = false) => core.get_tallowick_auth_status(verify),
  startBnetOAuthLogin: core.start_bnet_oauth_login,
  pollBnetOAuthLogin: core.poll_bnet_oauth_login,
  cancelBnetOAuthLogin: core.cancel_bnet_oauth_login,
  logoutTallowickAccount: core.logout_tallowick_account,
  getAuthenticatedWebUrl: core.get_authenticated_web_url,
  handleAuthDeeplinkUrl: core.handle_auth_deeplink_url,

  saveWclCredentials: (clientId: string | null, clientSecret: string | null, flavor: Flavor) =>
    invoke("save_wcl_credentials", { clientId, clientSecret, flavor }),
};
