/**
 * Whether Ctrl, or the Mac's command key, is held with this letter. Where the keyboard's layout gives no Latin letters,
 * the key counts that has it elsewhere.
 */
export function isShortcut(event: KeyboardEvent, letter: string): boolean {
  const typed = event.key.toLowerCase();
  const pressed = /^[a-z]$/.test(typed) ? typed : event.code.replace(/^Key/, "").toLowerCase();
  return (event.ctrlKey || event.metaKey) && pressed === letter;
}
