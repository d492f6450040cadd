// Looks for faults that only a player who follows the guide would notice, on the way of every character, with and
// without dungeons.
import { test } from "node:test";
import { elitesAround, rivalNear, strongholdsBetween, wildLands } from "../../tools/guide/dangers.mjs";
import { dungeons } from "../../tools/guide/dungeons.mjs";
import { lessons } from "../../tools/guide/lessons.mjs";
import { classPlans } from "../../tools/guide/plans.mjs";
import { isEscort, quests } from "../../tools/guide/quests.mjs";
import {
  flightMasters,
  isNextTo,
  landmarks,
  maps,
  placeOf,
  services,
  ships,
  straight,
  townAt,
  yards,
} from "../../tools/guide/world.mjs";
import { characters, fits, idsOf, none, routeOf, say, steps } from "./characters.mjs";

const placeFor = (step, character) =>
  (step.locations ?? [])
    .filter((one) => fits(one.audience, character))
    .map(placeOf)
    .find(Boolean) ?? null;

// Checks the way of every character. `rule` gets the steps, each with its place and the character's position before it.
function forEveryWay(rule) {
  const complaints = new Map(); // each faulty step is reported once, with the number of characters that get it
  for (const character of characters)
    for (const withDungeons of [true, false]) {
      let here = null;
      const way = routeOf(character, withDungeons).map((step) => {
        const place = placeFor(step, character),
          before = here;
        const isHidden = !place && ["accept", "turn-in"].includes(step.category);
        here = landing(step) ?? place ?? (isHidden && here ? { ...here, isVague: true } : here);
        return { step, place, before, here };
      });
      for (const text of rule(way, character, withDungeons)) {
        const met = complaints.get(text) ?? [];
        complaints.set(text, [...met, `${say(character)}${withDungeons ? "" : ", no dungeons"}`]);
      }
    }
  none([...complaints].map(([text, met]) => `${text} (${met.length}x: ${met[0]})`));
}

// The places to which ships lead, and where players are after entering a dungeon.
function landing(step) {
  const gate = step.noteLabel === "Form a group" && dungeons.find((one) => one.path === step.path);
  return gate ? { ...gate.at, inside: true } : shipOf(step)?.to;
}
function shipOf(step) {
  const board = step.locations?.find((one) => /oarding point/.test(one.purpose));
  if (!board || step.category !== "travel") return null;
  for (const ship of ships)
    for (const [from, to] of [
      [0, 1],
      [1, 0],
    ]) {
      const [start, end] = [ship.ends[from], ship.ends[to]].map(([zone, x, y]) => ({ zone, x, y }));
      const isThere =
        step.text.includes(end.zone.replace(/^The /, "")) || step.text.includes(ship.places[to]);
      if (
        start.zone === board.zone &&
        ship.places[from].toLowerCase() === board.name.toLowerCase() &&
        isThere
      )
        return { from: start, to: end };
    }
  return null;
}

// What is wrong with a flight for a player who is at `before` and knows these flight masters. Empty if the flight is
// possible.
function faultOfFlight({ step, place, before }, known) {
  if (before.zone === "Moonglade") return null; // druids have their own flight there
  const start = townAt(before);
  const named = flightMasters.find(({ name }) => new RegExp(`(Talk to|;) ${name} `).test(step.text));
  if (named && named.town !== start) return `one is at ${start ?? before.zone}`;
  const masters = flightMasters.filter((one) => known.has(one.id));
  const isNear = (one) =>
    one.town === start || (isNextTo(one.zone, before.zone) && step.text.includes(one.town));
  if (!masters.some(isNear)) return `no flight master at ${start ?? before.zone}`;
  if (!masters.some((one) => one.id === step.locations[0].entityId)) return "nobody knows that flight";
  return townAt(place) === start ? "one is there" : null;
}

function faultOfWalk({ step, place, before }) {
  if (!place) return null;
  if (maps.get(before.zone).continent !== maps.get(place.zone).continent)
    return `on foot from ${before.zone}`;
  if (!isNextTo(before.zone, place.zone) && !/[.] [A-Z]/.test(step.text)) return "says no way";
  return townAt(place) && !before.inside && townAt(place) === townAt(before) ? "one is there" : null;
}

function faultOfJourney(at, known, home) {
  const { step, place, before, here } = at;
  const ship = shipOf(step);
  if (ship) return isNextTo(before.zone, ship.from.zone) ? null : `in ${before.zone}`;
  if (/hearthstone:/.test(step.text))
    return home && townAt(home) === townAt(here) ? null : "home is elsewhere";
  const isVisit = step.noteLabel === "Flight Path" || step.noteLabel === "Hearthstone";
  if (step.category !== "travel" || isVisit)
    return place && before.zone !== place.zone ? `nobody said how to get there from ${before.zone}` : null;
  if (/Teleport/.test(step.text)) return null;
  return /fly to/i.test(step.text) ? faultOfFlight(at, known) : faultOfWalk(at);
}

