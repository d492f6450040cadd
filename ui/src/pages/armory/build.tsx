import type { ArmoryBuild } from "../../bridge/armory";
import { displayNameFromBattletag } from "../../bridge/web";
import { countLabel } from "../../format";
import { talentPointsFor } from "../../state/armory/gear";
import { editPublished, seedFrom } from "../../state/armory/planner";
import { armoryRoute, buildWebPath, copyLink, openPlanner } from "../../state/armory/route";
import { hasLegacy, readBuild, type Sheet, type Shown } from "../../state/armory/sheet";
import { firstTalentLevel, spentIn, wholeOrder } from "../../state/armory/talents";
import { treesOf } from "../../state/armory/trees";
import { ShareIcon } from "../../widgets/icons";
import { EmptyCard } from "../../widgets/stage";
import { useAnswer } from "../../widgets/use-answer";
import { BackToHub, Banner, ItemLevel, specOf } from "./parts";
import { CenterPanel, PaperDoll } from "./sheet";
import { SheetTabs, useSheetTab, type SheetTab } from "./sheet-tabs";
import { ClassTalents, LegacyPerks } from "./sheet-talents";

/** The page of a build that a player has published. */
export function BuildPage() {
  const { code = "" } = armoryRoute.value;
  const build = useAnswer<Shown<ArmoryBuild> | null>(null, () => readBuild(code), [code]);
  return (
    <>
      <BackToHub label="Armory & Builds" />
      {build.loading.value ? (
        <p class="armory-waiting">Loading Shared Armory Build...</p>
      ) : build.value ? (
        <Build key={code} {...build.value} />
      ) : (
        <EmptyCard
          title="Shared Build Not Found"
          text={build.problem.value || "This Armory planner link does not exist."}
        >
          <button class="primary" onClick={() => openPlanner()}>
            ⚒ Create a Gear & Talent Build
          </button>
        </EmptyCard>
      )}
    </>
  );
}

/** Some builds only have talents and no gear. */
function firstTab({ equipment, talents }: Sheet): SheetTab {
  if (equipment.length > 0) return "equipment";
  if (spentIn(talents.trees) > 0 || talents.cameFrom) return "talents";
  return spentIn(talents.legacyTrees) > 0 ? "legacy" : "equipment";
}

function talentsTold({ talents, level, flavor, className }: Sheet): string {
  const ordered = wholeOrder(treesOf(flavor, className), talents.trees, talents.pointOrder).length;
  if (ordered > 0) return `Includes Level 10–${firstTalentLevel - 1 + ordered} leveling talent order`;
  return `${spentIn(talents.trees)} / ${talentPointsFor(level, flavor)} talent points allocated`;
}

function Build({ record, sheet }: Shown<ArmoryBuild>) {
  const [tab, chooseTab] = useSheetTab(firstTab(sheet), hasLegacy(sheet));
  return (
    <>
      <Head record={record} sheet={sheet} />
      <SheetTabs sheet={sheet} active={tab} onChoose={chooseTab}>
        {tab === "equipment" && (
          <PaperDoll sheet={sheet}>
            <CenterPanel sheet={{ ...sheet, isEstimate: true }} />
          </PaperDoll>
        )}
        {tab === "talents" && <ClassTalents sheet={sheet} frameSubtitle={talentsTold(sheet)} />}
        {tab === "legacy" && (
          <LegacyPerks
            sheet={sheet}
            frameSubtitle="Shared 16-point character Legacy configuration (Professions · Adventure · Resourcefulness)"
          />
        )}
      </SheetTabs>
    </>
  );
}

function Head(build: Shown<ArmoryBuild>) {
  const { record, sheet } = build;
  const { code, title, notes, authorName, views, isOwner } = record;
  const fork = () =>
    openPlanner({
      ...seedFrom(sheet),
      title: `${title} (Fork)`,
      notes: notes ?? "",
      talents: record.talents ?? undefined,
    });
  const { className, level, race, talents, averageLevel, flavor } = sheet;
  return (
    <Banner
      className={className}
      name={title}
      marks={<ItemLevel label="Avg iLvl" level={averageLevel} />}
      facts={[
        `Level ${level} ${race} ${className}`,
        specOf(talents),
        spentIn(talents.legacyTrees) > 0 && `Legacy (${talents.legacySummary})`,
        <>
          Shared by <b>{displayNameFromBattletag(authorName ?? "")}</b>
        </>,
        countLabel(views ?? 0, "view"),
      ]}
      note={notes}
    >
      <button onClick={() => copyLink(buildWebPath(flavor, code), "Public build link copied!")}>
        <ShareIcon /> Copy Public Build Link
      </button>
      {isOwner ? (
        <button class="primary" onClick={() => editPublished(build)}>
          ✎ Edit Build in Planner
        </button>
      ) : (
        <button class="primary" onClick={fork}>
          ⚒ Fork / Customize in Planner
        </button>
      )}
    </Banner>
  );
}
