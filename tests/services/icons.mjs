// Invented icons, because the game's own must not be copied. Each has a shape and a colour that fit its name.

import { Reply } from "./reply.mjs";

const hues = { fire: 14, frost: 205, ice: 200, nature: 130, shadow: 275, holy: 46, arcane: 300, sword: 215, axe: 220, mace: 28,
  helmet: 35, chest: 32, shield: 210, jewelry: 48, fabric: 320, potion: 350, herb: 110, classicon: 225 }; // prettier-ignore

const hueOf = (words) =>
  words.map((word) => hues[word]).find((hue) => hue !== undefined) ??
  [...words.join("")].reduce((sum, letter) => (sum * 31 + letter.charCodeAt(0)) % 360, 7);

/** Each shape is a single line in a square of 24 × 24. */
const shapes = {
  sword: "M17 4h3v3L10 17l-3-3zM5 13l6 6M8 16l-4 4",
  axe: "M6 20L15 7M12 4c4-1 7 2 7 6-3 0-6 0-8-3z",
  hammer: "M4 20l9-9M11 6l7 7 3-3-7-7z",
  dagger: "M20 4l-8 10-2-2zM8 10l6 6M10 14l-6 6",
  bow: "M7 4c9 1 13 5 13 13M7 4l13 13M4 20L17 7M4 20v-4M4 20h4",
  wand: "M4 20L15 9M18 3v5M15.5 5.5h5M20 10v2M11 3v2",
  shield: "M12 3l7 2v6c0 5-3 8-7 10-4-2-7-5-7-10V5z",
  helmet: "M5 19v-7a7 7 0 0 1 14 0v7h-4v-5H9v5zM12 5v5",
  crown: "M4 18V8l4 4 4-7 4 7 4-4v10z",
  chest: "M8 4L4 8l2 4 2-1v9h8v-9l2 1 2-4-4-4c-1 2-7 2-8 0z",
  shoulder: "M4 16c0-6 5-10 9-10 4 0 7 4 7 8-3-2-6-2-8 0s-5 3-8 2z",
  glove: "M8 20v-5l-3-4 2-1 2 2V5h2v5-6h2v6-5h2v6-4h2v8l-2 4v2z",
  boot: "M8 4h6v9l6 3v4H8z",
  pants: "M7 4h10l1 16h-4l-2-10-2 10H6z",
  cape: "M9 4h6l4 16c-4-2-10-2-14 0z",
  belt: "M3 10h18v5H3zM10 8h5v9h-5z",
  bracer: "M7 6c3 2 7 2 10 0v12c-3-2-7-2-10 0zM7 12c3 2 7 2 10 0",
  ring: "M12 21a6 6 0 1 0 0-12 6 6 0 0 0 0 12zM9 8l1-4h4l1 4",
  amulet: "M5 4c1 6 4 9 7 9s6-3 7-9M12 13l3 4-3 4-3-4z",
  gem: "M8 5h8l4 5-8 10L4 10zM4 10h16M12 20L9 10l3-5 3 5z",
  potion: "M9 4h6M11 4v5l-5 8c-1 2 0 3 2 3h8c2 0 3-1 2-3l-5-8V4M8 15h8",
  leaf: "M5 19C5 9 11 5 20 4c0 9-4 15-13 15M4 21c2-6 5-9 10-11",
  ore: "M4 17l3-7 5-3 6 4 2 6-4 3H8zM7 10l5 4 6-3M12 14v6",
  ingot: "M4 17l3-8h10l3 8zM7 9l3 8",
  cloth: "M6 6c4-2 8-2 12 0v12c-4-2-8-2-12 0zM6 10c4-2 8-2 12 0M6 14c4-2 8-2 12 0",
  bag: "M8 8c-4 4-5 12 4 12s8-8 4-12zM8 8c0-5 8-5 8 0",
  food: "M6 18c-3-6 2-12 8-12 4 0 5 4 3 7-3 5-7 6-11 5zM17 6l3-2",
  book: "M5 5h6l1 1 1-1h6v13h-6l-1 1-1-1H5zM12 6v13",
  flame: "M12 3c1 5 6 6 6 12a6 6 0 0 1-12 0c0-3 2-4 2-7 2 1 3 2 3 4 1-2 1-5 1-9z",
  frost: "M12 3v18M4 7.5l16 9M20 7.5l-16 9M9 4l3 3 3-3M9 20l3-3 3 3",
  moon: "M18 15A8 8 0 1 1 10 4a7 7 0 0 0 8 11z",
  sun: "M12 8a4 4 0 1 0 0 8 4 4 0 0 0 0-8zM12 2v3M12 19v3M2 12h3M19 12h3M5 5l2 2M17 17l2 2M19 5l-2 2M7 17l-2 2",
  star: "M12 3l2.6 6 6.4.5-5 4.2 1.6 6.3-5.6-3.4L6.4 20 8 13.7 3 9.5 9.4 9z",
  bolt: "M13 3L6 13h5l-1 8 8-11h-5z",
  paw: "M12 12c3 0 5 3 5 5s-2 3-5 2c-3 1-5 0-5-2s2-5 5-5zM6 10v1M10 6v1.5M14 6v1.5M18 10v1",
  eye: "M3 12c4-6 14-6 18 0-4 6-14 6-18 0zM12 9.5a2.5 2.5 0 1 0 0 5 2.5 2.5 0 0 0 0-5z",
  box: "M5 8l7-4 7 4v8l-7 4-7-4zM5 8l7 4 7-4M12 12v8",
};

