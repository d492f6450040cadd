import { effect, signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { CommunityPackListPayload, CommunityPackSummary } from "../../bridge/records";
import { loggedIn } from "../account";
import { answer, askAloud } from "../answer";
import { selected } from "../clients";
import { keyed } from "../keyed";
import { attempt } from "../toast";
import { during } from "../work";

export type Scope = "client" | "all";
export type Order = "popular" | "recent" | "name";

/** The published packs of one kind that fit the player's search. */
export function directoryOf(kind: "addon" | "leveling", flavorOf = (flavor: string) => flavor) {
  const query = signal("");
  const scope = signal<Scope>("client");
  const faction = signal("all");
  const order = signal<Order>("popular");
  const mineOnly = signal(false);
  effect(() => {
    // Without a sign-in, the player would not see the switch to turn this off again.
    if (!loggedIn.value) mineOnly.value = false;
  });
  const found = answer<CommunityPackListPayload>({ total: 0, packs: [] });
  /** The pack that is being downloaded or deleted. */
  const busy = keyed(false);

  const search = () =>
    askAloud(found, () =>
      desktopApi.searchCommunityPacks({
        kind,
        flavor: scope.value === "client" && selected.value ? flavorOf(selected.value.flavor) : null,
        faction: faction.value === "all" ? null : faction.value,
        query: query.value.trim(),
        sort: order.value,
        mineOnly: mineOnly.value,
      }),
    );

  const changeFound = (changed: Partial<CommunityPackListPayload>) =>
    found.set({ ...found.value, ...changed });

  function countDownload({ id }: CommunityPackSummary): void {
    const counted = (pack: CommunityPackSummary) =>
      pack.id === id ? { ...pack, downloads: pack.downloads + 1 } : pack;
    changeFound({ packs: found.value.packs.map(counted) });
  }

  const drop = (pack: CommunityPackSummary) =>
    changeFound({
      packs: found.value.packs.filter(({ id }) => id !== pack.id),
      total: Math.max(0, found.value.total - 1),
    });

  const whileBusy = (pack: CommunityPackSummary, work: () => Promise<void>) =>
    attempt(() => during(busy(pack.id), true, work), pack.name);

  return { query, scope, faction, order, mineOnly, found, busy, search, countDownload, drop, whileBusy };
}
export type Directory = ReturnType<typeof directoryOf>;
