// Tables of the web site's guides, with the abilities, bosses and items that each guide mentions. They show which
// guides belong to an entry.

/** A class with a specialization. */
export interface Spec {
  id: string;
  className: string;
  specName: string;
  role: string;
}

interface LevelingBuild extends Spec {
  /** Names of abilities. */
  trainAlways: string;
  skipToSaveGold: string;
}

export const levelingBuilds: readonly LevelingBuild[] = [
  {
    id: "bm",
    className: "Hunter",
    specName: "Beast Mastery (1–60)",
    role: "Ranged DPS / Solo Pet",
    trainAlways:
      "Hunter's Mark & Serpent Sting; Mend Pet, Revive Pet & Pet Training; Aspect of the Cheetah (20) & Aspect of the Hawk; Feign Death (30) & Multi-Shot; Bestial Wrath (40)",
    skipToSaveGold:
      "Wing Clip ranks past 1; Eyes of the Beast & Beast Lore; Track Hidden / niche Track spells; High-rank Mongoose Bite & Raptor Strike",
  },
  {
    id: "arms",
    className: "Warrior",
    specName: "Arms 2H Cleave (1–60)",
    role: "Melee DPS (2H)",
    trainAlways:
      "Battle Shout, Heroic Strike & Overpower; Hamstring (Rank 1) & Charge; Sweeping Strikes (30) & Whirlwind (36); Mortal Strike (40) & Execute; Berserker Rage & Intercept",
    skipToSaveGold:
      "Thunder Clap ranks past 1; Hamstring ranks past 1; Mocking Blow & Challenging Shout; Early Slam ranks",
  },
  {
    id: "prot",
    className: "Warrior",
    specName: "Protection Dungeon Tank (1–60)",
    role: "Dungeon Tank",
    trainAlways:
      "Sunder Armor, Revenge & Taunt; Shield Block, Shield Bash & Disarm; Battle Shout & Demoralizing Shout; Last Stand & Shield Slam (40)",
    skipToSaveGold: "Slam & high-rank Heroic Strike; Rend ranks past 14; Hamstring past Rank 1",
  },
  {
    id: "frost",
    className: "Mage",
    specName: "Frost Shatter & AoE (1–60)",
    role: "Ranged DPS / AoE Control",
    trainAlways:
      "Frostbolt (every rank) & Frost Nova (Rank 1 only!); Blink (20), Evocation (20) & Conjure Water/Food; Blizzard & Cone of Cold; Ice Block (30) & Ice Barrier (40)",
    skipToSaveGold:
      "Fireball & Arcane Missiles past 14; Frost Nova ranks past 1; Dampen Magic & Amplify Magic",
  },
  {
    id: "shadow",
    className: "Priest",
    specName: "Shadow Wand & Spirit Tap (1–60)",
    role: "Ranged DPS / Zero-Drink Sustain",
    trainAlways:
      "Power Word: Shield & Shadow Word: Pain; Mind Blast & Mind Flay; Inner Fire & Power Word: Fortitude; Flash Heal / Renew & Shadowform (40)",
    skipToSaveGold:
      "Smite & Holy Fire past 20; Mind Vision, Fade & Mana Burn; High-rank Lesser Heal once Flash Heal unlocks",
  },
  {
    id: "combat",
    className: "Rogue",
    specName: "Combat Swords (1–60)",
    role: "Melee DPS (Dual-Wield)",
    trainAlways:
      "Sinister Strike, Eviscerate & Slice and Dice; Riposte, Evasion, Sprint & Vanish; Blade Flurry (30) & Adrenaline Rush (40); Instant Poison (always latest rank)",
    skipToSaveGold: "Backstab & Ambush while Combat; Early Rupture & Garrote ranks; Feint & Distract extras",
  },
  {
    id: "affliction",
    className: "Warlock",
    specName: "Affliction Drain Tank (1–60)",
    role: "Ranged DPS / Self-Sustain",
    trainAlways:
      "Corruption, Immolate & Siphon Life; Drain Life & Life Tap; Fear, Howl of Terror & Death Coil; Voidwalker / Felhunter key grimoires",
    skipToSaveGold:
      "Curse of Recklessness / Tongues past 1; Drain Mana & Detect Invisibility; Early Rain of Fire & Searing Pain",
  },
  {
    id: "ret",
    className: "Paladin",
    specName: "Retribution 2H (1–60)",
    role: "Melee DPS / Hybrid Sustain",
    trainAlways:
      "Seal of Command, Seal of Righteousness & Judgement; Blessing of Might / Wisdom & Retribution Aura; Holy Light / Flash of Light & Cleanse; Hammer of Justice, Divine Shield & Lay on Hands",
    skipToSaveGold:
      "Turn Undead & Exorcism early ranks; Seal of Light / Wisdom unless AoE pulling; High-rank Hammer of Justice",
  },
  {
    id: "prot",
    className: "Paladin",
    specName: "Protection AoE Tank (1–60)",
    role: "AoE Pulls & Dungeon Tank",
    trainAlways:
      "Consecration & Holy Shield; Righteous Fury, Retribution Aura & Blessing of Wisdom; Seal of Light & Hammer of Justice",
    skipToSaveGold: "Seal of Command while tanking; High-rank Judgement when mana-tight",
  },
  {
    id: "feral",
    className: "Druid",
    specName: "Feral Cat / Bear (1–60)",
    role: "Melee DPS / Hybrid Tank",
    trainAlways:
      "Cat Form (20), Travel Form (30) & Bear Form; Claw, Rake, Rip & Ferocious Bite; Mark of the Wild, Thorns & Regrowth/Rejuvenation",
    skipToSaveGold:
      "Moonfire past 20, Wrath & Starfire; Entangling Roots past Rank 1; Soothe Animal & Hibernate extras",
  },
  {
    id: "enhancement",
    className: "Shaman",
    specName: "Enhancement Melee (1–60)",
    role: "Melee DPS / Shock Hybrid",
    trainAlways:
      "Rockbiter / Windfury Weapon (30); Earth Shock, Flame Shock & Lightning Shield; Ghost Wolf (20) & Healing Wave; Stormstrike",
    skipToSaveGold:
      "High-rank Lightning Bolt / Chain Lightning early; Sentry Totem & Far Sight; Situational Resist Totems while leveling",
  },
];

