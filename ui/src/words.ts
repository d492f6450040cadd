// Searches and sorts texts as people expect it in their language.

/** Removes letter case and accents, so that "емкость" finds "Ёмкость". */
export const folded = (text: string): string =>
  text.normalize("NFKD").replace(/\p{M}/gu, "").toLowerCase().replaceAll("ß", "ss");

/** Whether one of the texts contains the typed words. If nothing was typed, every text does. */
export function finder(wanted: string): (...texts: (string | null | undefined)[]) => boolean {
  const words = folded(wanted.trim());
  return (...texts) => words === "" || texts.some((text) => text && folded(text).includes(words));
}

/** The order of a dictionary in the player's language: "É" is next to "E". */
export const byWords = new Intl.Collator().compare;
