import { useMemo } from "preact/hooks";
import type { CodexItemDetail, ItemMarket } from "../../bridge/codex";
import { desktopApi } from "../../bridge/desktop";
import type { MarketTrendItem } from "../../bridge/records";
import { formatDay, formatNumber, itemLinkCommand } from "../../format";
import { selected } from "../../state/clients";
import { commentThread, type CommentThread } from "../../state/codex/comments";
import { isCompared, toggleCompared } from "../../state/codex/compare";
import { sourceOf } from "../../state/codex/source";
import { marketDays } from "../../state/codex/market-days";
import type { CandleBar } from "../../widgets/game/chart";
import { equipSlotLabel } from "../../widgets/game/colors";
import { ItemDetailCard } from "../../widgets/game/item";
import { CandleLegend, CopperPrice, PriceCandles } from "../../widgets/game/price";
import { CopyIcon } from "../../widgets/icons";
import { useAnswer } from "../../widgets/use-answer";
import { Section } from "../../widgets/views";
import { CodexComments } from "./comments";
import { RelatedGuides } from "./guides";
import { EntityLink } from "./links";
import { MyListsBox } from "./lists";
import { CopyButton, DataminedNote, EntityGrid, Facts, MarketPeriods, Parts } from "./parts";
import { pinCategory } from "./ranks";
import { RelationTabs } from "./relations";
import { SpawnMaps } from "./spawn-maps";
import { UpgradeForMyCharacters } from "./upgrades";
import { useMarket } from "./use-market";
import { pinsByZone } from "./ways";

export function ItemPage({ entry }: { entry: CodexItemDetail }) {
  const thread = useMemo(() => commentThread("item", entry.id, entry.comments), []);
  return (
    <EntityGrid
      main={
        <Parts>
          {!entry.crowdsourced && <DataminedNote />}
          <ItemDetailCard {...entry} />
          <UpgradeForMyCharacters item={entry} />
          <RelationTabs kind="item" id={entry.id} item={entry} />
          <Sources item={entry} />
          <RelatedGuides
            kind="item"
            id={entry.id}
            name={entry.name}
            zoneNames={[...(entry.droppedBy ?? []), ...(entry.soldBy ?? [])].map(({ zoneName }) => zoneName)}
            npcNames={entry.droppedBy?.map(({ npcName }) => npcName)}
          />
          <Revisions item={entry} />
          <CodexComments kind="item" id={entry.id} name={entry.name} thread={thread} />
        </Parts>
      }
      side={
        <Parts>
          <QuickFacts item={entry} thread={thread} />
          <Market item={entry} />
          <MyListsBox item={entry} />
          {entry.startsQuest && (
            <Section title="Starts Quest">
              <EntityLink class="codex-row-link" to={{ kind: "quest", id: entry.startsQuest.id }}>
                {entry.startsQuest.name}
                <small>Lv {entry.startsQuest.questLevel}</small>
              </EntityLink>
            </Section>
          )}
          <Section title="In-Game Macros">
            <CopyButton text={itemLinkCommand(entry)} told="Copied in-game chat item link command!">
              <CopyIcon />
              Copy In-Game Item Link
            </CopyButton>
          </Section>
        </Parts>
      }
    />
  );
}

/** All places where the player can get the item. */
function Sources({ item }: { item: CodexItemDetail }) {
  const places = useMemo(() => {
    const { containedIn = [], droppedBy = [], soldBy = [] } = item;
    return pinsByZone([
      ...containedIn.map((object) => ({
        thing: {
          kind: "object",
          id: object.objectId,
          name: object.objectName,
          category: "object",
          subName: object.objectType || "Node",
          seenCount: object.dropCount,
        },
        spots: [object],
      })),
      ...droppedBy.map((npc) => ({
        thing: {
          kind: "npc",
          id: npc.npcId,
          name: npc.npcName,
          category: pinCategory(npc.rank),
          rank: npc.rank,
          minLevel: npc.minLevel,
          maxLevel: npc.maxLevel,
          seenCount: npc.dropCount,
        },
        spots: [npc],
      })),
      ...soldBy.map((npc) => ({
        thing: {
          kind: "npc",
          id: npc.npcId,
          name: npc.npcName,
          category: "vendor",
          subName: npc.subName || "Vendor",
          faction: npc.faction,
        },
        spots: [npc],
      })),
    ]);
  }, [item]);
  return <SpawnMaps kind="item" id={item.id} name={item.name} known={places} />;
}

