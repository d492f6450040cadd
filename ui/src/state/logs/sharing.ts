import {
  isSameSharing,
  isWider,
  type LogUploadResult,
  type SharedReport,
  type Sharing,
} from "../../bridge/reports";
import { webApi } from "../../bridge/web";
import { kindOf } from "../../bridge/shell";
import { userId } from "../account";
import { askFirst } from "../question";
import { attempt, friendlyError, showInfo } from "../toast";
import {
  change,
  isUntold,
  newReport,
  note,
  noteCode,
  noteDeletion,
  type Report,
  reportOf,
  reportWith,
} from "./book";
import { sharingOfChoice } from "./choice";
import { overview, readReport, sharingIn } from "./report";
import { openReportList, route } from "./route";

// Who can see a report.
//
// The book says it in `sharing`, and in `told` what the server has heard of it. Nothing else decides it:
// - A report begins with the player's choice for uploads (`choice.ts`). If its log has another report already, it is for
//   nobody who cannot see that one.
// - `share`: the player chooses. That is written down first, and then told to the server.
// - `uploadFor`: each upload tells it, too, but only what held when the upload began.
// - `agree`: what the server has not heard yet is told now. If it has heard everything and still shows the report to
//   others, the player has changed that on the web site, and the book follows (`readReport`).
// - While the server does not have the report, a choice of fewer people for the next upload also holds for it
//   (`tonight.ts`).

/** The reports for which something is being uploaded. */
const uploading = new Set<string>();

/**
 * When an upload ends, the server shows the report as it was chosen at its beginning, and a deleted report is there again.
 * So what was asked of the server just before that end is asked once more.
 */
async function askPastUploads<Result>(id: string, ask: () => Promise<Result>): Promise<Result> {
  for (;;) {
    const wasUploading = uploading.has(id);
    const result = await ask();
    if (!wasUploading || uploading.has(id)) return result;
  }
}

/** What is being told to the server, and who could see the report before. */
const telling = new Map<string, { before: Sharing; answer: Promise<SharedReport> }>();

/** Tells the server who can see a report. If the player chooses again meanwhile, that is told, too. */
function tell(id: string, before = reportWith(id)!.sharing): Promise<SharedReport> {
  const running = telling.get(id);
  if (running) return running.answer;
  const answer = tellNewest(id).finally(() => telling.delete(id));
  telling.set(id, { before, answer });
  return answer;
}

async function tellNewest(id: string): Promise<SharedReport> {
  const { code, sharing } = reportWith(id)!;
  const isNewest = () => reportWith(id)?.sharing === sharing;
  const { visibility, guildId } = await sharingOfChoice(sharing);
  const wish = { code: code!, visibility, guildId: guildId ?? undefined };
  const ask = () => webApi.updateLogReportVisibility<SharedReport>(wish);
  const answer = await askPastUploads(id, ask).catch((failure) => {
    if (isNewest()) throw failure;
  });
  if (!answer || !isNewest()) return tellNewest(id);
  const told = sharingIn(answer);
  if (!uploading.has(id)) change(id, { told });
  if (overview.value?.code === code)
    overview.set({ ...overview.value, ...told, guildName: answer.guildName });
  if (isWider(told.visibility, visibility)) throw "The server has not changed it.";
  if (!isSameSharing(told, sharing)) change(id, { sharing: told });
  return answer;
}

const mayBeSeen = (code: string, failure: unknown): string =>
  `Report ${code} may still be seen by more people than you chose: ${friendlyError(failure)}`;

/**
 * The player chooses who can see a report. If the server cannot be told, a choice of fewer people is told later, also after
 * a restart. A choice of more people is taken back.
 */
export async function share(id: string, sharing: Sharing): Promise<SharedReport | null> {
  const { code, sharing: last } = reportWith(id)!;
  const before = telling.get(id)?.before ?? last;
  change(id, { sharing });
  if (!code) return null;
  return tell(id, before).catch((failure) => {
    if (isWider(before.visibility, sharing.visibility)) throw mayBeSeen(code, failure);
    // Only the answer may have been lost, so the server is told who could see the report before.
    if (reportWith(id)?.sharing === sharing) change(id, { sharing: before, told: null });
    throw failure;
  });
}

/** Brings the book and the server in line. */
export async function agree(id: string): Promise<void> {
  const code = reportWith(id)?.code;
  if (!code) return;
  await readReport(code);
  await tellRest(id);
}

/** Tells the server what it has not heard yet, for example because an upload has told it an earlier choice since. */
export async function tellRest(id: string): Promise<SharedReport | null> {
  const report = reportWith(id)!;
  const { code, isDeleted } = report;
  if (!isUntold(report)) return null;
  if (isDeleted) return removeReport(code!).then(() => null);
  const answer = await tell(id).catch((failure) => {
    throw mayBeSeen(code!, failure);
  });
  showInfo(`Report ${code}: visibility is ${answer.visibility} now.`);
  return answer;
}

/** Uploads something for a report. Returns the report as it is in the book then, and the server's answer. */
export async function uploadFor(
  id: string,
  upload: (sharing: Sharing, code: string | null) => Promise<LogUploadResult>,
): Promise<{ report: Report; result: LogUploadResult }> {
  await agree(id);
  const { sharing: chosen, code, told } = reportWith(id)!;
  const sharing = await sharingOfChoice(chosen);
  if (reportWith(id)!.sharing === chosen) change(id, { sharing });
  // An earlier upload without an answer may have made the report for more people.
  const isKept = code === null && told !== null && isWider(told.visibility, sharing.visibility);
  change(id, { told: isKept ? told : sharing });
  uploading.add(id);
  try {
    const result = await upload(sharing, code);
    // If the server has the log in another report already, it has left this one as it is.
    const isElsewhere = result.deduplicated && code !== null && result.code !== code;
    const report = isElsewhere ? reportWith(id)! : noteCode(id, result.code, sharingIn(result.overview));
    return { report, result };
  } catch (failure) {
    if (code === null && kindOf(failure) === "refused") change(id, { told: null }); // there is no report
    throw failure;
  } finally {
    uploading.delete(id);
  }
}

// --- What the player does on the report's page ---

export const setSharing = (sharing: Sharing) =>
  attempt(async () => {
    const { code } = overview.value!;
    const seen = sharingIn(overview.value!);
    const known = reportOf(code) ?? note({ ...newReport(seen), code, told: seen, userId: userId.value });
    const { visibility, guildName } = (await share(known.id, sharing))!;
    showInfo(`Updated report visibility to ${visibility}${guildName ? ` (<${guildName}>)` : ""}.`);
  });

async function removeReport(code: string): Promise<void> {
  const remove = () =>
    webApi.deleteLogReport(code).catch((failure) => {
      if (kindOf(failure) !== "missing") throw failure; // it is gone already
    });
  const { id, told } = reportOf(code) ?? {};
  await askPastUploads(id ?? "", remove);
  noteDeletion(code);
  if (id && uploading.has(id)) change(id, { told }); // then it must be removed again
  if (route.value.reportCode === code) openReportList();
}

export const deleteReport = (code: string) =>
  attempt(async () => {
    await removeReport(code);
    showInfo(`Deleted report ${code}.`);
  });

export const askToDelete = ({ code, title }: SharedReport) =>
  askFirst({
    title: "Delete report?",
    text: `Delete "${title}" (${code}) from Tallowick Cloud? Then nobody can open it any more.`,
    answer: "Delete",
    run: () => deleteReport(code),
  });
