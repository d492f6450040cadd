import { hasCloud } from "../../state/account";
import { isAddonInstalled } from "../../state/addons/installed";
import { addonKey } from "../../state/addons/rows";
import { selected } from "../../state/clients";
import * as community from "../../state/packs/community";
import { openCreate, openImport, openUpload } from "../../state/packs/creating";
import * as packs from "../../state/packs/packs";
import { canRenew, firstVersion, isOnItsWay, opening } from "../../state/packs/publishing";
import { CheckRow } from "../../widgets/field";
import { CopyIcon, TrashIcon, UploadIcon } from "../../widgets/icons";
import { Segmented } from "../../widgets/segmented";
import { EmptyCard } from "../../widgets/stage";
import { AddonsHeader } from "../addons/header";
import { CommunityPacks } from "./community";
import { AccountButton, DirectoryFilters } from "./directory";
import "./packs.css";

function PackAddons({ pack }: { pack: packs.PackCard }) {
  const isInstalling = packs.installing.value === pack.id;
  return (
    <ul class="pack-addons">
      {pack.addons.map((addon) => (
        <li key={addonKey(addon)}>
          <CheckRow
            checked={packs.isChecked(pack, addon)}
            disabled={isInstalling}
            onChange={(wanted) => packs.check(pack, addon, wanted)}
          >
            {addon.name}
            {isAddonInstalled(addon) && <span class="pill ok">Installed</span>}
            <small>{addon.role}</small>
          </CheckRow>
        </li>
      ))}
    </ul>
  );
}

function installLabel(pack: packs.PackCard, count: number): string {
  if (packs.installing.value === pack.id) return "Installing...";
  return count === 0 ? "All Installed" : `Install Selected (${count})`;
}

function uploadLabel(pack: packs.PackCard, isRenewal: boolean): string {
  if (opening.value === pack.id) return "Opening...";
  if (isOnItsWay(pack)) return "Uploading...";
  return isRenewal ? "Update" : "Upload";
}

function LocalPack({ pack }: { pack: packs.PackCard }) {
  const { own, name } = pack;
  const isRenewal = own !== undefined && canRenew(own);
  const count = packs.checkedOf(pack).length;
  return (
    <li class="card pack-card">
      <header>
        <h2>{name}</h2>
        {own && <span class="pill">v{own.version || firstVersion}</span>}
        <span class={own ? "pill gold" : "pill"}>{pack.badge}</span>
      </header>
      <p>{pack.tagline}</p>
      <PackAddons pack={pack} />
      <footer>
        {hasCloud.value && (
          <button
            class="ghost"
            title={
              isRenewal
                ? "Choose this pack's addons anew and update it on Tallowick Cloud"
                : "Upload this addon pack to Tallowick Cloud under your BattleTag"
            }
            disabled={opening.value !== "" || isOnItsWay(pack)}
            onClick={() => openUpload(pack)}
          >
            <UploadIcon /> {uploadLabel(pack, isRenewal)}
          </button>
        )}
        <button
          class="ghost"
          title="Copy offline share code for this pack"
          onClick={() => void packs.copyCode(pack)}
        >
          <CopyIcon /> Code
        </button>
        {own && (
          <button
            class="ghost icon-btn"
            title="Delete local custom pack"
            aria-label={`Delete ${name}`}
            onClick={() => packs.askToRemove(own)}
          >
            <TrashIcon />
          </button>
        )}
        <button
          class="primary"
          disabled={count === 0 || packs.installing.value !== ""}
          onClick={() => void packs.installPack(pack)}
        >
          {installLabel(pack, count)}
        </button>
      </footer>
    </li>
  );
}

const LocalPacks = () =>
  packs.cards.value.length > 0 ? (
    <ul class="pack-grid" aria-label="My packs">
      {packs.cards.value.map((pack) => (
        <LocalPack key={pack.id} pack={pack} />
      ))}
    </ul>
  ) : (
    <EmptyCard
      title={`No starter packs for ${selected.value?.name} yet`}
      text="Create a custom pack from your installed addons, browse the Community Directory, or import a friend's share code."
    />
  );

const segments = [
  ["local", "My & Starter Packs"],
  ["community", "Community Directory"],
] as const;

export function PacksPage() {
  const { segment, directory } = community;
  const isLocal = segment.value === "local";
  return (
    <>
      <AddonsHeader active="packs">
        <AccountButton invitation="Sign in with Battle.net to upload and sync packs" />
        <button onClick={openImport}>Import Code</button>
        <button class="primary" onClick={openCreate}>
          Create Pack
        </button>
      </AddonsHeader>
      <div class="search-bar-wrap packs-bar">
        <Segmented
          label="Packs"
          options={segments}
          chosen={segment.value}
          onChoose={(id) => (segment.value = id)}
        />
        {isLocal ? (
          <span class="meta">
            Build a custom pack from your installed addons and{" "}
            {hasCloud.value
              ? "upload it to Tallowick Cloud under your Battle.net login"
              : "share it with its code"}
          </span>
        ) : (
          hasCloud.value && (
            <DirectoryFilters
              directory={directory}
              placeholder="Search community addon packs, BattleTag, or tag..."
            />
          )
        )}
      </div>
      <div class="stage-content">{isLocal ? <LocalPacks /> : <CommunityPacks />}</div>
    </>
  );
}
