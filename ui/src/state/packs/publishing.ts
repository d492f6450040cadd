import { signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { CustomAddonPack, ExportedAddonEntry, Flavor } from "../../bridge/records";
import { countLabel } from "../../format";
import { battletag, loggedIn, openAccountModal } from "../account";
import { selected } from "../clients";
import { reloadConfig } from "../config";
import * as overlays from "../overlays";
import { attempt, showInfo } from "../toast";
import { searchAgain } from "./community";
import type { PackCard } from "./packs";

/** What is asked before a pack goes to the server. */
export interface PublishForm {
  localPackId: string | null;
  /** The pack on the server that this one renews; without one it becomes a new pack there. */
  serverPackId: string | null;
  name: string;
  tagline: string;
  description: string;
  flavor: Flavor;
  version: string;
  tags: string;
  addons: ExportedAddonEntry[];
}

export const form = signal<PublishForm | null>(null);
export const publishing = signal(false);

/** A pack that somebody else has published is only a copy here: it can become a new one, not renew theirs. */
export const canRenew = ({ serverId, author }: Pick<CustomAddonPack, "serverId" | "author">): boolean =>
  Boolean(serverId) && (!author || author === battletag.value);

export const tagsIn = (text: string): string[] =>
  text
    .split(",")
    .map((tag) => tag.trim())
    .filter(Boolean);

export function openPublishForm({ own, name, tagline, addons }: PackCard): void {
  const flavor = selected.value!.flavor;
  const values: PublishForm = {
    localPackId: own?.id ?? null,
    serverPackId: own && canRenew(own) ? own.serverId! : null,
    name,
    tagline,
    description: "",
    flavor,
    version: own?.version || "1.0.0",
    tags: own?.tags?.join(", ") || flavor,
    addons: addons.map(({ provider, externalId, name }) => ({ provider, externalId, name })),
  };
  const open = () => {
    form.value = values;
    overlays.open("publishPack");
  };
  if (loggedIn.value) return open();
  showInfo("Sign in with Battle.net to publish packs under your BattleTag");
  openAccountModal(open);
}

export function write(change: Partial<PublishForm>): void {
  form.value = form.value && { ...form.value, ...change };
}

export async function publish(): Promise<void> {
  const values = form.value;
  if (!values || publishing.value) return;
  publishing.value = true;
  await attempt(async () => {
    const name = values.name.trim();
    if (!name) throw "Pack name is required.";
    const published = await desktopApi.publishAddonPack(
      values.localPackId,
      values.serverPackId,
      name,
      values.tagline.trim() || `${countLabel(values.addons.length, "addon")} for ${values.flavor}`,
      values.description.trim(),
      values.flavor,
      values.version.trim() || "1.0.0",
      tagsIn(values.tags),
      values.addons,
    );
    overlays.close("publishPack");
    showInfo(`Published "${published.name}" (v${published.version})`);
    await reloadConfig(); // the core has linked the pack with its copy on the server
    searchAgain();
  });
  publishing.value = false;
}
