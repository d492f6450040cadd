import type { JSX } from "preact";
import { pending, rows } from "../state/addons/installed";
import { reload as reloadBackups } from "../state/backups/page";
import { openHub } from "../state/armory/route";
import * as snapshots from "../state/backups/snapshots";
import { companion } from "../state/companion";
import { config } from "../state/config";
import { cooldowns, readyCount, totalCount } from "../state/cooldowns";
import { dips } from "../state/market/lists";
import type { PageId } from "../state/page";
import {
  BarChartIcon,
  FlameIcon,
  GlobeIcon,
  MapIcon,
  PackageIcon,
  SettingsIcon,
  ShareIcon,
  ShieldIcon,
  SwordIcon,
  TrendIcon,
} from "../widgets/icons";
import { lazy, type View } from "../widgets/lazy";
import { BrowsePage } from "./addons/browse";
import { InstalledPage } from "./addons/installed";
import { BackupsPage } from "./backups/page";
import { SettingsPage } from "./settings";

interface Badge {
  text: number | string;
  /** Set if something on the page needs the player's attention. */
  accent?: boolean;
}

export interface Page {
  id: PageId;
  /** Large pages are loaded from their own files: see `lazy`. */
  draw: View;
  /** Set for pages that can be used without a game, such as the settings. */
  needsNoClient?: boolean;
  /** The label of the page's button. A page without one is opened from another page. */
  button?: {
    place: "library" | "footer";
    label: string;
    icon: () => JSX.Element;
    title?: string;
    /** Pages that are part of this one. */
    activeFor?: PageId[];
    badge?: () => Badge | null;
    onOpen?: () => void;
  };
}

function companionBadge(): Badge | null {
  if (companion.value) return { text: `v${companion.value.installedVersion.replace(/^v/, "")}` };
  if (cooldowns.value?.companionInstalled) return { text: "Active" };
  return cooldowns.isKnown.value ? { text: "Install", accent: true } : null;
}

/** Every page of the interface, in the order of the buttons. To add a page, add a file and a row here. */
export const pages: Page[] = [
  {
    id: "installed",
    draw: InstalledPage,
    button: {
      place: "library",
      label: "Addons",
      icon: PackageIcon,
      activeFor: ["search", "packs"],
      badge: () =>
        pending.value.length > 0 ? { text: pending.value.length, accent: true } : { text: rows.value.length },
    },
  },
  { id: "search", draw: BrowsePage },
  { id: "packs", draw: lazy("Addon Packs", () => import("./packs/page").then((chunk) => chunk.PacksPage)) },
  {
    id: "companion",
    draw: lazy("Companion", () => import("./companion/page").then((chunk) => chunk.CompanionPage)),
    button: {
      place: "library",
      label: "Companion",
      icon: ShareIcon,
      title:
        "Tallowick Companion in-game WoW addon suite: Codex Collector, Leveling Guide, Armory & Tradeskill Cooldowns",
      badge: companionBadge,
    },
  },
  {
    id: "tradeskills",
    draw: lazy("Trade Skills", () =>
      import("./companion/trade-skills").then((chunk) => chunk.TradeSkillsPage),
    ),
    button: {
      place: "library",
      label: "Trade Skills",
      icon: FlameIcon,
      badge: () =>
        readyCount.value > 0
          ? { text: readyCount.value, accent: true }
          : totalCount.value > 0
            ? { text: totalCount.value }
            : null,
    },
  },
  {
    id: "market",
    draw: lazy("Market", () => import("./market/page").then((chunk) => chunk.MarketPage)),
    button: {
      place: "library",
      label: "Market",
      icon: TrendIcon,
      title: "Auction House prices",
      badge: () => (dips.value.length > 0 ? { text: dips.value.length, accent: true } : null),
    },
  },
  {
    id: "guide",
    draw: lazy("Leveling Guide", () => import("./guide/view").then((chunk) => chunk.GuideView)),
    button: {
      place: "library",
      label: "Leveling Guide",
      icon: MapIcon,
      title: "What to do next while you level",
    },
  },
  {
    id: "parses",
    draw: lazy("Parses", () => import("./warcraft-logs/parses").then((chunk) => chunk.ParsesView)),
    button: {
      place: "library",
      label: "Parses",
      icon: BarChartIcon,
      title: "Combat logs, reports and rankings",
      badge: () => {
        const reports = config.value?.wclRecentReports?.length ?? 0;
        return reports > 0 ? { text: reports } : null;
      },
    },
  },
  {
    id: "codex",
    draw: lazy("Codex", () => import("./codex/view").then((chunk) => chunk.CodexView)),
    button: {
      place: "library",
      label: "Codex",
      icon: GlobeIcon,
      title: "Items, quests, people and places that players have seen",
    },
  },
  {
    id: "armory",
    draw: lazy("Armory", () => import("./armory/view").then((chunk) => chunk.ArmoryView)),
    button: {
      place: "library",
      label: "Armory",
      icon: SwordIcon,
      title: "Characters, builds, and the next upgrade",
      onOpen: openHub,
    },
  },
  {
    id: "backups",
    draw: BackupsPage,
    button: {
      place: "footer",
      label: "WTF Backups",
      icon: ShieldIcon,
      badge: () => (snapshots.rows.value.length > 0 ? { text: snapshots.rows.value.length } : null),
      onOpen: reloadBackups,
    },
  },
  {
    id: "settings",
    draw: SettingsPage,
    needsNoClient: true,
    button: { place: "footer", label: "Settings", icon: SettingsIcon },
  },
];
