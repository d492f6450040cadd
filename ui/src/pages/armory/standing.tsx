import { useSignal } from "@preact/signals";
import type { PvpStanding, Reputation } from "../../bridge/armory";
import { formatNumber } from "../../format";
import { Section } from "../../widgets/views";
import { Bar } from "./parts";
import { finder } from "../../words";

// The character's reputation with the game's factions and with other players.

const standings: Record<number, [label: string, color: string]> = {
  1: ["Hated", "#f05252"],
  2: ["Hostile", "#ea580c"],
  3: ["Unfriendly", "#f59e0b"],
  4: ["Neutral", "#eab308"],
  5: ["Friendly", "#22c55e"],
  6: ["Honored", "#10b981"],
  7: ["Revered", "#3b82f6"],
  8: ["Exalted", "#a855f7"],
};

interface StandingProps {
  reputations: Reputation[];
  pvp: Partial<PvpStanding>;
}

export function ReputationPvpPanel({ reputations, pvp }: StandingProps) {
  const hasPvp = Boolean(pvp.rank || pvp.lifetimeKills || pvp.lifetimeHighestRank || pvp.rankName);
  if (!hasPvp && reputations.length === 0) {
    return (
      <Section title="Reputations & PvP Standing">
        <p class="armory-muted">
          Not synced yet — enable <b>TallowickCompanion_Armory</b> in-game and keep Tallowick running to sync
          automatically.
        </p>
      </Section>
    );
  }
  return (
    <div class="armory-standing">
      {hasPvp && <Pvp pvp={pvp} />}
      {reputations.length > 0 && <Reputations reputations={reputations} />}
    </div>
  );
}

function Pvp({ pvp }: { pvp: Partial<PvpStanding> }) {
  const {
    rank = 0,
    rankName,
    lifetimeKills = 0,
    lifetimeHighestRank = 0,
    yesterdayKills = 0,
    yesterdayHonor = 0,
  } = pvp;
  const title = rankName ? `${rankName}${rank > 0 ? ` (Rank ${rank})` : ""}` : `Rank ${rank}`;
  const facts: [string, string][] = [
    ["Lifetime HKs", formatNumber(lifetimeKills)],
    ["Highest Rank", lifetimeHighestRank > 0 ? `${lifetimeHighestRank}` : "—"],
    [
      "Yesterday",
      `${formatNumber(yesterdayKills)} HK${yesterdayHonor > 0 ? ` · ${formatNumber(yesterdayHonor)} Honor` : ""}`,
    ],
  ];
  return (
    <Section title="PvP Standing" aside={<span class="pill gold">{title}</span>}>
      <dl class="gear-attributes">
        {facts.map(([label, value]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
    </Section>
  );
}

const fewReputations = 6;

function Reputations({ reputations }: { reputations: Reputation[] }) {
  const filter = useSignal("");
  const finds = finder(filter.value);
  const shown = reputations
    .filter(({ name }) => finds(name))
    .sort((one, other) => other.standingId - one.standingId || other.barValue - one.barValue);
  return (
    <Section
      title={`Reputations (${reputations.length})`}
      aside={
        reputations.length > fewReputations && (
          <input
            type="text"
            class="tw-input armory-filter"
            aria-label="Filter factions"
            placeholder="Filter factions…"
            value={filter}
            onInput={(event) => (filter.value = event.currentTarget.value)}
          />
        )
      }
    >
      <div class="armory-reputations">
        {shown.map((reputation) => (
          <ReputationRow key={reputation.name} {...reputation} />
        ))}
      </div>
    </Section>
  );
}

function ReputationRow({ name, standingId, barMin, barMax, barValue }: Reputation) {
  const [label, color] = standings[standingId] ?? standings[4]!;
  const span = Math.max(1, barMax - barMin);
  const progress = Math.min(span, Math.max(0, barValue - barMin));
  return (
    <div class="armory-reputation">
      <span>{name}</span>
      <small style={{ color }}>
        {label} · {formatNumber(progress)} / {formatNumber(span)}
      </small>
      <Bar part={progress / span} color={color} />
    </div>
  );
}
