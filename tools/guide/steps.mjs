// Turns the visits of a leg into the steps of the guide.
import { audience, classesOf, members, pairs } from "./people.mjs";
import { tips } from "./hints.mjs";
import { classPlans } from "./plans.mjs";
import { hasWork, kills } from "./quests.mjs";
import { flightMasters, maps, nearestTown, roads, services, straight, townAt, yards } from "./world.mjs";
import { at as atTown, direction, inText, list, needsOf, pick, sentence, someone, the } from "./words.mjs";

const categories = { accept: "accept", "hand in": "turn-in", work: "objectives" };
const letters = { accept: "a", "hand in": "t", work: "o" };
// The levels at which a class has something worth learning.
const lessonsOf = new Map(classPlans().map((plan) => [plan.class, plan.specs[0].training.filter((row) => plan.specs.some((spec) => spec.training[row.level / 2 - 1].priority !== "skip-visit")).map((row) => row.level)]));
const bound = { "the Crossroads": "The Crossroads", "the Undercity": "Undercity", "the Sepulcher": "The Sepulcher" };
const same = (a, b) => a.zone === b.zone && a.x === b.x && a.y === b.y;
const spotOf = (name, spot, purpose, more = {}) => ({ name, zone: spot.zone, purpose, coordinates: [spot.x, spot.y], ...more });

const ridersOf = { Orgrimmar: "orc", Durotar: "troll", Mulgore: "tauren", "Tirisfal Glades": "undead", "Zephras Isle": "skyborne" };
const lessons = [
  { label: "First Aid", from: 5, title: /^First Aid Trainer$/, text: (name) => `Learn First Aid from ${name}. Bandages heal you for nothing, and cloth drops everywhere.` },
  { label: "Weapons", from: 10, title: /^Weapon Master$/, without: ["mage", "priest", "warlock"], text: (name) => `${name} teaches other weapons. Learn the kind you have the best one of.` },
  { label: "Mount", from: 40, title: /Riding (Instructor|Trainer)$/, towns: ["Orgrimmar", "Undercity", "Thunder Bluff"], text: () => "You are 40: time for a mount! Your people's riding teacher has the lesson and the animals. Warlocks and paladins ask their class trainer first." },
];

export class Writer {
  steps = [];
  ids = new Map();
  trained = new Map();  // class -> per pair, the level last trained
  learned = new Map();  // flight master -> crowd
  taught = new Map();   // lesson -> crowd
  stocked = new Set();  // legs that had their shopping
  visited = new Map();  // town -> crowd
  home = pairs.map(() => null);
  clock = 0;
  lastHearth = -3600;

  constructor(prefix) {
    this.prefix = prefix;
  }

  id(name) {
    const count = (this.ids.get(name) ?? 0) + 1;
    this.ids.set(name, count);
    return `${this.prefix(this.leg)}${name}${count > 1 ? `-${count}` : ""}`;
  }

  add(name, category, text, { section, level, crowd, classes = null, without = [], path = this.leg.path, ...more }) {
    const step = { id: this.id(name), text: sentence(text), section, chapter: this.leg.chapter, ...(path ? { path } : {}), category };
    const { conditions, noteLabel, ...rest } = more;
    if (conditions) step.conditions = conditions;
    if (noteLabel) step.noteLabel = noteLabel;
    const who = audience(crowd, classes, without);
    if (who) step.audience = who;
    Object.assign(step, rest, { targetLevel: Math.max(1, Math.min(60, level)) });
    this.steps.push(step);
    return step;
  }

