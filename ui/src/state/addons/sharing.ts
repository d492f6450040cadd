import { signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { WowClient } from "../../bridge/records";
import { countLabel } from "../../format";
import { answer, askAloud, ownFirst } from "../answer";
import { selected } from "../clients";
import { copyAloud } from "../clipboard";
import * as overlays from "../overlays";
import { attempt, showInfo } from "../toast";
import { during, uninterrupted } from "../work";
import { settledRows } from "./installed";
import { installSetup, latestOf } from "./installing";

export const exportCode = answer("");
export const importText = signal("");
export const cleanFirst = signal(false);
export const importing = signal(false);

export async function openShareList(): Promise<void> {
  const client = selected.value;
  if (!client) return;
  exportCode.forget();
  importText.value = "";
  cleanFirst.value = false;
  overlays.open("shareList");
  // The catalogues may be recognising some of the add-ons just now.
  const read = async (atOnce: boolean) => {
    if (!atOnce) await settledRows(client);
    return desktopApi.exportAddonList(client);
  };
  await askAloud(exportCode, ownFirst(read));
}

export const copyCode = () => copyAloud(exportCode.value, "Copied share code to clipboard!");

export async function importList(): Promise<void> {
  const client = selected.value;
  if (!client) return;
  await during(importing, true, () => attempt(() => uninterrupted(() => importInto(client))));
}

async function importInto(client: WowClient): Promise<void> {
  const { addons } = await desktopApi.parseAddonPack(importText.value);
  if (addons.length === 0) return showInfo("That share code doesn't contain any downloadable addons.");
  overlays.close("shareList");
  await installSetup(client, addons.map(latestOf), cleanFirst.value, {
    snapshot: "pre-clean-import",
    doing: "Importing",
    start: `Importing ${countLabel(addons.length, "addon")}...`,
    done: "Imported",
  });
}
