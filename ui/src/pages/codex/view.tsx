import { signal } from "@preact/signals";
import { useEffect, useLayoutEffect, useRef } from "preact/hooks";
import { flavorInfo } from "../../bridge/flavors";
import { formatNumber } from "../../format";
import { hasCloud, loggedIn, userId } from "../../state/account";
import { isRead as areAddonsRead } from "../../state/addons/installed";
import { selectedId, serviceFlavor as flavor } from "../../state/clients";
import { compared } from "../../state/codex/compare";
import { go, keptHere, webAddressOf } from "../../state/codex/route";
import * as sync from "../../state/codex/sync";
import { loadOwnCharacters } from "../../state/codex/upgrades";
import { companion, installCompanion, installing, isMissing } from "../../state/companion";
import { codexEntity, goTo } from "../../state/page";
import { RefreshIcon, UploadIcon, UserIcon } from "../../widgets/icons";
import { stepOf } from "../../widgets/menu";
import { StageHeader } from "../../widgets/stage";
import { useScrollPlace } from "../../widgets/use-scroll-place";
import "./codex.css";
import { CompareDrawer } from "./compare";
import { EntityPane } from "./entity";
import { SearchPane } from "./results";
import { Toolbar } from "./toolbar";

/** The same mouse buttons and keys as in browsers go back and forward. */
const mouseSteps: Record<number, 1 | -1> = { 3: -1, 4: 1 };
const keySteps: Record<string, 1 | -1> = { ArrowLeft: -1, ArrowRight: 1 };

function useBackAndForward(): void {
  useEffect(() => {
    const follow = (event: Event, step: 1 | -1 | undefined) => {
      if (!step) return;
      event.preventDefault();
      go(step);
    };
    const press = (event: KeyboardEvent) => follow(event, event.altKey ? keySteps[event.key] : undefined);
    const click = (event: MouseEvent) => follow(event, mouseSteps[event.button]);
    addEventListener("keydown", press);
    addEventListener("mouseup", click);
    return () => {
      removeEventListener("keydown", press);
      removeEventListener("mouseup", click);
    };
  }, []);
}

/** The search field, the results and the rows of tables. */
const stops = [
  "[role=search] input",
  "a.codex-card, .codex-card header a",
  "[role=tab][aria-selected=true]",
  "tbody tr[tabindex]",
].join();

/** Up and Down move the focus from the search field through the page, and back. */
function walk(event: KeyboardEvent & { currentTarget: HTMLElement }): void {
  const step = stepOf(event);
  const all = [...event.currentTarget.querySelectorAll<HTMLElement>(stops)];
  const next = all.findIndex((stop) => stop.contains(document.activeElement)) + step;
  if (!step || next - step < 0 || !all[next]) return;
  event.preventDefault();
  all[next].focus();
}

/** How far the results were scrolled. */
const resultsPlace = signal(0);

/** The codex: everything that players have seen in the game. */
export function CodexView() {
  const entity = codexEntity.value;
  const content = useRef<HTMLDivElement>(null);
  const key = entity && `${flavor.value}:${entity.kind}:${entity.id}`;
  useBackAndForward();
  useEffect(sync.followSyncs, []);
  useEffect(() => void sync.syncQuietly(), [selectedId.value, userId.value]);
  useEffect(loadOwnCharacters, [flavor.value, userId.value]);
  const place = entity ? keptHere("place", 0) : resultsPlace;
  const keepPlace = useScrollPlace(content, place);
  const left = useRef(entity);
  useLayoutEffect(() => {
    // After going to another entry, the link that had the focus no longer exists. So the focus moves to the button at
    // the top or to the same link in the results.
    const way = entity
      ? ".codex-entity-bar > button"
      : left.current && `a[href="${webAddressOf(left.current)}"]`;
    left.current = entity;
    if (way && document.activeElement === document.body) {
      content.current!.querySelector<HTMLElement>(way)?.focus({ preventScroll: true });
    }
  }, [key]);
  return (
    <>
      <StageHeader
        title={`${flavorInfo(flavor.value).label} Codex`}
        subtitle="Items, spells, quests, NPCs, and community notes."
      >
        {areAddonsRead.value && <CompanionButton />}
        {hasCloud.value && <SyncButton />}
      </StageHeader>
      <div ref={content} class="stage-content codex-page" onScroll={keepPlace} onKeyDown={walk}>
        {hasCloud.value && <Toolbar />}
        {entity ? <EntityPane key={key} entity={entity} /> : <SearchPane />}
      </div>
      {compared.value.length > 0 && <CompareDrawer />}
    </>
  );
}

function CompanionButton() {
  if (companion.value) {
    return (
      <button title="Open Tallowick Companion Hub" onClick={() => goTo("companion")}>
        <span class="codex-active-dot">●</span> Companion Active
      </button>
    );
  }
  if (!isMissing.value) return null;
  return (
    <button
      title="Install the modular Tallowick Companion WoW addon (includes Codex Collector, Leveling Guide HUD & Cooldowns)"
      disabled={installing.value}
      onClick={installCompanion}
    >
      <RefreshIcon />
      Install Companion Addon
    </button>
  );
}

function SyncButton() {
  const count = sync.pendingCount.value;
  const counted = (words: string) => (count > 0 ? ` (${formatNumber(count)}${words})` : "");
  const label = loggedIn.value ? `Sync Discoveries${counted("")}` : `Sign in to Sync${counted(" local")}`;
  return (
    <button
      class="primary"
      disabled={sync.syncing.value}
      title={
        loggedIn.value
          ? "Upload newly observed items, quests, NPCs & loot drop counts from TallowickCompanion"
          : "What your companion has seen waits on this computer until you sign in with Battle.net"
      }
      onClick={sync.sync}
    >
      {loggedIn.value ? <UploadIcon /> : <UserIcon />}
      <span class="codex-sync" data-label={label}>
        {sync.syncing.value ? "Syncing..." : label}
      </span>
    </button>
  );
}