export interface InstanceGuide {
  id: string;
  name: string;
  type: "dungeon" | "raid";
  levelRange: string;
  zone: string;
  bosses: string[];
}

export const instanceGuides: readonly InstanceGuide[] = [
  {
    id: "deadmines",
    name: "The Deadmines",
    type: "dungeon",
    levelRange: "17–26",
    zone: "Westfall",
    bosses: ["Rhahk'Zor", "Mr. Smite", "Edwin VanCleef"],
  },
  {
    id: "sm",
    name: "Scarlet Monastery",
    type: "dungeon",
    levelRange: "28–44",
    zone: "Tirisfal Glades",
    bosses: ["Arcanist Doan", "Herod", "High Inquisitor Whitemane"],
  },
  {
    id: "zf",
    name: "Zul'Farrak",
    type: "dungeon",
    levelRange: "42–50",
    zone: "Tanaris",
    bosses: ["Antu'sul", "Witch Doctor Zum'rah", "Chief Ukorz Sandscalp"],
  },
  {
    id: "brd",
    name: "Blackrock Depths",
    type: "dungeon",
    levelRange: "52–60",
    zone: "Blackrock Mountain",
    bosses: ["General Angerforge", "Emperor Dagran Thaurissan"],
  },
  {
    id: "strat",
    name: "Stratholme",
    type: "dungeon",
    levelRange: "58–60",
    zone: "Eastern Plaguelands",
    bosses: ["Balnazzar", "Baron Rivendare"],
  },
  {
    id: "onyxia",
    name: "Onyxia's Lair",
    type: "raid",
    levelRange: "60",
    zone: "Dustwallow Marsh",
    bosses: ["Onyxia"],
  },
  {
    id: "zg",
    name: "Zul'Gurub",
    type: "raid",
    levelRange: "60",
    zone: "Stranglethorn Vale",
    bosses: ["High Priestess Jeklik", "Hakkar the Soulflayer"],
  },
  {
    id: "bwl",
    name: "Blackwing Lair",
    type: "raid",
    levelRange: "60",
    zone: "Blackrock Mountain",
    bosses: ["Razorgore the Untamed", "Vaelastrasz the Corrupt", "Nefarian"],
  },
  {
    id: "naxx",
    name: "Naxxramas",
    type: "raid",
    levelRange: "60",
    zone: "Eastern Plaguelands",
    bosses: ["Patchwerk", "Sapphiron", "Kel'Thuzad"],
  },
];

