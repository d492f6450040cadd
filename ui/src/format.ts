import type { Provider } from "./bridge/records";

/** "6,900": the same on every machine, as the interface writes "53.6k" and "12.5%" everywhere, too. */
export const formatNumber = (number: number): string => number.toLocaleString("en-US");

export function countLabel(count: number, word: string, plural = `${word}s`): string {
  return `${formatNumber(count)} ${count === 1 ? word : plural}`;
}

/** "1 item, 3 quests and 2 NPCs": what there is none of is left out. */
export const countsOf = (...counts: [count: number, word: string][]): string =>
  new Intl.ListFormat("en-GB").format(
    counts.filter(([count]) => count > 0).map(([count, word]) => countLabel(count, word)),
  );

/** Several sentences as one text. Some come with their full stop, others without. */
export const sentences = (...told: string[]): string =>
  told
    .filter(Boolean)
    .join(". ")
    .replace(/([.!?…])\. /g, "$1 ");

/** Names the first three, and how many more there are. */
export function firstNames(things: { name: string }[]): string {
  const names = things.slice(0, 3).map(({ name }) => name);
  return `${names.join(", ")}${things.length > 3 ? ` +${things.length - 3} more` : ""}`;
}

/** Every catalogue, as a row in a list and the settings call it. */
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

/** How long ago a date was. Some catalogues write it as text, some as "ms:" and milliseconds since 1970. */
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

/** The game's versions as players know them, of a text such as "120105, 11509" from an add-on's folder. */
export const gameVersions = (text: string | null): string[] =>
  (text?.split(/[\s,]+/) ?? []).filter(Boolean).map((version) => {
    const number = /^\d{5,6}$/.test(version) && Number(version);
    return number ? [number / 10_000, (number / 100) % 100, number % 100].map(Math.floor).join(".") : version;
  });

