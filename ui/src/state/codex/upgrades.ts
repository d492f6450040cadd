import { computed } from "@preact/signals";
import { webApi } from "../../bridge/web";
import { loggedIn, userId } from "../account";
import { answer } from "../answer";
import { serviceFlavor as flavor } from "../clients";
import { forClass, statDeltas, type StatDelta } from "../item-stats";
import { byKey } from "../keyed";
import { gemsFor, itemStatTotals, socketsOf, withoutEnchant } from "../tooltip-stats";
import {
  attributeIn,
  isWeapon,
  mainHand,
  offHand,
  placesOf,
  shirtAndTabard,
  withAttribute,
  type Gear,
} from "../wearing";

// What an item would change for the player's own characters.

interface Equipped extends Gear {
  slot: number;
  itemId: number;
  name: string;
  quality: number;
  itemLevel?: number | null;
  enchantText?: string;
}

export interface OwnCharacter {
  name: string;
  realm: string;
  level: number;
  className: string;
  specName: string;
  equipment?: Equipped[];
}

interface CharacterRow {
  flavor: string;
  realm: string;
  realmSlug?: string;
  name: string;
}

const charactersAtMost = 6;

async function readOwnCharacters(flavor: string): Promise<OwnCharacter[]> {
  const { characters = [] } = await webApi.getMyArmoryCharacters<{ characters?: CharacterRow[] }>();
  const ofFlavor = characters.filter((character) => !flavor || character.flavor === flavor);
  const loads = ofFlavor
    .slice(0, charactersAtMost)
    .map(({ realmSlug, realm, name }) =>
      webApi.getArmoryCharacter<OwnCharacter>(realmSlug || realm, name, flavor).catch(() => null),
    );
  return (await Promise.all(loads))
    .filter((character) => character !== null)
    .map((character) => ({ ...character, equipment: character.equipment?.map(withoutEnchant) }));
}

const known = byKey(() => answer<OwnCharacter[]>([]));
const own = () => known(`${userId.value} ${flavor.value}`);
export const ownCharacters = computed(() => own().value);

/** To be called before an item is opened, too: what they change stands above its other parts, and would move them. */
export function loadOwnCharacters(): void {
  const characters = own();
  if (!loggedIn.value || characters.loading.value) return;
  void characters.ask(() => readOwnCharacters(flavor.value));
}

const changesAtMost = 4;

interface Wearable extends Gear {
  id: number;
  flavor: string;
  itemLevel: number;
}

/** Nobody wears a shirt for what it gives. */
export const upgradePlaces = ({ equipLoc, flavor }: Wearable): number[] =>
  placesOf(equipLoc, flavor).filter((place) => !shirtAndTabard.includes(place));

/** Of two the weaker. With one weapon in use, another is compared with that, and not with a shield or an orb. */
function wornInstead(item: Wearable, equipment: readonly Equipped[]): Equipped | undefined {
  const places = upgradePlaces(item);
  const isForEitherHand = places.includes(mainHand) && places.includes(offHand);
  return equipment
    .filter(
      (worn) => places.includes(worn.slot) && !(isForEitherHand && worn.slot === offHand && !isWeapon(worn)),
    )
    .sort((one, other) => levelOf(one) - levelOf(other))[0];
}

export interface Upgrade {
  /** What the character wears there; of two the weaker. */
  worn: Equipped | undefined;
  verdict: string;
  look: "same" | "better" | "worse" | "even";
  changes: StatDelta[];
}

const levelOf = ({ itemLevel }: Equipped): number => itemLevel ?? 0;

export function upgradeFor(item: Wearable, { className, equipment = [] }: OwnCharacter): Upgrade {
  const worn = wornInstead(item, equipment);
  if (worn?.itemId === item.id) return { worn, verdict: "Equipped", look: "same", changes: [] };

  const totalsOf = (tooltipLines: Gear["tooltipLines"]) =>
    forClass(className, itemStatTotals({ tooltipLines }, item.flavor));
  const seen = withAttribute(item, attributeIn(equipment, item.flavor), item.flavor);
  const { own, count } = socketsOf(seen, item.flavor);
  const { gems } = socketsOf(worn ?? {}, item.flavor);
  const changes = statDeltas(totalsOf(worn?.tooltipLines), totalsOf([...own, ...gemsFor(count, gems)])).slice(
    0,
    changesAtMost,
  );
  if (!worn) return { worn, verdict: "Empty Slot", look: "better", changes };
  const gap = item.itemLevel > 0 ? item.itemLevel - levelOf(worn) : 0;
  if (gap > 0) return { worn, verdict: `+${gap} ilvl`, look: "better", changes };
  if (gap < 0) return { worn, verdict: `${gap} ilvl`, look: "worse", changes };
  return { worn, verdict: "Even ilvl", look: "even", changes };
}