// --- The best items for each slot ---

interface BisSlot {
  slot: string;
  /** The best item, and perhaps a second one that is also good. */
  items: number[];
}

interface RaidBisGuide extends Spec {
  phase1Bis: BisSlot[];
  preRaidBis: BisSlot[];
}

/**
 * Reads one slot from each line: "Ring 1: 13098 Painweaver Band". Another item may follow after "or". The program only
 * uses the numbers; the names are for developers.
 */
const slots = (text: string): BisSlot[] =>
  text
    .trim()
    .split("\n")
    .map((line) => {
      const [slot = "", items = ""] = line.trim().split(": ");
      return { slot, items: items.split(" or ").map((item) => parseInt(item)) };
    });

const leather = `
  Neck: 15411 Mark of Fordring
  Shoulder: 12927 Truestrike Shoulders
  Back: 13340 Cape of the Black Baron
  Hands: 15063 Devilsaur Gauntlets
  Legs: 15062 Devilsaur Leggings
  Ring 1: 13098 Painweaver Band
  Ring 2: 17713 Blackstone Ring
  Trinket 1: 11815 Hand of Justice
  Trinket 2: 13965 Blackhand's Breadth
  Main Hand: 12940 Dal'Rend's Sacred Charge
  Off Hand: 12939 Dal'Rend's Tribal Guardian`;
const healing = `
  Back: 18510 Hide of the Wild
  Ring 1: 16058 Fordring's Seal
  Ring 2: 13178 Rosewine Circle
  Trinket 1: 12930 Briarwood Reed
  Main Hand: 11923 The Hammer of Grace`;
const casting = `
  Neck: 12103 Star of Mystaria
  Back: 13386 Archivist Cape
  Hands: 13253 Hands of Power
  Waist: 11662 Ban'thok Sash
  Legs: 13170 Skyshroud Leggings
  Trinket 1: 12930 Briarwood Reed
  Trinket 2: 13968 Eye of the Beast
  Main Hand: 13964 Witchblade`;

