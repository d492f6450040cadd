import type { ComponentChildren } from "preact";
import { rows } from "../../state/addons/installed";
import { selected } from "../../state/clients";
import { goTo } from "../../state/page";
import { FilePath, StageHeader, StageTabs } from "../../widgets/stage";

interface AddonsHeaderProps {
  active: "installed" | "search" | "packs";
  children?: ComponentChildren;
}

/** The top of all add-on pages. */
export function AddonsHeader({ active, children }: AddonsHeaderProps) {
  const client = selected.value;
  const tabs = [
    { id: "installed", label: "My Addons", count: rows.value.length },
    { id: "search", label: "Browse & Install" },
    { id: "packs", label: "Addon Packs" },
  ] as const;
  const subtitle = (
    <span class="client-place">
      <b>{client?.name}</b> • <FilePath path={client?.addonsPath.replace(/^\\\\\?\\/, "") ?? ""} />
    </span>
  );
  return (
    <>
      <StageHeader title="Addons" hasTabs subtitle={subtitle}>
        {children}
      </StageHeader>
      <StageTabs label="Addons" tabs={tabs} active={active} onChoose={goTo} />
    </>
  );
}
