import { signal } from "@preact/signals";
import type { DayPrices } from "../../bridge/codex";
import { desktopApi } from "../../bridge/desktop";
import { webApi } from "../../bridge/web";
import { selected, serviceFlavor as flavor } from "../clients";
import { runWithConcurrency } from "../work";

export interface Realm {
  flavor: string;
  region?: string;
  realm: string;
  ruleset: string;
}

/** An item on one realm's market. */
export interface RealmItem {
  id: number;
  name: string;
  quality: number;
  icon: string;
  itemLevel: number;
  typeLabel: string;
  subtypeLabel: string;
  /** The latest buyout in copper. */
  c?: number;
  /** How many are posted. */
  q?: number;
  candles?: DayPrices[];
}

const defaultRegion = "us";
const regionOf = ({ region }: Realm): string => (region || defaultRegion).toLowerCase();

export const realmKey = ({ realm, ruleset }: Realm): string => `${realm}|${ruleset}`;

/** Where the player is at home. */
async function readRegion(): Promise<string> {
  const client = selected.value;
  return client ? desktopApi.readMarketRegion(client).catch(() => defaultRegion) : defaultRegion;
}

/** The realms of the player's region, or all where it has none. */
export async function readRealms(): Promise<Realm[]> {
  const [region, all] = await Promise.all([readRegion(), webApi.listRealms<Realm>()]);
  const ofFlavor = all.filter((realm) => realm.flavor === flavor.value);
  const near = ofFlavor.filter((realm) => regionOf(realm) === region);
  return near.length > 0 ? near : ofFlavor;
}

/** The player's choice, for every list. */
export const chosenRealm = signal("");

const pricesAtMost = 40;

/** What the first items cost on a realm, by their ids. */
export async function readPrices(
  realm: Realm,
  itemIds: readonly number[],
  days: number,
): Promise<Map<number, RealmItem>> {
  const prices = new Map<number, RealmItem>();
  const where = { flavor: realm.flavor, region: regionOf(realm), ruleset: realm.ruleset, realm: realm.realm };
  await runWithConcurrency(itemIds.slice(0, pricesAtMost), 8, async (id) => {
    const wanted = { ...where, days, limit: 1, q: `#${id}` };
    const found = await webApi.getRealmMarket<RealmItem>(wanted).catch(() => []);
    const item = found.find((one) => one.id === id);
    if (item) prices.set(id, item);
  });
  return prices;
}
