import type { ByGame } from "../../bridge/flavors";
import type { AbilityRow, FightDetail, PlayerSummary } from "../../bridge/records";
import type { SharedReport } from "../../bridge/reports";
import { formatAmount } from "../../format";
import { expandedPlayer, gameOfReport } from "../../state/logs/report";
import { openCharacter } from "../../state/logs/route";
import { ParseBadge } from "../../widgets/game/badges";
import { classColor } from "../../widgets/game/colors";
import { UserIcon } from "../../widgets/icons";
import { DataTable, Section } from "../../widgets/views";
import { PlayerName } from "./parts";

type MeterKind = "damage" | "healing" | "taken";

/** The differences between the meters. */
const meters = {
  damage: {
    title: "Damage Done",
    rateName: "DPS",
    amount: ({ damageDone }: PlayerSummary) => damageDone,
    rate: ({ dps }: PlayerSummary) => dps,
    abilities: ({ damageAbilities }: PlayerSummary) => damageAbilities,
  },
  healing: {
    title: "Healing",
    rateName: "HPS",
    amount: ({ healingDone }: PlayerSummary) => healingDone,
    rate: ({ hps }: PlayerSummary) => hps,
    abilities: ({ healingAbilities }: PlayerSummary) => healingAbilities,
  },
  taken: {
    title: "Damage Taken",
    rateName: "DTPS",
    amount: ({ damageTaken }: PlayerSummary) => damageTaken,
    rate: ({ damageTaken }: PlayerSummary, seconds: number) => damageTaken / seconds,
    abilities: ({ damageTakenAbilities }: PlayerSummary) => damageTakenAbilities,
  },
};

interface MeterProps {
  kind: MeterKind;
  report: SharedReport;
  fight: FightDetail;
}

/** The players sorted by one figure. Each has a bar, and a click shows the details. */
export function Meter({ kind, report, fight }: MeterProps) {
  const game = gameOfReport(report);
  const landed = game ? landings[game] : rough;
  const { title, rateName, amount, rate, abilities } = meters[kind];
  const players = [...fight.players].sort((a, b) => amount(b) - amount(a));
  const top = Math.max(1, ...players.map(amount));
  const seconds = Math.max(1, fight.summary.durationMs / 1000);
  return (
    <Section title={title}>
      <p class="logs-note">
        Click any player row to expand ability hits, crit %, {landed.note} & pet attribution.
      </p>
      <DataTable
        label={title}
        rows={players}
        keyOf={({ guid }) => guid}
        onOpen={({ guid }) => (expandedPlayer.value = expandedPlayer.value === guid ? null : guid)}
        below={(player) =>
          player.guid === expandedPlayer.value && (
            <Abilities landed={landed[kind]} rows={abilities(player)} total={amount(player)} />
          )
        }
        columns={[
          kind !== "taken" && {
            label: "Parse",
            width: 52,
            cell: ({ parsePct }) => (typeof parsePct === "number" ? <ParseBadge pct={parsePct} /> : "—"),
          },
          { label: "Player", cell: (player) => <Player player={player} /> },
          {
            label: "Amount",
            cell: (player) => (
              <Bar player={player} amount={amount(player)} top={top} hasShare={kind === "damage"} />
            ),
          },
          kind === "healing"
            ? { label: "Overheal", right: true, cell: ({ overhealPct }) => `${overhealPct.toFixed(1)}%` }
            : { label: "Active %", right: true, cell: ({ activePct }) => `${activePct.toFixed(0)}%` },
          { label: rateName, right: true, cell: (player) => rate(player, seconds).toFixed(1) },
        ]}
      />
    </Section>
  );
}

const Player = ({ player }: { player: PlayerSummary }) => (
  <span class="logs-player">
    <PlayerName {...player} />
    <small class="logs-spec">{player.specName}</small>
    {player.deaths > 0 && <small class="logs-bad">☠ {player.deaths}</small>}
    <button
      class="icon-btn ghost"
      title="Open Character Parse Profile"
      aria-label={`Open the parses of ${player.name}`}
      onClick={() => openCharacter(player.name.replace(`-${player.realm}`, ""), player.realm)}
    >
      <UserIcon />
    </button>
  </span>
);

interface BarProps {
  player: PlayerSummary;
  amount: number;
  top: number;
  hasShare: boolean;
}

function Bar({ player, amount, top, hasShare }: BarProps) {
  const width = `${Math.max(2, Math.round((amount / top) * 100))}%`;
  return (
    <div class="logs-bar">
      <div class="logs-bar-fill" style={{ width, "--class": classColor(player.className) }} />
      <span>
        {formatAmount(amount)}
        {hasShare && ` (${player.damagePct.toFixed(1)}%)`}
      </span>
    </div>
  );
}

const percent = (part: number, whole: number): string => (whole === 0 ? 0 : (part / whole) * 100).toFixed(1);

interface Landing {
  label: string;
  tell: (row: AbilityRow) => string;
}

/** For each meter: the column that counts missed, glancing or crushing attacks, and the word for them in the note. */
type Landings = Partial<Record<MeterKind, Landing>> & { note: string };

const countMissed = ({ misses, dodges, parries }: AbilityRow) => misses + dodges + parries;
const rough: Landings = {
  note: "glancing/crushing blows",
  damage: {
    label: "Glance / Miss",
    tell: (row) =>
      row.glancing > 0 || countMissed(row) > 0 ? `${row.glancing}g / ${countMissed(row)}m` : "—",
  },
  taken: { label: "Crush", tell: ({ crushing }) => (crushing > 0 ? `${crushing} crush` : "—") },
};
const plain: Landings = {
  note: "misses",
  damage: { label: "Miss", tell: (row) => String(countMissed(row) || "—") },
};
/** In Retail, attacks are never glancing or crushing. */
const landings: ByGame<Landings> = {
  retail: plain,
  mists: rough,
  burning_crusade: rough,
  era: rough,
  forever: rough,
};

interface AbilitiesProps {
  landed?: Landing;
  rows: readonly AbilityRow[];
  total: number;
}

function Abilities({ landed, rows, total }: AbilitiesProps) {
  if (rows.length === 0) return <p class="logs-note">No abilities recorded.</p>;
  return (
    <DataTable
      label="Abilities"
      rows={rows}
      keyOf={({ spellId, name }) => `${spellId} ${name}`}
      columns={[
        { label: "Ability", cell: ({ name }) => name },
        { label: "Share", right: true, cell: (row) => `${percent(row.total, total)}%` },
        { label: "Total", right: true, cell: (row) => formatAmount(row.total) },
        { label: "Hits", right: true, cell: ({ hits }) => hits },
        { label: "Crit %", right: true, cell: ({ crits, hits }) => `${percent(crits, hits)}%` },
        landed !== undefined && { label: landed.label, right: true, cell: landed.tell },
        { label: "Max", right: true, cell: ({ maxHit }) => formatAmount(maxHit) },
      ]}
    />
  );
}
