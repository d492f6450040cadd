import type { JSX } from "preact";
import { nonsense } from "../../bridge/http";
import { hasCloud } from "../../state/account";
import { readEntry } from "../../state/codex/entry";
import { canGoBack, canGoForward, copyPermalink, go, origin, select } from "../../state/codex/route";
import type { CodexEntityRef, PageId } from "../../state/page";
import { ShareIcon } from "../../widgets/icons";
import { Boundary } from "../../widgets/boundary";
import { useAnswer } from "../../widgets/use-answer";
import { pages } from "../table";
import { AreaPage } from "./area";
import { ItemPage } from "./item";
import { NpcPage } from "./npc";
import { ObjectPage } from "./object";
import { Waiting } from "./parts";
import { QuestPage } from "./quest";
import { SpellPage } from "./spell";

// Each kind of entry has its own page.
const entries: Record<string, (props: { entry: any }) => JSX.Element> = {
  item: ItemPage,
  spell: SpellPage,
  quest: QuestPage,
  npc: NpcPage,
  object: ObjectPage,
  area: AreaPage,
};

const nameOf = (page: PageId): string => pages.find(({ id }) => id === page)?.button?.label ?? "";

/** The page of one entry. Each entry gets a new component, so that no choices are taken over from the last one. */
export function EntityPane({ entity }: { entity: CodexEntityRef }) {
  const entry = useAnswer<unknown>(null, readEntry(entity), []);
  const Page = entries[entity.kind];
  const problem = entry.problem.value;
  return (
    <>
      <div class="codex-entity-bar">
        {origin.value ? (
          <button onClick={() => go(-1)}>← Back to {nameOf(origin.value)}</button>
        ) : (
          <button onClick={() => select(null)}>← Back to Results</button>
        )}
        <Step step={-1} title="Back (Alt+Left)" possible={canGoBack.value} />
        <Step step={1} title="Forward (Alt+Right)" possible={canGoForward.value} />
        {hasCloud.value && (
          <button class="ghost codex-end" onClick={() => copyPermalink(entity)}>
            <ShareIcon />
            Copy Web Link
          </button>
        )}
      </div>
      {problem && <NoEntry why={problem} />}
      {entry.value && Page ? (
        <Boundary instead={<NoEntry why={nonsense} />}>
          <Page entry={entry.value} />
        </Boundary>
      ) : (
        !problem && <Waiting text={`Loading ${entity.kind}…`} />
      )}
    </>
  );
}

const NoEntry = ({ why }: { why: string }) => (
  <div class="card empty-card">
    <p>{why}</p>
    <button onClick={() => select(null)}>Back to Search</button>
  </div>
);

const Step = ({ step, title, possible }: { step: 1 | -1; title: string; possible: boolean }) => (
  <button class="ghost" title={title} aria-label={title} disabled={!possible} onClick={() => go(step)}>
    {step < 0 ? "‹" : "›"}
  </button>
);
