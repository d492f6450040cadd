import type { Provider } from "./bridge/records";

/**
 * Writes "6,900" on every machine. Other parts of the interface also use the English form, as in "53.6k" and "12.5%".
 */
export const formatNumber = (number: number): string => number.toLocaleString("en-US");

export function countLabel(count: number, word: string, plural = `${word}s`): string {
  return `${formatNumber(count)} ${count === 1 ? word : plural}`;
}

/** Writes "1 item, 3 quests and 2 NPCs". Kinds without any are left out. */
export const countsOf = (...counts: [count: number, word: string][]): string =>
  new Intl.ListFormat("en-GB").format(
    counts.filter(([count]) => count > 0).map(([count, word]) => countLabel(count, word)),
  );

/** Joins several sentences. Some of them end with a full stop, others do not. */
export const sentences = (...told: string[]): string =>
  told
    .filter(Boolean)
    .join(". ")
    .replace(/([.!?…])\. /g, "$1 ");

/** Names the first three things and the number of the others. */
export function firstNames(things: { name: string }[]): string {
  const names = things.slice(0, 3).map(({ name }) => name);
  return `${names.join(", ")}${things.length > 3 ? ` +${things.length - 3} more` : ""}`;
}

/** The names of the catalogues in lists and in the settings. */
export const catalogues: Record<Exclude<Provider, "local">, { short: string; full: string }> = {
  curse_forge: { short: "CurseForge", full: "CurseForge" },
  git_hub: { short: "GitHub", full: "GitHub Releases" },
  wow_interface: { short: "WoWI", full: "WoWInterface" },
  tuk_ui: { short: "TukUI", full: "TukUI / ElvUI" },
};

export const providerLabel = (provider: Provider): string =>
  provider === "local" ? "Local" : catalogues[provider].short;

export function formatDownloads(count: number): string {
  if (count >= 1_000_000) return `${(count / 1_000_000).toFixed(1)}M`;
  if (count >= 1000) return `${(count / 1000).toFixed(1)}K`;
  return count > 0 ? `${count}` : "";
}

export function formatBytes(bytes: number): string {
  if (bytes >= 1024 * 1024) return `${(bytes / 1024 / 1024).toFixed(1)} MB`;
  if (bytes >= 1024) return `${(bytes / 1024).toFixed(0)} KB`;
  return `${bytes} B`;
}

/** How long ago a date was. Some catalogues write it as a date, others as "ms:" and the milliseconds since 1970. */
export function relativeAge(date: string | null): string {
  if (!date) return "";
  const time = /^ms:\d+$/.test(date) ? Number(date.slice(3)) : Date.parse(date);
  if (Number.isNaN(time)) return "";
  const days = Math.floor((Date.now() - time) / 86_400_000);
  if (days <= 0) return "Today";
  if (days < 30) return `${days}d ago`;
  return days < 365 ? `${Math.floor(days / 30)}mo ago` : `${Math.floor(days / 365)}y ago`;
}

export const displayVersion = (version: string | null): string =>
  (version ?? "").trim().replace(/\.zip$/i, "");

/**
 * The game's versions in the form that players know, from the "Interface" line of an add-on, such as "120105, 11509".
 */
export const gameVersions = (text: string | null): string[] =>
  (text?.split(/[\s,]+/) ?? []).filter(Boolean).map((version) => {
    const number = /^\d{5,6}$/.test(version) && Number(version);
    return number ? [number / 10_000, (number / 100) % 100, number % 100].map(Math.floor).join(".") : version;
  });

