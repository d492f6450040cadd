import { computed, signal } from "@preact/signals";
import type { Flavor } from "../bridge/records";
import * as account from "./account";
import { searchFor } from "./addons/browse";
import { openCloneSetup } from "./addons/cloning";
import { openInstalledAddonDetails } from "./addons/details";
import { openFolderDoctor } from "./addons/doctor";
import { checkForUpdates, pending, rows } from "./addons/installed";
import { updateAll } from "./addons/installing";
import { isOfCatalogue } from "./addons/rows";
import { openShareList } from "./addons/sharing";
import { openHub as openArmory } from "./armory/route";
import { openBackups } from "./backups/page";
import { createSnapshot } from "./backups/snapshots";
import * as clients from "./clients";
import { installCompanion, isMissing } from "./companion";
import { cooldowns } from "./cooldowns";
import * as overlays from "./overlays";
import { goTo, page, type PageId } from "./page";
import { accept, offers } from "./toast";
import { finder, folded } from "../words";

export interface PaletteCommand {
  id: string;
  label: string;
  group: "Action" | "Navigate" | "Account" | "Client" | "Installed" | "Search";
  run: () => void;
  flavorDot?: Flavor;
}

const drawnAtMost = 30;

export const query = signal("");
export const selectedIndex = signal(0);

const onAddons = (run: () => void) => () => {
  goTo("installed");
  run();
};

const opening = (to: PageId, label: string, open = () => {}): PaletteCommand => ({
  id: `nav:${to}`,
  label,
  group: "Navigate",
  run: () => {
    open();
    goTo(to);
  },
});

/** By keyboard, the buttons of the messages are far away. */
const ofMessages = (): PaletteCommand[] =>
  offers.value.map((offer, index) => ({
    id: `offer:${index}`,
    label: `${offer.label}: ${offer.text}`,
    group: "Action",
    run: () => accept(offer),
  }));

function ofClient(): PaletteCommand[] {
  const client = clients.selected.value;
  if (!client) return [];
  const updates = pending.value.length;
  const commands: (PaletteCommand | false)[] = [
    { id: "act:launch", label: `Launch ${client.name}`, group: "Action", run: clients.launch },
    updates > 0 && {
      id: "act:update-all",
      label: `Update All (${updates} pending)`,
      group: "Action",
      run: onAddons(updateAll),
    },
    {
      id: "act:check",
      label: "Check for Addon Updates",
      group: "Action",
      run: onAddons(checkForUpdates),
    },
    {
      id: "act:wtf",
      label: `Create WTF Snapshot for ${client.name}`,
      group: "Action",
      run: () => {
        openBackups("snapshots");
        void createSnapshot();
      },
    },
    { id: "act:doctor", label: "Run AddOn Folder Doctor", group: "Action", run: onAddons(openFolderDoctor) },
    clients.list.value.length > 1 && {
      id: "act:clone",
      label: `Clone Addon Setup into ${client.name}...`,
      group: "Action",
      run: openCloneSetup,
    },
    opening("companion", "Open Tallowick Companion Hub (Codex Collector, Guide HUD & Cooldowns)"),
    isMissing.value && {
      id: "act:companion",
      label: `Install Tallowick Companion Addon (${client.name})`,
      group: "Action",
      run: installCompanion,
    },
    cooldowns.value !== null && opening("tradeskills", "Open Trade Skills Cooldowns"),
    opening("market", "Open Auction House Market Trends"),
    opening("parses", "Open Warcraft Logs Parses & Raid Coach"),
    opening("codex", "Open Codex (Items, Quests, NPCs & Drop Rates)"),
    opening("guide", "Open Leveling Guide"),
    opening("armory", "Open Armory (Characters, Builds & Upgrades)", openArmory),
    opening("backups", "Open WTF Backups", () => openBackups("snapshots")),
    opening("installed", "Open My Addons"),
    { id: "act:share", label: "Share or Import Addon List", group: "Action", run: openShareList },
  ];
  return commands.filter((command) => command !== false);
}