  write(part) {
    this.leg = part.leg;
    const groups = gather(part.visits, part.leg.path);
    if (part.leg.path) return this.dungeon(part, groups);
    if (part.leg.intro) {
      const { text, id } = part.leg.intro;
      this.add(id ?? `start-${this.leg.key}`, "note", text, { section: part.begin.zone, level: 1, crowd: part.leg.who });
    }
    let at = part.begin, town = part.leg.from ? townAt(part.begin) : null;
    const aside = new Map();  // classes that went elsewhere, and where they are
    // Players come from different lands, and each needs the way here.
    const first = this.leg.errand ? groups[0] : groups.find((group) => !isOwn(group));
    if (!part.leg.from && first) {
      const origins = new Map();
      part.begins.forEach((spot, i) => {
        if (!spot || !(part.leg.who & (1 << i))) return;
        const key = `${townAt(spot) ?? `${spot.x} ${spot.y}`} ${spot.zone}`;
        origins.set(key, { spot, crowd: (origins.get(key)?.crowd ?? 0) | (1 << i) });
      });
      for (const { spot, crowd } of origins.values()) if (crowd & first.crowd) this.travel(spot, first.place, { section: first.place.zone, level: first.level, crowd: crowd & first.crowd, classes: this.leg.errand ? first.classes : null }, part);
      if (origins.size) at = first.place;
    }
    for (const group of groups) {
      const own = isOwn(group), key = own ? `${group.classes} ${group.crowd} ${group.dungeon?.path}` : "";
      const from = (own && aside.get(key)?.place) || at, here = townAt(group.place);
      const context = { section: group.place.zone, level: group.level, crowd: group.crowd, classes: group.classes, path: group.dungeon?.path };
      if (!own) {
        for (const { place, ...who } of aside.values()) if (place.zone !== group.place.zone && at.zone === group.place.zone) this.travel(place, group.place, { ...context, ...who }, part);
      }
      const already = own || !here ? [] : [...aside.values()].filter((one) => one.classes && townAt(one.place) === here && coversClass(one, group.crowd)).flatMap((one) => one.classes);
      const moved = this.travel(from, group.place, { ...context, without: [...new Set(already)] }, part);
      if (!own && here && here !== town) this.arrive(here, group.place, context);
      if (group.grind) this.add(`reach-${group.grind}-${this.leg.key}`, "note", `Keep fighting around here until you reach level ${group.grind}; the next quest needs it.`, { ...context, classes: null });
      this[group.kind === "accept" ? "accept" : group.kind === "work" ? "work" : "handIn"](group, { ...context, from, moved, town, here });
      if (!own && here && group.kind === "hand in") this.train(here, { ...context, crowd: this.leg.who, classes: null });
      if (own) aside.set(key, { place: group.place, classes: group.classes, crowd: group.crowd, path: group.dungeon?.path });
      else {
        aside.clear();
        if (here) this.visited.set(here, (this.visited.get(here) ?? 0) | group.crowd);
        at = group.place; 
        town = here ?? (straightIn(at, from) > 400 ? null : town);
      }
    }
    if (!this.leg.errand) for (const { place, ...who } of aside.values()) if (place.zone !== at.zone) this.travel(place, at, { section: at.zone, level: groups.at(-1).level, ...who }, part);
  }

  // A dungeon stands aside of the way: gather the quests, go in with friends, bring them home.
  dungeon(part, groups) {
    const { name, where, at } = this.leg;
    let from = part.begin, entered = false;
    for (const group of groups) {
      const inside = same(group.place, at), context = { section: inside ? name : group.place.zone, level: group.level, crowd: group.crowd, classes: group.classes };
      if (inside && !entered) this.add(`enter-${this.leg.key}`, "travel", `Gather a group and go into ${name}. It lies ${where}.`, { ...context, crowd: this.leg.who, classes: null, noteLabel: "Form a group", locations: [{ name, zone: at.zone, purpose: "Destination" }] });
      const moved = !inside && this.travel(from, group.place, context, part);
      entered ||= inside;
      this[group.kind === "accept" ? "accept" : group.kind === "work" ? "work" : "handIn"](group, { ...context, from, moved, town: null, here: null });
      from = group.place;
    }
  }

  // Inside a dungeon there is no map to point at.
  spot(name, place, purpose, more = {}) {
    return this.leg.path && same(place, this.leg.at) ? { name, zone: this.leg.name, purpose, ...more } : spotOf(name, place, purpose, more);
  }

