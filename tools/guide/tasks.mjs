// Writes what a quest asks for: as lines for the card, and as one phrase for the step's sentence.
import { phrases as told } from "./hints.mjs";
import { isRare } from "./needs.mjs";
import { article, inText, isKind, isPerson, list, plural, sentence, the } from "./words.mjs";

const counted = (count, name) =>
  count > 1 ? `${/^\d/.test(name) ? "" : `${count} `}${plural(name)}` : the(name);

const crafts = {
  Alchemy: "an alchemist",
  Blacksmithing: "a blacksmith",
  Cooking: "a cook",
  Engineering: "an engineer",
  Leatherworking: "a leatherworker",
  Mining: "a miner",
  Tailoring: "a tailor",
};

// The phrase for each kind of task as { verb, text, from }, such as "collect", "10 Cactus Apples", "from Cacti".
const say = {
  kill: ({ count, what }) => ({ verb: "kill", text: prey(count, what) }),
  get: (need) => (need.sources.length ? loot(need) : pickUp(need)),
  made: ({ what }) => ({ verb: "make", text: the(what) }),
  buy: ({ count, what, sources: [vendor] }) => ({
    verb: "buy",
    text: counted(count, what),
    from: ` from ${vendor.name}`,
  }),
  craft: ({ count, what, sources: [{ name: craft }] }) => ({
    verb: "get",
    text: counted(count, what),
    from: ` from ${crafts[craft] ?? `somebody who knows ${craft}`} or the auction house`,
  }),
  escort: ({ what }) => ({ verb: "", text: `bring ${what} out alive` }),
  explore: ({ what }) => ({ verb: "go to", text: the(what) }),
  talk: ({ count, what }) => ({ verb: "talk to", text: count > 1 ? counted(count, what) : what }),
  tame: ({ what }) => ({ verb: "", text: `tame ${article(what)} with the rod you got` }),
  do: ({ what }) => ({ verb: "", text: what }),
};
const sayDeed = ({ deed, count, what }) => ({ verb: deed, text: count ? counted(count, what) : what });

function prey(count, name) {
  if (!isKind(name)) return count > 1 ? counted(count, name) : name;
  return count ? counted(count, name) : plural(name);
}

function pickUp({ count, what }) {
  const part = /^(head|pelt|eggs) of /.test(what);
  return { verb: count > 1 ? "collect" : "get", text: part ? `the ${what}` : counted(count, what) };
}

function loot(need) {
  const { count, what } = need;
  const [{ name: source, isAlive }] = need.sources;
  const many = count > 1;
  const text = counted(count, what);
  const [, anywhere] = /^world drop.*: (.+)$/.exec(source) ?? [];
  if (anywhere) return { verb: many ? "collect" : "get", text, from: ` from ${anywhere}`, rare: !many };
  const [, craft] = / \((.+)\)$/.exec(source) ?? [];
  if (craft) return { verb: "get", text, from: ` with ${craft} or from the auction house` };
  const isItself = plural(source.toLowerCase()) === plural(what.toLowerCase());
  if (isItself || (!isAlive && what.startsWith(`${source} `)))
    return { verb: many ? "gather" : "pick up", text };
  const [owner] = what.split("'");
  if (!many && (what.includes(source) || source.split(" ").includes(owner))) return { verb: "get", text };
  return { verb: many ? "collect" : "get", text, from: ` from ${sourcesOf(need)}`, rare: isRare(need) };
}

// Names two kinds of enemies at most. A player who has found these two also finds the others.
function sourcesOf({ count, what, sources, isNew }) {
  const many = count > 1;
  const isNamed = (name) => !many && /'s? /.test(what) && name.includes(what.split("'")[0].split(" ").at(-1));
  const [first, second] = sources.map(({ name, isAlive }) => {
    if (isKind(name) && !isNamed(name)) return many ? plural(name) : article(name);
    const isThing = !isAlive && !isNew && !/(?<! of) the /.test(name);
    if (isThing) return many ? plural(name) : the(name);
    if (isPerson(name)) return many && !isNamed(name) ? plural(name) : name;
    return many ? plural(name) : the(name);
  });
  const isPair = sources.length > 1 && sources[0].isKind && sources[1].isKind && !isNamed(sources[0].name);
  return isPair ? `${first}${many ? " and " : " or "}${second}` : first;
}

function taskOf(need, quest) {
  const isAway = need.place && quest.at && need.place.zone !== quest.at.zone && !quest.part;
  const found = need.also.some(({ zone }) => zone === quest.at?.zone);
  const where = isAway && !found ? `in ${inText(need.place.zone)}` : need.where;
  return { ...(say[need.deed] ?? sayDeed)({ ...need, isNew: quest.isNew }), where };
}

export function tasksOf(quest) {
  if (told[quest.id] && !quest.part)
    return { lines: [sentence(told[quest.id])], phrase: told[quest.id], told: true, places: [], rare: false };
  // If there are three things to use and each has the number 3, there are three in total.
  const isEach =
    quest.needs.length > 1 &&
    quest.needs.every(({ deed, count }) => deed === "use" && count === quest.needs.length);
  const tasks = quest.needs.map((need) => taskOf(isEach ? { ...need, count: 1 } : need, quest));
  const lines = tasks.map(({ verb, text, from = "", where }) =>
    sentence(`${verb ? `${verb} ` : ""}${text}${from}${where ? ` (${where})` : ""}`),
  );
  const places = [...new Set(tasks.map(({ where }) => where).filter((where) => /^[A-Z]/.test(where)))];
  const vague =
    !quest.at && tasks.map(({ where }) => where).find((where) => where && !places.includes(where));
  return {
    lines: [...new Set(lines)],
    phrase: phraseOf(tasks) + (vague ? ` (${vague})` : ""),
    told: tasks.some(({ verb }) => !verb),
    places,
    rare: tasks.some(({ rare }) => rare),
  };
}

// Neighbouring tasks with the same verb are joined, so that the verb appears once.
function phraseOf(tasks) {
  const phrases = [];
  for (const task of tasks) {
    const last = phrases.at(-1);
    if (last && last.verb === task.verb && task.verb) last.things.push(task);
    else phrases.push({ verb: task.verb, things: [task] });
  }
  return list(phrases.map(({ verb, things }) => `${verb ? `${verb} ` : ""}${listOf(things)}`));
}

// If one creature drops several of the things, it is named once.
function listOf(things) {
  const texts = [];
  for (let i = 0; i < things.length; i++) {
    const { from = "" } = things[i];
    const some = [things[i].text];
    while (from && things[i + 1]?.from === from) some.push(things[++i].text);
    texts.push(list(some) + from);
  }
  return texts.length > 1 && texts.some((text) => / and /.test(text)) ? texts.join(", and ") : list(texts);
}
