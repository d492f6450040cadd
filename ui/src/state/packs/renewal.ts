import type { Signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { CommunityPackSummary } from "../../bridge/records";

// A player may update the same published pack from several computers.

/** The pack on the server, if the player published it. Undefined if it was deleted or belongs to somebody else. */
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

/**
 * Returns the published pack if it was updated after `seenAt`, a time of the server. Older programs did not store that
 * time.
 */
export const newerThan = (
  seenAt: number | null | undefined,
  published: CommunityPackSummary | undefined,
): CommunityPackSummary | null => (published && seenAt && published.updatedAt > seenAt ? published : null);

/** The fields that all forms for publishing have. */
export interface Renewal {
  /** The time of the last version on the server that the player knows. */
  seenAt: number | null;
  /** A newer version from another computer, which publishing now would replace. */
  newer: CommunityPackSummary | null;
}

/**
 * Fails if the pack was updated on the server since the form was opened. The form then shows that. If the player sends
 * it again, the newer version is replaced.
 */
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
