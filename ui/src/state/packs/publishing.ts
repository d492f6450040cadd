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

/** The version of a pack whose author names none. */
export const firstVersion = "1.0.0";

/** The form for publishing a pack. */
export interface PackTexts {
  name: string;
  tagline: string;
  description: string;
  version: string;
  tags: string;
}

export interface PublishForm extends Renewal {
  localPackId: string | null;
  /** The pack on the server that will be replaced. Without one, it becomes a new pack. */
  serverPackId: string | null;
  flavor: Flavor;
  addons: ExportedAddonEntry[];
  texts: Draft<PackTexts>;
}

export const form = signal<PublishForm | null>(null);
/** The card whose form is about to open. The server is first asked whether it has the pack. */
export const opening = signal("");

/**
 * Whether the published pack seems to belong to the player. If not, publishing makes a new pack. The server shows
 * authors without the number of their BattleTag, so it only knows for certain when the pack is sent.
 */
export const canRenew = ({ serverId, author }: Pick<CustomAddonPack, "serverId" | "author">): boolean =>
  Boolean(serverId) &&
  (!author || displayNameFromBattletag(author) === displayNameFromBattletag(battletag.value));

export const tagsIn = (text: string): string[] =>
  text
    .split(",")
    .map((tag) => tag.trim())
    .filter(Boolean);

/** Packs are published under the player's BattleTag, which also tells who owns them. */
export function whenSignedIn(next: () => void): void {
  if (loggedIn.value) return next();
  showInfo("Sign in with Battle.net to publish packs under your BattleTag");
  openAccountModal(next);
}

/**
 * The game for which a pack is published. A player's own pack has one. A suggested pack can be published for each game
 * that it fits.
 */
const flavorOf = ({ own }: PackCard): Flavor => own?.flavor ?? selected.value!.flavor;
const placeOf = (pack: PackCard): string =>
  pack.own ? `pack ${pack.id}` : `pack ${pack.id} ${flavorOf(pack)}`;
/** Whether the pack is being published. Until that has ended, its form would show the old version from the server. */
export const isOnItsWay = (pack: PackCard): boolean => draftIn(placeOf(pack), {}).isSending;

/** New packs have a tagline that ends with the number of add-ons. Updates that number. */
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
            version: before.version || firstVersion,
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
        version: written.version.trim() || firstVersion,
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
