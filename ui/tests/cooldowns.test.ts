import { expect, test } from "vitest";
import type { TradeskillCharacter, TradeskillCooldown } from "../src/bridge/records";
import { cooldownCountdown } from "../src/format";
import { corrected, newlyReady } from "../src/state/cooldowns";

const day = 86_400;
const recordedAt = 1_790_000_000;
const cooldown = (name: string, readyAt: number): TradeskillCooldown => ({
  id: name,
  name,
  profession: "Alchemy",
  readyAt,
  duration: day,
  recordedAt,
});
const character = (name: string, cooldowns: TradeskillCooldown[]): TradeskillCharacter => ({
  key: `Hill - ${name}`,
  name,
  realm: "Hill",
  classFile: "MAGE",
  level: 60,
  account: "ONE",
  lastSeen: recordedAt,
  cooldowns,
});
const read = (...characters: TradeskillCharacter[]) =>
  corrected({ companionInstalled: true, hasData: true, characters }, recordedAt);

test("ready times that the game's clock has turned round are put right", () => {
  const times = (readyAt: number) =>
    read(character("Anna", [cooldown("A", readyAt)])).characters[0]!.cooldowns[0]!.readyAt;
  expect(times(recordedAt + 4_294_967 + 3 * day)).toBe(recordedAt + 3 * day);
  expect(times(recordedAt + 200 * day)).toBe(recordedAt);
  expect(times(recordedAt + 14 * day)).toBe(recordedAt + 14 * day);
});

test("each craft is listed once, the soonest first, and nobody without a name", () => {
  const list = read(
    character("Anna", [
      cooldown("Mooncloth", recordedAt + 9),
      cooldown("mooncloth ", recordedAt + 5),
      cooldown("Salt", recordedAt + 7),
    ]),
    character("Unknown", [cooldown("Salt", recordedAt)]),
  );
  expect(list.characters.map(({ name }) => name)).toEqual(["Anna"]);
  expect(list.characters[0]!.cooldowns.map(({ name }) => name)).toEqual(["Salt", "Mooncloth"]);
  expect(read(character("Unknown", [cooldown("Salt", 1)])).hasData).toBe(false);
});

test("a craft is told as ready once, and never when it was before", () => {
  const anna = character("Anna", [cooldown("Salt", 100), cooldown("Mooncloth", 200)]);
  const news = (now: number, list = [anna]) => newlyReady("client", list, now).map(({ name }) => name);
  expect(news(150)).toEqual([]);
  expect(news(200)).toEqual(["Anna's Mooncloth"]);
  expect(news(300)).toEqual([]);
  const again = [character("Anna", [cooldown("Mooncloth", 400)])];
  expect([news(350, again), news(400, again)]).toEqual([[], ["Anna's Mooncloth"]]);
});

test("the time that is left is told in its two largest parts", () => {
  const left = [0, 59, 3599, 3600, 90_061].map((seconds) => cooldownCountdown(1000 + seconds, 1000));
  expect(left).toEqual(["Ready!", "1m", "59m", "1h 0m", "1d 1h"]);
});
