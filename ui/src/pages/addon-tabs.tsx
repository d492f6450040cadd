import { rows } from "../state/installed";
import { goTo } from "../state/page";
import { StageTabs } from "../widgets/stage";

/** The tabs that the pages of the add-on area share. */
export function AddonTabs({ active }: { active: "installed" | "search" }) {
  const tabs = [
    { id: "installed", label: "My Addons", count: rows.value.length },
    { id: "search", label: "Browse & Install" },
  ] as const;
  return <StageTabs label="Addons" tabs={tabs} active={active} onChoose={goTo} />;
}
