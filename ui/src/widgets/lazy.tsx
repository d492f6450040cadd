import type { JSX } from "preact";
import { useLayoutEffect } from "preact/hooks";
import { answer } from "../state/answer";

/** A component that fills a page or a dialog. */
export interface View {
  (): JSX.Element | null;
  /** Loads the component's script before it is shown. Only components in separate files have this. */
  load?: () => void;
}

/**
 * A component whose script and styles are loaded when it is first shown:
 * `lazy("Codex", () => import("./codex/view").then((chunk) => chunk.CodexView))`.
 */
export function lazy(name: string, fetchView: () => Promise<View>): View {
  const view = answer<View | null>(null);
  const load = () => {
    if (!view.value && !view.loading.value) void view.ask(fetchView);
  };
  function Lazy() {
    useLayoutEffect(load, []); // loading starts before the first frame is drawn, to be ready sooner
    if (view.value) return <view.value />;
    return <p class="stage-loading">{view.problem.value || `Loading ${name}…`}</p>;
  }
  return Object.assign(Lazy, { load });
}