  // Says how to get there when it takes more than walking a few minutes within the map.
  travel(from, to, context, part) {
    if (!from || same(from, to)) return false;
    const known = new Set([...this.learned].filter(([, bits]) => (bits & context.crowd) === context.crowd).map(([id]) => id));
    const way = roads([from, to], known, context.level >= 40 ? 11 : 7), seconds = way.seconds(0, 1);
    this.clock += seconds;
    const there = townAt(to), legs = way.legs(0, 1), destination = there ?? to.zone;
    const homes = new Set(members(context.crowd).map(({ race, start }) => this.home[pairs.findIndex((pair) => pair.race === race && pair.start === start)]));
    const home = homes.size === 1 ? [...homes][0] : null;
    if (!this.leg.path && home && home.town === there && seconds > 150 && this.clock - this.lastHearth > 3700 && !context.classes && !context.path) {
      this.lastHearth = this.clock;
      this.add(`home-${this.leg.key}`, "travel", `Use your hearthstone: it takes you straight back to ${there}.`, { ...context, locations: [spotOf(there.replace(/^the /, "The "), to, "Destination")] });
      return true;
    }
    for (const leg of legs) {
      if (leg.flight) {
        const [a, b] = same(leg.flight[0].spot, leg.from) ? leg.flight : [leg.flight[1], leg.flight[0]];
        const place = townAt(b.spot);
        this.add(`fly-${this.leg.key}`, "travel", pick(b.id + this.steps.length, [`Fly to ${place}.`, `Fly to ${place}; ${a.name} has the wind riders ready.`, `Talk to ${a.name} and fly to ${place}.`]).replace("wind riders", a.title.startsWith("Bat") ? "bats" : "wind riders"),
          { ...context, section: leg.to.zone, locations: [spotOf(b.name, b.spot, "Destination", { entityId: b.id, entityType: "npc" })] });
      } else {
        const first = same({ zone: leg.ship.ends[0][0], x: leg.ship.ends[0][1], y: leg.ship.ends[0][2] }, leg.from);
        const [board, land] = first ? leg.ship.places : [...leg.ship.places].reverse();
        this.add(`ship-${this.leg.key}`, "travel", `Take the ${leg.ship.by} from ${board} to ${land}.`, { ...context, section: leg.to.zone, locations: [{ name: sentence(board), zone: leg.from.zone, purpose: leg.ship.by === "zeppelin" ? "Zeppelin boarding point" : "Boarding point" }] });
      }
    }
    const last = legs.at(-1)?.to ?? from;
    if (last.zone !== to.zone || (there && !legs.length && seconds > 100 && townAt(from) !== there)) {
      const walk = context.level >= 40 ? "Ride" : "Head";
      const text = there ? pick(to.x * 10 + this.steps.length, [`${walk} to ${there}.`, `${walk} over to ${there}.`, `Make your way to ${there}.`]) : `${walk} into ${inText(to.zone)}.`;
      this.add(`go-${this.leg.key}`, "travel", text, { ...context, locations: [{ name: sentence(destination), zone: to.zone, purpose: "Destination", coordinates: [to.x, to.y] }] });
      return true;
    }
    return legs.length > 0;
  }

