// A raid night as the game logs it. Some bosses are killed, others not, and the log shows the reasons.

const modern = { version: 22, powers: "1081,960,2305,340,0,0,0,27562,30000,0" };
const older = { version: 9, powers: "0,0,0,0,0,-1,0,0,0" };

/**
 * For each client: the log's first line, the values between a unit's health and its place, the level of bosses, and the
 * form of players' names.
 */
const layouts = {
  retail: { ...modern, level: 92, build: "12.0.7", project: 1, realm: "Sylvanas-EU" },
  forever: { ...modern, level: 63, build: "1.60.1", project: 18, realm: "Normal-EU", surnames: true },
  classic: { ...older, level: 93, build: "5.5.4", project: 19, realm: "Sylvanas-EU" },
  classic_era: { ...older, level: 63, build: "1.15.8", project: 2, realm: "Sylvanas-EU" },
  classic_anniversary: { ...older, level: 73, build: "2.5.5", project: 5, realm: "Sylvanas-EU" },
};

/** The values for each class: `spec` is the number that Retail logs, `calling` the one of WoW Forever. */
const kits = {
  Guard: {
    spec: 73,
    talents: "0,10,41",
    calling: 1491,
    reach: 4,
    power: 260,
    spells: ['11597,"Sunder Armor"', '23925,"Shield Slam"', '11601,"Revenge"'],
  },
  Warrior: {
    spec: 72,
    talents: "17,34,0",
    calling: 1491,
    reach: 6,
    power: 640,
    spells: ['23881,"Bloodthirst"', '1680,"Whirlwind"', '20662,"Execute"'],
  },
  Rogue: {
    spec: 260,
    talents: "15,31,5",
    calling: 1488,
    reach: 6,
    power: 600,
    spells: ['11294,"Sinister Strike"', '31016,"Eviscerate"', '25300,"Backstab"'],
  },
  Mage: {
    spec: 64,
    talents: "17,0,34",
    calling: 1482,
    reach: 28,
    power: 760,
    spells: ['25304,"Frostbolt"', '10161,"Cone of Cold"'],
  },
  Warlock: {
    spec: 265,
    talents: "30,21,0",
    calling: 1490,
    reach: 30,
    power: 700,
    spells: ['25307,"Shadow Bolt"', '11672,"Corruption"'],
    pet: { npc: 416, name: "Quizrik", power: 190, spells: ['11763,"Firebolt"'] },
  },
  Hunter: {
    spec: 254,
    talents: "10,31,10",
    calling: 1485,
    reach: 33,
    power: 560,
    spells: ['20904,"Aimed Shot"', '25294,"Multi-Shot"', '75,"Auto Shot"'],
    pet: { npc: 2043, name: "Grimjaw", power: 230, spells: ['17261,"Bite"'] },
  },
  Priest: {
    spec: 257,
    talents: "21,30,0",
    calling: 1487,
    reach: 24,
    heals: 640,
    spells: ['10917,"Flash Heal"', '25314,"Greater Heal"', '25315,"Renew"'],
  },
  Druid: {
    spec: 105,
    talents: "11,0,40",
    calling: 1484,
    reach: 26,
    heals: 560,
    spells: ['25297,"Healing Touch"', '9858,"Regrowth"'],
  },
};

const auras = {
  fortitude: '10938,"Power Word: Fortitude"',
  mongoose: '17538,"Elixir of the Mongoose"',
  supremePower: '17628,"Supreme Power"', // the effect of the flask with this name
  dragonslayer: '22888,"Rallying Cry of the Dragonslayer"',
};

const raiders =
  `Torgrimm Steinfaust Guard, Brannoc Ashmere Guard, Quill Fernhollow Warrior, Hestia Birchwell Warrior,
  Corin Ashmere Rogue, Corin Birchwell Rogue, Arvenna Fernhollow Mage, Maerwyn Vale Mage, Isolde Thorne Mage,
  Zarek Duskwood Warlock, Vexa Marrow Warlock, Beldric Reed Hunter, Fenris Stormgate Hunter, Elodwen Birchwell Priest,
  Liora Dawnmore Priest, Oswin Hale Priest, Sorrel Briar Druid, Tamsin Oakes Druid`
    .split(",")
    .map((raider) => raider.trim().split(" "));

