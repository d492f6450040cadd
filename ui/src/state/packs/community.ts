import { signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { CommunityPackSummary } from "../../bridge/records";
import { selected } from "../clients";
import { reloadConfig } from "../config";
import { askFirst } from "../question";
import { showInfo } from "../toast";
import { directoryOf } from "./directory";
import { cardOf, elsewhere, installPack } from "./packs";

export const segment = signal<"local" | "community">("local");
export const directory = directoryOf("addon");

export function searchAgain(): void {
  if (segment.value === "community") void directory.search();
}

export const pull = (pack: CommunityPackSummary, withInstall: boolean) =>
  directory.whileBusy(pack, async () => {
    const client = selected.value; // another client may be selected when the server answers
    const pulled = await desktopApi.pullCommunityAddonPack(pack.id);
    await reloadConfig();
    directory.countDownload(pack);
    if (withInstall) await installPack({ ...cardOf(pulled), badge: "Community" }, client);
    else showInfo(`Pulled "${pulled.name}" to My Packs${elsewhere(pulled)}`);
  });

const remove = (pack: CommunityPackSummary) =>
  directory.whileBusy(pack, async () => {
    await desktopApi.deleteCommunityPack(pack.id);
    directory.drop(pack);
    await reloadConfig(); // the core has unlinked the player's copy
    showInfo(`Deleted "${pack.name}" from Tallowick Cloud`);
  });

export const askToRemove = (pack: CommunityPackSummary): void =>
  askFirst({
    title: `Delete "${pack.name}" from Tallowick Cloud?`,
    text: "Nobody can find or pull it any more, and its link ends. Copies that players have stay with them.",
    answer: "Delete",
    run: () => remove(pack),
  });
