import { signal } from "@preact/signals";

export { serviceFlavor as flavor } from "../clients";

/** The code in the address for a log on this computer. */
export const localCode = "LOCAL";

/** What the pages for combat logs show. Every change replaces the whole record. */
interface LogsRoute {
  mode: "reports" | "rankings" | "character";
  /** Null shows the list of reports. */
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
