import type { CodexSpellDetail, SpellRank } from "../../bridge/codex";
import { chatText, formatNumber } from "../../format";
import { select } from "../../state/codex/route";
import { SpellDetailCard } from "../../widgets/game/spell";
import { DataTable, Section, type Column } from "../../widgets/views";
import { CodexComments } from "./comments";
import { RelatedGuides } from "./guides";
import { EntityLink, ThingLink } from "./links";
import { CopyButton, DataminedNote, EntityGrid, Facts, Parts } from "./parts";
import { RelationTabs } from "./relations";

export function SpellPage({ entry }: { entry: CodexSpellDetail }) {
  const { name, rankText, className, sampleCount, ranks = [] } = entry;
  const macro = `/cast ${chatText(name)}${rankText && `(${chatText(rankText)})`}`;
  return (
    <EntityGrid
      main={
        <Parts>
          {entry.crowdsourced === false && <DataminedNote />}
          <SpellDetailCard {...entry} />
          {ranks.length > 1 && <Ranks ranks={ranks} />}
          {entry.craftedRecipe && <Crafts recipe={entry.craftedRecipe} />}
          <RelationTabs kind="spell" id={entry.id} />
          <RelatedGuides kind="spell" id={entry.id} name={name} classHint={className} />
          <CodexComments kind="spell" id={entry.id} name={name} known={entry.comments} />
        </Parts>
      }
      side={
        <Section title="Spell Metadata">
          <Facts
            rows={{
              "Class:": className,
              "Rank:": rankText,
              "Observed Samples:": formatNumber(sampleCount ?? 0),
            }}
          />
          <CopyButton text={macro} told={`Copied macro: ${macro}`}>
            Copy /cast Macro
          </CopyButton>
        </Section>
      }
    />
  );
}

const rankColumns: Column<SpellRank>[] = [
  {
    label: "Rank",
    cell: ({ id, rankText, isCurrent }) => (
      <EntityLink to={{ kind: "spell", id }}>
        {rankText || `Rank (${id})`}
        {isCurrent && " • current"}
      </EntityLink>
    ),
  },
  { label: "Req Lvl", cell: ({ reqLevel }) => reqLevel || "—" },
  { label: "Cost", cell: ({ costText }) => costText || "—" },
  { label: "Cast", cell: ({ castTimeText }) => castTimeText || "—" },
  { label: "Cooldown", cell: ({ cooldownText }) => cooldownText || "—" },
  { label: "Range", cell: ({ rangeText }) => rangeText || "—" },
];

const Ranks = ({ ranks }: { ranks: SpellRank[] }) => (
  <Section title={`Rank Progression (${ranks.length} ranks)`}>
    <DataTable
      label="Ranks"
      columns={rankColumns}
      rows={ranks}
      keyOf={({ id }) => id}
      onOpen={({ id }) => select({ kind: "spell", id })}
      lookOf={({ isCurrent }) => (isCurrent ? "codex-current" : "")}
    />
  </Section>
);

function Crafts({ recipe }: { recipe: NonNullable<CodexSpellDetail["craftedRecipe"]> }) {
  const { name, profession, outputItemId, outputName, outputIcon, outputQuality, outputCount, reagents } =
    recipe;
  return (
    <Section title={`Crafts Item (${profession || "Profession"})`}>
      {outputItemId > 0 ? (
        <ThingLink
          kind="item"
          id={outputItemId}
          name={(outputName || name) + (outputCount > 1 ? ` ×${outputCount}` : "")}
          icon={outputIcon}
          seed={{ quality: outputQuality }}
        />
      ) : (
        <b>{name}</b>
      )}
      <div class="codex-pills">
        {reagents.map(({ itemId, count, name: reagent, icon, quality }) => (
          <ThingLink
            key={itemId}
            class="codex-pill"
            kind="item"
            id={itemId}
            icon={icon}
            seed={{ quality }}
            size={16}
            name={`${count}× ${reagent}`}
          />
        ))}
      </div>
    </Section>
  );
}
