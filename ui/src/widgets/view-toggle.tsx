import type { Signal } from "@preact/signals";
import { GridIcon, ListIcon } from "./icons";

type ViewMode = "cards" | "list";

const views = [
  ["cards", "Rich card view", GridIcon],
  ["list", "Simple list view", ListIcon],
] as const;

/** The switch between cards and lines for results. */
export const ViewToggle = ({ mode }: { mode: Signal<ViewMode> }) => (
  <div class="segmented" role="group" aria-label="View mode">
    {views.map(([id, title, Icon]) => {
      const isChosen = mode.value === id;
      return (
        <button
          key={id}
          class={`seg-btn ${isChosen ? "active" : ""}`}
          title={title}
          aria-label={title}
          aria-pressed={isChosen}
          onClick={() => (mode.value = id)}
        >
          <Icon />
        </button>
      );
    })}
  </div>
);
