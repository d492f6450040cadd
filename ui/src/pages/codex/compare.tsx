import type { CodexItemDetail } from "../../bridge/codex";
import { clearCompared, compared, isOpen, tellingLines, toggleCompared } from "../../state/codex/compare";
import { oldPriceOf, priceOf } from "../../state/market/price-of";
import { CopperPrice, SeenPrice } from "../../widgets/game/price";
import { ThingLink } from "./links";
import { Facts } from "./parts";

/** The pinned items side by side at the bottom of the page. */
export const CompareDrawer = () => (
  <section class="codex-compare" aria-label="Compare items">
    <header>
      <b>Compare ({compared.value.length}/3)</b>
      <button class="ghost" aria-expanded={isOpen.value} onClick={() => (isOpen.value = !isOpen.value)}>
        {isOpen.value ? "Hide ▾" : "Show Side-by-Side ▴"}
      </button>
      <button class="ghost codex-end" onClick={clearCompared}>
        Clear
      </button>
    </header>
    {isOpen.value && (
      <div class="codex-compared">
        {compared.value.map((item) => (
          <ComparedItem key={item.id} item={item} />
        ))}
      </div>
    )}
  </section>
);

function ComparedItem({ item }: { item: CodexItemDetail }) {
  const { id, name, icon, typeLabel, subtypeLabel, itemLevel, reqLevel, market, sellCopper } = item;
  const drop = item.droppedBy?.[0];
  const copper = priceOf(id, market?.latestCopper);
  return (
    <article>
      <header>
        <ThingLink kind="item" id={id} name={name} icon={icon} seed={item} size={24} />
        <button class="ghost" aria-label={`Remove ${name}`} onClick={() => toggleCompared(item)}>
          ×
        </button>
      </header>
      <Facts
        rows={{
          "Slot / Type": subtypeLabel || typeLabel || "—",
          "iLvl / Req": `${itemLevel || "—"} / ${reqLevel || "—"}`,
          "AH Min": copper > 0 ? <SeenPrice copper={copper} old={oldPriceOf(id)} /> : "—",
          Vendor: sellCopper > 0 ? <CopperPrice copper={sellCopper} /> : "—",
          "Top Drop": drop
            ? drop.npcName + (typeof drop.dropPct === "number" ? ` (${drop.dropPct.toFixed(1)}%)` : "")
            : "—",
        }}
      />
      {tellingLines(item).map((line) => (
        <p key={line}>{line}</p>
      ))}
    </article>
  );
}
