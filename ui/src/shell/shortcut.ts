/**
 * Whether Ctrl, or the Mac's command key, is held together with this letter. On keyboards without Latin letters, the
 * key in the letter's usual position counts.
 */
export function isShortcut(event: KeyboardEvent, letter: string): boolean {
  const typed = event.key.toLowerCase();
  const pressed = /^[a-z]$/.test(typed) ? typed : event.code.replace(/^Key/, "").toLowerCase();
  return (event.ctrlKey || event.metaKey) && pressed === letter;
}
