import { computed, signal } from "@preact/signals";

const infoLifetimeMs = 4500;
/** What is told together takes longer to read. */
const eachLineMoreMs = 1500;
/** Long enough to finish the sentence that one reads elsewhere. */
const offerLifetimeMs = 20_000;

/** A button beside news, such as "Undo", or one that opens what the news is about. */
export interface ToastLink {
  label: string;
  /** False, or a promise of it, says that it failed: then it is offered again. */
  open: () => unknown;
}

/** What the toast tells. An error wins over an info text, and stays until it is closed, replaced or left behind. */
export const info = signal("");
export const error = signal("");
/** What a long job tells of itself. It stays until the job ends; other news lies over it for a while. */
const job = signal("");
export const text = computed(() => error.value || info.value || job.value);

let fading: ReturnType<typeof setTimeout> | undefined;

/** What comes almost at once, such as all that follows a sign-in, is told together. */
const togetherMs = 400;
let toldAt = 0;
const toldBefore = signal<string[]>([]);
export const lines = computed(() =>
  info.value && !error.value ? [...new Set([...toldBefore.value, info.value])] : [text.value],
);

export function showInfo(text: string, link: ToastLink | null = null): void {
  if (link) return offer({ text, ...link });
  const isTogether = info.value !== "" && Date.now() - toldAt < togetherMs;
  toldBefore.value = isTogether ? [...toldBefore.value, info.value] : [];
  toldAt = Date.now();
  clearTimeout(fading);
  info.value = text;
  fading = setTimeout(() => (info.value = ""), infoLifetimeMs + (lines.value.length - 1) * eachLineMoreMs);
}

// --- What can still be done about the news ---

export interface Offer extends ToastLink {
  text: string;
}

/** Each has its time, whatever else is told and done meanwhile. The latest comes first. */
export const offers = signal<readonly Offer[]>([]);

export const withdraw = (offer: Offer): void =>
  void (offers.value = offers.value.filter((other) => other !== offer));

function offer(made: Offer): void {
  offers.value = [made, ...offers.value];
  setTimeout(() => withdraw(made), offerLifetimeMs);
}

export async function accept(accepted: Offer): Promise<void> {
  withdraw(accepted);
  if ((await accepted.open()) === false) offer({ ...accepted });
}

export function showError(problem: unknown): void {
  error.value = friendlyError(problem);
}

export function showToast(text: string, isError = false): void {
  if (isError) error.value = text;
  else showInfo(text);
}

export function dismiss(): void {
  info.value = error.value = job.value = "";
}

/** The player turns to something else, so an error leaves, and older news that it hid does not come back. */
export function leaveError(): void {
  if (error.value) error.value = info.value = "";
}

export type Tell = (news: string) => void;

/** Runs a long job, which can tell how far it is. */
export async function telling(work: (tell: Tell) => Promise<void>): Promise<void> {
  let told = "";
  try {
    await work((news) => {
      if (!told) info.value = ""; // what was told before the job hides no more of it
      job.value = told = news;
    });
  } finally {
    if (job.value === told) job.value = "";
  }
}

/**
 * Runs what the user asked for: the last failure leaves the screen, and this one's own is shown, with the name of what
 * it is about.
 */
export async function attempt(action: () => Promise<void>, about = ""): Promise<boolean> {
  leaveError();
  try {
    await action();
    return true;
  } catch (problem) {
    const sentence = friendlyError(problem);
    error.value = about && !sentence.includes(about) ? `${about}: ${sentence}` : sentence;
    return false;
  }
}

/** What a player reads of a failure: the sentence that came with it, as it is. */
export function friendlyError(problem: unknown): string {
  const text = String(problem ?? "")
    .replace(/^Error:\s*/i, "")
    .trim();
  return text || "Something went wrong. Please try again.";
}
