import type { MarketListItem } from "../../bridge/records";
import { countLabel } from "../../format";
import * as candles from "../../state/market/candles";
import { readNamed, suggested } from "../../state/market/everything";
import * as lists from "../../state/market/lists";
import * as overlays from "../../state/overlays";
import { Field, typedInto } from "../../widgets/field";
import { CandleLegend, PriceCandles } from "../../widgets/game/price";
import { Modal } from "../../widgets/modal";
import { Segmented } from "../../widgets/segmented";
import { useAnswer } from "../../widgets/use-answer";
import "./market.css";

const spans = [
  ["14", "14d"],
  ["30", "30d"],
  ["90", "90d"],
] as const;

export function CandlesModal() {
  const item = candles.shownItem.value;
  if (!item) return null;
  const { value: history, loading } = candles.history;
  return (
    <Modal overlay="marketCandles" class="share-modal market-candles" title={`Prices of ${item.name}`}>
      <h2>{item.name}</h2>
      <div class="market-line">
        <small>
          #{item.itemId} • {item.category}
        </small>
        {history && (
          <span class={`pill ${history.source === "community" ? "ok" : ""}`}>
            {history.source === "community" ? "Community History" : "Local Scan"}
          </span>
        )}
        <span class="spacer" />
        <Segmented
          label="Days"
          options={spans}
          chosen={`${candles.days.value}` as (typeof spans)[number][0]}
          onChoose={(days) => candles.openCandles(item, Number(days))}
        />
      </div>
      {loading.value && !history ? (
        <p class="no-candles">Loading daily candlestick history...</p>
      ) : (
        <PriceCandles candles={history?.candles ?? []} />
      )}
      <footer class="modal-footer">
        <CandleLegend />
        <button onClick={() => overlays.close("marketCandles")}>Close</button>
      </footer>
    </Modal>
  );
}

const submit = (action: () => Promise<void>) => (event: Event) => {
  event.preventDefault();
  void action();
};

export function ListNameModal() {
  const title = lists.renamed.value ? "Rename Market List" : "New Market List";
  const draft = lists.listDraft();
  const cancel = () => {
    draft.discard();
    overlays.close("marketList");
  };
  return (
    <Modal overlay="marketList" class="share-modal market-small" title={title}>
      <form onSubmit={submit(lists.saveListName)}>
        <h2>{title}</h2>
        <Field label="List Name">
          <input
            type="text"
            autofocus
            placeholder="e.g. Raid Prep, Flipping, Enchanting Mats"
            {...typedInto(draft, "name")}
          />
        </Field>
        <footer class="modal-footer">
          <button type="button" disabled={draft.isSending} onClick={cancel}>
            Cancel
          </button>
          <button class="primary" disabled={draft.isSending || !draft.fields.name.trim()}>
            {lists.renamed.value ? "Save Name" : "Create List"}
          </button>
        </footer>
      </form>
    </Modal>
  );
}

export function AddItemModal() {
  const title = `Add Item to ${lists.listName.value}`;
  const busy = lists.lookingUp.value;
  const named = useAnswer<MarketListItem[]>([], () => readNamed(lists.itemInput.value), [
    lists.itemInput.value,
  ]);
  const known = suggested(lists.itemInput.value, named.value);
  return (
    <Modal overlay="marketAddItem" class="share-modal market-add" title={title}>
      <h2>{title}</h2>
      <form class="market-line" onSubmit={submit(lists.lookUpItem)}>
        <input
          type="text"
          autofocus
          class="market-lookup"
          aria-label="Search items"
          placeholder="Search items, or paste Item ID / Wowhead URL..."
          value={lists.itemInput}
          onInput={(event) => {
            lists.itemInput.value = event.currentTarget.value;
            lists.lookupProblem.value = "";
          }}
        />
        <button class="primary" disabled={busy || !lists.itemInput.value.trim()}>
          {busy ? "Looking up..." : "Add"}
        </button>
      </form>
      {lists.lookupProblem.value && <p class="error-banner">{lists.lookupProblem}</p>}
      {known.length > 0 ? (
        <ul class="pack-addon-list market-suggestions" aria-label={countLabel(known.length, "item")}>
          {known.map((item) => (
            <li key={item.itemId}>
              <button class="pack-addon-row" onClick={() => lists.addItem(item)}>
                <b>{item.name}</b>
                <small>
                  #{item.itemId} • {item.category}
                </small>
              </button>
            </li>
          ))}
        </ul>
      ) : (
        <p>
          Not in quick catalog — enter its numeric Item ID (e.g. <code>14551</code>) or paste a Wowhead link
          and press <b>Add</b> to resolve any item.
        </p>
      )}
      <footer class="modal-footer">
        <small>Tip: paste any Wowhead URL to track any item on the AH</small>
        <button onClick={() => overlays.close("marketAddItem")}>Done</button>
      </footer>
    </Modal>
  );
}