const squeezed = (text: string): string => text.toLowerCase().replace(/[\s#_-]/g, "");

/**
 * The version without the add-on's name or folder. Many authors write that before it: "Bartender4-4.17.2". If the
 * archive's name is added as well, it is there twice: "Details-Details.20260721".
 */
export function bareVersion(version: string | null, names: readonly string[]): string {
  const whole = displayVersion(version);
  // Versions come from strangers. This pattern looks at each group of separators only once, so that very long ones
  // cannot make it slow.
  const gap = /(?<![\s_-])(?:[\s_-]+|(?<=[a-z])\.)(?=[v#]?\d)/i.exec(whole);
  const before = squeezed(whole.slice(0, gap?.index));
  const number = gap ? whole.slice(gap.index + gap[0].length) : "";
  const isName = (name: string) => [name, name + name].some((text) => squeezed(text) === before);
  return names.some(isName) ? number : whole;
}

/** Writes "WeakAuras (5.21.2)", also if the version is "WeakAuras-5.21.2". */
export function withVersion(name: string, version: string | null): string {
  const number = bareVersion(version, [name]);
  return number ? `${name} (${number})` : name;
}

/** Two letters that are shown if an add-on has no picture. */
export const initials = (name: string): string => name.slice(0, 2).toUpperCase();

/**
 * The background colour for these letters, as an angle on the colour wheel. The same name always has the same colour.
 */
export function hueOf(name: string): number {
  let hash = 0;
  for (const letter of name) hash = (hash * 31 + letter.codePointAt(0)!) % 360;
  return hash;
}

/** Removes the marks from a line of Markdown, for places that only show plain text. */
export const withoutMarks = (line: string): string =>
  line
    .replace(/^[\s#>*+-]+/, "")
    .replace(/!?\[([^[\]]*)\]\([^()]*\)/g, "$1")
    .replace(/\*\*|__|~~|`/g, "");

/** When something was said, by its seconds since 1970. */
export function relativeTime(seconds: number, now = Date.now() / 1000): string {
  if (!seconds) return "";
  const ago = Math.max(0, Math.floor(now - seconds));
  if (ago < 60) return "just now";
  if (ago < 3600) return `${Math.floor(ago / 60)}m ago`;
  if (ago < 86_400) return `${Math.floor(ago / 3600)}h ago`;
  if (ago < 14 * 86_400) return `${Math.floor(ago / 86_400)}d ago`;
  return new Date(seconds * 1000).toLocaleDateString("en-US", {
    month: "short",
    day: "numeric",
    year: "numeric",
  });
}

/** When somebody saw a price last, such as "5d ago". */
export const ageOfPrice = ({ seenAt }: { seenAt: number | null }): string =>
  seenAt ? relativeTime(seenAt) : "at an unknown time";

/** The levels of a creature or quest, if they are known. */
export const levelRange = (least: number, most = least): string =>
  most <= 0 ? "" : least > 0 && least !== most ? `${least}–${most}` : `${most}`;

// --- Texts for the game's chat ---

/** Makes a text safe for a chat command. Names come from strangers, and a line break would start another command. */
export const chatText = (text = ""): string =>
  text.replace(/[\u0000-\u001f\u007f\u2028\u2029]+/g, " ").trim();

/** A chat command with a link to an item. In chat, a bar must be written as its number. */
export function itemLinkCommand({ id, name }: { id: number; name: string }): string {
  const bar = "\\124";
  const quoted = chatText(name).replace(/[\\"]/g, "\\$&");
  const link = `${bar}cffffffff${bar}Hitem:${Math.max(0, Math.trunc(id))}:0:0:0${bar}h[${quoted}]${bar}h${bar}r`;
  return `/run DEFAULT_CHAT_FRAME:AddMessage("${link}")`;
}

// --- The game's money, in whole copper ---

type Coin = "gold" | "silver" | "copper";

/** A price in coins. If it has gold, the copper is left out. A price of 0 is "0c". */
export function coinsOf(amount: number): [coin: Coin, text: string][] {
  const total = Math.round(Math.abs(amount));
  const gold = Math.floor(total / 10_000);
  const silver = Math.floor((total % 10_000) / 100);
  const copper = total % 100;
  const coins: [Coin, string][] = [];
  if (gold > 0) coins.push(["gold", `${formatNumber(gold)}g`]);
  if (silver > 0) coins.push(["silver", `${silver}s`]);
  if (gold === 0 && (copper > 0 || silver === 0)) coins.push(["copper", `${copper}c`]);
  return coins;
}

export function signOf(amount: number, showSign = false): string {
  if (amount < 0) return "-";
  return showSign && Math.round(amount) > 0 ? "+" : "";
}

export const formatCopper = (amount: number, showSign = false): string =>
  signOf(amount, showSign) +
  coinsOf(amount)
    .map(([, text]) => text)
    .join(" ");

// --- Fights and their logs ---

const two = (number: number): string => `${number}`.padStart(2, "0");

/** A duration, such as "2:05". */
export function formatDurationMs(ms: number): string {
  const seconds = Math.max(0, Math.round(ms / 1000));
  return `${Math.floor(seconds / 60)}:${two(seconds % 60)}`;
}

/** A moment in a fight, such as "42.5s" or "2:05.3". */
export function formatOffsetMs(ms: number): string {
  const tenths = Math.round(ms / 100);
  if (tenths < 600) return `${(tenths / 10).toFixed(1)}s`;
  return `${Math.floor(tenths / 600)}:${((tenths % 600) / 10).toFixed(1).padStart(4, "0")}`;
}

/** Damage and healing, as exact as players need it for comparing. */
export function formatAmount(amount: number): string {
  if (amount >= 1_000_000) return `${(amount / 1_000_000).toFixed(2)}M`;
  if (amount >= 10_000) return `${(amount / 1000).toFixed(1)}k`;
  return formatNumber(Math.round(amount));
}

/** The smallest size is one kilobyte. */
export const formatFileSize = (bytes: number): string => formatBytes(Math.max(bytes, 1024));

const dayForm = { year: "numeric", month: "short", day: "numeric" } as const;
const timeForm = { hour: "2-digit", minute: "2-digit" } as const;

/**
 * Writes "Dec 31, 2026". The date is given in seconds since 1970, or as text in the form of ISO 8601, which means the
 * same day in every time zone.
 */
export function formatDay(when: number | string): string {
  if (typeof when === "number") return when > 0 ? new Date(when * 1000).toLocaleDateString([], dayForm) : "";
  const time = Date.parse(when);
  return Number.isNaN(time) ? when : new Date(time).toLocaleDateString([], { ...dayForm, timeZone: "UTC" });
}

export const formatTime = (milliseconds: number): string =>
  new Date(milliseconds).toLocaleTimeString([], timeForm);

/** Writes the day with its year and the time, for things that may be years old. */
export const formatDayTime = (seconds: number): string =>
  new Date(seconds * 1000).toLocaleString([], { ...dayForm, ...timeForm });

/**
 * When a raid was. Combat logs have the player's own time without a time zone, so the seconds since 1970 count that
 * time as if it was UTC.
 */
const raidForm = { weekday: "short", ...dayForm, timeZone: "UTC" } as const;
export const formatRaidDay = (seconds: number): string =>
  new Date(seconds * 1000).toLocaleDateString([], raidForm);
export const formatRaidTime = (seconds: number): string =>
  new Date(seconds * 1000).toLocaleString([], { ...raidForm, ...timeForm });

/** Writes the day and the time without the year, for things that are new. */
export const formatUnixDateTime = (seconds: number): string =>
  seconds > 0
    ? new Date(seconds * 1000).toLocaleString([], {
        month: "short",
        day: "numeric",
        ...timeForm,
      })
    : "";

/** How long a crafting cooldown still lasts, such as "2d 5h" or "3h 10m". Both times are in seconds since 1970. */
export function cooldownCountdown(readyAt: number, now: number): string {
  const minutes = Math.floor((readyAt - now) / 60);
  if (readyAt <= now) return "Ready!";
  const hours = Math.floor(minutes / 60);
  if (hours >= 24) return `${Math.floor(hours / 24)}d ${hours % 24}h`;
  return hours > 0 ? `${hours}h ${minutes % 60}m` : `${Math.max(minutes, 1)}m`;
}

/** A price with its two largest coins. If it is a lot of gold, only the gold. */
export function formatCopperShort(copper: number): string {
  if (copper <= 0) return "—";
  const gold = Math.floor(copper / 10_000);
  const silver = Math.floor((copper % 10_000) / 100);
  if (gold >= 10) return `${formatNumber(gold)}g`;
  if (gold > 0) return `${gold}g ${silver}s`;
  return silver > 0 ? `${silver}s ${Math.floor(copper % 100)}c` : `${Math.floor(copper)}c`;
}
