import type { ComponentChildren } from "preact";
import { useEffect, useRef } from "preact/hooks";
import { type ByGame, flavorInfo, inGame } from "../../bridge/flavors";
import { hasCloud, userId } from "../../state/account";
import { selectedId } from "../../state/clients";
import { logs, rescan } from "../../state/logs/files";
import { leave } from "../../state/logs/live";
import { profile } from "../../state/logs/rankings";
import { isLocal, overview } from "../../state/logs/report";
import { openSoughtReport, query } from "../../state/logs/reports";
import { flavor, openCharacter, openRankings, openReportList, route } from "../../state/logs/route";
import { loadGuilds } from "../../state/logs/choice";
import { characters } from "../../state/warcraft-logs/characters";
import { SearchInput } from "../../widgets/field";
import { NoCloud, StageHeader, StageTabs } from "../../widgets/stage";
import { useReturn } from "../../widgets/use-return";
import { CharacterParses } from "./character";
import "./logs.css";
import { BossRankings } from "./rankings";
import { ReportPage } from "./report";
import { ReportList } from "./reports";
import { UploadCard } from "./upload";

const modes = {
  reports: { label: "Reports & Upload", open: openReportList },
  rankings: { label: "Boss Rankings", open: openRankings },
  character: {
    label: "Character Parses",
    open: () => {
      const { name, realm } = profile.value ?? characters.value[0] ?? {};
      openCharacter(name ?? null, realm ?? null);
    },
  },
};
type Mode = keyof typeof modes;
const tabs = Object.entries(modes).map(([id, { label }]) => ({ id: id as Mode, label }));

/**
 * The page for combat logs: those on this computer, and the reports on the server. The children are drawn in the
 * header.
 */
export function CombatLogsBrowser({ children }: { children: ComponentChildren }) {
  const client = useRef(selectedId.value);
  useEffect(() => {
    void rescan();
    const isAnother = client.current !== selectedId.value;
    client.current = selectedId.value;
    if (isAnother && isLocal.value) openReportList(); // the selected log belongs to the former client
  }, [selectedId.value]);
  useReturn(() => void rescan()); // the game may have started another log
  useEffect(() => void loadGuilds(), [userId.value]);
  useEffect(() => leave, []);
  const { mode, reportCode } = route.value;
  const shownFlavor = (reportCode && overview.value?.flavor) || flavor.value;
  return (
    <>
      <StageHeader
        title="Combat Logs"
        hasTabs
        subtitle="Encounter timelines, deaths, buffs, and boss rankings."
      >
        <span class="pill">{flavorInfo(shownFlavor).label}</span>
        {children}
      </StageHeader>
      <StageTabs label="Combat logs" tabs={tabs} active={mode} onChoose={(id) => modes[id].open()} />
      <div class={`stage-content logs-page ${mode === "reports" && reportCode ? "wide" : ""}`}>
        {mode === "rankings" && (hasCloud.value ? <BossRankings /> : <NoReports />)}
        {mode === "character" && (hasCloud.value ? <CharacterParses /> : <NoReports />)}
        {mode === "reports" && (reportCode ? <ReportPage /> : <Start />)}
      </div>
    </>
  );
}

const NoReports = () => (
  <NoCloud text="Preview Locally shows your own logs, and External WCL Import what Warcraft Logs has." />
);

/** Examples for the search, for each game. */
const raids: ByGame<string> = {
  forever: "Hyjal Summit, Barrow Deeps",
  era: "Molten Core, Blackwing Lair",
  burning_crusade: "Karazhan, Black Temple",
  mists: "Throne of Thunder, Siege of Orgrimmar",
  retail: "The Voidspire, March on Quel'Danas",
};

/** The player may still be typing the code: the shortest codes have 10 characters, the longest 16. */
const patienceMs = 700;

function Start() {
  useEffect(() => {
    const timer = setTimeout(openSoughtReport, patienceMs);
    return () => clearTimeout(timer);
  }, [query.value]);
  if (!hasCloud.value) {
    return (
      <>
        <UploadCard />
        <NoReports />
      </>
    );
  }
  return (
    <>
      <div class="search-row">
        <SearchInput
          text={query}
          label="Search reports"
          placeholder={`Search reports or paste a report code (e.g. ${inGame(raids, flavor.value)}, TW8A9C...)...`}
          clearTitle="Clear search"
          onSubmit={openSoughtReport}
        />
      </div>
      <UploadCard />
      {/* The message is only drawn when the buttons below the card are there, so that it does not move them. */}
      {(logs.isKnown.value || logs.problem.value) && <ReportList />}
    </>
  );
}