/** The tables only have items that are certain. Slots without one are left out. */
export const bisGuides: readonly RaidBisGuide[] = [
  {
    id: "fury",
    className: "Warrior",
    specName: "Fury Dual-Wield DPS",
    role: "Melee DPS",
    phase1Bis: slots(`
      Head: 12640 Lionheart Helm
      Neck: 18404 Onyxia Tooth Pendant
      Waist: 19137 Onslaught Girdle
      Hands: 19143 Flameguard Gauntlets
      Ring 1: 18821 Quick Strike Ring
      Ring 2: 17063 Band of Accuria
      Trinket 1: 11815 Hand of Justice
      Trinket 2: 13965 Blackhand's Breadth
      Main Hand: 17075 Vis'kag the Bloodletter or 17068 Deathbringer
      Off Hand: 18832 Brutality Blade
      Ranged: 17069 Striker's Mark`),
    preRaidBis: slots(`Head: 12640 Lionheart Helm or 13404 Mask of the Unforgiven${leather}`),
  },
  {
    id: "prot",
    className: "Warrior",
    specName: "Protection Main Tank",
    role: "Raid Tank",
    phase1Bis: slots(`
      Head: 16963 Helm of Wrath or 16866 Helm of Might
      Neck: 17065 Medallion of Steadfast Might
      Shoulder: 16868 Pauldrons of Might
      Chest: 16865 Breastplate of Might
      Wrist: 16861 Bracers of Might
      Hands: 16863 Gauntlets of Might
      Waist: 16864 Belt of Might
      Legs: 16962 Legplates of Wrath or 16867 Legplates of Might
      Feet: 16862 Sabatons of Might
      Off Hand: 17066 Drillborer Disk`),
    preRaidBis: slots(`
      Back: 13397 Stoneskin Gargoyle Cape
      Chest: 14624 Deathbone Chestplate
      Waist: 14620 Deathbone Girdle
      Feet: 14621 Deathbone Sabatons
      Ring 1: 11669 Naglering
      Trinket 1: 11810 Force of Will
      Trinket 2: 13966 Mark of Tyranny
      Off Hand: 12602 Draconian Deflector`),
  },
  {
    id: "mm",
    className: "Hunter",
    specName: "Marksmanship Raid DPS",
    role: "Ranged DPS / Trueshot Aura",
    phase1Bis: slots(`
      Head: 16939 Dragonstalker's Helm or 16846 Giantstalker's Helmet
      Neck: 18404 Onyxia Tooth Pendant
      Shoulder: 16848 Giantstalker's Epaulets
      Back: 17102 Cloak of the Shrouded Mists
      Chest: 16845 Giantstalker's Breastplate
      Wrist: 16850 Giantstalker's Bracers
      Hands: 16852 Giantstalker's Gloves
      Waist: 16851 Giantstalker's Belt
      Legs: 16938 Dragonstalker's Legguards or 16847 Giantstalker's Leggings
      Feet: 16849 Giantstalker's Boots
      Ring 1: 17063 Band of Accuria
      Ring 2: 18821 Quick Strike Ring
      Ranged: 17069 Striker's Mark`),
    preRaidBis: slots(`Head: 13404 Mask of the Unforgiven${leather}`),
  },
  {
    id: "combat",
    className: "Rogue",
    specName: "Combat Swords Raid DPS",
    role: "Melee DPS",
    phase1Bis: slots(`
      Head: 16908 Bloodfang Hood or 16821 Nightslayer Cover
      Neck: 18404 Onyxia Tooth Pendant
      Shoulder: 16823 Nightslayer Shoulder Pads
      Back: 17102 Cloak of the Shrouded Mists
      Chest: 16820 Nightslayer Chestpiece
      Wrist: 16825 Nightslayer Bracelets
      Hands: 16826 Nightslayer Gloves
      Waist: 16827 Nightslayer Belt
      Legs: 16909 Bloodfang Pants or 16822 Nightslayer Pants
      Feet: 16824 Nightslayer Boots
      Ring 1: 17063 Band of Accuria
      Ring 2: 18821 Quick Strike Ring
      Trinket 1: 11815 Hand of Justice
      Main Hand: 18832 Brutality Blade`),
    preRaidBis: slots(`Head: 13404 Mask of the Unforgiven${leather}`),
  },
  {
    id: "frost",
    className: "Mage",
    specName: "Arcane / Frost Raid DPS",
    role: "Ranged Caster DPS",
    phase1Bis: slots(`
      Head: 16914 Netherwind Crown or 16795 Arcanist Crown
      Neck: 18814 Choker of the Fire Lord
      Shoulder: 16797 Arcanist Mantle
      Back: 17078 Sapphiron Drape
      Chest: 19145 Robe of Volatile Power or 16798 Arcanist Robes
      Wrist: 16799 Arcanist Bindings
      Hands: 16801 Arcanist Gloves
      Waist: 19136 Mana Igniting Cord
      Legs: 16915 Netherwind Pants or 16796 Arcanist Leggings
      Feet: 16800 Arcanist Boots
      Ring 1: 19147 Ring of Spell Power
      Trinket 1: 18820 Talisman of Ephemeral Power
      Main Hand: 17103 Azuresong Mageblade`),
    preRaidBis: slots(`Chest: 14152 Robe of the Archmage${casting}`),
  },
  {
    id: "destro",
    className: "Warlock",
    specName: "Affliction / Ruin Raid DPS",
    role: "Ranged Caster DPS",
    phase1Bis: slots(`
      Head: 16929 Nemesis Skullcap or 16808 Felheart Horns
      Neck: 18814 Choker of the Fire Lord
      Shoulder: 16807 Felheart Shoulder Pads
      Back: 17078 Sapphiron Drape
      Chest: 19145 Robe of Volatile Power or 16809 Felheart Robes
      Wrist: 16804 Felheart Bracers
      Hands: 16805 Felheart Gloves
      Waist: 19136 Mana Igniting Cord
      Legs: 16930 Nemesis Leggings or 16810 Felheart Pants
      Feet: 16803 Felheart Slippers
      Ring 1: 19147 Ring of Spell Power
      Trinket 1: 18820 Talisman of Ephemeral Power
      Main Hand: 17103 Azuresong Mageblade`),
    preRaidBis: slots(`Chest: 14153 Robe of the Void${casting}`),
  },
  {
    id: "holy",
    className: "Priest",
    specName: "Discipline / Holy Raid Healer",
    role: "Raid Healer",
    phase1Bis: slots(`
      Head: 16921 Halo of Transcendence or 16813 Circlet of Prophecy
      Neck: 17109 Choker of Enlightenment
      Shoulder: 16816 Mantle of Prophecy
      Chest: 16815 Robes of Prophecy
      Wrist: 16819 Vambraces of Prophecy
      Hands: 16812 Gloves of Prophecy
      Waist: 16817 Girdle of Prophecy
      Legs: 16922 Leggings of Transcendence or 16814 Pants of Prophecy
      Feet: 16811 Boots of Prophecy
      Ring 1: 19140 Cauterizing Band
      Main Hand: 17105 Aurastone Hammer`),
    preRaidBis: slots(`Chest: 14154 Truefaith Vestments${healing}`),
  },
  {
    id: "holy",
    className: "Paladin",
    specName: "Holy Raid Healer",
    role: "Tank Healer / Blessings",
    phase1Bis: slots(`
      Head: 16955 Judgement Crown or 16854 Lawbringer Helm
      Shoulder: 16856 Lawbringer Spaulders
      Chest: 16853 Lawbringer Chestguard
      Wrist: 16857 Lawbringer Bracers
      Hands: 16860 Lawbringer Gauntlets
      Waist: 16858 Lawbringer Belt
      Legs: 16954 Judgement Legplates or 16855 Lawbringer Legplates
      Feet: 16859 Lawbringer Boots
      Ring 1: 19140 Cauterizing Band
      Main Hand: 17105 Aurastone Hammer
      Off Hand: 17106 Malistar's Defender`),
    preRaidBis: slots(healing),
  },
  {
    id: "resto",
    className: "Shaman",
    specName: "Restoration Raid Healer",
    role: "Raid Healer / Totems",
    phase1Bis: slots(`
      Head: 16947 Helmet of Ten Storms or 16842 Earthfury Helmet
      Shoulder: 16844 Earthfury Epaulets
      Chest: 16841 Earthfury Vestments
      Wrist: 16840 Earthfury Bracers
      Hands: 16839 Earthfury Gauntlets
      Waist: 16838 Earthfury Belt
      Legs: 16946 Legplates of Ten Storms or 16843 Earthfury Legguards
      Feet: 16837 Earthfury Boots
      Ring 1: 19140 Cauterizing Band
      Main Hand: 17105 Aurastone Hammer
      Off Hand: 17106 Malistar's Defender`),
    preRaidBis: slots(healing),
  },
  {
    id: "resto",
    className: "Druid",
    specName: "Restoration Raid Healer",
    role: "Raid Healer / Utility",
    phase1Bis: slots(`
      Head: 16900 Stormrage Cover or 16834 Cenarion Helm
      Shoulder: 18810 Wild Growth Spaulders or 16836 Cenarion Spaulders
      Chest: 16833 Cenarion Vestments
      Wrist: 16830 Cenarion Bracers
      Hands: 16831 Cenarion Gloves
      Waist: 16828 Cenarion Belt
      Legs: 16901 Stormrage Legguards or 16835 Cenarion Leggings
      Feet: 16829 Cenarion Boots
      Ring 1: 19140 Cauterizing Band
      Main Hand: 17105 Aurastone Hammer`),
    preRaidBis: slots(healing),
  },
  {
    id: "feral",
    className: "Druid",
    specName: "Feral Cat DPS / Off-Tank",
    role: "Melee DPS / Flex Off-Tank",
    phase1Bis: slots(`
      Neck: 18404 Onyxia Tooth Pendant
      Back: 17102 Cloak of the Shrouded Mists
      Ring 1: 17063 Band of Accuria
      Ring 2: 18821 Quick Strike Ring`),
    preRaidBis: slots(`
      Neck: 15411 Mark of Fordring
      Shoulder: 12927 Truestrike Shoulders
      Back: 13340 Cape of the Black Baron
      Hands: 15063 Devilsaur Gauntlets
      Legs: 15062 Devilsaur Leggings
      Ring 1: 13098 Painweaver Band
      Ring 2: 17713 Blackstone Ring
      Trinket 1: 13965 Blackhand's Breadth`),
  },
];
