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
  takenOffFor,
  withAttribute,
  type Gear,
} from "../wearing";

// Calculates how an item would improve the player's own characters.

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

/**
 * Must also be called before an item is opened. The result is shown at the top of its page, and would move everything
 * below it if it came late.
 */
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

/** Shirts have no useful statistics. */
export const upgradePlaces = ({ equipLoc, flavor }: Wearable): number[] =>
  placesOf(equipLoc, flavor).filter((place) => !shirtAndTabard.includes(place));

/**
 * The worn item that the new one would replace. Of two rings, trinkets or weapons it is the one with the lower level. A
 * one-handed weapon does not replace the shield or orb in the other hand.
 */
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
  /** The items that the character has to take off. For a staff, these are the items in both hands. */
  takenOff: Equipped[];
  verdict: string;
  look: "same" | "better" | "worse" | "even";
  changes: StatDelta[];
}

const levelOf = ({ itemLevel }: Equipped): number => itemLevel ?? 0;

export function upgradeFor(item: Wearable, { className, level, equipment = [] }: OwnCharacter): Upgrade {
  const { flavor } = item;
  const worn = wornInstead(item, equipment);
  if (worn?.itemId === item.id) return { takenOff: [worn], verdict: "Equipped", look: "same", changes: [] };

  const place = worn?.slot ?? upgradePlaces(item)[0]!;
  const other = takenOffFor({ className, level, flavor }, item, place, equipment);
  const takenOff = [worn, other].filter((one) => one !== undefined);
  const totalsOf = (tooltipLines: string[]) => forClass(className, itemStatTotals({ tooltipLines }, flavor));
  const seen = withAttribute(item, attributeIn(equipment, flavor), flavor);
  const { own, count } = socketsOf(seen, flavor);
  const { gems } = socketsOf(worn ?? {}, flavor);
  const changes = statDeltas(
    totalsOf(takenOff.flatMap(({ tooltipLines }) => tooltipLines ?? [])),
    totalsOf([...own, ...gemsFor(count, gems)]),
  ).slice(0, changesAtMost);
  if (takenOff.length === 0) return { takenOff, verdict: "Empty Slot", look: "better", changes };
  const gap = item.itemLevel > 0 ? item.itemLevel - Math.max(...takenOff.map(levelOf)) : 0;
  if (gap > 0) return { takenOff, verdict: `+${gap} ilvl`, look: "better", changes };
  if (gap < 0) return { takenOff, verdict: `${gap} ilvl`, look: "worse", changes };
  return { takenOff, verdict: "Even ilvl", look: "even", changes };
}
