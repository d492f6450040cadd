import { signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { CustomAddonPack, ExportedAddonEntry, Flavor } from "../../bridge/records";
import { flavorInfo } from "../../bridge/flavors";
import { displayNameFromBattletag } from "../../bridge/web";
import { countLabel } from "../../format";
import { battletag, loggedIn, openAccountModal } from "../account";
import { selected } from "../clients";
import { reloadConfig } from "../config";
import * as overlays from "../overlays";
import { attempt, showInfo } from "../toast";
import { during } from "../work";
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
/** The card whose form is about to open: the server is asked what it has of the pack. */
export const opening = signal("");

/**
 * Whether the pack looks like the player's own: a copy of another's can become a new one, not renew theirs. The server
 * names authors without the number of their BattleTag, and knows for certain when the pack is sent.
 */
export const canRenew = ({ serverId, author }: Pick<CustomAddonPack, "serverId" | "author">): boolean =>
  Boolean(serverId) &&
  (!author || displayNameFromBattletag(author) === displayNameFromBattletag(battletag.value));

/** What the server has of a pack that this player published. A pack that is gone there, or another's, begins anew. */
async function publishedBefore(own: CustomAddonPack | undefined): Promise<Partial<PublishForm>> {
  if (!own?.serverId) return {};
  const { packs } = await desktopApi.searchCommunityPacks({
    kind: "addon",
    query: "",
    sort: "recent",
    mineOnly: true,
  });
  const found = packs.find((pack) => pack.isOwner && pack.id === own.serverId);
  if (!found) return {};
  const { id, name, tagline, description, version, tags } = found;
  return { serverPackId: id, name, tagline, description, version, tags: tags.join(", ") };
}

export const tagsIn = (text: string): string[] =>
  text
    .split(",")
    .map((tag) => tag.trim())
    .filter(Boolean);

/** Packs are published under a BattleTag, which also tells whose they are. */
export function whenSignedIn(next: () => void): void {
  if (loggedIn.value) return next();
  showInfo("Sign in with Battle.net to publish packs under your BattleTag");
  openAccountModal(next);
}

/** A tagline that ends with the number of add-ons, as those of new packs do, says how many there are now. */
export const recounted = (tagline: string, addons: ExportedAddonEntry[]): string =>
  tagline.replace(/\(\d+ addons?\)$/, `(${countLabel(addons.length, "addon")})`);

export function openPublishForm({ id, own, name, tagline, addons }: PackCard): void {
  const flavor = selected.value!.flavor;
  const values: PublishForm = {
    localPackId: own?.id ?? null,
    serverPackId: null,
    name,
    tagline,
    description: "",
    flavor,
    version: own?.version || "1.0.0",
    tags: own?.tags?.join(", ") || flavor,
    addons: addons.map(({ provider, externalId, name }) => ({ provider, externalId, name })),
  };
  const open = () =>
    during(opening, id, () =>
      attempt(async () => {
        const before = { ...values, ...(await publishedBefore(own)) };
        form.value = { ...before, tagline: recounted(before.tagline, addons) };
        overlays.open("publishPack");
      }),
    );
  whenSignedIn(() => void open());
}

export function write(change: Partial<PublishForm>): void {
  form.value = form.value && { ...form.value, ...change };
}

export async function publish(): Promise<void> {
  const values = form.value;
  if (!values) return;
  await during(publishing, true, async () => {
    await attempt(async () => {
      const name = values.name.trim();
      if (!name) throw "Pack name is required.";
      const published = await desktopApi.publishAddonPackToServer({
        ...values,
        name,
        tagline:
          values.tagline.trim() ||
          `${countLabel(values.addons.length, "addon")} for ${flavorInfo(values.flavor).label}`,
        description: values.description.trim(),
        version: values.version.trim() || "1.0.0",
        tags: tagsIn(values.tags),
      });
      overlays.close("publishPack");
      showInfo(`Published "${published.name}" (v${published.version})`);
      await reloadConfig(); // the core has linked the pack with its copy on the server
      searchAgain();
    });
  });
}
