import { formatNumber } from "../../format";
import { DataTable } from "../../widgets/views";
import { useKept } from "./use-kept";

const rowsAtFirst = 25;

/**
 * Shows the first rows, and all of them after a click. A table with its own scroll bar would stop the page from
 * scrolling.
 */
export function LongTable<Row>(props: Parameters<typeof DataTable<Row>>[0]) {
  const { label, rows } = props;
  const isWhole = useKept(`all ${label}`, false);
  const shown = isWhole.value ? rows : rows.slice(0, rowsAtFirst);
  return (
    <div class="codex-long">
      <DataTable<Row> {...props} rows={shown} />
      {shown.length < rows.length && (
        <button class="ghost" onClick={() => (isWhole.value = true)}>
          Show all {formatNumber(rows.length)}
        </button>
      )}
    </div>
  );
}
