import type { Signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { CommunityPackSummary } from "../../bridge/records";

// A player's pack on the server may be renewed from several computers.

/** A pack on the server that the player has published. Undefined where it is gone there, or another's. */
export async function publishedPack(
  kind: "addon" | "leveling",
  serverId: string | null | undefined,
): Promise<CommunityPackSummary | undefined> {
  if (!serverId) return undefined;
  const { packs } = await desktopApi.searchCommunityPacks({
    kind,
    query: "",
    sort: "recent",
    mineOnly: true,
  });
  return packs.find((pack) => pack.isOwner && pack.id === serverId);
}

/** The published pack, if it was renewed since this time of the server. Older programs did not note when. */
export const newerThan = (
  seenAt: number | null | undefined,
  published: CommunityPackSummary | undefined,
): CommunityPackSummary | null => (published && seenAt && published.updatedAt > seenAt ? published : null);

/** What each form has that sends a pack to the server. */
export interface Renewal {
  /** When the server's pack was renewed last, as far as the player was told. */
  seenAt: number | null;
  /** What another computer has published meanwhile, and this one would replace. */
  newer: CommunityPackSummary | null;
}

/** Fails if the pack was renewed since. The form tells so, and who sends it once more replaces what is there. */
export async function stopAtNewer<Form extends Renewal>(
  form: Signal<Form | null>,
  sent: Form,
  kind: "addon" | "leveling",
  serverId: string | null | undefined,
): Promise<void> {
  const newer = newerThan(sent.seenAt, await publishedPack(kind, serverId));
  if (!newer) return;
  if (form.value === sent) form.value = { ...sent, newer, seenAt: newer.updatedAt };
  throw `Nothing was published: another computer has updated "${newer.name}" meanwhile.`;
}