test("nobody is sent on a journey that cannot be made from where they are", () => {
  forEveryWay((way) => {
    const known = new Set();
    let home = null;
    return way.flatMap((at) => {
      const { step, place, before } = at;
      const master = step.locations?.find((one) => one.purpose === "Flight master");
      if (master) known.add(master.entityId);
      if (step.noteLabel === "Hearthstone") home = place;
      const fault = before && faultOfJourney(at, known, home);
      return fault ? [`${step.id}: ${fault}: ${step.text}`] : [];
    });
  });
});

test("every ability that a class gets from quests is learned when it is offered", () => {
  forEveryWay((way, character) => {
    const level = new Map(
      way.flatMap(({ step }) =>
        step.category === "turn-in" ? idsOf(step).map((id) => [id, step.targetLevel]) : [],
      ),
    );
    return lessons
      .filter((one) => one.class === character.class)
      .flatMap(({ class: name, ability, level: offered, quests: ends }) => {
        const open = ends.filter((id) => fits({ races: quests.get(id).races ?? undefined }, character));
        if (!open.length) return [];
        const learned = open.map((id) => level.get(id)).find(Boolean);
        if (!learned) return [`${character.race} ${name}s never learn ${ability}`];
        return learned > offered + 8
          ? [`${character.race} ${name}s learn ${ability} at ${learned} instead of ${offered}`]
          : [];
      });
  });
});

test("nobody stands before a dungeon whose key comes later", () => {
  forEveryWay((way) => {
    const done = new Set();
    return way.flatMap(({ step }) => {
      if (step.category === "turn-in") for (const id of idsOf(step)) done.add(id);
      const gate = step.noteLabel === "Form a group" && dungeons.find(({ path }) => path === step.path);
      return gate?.opens && !done.has(gate.opens) ? [`${step.id}: no key yet`] : [];
    });
  });
});

test("escorts begin where they are accepted, and what runs against the clock is done in one go", () => {
  forEveryWay((way) => {
    const deeds = way
      .map(({ step }) => step)
      .filter((step) => ["accept", "objectives", "turn-in"].includes(step.category));
    return deeds.flatMap((step, i) =>
      idsOf(step).flatMap((id) => {
        if (step.category === "accept" && isEscort(quests.get(id)) && !idsOf(deeds[i + 1]).includes(id))
          return [`${step.id}: ${quests.get(id).name} waits`];
        if (id === 812 && step.category !== "turn-in" && !idsOf(deeds[i + 1]).includes(id))
          return [`${step.id}: the antidote waits`];
        return [];
      }),
    );
  });
});

// The trainer visits in the class plans that are useful. The plan of the first spec is included, because the texts are
// made for it.
const plans = new Map(
  classPlans("forever").map(({ class: name, specs }) => [
    name,
    specs.map(({ training }) => training.filter((row) => row.train.length)),
  ]),
);

const isBefore = (town, place) =>
  landmarks.some((one) => one.name === town && one.zone === place.zone && straight(one, place) < 480);

// What a lesson does not teach to a class whose last lesson was an earlier one.
function faultsOfLesson(step, character, trained, level) {
  const words = step.textVariants?.find(({ audience }) => fits(audience, character))?.text;
  return plans
    .get(character.class)[0]
    .filter((row) => row.level > trained && row.level < level)
    .flatMap((row) => row.train.filter((spell) => !words.includes(spell)))
    .map((spell) => `keeps ${spell} from ${character.class}s`);
}

const hasTrainer = (name, town) =>
  (name === "paladin" && town === "Brill") ||
  services.some((one) => one.title.toLowerCase() === `${name} trainer` && one.town === town);

// What players miss if they leave a town.
function faultsOfLeaving(town, step, character, { known, trained }) {
  const faults = flightMasters
    .filter((one) => one.town === town && !known.has(one.id))
    .map(() => `leaves ${town} without the flight path`);
  if (step.targetLevel > 27 && !known.has(4551))
    faults.push("has been in Tirisfal and does not know the flights of the Undercity");
  const levels = plans.get(character.class).flatMap((rows) => rows.map((row) => row.level));
  const isNews = (level) => level > trained && level <= step.targetLevel - 2;
  if (hasTrainer(character.class, town) && levels.some(isNews))
    faults.push(`a ${character.class} leaves ${town} without the lessons of level ${levels.find(isNews)}`);
  return faults;
}

