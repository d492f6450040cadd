interface SegmentedProps<Id extends string> {
  /** What a screen reader calls it. */
  label: string;
  options: readonly (readonly [id: Id, label: string])[];
  chosen: Id;
  onChoose: (id: Id) => void;
}

/** A few choices side by side, one of which holds. */
export function Segmented<Id extends string>({ label, options, chosen, onChoose }: SegmentedProps<Id>) {
  return (
    <div class="segmented" role="group" aria-label={label}>
      {options.map(([id, name]) => (
        <button
          key={id}
          class={`seg-btn ${id === chosen ? "active" : ""}`}
          aria-pressed={id === chosen}
          onClick={() => onChoose(id)}
        >
          {name}
        </button>
      ))}
    </div>
  );
}
