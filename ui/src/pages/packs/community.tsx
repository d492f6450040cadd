import { flavorInfo } from "../../bridge/flavors";
import type { CommunityPackSummary } from "../../bridge/records";
import { countLabel, formatNumber, relativeAge } from "../../format";
import { hasCloud } from "../../state/account";
import { selected } from "../../state/clients";
import * as community from "../../state/packs/community";
import { openCreate } from "../../state/packs/creating";
import { customPacks, installing } from "../../state/packs/packs";
import { DirectoryList, PackTags, UnpublishButton } from "./directory";

function aboutPack({ version, flavor, downloads, updatedAt }: CommunityPackSummary): string {
  const age = updatedAt > 0 ? relativeAge(`ms:${updatedAt * 1000}`) : "";
  return [`v${version}`, flavorInfo(flavor).shortLabel, `↓ ${formatNumber(downloads)}`, age]
    .filter(Boolean)
    .join(" • ");
}

function CommunityPack({ pack }: { pack: CommunityPackSummary }) {
  const isBusy = community.directory.busy(pack.id).value;
  const hasCopy = customPacks.value.some(({ serverId }) => serverId === pack.id);
  return (
    <li class={`card pack-card ${pack.isOwner ? "owned" : ""}`}>
      <header>
        <h2>{pack.name}</h2>
        <span class="pill">v{pack.version}</span>
        {pack.isOwner && <span class="pill gold">Your Pack</span>}
      </header>
      <p>{pack.tagline}</p>
      <div>
        <span class="pill">{countLabel(pack.itemCount, "addon")}</span>
      </div>
      {pack.description && <p class="pack-description">{pack.description}</p>}
      <span class="meta">{aboutPack(pack)}</span>
      <div class="card-tags">
        <PackTags tags={pack.tags} />
      </div>
      <footer>
        <button
          class="ghost"
          title="Save a copy to My & Starter Packs so you can customize checkboxes"
          disabled={isBusy}
          onClick={() => void community.pull(pack, false)}
        >
          {hasCopy ? "Sync Copy" : "Pull Pack"}
        </button>
        <UnpublishButton pack={pack} isBusy={isBusy} onClick={() => community.askToRemove(pack)} />
        <button
          class="primary"
          disabled={isBusy || installing.value !== ""}
          onClick={() => void community.pull(pack, true)}
        >
          {isBusy ? "Pulling..." : "Pull & Install"}
        </button>
      </footer>
    </li>
  );
}

export const CommunityPacks = () => (
  <DirectoryList
    directory={community.directory}
    what="community addon pack"
    hint="Pull a pack to inspect its addons locally, or Pull & Install in one click"
    words={{
      noCloud: "Until then, send friends the code of a pack: Code copies it, and Import Code takes theirs.",
      loading: "Fetching shared addon loadouts from the Tallowick community directory.",
      unfitting:
        "No packs matched your current search filters. Try clearing your query or switching to All WoW Flavors.",
      none: `Be the first to publish an addon pack for ${selected.value?.name}! Click Create Pack above to build and upload one under your BattleTag.`,
    }}
    action={
      <button class="primary" onClick={openCreate}>
        {hasCloud.value ? "Create & Upload Pack" : "Create Pack"}
      </button>
    }
  >
    {(pack) => <CommunityPack key={pack.id} pack={pack} />}
  </DirectoryList>
);
