import { Fragment, type ComponentChildren } from "preact";
import { Boundary } from "./boundary";
import { exclusiveButtons } from "./segmented";
import "./views.css";

// What the large views are made of: codex, armory and combat logs.

/** Kinds or filters over a list, one of which holds. */
export const KindPills = exclusiveButtons("tw-kind-pills", "tw-kind-pill");

export interface Column<Row> {
  label: string;
  cell: (row: Row) => ComponentChildren;
  /** Where numbers stand under each other. */
  right?: boolean;
  /** In pixels; a column without it takes what it needs. */
  width?: number;
}

interface DataTableProps<Row> {
  /** What a screen reader calls it. */
  label: string;
  columns: readonly (Column<Row> | false)[];
  rows: readonly Row[];
  keyOf: (row: Row) => string | number;
  /** A click on the row, beside its links and buttons, or Enter. */
  onOpen?: (row: Row) => void;
  /** What lies open below a row, across all columns. */
  below?: (row: Row) => ComponentChildren;
  lookOf?: (row: Row) => string;
}

/** Columns that are false are left out. */
export function DataTable<Row>({ label, rows, keyOf, onOpen, below, lookOf, ...props }: DataTableProps<Row>) {
  const columns = props.columns.filter((column) => column !== false);
  const open = (row: Row) => (event: Event) => {
    const control = (event.target as Element).closest("a, button, input, select");
    if (!control) onOpen?.(row);
  };
  const press = (row: Row) => (event: KeyboardEvent) => {
    if (event.key !== "Enter" || event.target !== event.currentTarget) return;
    event.preventDefault(); // or the same press also clicks what has the keyboard then
    onOpen?.(row);
  };
  return (
    <table class={`tw-data-table ${onOpen ? "clickable" : ""}`} aria-label={label}>
      <thead>
        <tr>
          {columns.map(({ label: name, right, width }) => (
            <th key={name} class={right ? "right" : ""} style={width ? { width: `${width}px` } : undefined}>
              {name}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {rows.map((row) => {
          const opened = below?.(row);
          return (
            <Fragment key={keyOf(row)}>
              <tr
                class={lookOf?.(row)}
                tabIndex={onOpen && 0}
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
  /** Stands at the end of the title's line. */
  aside?: ComponentChildren;
  children: ComponentChildren;
}

/** A card with a title, and what belongs to it. */
export const Section = ({ title, aside, children }: SectionProps) => (
  <section class="tw-section-card">
    <header>
      <h2>{title}</h2>
      {aside}
    </header>
    <Boundary>{children}</Boundary>
  </section>
);
