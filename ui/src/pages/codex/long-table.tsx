import { formatNumber } from "../../format";
import { DataTable } from "../../widgets/views";
import { useKept } from "./use-kept";

const rowsAtFirst = 25;

/** Shows its first rows until the player wants all: a table that scrolls by itself would catch the page's wheel. */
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
