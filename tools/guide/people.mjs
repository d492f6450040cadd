// For whom a quest or a step is. A crowd is a set of the ten pairs of race and start, as bits; classes stand beside it.
export const races = ["tauren", "orc", "troll", "undead", "skyborne"];
export const starts = ["tauren", "durotar"];
export const classesOf = {
  tauren: ["druid", "hunter", "shaman", "warrior"],
  orc: ["hunter", "mage", "rogue", "shaman", "warlock", "warrior"],
  troll: ["hunter", "mage", "priest", "rogue", "shaman", "warlock", "warrior"],
  undead: ["mage", "paladin", "priest", "rogue", "warlock", "warrior"],
  skyborne: ["druid", "hunter", "mage", "rogue", "shaman", "warrior"],
};
const legOf = { tauren: "mulgore", durotar: "durotar" };

export const pairs = races.flatMap((race) => starts.map((start) => ({ race, start })));
export const everyone = (1 << pairs.length) - 1;
export const crowd = (fits) => pairs.reduce((bits, pair, i) => (fits(pair) ? bits | (1 << i) : bits), 0);
export const members = (bits) => pairs.filter((_, i) => bits & (1 << i));

// The shortest audience that means the crowd and the classes, or all but some classes; none for everyone.
export function audience(bits, classes = null, excludeClasses = []) {
  const startsOf = new Map();
  for (const race of races) {
    const own = starts.filter((start) => members(bits).some((pair) => pair.race === race && pair.start === start));
    if (own.length) startsOf.set(own.join(), [...(startsOf.get(own.join()) ?? []), race]);
  }
  const parts = [...startsOf].map(([own, some]) => ({
    ...(own.includes(",") ? {} : { legs: [legOf[own]] }),
    ...(some.length === races.length ? {} : { races: some }),
    ...(classes ? { classes } : {}),
    ...(excludeClasses.length ? { excludeClasses } : {}),
  }));
  if (parts.length > 1) return { anyOf: parts };
  return Object.keys(parts[0]).length ? parts[0] : undefined;
}