test("nobody passes a trainer who has something new, or a flight master whom they do not know", () => {
  forEveryWay((way, character) => {
    const known = new Set();
    let trained = 1;
    return way.flatMap(({ step, here }, i) => {
      const master = step.locations?.find((one) => one.purpose === "Flight master");
      if (master) known.add(master.entityId);
      const level = +/(?:Train|up to) level (\d+)/.exec(step.text)?.[1] || 0;
      const faults = faultsOfLesson(step, character, trained, level);
      trained = Math.max(trained, level);
      const town = townAt(here);
      const next = way.slice(i + 1).find(({ place }) => place)?.place;
      const isLeaving = town && next && townAt(next) !== town && !step.path && !isBefore(town, next);
      if (isLeaving) faults.push(...faultsOfLeaving(town, step, character, { known, trained }));
      // Paladins only have trainers on the continent that they leave here.
      const isSailing = character.class === "paladin" && townAt(shipOf(step)?.from) === "Brill";
      const lesson =
        isSailing && plans.get("paladin")[0].findLast((row) => row.level <= step.targetLevel).level;
      if (lesson > trained) faults.push(`a paladin sails without the lessons of level ${lesson}`);
      return faults.map((text) => `${step.id}: ${text}`);
    });
  });
});

test("whoever walks alone hears of elites, of the Alliance's guards, and of lands far above them", () => {
  const reads = (step, words) => (step.playerNote ?? "").includes(words);
  const enemiesAt = (place, level) => [rivalNear(place, level)?.name, ...strongholdsBetween(place, place)];
  forEveryWay((way, _, withDungeons) =>
    withDungeons
      ? []
      : way.flatMap(({ step, place }) => {
          const isOut = place && !townAt(place);
          const elites = isOut ? elitesAround(place, 40, step.targetLevel) : [];
          const [elite] = reads(step, "lites of level") || reads(step, "elite of level") ? [] : elites;
          const enemies = place ? enemiesAt(place, step.targetLevel) : [];
          const [enemy] = enemies.filter((name) => name && !reads(step, name));
          const onFoot =
            step.category === "travel" && !step.noteLabel && !/\bfly\b|hearth|Cast/i.test(step.text);
          const lands = onFoot ? [...maps.keys()].filter((land) => step.text.includes(land)) : [];
          const [land] = wildLands(lands, step.targetLevel).filter(([name]) => !reads(step, name));
          return [
            ...(elite ? [`${step.id}: not a word of ${elite.name}, level ${elite.level}`] : []),
            ...(enemy ? [`${step.id}: not a word of ${enemy}`] : []),
            ...(land ? [`${step.id}: not a word of the levels in ${land[0]}`] : []),
          ];
        }),
  );
});

const angle = ([ax, ay], [bx, by]) => (Math.atan2(by - ay, ax - bx) * 180) / Math.PI; // degrees: 0 is east, 90 is north
const points = {
  east: 0,
  northeast: 45,
  north: 90,
  northwest: 135,
  west: 180,
  southwest: 225,
  south: 270,
  southeast: 315,
};

test("what lies north of a place lies north of it", () => {
  forEveryWay((way) =>
    way.flatMap(({ step, place, before }) => {
      const found =
        /\b(a little |further )?((?:north|south)?(?:east|west)|north|south)(?: of ([A-Z][^,:.]*))?/i.exec(
          step.text,
        );
      if (!found || !place || step.category === "travel") return [];
      const [, near, point, name] = found;
      const from = name
        ? (landmarks.find(
            (one) => one.zone === place.zone && one.name.replace(/^the /, "") === name.replace(/^the /i, ""),
          ) ?? landmarks.find((one) => step.text.includes(`of ${one.name}`)))
        : near && !before?.isVague
          ? before
          : null;
      if (!from || from.zone !== place.zone)
        return near && from ? [`${step.id}: ${point} from another land: ${step.text}`] : [];
      const off = Math.abs(
        ((angle(yards(from), yards(place)) - points[point.toLowerCase()] + 540) % 360) - 180,
      );
      return off > 45 ? [`${step.id}: off by ${Math.round(off)} degrees: ${step.text}`] : [];
    }),
  );
});

test("dungeons say that they are optional, and shops remember the repairs", () => {
  const complaints = [];
  for (const step of steps) {
    const complain = (text) => complaints.push(`${step.id}: ${text}: ${step.text}`);
    if (step.path && !step.conditions?.includes("Optional dungeon"))
      complain("does not say that it is for an optional dungeon");
    if (step.category === "supplies" && !/repair/i.test(step.text)) complain("forgets the repairs");
  }
  none(complaints);
});

test("objectives have the numbers of their quests, and name nothing twice", () => {
  const complaints = [];
  for (const step of steps)
    for (const { questId, requirements } of step.questObjectives ?? []) {
      const complain = (text) => complaints.push(`${step.id}: ${text}: ${requirements.join("; ")}`);
      if (new Set(requirements).size < requirements.length) complain("says the same twice");
      for (const line of requirements)
        if (
          /^Kill [^0-9]*[^s']s$/.test(line) &&
          new RegExp(`slay \\d+ ${line.slice(5, -2)}`).test(quests.get(questId).needs)
        )
          complain("has no number");
      if (
        requirements.length > 1 &&
        requirements.every((line) => line.startsWith(`Use ${requirements.length} `))
      )
        complain("counts all for each");
    }
  none(complaints);
});