const bosses = [
  { encounter: 663, npc: 12118, name: "Emberlord Vask", spell: '19698,"Inferno"', most: 420_000 },
  { encounter: 664, npc: 11982, name: "Gravemaw", spell: '19408,"Panic Roar"', most: 520_000 },
  { encounter: 672, npc: 11502, name: "Queen Cindra", spell: '20566,"Wrath of Cinders"', most: 760_000 },
];

const hound = { npc: 11671, name: "Core Hound", spell: '19272,"Lava Breath"', most: 160_000 };

/**
 * The pulls of the night. If a boss has a `fury` above 1.5, the raid loses. A pull without a boss is a fight against
 * weaker enemies. With `reloads`, a player reloads the interface during the fight, and the log starts again.
 */
const night = [
  { fury: 0.4 },
  { boss: 0, fury: 1 },
  { fury: 0.4 },
  { boss: 1, fury: 1.75 },
  { boss: 1, fury: 1.1, reloads: true },
  { boss: 2, fury: 1.9 },
  { boss: 2, fury: 1.8 },
  { boss: 2, fury: 1 },
];

/** Random numbers that are the same for the same seed. */
function dice(seed) {
  return () => {
    seed = (seed + 0x6d2b79f5) | 0;
    let mixed = Math.imul(seed ^ (seed >>> 15), 1 | seed);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

const nobodysGuid = "0000000000000000";
const nobody = `${nobodysGuid},nil,0x80000000,0x80000000`;
const mapId = 1453;
const hex = (number, digits) => number.toString(16).toUpperCase().padStart(digits, "0");
const two = (number) => String(number).padStart(2, "0");

class RaidNight {
  lines = [];

  constructor(flavor, start) {
    this.layout = layouts[flavor];
    this.hoursAhead = Math.round(-start.getTimezoneOffset() / 60);
    this.now = start.getTime() + this.hoursAhead * 3_600_000; // the game writes local time
    this.roll = dice(7);
    this.players = raiders.map(([first, surname, kit], at) => {
      const guid = `Player-5821-${hex(0x0b3c51d7 + at * 977, 8)}`;
      // In games without surnames, every name exists only once on a realm.
      const isNamesake = raiders.findIndex(([name]) => name === first) < at;
      const names = this.layout.surnames ? [first, surname] : [isNamesake ? surname : first];
      const name = [...names, this.layout.realm].join("-");
      const text = `${guid},"${name}",0x51${at ? 4 : 1},0x80000000`;
      // Flasks, world buffs and pets were there before the log began.
      const held = new Set(at % 4 ? [auras.dragonslayer] : []);
      if (["Mage", "Warlock"].includes(kit)) held.add(auras.supremePower);
      const player = { guid, text, most: 100, level: 71, angle: at * 2.4, auras: held, ...kits[kit] };
      if (player.pet) player.pet = this.petOf(player, at);
      return player;
    });
    this.begin();
    this.write('ZONE_CHANGE,409,"Molten Core",9');
    this.write(`MAP_CHANGE,${mapId},"Molten Core",1666.666626,-1133.333252,3449.999756,-750.000000`);
    for (const [at, player] of this.players.entries()) if (at % 3) this.take(player, auras.mongoose);
  }

  petOf(owner, at) {
    const { npc, name, ...kit } = owner.pet;
    const guid = `Pet-0-4511-409-2211-${npc}-${hex(0x0100c4d21b + at, 10)}`;
    const text = `${guid},"${name}",0x1114,0x80000000`;
    return { guid, text, owner, health: 4000, most: 4000, level: 60, angle: at * 3.1, reach: 5, ...kit };
  }

  begin() {
    const { version, build, project } = this.layout;
    this.write(
      `COMBAT_LOG_VERSION,${version},ADVANCED_LOG_ENABLED,1,BUILD_VERSION,${build},PROJECT_ID,${project}`,
    );
  }

  write(event) {
    const time = new Date(this.now);
    const date = `${time.getUTCMonth() + 1}/${time.getUTCDate()}/${time.getUTCFullYear()}`;
    // The game writes the player's clock, and behind the milliseconds how many hours that is ahead of UTC.
    const clock = [time.getUTCHours(), time.getUTCMinutes(), time.getUTCSeconds()].map(two).join(":");
    this.lines.push(
      `${date} ${clock}.${String(this.now % 1000).padStart(3, "0")}${this.hoursAhead}  ${event}\r\n`,
    );
  }

  event(name, from, to, ...rest) {
    this.write([name, from?.text ?? nobody, to?.text ?? nobody, ...rest].join(","));
  }

  any(list) {
    return list[Math.floor(this.roll() * list.length)];
  }

  /** Everybody walks slowly around the boss, and runs away before it breathes fire. */
  place(unit) {
    const since = (this.now - this.pulled) / 1000;
    const boss = { x: 838 + 9 * Math.sin(since / 31), y: -831 + 7 * Math.cos(since / 23) };
    if (unit === this.boss) return boss;
    const angle = unit.angle + since / 40;
    const reach = unit.reach + (since % 45 > 38 ? 9 : 0);
    return { x: boss.x + reach * Math.cos(angle), y: boss.y + reach * Math.sin(angle) };
  }

  state(unit) {
    const { x, y } = this.place(unit);
    const health = Math.max(0, Math.round(unit.health));
    const place = `${x.toFixed(2)},${y.toFixed(2)},${mapId},${(this.roll() * 6.28).toFixed(4)},${unit.level}`;
    return `${unit.guid},${unit.owner?.guid ?? nobodysGuid},${health},${unit.most},${this.layout.powers},${place}`;
  }

  /** One percent of a player's health is 52 points. */
  hurt(name, player, percent, { from = this.boss, spell = [], kind = [], end = "nil,nil,nil" } = {}) {
    if (player.health <= 0) return;
    const amount = Math.round(percent * 52);
    player.health -= percent;
    const state = this.state(name === "SWING_DAMAGE" ? from : player);
    const overkill = player.health < 0 ? Math.round(-player.health * 52) : -1;
    this.event(
      name,
      from,
      player,
      ...spell,
      state,
      ...kind,
      `${amount},${Math.round(amount * 1.4)},${overkill},4,0,0,0,${end}`,
    );
    if (player.health <= 0) this.die(player);
  }

  take(player, aura, from = player) {
    if (player.auras.has(aura)) return;
    player.auras.add(aura);
    this.event("SPELL_AURA_APPLIED", from, player, aura, "0x2,BUFF");
  }

  /** After a death, only flasks are still active. */
  die(player) {
    for (const aura of player.auras) {
      if (aura === auras.supremePower) continue;
      player.auras.delete(aura);
      this.event("SPELL_AURA_REMOVED", player, player, aura, "0x2,BUFF");
    }
    this.event("UNIT_DIED", null, player, 0);
  }

  attack(player) {
    const spell = `${this.any(player.spells)},0x1`;
    const isSwing = player.reach < 10 && this.roll() < 0.5;
    if (this.roll() < 0.06) return this.event("SPELL_MISSED", player, this.boss, spell, "RESIST,nil,ST");
    if (!isSwing) this.event("SPELL_CAST_SUCCESS", player, this.boss, spell, this.state(player));
    const isCritical = this.roll() < 0.22;
    const amount = Math.round(player.power * (0.7 + this.roll() * 0.6) * (isCritical ? 2 : 1));
    const figures = `${amount},${Math.round(amount * 1.2)},-1,1,0,0,0,${isCritical ? 1 : "nil"},nil,nil`;
    this.boss.health -= amount;
    if (isSwing) this.event("SWING_DAMAGE", player, this.boss, this.state(player), figures);
    else this.event("SPELL_DAMAGE", player, this.boss, spell, this.state(this.boss), figures, "ST");
  }

  heal(healer) {
    const target = this.living().reduce((worst, player) => (player.health < worst.health ? player : worst));
    const spell = `${this.any(healer.spells)},0x2`;
    const amount = Math.round(healer.heals * (0.7 + this.roll() * 0.6));
    const over = Math.max(0, Math.round(amount - (100 - target.health) * 52));
    target.health = Math.min(100, target.health + amount / 52);
    this.event("SPELL_CAST_SUCCESS", healer, target, spell, this.state(healer));
    this.event("SPELL_HEAL", healer, target, spell, this.state(target), `${amount},${amount},${over},0,nil`);
  }

  /**
   * The boss hits its tank hard and the others a little. Every 15 seconds it burns everybody, unless a player
   * interrupts it.
   */
  rage(fury) {
    const isCrushing = this.roll() < 0.15;
    const end = `nil,nil,${isCrushing ? 1 : "nil"}`;
    this.hurt("SWING_DAMAGE", this.living()[0], fury * (isCrushing ? 21 : 14), { end });
    const singe = { spell: ['19659,"Ember Rain",0x4'], end: "nil,nil,nil,AOE" };
    for (let i = 0; i < 5; i++) this.hurt("SPELL_PERIODIC_DAMAGE", this.any(this.players), fury * 2, singe);

    if (this.now - this.pulled < (this.breaths + 1) * 15_000 || this.living().length === 0) return;
    this.breaths += 1;
    const { spell } = this.boss;
    if (this.roll() < 0.4) {
      return this.event(
        "SPELL_INTERRUPT",
        this.any(this.living()),
        this.boss,
        '1769,"Kick",0x1',
        `${spell},4`,
      );
    }
    const burn = { spell: [`${spell},0x4`], end: "nil,nil,nil,AOE" };
    for (const player of this.players)
      this.hurt("SPELL_DAMAGE", player, fury * (12 + this.roll() * 12), burn);
    if (this.roll() < 0.3)
      this.hurt("ENVIRONMENTAL_DAMAGE", this.any(this.players), 16, { from: null, kind: ["Lava"] });
  }

  living() {
    return this.players.filter(({ health }) => health > 0);
  }

  /** Everybody is alive again. After a wipe, half of the players who had an elixir use another one. */
  prepare() {
    const priest = this.players.find(({ spec }) => spec === kits.Priest.spec);
    for (const [at, player] of this.players.entries()) {
      player.health = 100;
      this.take(player, auras.fortitude, priest);
      if (at % 3 === 1) this.take(player, auras.mongoose);
    }
  }

  /**
   * The line that the game writes for each player when a boss fight starts: gear, talents, and the active effects with
   * the players who cast them.
   */
  describe({ guid, spec, talents, calling, auras }) {
    const figures = `1,198,197,517,450,320,${"0,".repeat(15)}1492`;
    const nodes = "[(82563,103451,1)],(0,0,0,0)";
    const told = {
      1: `${spec},${nodes}`,
      18: `${calling},${nodes}`,
      19: "48,(,2,0,0,1,1,1,-1),()",
    }[this.layout.project];
    const gear = "[(231167,76,(0,6933,0),(),()),(228247,66,(),(),())]";
    const held = [...auras].map((aura) => `${guid},${aura.split(",")[0]}${told ? ",1" : ""}`);
    this.write(`COMBATANT_INFO,${guid},${figures},${told ?? `0,(${talents}),()`},${gear},[${held}],0,0,0,0`);
  }

  pull({ boss, fury, reloads, isCut }) {
    const { encounter, npc, name, spell, most } = bosses[boss] ?? hound;
    const guid = `Creature-0-4511-409-2211-${npc}-${hex(this.now % 2 ** 32, 10)}`;
    this.boss = {
      guid,
      text: `${guid},"${name}",0x10a48,0x80000000`,
      health: most,
      most,
      level: this.layout.level,
      spell,
    };
    this.prepare();
    this.pulled = this.now;
    this.breaths = 0;
    if (encounter) {
      this.write(`ENCOUNTER_START,${encounter},"${name}",9,40,409`);
      for (const player of this.players) this.describe(player);
    }
    while (this.boss.health > 0 && this.living().length > 0) {
      this.now += 1_500;
      for (const player of this.living()) {
        this.now += Math.floor(this.roll() * 25);
        if (player.heals) this.heal(player);
        else if (this.roll() < 0.8) this.attack(player);
        if (player.pet && this.roll() < 0.7) this.attack(player.pet);
      }
      if (this.roll() < 0.05)
        this.event("SPELL_CAST_SUCCESS", this.any(this.living()), null, '17534,"Healing Potion",0x1');
      this.rage(fury * (1 + (this.now - this.pulled) / 400_000));
      if (this.now - this.pulled < 30_000) continue;
      if (isCut) return this.cut();
      if (reloads) this.begin();
      reloads = false;
    }
    const isKill = this.boss.health <= 0;
    if (isKill) this.event("UNIT_DIED", null, this.boss, 0);
    if (encounter)
      this.write(`ENCOUNTER_END,${encounter},"${name}",9,40,${isKill ? 1 : 0},${this.now - this.pulled}`);
    this.now += 90_000;
  }

  /** Cuts the last line in the middle, as if the disk was full or the game had crashed. */
  cut() {
    this.heal(this.players.find(({ heals }) => heals));
    this.lines.push(this.lines.pop().split(",").slice(0, 16).join(","));
  }
}

/** The log of the whole night, or of other pulls. */
export function raidLog(flavor, start, pulls = night) {
  const raid = new RaidNight(flavor, start);
  for (const pull of pulls) raid.pull(pull);
  if (pulls === night) raid.write('ZONE_CHANGE,1,"Kalimdor",0');
  return raid.lines.join("");
}
