// Writes the steps that lead the players to a place. All players of a step go the same way, as far as possible.
import { arrive } from "./towns.mjs";
import { hasNews, isTaughtOnlyIn, teaches, train } from "./trainers.mjs";
import { goAlike, isBeside, portOnWay, sendTo, travel, unknownMaster, useHearthstone } from "./ways.mjs";
import { isSame, straight, townAt, towns } from "./world.mjs";

const whereNow = (player) => player.aside?.place ?? player.place;

// Leads the players to the place. Returns: `from`, the place where all of them were, if it was the same one; `starts`,
// all places from which they come without a travel step; `town`, the town that all of them were in; and `moved`,
// whether a travel step was written.
export function lead(book, place, who) {
  const places = who.players.flatMap((one) => [one.place, whereNow(one)]);
  const isOne = places.every((spot) => spot && isSame(spot, places[0]));
  const welcomes = new Set(who.players.map((one) => one.town));
  const told = book.steps.length;
  const moved = who.path ? leadAside(book, place, who) : leadOn(book, place, who);
  const starts = book.steps.length === told ? [...new Set(places)].filter(Boolean) : [];
  return {
    from: isOne && starts.length ? places[0] : null,
    starts,
    town: welcomes.size === 1 ? [...welcomes][0] : null,
    moved,
  };
}

function leadOn(book, place, who) {
  takeLeave(book, place, who);
  if (useHearthstone(book, place, who)) {
    for (const one of who.players) one.aside = null;
    come(book, place, who);
    return true;
  }
  endDungeons(book, place, who);
  learnBeforeSailing(book, place, who);
  let moved = false;
  for (;;) {
    const masters = who.players.map((one) => unknownMaster(one, one.place, place, who.level));
    const master = masters.find(Boolean);
    if (!master) break;
    const passing = { ...who, players: who.players.filter((_, i) => masters[i] === master) };
    moved = leadOn(book, master.spot, { ...passing, section: master.zone }) || moved;
    takeLeave(book, place, passing);
  }
  const stop = (spot, players) => {
    const passing = { ...who, section: spot.zone, players };
    come(book, spot, passing);
    train(book, townAt(spot), passing);
  };
  moved = travel(book, place, who, (one) => one.place, stop) || moved;
  come(book, place, who);
  for (const one of who.players) one.isElsewhere = false;
  return moved;
}

// A place a few steps outside the gates still belongs to the town.
function leaves({ town }, place) {
  if (townAt(place)) return town !== townAt(place);
  const center = towns.find((one) => one.name === town);
  return !center || center.zone !== place.zone || straight(center, place) > 480;
}

// Before players leave a town, they learn what its trainers teach. If it has no trainer for them, they use the village
// outside its gates.
function takeLeave(book, place, who) {
  const leaving = who.players.filter((one) => one.town && leaves(one, place));
  for (const town of new Set(leaving.map((one) => one.town))) {
    const players = leaving.filter((one) => one.town === town);
    study(book, town, { ...who, players: players.filter((one) => hasNews(one, town, who)) });
    const village = towns.find((one) => one.name === villages[town]);
    const others = players.filter(
      (one) => village && !teaches(one, town) && hasNews(one, village.name, who, 4),
    );
    study(book, village?.name, { ...who, players: others }, village);
  }
}

const villages = { "the Undercity": "Brill" };

// If a class has trainers on this continent only, its players learn everything before their ship leaves.
function learnBeforeSailing(book, place, who) {
  const levels = who.levels.map((level) => Math.max(level, who.shown));
  const portOf = (one) => portOnWay(one, one.place, place, who.level);
  const isLate = (one) => {
    const port = portOf(one);
    return port && isTaughtOnlyIn(one, port.zone) && hasNews(one, townAt(port), { levels });
  };
  const players = who.players.filter(isLate);
  const town = players.length && townAt(portOf(players[0]));
  const spot = towns.find(({ name }) => name === town);
  study(book, town, { ...who, levels, players }, spot);
}

function study(book, town, who, place) {
  if (!who.players.length) return;
  const [{ place: last }] = who.players;
  endDungeons(book, last, who);
  if (place) sendTo(book, place, who);
  train(book, town, { ...who, section: (place ?? last).zone });
}

// Only players who come from elsewhere get the steps for arriving in a town.
function come(book, place, who) {
  const here = townAt(place);
  const newcomers = who.players.filter((one) => leaves(one, place));
  for (const one of newcomers) one.town = here;
  for (const one of who.players) one.place = place;
  if (!here) return;
  if (newcomers.length) arrive(book, here, { ...who, players: newcomers });
  for (const one of who.players) one.visited.add(here);
}

// Players who skip a dungeon stay on the main route. So those who do the dungeon come back to the same place.
function endDungeons(book, place, who) {
  for (const path of new Set(who.players.map((one) => one.aside?.path).filter(Boolean))) {
    const players = who.players.filter((one) => one.aside?.path === path);
    const back = players.filter((one) => !goAlike(one, one.aside.place, one.place, place, who.level));
    const home = (one) => one.place;
    for (const spot of new Set(back.map(home)))
      travel(book, spot, { ...who, path, players: back.filter((one) => one.place === spot) }, whereNow);
    for (const one of players) {
      one.isElsewhere = !back.includes(one);
      one.aside = null;
    }
  }
}

// If the next dungeon's task is close by, the players go there directly and not back to the main route first.
function leadAside(book, place, who) {
  const isClose = (one, to) => isBeside(one, one.aside.place, to, who.level);
  const others = who.players.filter(
    (one) => one.aside && one.aside.path !== who.path && !isClose(one, one.place) && !isClose(one, place),
  );
  if (others.length) endDungeons(book, place, { ...who, players: others });
  const moved = travel(book, place, who, whereNow);
  for (const one of who.players) one.aside = { place, path: who.path };
  return moved;
}
