import type { ComponentChildren } from "preact";
import { serviceOrigin } from "../bridge/http";
import type { AppConfig } from "../bridge/records";
import { callbackAddress } from "../bridge/warcraft-logs";
import { catalogues } from "../format";
import { hasCloud } from "../state/account";
import { removeFolder, selected } from "../state/clients";
import { companion, installCompanion, installing } from "../state/companion";
import { config } from "../state/config";
import * as curseforge from "../state/curseforge";
import { goTo } from "../state/page";
import * as settings from "../state/settings";
import { checkForUser, checking } from "../state/updates";
import { openSetup } from "../state/warcraft-logs/connection";
import { CheckRow, Choice, Field } from "../widgets/field";
import { StageHeader } from "../widgets/stage";
import { KeyInput, OpenConsole } from "./addons/key-notice";

const providers = (Object.keys(catalogues) as (keyof typeof catalogues)[]).map(
  (provider) => [provider, catalogues[provider].full] as const,
);

const channels = [
  ["release", "Release (Stable)"],
  ["beta", "Beta"],
  ["alpha", "Alpha"],
] as const;

const regions = [
  ["us", "US"],
  ["eu", "EU"],
  ["kr", "KR"],
  ["tw", "TW"],
] as const;

function Card({ title, children }: { title: string; children: ComponentChildren }) {
  return (
    <section class="card settings-card" aria-label={title}>
      <h2>{title}</h2>
      {children}
    </section>
  );
}

interface TextFieldProps {
  setting: settings.TextSetting;
  label: ComponentChildren;
  placeholder: string;
  secret?: boolean;
}

function TextField({ setting, label, placeholder, secret }: TextFieldProps) {
  const kind = secret ? { type: "password" as const } : { type: "text" as const };
  return (
    <Field label={label}>
      <input
        {...kind}
        autocomplete="off"
        spellcheck={false}
        placeholder={placeholder}
        value={settings.textOf(setting)}
        onInput={(event) => settings.type(setting, event.currentTarget.value)}
        onBlur={settings.saveTexts}
      />
    </Field>
  );
}

/** All settings that can be switched on or off. */
type Switch = { [Key in keyof AppConfig]-?: AppConfig[Key] extends boolean ? Key : never }[keyof AppConfig];

function Toggle({ setting, children }: { setting: Switch; children: ComponentChildren }) {
  const isOn = config.value?.[setting] ?? setting === "cloudSyncWtfBackups";
  return (
    <CheckRow checked={isOn} onChange={(checked) => settings.patchConfig({ [setting]: checked })}>
      {children}
    </CheckRow>
  );
}

function SourceCard({ current }: { current: AppConfig }) {
  return (
    <Card title="Preferred Addon Provider">
      <Choice
        label="Default source for browsing and adopting newly detected addons"
        value={current.preferredProvider}
        options={providers}
        onChange={(preferredProvider) => settings.patchConfig({ preferredProvider })}
      />
      <Choice
        label="Default Release Channel"
        value={current.defaultChannel}
        options={channels}
        onChange={(defaultChannel) => settings.patchConfig({ defaultChannel })}
      />
    </Card>
  );
}

function curseforgeLabel() {
  const source = settings.apiKeyStatus.value?.source;
  if (curseforge.key.loading.value) return "Trying the CurseForge API key…";
  if (curseforge.key.value === "accepted") return `Connected (${source})`;
  if (curseforge.key.value === "refused") {
    return <span class="refused">CurseForge refuses this API key</span>;
  }
  if (curseforge.isBusy.value) return "CurseForge API key (accepted; CurseForge is busy for the moment)";
  const isOutOfReach = curseforge.key.isKnown.value && curseforge.key.value === "unknown";
  return `CurseForge API key${isOutOfReach ? " (CurseForge can't be reached)" : ""}`;
}

function ConnectionCards() {
  return (
    <>
      <Card title="CurseForge Connection">
        <Field label={curseforgeLabel()}>
          <KeyInput placeholder="Paste a personal CurseForge API key" />
        </Field>
        {curseforge.isClosed.value && (
          <div class="settings-actions">
            <OpenConsole />
            <span class="meta">A free account is enough. Copy the key under API Keys.</span>
          </div>
        )}
      </Card>
      <Card title="Warcraft Logs Connection">
        <TextField
          setting="wclClientId"
          label={
            <>
              Client ID (Callback URL: <code>{callbackAddress}</code>)
            </>
          }
          placeholder="Paste WCL v2 Client ID"
        />
        <TextField
          setting="wclClientSecret"
          secret
          label="Client Secret (leave Public Client unchecked)"
          placeholder="Paste WCL v2 Client Secret"
        />
        <div class="settings-actions">
          <button onClick={openSetup}>(?) Setup Guide</button>
        </div>
      </Card>
    </>
  );
}

