import type { TalentBuild } from "../../bridge/armory";
import { flavorInfo, flavors } from "../../bridge/flavors";
import { siteAddress } from "../../bridge/web";
import { hasCloud, loggedIn, openAccountModal } from "../../state/account";
import * as build from "../../state/armory/draft";
import { classesFor, maxLevelFor, raceOptions } from "../../state/armory/gear";
import * as planner from "../../state/armory/planner";
import { buildWebPath, copyLink, openBuild, openHub } from "../../state/armory/route";
import type { Sheet } from "../../state/armory/sheet";
import { hasTreesFor } from "../../state/armory/trees";
import { Choice, Field } from "../../widgets/field";
import { ShareIcon } from "../../widgets/icons";
import { OutwardLink } from "../../widgets/links";
import { Menu, MenuAction } from "../../widgets/menu";
import { StageHeader } from "../../widgets/stage";
import { ClassPill } from "./parts";
import { CenterPanel, PaperDoll } from "./sheet";
import { SheetTabs, useSheetTab } from "./sheet-tabs";
import { ClassTalents, LegacyPerks } from "./sheet-talents";

const draftSheet = (): Sheet => ({
  ...build.draft.value,
  talents: planner.talents.value,
  averageLevel: planner.averageLevel.value,
  stats: planner.stats.value,
  isEstimate: true,
});

const classPoints = ({ trees, pointOrder }: TalentBuild) => [trees, pointOrder];
const legacyPoints = ({ legacyTrees, legacyOrder }: TalentBuild) => [legacyTrees, legacyOrder];

/**
 * The planner's name and buttons, and below them what the server has answered. All of it stays in sight, and no button
 * moves when another one appears.
 */
export const PlannerHeader = () => (
  <>
    <Buttons />
    {planner.problem.value ? <PublishProblem /> : <ShareBanner />}
  </>
);

const Buttons = () => (
  <StageHeader
    title="Gear & Talent Planner"
    subtitle={
      <button class="tw-text-link" onClick={openHub}>
        ← Armory
      </button>
    }
  >
    {build.draft.value.equipment.length > 0 && <button onClick={planner.clearGear}>Clear All Gear</button>}
    {build.isBegun.value && <button onClick={() => build.beginAnew()}>New Build</button>}
    {build.others.value.length > 0 && <OtherBuilds />}
    <button
      class="icon-btn"
      title="Take back the last change of the build"
      aria-label="Undo"
      disabled={!build.canUndo.value}
      onClick={build.undo}
    >
      ↶
    </button>
    <button
      class="icon-btn"
      title="Make the change again that you took back last"
      aria-label="Redo"
      disabled={!build.canRedo.value}
      onClick={build.redo}
    >
      ↷
    </button>
    {hasCloud.value && <PublishButton />}
  </StageHeader>
);

/** The builds that the player has begun. Each one is as he left it. */
const OtherBuilds = () => (
  <Menu name="plannerBuilds" title="Other builds that you have begun" class="icon-btn" button="▾">
    <div class="dropdown-header">Other Builds</div>
    {build.others.value.map((other) => {
      const { id, title, className, level, flavor } = other.now;
      return (
        <div key={id} class="planner-build">
          <MenuAction onClick={() => build.open(other)}>
            <span>
              {title || "Without a title"}
              <small>
                Level {level} {className} · {flavorInfo(flavor).shortLabel}
                <PublishState of={other} />
              </small>
            </span>
          </MenuAction>
          <button
            class="icon-btn ghost"
            title="Remove this build"
            aria-label={`Remove ${title}`}
            onClick={() => build.remove(other)}
          >
            ✕
          </button>
        </div>
      );
    })}
  </Menu>
);

const PublishState = ({ of: plan }: { of: build.Plan }) => (
  <>{!build.isPublished(plan) && " · Not published"}</>
);

