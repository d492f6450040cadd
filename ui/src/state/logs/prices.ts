import { desktopApi } from "../../bridge/desktop";
import { gameOf } from "../../bridge/flavors";
import { webApi } from "../../bridge/web";
import { answer } from "../answer";

interface Realm {
  flavor: string;
  region: string;
  ruleset: string;
  realm: string;
}

interface Item {
  id: number;
  name?: string;
  c: number;
}

export interface Prices {
  /** Somebody scanned an auction house of this flavor, though perhaps not the raid's. */
  isScanned: boolean;
  /** Whose auction house it is; empty where none is known. */
  source: string;
  /** By name in lower case, in copper. */
  copper: Map<string, number>;
}

const none: Prices = { isScanned: false, source: "", copper: new Map() };
const plain = (text: string): string => text.trim().toLowerCase();
const withoutBlanks = (name: string): string => name.replace(/[\s-]/g, "");

/**
 * Whether this is the market of a log's realm. Logs write "Sylvanas-EU", older ones "Sylvanas", and WoW Forever
 * "PvE-EU", or "Normal-EU" for the same; a market's realm ends in its faction.
 */
export function isMarketOf(realmName: string, { region, ruleset, realm }: Realm): boolean {
  const [, name = "", where] = /^(.*?)(?:-(us|eu|kr|tw|cn))?$/.exec(plain(realmName))!;
  const own = name === "normal" ? "pve" : withoutBlanks(name);
  const names = [plain(realm).replace(/-(alliance|horde|neutral)$/, ""), plain(ruleset)].map(withoutBlanks);
  return (!where || where === plain(region)) && names.includes(own);
}

/** What consumables cost where the raid is at home. */
export const prices = answer<Prices>(none);

export const loadPrices = (flavor: string, realmName: string) =>
  prices.ask(async () => {
    const realms = await webApi.listRealms<Realm>(flavor);
    const own = realms.find((realm) => isMarketOf(realmName, realm));
    if (!own) return { ...none, isScanned: realms.length > 0 };
    const [items, catalogue] = await Promise.all([
      webApi.getRealmMarket<Item>({ ...own, days: 7 }),
      desktopApi.getMarketCatalog(gameOf(flavor) ?? null),
    ]);
    const names = new Map(catalogue.map(({ itemId, name }) => [itemId, name]));
    const { region, ruleset, realm } = own;
    return {
      isScanned: true,
      source: `${ruleset && ruleset !== "default" ? ruleset : realm} (${region.toUpperCase()})`,
      copper: new Map(
        items.filter(({ c }) => c > 0).map(({ id, name, c }) => [plain(name ?? names.get(id) ?? ""), c]),
      ),
    };
  });

/** Of a consumable. Some are only known by what they give, such as the Flask of Supreme Power. */
export function priceOf(name: string): number {
  const given = plain(name);
  const names = [given, `flask of ${given}`, `elixir of ${given}`, `${given} potion`];
  return names.map((item) => prices.value.copper.get(item)).find(Boolean) ?? 0;
}
