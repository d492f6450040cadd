import { signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import { packFlavors, type CommunityPackSummary, type LevelingPackSummary } from "../../bridge/records";
import { countLabel } from "../../format";
import { hasCloud, loggedIn, openAccountModal } from "../account";
import { selected } from "../clients";
import { copyAloud } from "../clipboard";
import { draftIn, type Draft } from "../drafts";
import * as overlays from "../overlays";
import { directoryOf } from "../packs/directory";
import { canRenew, firstVersion, tagsIn, type PackTexts } from "../packs/publishing";
import { stopAtNewer, type Renewal } from "../packs/renewal";
import { askFirst } from "../question";
import { attempt, showInfo } from "../toast";
import { during } from "../work";
import { load, loadPacks, packs, state } from "./guide";
import { hasOldWorld, packFlavorOf, packSides, packTemplate } from "./template";

// Leveling packs: guides that players write and share. One of them, or the official guide, is active for all
// characters.

export const tab = signal<"local" | "community">("local");
export const directory = directoryOf("leveling", packFlavorOf);

/** The running action and its pack, such as "activate:7". */
export const busy = signal("");

const whileBusy = (key: string, work: () => Promise<void>) => attempt(() => during(busy, key, work));

const quoted = ({ name }: { name: string }): string => `"${name}"`;
const withSteps = (pack: LevelingPackSummary): string =>
  `${quoted(pack)} (${countLabel(pack.stepCount, "step")})`;

/** The end of a message that is only true if the guide is installed in the game. */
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

/** The player's packs for the selected game and, if it matters, for the character's faction. */
export function packsThatServe(side?: string): LevelingPackSummary[] {
  const flavor = packFlavorOf(selected.value!.flavor);
  const isMadeFor = (pack: LevelingPackSummary) => packFlavorOf(pack.flavor.trim().toLowerCase()) === flavor;
  const isOnSide = (pack: LevelingPackSummary) => !side || ["all", side].includes(pack.faction.toLowerCase());
  const all = packs.value?.packs ?? [];
  return all.filter((pack) => isOnSide(pack) && (isMadeFor(pack) || (pack.isBuiltin && hasOldWorld(flavor))));
}

/**
 * Opens the directory with the packs that players have published for a faction in this game. Without a Tallowick Cloud,
 * the place for one that somebody has sent.
 */
export function findFor(side: string): void {
  if (!hasCloud.value) {
    openImport();
    return overlays.open("guidePacks");
  }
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

/** The text that the player pastes: a pack's JSON or share code. Null while the field is closed. */
export const pasted = signal<string | null>(null);

/** Opens the place for a guide that somebody has sent as a file or code. */
export function openImport(): void {
  tab.value = "local";
  pasted.value ??= "";
}

export const importText = (text: string, isActivated: boolean) =>
  whileBusy("import", async () => {
    const pack = await desktopApi.importLevelingPackInput(selected.value, text, isActivated);
    pasted.value = null;
    if (!(await load(pack.isActive))) return; // the file may be a new version of the active pack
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
        await loadPacks(); // the player's pack has lost its link to the server
      }),
  });

/** The form that the player fills in before a pack is published. */
export interface PublishForm extends Renewal {
  pack: LevelingPackSummary;
  isRenewal: boolean;
  texts: Draft<PackTexts & { flavor: string; faction: string }>;
}

export const form = signal<PublishForm | null>(null);

/**
 * The choice in the form that fits a word from a pack's file. Authors may write it with capitals, or use the name of a
 * client.
 */
function chosenFor(options: string[], written: string): string | undefined {
  const word = written.trim().toLowerCase();
  return [word, packFlavorOf(word)].find((one) => options.includes(one));
}

const placeOf = ({ id }: LevelingPackSummary): string => `leveling pack ${id}`;
/** Whether the pack is being published. */
export const isOnItsWay = (pack: LevelingPackSummary): boolean => draftIn(placeOf(pack), {}).isSending;

export function openPublishForm(pack: LevelingPackSummary): void {
  const flavors = packFlavors.map(({ word }) => word);
  const flavor = chosenFor(flavors, pack.flavor) ?? packFlavorOf(selected.value!.flavor);
  const sides = packSides.map(([id]) => id);
  const side = chosenFor(sides, pack.faction) ?? "all";
  const open = () => {
    const texts = draftIn(placeOf(pack), {
      name: pack.isBuiltin ? `${pack.name} (Community Edition)` : pack.name,
      tagline: pack.tagline,
      description: pack.description,
      flavor,
      faction: side,
      version: pack.version || firstVersion,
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
        version: written.version.trim() || firstVersion,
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
 * Downloads a version that was published from another computer. If the pack was also changed here, both versions are
 * kept. The one from here stays active, because the other one has none of the player's marks.
 */
export const pullNewer = (newer: CommunityPackSummary) =>
  attempt(async () => {
    const closeForm = overlays.closerOf("publishGuide");
    await desktopApi.pullCommunityLevelingPack(selected.value, newer.id, false);
    closeForm();
    if (await load(true)) showInfo(`Pulled ${quoted(newer)} to My Packs.`);
  });
