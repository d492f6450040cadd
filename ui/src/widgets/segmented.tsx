interface SegmentedProps<Id extends string> {
  /** What a screen reader calls it. */
  label: string;
  options: readonly (readonly [id: Id, label: string])[];
  chosen: Id | null;
  onChoose: (id: Id) => void;
}

/** Buttons of which one holds, in a list of these classes. */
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

/** A few choices side by side, one of which holds. */
export const Segmented = exclusiveButtons("segmented", "seg-btn");
