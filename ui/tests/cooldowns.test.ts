import { expect, test } from "vitest";
import type { TradeskillCharacter, TradeskillCooldown } from "../src/bridge/records";
import { cooldownCountdown } from "../src/format";
import { newlyReady } from "../src/state/cooldowns";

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
