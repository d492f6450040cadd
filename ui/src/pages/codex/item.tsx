import { useMemo } from "preact/hooks";
import type { CodexItemDetail, ItemMarket } from "../../bridge/codex";
import { formatDay, formatNumber, itemLinkCommand } from "../../format";
import { commentThread, type CommentThread } from "../../state/codex/comments";
import { isCompared, toggleCompared } from "../../state/codex/compare";
import { sourceOf } from "../../state/codex/source";
import { marketDays } from "../../state/codex/market-days";
import { ItemDetailCard } from "../../widgets/game/item";
import { CopperPrice, PriceCandles } from "../../widgets/game/price";
import { CopyIcon } from "../../widgets/icons";
import { Section } from "../../widgets/views";
import { CodexComments } from "./comments";
import { RelatedGuides } from "./guides";
import { candleBars, priceRange } from "./item-prices";
import { EntityLink } from "./links";
import { MyListsBox } from "./lists";
import { CopyButton, DataminedNote, EntityGrid, Facts, MarketPeriods, Parts } from "./parts";
import { pinCategory } from "./ranks";
import { RelationTabs } from "./relations";
import { SpawnMaps } from "./spawn-maps";
import { UpgradeForMyCharacters } from "./upgrades";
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

/** Everywhere the item can be had. */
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
          Slot: equipLoc.replace(/^INVTYPE_/, "").replaceAll("_", " "),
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
  const { market } = item;
  const isPinned = isCompared(item);
  return (
    <Section title="Auction House Market" aside={<MarketPeriods />}>
      {market ? (
        <Prices market={market} />
      ) : (
        <p class="codex-note">
          No recent Auction House scans uploaded for this item (likely Bind on Pickup or unauctioned).
        </p>
      )}
      <button class={`codex-full ${isPinned ? "active" : ""}`} onClick={() => toggleCompared(item)}>
        {isPinned ? "Remove from Compare" : "+ Pin to Compare (max 3)"}
      </button>
    </Section>
  );
}

function Prices({ market }: { market: ItemMarket }) {
  const { latestCopper, realm, day, qty, realms = [] } = market;
  const bars = candleBars(market, marketDays.value);
  const [low, high] = priceRange(market, bars);
  return (
    <>
      <b class="codex-price">
        <CopperPrice copper={latestCopper} />
      </b>
      <small>
        Realm: {realm} • {formatDay(day)}
        {typeof qty === "number" && ` • ${formatNumber(qty)} listed`}
      </small>
      <p>
        {marketDays.value}d Range: <CopperPrice copper={low} />–<CopperPrice copper={high} />
      </p>
      {bars.length >= 2 && <PriceCandles candles={bars} isNarrow />}
      {realms.length > 1 && (
        <>
          <h3>Realm Breakdown</h3>
          <Facts
            rows={Object.fromEntries(
              realms
                .slice(0, 6)
                .map(({ realm: name, latestCopper: copper }) => [
                  name,
                  <CopperPrice key={name} copper={copper} />,
                ]),
            )}
          />
        </>
      )}
    </>
  );
}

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
