import { useEffect, useRef } from "preact/hooks";
import { countLabel } from "../../format";
import { issues, openFolderDoctor } from "../../state/addons/doctor";
import * as installed from "../../state/addons/installed";
import * as installing from "../../state/addons/installing";
import { openShareList } from "../../state/addons/sharing";
import { rowKey } from "../../state/addons/rows";
import { selectedId } from "../../state/clients";
import { goTo } from "../../state/page";
import { SearchInput } from "../../widgets/field";
import { FilterIcon, PackageIcon, RefreshIcon, ShareIcon, ShieldIcon } from "../../widgets/icons";
import { LongList } from "../../widgets/long-list";
import { IconMenu, Menu, MenuAction, MenuChoice, MenuHeader } from "../../widgets/menu";
import { EmptyCard } from "../../widgets/stage";
import { AddonsHeader } from "./header";
import { KeyNotice } from "./key-notice";
import { AddonRow } from "./row";

function ToolsMenu() {
  const found = issues.value.length > 0 ? ` (${issues.value.length})` : "";
  return (
    <Menu name="tools" title="Tools" active={issues.value.length > 0} button={`Tools${found} ▾`}>
      <MenuAction onClick={installed.checkForUpdates}>
        <RefreshIcon /> Scan for Updates
      </MenuAction>
      <MenuAction onClick={installing.installFromZip}>
        <PackageIcon /> Install from .zip...
      </MenuAction>
      <MenuAction onClick={openShareList}>
        <ShareIcon /> Share / Import List
      </MenuAction>
      <MenuAction onClick={openFolderDoctor}>
        <ShieldIcon /> Folder Doctor{found}
      </MenuAction>
    </Menu>
  );
}

function MainAction() {
  const pending = installed.pending.value.length;
  const isScanning = installed.scanning.value;
  if (pending > 0) {
    return (
      <button
        class="primary"
        disabled={isScanning || installing.updatingAll.value}
        onClick={installing.updateAll}
      >
        Update All ({pending})
      </button>
    );
  }
  return (
    <button disabled={isScanning} onClick={installed.checkForUpdates}>
      {isScanning ? "Scanning..." : "Scan for Updates"}
    </button>
  );
}

const chipLabels: [installed.Chip, string][] = [
  ["updates", "Updates Available"],
  ["pinned", "Pinned"],
  ["local", "Local / Untracked"],
];

function FilterBar() {
  const { filterText, filterChips, toggleChip } = installed;
  const chosen = filterChips.value;
  return (
    <div class="search-row">
      <SearchInput
        text={filterText}
        label="Filter installed addons"
        placeholder="Filter installed addons by name, author, or folder..."
        clearTitle="Clear filter"
      />
      <IconMenu
        name="installed-filter"
        title="Filter installed addons"
        icon={<FilterIcon />}
        count={chosen.size}
      >
        <MenuHeader
          title="Filter Installed"
          clear={chosen.size > 0 && "Clear"}
          onClear={() => (filterChips.value = new Set())}
        />
        {chipLabels.map(([chip, label]) => (
          <MenuChoice key={chip} chosen={chosen.has(chip)} onClick={() => toggleChip(chip)}>
            {label}
          </MenuChoice>
        ))}
      </IconMenu>
    </div>
  );
}

function NothingShown() {
  const { rows, scanning, isRead } = installed;
  if (rows.value.length === 0 && scanning.value) {
    return (
      <EmptyCard
        title="Scanning Interface/AddOns..."
        text="Checking installed folders and remote versions."
      />
    );
  }
  if (!isRead.value) {
    return (
      <EmptyCard
        title="Installed addons could not be read"
        text="Check that the folder named above can be opened, then scan again."
      />
    );
  }
  if (rows.value.length === 0) {
    return (
      <EmptyCard
        title="No addons installed yet"
        text="Head over to Browse & Install to add your favorite WoW addons."
      >
        <button class="primary" onClick={() => goTo("search")}>
          Browse Addons
        </button>
      </EmptyCard>
    );
  }
  if (installed.filtered.value.length > 0) return null;
  const total = countLabel(rows.value.length, "installed addon");
  return (
    <EmptyCard
      title="No installed addons match your filter"
      text={`Clear your search or filter selection to see all ${total}.`}
    >
      <button onClick={installed.clearFilter}>Reset Filters</button>
    </EmptyCard>
  );
}

function AddonList() {
  const wanted = [selectedId.value, ...installed.filterChips.value, installed.filterText.value].join();
  const list = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // If the text under the pointer was drawn anew, the web view does not tell when the pointer leaves the list. But it
    // always tells which element the pointer enters.
    const follow = ({ target }: Event) => installed.hold(list.current!.contains(target as Node));
    document.addEventListener("pointerover", follow);
    return () => {
      document.removeEventListener("pointerover", follow);
      installed.hold(false);
    };
  }, []);
  return (
    <div ref={list} onPointerLeave={() => installed.hold(false)}>
      <LongList rows={installed.filtered.value} wanted={wanted} rowHeight={72} class="addon-list">
        {(addon) => <AddonRow key={rowKey(addon)} addon={addon} />}
      </LongList>
    </div>
  );
}

export function InstalledPage() {
  return (
    <>
      <AddonsHeader active="installed">
        <ToolsMenu />
        <MainAction />
      </AddonsHeader>
      <div class="search-bar-wrap">
        <FilterBar />
      </div>
      <div class="stage-content">
        <KeyNotice />
        <AddonList />
        <NothingShown />
      </div>
    </>
  );
}
