// Shows every shared widget with some content: `npm run dev`, then /preview/?page=widgets.
import { signal } from "@preact/signals";
import { render, type ComponentChildren } from "preact";
import "../src/theme/index.css";
import { FactionChip, ParseBadge, ProfitPill, SignalPill } from "../src/widgets/game/badges";
import type { CandleBar } from "../src/widgets/game/chart";
import { classColor, qualityColor } from "../src/widgets/game/colors";
import { GameIcon } from "../src/widgets/game/icon";
import { ItemDetailCard, ItemLink } from "../src/widgets/game/item";
import type { MapPin } from "../src/widgets/game/pins";
import { CopperPrice, PriceCandles, Sparkline } from "../src/widgets/game/price";
import { SpellDetailCard, SpellLink } from "../src/widgets/game/spell";
import { SingleZoneMap, ZoneMinimap } from "../src/widgets/game/zone-map";
import { Segmented } from "../src/widgets/segmented";
import { DataTable, KindPills, Section } from "../src/widgets/views";
import type { FakeCore } from "../tests/fake-core";

const sword = {
  id: 17182,
  flavor: "forever",
  name: "Blade of the Long Evening",
  quality: 4,
  icon: "INV_Sword_39",
  itemLevel: 77,
  reqLevel: 60,
  typeLabel: "Weapon",
  subtypeLabel: "Sword",
  equipLoc: "INVTYPE_WEAPON",
  sellCopper: 123_456,
  market: { latestCopper: 12_345_678 },
  tooltipLines: [
    "Blade of the Long Evening   Phase 3",
    "Item Level 77",
    "Binds when picked up",
    "One-Hand   Sword",
    "81 - 151 Damage",
    "Speed 2.40",
    "+12 Stamina",
    "Equip: Improves your chance to get a critical strike by 1%.",
    '"It grows longer towards night."',
  ],
};
const frost = {
  id: 116,
  name: "Colder Bolt",
  icon: "spell_frost_frostbolt02",
  rankText: "Rank 11",
  school: "Frost",
  className: "Mage",
  reqLevel: 60,
  costText: "290 Mana",
  rangeText: "30 yd range",
  castTimeText: "3 sec cast",
  cooldownText: "",
  tooltipLines: ["Launches a bolt at the enemy and slows its movement by 40% for 9 sec."],
};

function answer({ relPathAndQuery: path }: { relPathAndQuery: string }): unknown {
  if (path.includes("/item/17182")) return sword;
  if (path.includes("/spell/116")) return frost;
  throw "Not found";
}

const candles: CandleBar[] = Array.from({ length: 30 }, (_, index) => {
  const open = 200_000 + Math.round(60_000 * Math.sin(index / 4)) + index * 1500;
  const close = open + Math.round(25_000 * Math.cos(index * 1.7));
  const day = new Date(Date.UTC(2026, 10, 20 + index)).toISOString().slice(0, 10);
  return {
    day,
    open,
    close,
    high: Math.max(open, close) + 9000,
    low: Math.min(open, close) - 7000,
    samples: index + 1,
    qty: index % 3 ? index * 40 : null,
  };
});

const pin = (name: string, category: string, x: number, y: number, level = 0): MapPin => ({
  kind: category === "object" ? "object" : "npc",
  id: Math.round(x * 10),
  name,
  subName: "",
  category,
  rank: category === "rare" ? 2 : 0,
  faction: "",
  minLevel: level,
  maxLevel: level && level + 2,
  x,
  y,
  seenCount: 3,
});
const pins = [
  pin("Marta the Baker", "vendor", 42, 66),
  pin("Old Greyfur", "rare", 64, 40, 11),
  pin("Captain of the Watch", "quest", 48, 42),
  pin("A Chest in the Reeds", "object", 20, 80),
  pin("Murkwater Lurker", "npc", 76, 58, 9),
  pin("Keeper of the Cellar", "boss", 99.5, 20, 14),
  pin("Nowhere", "npc", 0, 40),
];

const choice = signal("30d");
const kind = signal("All");
const openDay = signal(candles[1]!.day);
const told = signal("");

const Part = ({ title, children }: { title: string; children: ComponentChildren }) => (
  <section style={{ margin: "0 0 26px" }}>
    <h2 style={{ margin: "0 0 10px" }}>{title}</h2>
    {children}
  </section>
);
const Row = ({ children }: { children: ComponentChildren }) => (
  <div style={{ display: "flex", flexWrap: "wrap", alignItems: "center", gap: "14px", marginBottom: "10px" }}>
    {children}
  </div>
);

