import { flavorInfo } from "../../bridge/flavors";
import { games } from "../../bridge/records";
import { talentPointsFor } from "../../state/armory/gear";
import type { Sheet } from "../../state/armory/sheet";
import { firstTalentLevel, legacyCap, spentIn } from "../../state/armory/talents";
import {
  hasTreesFor,
  legacyPerkPresets,
  legacyPerkTrees,
  presetsOf,
  treesOf,
} from "../../state/armory/trees";
import { classColor } from "../../widgets/game/colors";
import { GameIcon } from "../../widgets/game/icon";
import type { TalentWindowProps } from "./talents/panel";
import { TalentWindow } from "./talents/window";

type Told = Pick<TalentWindowProps, "frameSubtitle" | "isFromCompanion" | "onChange" | "onUndo">;
type Talented = Pick<Sheet, "className" | "level" | "flavor" | "talents">;

export const ClassTalents = ({ sheet, ...told }: Told & { sheet: Talented }) =>
  hasTreesFor(sheet.flavor) ? (
    <>
      {sheet.talents.cameFrom && (
        <p class="talent-note">
          <span>
            The points that were here belong to the talents of <b>{games[sheet.talents.cameFrom].name}</b>.{" "}
            {flavorInfo(sheet.flavor).shortLabel} has other talents.
          </span>
        </p>
      )}
      <TalentWindow
        key={sheet.flavor}
        system="class"
        frameTitle={`${sheet.className} Talents`}
        accentColor={classColor(sheet.className)}
        treeDefs={treesOf(sheet.flavor, sheet.className)}
        allocations={sheet.talents.trees}
        order={sheet.talents.pointOrder}
        maxPoints={talentPointsFor(sheet.level, sheet.flavor)}
        firstPointLevel={firstTalentLevel}
        presets={presetsOf(sheet.flavor, sheet.className)}
        {...told}
      />
    </>
  ) : (
    <TalentTotals sheet={sheet} />
  );

const TalentTotals = ({ sheet: { className, flavor, talents } }: { sheet: Talented }) => {
  const isCounted = spentIn(talents.trees) > 0;
  return (
    <section class="talent-window" style={{ "--accent": classColor(className) }}>
      <h2>{[talents.specName, className].filter(Boolean).join(" ")} Talents</h2>
      {isCounted && (
        <ul class="talent-totals">
          {talents.trees.map(({ name, icon, points }) => (
            <li key={name}>
              <GameIcon icon={icon} isSpell size={40} /> {name} <b>{points}</b>
            </li>
          ))}
        </ul>
      )}
      <p class="talent-hint">
        {flavorInfo(flavor).shortLabel} has talents of its own, which are not in the planner yet
        {isCounted && ": only the points of each tree are shown"}.
      </p>
    </section>
  );
};

export const LegacyPerks = ({ sheet, ...told }: Told & { sheet: Talented }) => (
  <TalentWindow
    system="legacy"
    frameTitle="WoW Forever Legacy Perks"
    accentColor="#d4a853"
    treeDefs={legacyPerkTrees}
    allocations={sheet.talents.legacyTrees}
    order={sheet.talents.legacyOrder}
    maxPoints={legacyCap}
    firstPointLevel={1}
    presets={legacyPerkPresets}
    {...told}
  />
);
