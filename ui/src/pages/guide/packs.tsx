import type { CommunityPackSummary, LevelingPackSummary } from "../../bridge/records";
import { displayNameFromBattletag } from "../../bridge/web";
import { countLabel } from "../../format";
import { hasCloud } from "../../state/account";
import * as guide from "../../state/guide/guide";
import * as packs from "../../state/guide/packs";
import { raceLabel } from "../../state/guide/steps";
import * as overlays from "../../state/overlays";
import { canRenew } from "../../state/packs/publishing";
import { CopyIcon, DownloadIcon, TrashIcon, UploadIcon } from "../../widgets/icons";
import { Modal } from "../../widgets/modal";
import { Segmented } from "../../widgets/segmented";
import {
  AccountButton,
  DirectoryFilters,
  DirectoryList,
  PackTags,
  UnpublishButton,
} from "../packs/directory";

const title = "Leveling Packs — JSON Builder & Community Directory";

/** The player's leveling packs, and those that others have published. */
export function GuidePacksModal() {
  const count = guide.packs.value?.packs.length ?? 1;
  const isLocal = packs.tab.value === "local";
  return (
    <Modal overlay="guidePacks" class="guide-packs" title={title}>
      <h2>{title}</h2>
      <p class="meta">
        Build or customize JSON routes, sync any active pack directly into <code>TallowickCompanion</code>{" "}
        in-game{hasCloud.value && ", and publish or pull community packs under your Battle.net login"}
      </p>
      <div class="packs-bar">
        <Segmented
          label="Leveling packs"
          options={[
            ["local", `My Packs & JSON (${count})`],
            ["community", "Community Directory"],
          ]}
          chosen={packs.tab.value}
          onChoose={(id) => (packs.tab.value = id)}
        />
        <AccountButton invitation="Sign in with Blizzard Battle.net" />
      </div>
      {isLocal ? <LocalActions /> : hasCloud.value && <CommunityFilters />}
      <div class="guide-packs-list">{isLocal ? <LocalPacks /> : <CommunityPacks />}</div>
      <footer class="modal-footer">
        <span class="meta">
          Per-character quest progress is saved separately for each leveling pack so you can switch freely
          without losing progress.
        </span>
        <button onClick={() => overlays.close("guidePacks")}>Close</button>
      </footer>
    </Modal>
  );
}

// --- The player's own ---

function LocalActions() {
  const { pasted, busy } = packs;
  const text = pasted.value ?? "";
  const isImporting = busy.value === "import";
  return (
    <>
      <div class="packs-bar">
        <button
          title="Download a clean JSON template to build a new leveling pack from scratch"
          onClick={packs.saveTemplate}
        >
          <DownloadIcon /> JSON Template
        </button>
        <button
          title="Import a .json Leveling Pack file and activate it"
          disabled={isImporting}
          onClick={packs.importFile}
        >
          <UploadIcon /> Import .json File
        </button>
        <button
          aria-expanded={pasted.value !== null}
          onClick={() => (pasted.value = pasted.value === null ? "" : null)}
        >
          <CopyIcon /> Paste JSON / Code
        </button>
      </div>
      {pasted.value !== null && (
        <div class="guide-paste">
          <label for="guide-paste">
            Paste a Leveling Pack JSON document or an <code>TWG1:...</code> share code:
          </label>
          <textarea
            id="guide-paste"
            rows={4}
            placeholder='Paste {"format":"tallowick-leveling-pack", ...} JSON or TWG1:... share code here...'
            value={text}
            onInput={(event) => (pasted.value = event.currentTarget.value)}
          />
          <footer class="modal-footer">
            <button onClick={() => (pasted.value = null)}>Cancel</button>
            <button disabled={isImporting || !text.trim()} onClick={() => packs.importText(text, false)}>
              Save to Library
            </button>
            <button
              class="primary"
              disabled={isImporting || !text.trim()}
              onClick={() => packs.importText(text, true)}
            >
              {isImporting ? "Importing..." : "Import & Activate"}
            </button>
          </footer>
        </div>
      )}
    </>
  );
}

const LocalPacks = () => (
  <ul class="pack-grid" aria-label="My packs">
    {guide.packs.value?.packs.map((pack) => (
      <LocalPack key={pack.id} pack={pack} />
    ))}
  </ul>
);

interface AboutProps {
  pack: LevelingPackSummary | CommunityPackSummary;
  /** Additional text in small letters. */
  more?: string;
}

const AboutPack = ({ pack, more }: AboutProps) => (
  <>
    {pack.tagline && <p>{pack.tagline}</p>}
    {pack.description && <p class="pack-description">{pack.description}</p>}
    <div class="card-tags">
      {more && <span class="meta">{more}</span>}
      <PackTags tags={pack.tags} />
    </div>
  </>
);

function LocalPack({ pack }: { pack: LevelingPackSummary }) {
  const isActive = pack.id === guide.activePack.value?.id;
  const chapters = `${countLabel(pack.stepCount, "step")} · ${pack.chapterCount} ch`;
  const author = pack.author && `by ${displayNameFromBattletag(pack.author)}`;
  // The official guide is adapted to each game.
  const origin = [author, !pack.isBuiltin && pack.flavor].filter(Boolean).join(" • ");
  return (
    <li class={`card pack-card ${isActive ? "owned" : ""}`}>
      <header>
        <h2>{pack.name}</h2>
        <span class="pill">v{pack.version}</span>
        {isActive && <span class="pill ok">● Active{packs.inGame(" & Synced")}</span>}
        {pack.isBuiltin && <span class="pill">Official Built-in</span>}
        {pack.serverId && <span class="pill gold">Server Linked</span>}
        <span class="pill">{raceLabel(pack.faction)}</span>
        <span class="meta">{chapters}</span>
      </header>
      <AboutPack pack={pack} more={origin} />
      <LocalPackActions pack={pack} isActive={isActive} />
    </li>
  );
}

