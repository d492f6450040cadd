import { useEffect } from "preact/hooks";
import type { MarketSnapshot } from "../../bridge/records";
import { formatUnixDateTime } from "../../format";
import { hasCloud, loggedIn, openAccountModal } from "../../state/account";
import { selected, selectedId } from "../../state/clients";
import { openPage } from "../../state/market/everything";
import { openClient, tab, type MarketTab } from "../../state/market/lists";
import { chooseRealm, isForeign, loadMarket, refresh, refreshing, snapshot } from "../../state/market/prices";
import { EmptyCard, StageHeader, StageTabs } from "../../widgets/stage";
import { CooldownProfits } from "./cooldowns";
import "./market.css";
import { RaidShopping } from "./raid";
import { Trends } from "./trends";

const tabs: { id: MarketTab; label: string }[] = [
  { id: "trends", label: "Trends & Watchlist" },
  { id: "cooldowns", label: "Cooldown Profits" },
  { id: "raid", label: "Raid Shopping List" },
];

const subtitles: Record<string, string> = {
  community: "Community prices",
  hybrid: "Local + community prices",
};

/** The market: prices at the auction house, profits of crafts, and costs of raids. */
export function MarketPage() {
  useEffect(openPage, []);
  useEffect(openClient, [selectedId.value]);
  const market = snapshot.value;
  const prices = subtitles[market?.source ?? ""] ?? "Auction House price trends";
  return (
    <>
      <StageHeader
        title="Market"
        hasTabs
        subtitle={
          <>
            {market?.lastScannedAt && `Updated ${formatUnixDateTime(market.lastScannedAt)} • `}
            {market?.lastAutoUploadedAt && `Shared ${formatUnixDateTime(market.lastAutoUploadedAt)} • `}
            {prices}
          </>
        }
      >
        {market && market.realms.length > 0 && <RealmChoice market={market} />}
        {market?.hasLocalScan && <ScanState market={market} />}
        <button disabled={refreshing.value} onClick={refresh}>
          Refresh
        </button>
      </StageHeader>
      <StageTabs label="Market" tabs={tabs} active={tab.value} onChoose={(id) => (tab.value = id)} />
      <div class="stage-content shell-colors market-page">
        {market?.hasData ? <Shown market={market} /> : <NoPrices />}
      </div>
    </>
  );
}

const Shown = ({ market }: { market: MarketSnapshot }) => (
  <>
    {isForeign(market) && (
      <p class="market-foreign" role="status">
        {market.missingRealm
          ? `No prices of ${market.missingRealm} yet. These are ${market.activeRealm}'s. `
          : `These are ${market.activeRealm}'s prices. Choose your own market above. `}
        <HowToScan />
      </p>
    )}
    {tab.value === "trends" && <Trends market={market} />}
    {tab.value === "cooldowns" && <CooldownProfits market={market} />}
    {tab.value === "raid" && <RaidShopping market={market} />}
  </>
);

/** The game writes the add-on's file only then. */
const HowToScan = () => (
  <>
    With the add-on <b>Auctionator</b>, scan the auction house, then log out or type <code>/reload</code>.
  </>
);

/**
 * If the shown prices are another realm's, the box has the name of the player's own one. So he can choose the other one,
 * if he plays there as well.
 */
function RealmChoice({ market }: { market: MarketSnapshot }) {
  const chosen = market.missingRealm ?? market.activeRealm;
  const [label, what] =
    selected.value?.flavor === "forever" ? ["Ruleset:", "WoW Forever ruleset"] : ["Server:", "server"];
  return (
    <label class="market-realm" title={`Select ${what} for prices & automatic uploads`}>
      {label}
      <select value={chosen} onChange={(event) => chooseRealm(event.currentTarget.value)}>
        {!market.realms.includes(chosen) && (
          <option value={chosen} disabled>
            {chosen || "Not known"}
          </option>
        )}
        {market.realms.map((realm) => (
          <option key={realm} value={realm}>
            {realm || "Not known"}
          </option>
        ))}
      </select>
    </label>
  );
}

function uploadTitle({ localScanSha256, lastAutoUploadedAt }: MarketSnapshot): string {
  if (!localScanSha256) {
    return "Local Auctionator / Auctioneer scan files are hashed and auto-uploaded every 10 minutes";
  }
  const uploaded = lastAutoUploadedAt ? ` • Last uploaded ${formatUnixDateTime(lastAutoUploadedAt)}` : "";
  return `SHA-256 ${localScanSha256.slice(0, 10)}… • Checked automatically every 10 minutes${uploaded}`;
}

/** Whether the player's own scans are shared with other players. */
function ScanState({ market }: { market: MarketSnapshot }) {
  if (loggedIn.value) {
    return (
      <span class="pill ok" title={uploadTitle(market)}>
        {refreshing.value ? "Checking Scan..." : "Auto-Sync (10m)"}
      </span>
    );
  }
  if (!hasCloud.value) return null;
  return (
    <>
      <span
        class="pill"
        title="Local scan cached on disk — sign in with Battle.net to enable automatic 10-minute uploads and catch-up sync"
      >
        {refreshing.value ? "Checking Scan..." : "Saved Locally (Sign in to Sync)"}
      </span>
      <button
        class="primary"
        title="Sign in with Battle.net to sync queued local scans to Tallowick Market"
        onClick={() => openAccountModal()}
      >
        Sign in with Battle.net
      </button>
    </>
  );
}

function NoPrices() {
  if (!snapshot.isKnown.value && !snapshot.problem.value) return <p class="stage-loading">Loading prices…</p>;
  return (
    <EmptyCard
      title="No Market Prices Available Yet"
      text={
        !hasCloud.value ? (
          <>
            Tallowick reads them from your own scans in {selected.value?.name}. <HowToScan />
          </>
        ) : (
          <>
            Tallowick automatically pulls historic prices from the community market server when available, or
            reads local <b>Auctionator</b> / <b>Auctioneer</b> scans from {selected.value?.name}. Check your
            internet connection or run an in-game Auction House scan and <code>/reload</code>.
          </>
        )
      }
    >
      <button class="primary" onClick={() => loadMarket()}>
        Refresh Prices
      </button>
    </EmptyCard>
  );
}
