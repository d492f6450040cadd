import { computed, effect, signal } from "@preact/signals";
import { desktopApi } from "../bridge/desktop";
import type { FailureKind } from "../bridge/records";
import { kindOf } from "../bridge/shell";

const infoLifetimeMs = 4500;
/** If several messages are shown together, each further line gets more time. */
const eachLineMoreMs = 1500;
/** Long enough to finish reading something else first. */
const offerLifetimeSeconds = 20;

/** A button beside a message, such as "Undo", or one that opens what the message is about. */
export interface ToastLink {
  label: string;
  /** Returns false, or a promise of it, if it failed. Then the button is shown again. */
  open: () => unknown;
}

/**
 * The message that is shown. An error is more important than news. It stays until the player closes it or does
 * something else, or another error comes.
 */
export const info = signal("");
export const error = signal("");
/** The progress message of a long job. It stays until the job ends. Other messages may cover it for a while. */
const job = signal("");
export const text = computed(() => error.value || info.value || job.value);

/** Tells a message to screen readers. The web view does not tell them what is new on the page. */
const announce = (message: string): void => void desktopApi.announce(message).catch(() => {});
effect(() => {
  const news = error.value || info.value;
  if (news) announce(news);
});
/** So much time lies between two progress messages of a job that are spoken. Each takes seconds to speak. */
const betweenSpokenMs = 10_000;

let fading: ReturnType<typeof setTimeout> | undefined;

/** Messages within this time are shown together, such as everything that follows a sign-in. */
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

/**
 * Messages with a button, the newest first. Each stays for its full time, whatever else happens. While the player is at
 * a message with the pointer or the keyboard, that time stands still.
 */
export const offers = signal<readonly Offer[]>([]);

export const withdraw = (offer: Offer): void =>
  void (offers.value = offers.value.filter((other) => other !== offer));

const isAttended = (): boolean => document.querySelector(".toast:is(:hover, :focus-within)") !== null;

function offer(made: Offer): void {
  announce(made.text);
  offers.value = [made, ...offers.value];
  let secondsLeft = offerLifetimeSeconds;
  const clock = setInterval(() => {
    if (isAttended() || --secondsLeft > 0) return;
    clearInterval(clock);
    withdraw(made);
  }, 1000);
}

export async function accept(accepted: Offer): Promise<void> {
  withdraw(accepted);
  if ((await accepted.open()) === false) offer({ ...accepted });
}

interface Failed {
  sentence: string;
  kind?: FailureKind;
}
const failed = signal<Failed>({ sentence: "" });
/** The kind of the failure that is shown. The page can offer help for some kinds. */
export const errorKind = computed(() =>
  failed.value.sentence === error.value ? failed.value.kind : undefined,
);

export function showError(problem: unknown, about = ""): void {
  const sentence = friendlyError(problem);
  error.value = about && !sentence.includes(about) ? `${about}: ${sentence}` : sentence;
  failed.value = { sentence: error.value, kind: kindOf(problem) };
}

export function showToast(text: string, isError = false): void {
  if (isError) error.value = text;
  else showInfo(text);
}

export function dismiss(): void {
  info.value = error.value = job.value = "";
}

/** The player does something else, so the error is removed. Older news that it had covered does not return. */
export function leaveError(): void {
  if (error.value) error.value = info.value = "";
}

export type Tell = (news: string) => void;

/** Runs a long job, which can report its progress. */
export async function telling(work: (tell: Tell) => Promise<void>): Promise<void> {
  let told = "";
  let spokenAt = 0;
  try {
    await work((news) => {
      if (!told) info.value = ""; // removes older news, which would cover the job's progress
      job.value = told = news;
      if (Date.now() - spokenAt < betweenSpokenMs) return;
      spokenAt = Date.now();
      announce(news);
    });
  } finally {
    if (job.value === told) job.value = "";
  }
}

/**
 * Does what the player asked for. Removes the last error first. If this fails, shows the error together with the name
 * of the thing.
 */
export async function attempt(action: () => Promise<void>, about = ""): Promise<boolean> {
  leaveError();
  try {
    await action();
    return true;
  } catch (problem) {
    showError(problem, about);
    return false;
  }
}

/** The message of a failure, as the player reads it. */
export function friendlyError(problem: unknown): string {
  const text = String(problem ?? "")
    .replace(/^Error:\s*/i, "")
    .trim();
  return text || "Something went wrong. Please try again.";
}
