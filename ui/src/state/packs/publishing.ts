import { signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { CustomAddonPack, ExportedAddonEntry, Flavor } from "../../bridge/records";
import { flavorInfo } from "../../bridge/flavors";
import { displayNameFromBattletag } from "../../bridge/web";
import { countLabel } from "../../format";
import { battletag, loggedIn, openAccountModal } from "../account";
import { selected } from "../clients";
import { reloadConfig } from "../config";
import { draftIn, type Draft } from "../drafts";
import * as overlays from "../overlays";
import { attempt, showInfo } from "../toast";
import { during } from "../work";
import { searchAgain } from "./community";
import type { PackCard } from "./packs";
import { newerThan, publishedPack, stopAtNewer, type Renewal } from "./renewal";

/** What the player writes about a pack before it goes to the server. */
export interface PackTexts {
  name: string;
  tagline: string;
  description: string;
  version: string;
  tags: string;
}

export interface PublishForm extends Renewal {
  localPackId: string | null;
  /** The pack on the server that this one renews; without one it becomes a new pack there. */
  serverPackId: string | null;
  flavor: Flavor;
  addons: ExportedAddonEntry[];
  texts: Draft<PackTexts>;
}

export const form = signal<PublishForm | null>(null);
/** The card whose form is about to open: the server is asked what it has of the pack. */
export const opening = signal("");

/**
 * Whether the pack looks like the player's own: a copy of another's can become a new one, not renew theirs. The server
 * names authors without the number of their BattleTag, and knows for certain when the pack is sent.
 */
export const canRenew = ({ serverId, author }: Pick<CustomAddonPack, "serverId" | "author">): boolean =>
  Boolean(serverId) &&
  (!author || displayNameFromBattletag(author) === displayNameFromBattletag(battletag.value));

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

/** A starter pack may be published for each game that it fits; a player's own has one. */
const flavorOf = ({ own }: PackCard): Flavor => own?.flavor ?? selected.value!.flavor;
const placeOf = (pack: PackCard): string =>
  pack.own ? `pack ${pack.id}` : `pack ${pack.id} ${flavorOf(pack)}`;
/** Whether the pack is being published. Its form would still show what the server had before. */
export const isOnItsWay = (pack: PackCard): boolean => draftIn(placeOf(pack), {}).isSending;

/** A tagline that ends with the number of add-ons, as those of new packs do, says how many there are now. */
export const recounted = (tagline: string, addons: ExportedAddonEntry[]): string =>
  tagline.replace(/\(\d+ addons?\)$/, `(${countLabel(addons.length, "addon")})`);

export function openPublishForm(pack: PackCard): void {
  const { id, own, name, tagline, addons } = pack;
  const flavor = flavorOf(pack);
  const place = placeOf(pack); // another game may be selected when the server answers
  const open = () =>
    attempt(() =>
      during(opening, id, async () => {
        const published = await publishedPack("addon", own?.serverId);
        const before = published ?? {
          name,
          tagline,
          description: "",
          version: own?.version,
          tags: own?.tags,
        };
        form.value = {
          localPackId: own?.id ?? null,
          serverPackId: published?.id ?? null,
          flavor,
          addons: addons.map(({ provider, externalId, name }) => ({ provider, externalId, name })),
          texts: draftIn(place, {
            name: before.name,
            tagline: recounted(before.tagline, addons),
            description: before.description,
            version: before.version || "1.0.0",
            tags: before.tags?.join(", ") || (published ? "" : flavor),
          }),
          seenAt: published?.updatedAt ?? null,
          newer: newerThan(own?.updatedAt, published),
        };
        overlays.open("publishPack");
      }),
    );
  whenSignedIn(() => void open());
}

export async function publish(): Promise<void> {
  const shown = form.value;
  if (!shown) return;
  const { texts, localPackId, serverPackId, flavor, addons } = shown;
  const closeForm = overlays.closerOf("publishPack");
  const isPublished = await texts.send((written) =>
    attempt(async () => {
      const name = written.name.trim();
      if (!name) throw "Pack name is required.";
      await stopAtNewer(form, shown, "addon", serverPackId);
      const published = await desktopApi.publishAddonPackToServer({
        localPackId,
        serverPackId,
        flavor,
        addons,
        name,
        tagline:
          written.tagline.trim() || `${countLabel(addons.length, "addon")} for ${flavorInfo(flavor).label}`,
        description: written.description.trim(),
        version: written.version.trim() || "1.0.0",
        tags: tagsIn(written.tags),
      });
      showInfo(`Published "${published.name}" (v${published.version})`);
      await attempt(reloadConfig); // the core has linked the pack with its copy on the server
    }),
  );
  if (!isPublished) return;
  closeForm();
  searchAgain();
}
