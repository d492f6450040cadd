import { signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { CommunityPackListPayload, CommunityPackSummary } from "../../bridge/records";
import { answer, askAloud } from "../answer";
import { selected } from "../clients";
import { changeConfig, reloadConfig } from "../config";
import { keyed } from "../keyed";
import { attempt, showInfo } from "../toast";
import { cardOf, installPack } from "./packs";

export type Scope = "client" | "all";
export type Order = "popular" | "recent" | "name";

export const segment = signal<"local" | "community">("local");
export const query = signal("");
export const scope = signal<Scope>("client");
export const order = signal<Order>("popular");
export const mineOnly = signal(false);
export const found = answer<CommunityPackListPayload>({ total: 0, packs: [] });

/** A pack that is being pulled or deleted. */
export const busy = keyed(false);

export const search = () =>
  askAloud(found, () =>
    desktopApi.searchCommunityPacks(
      "addon",
      scope.value === "client" ? (selected.value?.flavor ?? null) : null,
      null,
      query.value.trim(),
      order.value,
      mineOnly.value,
    ),
  );

export function searchAgain(): void {
  if (segment.value === "community") void search();
}

const change = (changed: Partial<CommunityPackListPayload>) => found.set({ ...found.value, ...changed });

async function whileBusy(pack: CommunityPackSummary, work: () => Promise<void>): Promise<void> {
  busy(pack.id).value = true;
  await attempt(work, pack.name);
  busy(pack.id).value = false;
}

export const pull = (pack: CommunityPackSummary, withInstall: boolean) =>
  whileBusy(pack, async () => {
    const pulled = await desktopApi.pullCommunityAddonPack(pack.id);
    await reloadConfig();
    const counted = (other: CommunityPackSummary) =>
      other.id === pack.id ? { ...other, downloads: other.downloads + 1 } : other;
    change({ packs: found.value.packs.map(counted) });
    if (withInstall) await installPack({ ...cardOf(pulled), badge: "Community" });
    else showInfo(`Pulled "${pulled.name}" to My Packs`);
  });

export const remove = (pack: CommunityPackSummary) =>
  whileBusy(pack, async () => {
    await desktopApi.deleteCommunityPack(pack.id);
    change({
      packs: found.value.packs.filter(({ id }) => id !== pack.id),
      total: Math.max(0, found.value.total - 1),
    });
    await changeConfig(({ customPacks }) => ({
      customPacks: customPacks.map(({ serverId, ...own }) =>
        serverId === pack.id ? own : { ...own, serverId },
      ),
    }));
    showInfo(`Deleted "${pack.name}" from community server`);
  });