  // What a town offers on the way in: the flight path, a bed, trainers.
  arrive(town, place, context) {
    const crowd = this.leg.who, everyone = { ...context, crowd, classes: null };
    const near = (one) => townAt(one.spot) === town;
    for (const master of flightMasters.filter(near)) {
      const missing = crowd & ~(this.learned.get(master.id) ?? 0);
      if (!missing) continue;
      this.learned.set(master.id, (this.learned.get(master.id) ?? 0) | missing);
      this.add(`flight-${master.id}`, "travel", pick(master.id, [`Get the flight path from ${master.name}.`, `Talk to ${master.name} and learn the flight path.`, `First things first: the flight path, from ${master.name}.`]),
        { ...everyone, crowd: missing, noteLabel: "Flight Path", essential: true, locations: [spotOf(master.name, master.spot, "Flight master", { entityId: master.id, entityType: "npc" })] });
    }
    const inn = services.find((one) => one.kind === "innkeeper" && near(one));
    if (this.leg.home === town && inn && this.home.some((home, i) => crowd & (1 << i) && home?.town !== town)) {
      pairs.forEach((_, i) => { if (crowd & (1 << i)) this.home[i] = { town }; });
      this.add(`inn-${inn.id}`, "travel", `Set your hearthstone to ${bound[town] ?? town}.`, { ...everyone, noteLabel: "Hearthstone", essential: true, locations: [spotOf(inn.name, inn.spot, "Innkeeper", { entityId: inn.id, entityType: "npc" })] });
    }
    if (this.leg.home === town && !this.stocked.has(this.leg.key)) this.restock(near, everyone);
    for (const lesson of lessons) this.lesson(lesson, near, everyone);
    this.train(town, everyone);
  }

  restock(near, context) {
    const vendor = services.find((one) => /^(General|Trade|Food)/.test(one.title) && near(one));
    if (!vendor) return;
    this.stocked.add(this.leg.key);
    this.add(`shop-${this.leg.key}`, "supplies", `Empty your bags at ${vendor.name} and buy food and water for the way.`, {
      ...context, textVariants: [{ audience: { classes: ["hunter"] }, text: `Empty your bags at ${vendor.name} and fill up on ammunition, food and water.` }, { audience: { classes: ["mage"] }, text: `Empty your bags at ${vendor.name}. Food and water you make yourself.` }],
      locations: [spotOf(vendor.name, vendor.spot, "Vendor", { entityId: vendor.id, entityType: "npc" })],
    });
  }

  // What one learns once in a life, at the first chance.
  lesson({ label, from, title, text, without = [], towns }, near, context) {
    const teachers = services.filter((one) => title.test(one.title));
    const here = towns ? townAt(teachers[0].spot) && towns.includes(context.section) : teachers.some(near);
    const crowd = context.crowd & ~(this.taught.get(label) ?? 0);
    if (!here || !crowd || context.level < from) return;
    this.taught.set(label, crowd | (this.taught.get(label) ?? 0));
    const teacher = teachers.find(near), races = towns ? members(crowd).map((pair) => pair.race) : null;
    const own = (one) => ({ races: [ridersOf[one.zone]] });
    const places = races ? teachers.filter((one) => races.includes(ridersOf[one.zone])).map((one) => spotOf(one.name, one.spot, "Trainer", { entityId: one.id, entityType: "npc", audience: own(one) }))
      : [spotOf(teacher.name, teacher.spot, "Trainer", { entityId: teacher.id, entityType: "npc" })];
    this.add(`learn-${label.toLowerCase().replace(/[^a-z]+/g, "-")}`, "train", text(teacher?.name), { ...context, crowd, without, noteLabel: label, essential: true, locations: places });
  }

