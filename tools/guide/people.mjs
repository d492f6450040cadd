// The players that a quest or step is for. A crowd is a set of the ten pairs of race and start, stored as bits. Classes
// are stored separately.
export const races = ["tauren", "orc", "troll", "undead", "skyborne"];
export const starts = ["tauren", "durotar"];
export const classesOf = {
  tauren: ["druid", "hunter", "shaman", "warrior"],
  orc: ["hunter", "mage", "rogue", "shaman", "warlock", "warrior"],
  troll: ["hunter", "mage", "priest", "rogue", "shaman", "warlock", "warrior"],
  undead: ["mage", "paladin", "priest", "rogue", "warlock", "warrior"],
  skyborne: ["druid", "hunter", "mage", "rogue", "shaman", "warrior"],
};
export const classes = [...new Set(Object.values(classesOf).flat())];
const legOf = { tauren: "mulgore", durotar: "durotar" };

export const pairs = races.flatMap((race) => starts.map((start) => ({ race, start })));
export const everyone = (1 << pairs.length) - 1;
export const crowd = (fits) => pairs.reduce((bits, pair, i) => (fits(pair) ? bits | (1 << i) : bits), 0);
const indicesOf = Array.from({ length: everyone + 1 }, (_, bits) =>
  [...pairs.keys()].filter((i) => bits & (1 << i)),
);
export const indices = (bits) => indicesOf[bits];
export const crowdOf = (some) => some.reduce((sum, i) => sum | (1 << i), 0);
export const members = (bits) => indices(bits).map((i) => pairs[i]);
export const playing = (bits, name) => crowd((pair) => classesOf[pair.race].includes(name)) & bits;

// The text form of a crowd: "orc troll/durotar" means all orcs, and those trolls who start in Durotar.
export const nameCrowd = (bits) =>
  races
    .flatMap((race) => {
      const own = members(bits).filter((pair) => pair.race === race);
      return own.length === starts.length ? [race] : own.map(({ start }) => `${race}/${start}`);
    })
    .join(" ");
export function readCrowd(text) {
  const names = text.split(" ");
  return crowd(({ race, start }) => names.includes(race) || names.includes(`${race}/${start}`));
}

// A map from keys to crowds.
export class Crowds extends Map {
  of(key) {
    return this.get(key) ?? 0;
  }

  add(key, bits) {
    this.set(key, this.of(key) | bits);
  }

  // The keys whose crowds contain this whole crowd.
  sharedBy(bits) {
    return new Set([...this].filter(([, held]) => (held & bits) === bits).map(([key]) => key));
  }
}

// The shortest audience that contains exactly these characters. Undefined if it is for everyone.
export function audience(characters) {
  const crowds = new Crowds(); // class -> its crowd
  for (const { name, pair } of characters) crowds.add(name, 1 << pair);
  const parts = [];
  while (crowds.size) {
    const all = [...crowds.values()].reduce((sum, bits) => sum | bits, 0);
    const named = (bits) => [...crowds.keys()].filter((name) => crowds.of(name) === playing(bits, name));
    const bits = named(all).length ? all : [...crowds.values()][0];
    const some = named(bits);
    for (const name of some) crowds.delete(name);
    parts.push(...partsOf(bits, some));
  }
  if (parts.length > 1) return { anyOf: parts };
  return Object.keys(parts[0]).length ? parts[0] : undefined;
}

function partsOf(bits, names) {
  const startsOf = new Map();
  for (const race of races) {
    const own = members(bits)
      .filter((pair) => pair.race === race)
      .map((pair) => pair.start);
    if (own.length) startsOf.set(own.join(), [...(startsOf.get(own.join()) ?? []), race]);
  }
  const others = classes.filter((name) => playing(bits, name) && !names.includes(name));
  const few = others.length >= names.length;
  const chosen = !others.length ? {} : few ? { classes: names } : { excludeClasses: others };
  const isEvery = (some) =>
    races.every(
      (race) => some.includes(race) || (few && !classesOf[race].some((name) => names.includes(name))),
    );
  return [...startsOf].map(([own, some]) => ({
    ...(own.includes(",") ? {} : { legs: [legOf[own]] }),
    ...(isEvery(some) ? {} : { races: some }),
    ...chosen,
  }));
}