const Prices = () => (
  <Part title="Money and prices">
    <Row>
      {[12_345_678, 1_234_567, 10_001, 250, 99, 0].map((copper) => (
        <CopperPrice key={copper} copper={copper} />
      ))}
      <CopperPrice copper={250} showSign />
      <CopperPrice copper={-250} />
      {["buy", "sell", "fair"].map((signal) => (
        <Sparkline key={signal} signal={signal} points={candles.map(({ close }) => ({ copper: close }))} />
      ))}
      <Sparkline signal="buy" points={[]} />
      <Segmented
        label="Days"
        options={[
          ["14d", "14d"],
          ["30d", "30d"],
          ["90d", "90d"],
        ]}
        chosen={choice.value}
        onChoose={(days) => (choice.value = days)}
      />
    </Row>
    <div style={{ maxWidth: "700px" }}>
      <PriceCandles
        candles={choice.value === "14d" ? candles.slice(-14) : choice.value === "30d" ? candles : []}
      />
    </div>
  </Part>
);

const Things = () => (
  <Part title="Items, spells and players">
    <Row>
      <ItemLink itemId={17182} showIcon />
      <ItemLink itemId={1} />
      <ItemLink
        itemId={2}
        showIcon
        seed={{ name: "Known Already", quality: 3, icon: "inv_misc_bag_08", marketCopper: 900 }}
      />
      <SpellLink spellId={116} showIcon />
      <GameIcon icon="0" />
      <GameIcon icon="" isSpell size={40} />
      {[0, 24, 50, 75, 95, 99, 99.6].map((pct) => (
        <ParseBadge key={pct} pct={pct} />
      ))}
      <FactionChip faction="Horde" />
      <FactionChip faction="Alliance" />
      <FactionChip faction="Steamwheedle" />
      {["Mage", "Death Knight", "Druid"].map((name) => (
        <b key={name} style={{ color: classColor(name) }}>
          {name}
        </b>
      ))}
      {[0, 1, 2, 3, 4, 5, 6].map((quality) => (
        <b key={quality} style={{ color: qualityColor(quality) }}>
          {quality}
        </b>
      ))}
    </Row>
    <div style={{ display: "grid", gridTemplateColumns: "1fr 1fr", gap: "18px" }}>
      <ItemDetailCard {...sword} />
      <SpellDetailCard {...frost} />
      <ItemDetailCard {...sword} name="Unseen Sword" quality={2} tooltipLines={[]} />
    </div>
  </Part>
);

const Lists = () => (
  <Part title="Lists of the large views">
    <Row>
      <KindPills
        label="Kinds"
        options={["All", "Items", "Quests"].map((name) => [name, name])}
        chosen={kind.value}
        onChoose={(name) => (kind.value = name)}
      />
      <input class="tw-input" type="text" placeholder="Filter…" style={{ width: "180px" }} />
      <SignalPill signal="buy" />
      <SignalPill signal="sell" />
      <SignalPill signal="fair" />
      <ProfitPill copper={51_200}> profit</ProfitPill>
      <ProfitPill copper={-900} />
    </Row>
    <Section title="Prices by Day" aside={<span class="meta">{candles.length} days</span>}>
      <DataTable
        label="Prices"
        rows={candles.slice(0, 4)}
        keyOf={({ day }) => day}
        onOpen={({ day }) => (openDay.value = openDay.value === day ? "" : day)}
        below={({ day, samples }) => openDay.value === day && `Seen ${samples} times`}
        columns={[
          { label: "Day", cell: ({ day }) => day },
          { label: "Item", cell: () => <ItemLink itemId={17182} showIcon /> },
          {
            label: "Close",
            right: true,
            width: 120,
            cell: ({ close }) => <CopperPrice copper={close} />,
          },
        ]}
      />
    </Section>
  </Part>
);

const Maps = () => (
  <Part title="Maps">
    <p class="meta">{told.value || "Nothing copied yet"}</p>
    <div style={{ display: "grid", gridTemplateColumns: "1fr 1fr", gap: "18px" }}>
      <ZoneMinimap
        zoneName="Elwynn Forest"
        pins={pins}
        showFilterBar
        onSelectEntity={({ kind, id }) => (told.value = `Opened ${kind} ${id}`)}
        onCopyWay={(report) => (told.value = `Copied: ${report}`)}
      />
      <SingleZoneMap
        zoneName="A Zone Without a Map"
        label="Wandering Elder"
        spawns={[
          { zoneName: "A Zone Without a Map", x: 30, y: 40, seenCount: 2 },
          { zoneName: "A Zone Without a Map", x: 70, y: 80, seenCount: 1 },
          { zoneName: "Durotar", x: 50, y: 50, seenCount: 1 },
        ]}
        onCopyWay={(report) => (told.value = `Copied: ${report}`)}
      />
    </div>
  </Part>
);

const Widgets = () => (
  <div class="stage-content" style={{ height: "100%" }}>
    <Prices />
    <Things />
    <Lists />
    <Maps />
  </div>
);

export function show(core: FakeCore): void {
  Object.assign(core.answers, { codex_fetch_json: answer });
  render(<Widgets />, document.getElementById("app")!);
}
