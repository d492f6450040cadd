import { computed } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import { type ByGame, flavorInfo, gameOf } from "../../bridge/flavors";
import type { Game, PlayerSummary } from "../../bridge/records";
import { webApi } from "../../bridge/web";
import { answer } from "../answer";
import { snapshot } from "../market/prices";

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
  /** The days on which players saw the item, the oldest first. Each begins with its date. */
  candles?: readonly (readonly [string, ...number[]])[];
}

interface Offer {
  copper: number;
  /** The beginning of the day on which the price was seen, if it is known. */
  seenAt: number | null;
  isOld: boolean;
}

export interface Prices {
  /** The realm whose prices are used, or the reason why there are none. */
  source: string;
  reason: string;
  /** The keys are the items' numbers and their names in lower case. */
  offers: ReadonlyMap<number | string, Offer>;
}

const none = (reason: string): Prices => ({ source: "", reason, offers: new Map() });
const plain = (text: string): string => text.trim().toLowerCase();
const withoutBlanks = (name: string): string => name.replace(/[\s-]/g, "");

/**
 * Whether a market belongs to a log's realm. Logs write "Sylvanas-EU" and older ones "Sylvanas". WoW Forever writes
 * "PvE-EU" or "Normal-EU", which mean the same. The name of a market ends with the faction.
 */
export function isMarketOf(realmName: string, { region, ruleset, realm }: Realm): boolean {
  const [, name = "", where] = /^(.*?)(?:-(us|eu|kr|tw|cn))?$/.exec(plain(realmName))!;
  const own = name === "normal" ? "pve" : withoutBlanks(name);
  const names = [withoutSide(realm), plain(ruleset)].map(withoutBlanks);
  return (!where || where === plain(region)) && names.includes(own);
}

export type Side = "alliance" | "horde";

const withoutSide = (realm: string) => plain(realm).replace(/-(alliance|horde|neutral)$/, "");
const sideOfMarket = (realm: string) => /-(alliance|horde)$/.exec(plain(realm))?.[1] as Side | undefined;

/** Before Burning Crusade, each faction had one class that the other did not have. */
const classesOfSides: ByGame<Readonly<Record<string, Side>>> = {
  retail: {},
  mists: {},
  burning_crusade: {},
  era: { Paladin: "alliance", Shaman: "horde" },
  forever: {},
};
/** Shamans of the two factions have different names for the same spell. */
const hasteOfSides: Readonly<Record<number, Side>> = { 32182: "alliance", 2825: "horde" };

/** The faction of a raid, if its players' classes or spells show it. */
export function sideOf(game: Game | undefined, players: readonly PlayerSummary[]): Side | undefined {
  const told = players.flatMap(({ className, buffs = [] }) => [
    game && classesOfSides[game][className],
    ...buffs.map(({ spellId }) => hasteOfSides[spellId]),
  ]);
  return told.find(Boolean);
}

/**
 * The market for a raid on this realm. If the players do not show their faction, and the player's own market is on the
 * same realm, that one is used.
 */
export function marketOfSide<Market extends Pick<Realm, "realm">>(
  markets: readonly Market[],
  side: Side | undefined,
  played: string,
): Market | undefined {
  const isPlayedHere = markets.some(({ realm }) => withoutSide(realm) === withoutSide(played));
  const own = side ?? (isPlayedHere ? sideOfMarket(played) : undefined);
  // Goblins have a third market, which hardly anybody uses.
  const ofSides = markets.filter(({ realm }) => !plain(realm).endsWith("-neutral"));
  const possible = ofSides.filter(({ realm }) => !own || (sideOfMarket(realm) ?? own) === own);
  const isOneSide = new Set(possible.map(({ realm }) => sideOfMarket(realm))).size === 1;
  return isOneSide ? possible[0] : undefined;
}

/** The market of the player's own realm. Empty until it is known. */
export const playedMarket = computed(() => snapshot.value?.missingRealm ?? snapshot.value?.activeRealm ?? "");

/** The prices of consumables on the raid's realm. */
export const prices = answer<Prices>(none(""));

export const loadPrices = (flavor: string, realmName: string, side: Side | undefined, played: string) =>
  prices.ask(async () => {
    const realms = await webApi.listRealms<Realm>(flavor);
    const markets = realms.filter((realm) => isMarketOf(realmName, realm));
    // In Retail, both factions share one auction house.
    const isShared = gameOf(flavor) === "retail";
    const own = isShared ? markets[0] : marketOfSide(markets, side, played);
    if (realms.length === 0) return none("No Market AH scan indexed for this flavor yet");
    if (!own && markets.length > 1 && !side)
      return none("No prices: the log does not tell whether this raid is Alliance or Horde");
    if (!own) return none("No Market AH scan indexed for this realm yet");
    const [items, catalogue] = await Promise.all([
      webApi.getRealmMarket<Item>({ ...own, days: 7 }),
      desktopApi.getMarketCatalog(gameOf(flavor) ? flavorInfo(flavor).id : null),
    ]);
    const names = new Map(catalogue.map(({ itemId, name }) => [itemId, name]));
    const { region, ruleset, realm } = own;
    return {
      reason: "",
      source: `${ruleset && ruleset !== "default" ? ruleset : realm} (${region.toUpperCase()})`,
      offers: new Map(
        items
          .filter(({ c }) => c > 0)
          .flatMap(({ id, name, c, candles }): [number | string, Offer][] => {
            const seenAt = Date.parse(candles?.at(-1)?.[0] ?? "") / 1000 || null;
            const offer = { copper: c, seenAt, isOld: (seenAt ?? 0) + 3 * 86_400 < Date.now() / 1000 };
            return [
              [id, offer],
              [plain(name ?? names.get(id) ?? ""), offer],
            ];
          }),
      ),
    };
  });

/** The price of a consumable, if there is one. If its item is not known, the name may be that of its effect. */
export function offerOf(name: string, itemId: number): Offer | undefined {
  const given = plain(name);
  const items = [itemId, given, `flask of ${given}`, `elixir of ${given}`, `${given} potion`];
  return items.map((item) => prices.value.offers.get(item)).find(Boolean);
}
