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
/** One of the player's guilds, or all of them. */
export const guildFilter = signal<number | null>(null);
export const reports = answer<ReportRow[]>([]);

export const loadReports = () =>
  reports.ask(() => {
    const guildId = scope.value === "guild" ? (guildFilter.value ?? undefined) : undefined;
    const wanted = { flavor: flavor.value, q: query.value, scope: scope.value, guildId, limit: 40 };
    return webApi.listLogReports<ReportRow>(wanted);
  });

/**
 * Another game's reports are not shown until those of this game are there, nor when they cannot be read. A long list that
 * gives way to a short one later would also move the page under a click.
 */
effect(() => {
  void flavor.value;
  reports.forget();
});

let shownTo = userId.peek();
/** Lists and reports that only one player may see are closed when another one signs in, or nobody is signed in. */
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

/** Opens the report whose whole code was typed or pasted. Anything else is looked for in the list. */
export function openSoughtReport(): void {
  const code = query.value.trim().toUpperCase();
  if (!/^TW[0-9A-F]{10,16}$/.test(code)) return;
  query.value = "";
  void openReport(code);
}
