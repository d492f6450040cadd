import { effect, signal, untracked } from "@preact/signals";
import type { ReportRow } from "../../bridge/reports";
import { webApi } from "../../bridge/web";
import { loggedIn, userId } from "../account";
import { answer } from "../answer";
import { showError } from "../toast";
import { closeHidden, openReport } from "./report";
import { flavor } from "./route";

export type Scope = "public" | "guild" | "mine";

export const query = signal("");
export const scope = signal<Scope>("public");
/** The id of one of the player's guilds, or null for all. */
export const guildFilter = signal<number | null>(null);
export const reports = answer<ReportRow[]>([]);

export const loadReports = () =>
  reports.ask(() => {
    const guildId = scope.value === "guild" ? (guildFilter.value ?? undefined) : undefined;
    const wanted = { flavor: flavor.value, q: query.value, scope: scope.value, guildId, limit: 40 };
    return webApi.listLogReports<ReportRow>(wanted);
  });

/**
 * When the game changes, the old reports are removed at once. They must not stay if the new ones cannot be loaded. A
 * long list that becomes short later would also move the page under a click.
 */
effect(() => {
  void flavor.value;
  reports.forget();
});

let shownTo = userId.peek();
/** Closes private lists and reports when another player signs in or nobody is signed in. */
function forgetHidden(user: number | undefined): void {
  if (user === shownTo) return;
  shownTo = user;
  reports.forget();
  guildFilter.value = null;
  if (!user) scope.value = "public";
  closeHidden();
}
effect(() => {
  const user = userId.value;
  untracked(() => forgetHidden(user));
});

const needsSignIn: Partial<Record<Scope, string>> = {
  guild: "Sign in with Battle.net to view Guild reports.",
  mine: "Sign in with Battle.net to view your reports.",
};

export function chooseScope(wished: Scope): void {
  if (needsSignIn[wished] && !loggedIn.value) return showError(needsSignIn[wished]);
  scope.value = wished;
}

/** If the player typed or pasted the complete code of a report, opens it. Any other text searches the list. */
export function openSoughtReport(): void {
  const code = query.value.trim().toUpperCase();
  if (!/^TW[0-9A-F]{10,16}$/.test(code)) return;
  query.value = "";
  void openReport(code);
}
