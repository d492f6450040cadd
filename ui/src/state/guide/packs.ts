import { signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { CommunityPackSummary, LevelingPackSummary } from "../../bridge/records";
import { countLabel } from "../../format";
import { loggedIn, openAccountModal } from "../account";
import { selected } from "../clients";
import { copyAloud } from "../clipboard";
import { draftIn, type Draft } from "../drafts";
import * as overlays from "../overlays";
import { directoryOf } from "../packs/directory";
import { canRenew, tagsIn, type PackTexts } from "../packs/publishing";
import { stopAtNewer, type Renewal } from "../packs/renewal";
import { askFirst } from "../question";
import { attempt, showInfo } from "../toast";
import { during } from "../work";
import { load, loadPacks, packs, state } from "./guide";
import { hasOldWorld, packFlavorOf, packFlavors, packSides, packTemplate } from "./template";

// Guides that players make and share. One of them is the route of every character.

export const tab = signal<"local" | "community">("local");
export const directory = directoryOf("leveling", packFlavorOf);

/** What is being done, and to which pack: "activate:7". */
export const busy = signal("");

const whileBusy = (key: string, work: () => Promise<void>) => attempt(() => during(busy, key, work));

const quoted = ({ name }: { name: string }): string => `"${name}"`;
const withSteps = (pack: LevelingPackSummary): string =>
  `${quoted(pack)} (${countLabel(pack.stepCount, "step")})`;

/** Words about the game, which are only true if the guide is installed there. */
export const inGame = (told: string): string => (state.value?.companionGuideReady ? told : "");

export const activate = (pack: LevelingPackSummary) =>
  whileBusy(`activate:${pack.id}`, async () => {
    await desktopApi.activateLevelingPack(selected.value, pack.id);
    if (await load(true))
      showInfo(`Activated ${withSteps(pack)}${inGame(" & synced to Tallowick Companion")}.`);
  });

export function fileNameOf({ name, version }: Pick<LevelingPackSummary, "name" | "version">): string {
  const words = name
    .toLowerCase()
    .match(/[a-z0-9]+/g)
    ?.join("-");
  return `${words ?? "leveling-pack"}-v${version}.json`;
}

export const exportJson = (pack: LevelingPackSummary) =>
  whileBusy(`export:${pack.id}`, async () => {
    const text = await desktopApi.exportLevelingPackJson(pack.id);
    if (await desktopApi.saveTextFile(fileNameOf(pack), text)) showInfo(`Exported ${quoted(pack)} as JSON.`);
  });

export const copyShareCode = (pack: LevelingPackSummary) =>
  whileBusy(`share:${pack.id}`, async () => {
    const code = await desktopApi.encodeLevelingPackShareCode(pack.id);
    await copyAloud(code, `Copied TWG1 share code for ${quoted(pack)} to clipboard.`);
  });

export const askToRemove = (pack: LevelingPackSummary) =>
  askFirst({
    title: "Delete leveling pack?",
    text: `Delete local leveling pack ${quoted(pack)}?`,
    answer: "Delete",
    run: () =>
      whileBusy(`delete:${pack.id}`, async () => {
        await desktopApi.deleteLocalLevelingPack(selected.value, pack.id);
        if (await load(true)) showInfo(`Deleted local pack ${quoted(pack)}.`);
      }),
  });

/** The player's packs that lead through the selected game, on one side of it where that matters. */
export function packsThatServe(side?: string): LevelingPackSummary[] {
  const flavor = packFlavorOf(selected.value!.flavor);
  const isMadeFor = (pack: LevelingPackSummary) => packFlavorOf(pack.flavor.trim().toLowerCase()) === flavor;
  const isOnSide = (pack: LevelingPackSummary) => !side || ["all", side].includes(pack.faction.toLowerCase());
  const all = packs.value?.packs ?? [];
  return all.filter((pack) => isOnSide(pack) && (isMadeFor(pack) || (pack.isBuiltin && hasOldWorld(flavor))));
}

/** Shows what players have published for a side in this game. */
export function findFor(side: string): void {
  tab.value = "community";
  directory.scope.value = "client";
  directory.query.value = "";
  directory.faction.value = side;
  overlays.open("guidePacks");
}

// --- New packs ---

export const saveTemplate = () =>
  attempt(async () => {
    const text = JSON.stringify(packTemplate(selected.value!), null, 2);
    if (await desktopApi.saveTextFile("tallowick-leveling-pack-template.json", text)) {
      showInfo("Saved starter Leveling Pack JSON template.");
    }
  });

/** What the player pastes: a pack's JSON or share code. Null while the field for it is closed. */
export const pasted = signal<string | null>(null);

export const importText = (text: string, isActivated: boolean) =>
  whileBusy("import", async () => {
    const pack = await desktopApi.importLevelingPackInput(selected.value, text, isActivated);
    pasted.value = null;
    if (!(await load(pack.isActive))) return; // a file can also renew the pack that is followed
    showInfo(
      pack.isActive
        ? `Imported & activated ${withSteps(pack)}${inGame(" — synced to Companion")}!`
        : `Imported ${withSteps(pack)} to your pack library.`,
    );
  });

export const importFile = () =>
  attempt(async () => {
    const text = await desktopApi.readJsonFile();
    if (text?.trim()) await importText(text, true);
  });

// --- The community ---

export const pull = (pack: CommunityPackSummary, isActivated: boolean) =>
  directory.whileBusy(pack, async () => {
    await desktopApi.pullCommunityLevelingPack(selected.value, pack.id, isActivated);
    directory.countDownload(pack);
    if (!(await load(true))) return;
    showInfo(
      isActivated
        ? `Pulled & activated ${quoted(pack)}${inGame(" — synced to Tallowick Companion")}!`
        : `Pulled ${quoted(pack)} to My Packs.`,
    );
  });

export const askToUnpublish = (pack: CommunityPackSummary) =>
  askFirst({
    title: "Delete from Tallowick Cloud?",
    text: `Delete ${quoted(pack)} from Tallowick Cloud? Existing local copies will stay intact.`,
    answer: "Delete",
    run: () =>
      directory.whileBusy(pack, async () => {
        await desktopApi.deleteCommunityPack(pack.id);
        directory.drop(pack);
        showInfo(`Deleted ${quoted(pack)} from Tallowick Cloud.`);
        await loadPacks(); // the player's copy is not linked any more
      }),
  });

/** What is asked before a pack goes to the server. */
export interface PublishForm extends Renewal {
  pack: LevelingPackSummary;
  isRenewal: boolean;
  texts: Draft<PackTexts & { flavor: string; faction: string }>;
}

export const form = signal<PublishForm | null>(null);

/** The option that a pack's file names. Authors write it with capitals, too, or with a client's word for the game. */
function chosenFor(options: typeof packFlavors | typeof packSides, written: string): string | undefined {
  const word = written.trim().toLowerCase();
  return [word, packFlavorOf(word)].find((one) => options.some(([id]) => id === one));
}

const placeOf = ({ id }: LevelingPackSummary): string => `leveling pack ${id}`;
/** The pack is being published. */
export const isOnItsWay = (pack: LevelingPackSummary): boolean => draftIn(placeOf(pack), {}).isSending;

export function openPublishForm(pack: LevelingPackSummary): void {
  const flavor = chosenFor(packFlavors, pack.flavor) ?? packFlavorOf(selected.value!.flavor);
  const side = chosenFor(packSides, pack.faction) ?? "all";
  const open = () => {
    const texts = draftIn(placeOf(pack), {
      name: pack.isBuiltin ? `${pack.name} (Community Edition)` : pack.name,
      tagline: pack.tagline,
      description: pack.description,
      flavor,
      faction: side,
      version: pack.version || "1.0.0",
      tags: pack.tags.join(", ") || `${flavor}, ${side}, leveling`,
    });
    form.value = { pack, isRenewal: canRenew(pack), texts, seenAt: pack.publishedAt ?? null, newer: null };
    overlays.open("publishGuide");
  };
  if (loggedIn.value) return open();
  showInfo("Sign in with Battle.net to upload leveling packs under your BattleTag.");
  openAccountModal(open);
}

export async function publish(): Promise<void> {
  const shown = form.value;
  if (!shown?.texts.fields.name.trim()) return;
  const { pack, texts } = shown;
  const closeForm = overlays.closerOf("publishGuide");
  const isPublished = await texts.send((written) =>
    attempt(async () => {
      await stopAtNewer(form, shown, "leveling", pack.serverId);
      const published = await desktopApi.publishLevelingPackToServer({
        ...written,
        localPackId: pack.id,
        version: written.version.trim() || "1.0.0",
        tags: tagsIn(written.tags),
      });
      showInfo(`Published ${quoted(published)} (v${published.version})!`);
      await loadPacks(); // the core has linked the pack with its copy on the server
    }),
  );
  if (!isPublished) return;
  closeForm();
  if (tab.value === "community") await directory.search();
}

/**
 * Brings what another computer has published. A pack that was changed here since then stays beside it, and whoever
 * follows it goes on there: the other one has none of the marks.
 */
export const pullNewer = (newer: CommunityPackSummary) =>
  attempt(async () => {
    const closeForm = overlays.closerOf("publishGuide");
    await desktopApi.pullCommunityLevelingPack(selected.value, newer.id, false);
    closeForm();
    if (await load(true)) showInfo(`Pulled ${quoted(newer)} to My Packs.`);
  });
