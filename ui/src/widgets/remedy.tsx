import type { FailureKind } from "../bridge/records";
import { addFolder } from "../state/clients";

/** The button that helps after a failure of this kind, if there is one. */
export const Remedy = ({ kind }: { kind: FailureKind | undefined }) =>
  kind === "game_gone" ? <button onClick={addFolder}>Choose Folder</button> : null;
