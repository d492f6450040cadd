import { narrowed, type Sharing, type Visibility } from "../../bridge/reports";
import { readStoredJson, store } from "../../bridge/storage";
import { newId } from "../keyed";
import type { Evening, Report, SentLog } from "./book";

// How the book of reports is stored.

const mostKept = 100;
const key = "tw:reportBook";

type Kept<Known> = Omit<Known, "logs"> & { logs: [id: string, log: SentLog][] };

export function readReports(): Report[] {
  const older = readOlderBook();
  const kept = readStoredJson(key) as Kept<Report>[] | null;
  const codes = new Set([null, ...(kept ?? []).map(({ code }) => code)]);
  const all = kept ? [...kept, ...older.filter(({ code }) => !codes.has(code))] : older;
  return all.map((report) => ({ ...report, logs: new Map(report.logs) }));
}

export function storeReports(reports: readonly Report[]): void {
  const kept = reports.slice(0, mostKept).map((report) => ({ ...report, logs: [...report.logs] }));
  store(key, JSON.stringify(kept));
}

// --- The book of the version before ---

// Its reports had no id, and who could see them was worked out from the last choice, from what the server still had to
// hear, and from what an upload by hand had told it. That book stays as it is, for players who go back to that version. The
// reports that it has made for them meanwhile are taken over, too.
type OlderReport = Kept<Pick<Report, "code" | "client" | "userId" | "isDeleted">> & { sentFor?: Visibility };
type OlderEvening = OlderReport &
  Omit<Evening, keyof Report | "chosen"> & { wished: Sharing; owed: Sharing | null };

function readOlderBook(): Kept<Report>[] {
  const older = (readStoredJson("tw:logReports") ?? []) as (OlderReport | OlderEvening)[];
  const choice = readStoredJson("tw:logSharing") as Sharing | null;
  return older.map((report) => {
    const id = newId("report");
    if ("wished" in report) {
      const { wished, owed, ...evening } = report;
      const told = owed || evening.isDeleted ? null : wished;
      return { ...evening, id, chosen: wished, sharing: owed ?? wished, told };
    }
    const { sentFor = "private", ...upload } = report;
    const sent = { visibility: sentFor, guildId: null };
    const sharing = upload.code === null && choice ? narrowed(sent, choice) : sent;
    return { ...upload, id, sharing, told: upload.isDeleted ? null : sent };
  });
}
