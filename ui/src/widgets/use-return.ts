import { useEffect } from "preact/hooks";

/** Calls `look` whenever the player returns to the window, for example from the game. */
export function useReturn(look: () => void, inputs: readonly unknown[] = []): void {
  useEffect(() => {
    addEventListener("focus", look);
    return () => removeEventListener("focus", look);
  }, inputs);
}
