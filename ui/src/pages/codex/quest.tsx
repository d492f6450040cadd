import type { CodexQuestDetail, Named } from "../../bridge/codex";
import { formatNumber } from "../../format";
import { tellCopied } from "../../state/clipboard";
import { FactionChip } from "../../widgets/game/badges";
import { CopperPrice } from "../../widgets/game/price";
import { SingleZoneMap } from "../../widgets/game/zone-map";
import { Section } from "../../widgets/views";
import { CodexComments } from "./comments";
import { RelatedGuides } from "./guides";
import { EntityLink, ItemPills, ThingLink, ZoneLink } from "./links";
import { EntityGrid, EntityHead, KindTag, Parts } from "./parts";
import { RelationTabs } from "./relations";
import { placeText } from "./ways";

export function QuestPage({ entry }: { entry: CodexQuestDetail }) {
  const { startNpcs = [], endNpcs = [], description, zoneName = "" } = entry;
  const [start] = startNpcs;
  return (
    <EntityGrid
      main={
        <Parts>
          <Head quest={entry} />
          <Objectives quest={entry} />
          {description && (
            <Section title="Description">
              <p class="codex-text">{description}</p>
            </Section>
          )}
          <Rewards quest={entry} />
          {start && (
            <SingleZoneMap
              zoneName={start.zoneName || zoneName}
              label={start.name}
              x={start.x}
              y={start.y}
              onCopyWay={tellCopied}
            />
          )}
          <RelationTabs kind="quest" id={entry.id} />
          <RelatedGuides
            kind="quest"
            id={entry.id}
            name={entry.name}
            zoneNames={[zoneName]}
            npcNames={[...startNpcs, ...endNpcs].map(({ name }) => name)}
          />
          <CodexComments kind="quest" id={entry.id} name={entry.name} known={entry.comments} />
        </Parts>
      }
      side={
        <Parts>
          {startNpcs.length + endNpcs.length > 0 && (
            <Section title="Quest Givers & Turn-In">
              <People title="Starts at:" people={startNpcs} />
              <People title="Ends at:" people={endNpcs} />
            </Section>
          )}
          <Chain quest={entry} />
        </Parts>
      }
    />
  );
}

function Head({ quest }: { quest: CodexQuestDetail }) {
  const { name, faction, questLevel, reqLevel, zoneName, classNames = [], xpReward, moneyCopper } = quest;
  return (
    <EntityHead
      name={name}
      chips={<FactionChip faction={faction} />}
      facts={[
        questLevel > 0 && `Level ${questLevel}`,
        reqLevel > 0 && `Requires Level ${reqLevel}`,
        zoneName && (
          <>
            Zone: <ZoneLink name={zoneName} />
          </>
        ),
        classNames.length > 0 && `Class: ${classNames.join(", ")}`,
        xpReward > 0 && <b class="codex-gold">{formatNumber(xpReward)} XP</b>,
        moneyCopper > 0 && (
          <>
            Reward: <CopperPrice copper={moneyCopper} />
          </>
        ),
      ]}
    />
  );
}

function Objectives({ quest: { objectives, objectiveLinks = [] } }: { quest: CodexQuestDetail }) {
  if (!objectives && objectiveLinks.length === 0) return null;
  return (
    <Section title="Objectives">
      {objectives && <p class="codex-text">{objectives}</p>}
      <div class="codex-pills">
        {objectiveLinks.map(({ kind, id, name, count, quality, icon }) => (
          <span key={`${kind}:${id}`} class="codex-pill codex-line">
            {kind !== "item" && <KindTag kind={kind} />}
            <ThingLink
              kind={kind}
              id={id}
              icon={icon}
              size={18}
              name={count > 0 ? `${count}× ${name}` : name}
              seed={kind === "item" ? { name, quality } : {}}
            />
          </span>
        ))}
      </div>
    </Section>
  );
}

function Rewards({ quest: { choiceItems = [], rewardItems = [] } }: { quest: CodexQuestDetail }) {
  if (choiceItems.length + rewardItems.length === 0) return null;
  return (
    <Section title="Rewards">
      {choiceItems.length > 0 && <h3>Choose One of:</h3>}
      <ItemPills items={choiceItems} />
      {rewardItems.length > 0 && <h3>Rewards:</h3>}
      <ItemPills items={rewardItems} />
    </Section>
  );
}

function People({ title, people }: { title: string; people: NonNullable<CodexQuestDetail["startNpcs"]> }) {
  if (people.length === 0) return null;
  return (
    <>
      <h3>{title}</h3>
      {people.map((npc) => (
        <EntityLink key={npc.id} class="codex-row-link" to={{ kind: "npc", id: npc.id }}>
          {npc.name}
          <small>
            {npc.zoneName}
            {npc.x > 0 && ` (${placeText(npc)})`}
          </small>
        </EntityLink>
      ))}
    </>
  );
}

function Chain({ quest }: { quest: CodexQuestDetail }) {
  const { chain = [], preQuests = [], nextQuest, chainTotalXp = 0, chainTotalCopper = 0 } = quest;
  if (chain.length <= 1 && preQuests.length === 0 && !nextQuest) return null;
  const total = (chainTotalXp > 0 || chainTotalCopper > 0) && (
    <small>
      Total: {formatNumber(chainTotalXp)} XP <CopperPrice copper={chainTotalCopper} />
    </small>
  );
  return (
    <Section title="Quest Chain" aside={total}>
      {chain.length > 1 ? (
        <ol class="codex-chain">
          {chain.map((one) => (
            <li key={one.id} class={one.isCurrent ? "current" : ""}>
              <ChainLink quest={one} isCurrent={one.isCurrent} />
              <small>
                {[
                  one.questLevel > 0 && `Lv ${one.questLevel}`,
                  one.xpReward > 0 && `${formatNumber(one.xpReward)} XP`,
                ]
                  .filter(Boolean)
                  .join(" · ")}{" "}
                {one.moneyCopper > 0 && <CopperPrice copper={one.moneyCopper} />}
              </small>
            </li>
          ))}
        </ol>
      ) : (
        <ul>
          {preQuests.map((one) => (
            <Neighbour key={one.id} quest={one} mark="←" what="Prereq" />
          ))}
          <li class="codex-row-link">
            ● {quest.name} <small>Current</small>
          </li>
          {nextQuest && <Neighbour quest={nextQuest} mark="→" what="Follow-up" />}
        </ul>
      )}
    </Section>
  );
}

const ChainLink = ({ quest: { id, name }, isCurrent }: { quest: Named; isCurrent: boolean }) =>
  isCurrent ? (
    <b>
      {name} <span class="tw-codex-chip">Current</span>
    </b>
  ) : (
    <EntityLink to={{ kind: "quest", id }}>{name}</EntityLink>
  );

const Neighbour = ({ quest: { id, name }, mark, what }: { quest: Named; mark: string; what: string }) => (
  <li>
    <EntityLink class="codex-row-link" to={{ kind: "quest", id }}>
      {mark} {name} <small>{what}</small>
    </EntityLink>
  </li>
);
