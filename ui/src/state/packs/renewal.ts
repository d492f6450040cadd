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
