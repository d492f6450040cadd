import { attempt, showInfo } from "./toast";

/** Returns whether the text was copied. */
export async function copyText(text: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text);
    return true;
  } catch {
    return false;
  }
}

/** Copies a text for the player and shows a message. */
export const copyAloud = (text: string, told: string): Promise<boolean> =>
  attempt(async () => {
    if (!(await copyText(text))) throw "Could not access clipboard.";
    showInfo(told);
  });

/** Only shows the message, because maps copy their texts themselves. */
export const tellCopied = (text: string): void => showInfo(`Copied: ${text}`);