function BackgroundCard() {
  return (
    <Card title="Background Mode & Safety">
      <Toggle setting="closeToTray">
        Close to system tray (keep running in background for deeplinks & checks)
      </Toggle>
      <Toggle setting="autoBackupWtf">
        Auto-backup <code>WTF/</code> before Update All
      </Toggle>
      {hasCloud.value && (
        <Toggle setting="cloudSyncWtfBackups">
          Sync <code>WTF/</code> snapshots to Tallowick Cloud when signed into Battle.net (tagged with this
          computer's info)
        </Toggle>
      )}
      <p class="meta">
        Addon updates are checked automatically every 5 minutes and Tallowick app updates every hour while
        open.
      </p>
      <Toggle setting="autoUpdateInBackground">
        Auto-update unpinned addons in background (only when WoW is not running)
      </Toggle>
    </Card>
  );
}

function FoldersCard({ paths }: { paths: string[] }) {
  return (
    <Card title="Custom WoW Folders">
      {paths.length === 0 && (
        <p class="meta">No custom folders added. Use "Add WoW Folder..." in the client menu to add one.</p>
      )}
      {paths.map((path) => (
        <div key={path} class="path-item">
          <span title={path}>{path}</span>
          <button class="danger" aria-label={`Remove ${path}`} onClick={() => removeFolder(path)}>
            Remove
          </button>
        </div>
      ))}
    </Card>
  );
}

function ServerCard({ current }: { current: AppConfig }) {
  const isRegionChosen = current.marketRegionChosen || !["", "us"].includes(current.marketRegion);
  return (
    <Card title="Tallowick Cloud">
      <p class="meta">
        {hasCloud.value
          ? "Shows the Auction House prices of other players, and uploads new scans of your own every 10 minutes while you are signed in with Battle.net."
          : "There is no Tallowick Cloud yet. Auction House prices come from your own scans."}
      </p>
      <TextField setting="marketServerUrl" label="Server URL" placeholder={serviceOrigin} />
      <Choice
        label="Region"
        value={isRegionChosen ? current.marketRegion : ""}
        options={[["", "As in the game"], ...regions]}
        onChange={(region) =>
          settings.patchConfig({ marketRegion: region || "us", marketRegionChosen: region !== "" })
        }
      />
    </Card>
  );
}

function CompanionCard() {
  const isInstalling = installing.value;
  return (
    <Card title="Tallowick Companion Suite">
      <p class="meta">
        Addons for every client of the game: the minimap button and module manager (<code>/tc</code>), the
        passive <b>Codex Collector</b>, the synced <b>Leveling Guide</b> (<code>/twguide</code>) and the
        cooldowns of professions.
      </p>
      <div class="settings-actions">
        {companion.value ? (
          <span class="pill ok">Installed · Auto-updates with Tallowick</span>
        ) : (
          <button class="primary" disabled={!selected.value || isInstalling} onClick={installCompanion}>
            {isInstalling ? "Installing..." : `Install Companion into ${selected.value?.name ?? "WoW"}`}
          </button>
        )}
        <button disabled={!selected.value} onClick={() => goTo("companion")}>
          Open Companion Hub
        </button>
      </div>
    </Card>
  );
}

const ApplicationCard = () => (
  <Card title="Tallowick Application">
    <div class="settings-actions">
      <button disabled={checking.value} onClick={checkForUser}>
        Check for App Updates
      </button>
      <button onClick={settings.uninstall}>Uninstall Tallowick</button>
    </div>
  </Card>
);

function SaveStatus() {
  const { value: status } = settings.saving;
  if (status === "saving") return <span class="pill">Saving…</span>;
  if (status === "saved") return <span class="pill ok">Saved</span>;
  return <small class="meta">Changes save automatically</small>;
}

export function SettingsPage() {
  const current = config.value;
  return (
    <>
      <StageHeader
        title="Settings"
        subtitle="Preferred addon source, background updates, and desktop behavior"
      >
        <span role="status">
          <SaveStatus />
        </span>
      </StageHeader>
      <div class="stage-content">
        {current && (
          <div class="settings-grid">
            <SourceCard current={current} />
            <ConnectionCards />
            <BackgroundCard />
            <FoldersCard paths={current.customPaths} />
            <ServerCard current={current} />
            <CompanionCard />
            <ApplicationCard />
          </div>
        )}
      </div>
    </>
  );
}
