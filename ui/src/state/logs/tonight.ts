import { computed, effect, signal, untracked } from "@preact/signals";
import { isSameSharing, isWider, type Sharing, type Visibility } from "../../bridge/reports";
import { selected } from "../clients";
import { attempt, offers, showInfo, type ToastLink, withdraw } from "../toast";
import { change, type Evening, isEvening, isHidden, reports, reportWith } from "./book";
import { choice, sharingOfChoice } from "./choice";
import { isTonight } from "./evening";
import { reportTitle } from "./files";
import { share } from "./sharing";

// The evening that live mode uploads: its title, and what a choice for the next upload means for it.

/** The id of the evening whose logs are being uploaded. Null while live mode is off. */
export const live = signal<string | null>(null);
/** That evening, as it is in the book. */
export const tonight = computed<Evening | null>(
  () => reports.value.filter(isEvening).find(({ id }) => id === live.value) ?? null,
);
/** Whether live mode is ending. The last fights are still being uploaded. */
export const stopping = signal(false);

export const update = (changes: Partial<Evening>): void => change(live.value ?? "", changes);

// --- The title of tonight's report ---

/** Whether the title field is for the live log. Another client's logs, and what follows after Stop, get their own. */
const isTitleForLive = () => tonight.value?.client.id === selected.value?.id && !stopping.value;

/** The evening whose title the player sees and changes. Another evening gets its own. */
function titledEvening(): Evening | null {
  const evening = tonight.value;
  return evening?.code && isTitleForLive() && isTonight(evening) ? evening : null;
}

/** While tonight's report grows, this is its title. Otherwise the text waits for the next report. */
export const title = {
  get text() {
    const evening = titledEvening();
    return evening ? (evening.title ?? "") : reportTitle.fields.title;
  },
  /** Whether the text is on its way with an upload by hand. What is written now would name the next report. */
  get isSending() {
    return !titledEvening() && reportTitle.isSending;
  },
  write(title: string) {
    if (titledEvening()) update({ title, isRenamed: true });
    else reportTitle.write({ title });
  },
};

/** The title for the next upload of the evening's logs. */
export const titleToSend = (): string => tonight.value!.title ?? reportTitle.fields.title;

/**
 * An upload has carried this title. After the first one, what the player has written until Stop belongs to the report. If
 * the server had the report already, it has kept the title of the time before.
 */
export function noteTitle(sent: string, isFirst: boolean, wasThere: boolean): void {
  if (!tonight.value) return; // the report was deleted
  const written = reportTitle.fields.title;
  const title = isFirst && isTitleForLive() ? written : (tonight.value.title ?? sent);
  update({ title, isRenamed: title !== sent || (isFirst && wasThere && title !== "") });
  if (isFirst && title === written) reportTitle.discard();
}

/** After Stop, what the player writes is for the next report. */
export function keepTitle(): void {
  if (!tonight.value!.code && isTitleForLive()) update({ title: reportTitle.fields.title });
}

// --- Who can see tonight's report ---

/** Returns who can see the report then. If the change fails, the player hears why. */
async function shareEvening(id: string, sharing: Sharing): Promise<Sharing> {
  await attempt(async () => void (await share(id, sharing)));
  return reportWith(id)?.sharing ?? sharing;
}

/** The player chooses beside "Stop Live Log". */
export const shareTonight = (sharing: Sharing) => shareEvening(live.value!, sharing);

// --- What a choice for the next upload means for reports that have begun ---

const seenBy: Record<Visibility, string> = {
  public: "public",
  guild: "for the guild only",
  private: "private",
};
let offer: (ToastLink & { report: string }) | undefined;
const withdrawOffer = () => offers.value.filter(({ open }) => open === offer?.open).forEach(withdraw);
effect(() => {
  const isThere = reports.value.some(({ id, isDeleted }) => id === offer?.report && !isDeleted);
  if (!isThere) untracked(withdrawOffer);
});

/** Tonight's report stays as it is. The player hears of that, and can change it, too. */
function tellWhatStays(chosen: Sharing): void {
  withdrawOffer();
  const evening = tonight.value;
  if (!evening || stopping.value) return;
  if (isSameSharing(evening.sharing, chosen)) return update({ chosen });
  const { id, sharing } = evening;
  const open = async () => {
    const wished = await sharingOfChoice(chosen);
    if (isSameSharing(await shareEvening(id, wished), wished)) change(id, { chosen: wished });
  };
  offer = { label: "Change It, Too", open, report: id };
  showInfo(
    `Tonight's report stays ${seenBy[sharing.visibility]}. Your choice is for the next upload.`,
    offer,
  );
}

/** What the server does not have yet, it will only show to those whom the player chose last. */
function restrictUnsent(chosen: Sharing): void {
  for (const report of reports.value) {
    const isNarrower = isWider(report.sharing.visibility, chosen.visibility);
    if (report.code !== null || !isNarrower || isHidden(report)) continue;
    change(report.id, isEvening(report) ? { sharing: chosen, chosen } : { sharing: chosen });
  }
}

let lastChoice = choice.peek();
effect(() => {
  const chosen = choice.value;
  if (chosen === lastChoice) return;
  lastChoice = chosen;
  untracked(() => {
    restrictUnsent(chosen);
    tellWhatStays(chosen);
  });
});
