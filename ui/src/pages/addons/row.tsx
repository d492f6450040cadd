import type { InstalledAddon } from "../../bridge/records";
import { bareVersion, countLabel, providerLabel } from "../../format";
import { searchForLocal } from "../../state/addons/browse";
import { openInstalledAddonDetails } from "../../state/addons/details";
import * as installing from "../../state/addons/installing";
import { addonKey, isOfCatalogue } from "../../state/addons/rows";
import { companion } from "../../state/companion";
import { showInfo } from "../../state/toast";
import { InstallProgressBar, Thumb } from "../../widgets/addon";
import { PinIcon, TrashIcon, UndoIcon } from "../../widgets/icons";

const statusPills: Partial<Record<InstalledAddon["status"], [look: string, label: string]>> = {
  pinned: ["gold", "Pinned"],
  up_to_date: ["ok", "Up to date"],
  update_available: ["warn", "Update available"],
};

/**
 * A catalogue and an add-on may write the same version differently. So if an add-on is up to date, only one version is
 * shown.
 */
function versionLine({ name, installedVersion, latestVersion, status, folders }: InstalledAddon): string {
  const names = [name, ...folders];
  const current = bareVersion(installedVersion, names);
  const latest = bareVersion(latestVersion, names);
  const next = latest && latest !== current && status !== "up_to_date" ? ` → ${latest}` : "";
  return `${current || "Installed"}${next}${folders.length > 1 ? ` • ${countLabel(folders.length, "folder")}` : ""}`;
}

/**
 * The add-on that was removed last, until the pointer moves. The next row moves up under the pointer, and a second
 * click must not remove that one.
 */
let removed: InstalledAddon | null = null;

function remove(addon: InstalledAddon, click: MouseEvent): void {
  if (removed && removed.id !== addon.id)
    return showInfo(`Removed ${removed.name} alone. Move the pointer to remove ${addon.name}, too.`);
  const isByPointer = click.detail > 0;
  if (isByPointer) {
    removed = addon;
    const handTremor = 8;
    const moved = new AbortController();
    const look = ({ clientX, clientY }: PointerEvent) => {
      if (Math.hypot(clientX - click.clientX, clientY - click.clientY) < handTremor) return;
      removed = null;
      moved.abort();
    };
    // On a touch screen there is no move before a tap at another place, so a press also counts.
    for (const event of ["pointermove", "pointerdown"] as const)
      addEventListener(event, look, { signal: moved.signal });
  }
  installing.askToUninstall(addon);
}

function RowActions({ addon }: { addon: InstalledAddon }) {
  const isBusy = installing.busy(addonKey(addon)).value;
  const [update] = installing.updatesOf([addon]);
  const isTracked = isOfCatalogue(addon);
  const pinTitle = addon.pinned ? "Unpin version (allow updates)" : "Pin version (ignore updates)";
  return (
    <div class="actions">
      {update && (
        <button
          class="primary"
          disabled={isBusy}
          aria-label={`Update ${addon.name}`}
          onClick={() => installing.install(update)}
        >
          {isBusy ? "Updating..." : "Update"}
        </button>
      )}
      {addon.provider === "local" && addon !== companion.value && (
        <button
          class="ghost"
          title="Search the catalogues for this addon"
          aria-label={`Find updates for ${addon.name}`}
          onClick={() => searchForLocal(addon)}
        >
          Find Updates
        </button>
      )}
      {addon.hasRollback && addon.externalId !== null && (
        <button
          class="icon-btn ghost"
          disabled={isBusy}
          title={
            addon.isFirstVersion
              ? "Undo the installation: there is no previous version"
              : "Roll back to previous version"
          }
          aria-label={
            addon.isFirstVersion
              ? `Undo the installation of ${addon.name}, which has no previous version`
              : `Roll back ${addon.name} to its previous version`
          }
          onClick={() => installing.rollback(addon)}
        >
          <UndoIcon />
        </button>
      )}
      {isTracked && (
        <button
          class={addon.pinned ? "icon-btn" : "icon-btn ghost"}
          disabled={isBusy}
          title={pinTitle}
          aria-label={`${pinTitle}: ${addon.name}`}
          aria-pressed={addon.pinned}
          onClick={() => installing.togglePin(addon)}
        >
          <PinIcon />
        </button>
      )}
      <button
        class="icon-btn ghost"
        disabled={isBusy}
        title="Uninstall addon"
        aria-label={`Uninstall ${addon.name}`}
        onClick={(click) => remove(addon, click)}
      >
        <TrashIcon />
      </button>
    </div>
  );
}

export function AddonRow({ addon }: { addon: InstalledAddon }) {
  const pill = statusPills[addon.status];
  const isTracked = isOfCatalogue(addon);
  const open = (event: MouseEvent) =>
    (event.target as Element).closest(".actions") ?? openInstalledAddonDetails(addon);
  return (
    <li class={`addon-row ${isTracked ? "clickable" : ""}`} onClick={open}>
      <Thumb url={addon.thumbnailUrl} name={addon.name} />
      <div class="info">
        <div class="title-line">
          {isTracked ? (
            <button class="addon-name link">{addon.name}</button>
          ) : (
            <span class="addon-name">{addon.name}</span>
          )}
          <span class="pill">{providerLabel(addon.provider)}</span>
          {pill && <span class={`pill ${pill[0]}`}>{pill[1]}</span>}
          {addon.notice && <span class="pill">{addon.notice}</span>}
          {addon.fault && (
            <span class="pill warn" title="The game does not load this addon">
              {addon.fault}
            </span>
          )}
        </div>
        <div class="meta">{versionLine(addon)}</div>
        <InstallProgressBar id={addonKey(addon)} />
      </div>
      <RowActions addon={addon} />
    </li>
  );
}
