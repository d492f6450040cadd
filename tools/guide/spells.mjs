// The levels at which trainers teach each ability and its higher ranks. Abilities from talents and quests are not in
// this list.
const table = (text) =>
  Object.fromEntries(
    text
      .trim()
      .split("\n")
      .map((line) => {
        const [name, levels] = line.trim().split(/: (?=\d)/);
        return [name, levels.split(" ").map(Number)];
      }),
  );

export const spells = {
  druid: table(`
    Wrath: 1 6 14 22 30 38 46 54
    Healing Touch: 1 8 14 20 26 32 38 44 50 56
    Mark of the Wild: 1 10 20 30 40 50 60
    Moonfire: 4 10 16 22 28 34 40 46 52 58
    Rejuvenation: 4 10 16 22 28 34 40 46 52 58
    Thorns: 6 14 24 34 44 54
    Entangling Roots: 8 18 28 38 48 58
    Maul: 10 18 26 34 42 50 58
    Demoralizing Roar: 10 20 32 42 52
    Enrage: 12
    Regrowth: 12 18 24 30 36 42 48 54 60
    Bash: 14 30 46
    Cure Poison: 14
    Swipe: 16 24 34 44 54
    Faerie Fire: 18 30 42 54
    Hibernate: 18 38 58
    Cat Form: 20
    Claw: 20 28 38 48 58
    Prowl: 20 40 60
    Rip: 20 28 36 44 52 60
    Starfire: 20 26 34 42 50 58
    Rebirth: 20 30 40 50 60
    Shred: 22 30 38 46 54
    Soothe Animal: 22 38 54
    Rake: 24 34 44 54
    Remove Curse: 24
    Tiger's Fury: 24 36 48 60
    Abolish Poison: 26
    Dash: 26 46
    Cower: 28 40 52
    Challenging Roar: 28
    Travel Form: 30
    Tranquility: 30 40 50 60
    Ferocious Bite: 32 40 48 56
    Ravage: 32 42 50 58
    Track Humanoids: 32
    Frenzied Regeneration: 36 46 56
    Pounce: 36 46 56
    Dire Bear Form: 40
    Feline Grace: 40
    Hurricane: 40 50 60
    Innervate: 40
    Barkskin: 44`),
  hunter: table(`
    Raptor Strike: 1 8 16 24 32 40 48 56
    Serpent Sting: 4 10 18 26 34 42 50 58
    Aspect of the Monkey: 4
    Arcane Shot: 6 12 20 28 36 44 52 60
    Hunter's Mark: 6 22 40 58
    Concussive Shot: 8
    Aspect of the Hawk: 10 18 28 38 48 58
    Mend Pet: 12 20 28 36 44 52 60
    Wing Clip: 12 38 60
    Distracting Shot: 12 20 30 40 50 60
    Scare Beast: 14 30 46
    Eagle Eye: 14
    Eyes of the Beast: 14
    Immolation Trap: 16 26 36 46 56
    Mongoose Bite: 16 30 44 58
    Multi-Shot: 18 30 42 54
    Track Undead: 18
    Aspect of the Cheetah: 20
    Disengage: 20 34 48
    Freezing Trap: 20 40 60
    Scorpid Sting: 22 32 42 52
    Beast Lore: 24
    Track Hidden: 24
    Rapid Fire: 26
    Track Elementals: 26
    Frost Trap: 28
    Feign Death: 30
    Aspect of the Beast: 30
    Flare: 32
    Track Demons: 32
    Explosive Trap: 34 44 54
    Viper Sting: 36 46 56
    Aspect of the Pack: 40
    Track Giants: 40
    Volley: 40 50 58
    Aspect of the Wild: 46 56
    Track Dragonkin: 50`),
  mage: table(`
    Fireball: 1 6 12 18 24 30 36 42 48 54 60
    Frost Armor: 1 10 20
    Arcane Intellect: 1 14 28 42 56
    Frostbolt: 4 8 14 20 26 32 38 44 50 56
    Conjure Water: 4 10 20 30 40 50
    Conjure Food: 6 12 22 32 42 52
    Fire Blast: 6 14 22 30 38 46 54
    Polymorph: 8 20 40 60
    Arcane Missiles: 8 16 24 32 40 48 56
    Frost Nova: 10 26 40 54
    Dampen Magic: 12 24 36 48 60
    Slow Fall: 12
    Arcane Explosion: 14 22 30 38 46 54
    Flamestrike: 16 24 32 40 48 56
    Detect Magic: 16
    Remove Lesser Curse: 18
    Amplify Magic: 18 30 42 54
    Blink: 20
    Evocation: 20
    Blizzard: 20 28 36 44 52 60
    Mana Shield: 20 28 36 44 52 60
    Fire Ward: 20 30 40 50 60
    Scorch: 22 28 34 40 46 52 58
    Frost Ward: 22 32 42 52
    Counterspell: 24
    Cone of Cold: 26 34 42 50 58
    Conjure Mana Agate: 28
    Ice Armor: 30 40 50 60
    Mage Armor: 34 46 58
    Conjure Mana Jade: 38
    Conjure Mana Citrine: 48
    Conjure Mana Ruby: 58`),
  paladin: table(`
    Holy Light: 1 6 14 22 30 38 46 54
    Seal of Righteousness: 1 10 18 26 34 42 50 58
    Devotion Aura: 1 10 20 30 40 50 60
    Blessing of Might: 4 12 22 32 42 52
    Judgement: 4
    Divine Protection: 6 18
    Seal of the Crusader: 6 12 22 32 42 52
    Hammer of Justice: 8 24 40 54
    Purify: 8
    Lay on Hands: 10 30 50
    Blessing of Protection: 10 24 38
    Blessing of Wisdom: 14 24 34 44 54
    Retribution Aura: 16 26 36 46 56
    Righteous Fury: 16
    Blessing of Freedom: 18
    Flash of Light: 20 26 34 42 50 58
    Exorcism: 20 28 36 44 52 60
    Sense Undead: 20
    Concentration Aura: 22
    Seal of Justice: 22
    Turn Undead: 24 38 52
    Redemption: 24 36 48 60
    Blessing of Salvation: 26
    Shadow Resistance Aura: 28 40 52
    Seal of Light: 30 40 50 60
    Divine Intervention: 30
    Frost Resistance Aura: 32 44 56
    Divine Shield: 34 50
    Fire Resistance Aura: 36 48 60
    Seal of Wisdom: 38 48 58
    Blessing of Light: 40 50 60
    Cleanse: 42
    Hammer of Wrath: 44 52 60
    Blessing of Sacrifice: 46 54
    Holy Wrath: 50 60`),
  priest: table(`
    Smite: 1 6 14 22 30 38 46 54
    Power Word: Fortitude: 1 12 24 36 48 60
    Lesser Heal: 1 4 10
    Shadow Word: Pain: 4 10 18 26 34 42 50 58
    Power Word: Shield: 6 12 18 24 30 36 42 48 54 60
    Renew: 8 14 20 26 32 38 44 50 56
    Fade: 8 20 30 40 50 60
    Mind Blast: 10 16 22 28 34 40 46 52 58
    Resurrection: 10 22 34 46 58
    Inner Fire: 12 20 30 40 50 60
    Psychic Scream: 14 28 42 56
    Cure Disease: 14
    Heal: 16 22 28 34
    Dispel Magic: 18 36
    Flash Heal: 20 26 32 38 44 50 56
    Holy Fire: 20 24 30 36 42 48 54 60
    Mind Soothe: 20 36 52
    Shackle Undead: 20 40 60
    Mind Vision: 22 44
    Mana Burn: 24 32 40 48 56
    Mind Flay: 28 36 44 52 60
    Mind Control: 30 44 58
    Shadow Protection: 30 42 56
    Prayer of Healing: 30 40 50 60
    Abolish Disease: 32
    Levitate: 34
    Greater Heal: 40 46 52 58`),
  rogue: table(`
    Sinister Strike: 1 6 14 22 30 38 46 54
    Eviscerate: 1 8 16 24 32 40 48 56
    Stealth: 1 20 40 60
    Backstab: 4 12 20 28 36 44 52 60
    Pick Pocket: 4
    Gouge: 6 18 32 46 60
    Evasion: 8
    Sprint: 10 34 58
    Slice and Dice: 10 42
    Sap: 10 28 48
    Kick: 12 26 42 58
    Garrote: 14 22 30 38 46 54
    Expose Armor: 14 26 36 46 56
    Feint: 16 28 40 52
    Pick Lock: 16
    Ambush: 18 26 34 42 50 58
    Rupture: 20 28 36 44 52 60
    Vanish: 22 42
    Distract: 22
    Detect Traps: 24
    Cheap Shot: 26
    Kidney Shot: 30 50
    Disarm Trap: 30
    Blind: 34
    Safe Fall: 40`),
  shaman: table(`
    Lightning Bolt: 1 8 14 20 26 32 38 44 50 56
    Rockbiter Weapon: 1 8 16 24 34 44 54
    Healing Wave: 1 6 12 18 24 32 40 48 56
    Earth Shock: 4 8 14 24 36 48 60
    Earthbind Totem: 6
    Lightning Shield: 8 16 24 32 40 48 56
    Stoneclaw Totem: 8 18 28 38 48 58
    Flame Shock: 10 18 28 40 52
    Flametongue Weapon: 10 18 26 36 46 56
    Strength of Earth Totem: 10 24 38 52
    Searing Totem: 20 30 40 50 60
    Purge: 12 32
    Fire Nova Totem: 12 22 32 42 52
    Ancestral Spirit: 12 24 36 48 60
    Stoneskin Totem: 14 24 34 44 54
    Cure Poison: 16
    Tremor Totem: 18
    Ghost Wolf: 20
    Lesser Healing Wave: 20 28 36 44 52 60
    Frost Shock: 20 34 46 58
    Frostbrand Weapon: 20 28 38 48 58
    Healing Stream Totem: 30 40 50 60
    Cure Disease: 22
    Water Breathing: 22
    Poison Cleansing Totem: 22
    Frost Resistance Totem: 24 38 54
    Mana Spring Totem: 26 36 46 56
    Magma Totem: 26 36 46 56
    Far Sight: 26
    Flametongue Totem: 28 38 48 58
    Fire Resistance Totem: 28 42 58
    Water Walking: 28
    Windfury Weapon: 30 40 50 60
    Astral Recall: 30
    Reincarnation: 30
    Grounding Totem: 30
    Nature Resistance Totem: 30 44 60
    Chain Lightning: 32 40 48 56
    Windfury Totem: 32 42 52
    Sentry Totem: 34
    Windwall Totem: 36 46 56
    Disease Cleansing Totem: 38
    Chain Heal: 40 46 54
    Grace of Air Totem: 42 56
    Tranquil Air Totem: 50`),
  warlock: table(`
    Shadow Bolt: 1 6 12 20 28 36 44 52 60
    Immolate: 1 10 20 30 40 50 60
    Demon Skin: 1 10
    Corruption: 4 14 24 34 44 54 60
    Curse of Weakness: 4 12 22 32 42 52
    Life Tap: 6 16 26 36 46 56
    Curse of Agony: 8 18 28 38 48 58
    Fear: 8 32 56
    Create Healthstone: 10 22 34 46 58
    Drain Soul: 10 24 38 52
    Health Funnel: 12 20 28 36 44 52 60
    Drain Life: 14 22 30 38 46 54
    Curse of Recklessness: 14 28 42 56
    Unending Breath: 16
    Create Soulstone: 18 30 40 50 60
    Searing Pain: 18 26 34 42 50 58
    Demon Armor: 20 30 40 50 60
    Rain of Fire: 20 34 46 58
    Ritual of Summoning: 20
    Eye of Kilrogg: 22
    Drain Mana: 24 34 44 54
    Sense Demons: 24
    Curse of Tongues: 26 50
    Banish: 28 48
    Hellfire: 30 42 54
    Enslave Demon: 30 44 58
    Shadow Ward: 32 42 52
    Curse of the Elements: 32 46 60
    Howl of Terror: 40 54
    Death Coil: 42 50 58
    Curse of Shadow: 44 56
    Soul Fire: 48 56`),
  warrior: table(`
    Heroic Strike: 1 8 16 24 32 40 48 56
    Battle Shout: 1 12 22 32 42 52
    Charge: 4 26 46
    Rend: 4 10 20 30 40 50 60
    Thunder Clap: 6 18 28 38 48 58
    Parry: 6
    Hamstring: 8 32 54
    Bloodrage: 10
    Sunder Armor: 10 22 34 46 58
    Overpower: 12 28 44 60
    Shield Bash: 12 32 52
    Demoralizing Shout: 14 24 34 44 54
    Revenge: 14 24 34 44 54
    Shield Block: 16
    Mocking Blow: 16 26 36 46 56
    Disarm: 18
    Cleave: 20 30 40 50 60
    Retaliation: 20
    Dual Wield: 20
    Intimidating Shout: 22
    Execute: 24 32 40 48 56
    Challenging Shout: 26
    Shield Wall: 28
    Slam: 30 38 46 54
    Intercept: 30 42 52
    Berserker Rage: 32
    Whirlwind: 36
    Pummel: 38 58
    Recklessness: 50`),
};
