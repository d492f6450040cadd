import { useEffect } from "preact/hooks";
import type { BuffRow, FightDetail, Game, PlayerSummary } from "../../bridge/records";
import type { SharedReport } from "../../bridge/reports";
import { countLabel, formatCopperShort } from "../../format";
import { copyAloud } from "../../state/clipboard";
import { loadPrices, offerOf, playedMarket, prices, sideOf } from "../../state/logs/prices";
import { gameOfReport } from "../../state/logs/report";
import { flavor } from "../../state/logs/route";
import { OldPricesInSum } from "../../widgets/game/badges";
import { DataTable, Section } from "../../widgets/views";
import { PlayerName } from "./parts";
import { restockOf, type Restock, type RestockRow } from "./restock";

const mostRows = 12;
const copied = "Copied Raid Prep shopping list to clipboard!";

const Chips = ({ names, none }: { names: readonly string[]; none: string }) =>
  names.length === 0 ? (
    <small>{none}</small>
  ) : (
    <span class="logs-chips">
      {names.map((name) => (
        <span key={name} class="pill">
          {name}
        </span>
      ))}
    </span>
  );

const uptimes = (buffs: readonly BuffRow[]): string =>
  buffs
    .slice(0, 4)
    .map(({ name, uptimePct }) => `${name} (${uptimePct.toFixed(0)}%)`)
    .join(" · ") || "—";

/** World buffs do nothing in the raids of WoW Forever. In newer games, hardly anybody has them. */
const canHaveWorldBuffs = (game: Game | undefined, players: readonly PlayerSummary[]): boolean =>
  game !== "forever" && (game === "era" || players.some(({ worldBuffs }) => worldBuffs.length > 0));

/** The consumables that everybody used for the fight, and the costs of the next one. */
export function Buffs({ report, fight }: { report: SharedReport; fight: FightDetail }) {
  const { players, needsFullKit } = fight;
  const ofReport = report.flavor || flavor.value;
  const game = gameOfReport(report);
  const withWorldBuffs = canHaveWorldBuffs(game, players);
  return (
    <Section title={withWorldBuffs ? "Buffs, World Buffs & Consumables" : "Buffs & Consumables"}>
      <RaidPrepChecker
        flavor={ofReport}
        game={game}
        realm={report.realm}
        players={players}
        needsFullKit={needsFullKit ?? false}
      />
      <DataTable
        label="Buffs"
        rows={players}
        keyOf={({ guid }) => guid}
        columns={[
          { label: "Player", cell: (player) => <PlayerName {...player} /> },
          withWorldBuffs && {
            label: "World Buffs",
            cell: ({ worldBuffs }) => <Chips names={worldBuffs} none="—" />,
          },
          {
            label: "Consumables Used / Active",
            cell: ({ consumables }) => <Chips names={consumables} none="None recorded" />,
          },
          {
            label: "Top Aura Uptimes",
            cell: ({ buffs }) => <span class="logs-uptimes">{uptimes(buffs)}</span>,
          },
        ]}
      />
    </Section>
  );
}

interface PrepProps {
  /** The client whose market has the prices. */
  flavor: string;
  game: Game | undefined;
  realm: string;
  players: readonly PlayerSummary[];
  needsFullKit: boolean;
}

function RaidPrepChecker({ flavor: ofReport, game, realm, players, needsFullKit }: PrepProps) {
  const side = sideOf(game, players);
  const played = playedMarket.value;
  useEffect(() => void loadPrices(ofReport, realm, side, played), [ofReport, realm, side, played]);
  const { source, reason } = prices.value;
  const priceOf = (name: string, itemId: number) => offerOf(name, itemId)?.copper ?? 0;
  const restock = restockOf(players, priceOf, game, needsFullKit);
  const missing = restock.rows.filter((row) => row.missing > 0);
  const shown = [...missing, ...restock.rows.filter((row) => row.missing === 0)].slice(0, mostRows);
  const state = prices.loading.value
    ? "Loading live Auction House prices..."
    : source
      ? `Live AH prices from ${source}`
      : reason;
  return (
    <div class="logs-prep">
      <header>
        <h3>Raid Prep & AH Consumable Restock Checker</h3>
        <small>{state}</small>
        {restock.rows.length > 0 && (
          <button onClick={() => copyAloud(shoppingList(restock.rows, source || ofReport), copied)}>
            Copy Shopping List
          </button>
        )}
      </header>
      <PrepChips restock={restock} total={players.length} withWorldBuffs={canHaveWorldBuffs(game, players)} />
      <ul>
        {shown.map((row) => (
          <li key={row.name}>
            <b>{row.name}</b>
            <small>
              {row.used}/{players.length} used
              {row.missing > 0 && ` · ${row.missing} missing`}
            </small>
            <span>
              {formatCopperShort(row.unit)}
              {row.restock > 0 && ` +${formatCopperShort(row.restock)}`}
            </span>
          </li>
        ))}
      </ul>
    </div>
  );
}

interface PrepChipsProps {
  restock: Restock;
  total: number;
  withWorldBuffs: boolean;
}

function PrepChips({ restock, total, withWorldBuffs }: PrepChipsProps) {
  const { withoutConsumables: hungry, withoutWorldBuffs: plain } = restock;
  const unknown = restock.rows.filter(({ missing, unit }) => missing > 0 && unit === 0);
  const priced = restock.rows.filter((row) => row.restock > 0);
  return (
    <p class="logs-chips">
      {hungry.length === 0 ? (
        <span class="pill ok">✓ All raiders had consumables</span>
      ) : (
        <span class="pill warn" title={hungry.join(", ")}>
          ⚠ {hungry.length} / {total} missing consumables
        </span>
      )}
      {withWorldBuffs &&
        (plain.length === 0 ? (
          <span class="pill ok">✓ All raiders had world buffs</span>
        ) : (
          <span class="pill" title={plain.join(", ")}>
            {plain.length} / {total} without world buffs
          </span>
        ))}
      {restock.total > 0 && (
        <span class="pill gold" title={unknown.map(({ name }) => name).join(", ")}>
          Est. Restock: {formatCopperShort(restock.total)}
          {unknown.length > 0 && ` + ${countLabel(unknown.length, "item")} without a price`}
        </span>
      )}
      <OldPricesInSum of={priced.flatMap(({ name, itemId }) => offerOf(name, itemId) ?? [])} />
    </p>
  );
}

function shoppingList(rows: readonly RestockRow[], source: string): string {
  const missing = rows
    .filter((row) => row.missing > 0)
    .map(
      (row) => `${row.missing}x ${row.name}${row.unit > 0 ? ` (~${formatCopperShort(row.unit)} ea)` : ""}`,
    );
  const list = [`Tallowick Raid Prep Shopping List (${source}):`, ...missing].join("\n");
  return missing.length > 0 ? list : "Everyone in this pull has full recorded consumables!";
}