  // Sends each class to its trainer when its plan has something worth learning since the last visit.
  train(town, context) {
    const visits = new Map();  // level -> [class, trainer or none]
    for (const [name, rows] of lessonsOf) {
      const trainer = services.find((one) => one.title.toLowerCase() === `${name} trainer` && townAt(one.spot) === town);
      // No table names the paladins' trainers; Brill is where undead paladins are sent to learn.
      if (!trainer && !(name === "paladin" && (town === "Brill" || town === "the Undercity"))) continue;
      const players = members(context.crowd).filter(({ race }) => classesOf[race].includes(name));
      if (!players.length) continue;
      const last = Math.min(...players.map(({ race, start }) => this.trained.get(`${name} ${race} ${start}`) ?? 0));
      const level = rows.findLast((one) => one <= context.level);
      if (!(level - last >= (context.level < 14 ? 2 : 4))) continue;
      for (const { race, start } of players) this.trained.set(`${name} ${race} ${start}`, level);
      visits.set(level, [...(visits.get(level) ?? []), [name, trainer]]);
    }
    for (const [level, some] of visits) {
      const taught = some.filter(([, trainer]) => trainer), names = some.map(([name]) => name).sort();
      const fits = new Set(members(context.crowd).flatMap(({ race }) => classesOf[race]));
      this.add(`train-${level}-${this.leg.key}`, "train", `Train level ${level} with your class trainer.`, {
        ...context, classes: [...fits].every((name) => names.includes(name)) ? null : names,
        textVariants: some.map(([name, trainer]) => ({ audience: { classes: [name] }, text: `Train level ${level} with ${trainer?.name ?? "the paladin trainer in Brill"}.` })),
        locations: taught.map(([name, trainer]) => spotOf(trainer.name, trainer.spot, "Trainer", { entityId: trainer.id, entityType: "npc", audience: { classes: [name] } })),
      });
    }
  }

  accept(group, { from, moved, ...context }) {
    const { visits: [{ quest }], place } = group, names = list(group.visits.map((visit) => visit.quest.name));
    const giver = person(quest.giver), last = this.steps.at(-1);
    const again = last?.category === "turn-in" && last.locations?.[0]?.name === giver.name && JSON.stringify(last.audience) === JSON.stringify(audience(context.crowd, context.classes));
    const lone = !this.leg.path && !moved && !townAt(place) && straightIn(from, place) > 250;
    const text = group.dungeon && !this.leg.path ? `For ${group.dungeon.name}: accept ${names} ${giver.poster ? "from the poster" : giver.thing ?? `from ${giver.name}`}.` : giver.poster ? `${sentence(giver.poster)} is posted here: accept ${names}.`
      : giver.loot ? pick(quest.id, [`Loot ${the(giver.loot)} from ${someone(giver.name)} and accept ${names}.`, `${sentence(someone(giver.name))} drops ${the(giver.loot)}: use it and accept ${names}.`])
      : giver.thing ? `Accept ${names} ${giver.thing}.`
        : again && group.visits.length === 1 ? pick(quest.id, [`Accept ${names} from ${giver.name}.`, `${giver.name} sends you on: accept ${names}.`, `${giver.name} has more for you: accept ${names}.`])
          : lone ? pick(quest.id, [`${toward(from, place)} you find ${giver.name}: accept ${names}.`, `Look for ${giver.name} ${toward(from, place, true)} and accept ${names}.`])
            : group.visits.length > 2 ? `${giver.name} has a whole list: accept ${names}.`
              : `Accept ${names} from ${giver.name}.`;
    this.add(`${letters.accept}${quest.id}`, "accept", text, { ...pickContext(context), ...ids(group), ...elite(group, "accept"), ...(tips[quest.id] && !hasWork(quest) ? { playerNote: tips[quest.id] } : {}), locations: [quest.roughly ? { name: giver.name, zone: place.zone, purpose: "Pick up" } : this.spot(giver.name, place, "Pick up")], ...(giver.loot ? { playerNote: "It drops while you fight here. Never seen it? Then skip this one and go on." } : {}) });
  }

  handIn(group, { moved, town, here, ...context }) {
    const { visits: [{ quest }], place } = group, names = list(group.visits.map((visit) => visit.quest.name));
    const ender = person(quest.ender);
    const back = here && here !== town && !moved;
    const target = ender.thing ? `at ${the(ender.name)}` : `to ${ender.name}`;
    const text = back && !(context.crowd & ~(this.visited.get(here) ?? 0)) ? `Back ${atTown(here)}, turn in ${names} ${target}.` : `Turn in ${names} ${target}.`;
    this.add(`${letters["hand in"]}${quest.id}`, "turn-in", text, { ...pickContext(context), ...ids(group), locations: [this.spot(ender.name, place, "Turn in")] });
  }

