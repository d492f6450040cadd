import { signal } from "@preact/signals";
import { selected } from "../clients";
import { goTo } from "../page";
import { attempt } from "../toast";
import { scanSavedVariablesList } from "./saved-variables";
import { cloud, loadLocalBackups } from "./stored";

type BackupsTab = "snapshots" | "savedvars";
export const tab = signal<BackupsTab>("snapshots");

export function chooseTab(chosen: BackupsTab): void {
  tab.value = chosen;
  if (chosen === "savedvars") void scanSavedVariablesList();
}

/** Loads everything that the page shows again. */
export function reload(): void {
  if (selected.value) void loadLocalBackups(selected.value);
  void scanSavedVariablesList();
}

/** The player asked for this, so a failure is shown. */
export const refreshSnapshots = () =>
  attempt(async () => {
    if (selected.value) await loadLocalBackups(selected.value);
    if (cloud.problem.value) throw cloud.problem.value;
  });

export function openBackups(chosen: BackupsTab): void {
  tab.value = chosen;
  goTo("backups");
  reload();
}
