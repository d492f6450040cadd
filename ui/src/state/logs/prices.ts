import { webApi } from "../../bridge/web";
import { answer } from "../answer";

interface Realm {
  flavor: string;
  region: string;
  ruleset: string;
  realm: string;
}

interface Item {
  name: string;
  c: number;
}

export interface Prices {
  /** Whose auction house it is; empty where none is known. */
  source: string;
  /** By name in lower case, in copper. */
  copper: Map<string, number>;
}

const none: Prices = { source: "", copper: new Map() };
const plain = (text: string): string => text.trim().toLowerCase();

/** What consumables cost where the raid is at home. */
export const prices = answer<Prices>(none);

export const loadPrices = (flavor: string, realmName: string) =>
  prices.ask(async () => {
    const realms = await webApi.listRealms<Realm>(flavor);
    const own = realms.find(({ realm, ruleset }) => [realm, ruleset].map(plain).includes(plain(realmName)));
    const realm = own ?? realms[0];
    if (!realm) return none;
    const items = await webApi.getRealmMarket<Item>({ ...realm, days: 7 });
    return {
      source: `${realm.ruleset || realm.realm} (${realm.region.toUpperCase()})`,
      copper: new Map(items.filter(({ c }) => c > 0).map(({ name, c }) => [plain(name), c])),
    };
  });

export const priceOf = (name: string): number => prices.value.copper.get(plain(name)) ?? 0;