  work(group, { from, town, ...context }) {
    const { visits, place } = group, quest = visits[0].quest;
    if (!this.leg.path) this.clock += visits.reduce((sum, visit) => sum + 25 * kills(visit.quest), 0);
    const needs = visits.map((visit) => needsOf(visit.quest)), known = !this.leg.path && visits.some((visit) => visit.quest.at);
    const way = known && straightIn(from, place) > 120 ? toward(from, place) : known ? "Right here" : needs[0].places[0] ? `In ${needs[0].places[0].replace(/^the /i, "the ")}` : "";
    const phrase = needs[0].phrase;
    const short = visits.length === 1 && phrase.length < 130;
    const text = this.leg.path && visits.length > 2 ? `Clear ${this.leg.name} with these ${visits.length} quests in mind.` : visits.length > 1 ? `${way ? `${way}, do` : "Do"} ${list(visits.map((visit) => visit.quest.name))} ${visits.length > 2 ? "in one go" : "together"}.`
      : !phrase ? pick(quest.id, [`${way || "Nearby"}, go to the spot that ${quest.name} asks for.`, `${way || "Nearby"} is the spot for ${quest.name}.`])
        : short ? (needs[0].told ? [`${quest.name}: ${phrase}.`] : [`${way ? `${way}, ${phrase}` : sentence(phrase)} for ${quest.name}.`, `${quest.name}: ${way ? `${way[0].toLowerCase()}${way.slice(1)}, ` : ""}${phrase}.`])[quest.name.startsWith("WANTED") || needs[0].told ? 0 : quest.id % 2]
          : `${way ? `${way}, finish` : "Finish"} ${quest.name}.`;
    const rare = !this.leg.path && needs.some((one) => one.rare), tip = visits.map((visit) => tips[visit.quest.id]).filter(Boolean).join(" ");
    this.add(`${letters.work}${quest.id}`, "objectives", text, {
      ...pickContext(context), ...ids(group), ...elite(group, "work"),
      questObjectives: visits.map((visit, i) => ({ quest: visit.quest.name, questId: visit.quest.id, action: "complete", requirements: needs[i].lines })),
      ...(short || !phrase ? { showQuestObjectives: false } : {}),
      ...(tip ? { playerNote: tip } : rare && !visits.some((visit) => visit.quest.kind === "Elite") ? { playerNote: pick(quest.id, ["This drop takes luck. If it has not fallen when the rest here is done, carry on and keep an eye out.", "Do not camp for the drop: move on when everything else here is finished."]) } : {}),
      ...(known ? { locations: [spotOf(visits.length > 1 ? place.zone : whereName(quest, place), place, "Objective location")] } : {}),
    });
  }
}

const isOwn = (group) => group.dungeon !== null || (group.classes !== null && group.classes.length < 6);
const coversClass = ({ classes, crowd }, whole) => members(whole).every((pair) => !classesOf[pair.race].some((name) => classes.includes(name)) || members(crowd).includes(pair));
const pickContext = ({ section, level, crowd, classes, path }) => ({ section, level, crowd, classes, path });
const straightIn = (a, b) => (maps.get(a.zone).continent === maps.get(b.zone).continent ? straight(a, b) : Infinity);
const whereName = (quest, place) => needsOf(quest).places[0] ?? townAt(place) ?? place.zone;

function ids(group) {
  const some = group.visits.map((visit) => visit.quest.id);
  return some.length > 1 ? { questIds: some } : { questId: some[0] };
}

function elite(group, kind) {
  if (!group.visits.some((visit) => visit.quest.kind === "Elite")) return {};
  return { conditions: ["Elite"], ...(kind === "work" ? { playerNote: "The enemies here are elite: bring a friend, or leave it out." } : {}) };
}

