import { useLayoutEffect, useRef } from "preact/hooks";
import type { DeathEvent, DeathRecord, FightDetail } from "../../bridge/records";
import { formatNumber, formatOffsetMs } from "../../format";
import { expandedDeath } from "../../state/logs/report";
import { DataTable, Section } from "../../widgets/views";
import { PlayerName } from "./parts";

/** The deaths, each with its cause and the damage and healing before it. */
export const Deaths = ({ fight: { deaths } }: { fight: FightDetail }) => (
  <Section title={`Player Deaths & Event-by-Event Recaps (${deaths.length})`}>
    {deaths.length === 0 && <p class="logs-note">Zero player deaths occurred during this pull!</p>}
    {deaths.map((death, index) => (
      <Death key={index} death={death} index={index} />
    ))}
  </Section>
);

function Death({ death, index }: { death: DeathRecord; index: number }) {
  const isOpen = expandedDeath.value === index;
  const row = useRef<HTMLElement>(null);
  useLayoutEffect(() => {
    if (isOpen) row.current!.scrollIntoView({ block: "nearest" });
  }, [isOpen]);
  const { killingAmount } = death;
  return (
    <article ref={row} class="logs-death-row">
      <button
        class="ghost"
        aria-expanded={isOpen}
        onClick={() => (expandedDeath.value = isOpen ? null : index)}
      >
        <span class="logs-clock">{formatOffsetMs(death.offsetMs)}</span>
        <span class="logs-cause">
          <PlayerName name={death.playerName} className={death.playerClass} /> killed by{" "}
          <b>{death.killingAbility}</b> ({death.killingSource}
          {killingAmount > 0 && ` · ${formatNumber(killingAmount)} dmg`})
        </span>
        <span class="logs-more">{isOpen ? "Hide Recap ▲" : "View 12s Recap ▼"}</span>
      </button>
      {isOpen && death.events.length > 0 && <Recap events={death.events} />}
    </article>
  );
}

function Recap({ events }: { events: readonly DeathEvent[] }) {
  const rows = events.map((event, at) => ({ ...event, at, isHeal: event.kind === "heal" }));
  return (
    <DataTable
      label="Recap"
      rows={rows}
      keyOf={({ at }) => at}
      columns={[
        { label: "Time", cell: ({ offsetMs }) => <span class="logs-clock">{formatOffsetMs(offsetMs)}</span> },
        {
          label: "Type",
          cell: ({ isHeal }) => <b class={isHeal ? "logs-good" : "logs-bad"}>{isHeal ? "+HEAL" : "-DMG"}</b>,
        },
        {
          label: "Ability",
          cell: ({ abilityName, crit, crushing }) => (
            <span class="logs-line">
              {abilityName}
              {crit && <span class="pill warn">Crit</span>}
              {crushing && <span class="pill warn">Crushing</span>}
            </span>
          ),
        },
        { label: "Source", cell: ({ sourceName }) => sourceName },
        {
          label: "Amount",
          right: true,
          cell: ({ isHeal, amount, overkill }) => (
            <span class={isHeal ? "logs-good" : "logs-bad"}>
              {isHeal ? "+" : "-"}
              {formatNumber(amount)}
              {overkill > 0 && ` (${formatNumber(overkill)} overkill)`}
            </span>
          ),
        },
      ]}
    />
  );
}
