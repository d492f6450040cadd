import { signal } from "@preact/signals";

export { serviceFlavor as flavor } from "../clients";

/** The code that stands for the preview of a local log. */
export const localCode = "LOCAL";

/** What the combat logs show. Every step replaces the whole. */
export interface LogsRoute {
  mode: "reports" | "rankings" | "character";
  /** Without one, the list of reports is shown. */
  reportCode: string | null;
  fightId: number | null;
  charName: string | null;
  charRealm: string | null;
}

const reportList: LogsRoute = {
  mode: "reports",
  reportCode: null,
  fightId: null,
  charName: null,
  charRealm: null,
};

export const route = signal(reportList);

export function go(to: Partial<LogsRoute>): void {
  route.value = { ...reportList, ...to };
}

export const openReportList = () => go({});
export const openRankings = () => go({ mode: "rankings" });
export const openCharacter = (charName: string | null, charRealm: string | null) =>
  go({ mode: "character", charName, charRealm });
