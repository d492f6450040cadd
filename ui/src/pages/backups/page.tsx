import { chooseTab, tab } from "../../state/backups/page";
import { bloated, scanSavedVariablesList } from "../../state/backups/saved-variables";
import * as snapshots from "../../state/backups/snapshots";
import { selected } from "../../state/clients";
import { typedInto } from "../../widgets/field";
import { StageHeader, StageTabs } from "../../widgets/stage";
import { SavedVariables } from "./saved-variables";
import { Snapshots } from "./snapshots";

function NewSnapshot() {
  const { newLabel, busy, createSnapshot } = snapshots;
  const submit = (event: Event) => {
    event.preventDefault();
    void createSnapshot();
  };
  return (
    <form class="header-actions" onSubmit={submit}>
      <input
        type="text"
        class="snapshot-label"
        maxLength={100}
        aria-label="Label of the new snapshot"
        placeholder="Optional label (e.g. pre-patch)"
        {...typedInto(newLabel, "label")}
        readOnly={false}
      />
      <button class="primary" disabled={busy.value}>
        {busy.value ? "Working..." : "Create Snapshot"}
      </button>
    </form>
  );
}

export function BackupsPage() {
  const isSnapshots = tab.value === "snapshots";
  const tabs = [
    { id: "snapshots", label: "Snapshots", count: snapshots.rows.value.length },
    {
      id: "savedvars",
      label: "SavedVariables",
      count: bloated.value.length > 0 ? `${bloated.value.length} bloated` : undefined,
    },
  ] as const;
  return (
    <>
      <StageHeader
        title="WTF Backups & SavedVariables"
        hasTabs
        subtitle={
          <>
            Snapshots & SavedVariables sizes of <b>{selected.value?.name}</b>
          </>
        }
      >
        {isSnapshots ? <NewSnapshot /> : <button onClick={() => scanSavedVariablesList()}>Rescan</button>}
      </StageHeader>
      <StageTabs label="Backups" tabs={tabs} active={tab.value} onChoose={chooseTab} />
      <div class="stage-content">{isSnapshots ? <Snapshots /> : <SavedVariables />}</div>
    </>
  );
}
