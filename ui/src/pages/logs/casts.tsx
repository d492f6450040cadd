import type { FightDetail } from "../../bridge/records";
import { formatOffsetMs } from "../../format";
import { DataTable, Section } from "../../widgets/views";
import { PlayerName } from "./parts";

/** How active each player was, and who interrupted or removed which spells. */
export function Casts({ fight }: { fight: FightDetail }) {
  const mechanics = fight.mechanics.map((event, at) => ({ ...event, at }));
  return (
    <>
      <Section title="Casts & Activity (CPM)">
        <DataTable
          label="Casts"
          rows={[...fight.players].sort((a, b) => b.casts - a.casts)}
          keyOf={({ guid }) => guid}
          columns={[
            { label: "Player", cell: (player) => <PlayerName {...player} /> },
            { label: "Casts", right: true, cell: ({ casts }) => casts },
            { label: "CPM", right: true, cell: ({ cpm }) => cpm.toFixed(1) },
            { label: "Interrupts", right: true, cell: ({ interrupts }) => interrupts || "—" },
            { label: "Dispels", right: true, cell: ({ dispels }) => dispels || "—" },
          ]}
        />
      </Section>
      <Section title={`Interrupts & Dispels Log (${mechanics.length})`}>
        {mechanics.length === 0 ? (
          <p class="logs-note">No interrupts or dispels recorded on this pull.</p>
        ) : (
          <DataTable
            label="Interrupts and dispels"
            rows={mechanics}
            keyOf={({ at }) => at}
            columns={[
              {
                label: "Time",
                cell: ({ offsetMs }) => <span class="logs-clock">{formatOffsetMs(offsetMs)}</span>,
              },
              {
                label: "Player",
                cell: ({ actorName, actorClass }) => <PlayerName name={actorName} className={actorClass} />,
              },
              { label: "Action", cell: ({ kind }) => <span class="pill">{kind.toUpperCase()}</span> },
              {
                label: "Spell / Target",
                cell: ({ extraSpellName, targetName }) => (
                  <>
                    {extraSpellName} <small>on {targetName}</small>
                  </>
                ),
              },
            ]}
          />
        )}
      </Section>
    </>
  );
}
