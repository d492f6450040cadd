// Plain tiles in place of the game's icons, which nobody may carry around: each in the colour of what it stands for.

import { Reply } from "./reply.mjs";

const hues = { fire: 14, frost: 205, ice: 200, nature: 130, shadow: 275, holy: 46, arcane: 300, sword: 215, axe: 220, mace: 28,
  helmet: 35, chest: 32, shield: 210, jewelry: 48, fabric: 320, potion: 350, herb: 110, classicon: 225 }; // prettier-ignore

const hueOf = (words) =>
  words.map((word) => hues[word]).find((hue) => hue !== undefined) ??
  [...words.join("")].reduce((sum, letter) => (sum * 31 + letter.charCodeAt(0)) % 360, 7);

function tile(name) {
  const words = name.replace(/\.\w+$/, "").split(/[_-]/);
  const told =
    words.filter((word) => !/^(inv|spell|ability|misc|trade|classicon|\d*)$/.test(word)).at(-1) ?? "?";
  const hue = hueOf(words);
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 56 56"><defs><radialGradient id="g" cx=".35" cy=".3">
<stop offset="0" stop-color="hsl(${hue} 60% 52%)"/><stop offset="1" stop-color="hsl(${hue} 55% 16%)"/></radialGradient></defs>
<rect width="56" height="56" fill="url(#g)"/><text x="28" y="37" font-family="serif" font-weight="bold" font-size="25"
fill="#fffc" text-anchor="middle">${told[0].toUpperCase()}${told[1] ?? ""}</text></svg>`;
}

export const iconRoutes = {
  "GET /api/v1/db/icon/:name": ({ params }) => {
    const name = params.name.replace(/[^a-z0-9_.-]/gi, "");
    return new Reply(200, tile(name), { "Content-Type": "image/svg+xml" });
  },
};
