import { signal } from "@preact/signals";
import { isWider, narrowed, type Sharing } from "../../bridge/reports";
import { loggedIn } from "../account";
import { selected } from "../clients";
import { showInfo } from "../toast";
import { type Evening, note } from "./book";
import { isTonight } from "./evening";
import { reportTitle } from "./files";
import { closeTo, decision } from "./report";
import { sharingOf, sharingOfChoice } from "./sharing";

// The evening that live mode uploads: its title, and who can see it.

/** The evening whose logs are being uploaded. Null while live mode is off. */
export const live = signal<Evening | null>(null);
/** Whether live mode is ending. The last fights are still being uploaded. */
export const stopping = signal(false);

export function update(changes: Partial<Evening>): void {
  if (live.value) live.value = note({ ...live.value, ...changes }, live.value);
}

// --- The title of tonight's report ---

/** Whether the title field is for the live log. Another client's logs, and what follows after Stop, get their own. */
const isTitleForLive = () => live.value?.client.id === selected.value?.id && !stopping.value;

/** The evening whose title the player sees and changes. Another evening gets its own. */
function titledEvening(): Evening | null {
  const evening = live.value;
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
export const titleToSend = (): string => live.value!.title ?? reportTitle.fields.title;

/** An upload has carried this title. After the first one, what the player has written until Stop belongs to the report. */
export function noteTitle(sent: string, isFirst: boolean): void {
  if (!live.value) return; // the report was deleted
  const written = reportTitle.fields.title;
  const title = isFirst && isTitleForLive() ? written : (live.value.title ?? sent);
  update({ title, isRenamed: title !== sent });
  if (isFirst && title === written) reportTitle.discard();
}

/** After Stop, what the player writes is for the next report. */
export function keepTitle(): void {
  if (!live.value!.code && isTitleForLive()) update({ title: reportTitle.fields.title });
}

// --- Who can see tonight's report ---

/** If an upload has shown the report to more people than the player chose, restricts it again. */
export async function keepOwed(): Promise<void> {
  const { code, owed } = live.value ?? {};
  if (!code || !owed) return;
  await closeTo(code, await sharingOfChoice(owed));
  update({ owed: null });
  showInfo(`Live Log ${code}: visibility is ${owed.visibility} now.`);
}

/** The first upload may be running with the old choice. If the program ends before it, the next one has the new choice. */
export function noteChoice(chosen: Sharing): void {
  const { code, wished } = live.value!;
  if (!code) update({ owed: isWider(wished.visibility, chosen.visibility) ? chosen : null });
}

/**
 * A new choice for uploads also changes tonight's report, but only if fewer people can then see it. Reports of earlier
 * evenings stay as they are.
 */
export async function followChoice(chosen: Sharing): Promise<void> {
  const { code, wished } = live.value!;
  if (code && !isTonight(live.value!)) return;
  const isFollowed = chosen.visibility === wished.visibility && chosen.guildId === wished.guildId;
  if (isFollowed || !loggedIn.value) return;
  if (code) {
    const before = await sharingOf(code);
    const sharing = narrowed(before, await sharingOfChoice(chosen));
    if (sharing !== before) update({ owed: sharing });
  } else update({ owed: null }); // the first upload will have this choice
  update({ wished: chosen });
}

/**
 * An upload can take minutes, because it leaves the line to the game. A report that was public by mistake is restricted
 * before it ends. Then the server is told once more, because the upload has sent the old choice. If the program ends
 * first, the next start does that.
 */
export async function restrictAtOnce(chosen: Sharing): Promise<void> {
  const { code } = live.value!;
  if (!code || !isTonight(live.value!)) return;
  const [before, sharing] = [await sharingOf(code), await sharingOfChoice(chosen)];
  if (!isWider(before.visibility, sharing.visibility)) return;
  decision.value = { code, sharing };
  update({ owed: sharing });
  await closeTo(code, sharing);
}
