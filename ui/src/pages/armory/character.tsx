import type { ArmoryCharacter } from "../../bridge/armory";
import { flavorInfo } from "../../bridge/flavors";
import { seedFrom } from "../../state/armory/planner";
import {
  armoryRoute,
  characterWebPath,
  copyLink,
  flavor,
  openHub,
  openPlanner,
} from "../../state/armory/route";
import { hasLegacy, readCharacter, syncedAgo, type Sheet, type Shown } from "../../state/armory/sheet";
import { spentIn } from "../../state/armory/talents";
import { openCharacter as openParses } from "../../state/logs/route";
import { goTo } from "../../state/page";
import { ShareIcon } from "../../widgets/icons";
import { EmptyCard } from "../../widgets/stage";
import { useAnswer } from "../../widgets/use-answer";
import { useReturn } from "../../widgets/use-return";
import { UpgradeChecklist } from "./checklist";
import { BossKillsCard, CharacterExtras } from "./extras";
import { BackToHub, Banner, ItemLevel, specOf } from "./parts";
import { CenterPanel, PaperDoll } from "./sheet";
import { SheetTabs, useSheetTab } from "./sheet-tabs";
import { ClassTalents, LegacyPerks } from "./sheet-talents";
import { ReputationPvpPanel } from "./standing";

export function CharacterPage() {
  const { realm = "", name = "" } = armoryRoute.value;
  const which = [realm, name, flavor.value] as const;
  const read = () => readCharacter(...which);
  const character = useAnswer<Shown<ArmoryCharacter> | null>(null, read, which);
  useReturn(() => void character.renew(read), which); // the game may have saved another set of gear
  if (character.loading.value || character.value) {
    return (
      <>
        <BackToHub label="Armory Directory" />
        {character.loading.value || !character.value ? (
          <p class="armory-waiting">Loading Character Armory...</p>
        ) : (
          <Character key={`${realm}/${name}`} {...character.value} />
        )}
      </>
    );
  }
  return (
    <EmptyCard
      title="Character Armory Not Found"
      text={character.problem.value || "This character has not been synced to the Tallowick Armory yet."}
    >
      <div class="armory-actions">
        <button onClick={openHub}>← Back to Armory Directory</button>
        <button class="primary" onClick={() => openPlanner()}>
          ⚒ Open Standalone Gear & Talent Planner
        </button>
      </div>
    </EmptyCard>
  );
}

const isFromCompanion = ({ source }: ArmoryCharacter): boolean => source !== "bnet";

function talentsTold({ talents, className, level }: Sheet): string {
  const spent = spentIn(talents.trees);
  if (talents.cameFrom) return "They come anew once the character was played with Tallowick Companion";
  return spent > 0
    ? `${spent} talent points allocated at Level ${level}`
    : `${className} specialization trees`;
}

function Character({ record, sheet }: Shown<ArmoryCharacter>) {
  const [tab, chooseTab] = useSheetTab("equipment", hasLegacy(sheet));
  return (
    <>
      <Head record={record} sheet={sheet} />
      <SheetTabs sheet={sheet} active={tab} onChoose={chooseTab} hasUpgrades>
        {tab === "equipment" && <Equipment record={record} sheet={sheet} />}
        {tab === "talents" && (
          <ClassTalents
            sheet={sheet}
            frameSubtitle={talentsTold(sheet)}
            isFromCompanion={isFromCompanion(record)}
          />
        )}
        {tab === "legacy" && (
          <LegacyPerks
            sheet={sheet}
            frameSubtitle="Account-wide Legacy progression perks · Capped at 16 points per character"
          />
        )}
        {tab === "upgrades" && <UpgradeChecklist name={record.name} sheet={sheet} />}
      </SheetTabs>
    </>
  );
}

function Head({ record, sheet }: Shown<ArmoryCharacter>) {
  const { name, realm, title, guildName, avatarUrl, syncedAt } = record;
  const { className, level, race, talents, averageLevel } = sheet;
  const realmPath = record.realmSlug || realm;
  const plan = () =>
    openPlanner({
      ...seedFrom(sheet),
      title: `${name} (${realm}) — Upgrade Plan`,
      notes: `Cloned from ${name} on ${realm}.`,
    });
  const showLogs = () => {
    openParses(name, realmPath);
    goTo("parses");
  };
  return (
    <Banner
      className={className}
      avatarUrl={avatarUrl}
      name={name}
      marks={
        <>
          {title && <small>{title}</small>}
          <ItemLevel level={averageLevel} />
        </>
      }
      facts={[
        guildName && `<${guildName}>`,
        `Level ${level} ${race} ${className}`,
        specOf(talents),
        `${realm} (${flavorInfo(sheet.flavor).shortLabel})`,
        `Synced ${syncedAgo(syncedAt)} via ${isFromCompanion(record) ? "Tallowick Companion" : "Battle.net"}`,
      ]}
    >
      <button onClick={() => copyLink(characterWebPath(sheet.flavor, realmPath, name))}>
        <ShareIcon /> Copy Public Armory Link
      </button>
      <button class="primary" onClick={plan}>
        ⚒ Clone to Gear & Talent Planner
      </button>
      <button onClick={showLogs}>⚔ Raid Logs</button>
    </Banner>
  );
}

function Equipment({ record, sheet }: Shown<ArmoryCharacter>) {
  const { name, realm, realmSlug, renderUrl, avatarUrl, professions, reputations, pvp } = record;
  const place = { flavor: sheet.flavor, realm: realmSlug || realm, name };
  return (
    <>
      <PaperDoll sheet={sheet}>
        <CenterPanel sheet={sheet} renderUrl={renderUrl} avatarUrl={avatarUrl} professions={professions} />
      </PaperDoll>
      <ReputationPvpPanel reputations={reputations ?? []} pvp={pvp ?? {}} />
      <CharacterExtras {...place} className={sheet.className} />
      <BossKillsCard {...place} />
    </>
  );
}
