interface SegmentedProps<Id extends string> {
  /** The name for screen readers. */
  label: string;
  options: readonly (readonly [id: Id, label: string])[];
  chosen: Id | null;
  onChoose: (id: Id) => void;
}

/**
 * Makes a component with a row of buttons, one of which is chosen. The arguments are the classes of the row and of its
 * buttons.
 */
export const exclusiveButtons =
  (list: string, choice: string) =>
  <Id extends string>({ label, options, chosen, onChoose }: SegmentedProps<Id>) => (
    <div class={list} role="group" aria-label={label}>
      {options.map(([id, name]) => (
        <button
          key={id}
          class={`${choice} ${id === chosen ? "active" : ""}`}
          aria-pressed={id === chosen}
          onClick={() => onChoose(id)}
        >
          {name}
        </button>
      ))}
    </div>
  );

/** A few choices side by side, one of which is chosen. */
export const Segmented = exclusiveButtons("segmented", "seg-btn");
