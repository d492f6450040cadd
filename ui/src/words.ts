// How people look for words and put them in order, whatever their language.

/** Without letter case and accents, so that "емкость" finds "Ёмкость". */
export const folded = (text: string): string =>
  text.normalize("NFKD").replace(/\p{M}/gu, "").toLowerCase().replaceAll("ß", "ss");

/** Whether one of the texts has the wanted words as the player typed them. Nothing typed is in every text. */
export function finder(wanted: string): (...texts: (string | null | undefined)[]) => boolean {
  const words = folded(wanted.trim());
  return (...texts) => words === "" || texts.some((text) => text && folded(text).includes(words));
}

/** As a dictionary in the player's language has them: "É" stands beside "E". */
export const byWords = new Intl.Collator().compare;
