import type { JSX } from "preact";
import { useLayoutEffect } from "preact/hooks";
import { answer } from "../state/answer";

/** Something that fills a page or a dialog. */
export interface View {
  (): JSX.Element | null;
  /** Fetches its script before it is shown. Only what lies in a chunk of its own has this. */
  load?: () => void;
}

/**
 * A view whose script and styles are fetched when it is first wanted:
 * `lazy("Codex", () => import("./codex/view").then((chunk) => chunk.CodexView))`.
 */
export function lazy(name: string, fetchView: () => Promise<View>): View {
  const view = answer<View | null>(null);
  const load = () => {
    if (!view.value && !view.loading.value) void view.ask(fetchView);
  };
  function Lazy() {
    useLayoutEffect(load, []); // before the first frame, so that it comes sooner
    if (view.value) return <view.value />;
    return <p class="stage-loading">{view.problem.value || `Loading ${name}…`}</p>;
  }
  return Object.assign(Lazy, { load });
}
