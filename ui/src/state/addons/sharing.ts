import { computed, signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { WowClient } from "../../bridge/records";
import { countLabel } from "../../format";
import { answer, askAloud } from "../answer";
import { selected } from "../clients";
import { copyAloud } from "../clipboard";
import { companion } from "../companion";
import * as overlays from "../overlays";
import { attempt, showInfo } from "../toast";
import { during } from "../work";
import { rows, settledRows } from "./installed";
import { installSetup, latestOf } from "./installing";
import { isOfCatalogue } from "./rows";

export const exportCode = answer("");
/** The code names catalogues, so it has no place for these. Whoever has Tallowick, has its companion. */
export const leftOut = computed(() =>
  rows.value.filter((addon) => !isOfCatalogue(addon) && addon !== companion.value),
);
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
  await askAloud(exportCode, async () => {
    await settledRows(client); // the catalogues may be recognising some of the add-ons just now
    return desktopApi.exportAddonList(client);
  });
}

export const copyCode = () => copyAloud(exportCode.value, "Copied share code to clipboard!");

export async function importList(): Promise<void> {
  const client = selected.value;
  if (!client) return;
  const [code, isClean] = [importText.value, cleanFirst.value];
  await attempt(() => during(importing, true, () => importInto(client, code, isClean)));
}

async function importInto(client: WowClient, code: string, isClean: boolean): Promise<void> {
  const { addons } = await desktopApi.parseAddonPack(code);
  if (addons.length === 0) return showInfo("That share code doesn't contain any downloadable addons.");
  overlays.close("shareList");
  await installSetup(client, addons.map(latestOf), isClean, {
    snapshot: "pre-clean-import",
    doing: "Importing",
    start: `Importing ${countLabel(addons.length, "addon")}...`,
    done: "Imported",
  });
}
