import { useEffect } from "preact/hooks";
import type { TradeskillCharacter, TradeskillCooldown } from "../../bridge/records";
import { cooldownCountdown, formatUnixDateTime } from "../../format";
import { selected, selectedId } from "../../state/clients";
import { now } from "../../state/clock";
import {
  characters,
  cooldowns,
  craftsOf,
  dismissCharacter,
  exampleCrafts,
  isReady,
  loadCooldowns,
  mayBeGone,
  readyCount,
  totalCount,
  type Craft,
} from "../../state/cooldowns";
import { loadMarket, snapshot } from "../../state/market/prices";
import { OldPrices, ProfitPill } from "../../widgets/game/badges";
import { classColor } from "../../widgets/game/colors";
import { findCooldownProfit } from "../../widgets/game/price";
import { Remedy } from "../../widgets/remedy";
import { EmptyCard, StageHeader } from "../../widgets/stage";
import { Section } from "../../widgets/views";
import "./companion.css";
import { InstallButton } from "./page";

/** Shows which crafting cooldowns have ended, on which character, and their profit. */
export function TradeSkillsPage() {
  useEffect(() => {
    void loadCooldowns();
    void loadMarket();
  }, [selectedId.value]);
  return (
    <>
      <StageHeader
        title="Trade Skills"
        subtitle={
          <>
            Long profession cooldowns (≥ 1h) tracked for <b>{selected.value?.name}</b>
          </>
        }
      >
        <button onClick={() => loadCooldowns()}>Refresh</button>
      </StageHeader>
      <div class="stage-content shell-colors companion-page">
        {characters.value.length > 0 && <Cooldowns />}
        <Missing />
      </div>
    </>
  );
}

/** Explains what is missing for new data about cooldowns. Old data of a removed companion are still shown above. */
function Missing() {
  const client = <b>{selected.value?.name}</b>;
  const problem = cooldowns.problem.value;
  if (problem) {
    return (
      <EmptyCard title="Cooldowns could not be read" text={problem}>
        <Remedy kind={cooldowns.problemKind.value} />
      </EmptyCard>
    );
  }
  if (!cooldowns.isKnown.value) return <p class="stage-loading">Looking for cooldowns…</p>;
  if (!cooldowns.value?.companionInstalled) {
    return (
      <EmptyCard
        title="Track Long Tradeskill Cooldowns"
        text={
          <>
            Install the ultra-lightweight <b>Tallowick Companion</b> addon into {client} to automatically
            track {exampleCrafts.value && `${exampleCrafts.value}, and other `}1h+ profession cooldowns across
            all your characters—without launching WoW.
          </>
        }
      >
        <InstallButton>Install Tallowick Companion</InstallButton>
      </EmptyCard>
    );
  }
  if (characters.value.length > 0) return null;
  if (cooldowns.value.characters.length > 0) {
    return (
      <EmptyCard
        title="None of your characters has such a craft"
        text={
          <>
            <b>Tallowick Companion</b> lists crafts with a cooldown of an hour or more
            {exampleCrafts.value && `: ${exampleCrafts.value}, and others`}. When a character learns one, it
            appears here after you log out.
          </>
        }
      />
    );
  }
  return (
    <EmptyCard
      title="Companion Installed — Waiting for First Sync"
      text={
        <>
          <b>Tallowick Companion</b> is installed in {client}. Log in on a character, open your profession
          windows (or type <code>/tc</code>), then log out or <code>/reload</code> so WoW writes your
          cooldowns to SavedVariables.
        </>
      }
    >
      <button onClick={() => loadCooldowns()}>Check for Cooldown Data</button>
    </EmptyCard>
  );
}

function Cooldowns() {
  const count = characters.value.length;
  const realm = snapshot.value?.activeRealm;
  return (
    <>
      <div class="companion-summary">
        <p>
          <b>{readyCount}</b> ready now • <b>{totalCount.value - readyCount.value}</b> cooling down across{" "}
          <b>{count}</b> {count === 1 ? "character" : "characters"}
          {realm && (
            <>
              {" "}
              • profits at the prices of <b>{realm}</b>
            </>
          )}
        </p>
        <small>
          Run <code>/tc</code> in-game or open your profession window to sync
        </small>
      </div>
      <div class="companion-modules">
        {characters.value.map((character) => (
          <Character key={`${character.account}:${character.key}`} character={character} />
        ))}
      </div>
    </>
  );
}

function Character({ character }: { character: TradeskillCharacter }) {
  const { name, realm, level, classFile, lastSeen } = character;
  return (
    <Section
      title={
        <>
          <span style={{ color: classColor(classFile, "#e8c474") }}>{name}</span>{" "}
          <small>
            {realm}
            {level > 0 && ` • Lv ${level}`}
          </small>
        </>
      }
      aside={
        <span class="companion-buttons">
          <small>Synced {formatUnixDateTime(lastSeen) || "recently"}</small>
          {mayBeGone(character) && (
            <button
              class="ghost"
              title="Stop listing this character, until you play it again"
              onClick={() => dismissCharacter(character)}
            >
              Dismiss
            </button>
          )}
        </span>
      }
    >
      <ul class="cooldown-list">
        {craftsOf(character).map((craft) => (
          <CraftRow key={craft[0].id} craft={craft} />
        ))}
      </ul>
    </Section>
  );
}

function CraftRow({ craft }: { craft: Craft }) {
  const [{ readyAt }] = craft;
  const ready = isReady(craft);
  return (
    <li class={ready ? "ready" : ""}>
      <div class="cooldown-craft">
        {craft.map((cooldown) => (
          <Recipe key={cooldown.id} cooldown={cooldown} />
        ))}
        {craft.length > 1 && <small>One of these: they share a cooldown</small>}
        {!ready && <small>Ready {formatUnixDateTime(readyAt)}</small>}
      </div>
      <span class={`pill ${ready ? "ok" : "gold"}`}>{cooldownCountdown(readyAt, now.value)}</span>
    </li>
  );
}

function Recipe({ cooldown: { name, profession, craft } }: { cooldown: TradeskillCooldown }) {
  const profit = findCooldownProfit(craft || name, snapshot.value?.cooldownProfits);
  return (
    <div>
      <b>{name}</b> <span class="pill">{profession}</span>{" "}
      {profit && (
        <>
          <ProfitPill
            copper={profit.profitCopper}
            title={`Auctionator live profit (${profit.reagentsSummary})`}
          >
            {profit.profitCopper < 0 ? " loss" : " profit"}
          </ProfitPill>{" "}
          <OldPrices of={profit} />
        </>
      )}
    </div>
  );
}