/** The planner: the player makes a new build of gear and talents. */
export function Planner() {
  const sheet = draftSheet();
  const isForever = sheet.flavor === "forever";
  const hasTalents = hasTreesFor(sheet.flavor);
  const [tab, chooseTab] = useSheetTab("equipment", isForever, hasTalents);
  return (
    <>
      <BuildFields />
      <SheetTabs
        sheet={sheet}
        active={tab}
        onChoose={chooseTab}
        hasTalents={hasTalents}
        isLegacyShown={isForever}
      >
        {tab === "equipment" && (
          <PaperDoll sheet={sheet} onSelect={planner.pickFor}>
            <CenterPanel sheet={sheet} />
          </PaperDoll>
        )}
        {tab === "talents" && (
          <ClassTalents
            sheet={sheet}
            frameSubtitle={
              "Left-click to learn · Right-click (or −) to unlearn · " +
              `Click sequence saved for Level 10–${sheet.level} leveling`
            }
            onChange={planner.spendTalents}
            onUndo={build.hasJustChanged(classPoints) ? build.undo : undefined}
          />
        )}
        {tab === "legacy" && (
          <LegacyPerks
            sheet={sheet}
            frameSubtitle="Spend up to 16 Legacy Points per character across Professions, Adventure, and Resourcefulness"
            onChange={planner.spendLegacy}
            onUndo={build.hasJustChanged(legacyPoints) ? build.undo : undefined}
          />
        )}
      </SheetTabs>
    </>
  );
}

function PublishButton() {
  const isPublishing = planner.isPublishing.value;
  return (
    <button class="primary" disabled={isPublishing} onClick={planner.publish}>
      <ShareIcon />
      {isPublishing ? "Publishing..." : `${build.code.value ? "Update" : "Publish"} & Copy Public Link`}
    </button>
  );
}

/** Builds belong to an account. Without one, the button leads to the sign-in. */
function PublishProblem() {
  const newer = planner.newer.value;
  const mustSignIn = !loggedIn.value && build.draft.value.title.trim() !== "";
  return (
    <div class="stage-banner planner-problem" role="status">
      <span>{planner.problem}</span>
      {newer && <button onClick={() => planner.editPublished(newer)}>Pull It First</button>}
      {newer && <button onClick={planner.replaceNewer}>Replace It</button>}
      {mustSignIn && (
        <button onClick={() => openAccountModal(planner.publish)}>Sign in with Battle.net</button>
      )}
    </div>
  );
}

function ShareBanner() {
  const published = planner.published.value;
  if (!published) return null;
  const path = buildWebPath(published.flavor, published.code);
  const address = siteAddress(path);
  const open = () => openBuild(published.code, published.flavor);
  return (
    <div class="stage-banner" role="status">
      <span>
        Public Shareable Armory Link Ready:{" "}
        <OutwardLink address={address} open={open}>
          {address}
        </OutwardLink>
      </span>
      <button onClick={() => copyLink(path, "Link copied!")}>Copy URL</button>
      <button onClick={open}>Open Public Page →</button>
    </div>
  );
}

function BuildFields() {
  const { title, notes, flavor, race, faction, level, className } = build.draft.value;
  const races = raceOptions(flavor, className);
  const chosenRace = races.findIndex((one) => one.name === race && one.faction === faction);
  return (
    <section class="armory-fields">
      <Field label="Build Title">
        <input
          type="text"
          placeholder="e.g. Phase 3 Pre-Raid BiS Fury Warrior"
          value={title}
          onInput={(event) => build.changeDraft({ title: event.currentTarget.value })}
          onBlur={build.endStep}
        />
      </Field>
      <Choice
        label="Game Release"
        value={flavor}
        options={flavors.map(({ id, label }) => [id, label])}
        onChange={planner.chooseFlavor}
      />
      <Choice
        label="Race"
        value={`${chosenRace}`}
        options={[
          ...(chosenRace < 0 ? [["-1", race] as const] : []),
          ...races.map((one, index) => [`${index}`, `${one.name} (${one.faction})`] as const),
        ]}
        onChange={(index) => planner.chooseRace(races[Number(index)])}
      />
      <Field label="Level">
        <input
          type="number"
          min={1}
          max={maxLevelFor(flavor)}
          value={level}
          onChange={(event) => {
            planner.chooseLevel(event.currentTarget.value);
            event.currentTarget.value = `${build.draft.value.level}`;
          }}
        />
      </Field>
      <div class="armory-classes" role="group" aria-label="Class">
        {classesFor(flavor).map(({ name }) => (
          <ClassPill
            key={name}
            name={name}
            isChosen={name === className}
            onChoose={() => planner.chooseClass(name)}
          />
        ))}
      </div>
      <Field label={`Build Notes (optional${hasCloud.value ? " — visible on public share page" : ""})`}>
        <textarea
          rows={2}
          placeholder="Stat priorities, hit cap notes, rotation tips, or raid swap pieces..."
          value={notes}
          onInput={(event) => build.changeDraft({ notes: event.currentTarget.value })}
          onBlur={build.endStep}
        />
      </Field>
    </section>
  );
}
