import { signal } from "@preact/signals";
import { forget, readStoredJson, store } from "../bridge/storage";
import { byKey } from "./keyed";
import { tellOfUnsaved, uninterrupted } from "./work";

// Texts that players write are kept until they are saved or sent, also if the player opens another page or closes the
// program.

const keyOf = (name: string): string => `tw:draft ${name}`;

/** Drafts that did not fit into the storage. Only these would be lost with the page. */
const refused = new Set<string>();
tellOfUnsaved(() => refused.size > 0);

/** Stores an unfinished text, so that it is still there after a restart. Undefined removes it. */
export function keep(name: string, value: unknown): void {
  if (value === undefined) forget(keyOf(name));
  if (value === undefined || store(keyOf(name), JSON.stringify(value))) refused.delete(name);
  else refused.add(name);
}
export const readKept = (name: string): unknown => readStoredJson(keyOf(name));

/** The text that was written at one place: a comment, or the fields of a form. */
export interface Draft<Fields extends object> {
  /** The usual values of the fields, replaced by what the player has written. */
  readonly fields: Fields;
  readonly isWritten: boolean;
  /** Whether the text is being sent. */
  readonly isSending: boolean;
  write(news: Partial<Fields>): void;
  discard(): void;
  /**
   * Sends the text and returns whether it has arrived. Then it is removed, except for changes that were made meanwhile.
   * A text that is still being sent is not sent a second time.
   */
  send(deliver: (fields: Fields) => Promise<boolean>): Promise<boolean>;
}

type Written = Readonly<Record<string, unknown>>;

const places = byKey((place) => {
  const kept = readKept(place);
  return { written: signal<Written>(kept instanceof Object ? { ...kept } : {}), sending: signal(false) };
});

/** The draft for a place. `standing` has the usual values of its fields at this moment. */
export function draftIn<Fields extends object>(place: string, standing: Fields): Draft<Fields> {
  const { written, sending } = places(place);

  const leave = (entries: [string, unknown][]): void => {
    written.value = Object.fromEntries(entries);
    keep(place, entries.length > 0 ? written.value : undefined);
  };
  const draft: Draft<Fields> = {
    get fields() {
      return { ...standing, ...written.value };
    },
    get isWritten() {
      return Object.keys(written.value).length > 0;
    },
    get isSending() {
      return sending.value;
    },
    write: (news) =>
      leave(
        Object.entries({ ...written.value, ...news }).filter(
          ([key, value]) => value !== (standing as Written)[key],
        ),
      ),
    discard: () => leave([]),
    async send(deliver) {
      if (sending.value) return false;
      sending.value = true;
      const sent = written.value;
      try {
        const isThere = await uninterrupted(() => deliver(draft.fields));
        if (isThere) leave(Object.entries(written.value).filter(([key, value]) => sent[key] !== value));
        return isThere;
      } finally {
        sending.value = false;
      }
    },
  };
  return draft;
}
