// Makes the class plans of a game from its spells and specs: which talent to choose at each level, and what to learn at
// each trainer visit.
import { readFileSync } from "node:fs";
import { specs } from "./specs.mjs";
import { readTable } from "./tables.mjs";

const letters = { forever: "F", era: "E" };
const talentTrees = (game) =>
  JSON.parse(readFileSync(new URL(`../../data/talents/${game}.json`, import.meta.url), "utf8"));
const taughtSpells = readTable("spells.tsv").map((row) => ({
  ...row,
  levels: row.levels.split(" ").map(Number),
}));

function talentsOf(spec, trees) {
  const held = new Map();
  let level = 10;
  return spec.talents.map((line) => {
    const [, tree, talent, goal, note] = /^([^:]+): (.+?) (\d) (.+)$/.exec(line);
    const node = trees[spec.class].find((one) => one.name === tree)?.nodes.find((one) => one.name === talent);
    if (!node) throw new Error(`${spec.name}: no talent ${tree}: ${talent}`);
    const had = held.get(line.split(/ \d /)[0]) ?? 0;
    const startLevel = level;
    held.set(line.split(/ \d /)[0], +goal);
    level += +goal - had;
    return {
      startLevel,
      endLevel: level - 1,
      tree,
      talent,
      points: `${goal}/${node.maxRank}`,
      note: `${note}.`,
    };
  });
}

function trainingOf(spec, spells) {
  return Array.from({ length: 30 }, (_, i) => {
    const level = 2 * (i + 1);
    const taught = [];
    for (const { spell: name, levels, first } of spells) {
      const rank = levels.findIndex((one) => one === level || one === level - 1);
      if (rank < 0 || levels[rank] === 1 || (rank === 0 && first)) continue;
      taught.push({
        name,
        text: levels.length > 1 ? `${name} (R${rank + 1})` : name,
        late: level > (spec.until?.[name] ?? 60),
      });
    }
    const need = taught.filter((one) => spec.need.includes(one.name) && !one.late);
    const isNice = ({ name }) => spec.nice.includes(name) || level >= spec.from?.[name];
    const nice = taught.filter((one) => isNice(one) && !one.late);
    const skip = taught.filter((one) => !need.includes(one) && !nice.includes(one)).map((one) => one.text);
    const priority = need.length ? "essential" : nice.length ? "recommended" : "skip-visit";
    const tip =
      spec.tips[level] ??
      (priority === "skip-visit"
        ? skip.length
          ? "Nothing here helps you now. Keep the gold and walk on."
          : "Your trainer has nothing new today."
        : null);
    return {
      level,
      priority,
      train: [...need, ...nice].map((one) => one.text),
      skip,
      ...(tip ? { tip } : {}),
    };
  });
}

export function classPlans(game) {
  const trees = talentTrees(game);
  const plans = [];
  for (const { [game]: own, ...common } of specs) {
    const spec = { ...common, ...own, tips: { ...common.tips, ...own.tips } };
    const spells = taughtSpells.filter(
      (row) => row.class === spec.class && row.games.includes(letters[game]),
    );
    const { id, name, shortName, roleTag } = spec;
    let plan = plans.find((one) => one.class === spec.class);
    if (!plan) plans.push((plan = { class: spec.class, defaultSpec: id, specs: [] }));
    plan.specs.push({
      id,
      name,
      shortName,
      roleTag,
      whyThisSpec: spec.why,
      weaponProgression: spec.weapons,
      rotationSummary: spec.rotation,
      goldRules: spec.gold,
      talents: talentsOf(spec, trees),
      training: trainingOf(spec, spells),
    });
  }
  return plans;
}
