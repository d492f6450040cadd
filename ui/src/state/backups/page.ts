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

/** Reads again what the page shows. */
export function reload(): void {
  if (selected.value) void loadLocalBackups(selected.value);
  void scanSavedVariablesList();
}

/** The user asked for it, and hears of a failure. */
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
