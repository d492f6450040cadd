import type { CodexItemDetail, ItemMarket } from "../../bridge/codex";
import { quotedChatText } from "../../format";
import { isCompared, toggleCompared } from "../../state/codex/compare";
import { chooseMarketDays, marketDays, marketPeriods } from "../../state/codex/market-days";
import { ItemDetailCard } from "../../widgets/game/item";
import { CopperPrice, PriceCandles } from "../../widgets/game/price";
import { CopyIcon } from "../../widgets/icons";
import { Segmented } from "../../widgets/segmented";
import { Section } from "../../widgets/views";
import { candleBars, priceRange } from "./item-prices";
import { CopyButton, DataminedNote, EntityGrid, EntityLink, Facts } from "./parts";
import { UpgradeForMyCharacters } from "./upgrades";

export const ItemPage = ({ entry }: { entry: CodexItemDetail }) => (
  <EntityGrid
    main={
      <>
        {!entry.crowdsourced && <DataminedNote />}
        <ItemDetailCard {...entry} />
        <UpgradeForMyCharacters item={entry} />
        <Revisions item={entry} />
      </>
    }
    side={
      <>
        <QuickFacts item={entry} />
        <Market item={entry} />
        {entry.startsQuest && (
          <Section title="Starts Quest">
            <EntityLink class="codex-row-link" to={{ kind: "quest", id: entry.startsQuest.id }}>
              {entry.startsQuest.name}
              <small>Lv {entry.startsQuest.questLevel}</small>
            </EntityLink>
          </Section>
        )}
        <Section title="In-Game Macros">
          <CopyButton text={chatLinkCommand(entry)} told="Copied in-game chat item link command!">
            <CopyIcon />
            Copy In-Game Item Link
          </CopyButton>
        </Section>
      </>
    }
  />
);

/** Writes the item as a link into the game's chat. There a bar is written by its number. */
export const chatLinkCommand = ({ id, name }: { id: number; name: string }): string => {
  const bar = "\\124";
  const link = `${bar}cffffffff${bar}Hitem:${Math.max(0, Math.trunc(id))}:0:0:0${bar}h[${quotedChatText(name)}]${bar}h${bar}r`;
  return `/run DEFAULT_CHAT_FRAME:AddMessage("${link}")`;
};

function QuickFacts({ item }: { item: CodexItemDetail }) {
  const { itemLevel, reqLevel, typeLabel, subtypeLabel, equipLoc, sellCopper, revisions = [] } = item;
  return (
    <Section title="Quick Facts">
      <Facts
        rows={{
          "Item Level": itemLevel > 0 && itemLevel,
          "Requires Level": reqLevel > 0 && reqLevel,
          Type: [typeLabel, subtypeLabel].filter(Boolean).join(" · "),
          Slot: equipLoc.replace(/^INVTYPE_/, "").replaceAll("_", " "),
          "Sell Price": sellCopper > 0 && <CopperPrice copper={sellCopper} />,
          Patch: revisions.length > 0 && (revisions[0]!.patchTag || "Current"),
        }}
      />
    </Section>
  );
}

function Market({ item }: { item: CodexItemDetail }) {
  const { market } = item;
  const isPinned = isCompared(item);
  return (
    <Section
      title="Auction House Market"
      aside={
        <Segmented
          label="Market timeframe"
          options={marketPeriods.map((days) => [`${days}`, `${days}d`])}
          chosen={`${marketDays.value}`}
          onChoose={(text) => chooseMarketDays(marketPeriods.find((days) => `${days}` === text)!)}
        />
      }
    >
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
        Realm: {realm} • {day}
        {typeof qty === "number" && ` • ${qty.toLocaleString()} listed`}
      </small>
      <p>
        {marketDays.value}d Range: <CopperPrice copper={low} />–<CopperPrice copper={high} />
      </p>
      {bars.length >= 2 && <PriceCandles candles={bars} />}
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
        {revisions.map(({ versionNum, patchTag, observedAt, itemLevel, changedFields }) => (
          <li key={versionNum}>
            <b>
              v{versionNum} — Patch {patchTag || "unknown"}
            </b>
            <small>{new Date(observedAt * 1000).toLocaleDateString()}</small>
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