const squeezed = (text: string): string => text.toLowerCase().replace(/[\s#_-]/g, "");

/**
 * A version without the add-on's name or folder, which many authors write before it: "Bartender4-4.17.2". Where the
 * version has it too, its archive has it twice: "Details-Details.20260721".
 */
export function bareVersion(version: string | null, names: readonly string[]): string {
  const whole = displayVersion(version);
  // Strangers write versions: each run of separators is looked at once, however long it is.
  const gap = /(?<![\s_-])(?:[\s_-]+|(?<=[a-z])\.)(?=[v#]?\d)/i.exec(whole);
  const before = squeezed(whole.slice(0, gap?.index));
  const number = gap ? whole.slice(gap.index + gap[0].length) : "";
  const isName = (name: string) => [name, name + name].some((text) => squeezed(text) === before);
  return names.some(isName) ? number : whole;
}

/** "WeakAuras (5.21.2)", also where the version is written as "WeakAuras-5.21.2". */
export function withVersion(name: string, version: string | null): string {
  const number = bareVersion(version, [name]);
  return number ? `${name} (${number})` : name;
}

/** The two letters that stand where an add-on has no picture. */
export const initials = (name: string): string => name.slice(0, 2).toUpperCase();

/** The colour below them: the same name always has the same, as an angle on the colour wheel. */
export function hueOf(name: string): number {
  let hash = 0;
  for (const letter of name) hash = (hash * 31 + letter.codePointAt(0)!) % 360;
  return hash;
}

/** A line of Markdown without its marks, for places that show one line of text. */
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

/** The levels that something has, where they are known. */
export const levelRange = (least: number, most = least): string =>
  most <= 0 ? "" : least > 0 && least !== most ? `${least}–${most}` : `${most}`;

// --- Texts for the game's chat ---

/** A part of one line. Names are written by strangers, and a line break would begin a command of its own. */
export const chatText = (text = ""): string =>
  text.replace(/[\u0000-\u001f\u007f\u2028\u2029]+/g, " ").trim();

/** Writes an item as a link into the game's chat. There a bar is written by its number. */
export function itemLinkCommand({ id, name }: { id: number; name: string }): string {
  const bar = "\\124";
  const quoted = chatText(name).replace(/[\\"]/g, "\\$&");
  const link = `${bar}cffffffff${bar}Hitem:${Math.max(0, Math.trunc(id))}:0:0:0${bar}h[${quoted}]${bar}h${bar}r`;
  return `/run DEFAULT_CHAT_FRAME:AddMessage("${link}")`;
}

// --- The game's money, in whole copper ---

type Coin = "gold" | "silver" | "copper";

/** The amount by its coins. Next to gold the copper is not told, and nothing at all is "0c". */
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

/** How long something took: "2:05". */
export function formatDurationMs(ms: number): string {
  const seconds = Math.max(0, Math.round(ms / 1000));
  return `${Math.floor(seconds / 60)}:${two(seconds % 60)}`;
}

/** When something happened in a fight: "42.5s", "2:05.3". */
export function formatOffsetMs(ms: number): string {
  const tenths = Math.round(ms / 100);
  if (tenths < 600) return `${(tenths / 10).toFixed(1)}s`;
  return `${Math.floor(tenths / 600)}:${((tenths % 600) / 10).toFixed(1).padStart(4, "0")}`;
}

/** Damage and healing, as precisely as a player compares them. */
export function formatAmount(amount: number): string {
  if (amount >= 1_000_000) return `${(amount / 1_000_000).toFixed(2)}M`;
  if (amount >= 10_000) return `${(amount / 1000).toFixed(1)}k`;
  return formatNumber(Math.round(amount));
}

/** Even the smallest file has a kilobyte. */
export const formatFileSize = (bytes: number): string => formatBytes(Math.max(bytes, 1024));

const dayForm = { year: "numeric", month: "short", day: "numeric" } as const;
const timeForm = { hour: "2-digit", minute: "2-digit" } as const;

/** "Dec 31, 2026", of seconds since 1970 or of a day as ISO 8601 writes it, which is the same day everywhere. */
export function formatDay(when: number | string): string {
  if (typeof when === "number") return when > 0 ? new Date(when * 1000).toLocaleDateString([], dayForm) : "";
  const time = Date.parse(when);
  return Number.isNaN(time) ? when : new Date(time).toLocaleDateString([], { ...dayForm, timeZone: "UTC" });
}

/** The same with the time, of what may be kept for years. */
export const formatDayTime = (seconds: number): string =>
  new Date(seconds * 1000).toLocaleString([], { ...dayForm, ...timeForm });

/** The same without the year, of what is new. */
export const formatUnixDateTime = (seconds: number): string =>
  seconds > 0
    ? new Date(seconds * 1000).toLocaleString([], {
        month: "short",
        day: "numeric",
        ...timeForm,
      })
    : "";

/** How long a trade skill still takes: "2d 5h", "3h 10m". Both times are in seconds since 1970. */
export function cooldownCountdown(readyAt: number, now: number): string {
  const minutes = Math.floor((readyAt - now) / 60);
  if (readyAt <= now) return "Ready!";
  const hours = Math.floor(minutes / 60);
  if (hours >= 24) return `${Math.floor(hours / 24)}d ${hours % 24}h`;
  return hours > 0 ? `${hours}h ${minutes % 60}m` : `${Math.max(minutes, 1)}m`;
}

/** A price by its two largest coins; much gold is told alone. */
export function formatCopperShort(copper: number): string {
  if (copper <= 0) return "—";
  const gold = Math.floor(copper / 10_000);
  const silver = Math.floor((copper % 10_000) / 100);
  if (gold >= 10) return `${formatNumber(gold)}g`;
  if (gold > 0) return `${gold}g ${silver}s`;
  return silver > 0 ? `${silver}s ${Math.floor(copper % 100)}c` : `${Math.floor(copper)}c`;
}
