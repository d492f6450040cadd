import type { QuestRow } from "../../bridge/codex";
import { Section } from "../../widgets/views";
import { EntityLink } from "./links";

/** The quests that a person or an object starts or ends. */
export function QuestList({ title, mark, quests }: { title: string; mark: "!" | "?"; quests: QuestRow[] }) {
  if (quests.length === 0) return null;
  return (
    <Section title={title}>
      {quests.map(({ id, name, questLevel, reqLevel }) => (
        <EntityLink key={id} class="codex-row-link" to={{ kind: "quest", id }}>
          <span>
            <b class="codex-gold">{mark}</b> {name}
          </span>
          <small>Lv {questLevel || reqLevel}</small>
        </EntityLink>
      ))}
    </Section>
  );
}
