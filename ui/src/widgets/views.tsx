import { Fragment, type ComponentChildren } from "preact";
import { useId } from "preact/hooks";
import { Boundary } from "./boundary";
import { exclusiveButtons } from "./segmented";
import "./views.css";

// Shared parts of the large views: codex, armory and combat logs.

/** Buttons above a list that choose a kind or a filter. One of them is chosen. */
export const KindPills = exclusiveButtons("tw-kind-pills", "tw-kind-pill");

export interface Column<Row> {
  label: string;
  cell: (row: Row) => ComponentChildren;
  /** Set for columns of numbers, which are aligned at the right. */
  right?: boolean;
  /** In pixels. A column without a width takes the space that it needs. */
  width?: number;
}

interface DataTableProps<Row> {
  /** The name for screen readers. */
  label: string;
  columns: readonly (Column<Row> | false)[];
  rows: readonly Row[];
  keyOf: (row: Row) => string | number;
  /** Called for Enter and for a click on the row, except on its links and buttons. */
  onOpen?: (row: Row) => void;
  /** Drawn below an open row, over the width of all columns. */
  below?: (row: Row) => ComponentChildren;
  lookOf?: (row: Row) => string;
}

/** `false` in the list of columns is ignored, so that a page can leave out a column. */
export function DataTable<Row>({ label, rows, keyOf, onOpen, below, lookOf, ...props }: DataTableProps<Row>) {
  const columns = props.columns.filter((column) => column !== false);
  const table = useId();
  const open = (row: Row) => (event: Event) => {
    const control = (event.target as Element).closest("a, button, input, select");
    if (!control) onOpen?.(row);
  };
  const press = (row: Row) => (event: KeyboardEvent) => {
    if (event.key !== "Enter" || event.target !== event.currentTarget) return;
    event.preventDefault(); // otherwise the same key press would also click the element that gets the focus
    onOpen?.(row);
  };
  return (
    <table class={`tw-data-table ${onOpen ? "clickable" : ""}`} aria-label={label}>
      <thead>
        <tr>
          {columns.map(({ label: name, right, width }) => (
            <th
              key={name}
              // Without the role, the web view crashes when a screen reader asks what kind of cell it is.
              role="columnheader"
              class={right ? "right" : ""}
              style={width ? { width: `${width}px` } : undefined}
            >
              {name}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {rows.map((row, index) => {
          const id = `${table}-${index}`;
          const opened = below?.(row);
          return (
            <Fragment key={keyOf(row)}>
              <tr
                class={lookOf?.(row)}
                tabIndex={onOpen && 0}
                // Its cells are the name of a row that can have the focus. Screen readers would get none otherwise.
                id={onOpen && id}
                aria-labelledby={onOpen && id}
                onClick={onOpen && open(row)}
                onKeyDown={onOpen && press(row)}
              >
                {columns.map(({ label: name, cell, right }) => (
                  <td key={name} class={right ? "right" : ""}>
                    {cell(row)}
                  </td>
                ))}
              </tr>
              {opened && (
                <tr class="tw-row-below">
                  <td colSpan={columns.length}>{opened}</td>
                </tr>
              )}
            </Fragment>
          );
        })}
      </tbody>
    </table>
  );
}

interface SectionProps {
  title: ComponentChildren;
  /** What is drawn at the end of the title's line. */
  aside?: ComponentChildren;
  children: ComponentChildren;
}

/** A card with a title and content. */
export const Section = ({ title, aside, children }: SectionProps) => (
  <section class="tw-section-card">
    <header>
      <h2>{title}</h2>
      {aside}
    </header>
    <Boundary>{children}</Boundary>
  </section>
);
