import type { MarketSnapshot } from "../../bridge/records";
import { selected } from "../../state/clients";
import { isForeign } from "../../state/market/prices";
import { OldPrices, ProfitPill } from "../../widgets/game/badges";
import { CopperPrice } from "../../widgets/game/price";
import { EmptyCard } from "../../widgets/stage";

/** The profit of each crafting cooldown, the best one first. */
export function CooldownProfits({ market }: { market: MarketSnapshot }) {
  const { cooldownProfits, activeRealm } = market;
  if (cooldownProfits.length === 0) {
    return (
      <EmptyCard
        title="Not Enough Price Data for Cooldown Crafts"
        text="Run a full AH scan in Auctionator so Tallowick has prices for cooldown outputs and reagents."
      />
    );
  }
  const best = isForeign(market) ? null : cooldownProfits.find(({ oldPrices }) => oldPrices.length === 0);
  return (
    <>
      <div class="market-line">
        <p>
          Live net profit for {selected.value?.name} long cooldowns on <b>{activeRealm}</b> (before 5% AH cut)
        </p>
        <small>Also shown inline on your Trade Skills tab</small>
      </div>
      {cooldownProfits.map((profit) => {
        const isBest = profit === best && profit.profitCopper > 0;
        return (
          <section key={profit.name} class={`card market-profit ${isBest ? "top" : ""}`}>
            <div>
              <h2>
                {profit.name} <span class="pill">{profit.profession}</span>{" "}
                {isBest && <span class="pill gold">Best Profit</span>}
              </h2>
              <p>
                Output: <CopperPrice copper={profit.outputCopper} /> − Mats ({profit.reagentsSummary}):{" "}
                <CopperPrice copper={profit.reagentCopper} />
              </p>
              <OldPrices of={profit} />
            </div>
            <ProfitPill copper={profit.profitCopper} />
          </section>
        );
      })}
    </>
  );
}
