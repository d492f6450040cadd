import { expect, test } from "vitest";
import type { TradeskillCharacter, TradeskillCooldown } from "../src/bridge/records";
import { cooldownCountdown } from "../src/format";
import { craftsOf, newlyReady, withClients } from "../src/state/cooldowns";
import { freshStores } from "./interface";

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
  const news = (now: number, list = [anna]) => newlyReady("client", list, now);
  expect(news(150)).toEqual([]);
  expect(news(200)).toEqual(["Anna's Mooncloth"]);
  expect(news(300)).toEqual([]);
  const again = [character("Anna", [cooldown("Mooncloth", 400)])];
  expect([news(350, again), news(400, again)]).toEqual([[], ["Anna's Mooncloth"]]);
});

test("who may be gone is dismissed until it is played again", async () => {
  const { clients, toast } = await freshStores();
  const { now } = await import("../src/state/clock");
  const state = await import("../src/state/cooldowns");
  const seen = (lastSeen: number) => ({ ...character("Anna", [cooldown("Salt", 100)]), lastSeen });
  const listed = (lastSeen: number) => {
    const companion = { companionInstalled: true, hasData: true, characters: [seen(lastSeen)] };
    state.cooldowns.of(clients.selected.value!).set(companion);
    return [state.characters.value.length, state.readyCount.value];
  };
  now.value = 99;
  expect(state.mayBeGone(seen(90))).toBe(false);
  now.value = 200;
  expect([90, 150].map((time) => state.mayBeGone(seen(time)))).toEqual([true, false]);
  now.value += 15 * day;
  expect(state.mayBeGone(seen(150))).toBe(true);

  state.dismissCharacter(seen(90));
  expect([90, 91].map(listed)).toEqual([
    [0, 0],
    [1, 1],
  ]);
  toast.offers.value[0]!.open();
  expect(listed(90)).toEqual([1, 1]);
});

test("transmutes are one craft, of which one message tells", () => {
  const transmutes = ["Arcanite", "Earth to Life", "Fire to Earth"].map((made) => ({
    ...cooldown(`Transmute: ${made}`, 200),
    group: "Transmute",
  }));
  const berta = character("Berta", [cooldown("Salt", 100), ...transmutes]);
  expect(craftsOf(berta).map(({ length }) => length)).toEqual([1, 3]);
  const news = [50, 250].map((now) => newlyReady("client", [berta], now));
  expect(news).toEqual([[], ["Berta's Salt", "Berta's Transmute: Arcanite"]]);
});

test("the same name in two clients is told with the client", () => {
  const news = ["Era", "Forever"].map((client) => ({ name: "Anna's Salt", client }));
  const told = withClients([...news, { name: "Carla's Salt", client: "Era" }]).map(({ name }) => name);
  expect(told).toEqual(["Anna's Salt (Era)", "Anna's Salt (Forever)", "Carla's Salt"]);
});

test("the time that is left is told in its two largest parts", () => {
  const left = [0, 59, 3599, 3600, 90_061].map((seconds) => cooldownCountdown(1000 + seconds, 1000));
  expect(left).toEqual(["Ready!", "1m", "59m", "1h 0m", "1d 1h"]);
});
