import { signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { ExportedAddonPack, WowClient } from "../../bridge/records";
import { countLabel } from "../../format";
import { answer, askAloud } from "../answer";
import { selected } from "../clients";
import { copyAloud } from "../clipboard";
import * as overlays from "../overlays";
import { attempt, showInfo } from "../toast";
import { uninterrupted } from "../work";
import { rows } from "./installed";
import { installSetup, latestOf } from "./installing";
import { isOfCatalogue } from "./rows";

/** A list of add-ons as one line of text. */
export const codeOf = ({
  flavor,
  name,
  tagline,
  addons,
}: Omit<ExportedAddonPack, "version">): Promise<string> =>
  desktopApi.encodeAddonPack({
    version: 1,
    flavor,
    name,
    tagline,
    addons: addons.map(({ provider, externalId, name }) => ({ provider, externalId, name })),
  });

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
  // The core's own list lacks what another program installed and only its folder tells, such as ElvUI.
  const addons = rows.value.filter(isOfCatalogue);
  await askAloud(exportCode, () =>
    codeOf({ flavor: client.flavor, name: `${client.name} Setup`, tagline: null, addons }),
  );
}

export const copyCode = () => copyAloud(exportCode.value, "Copied share code to clipboard!");

export async function importList(): Promise<void> {
  const client = selected.value;
  if (!client || importing.value) return;
  importing.value = true;
  await attempt(() => uninterrupted(() => importInto(client)));
  importing.value = false;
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
