import type { CommunityPackSummary } from "../../bridge/records";
import { formatUnixDateTime } from "../../format";
import "./packs.css";

interface NewerNoticeProps {
  newer: CommunityPackSummary;
  onPull: () => void;
}

/** Warns the player that publishing would replace a newer version from another computer. */
export const NewerNotice = ({ newer: { name, version, updatedAt }, onPull }: NewerNoticeProps) => (
  <div class="pack-newer" role="alert">
    <p>
      "{name}" was updated on Tallowick Cloud from another computer: v{version},{" "}
      {formatUnixDateTime(updatedAt)}. What you publish now takes its place.
    </p>
    <button type="button" onClick={onPull}>
      Pull It First
    </button>
  </div>
);

export const submitLabel = (isSending: boolean, newer: unknown, otherwise: string): string =>
  isSending ? "Uploading..." : newer ? "Replace It" : otherwise;
