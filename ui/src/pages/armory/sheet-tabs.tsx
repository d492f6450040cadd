import type { ComponentChildren } from "preact";
import { useMemo } from "preact/hooks";
import { games } from "../../bridge/records";
import { gearSlotsIn, talentPointsFor } from "../../state/armory/gear";
import { keptHere } from "../../state/armory/route";
import { hasLegacy, type Sheet } from "../../state/armory/sheet";
import { legacyCap, spentIn } from "../../state/armory/talents";
import { hasTreesFor } from "../../state/armory/trees";
import { classColor } from "../../widgets/game/colors";
import { PageTabs } from "../../widgets/tabs";

export type SheetTab = "equipment" | "talents" | "legacy" | "upgrades";

interface SheetTabsProps {
  sheet: Sheet;
  active: SheetTab;
  onChoose: (tab: SheetTab) => void;
  hasUpgrades?: boolean;
  hasTalents?: boolean;
  isLegacyShown?: boolean;
  /** The page of the active tab. */
  children: ComponentChildren;
}

function badges({ averageLevel, equipment, talents, level, flavor }: Sheet): Record<SheetTab, string> {
  const spent = spentIn(talents.trees);
  const perks = spentIn(talents.legacyTrees);
  const isWithoutTrees = !hasTreesFor(flavor);
  const told = spent > 0 || isWithoutTrees ? talents.summary : `0 / ${talentPointsFor(level, flavor)}`;
  return {
    equipment:
      averageLevel > 0 ? `iLvl ${averageLevel}` : `${equipment.length}/${gearSlotsIn(flavor).length}`,
    talents: talents.cameFrom && !isWithoutTrees ? games[talents.cameFrom].name : told,
    legacy: perks > 0 ? `${talents.legacySummary} (${perks}/${legacyCap})` : `0 / ${legacyCap} Cap`,
    upgrades: "BiS Diff",
  };
}

export function SheetTabs({ sheet, active, onChoose, children, ...shown }: SheetTabsProps) {
  const { hasUpgrades = false, hasTalents = true, isLegacyShown = hasLegacy(sheet) } = shown;
  const { talents, className } = sheet;
  const badge = badges(sheet);
  const tabs: [SheetTab, string, boolean][] = [
    ["equipment", "Character & Gear", true],
    ["talents", talents.specName ? `${talents.specName} Talents` : "Class Talents", hasTalents],
    ["legacy", "Legacy Perks", isLegacyShown],
    ["upgrades", "Upgrade Checklist", hasUpgrades],
  ];
  return (
    <>
      <PageTabs
        look="sheet-tab"
        label="Character & Talent Windows"
        style={{ "--accent": classColor(className) }}
        tabs={tabs
          .filter(([, , isShown]) => isShown)
          .map(([id, label]) => ({ id, label, count: badge[id] && <small class={id}>{badge[id]}</small> }))}
        active={active}
        onChoose={onChoose}
      />
      <div class="sheet-page">{children}</div>
    </>
  );
}

/** The open tab. Without legacy, the talents are shown in its place, and without talents the gear. */
export function useSheetTab(
  first: SheetTab,
  isLegacyShown: boolean,
  hasTalents = true,
): [SheetTab, (tab: SheetTab) => void] {
  const chosen = useMemo(() => keptHere("tab", first), []);
  const tab = chosen.value === "legacy" && !isLegacyShown ? "talents" : chosen.value;
  return [tab === "talents" && !hasTalents ? "equipment" : tab, (next) => (chosen.value = next)];
}
