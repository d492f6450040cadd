import { signal } from "@preact/signals";
import { forget, readStoredJson, store } from "../bridge/storage";
import { byKey } from "./keyed";
import { tellOfUnsaved, uninterrupted } from "./work";

// What players write stays until it is saved or sent, wherever they go meanwhile, and when the program ends.

const keyOf = (name: string): string => `tw:draft ${name}`;

/** What the storage has no room for: only these would be lost with the page. */
const refused = new Set<string>();
tellOfUnsaved(() => refused.size > 0);

/** Keeps something that is not finished over the end of the program. Undefined: it is finished. */
export function keep(name: string, value: unknown): void {
  if (value === undefined) forget(keyOf(name));
  if (value === undefined || store(keyOf(name), JSON.stringify(value))) refused.delete(name);
  else refused.add(name);
}
export const readKept = (name: string): unknown => readStoredJson(keyOf(name));

/** What is written in one place: a comment, or the fields of a form. */
export interface Draft<Fields extends object> {
  /** What stands there otherwise, with what the player has written over it. */
  readonly fields: Fields;
  readonly isWritten: boolean;
  /** It is on its way. */
  readonly isSending: boolean;
  write(news: Partial<Fields>): void;
  discard(): void;
  /**
   * Says whether the text has arrived. Then it is no draft any more, except for what was written meanwhile. While it is
   * on its way, it is not sent a second time.
   */
  send(deliver: (fields: Fields) => Promise<boolean>): Promise<boolean>;
}

type Written = Readonly<Record<string, unknown>>;

const places = byKey((place) => {
  const kept = readKept(place);
  return { written: signal<Written>(kept instanceof Object ? { ...kept } : {}), sending: signal(false) };
});

/** The draft of a place. Each caller tells what stands there now: the player's words lie over the newest state. */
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