/** The first row whose words occur in the icon's name gives the shape. */
const shapeOf = [
  [/sword|warrior|parry|strike|slam|cleave/, "sword"], [/axe/, "axe"], [/mace|hammer|paladin|engineering|blacksmith/, "hammer"],
  [/shortblade|dagger|rogue|backstab|eviscerate/, "dagger"], [/bow|ammo|hunter|shot|rifle/, "bow"], [/wand|staff/, "wand"],
  [/shield|defend|guard/, "shield"], [/helm/, "helmet"], [/crown/, "crown"], [/chest|shirt|tabard|armorkit/, "chest"],
  [/shoulder/, "shoulder"], [/gauntlet|glove/, "glove"], [/boot|sprint/, "boot"], [/pants/, "pants"], [/cape|cloak/, "cape"],
  [/belt/, "belt"], [/bracer/, "bracer"], [/ring/, "ring"], [/amulet|necklace/, "amulet"], [/talisman|gem|orb|crystal|pearl/, "gem"],
  [/potion|drink|alchemy|poison/, "potion"], [/herb|root|flower|leaf|nature|druid|plant/, "leaf"], [/ore|stone|rock/, "ore"],
  [/ingot|coin/, "ingot"], [/fabric|tailoring|bandage/, "cloth"], [/bag/, "bag"], [/food|meat|fish/, "food"],
  [/book|scroll|tablet|note|letter|map/, "book"], [/fire|flame|burn|warlock/, "flame"], [/frost|ice|cold|mage/, "frost"],
  [/shadow|night|fear/, "moon"], [/holy|heal|light|priest/, "sun"], [/lightning|thunder|shaman|storm/, "bolt"],
  [/arcane|magic|star/, "star"], [/bear|cat|wolf|pet|beast|claw|mount|creature/, "paw"], [/eye|vision/, "eye"],
]; // prettier-ignore

function tile(name) {
  const words = name.replace(/\.\w+$/, "").split(/[_-]/);
  const hue = hueOf(words);
  const [, shape = "box"] = shapeOf.find(([rule]) => rule.test(name)) ?? [];
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24"><defs><radialGradient id="g" cx=".35" cy=".3">
<stop offset="0" stop-color="hsl(${hue} 60% 48%)"/><stop offset="1" stop-color="hsl(${hue} 55% 14%)"/></radialGradient></defs>
<rect width="24" height="24" fill="url(#g)"/><path d="${shapes[shape]}" transform="translate(2.4 2.4) scale(.8)" fill="#fff3"
stroke="#fffd" stroke-width="1.6" stroke-linecap="round" stroke-linejoin="round"/></svg>`;
}

export const iconRoutes = {
  "GET /api/v1/db/icon/:name": ({ params }) => {
    const name = params.name.replace(/[^a-z0-9_.-]/gi, "");
    return new Reply(200, tile(name), { "Content-Type": "image/svg+xml" });
  },
};