function QuickFacts({ item, thread }: { item: CodexItemDetail; thread: CommentThread }) {
  const { itemLevel, reqLevel, typeLabel, subtypeLabel, equipLoc = "", sellCopper, revisions = [] } = item;
  return (
    <Section title="Quick Facts">
      <Facts
        rows={{
          "Item Level": itemLevel > 0 && itemLevel,
          "Requires Level": reqLevel > 0 && reqLevel,
          Type: [typeLabel, subtypeLabel].filter(Boolean).join(" · "),
          Slot: equipSlotLabel(equipLoc),
          Source: sourceOf(item),
          "Sell Price": sellCopper > 0 && <CopperPrice copper={sellCopper} />,
          Patch: revisions.length > 0 && (revisions[0]!.patchTag || "Current"),
        }}
      />
      <button
        class="codex-full"
        onClick={() => document.getElementById("codex-comments")?.scrollIntoView({ behavior: "smooth" })}
      >
        Comments ({thread.count})
      </button>
    </Section>
  );
}

function Market({ item }: { item: CodexItemDetail }) {
  const isPinned = isCompared(item);
  return (
    <Section title="Auction House Market" aside={<MarketPeriods />}>
      <Prices item={item} />
      <button class={`codex-full ${isPinned ? "active" : ""}`} onClick={() => toggleCompared(item)}>
        {isPinned ? "Remove from Compare" : "+ Pin to Compare (max 3)"}
      </button>
    </Section>
  );
}

/** The item's price on the player's own market. Prices of other markets are listed below it. */
function Prices({ item: { id, market: others } }: { item: CodexItemDetail }) {
  const { market, isLoading } = useMarket([id]);
  const trend = market?.items.find(({ itemId }) => itemId === id);
  const realm = market?.activeRealm;
  if (!trend && !others) {
    return (
      <p class="codex-note">
        No recent Auction House scans uploaded for this item (likely Bind on Pickup or unauctioned).
      </p>
    );
  }
  return (
    <>
      {trend ? (
        <OwnPrices key={`${id}/${realm}`} trend={trend} realm={realm!} />
      ) : (
        <p class="codex-note">
          {isLoading ? "Looking for prices…" : `Nobody has offered it${realm ? ` on ${realm}` : ""} lately.`}
        </p>
      )}
      {others && <RealmBreakdown market={others} />}
    </>
  );
}

function OwnPrices({ trend, realm }: { trend: MarketTrendItem; realm: string }) {
  const { itemId, currentCopper, availableQty, seenAt } = trend;
  const days = marketDays.value;
  const client = selected.value;
  const history = useAnswer<CandleBar[]>(
    [],
    async () => (client ? (await desktopApi.getItemCandles(client, realm, itemId, days)).candles : []),
    [days],
  );
  const bars = history.value;
  return (
    <>
      <b class="codex-price">
        <CopperPrice copper={currentCopper} />
      </b>
      <small>
        Realm: {realm}
        {seenAt && ` • ${formatDay(seenAt)}`}
        {typeof availableQty === "number" && ` • ${formatNumber(availableQty)} listed`}
      </small>
      {bars.length > 0 && (
        <p>
          {days}d Range: <CopperPrice copper={Math.min(...bars.map(({ low }) => low))} />–
          <CopperPrice copper={Math.max(...bars.map(({ high }) => high))} />
        </p>
      )}
      {bars.length >= 2 && (
        <>
          <PriceCandles candles={bars} isNarrow />
          <CandleLegend />
        </>
      )}
    </>
  );
}

const RealmBreakdown = ({ market: { realm, latestCopper, realms = [] } }: { market: ItemMarket }) => (
  <>
    <h3>Realm Breakdown</h3>
    <Facts
      rows={Object.fromEntries(
        (realms.length > 0 ? realms.slice(0, 6) : [{ realm, latestCopper }]).map((one) => [
          one.realm,
          <CopperPrice key={one.realm} copper={one.latestCopper} />,
        ]),
      )}
    />
  </>
);

function Revisions({ item: { revisions = [] } }: { item: CodexItemDetail }) {
  if (revisions.length === 0) return null;
  return (
    <Section title={`Patch History (${revisions.length})`}>
      <ul class="codex-revisions">
        {revisions.map(({ versionNum, patchTag, observedAt, itemLevel, changedFields = [] }) => (
          <li key={versionNum}>
            <b>
              v{versionNum} — Patch {patchTag || "unknown"}
            </b>
            <small>{formatDay(observedAt)}</small>
            <p>
              iLvl {itemLevel}
              {changedFields.length > 0 && (
                <>
                  {" · Changed: "}
                  <b>{changedFields.join(", ")}</b>
                </>
              )}
            </p>
          </li>
        ))}
      </ul>
    </Section>
  );
}