// Which way to go, seen from where one stands.
function toward(from, to, inside = false) {
  const city = townAt(to) === to.zone || to.zone === "Undercity";
  if (city) {
    const x = to.x - 50, y = to.y - 50, name = townAt(to);
    const part = Math.hypot(x, y) < 14 ? "the middle" : `the ${direction([0, 0], [-x, -y])}`;
    return inside ? `in ${part} of ${name}` : `In ${part} of ${name}`;
  }
  const way = from.zone === to.zone ? direction(yards(from), yards(to)) : null;
  const town = townAt(from), far = straightIn(from, to);
  const anchor = way ? null : nearestTown(to);
  const text = !way ? (anchor && straight(anchor, to) > 350 ? `${direction(yards(anchor), yards(to))} of ${anchor.name}` : anchor ? `close to ${anchor.name}` : `in ${inText(to.zone)}`) : town ? `${way} of ${town}` : far < 350 ? `a little ${way}` : `further ${way}`;
  return inside ? text : sentence(text);
}

function person(name) {
  const drop = /^item (.+) \(dropped by (.+)\)$/.exec(name);
  if (drop) return { name: drop[2], loot: drop[1].replace(/^(the|an?) /i, "") };
  if (name.startsWith("item ")) return { name: name.slice(5), thing: `from ${the(name.slice(5))} that you find here` };
  if (/^(Strange|Dead|Captured|Homing|Malfunctioning|Great \w+ Spirit|Centaur|Unfinished|Wounded|Dying)\b/.test(name)) return { name: `the ${name}` };
  const plain = name.replace(/ \(npc \d+\)$/, "");
  if (/^(wanted|bounty available|kill on sight)|!$/i.test(plain)) return { name: plain, poster: "a bounty" };
  if (/\b(journal|plank|litter|remains|crate|chest|satchel|bag|poster|letter|book|tome|scroll|map|stone|altar|brazier|grave|figurine|plaque|egg|shipment|cage|bones?|trap|drop|dirt|cactus|plant|pylon|keg|device|machine|barrel|urn|sarcophagus|corpse|tablet|totem|construct|console|shredder|panel|valve|satchel)s?\b/i.test(plain) && !/^(Seer|Brave)/.test(plain))
    return { name: plain, thing: `from ${the(plain)}` };
  return { name: plain };
}

// Neighbouring visits that are one thing to a player: the same person, or work in one spot.
function gather(visits, path) {
  const groups = [];
  const ordered = path ? visits : sortedAtOnePlace(visits);
  for (const visit of ordered) {
    const last = groups.at(-1), classes = visit.quest.classes;
    const together = last && last.kind === visit.kind && last.crowd === visit.crowd && last.classes?.join() === classes?.join() && last.dungeon === visit.quest.dungeon && !visit.grind && (path || last.visits.length < 4)
      && (path || (visit.quest.kind === "Elite") === (last.visits[0].quest.kind === "Elite"))
      && (visit.kind === "work" ? visit.quest.at && last.visits[0].quest.at && (path || straightIn(last.place, visit.place) < 90) : same(last.place, visit.place) && name(last.visits[0]) === name(visit));
    if (together) last.visits.push(visit);
    else groups.push({ kind: visit.kind, place: visit.place, crowd: visit.crowd, classes, dungeon: visit.quest.dungeon, level: visit.level, grind: visit.grind, visits: [visit] });
  }
  return groups;
}
const name = (visit) => (visit.kind === "accept" ? visit.quest.giver : visit.quest.ender);

// In front of one person: first hand in, then take, unless one leads to the other.
function sortedAtOnePlace(visits) {
  const result = [];
  for (let i = 0; i < visits.length;) {
    let end = i;
    while (end < visits.length && same(visits[end].place, visits[i].place) && visits[end].kind !== "work") end++;
    if (end === i) end++;
    const run = visits.slice(i, end);
    const ready = run.filter((visit) => visit.kind === "hand in" && !run.some((other) => other.kind === "accept" && other.quest === visit.quest));
    result.push(...ready, ...run.filter((visit) => !ready.includes(visit)));
    i = end;
  }
  return result;
}
