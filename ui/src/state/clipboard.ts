import { attempt, showInfo } from "./toast";

/** Says whether the text is in the clipboard now. */
export async function copyText(text: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text);
    return true;
  } catch {
    return false;
  }
}

/** Copies what the player asked for, and tells so. */
export const copyAloud = (text: string, told: string): Promise<boolean> =>
  attempt(async () => {
    if (!(await copyText(text))) throw "Could not access clipboard.";
    showInfo(told);
  });

/** What maps copy, they copy themselves. */
export const tellCopied = (text: string): void => showInfo(`Copied: ${text}`);