const accountCommand = (): PaletteCommand => ({
  id: "act:bnet-auth",
  label: account.loggedIn.value
    ? `Battle.net Account (${account.battletag.value})`
    : "Sign in with Blizzard Battle.net",
  group: "Account",
  run: () => account.openAccountModal(),
});

const always = (): PaletteCommand[] => [
  opening("packs", "Browse Addon Packs & Community Directory"),
  ...(account.hasCloud.value ? [accountCommand()] : []),
  {
    id: "nav:savedvars",
    label: "Open SavedVariables Bloat Inspector",
    group: "Navigate",
    run: () => openBackups("savedvars"),
  },
  opening("settings", "Open Settings"),
];

const otherClients = (): PaletteCommand[] =>
  clients.list.value
    .filter(({ id }) => id !== clients.selectedId.value)
    .map(({ id, name, flavor }) => ({
      id: `client:${id}`,
      label: `Switch to ${name}`,
      group: "Client",
      run: () => clients.select(id),
      flavorDot: flavor,
    }));

const installedAddons = (): PaletteCommand[] =>
  rows.value.filter(isOfCatalogue).map((addon) => ({
    id: `addon:${addon.id}`,
    label: addon.name,
    group: "Installed",
    run: () => openInstalledAddonDetails(addon),
  }));

/** Finds pages by their name. Further words in brackets do not count. */
function isPageOf(text: string): (command: PaletteCommand) => boolean {
  const wanted = ` ${folded(text)}`;
  return ({ group, label }) =>
    group === "Navigate" && ` ${folded(label.replace(/ \(.*/, ""))}`.includes(wanted);
}

/** The commands that match the text, and always the one that searches the catalogues for it. */
function matching(text: string): PaletteCommand[] {
  const commands = [...ofMessages(), ...ofClient(), ...always(), ...otherClients(), ...installedAddons()];
  if (!text) return commands;
  const finds = finder(text);
  const isPage = isPageOf(text);
  const found = commands.filter(({ label, group }) => finds(label, group));
  const search: PaletteCommand = {
    id: `search:${text}`, // a new one for each text, or screen readers would tell an older one
    label: `Search Browse & Install for "${text}"`,
    group: "Search",
    run: () => searchFor(text),
  };
  return [...found.filter(isPage), ...found.filter((command) => !isPage(command)), search];
}

/**
 * The list only changes when the player types. News from elsewhere must not move an entry that the player is about to
 * choose.
 */
export const matches = signal<readonly PaletteCommand[]>([]);

/** The index of the first entry that is drawn. It moves if the arrow keys go further down. */
export const firstDrawn = signal(0);
export const drawn = computed(() => matches.value.slice(firstDrawn.value, firstDrawn.value + drawnAtMost));

/** Set if the entry was selected with the arrow keys. Before that, screen readers must stay at the text. */
export const isAtEntry = signal(false);

/** The selected entry is always drawn. */
export function select(index: number): void {
  selectedIndex.value = index;
  firstDrawn.value = Math.min(index, Math.max(firstDrawn.value, index + 1 - drawnAtMost));
}

export function togglePalette(): void {
  if (overlays.isOpen("palette")) return overlays.close("palette");
  setQuery("");
  overlays.open("palette");
}

export function setQuery(text: string): void {
  query.value = text;
  matches.value = matching(text.trim());
  isAtEntry.value = false;
  select(0);
}

/** After the last entry comes the first one, and the other way round. */
export function moveSelection(step: number): void {
  const { length } = matches.value;
  isAtEntry.value = true;
  select((selectedIndex.value + step + length) % length);
}

export function run(command = matches.value[selectedIndex.value]): void {
  const left = page.value;
  overlays.close("palette");
  command?.run();
  if (page.value !== left) overlays.leadFocusToPage();
}