function LocalPackActions({ pack, isActive }: { pack: LevelingPackSummary; isActive: boolean }) {
  const isBusy = packs.busy.value !== "";
  const isRenewal = canRenew(pack);
  return (
    <footer>
      <button
        class="ghost"
        title="Export full editable JSON file for this leveling pack"
        disabled={isBusy}
        onClick={() => packs.exportJson(pack)}
      >
        <DownloadIcon /> Export JSON
      </button>
      <button
        class="ghost"
        title="Copy compressed TWG1 share code to clipboard"
        disabled={isBusy}
        onClick={() => packs.copyShareCode(pack)}
      >
        <CopyIcon /> Share Code
      </button>
      {hasCloud.value && (
        <button
          class="ghost"
          title={
            isRenewal
              ? "Push an updated version of this leveling pack to Tallowick Cloud"
              : "Upload this leveling pack to Tallowick Cloud under your BattleTag"
          }
          disabled={packs.isOnItsWay(pack)}
          onClick={() => packs.openPublishForm(pack)}
        >
          <UploadIcon /> {packs.isOnItsWay(pack) ? "Uploading..." : isRenewal ? "Update" : "Upload"}
        </button>
      )}
      {!pack.isBuiltin && (
        <button
          class="ghost icon-btn"
          title="Delete local copy of this leveling pack"
          aria-label={`Delete ${pack.name}`}
          disabled={isBusy}
          onClick={() => packs.askToRemove(pack)}
        >
          <TrashIcon />
        </button>
      )}
      <button
        class="primary"
        title="Activate this route on desktop and compile it into TallowickCompanion in-game"
        disabled={isActive || isBusy}
        onClick={() => packs.activate(pack)}
      >
        {isActive ? "Active" : packs.busy.value === `activate:${pack.id}` ? "Activating..." : "Activate"}
      </button>
    </footer>
  );
}

// --- Those of others ---

function CommunityFilters() {
  const { directory } = packs;
  return (
    <div class="packs-bar">
      <DirectoryFilters
        directory={directory}
        placeholder="Search leveling packs, BattleTag, faction, or tag..."
      >
        <select
          title="Filter by faction"
          value={directory.faction.value}
          onChange={(event) => (directory.faction.value = event.currentTarget.value)}
        >
          <option value="all">All Factions</option>
          <option value="horde">Horde</option>
          <option value="alliance">Alliance</option>
        </select>
      </DirectoryFilters>
    </div>
  );
}

const CommunityPacks = () => {
  const { query, mineOnly, faction } = packs.directory;
  const isAnyOfSide = faction.value !== "all" && !query.value.trim() && !mineOnly.value;
  return (
    <DirectoryList
      directory={packs.directory}
      what="community leveling pack"
      hint={
        <>
          Pull & Activate compiles the pack directly into <code>TallowickCompanion</code> (
          <code>/reload</code> in WoW)
        </>
      }
      words={{
        noCloud:
          "Until then, send friends the code of a pack: Share Code copies it, and Paste JSON / Code takes theirs.",
        loading: "Searching routes uploaded to Tallowick Cloud.",
        unfitting: isAnyOfSide
          ? `Nobody has shared a guide for the ${raceLabel(faction.value)} here yet. If you were sent one, import it.`
          : "No packs matched your search filters. Try clearing your query or switching to All Factions / All Flavors.",
        none: "Export any pack as JSON, customize your route, and click Upload on the My Packs & JSON tab to share the first community pack under your BattleTag!",
      }}
      action={
        isAnyOfSide || !hasCloud.value ? (
          <button class="primary" onClick={packs.openImport}>
            Import a File or Code
          </button>
        ) : (
          <button class="primary" onClick={() => (packs.tab.value = "local")}>
            Open My Packs & JSON Builder
          </button>
        )
      }
    >
      {(pack) => <CommunityPack key={pack.id} pack={pack} />}
    </DirectoryList>
  );
};

function CommunityPack({ pack }: { pack: CommunityPackSummary }) {
  const isBusy = packs.directory.busy(pack.id).value;
  return (
    <li class={`card pack-card ${pack.isOwner ? "owned" : ""}`}>
      <header>
        <h2>{pack.name}</h2>
        <span class="pill">v{pack.version}</span>
        {pack.isOwner && <span class="pill gold">Your Upload</span>}
        <span class="pill">{raceLabel(pack.faction)}</span>
        <span class="pill">{pack.flavor}</span>
        <span class="meta">{countLabel(pack.itemCount, "step")}</span>
      </header>
      <AboutPack pack={pack} more={`↓ ${countLabel(pack.downloads, "download")}`} />
      <footer>
        <button class="ghost" disabled={isBusy} onClick={() => packs.pull(pack, false)}>
          Pull to Library
        </button>
        <UnpublishButton pack={pack} isBusy={isBusy} onClick={() => packs.askToUnpublish(pack)} />
        <button class="primary" disabled={isBusy} onClick={() => packs.pull(pack, true)}>
          {isBusy ? "Pulling..." : "Pull & Activate"}
        </button>
      </footer>
    </li>
  );
}
