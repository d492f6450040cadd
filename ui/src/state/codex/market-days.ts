import { signal } from "@preact/signals";
import { readStored, store } from "../../bridge/storage";

export const marketPeriods = [7, 14, 30] as const;
type MarketDays = (typeof marketPeriods)[number];

const cookie = "tw_market_days";

export const parseMarketDays = (text: string): MarketDays | undefined =>
  marketPeriods.find((days) => `${days}` === text.trim().toLowerCase().replace(/d$/, ""));

function decoded(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

function storedDays(): MarketDays | undefined {
  const kept = readStored(cookie);
  if (kept) return parseMarketDays(kept);
  const pairs = document.cookie.split(";").map((pair) => pair.trim().split("="));
  const [, value = ""] = pairs.find(([name]) => name === cookie) ?? [];
  return parseMarketDays(decoded(value));
}

/**
 * The number of days for which prices are shown. In a browser it is stored in a cookie, so that the web site's other
 * pages know it, too. The window has no cookies, so there the page stores it.
 */
export const marketDays = signal<MarketDays>(storedDays() ?? 7);

export function chooseMarketDays(days: MarketDays): void {
  marketDays.value = days;
  const secure = location.protocol === "https:" ? "; Secure" : "";
  document.cookie = `${cookie}=${days}; path=/; Max-Age=31536000; SameSite=Lax${secure}`;
  if (!document.cookie.includes(`${cookie}=${days}`)) store(cookie, `${days}`);
}
