-- Plays an evening with the sample game's characters and writes the companion's saved variables:
--     lua5.1 tests/companion/played_session.lua <file> [interface number of the client]
package.path = "tests/companion/?.lua;" .. package.path
local files = require "files"
local Game = require "game"

local target, interface = arg[1], tonumber(arg[2]) or 11509
local HOUR = 3600

local game = Game.new()
local world = game.world
game.startedAt = os.time() - game.uptime - 2 * HOUR

------------------------------------------------------------------------------------------------------------
-- The world. Tooltips are lines of text; three blanks part the left side from the right one.

local function tooltip(text)
    local lines = {}
    for line in text:gmatch("%s*([^\n]+)") do
        local left, right = line:match("^(.-)   (.+)$")
        lines[#lines + 1] = { left = left or line, right = right }
    end
    return lines
end

local function item(id, name, icon, traits, text)
    traits.name, traits.icon, traits.tooltip = name, icon, tooltip(text or "Crafting Reagent")
    world.items[id] = traits
end

item(769, "Chunk of Boar Meat", 133970, { type = "Trade Goods", subType = "Meat", class = 7, sell = 4 })
item(2447, "Peacebloom", 133939, { type = "Trade Goods", subType = "Herb", class = 7, sell = 10 })
item(2589, "Linen Cloth", 132889, { type = "Trade Goods", subType = "Cloth", class = 7, sell = 13 })
item(14342, "Mooncloth", 132897, { type = "Trade Goods", subType = "Cloth", class = 7, sell = 4000 })
item(4865, "Ruined Pelt", 134366, { quality = 0, sell = 5 }, "Sell Price: 5")
item(14152, "Robe of the Archmage", 132679, { quality = 4, level = 62, required = 57, type = "Armor",
    subType = "Cloth", equipLoc = "INVTYPE_ROBE", class = 4, subclass = 1, sell = 60000 }, [[
    Binds when equipped
    Chest   Cloth
    151 Armor
    +12 Stamina
    +31 Intellect
    Classes: Mage]])
item(18832, "Brutality Blade", 135313, { quality = 4, level = 70, required = 60, type = "Weapon",
    subType = "One-Handed Swords", equipLoc = "INVTYPE_WEAPON", class = 2, subclass = 7, sell = 90211 }, [[
    Binds when picked up
    One-Hand   Sword
    90 - 168 Damage   Speed 2.50
    +9 Agility
    +9 Stamina
    Equip: Improves your chance to get a critical strike by 1%.]])

local function spell(id, name, icon, rank, text)
    world.spells[id] = { name = name, icon = icon, rank = rank, tooltip = tooltip(text) }
end

spell(78, "Heroic Strike", 132282, "Rank 1", "15 Rage   Melee Range\nA strong attack.")
spell(133, "Fireball", 135812, "Rank 1", "30 Mana   35 yd range\n1.5 sec cast\nHurls a fiery ball.")
spell(17187, "Transmute: Arcanite", 136050, nil, "Instant   20 hour cooldown")
spell(18560, "Mooncloth", 132897, nil, "10 sec cast   4 day cooldown")

world.quests[788] = { title = "Cutting Teeth", level = 2, xp = 170,
    objectives = { { text = "Mottled Boar slain: 10/10", finished = true } } }
world.quests[6365] = { title = "Meats to Orgrimmar", level = 8, xp = 350, money = 75,
    objectives = { { text = "Grimtak's Boar Meat: 0/1" } } }

------------------------------------------------------------------------------------------------------------
-- What characters do

local function guid(kind, id, spawn) return ("%s-0-4459-1-61-%d-%010X"):format(kind, id, spawn) end

local function meet(unit, id, name, level, traits)
    traits = traits or { creatureType = "Humanoid", reaction = 5 }
    traits.name, traits.guid, traits.level = name, guid("Creature", id, game.uptime), level
    traits.health = 40 * math.abs(level)
    world.units[unit] = traits
    game:fire("PLAYER_TARGET_CHANGED")
end

local function goTo(zone, subZone, map, x, y)
    world.zone, world.subZone, world.map, world.x, world.y = zone, subZone, map, x / 100, y / 100
    world.maps[map] = { name = zone, textures = { 271427, 271431, 271432 },
        layers = { { layerWidth = 1002, layerHeight = 668, tileWidth = 256, tileHeight = 256 } } }
    game:fire("ZONE_CHANGED_NEW_AREA")
    game:advance(2)
end

local function loot(itemId, source)
    world.loot = { { item = itemId, from = { source } } }
    game:fire("LOOT_READY")
    game:fire("LOOT_OPENED")
end

local function hunt(id, name, level, drops)
    for spawn = 1, 6 do
        world.x, world.y = world.x + 0.006, world.y + 0.004 * (spawn % 3)
        meet("target", id, name, level, { creatureType = "Beast", reaction = 2, dead = true })
        loot(drops[spawn % #drops + 1], world.units.target.guid)
        game:advance(20)
    end
end

local function play(realm, character, story)
    world.realm = realm
    world.units, world.loot, world.spellBook, world.equipment = {}, {}, {}, {}
    world.profession, world.questLog, world.completedQuests = nil, {}, {}
    character.faction, character.professions = "Horde", { 1 }
    world.player = character
    story(function()
        game:login(interface)
        game:advance(6)
    end)
    game:advance(20)
    game:logout()
end

------------------------------------------------------------------------------------------------------------
-- The evening

play("Sylvanas", {
    name = "Maerwyn", class = "Mage", classFile = "MAGE", race = "Undead", raceFile = "Scourge", level = 60,
    secondName = "Vale", health = 3120, power = 5400, powerType = 0, guild = "Last Lantern",
    pvpRank = 7, pvpRankName = "Sergeant",
    skills = { { name = "Tailoring", rank = 300, max = 300 } },
    talents = {
        { name = "Arcane", icon = 135932, points = 31 }, { name = "Frost", icon = 135846, points = 20 },
    },
}, function(login)
    world.spellBook = { 133, 18560 }
    world.equipment[5] = world.link(14152)
    login()
    goTo("Orgrimmar", "The Drag", 1454, 63.5, 49.9)
    local cloth = { { item = 2589, count = 2 } }
    world.profession = { name = "Tailoring", rank = 300, recipes = {
        { name = "Mooncloth", spell = 18560, item = 14342, cooldown = 66 * HOUR, reagents = cloth },
        { name = "Bolt of Linen Cloth", spell = 2963, item = 2589, reagents = cloth },
    } }
    game:fire("TRADE_SKILL_SHOW")
end)

play("Sylvanas", {
    name = "Elodwen", class = "Priest", classFile = "PRIEST", race = "Troll", raceFile = "Troll", level = 60,
    secondName = "Birchwell", health = 2980, power = 6100, powerType = 0, guild = "Last Lantern",
    skills = { { name = "Alchemy", rank = 300, max = 300 } },
}, function(login)
    world.spellBook = { 17187 }
    world.spellCooldowns[17187] = { start = game.uptime - HOUR, duration = 20 * HOUR }
    login()
    meet("target", 11502, "Ragnaros", -1, { classification = "worldboss", reaction = 1, dead = true })
    loot(18832, world.units.target.guid)
    game:type("/twlc add " .. world.link(18832))
    for _, button in ipairs { "BiS", "Award" } do
        game:advance(1)
        game:click(button)
    end
end)

play("Sylvanas", {
    name = "Thokk", class = "Warrior", classFile = "WARRIOR", race = "Orc", raceFile = "Orc",
    secondName = "Ashmere", level = 4, xp = 1100, xpMax = 2100, health = 109,
    skills = { { name = "Mining", rank = 22, max = 75 } },
    talents = { { name = "Arms", icon = 132292 }, { name = "Fury", icon = 132347 } },
}, function(login)
    world.spellBook = { 78 }
    world.questLog = { "Durotar", 6365 }
    for _, quest in ipairs { 4641, 788, 97279, 789, 790, 792, 2383, 4402, 5441 } do
        world.completedQuests[quest] = true
    end
    world.factions = {
        { id = 76, name = "Orgrimmar", standing = 5, lowest = 3000, highest = 9000, value = 4120 },
    }
    login()
    goTo("Durotar", "Valley of Trials", 1411, 42.2, 66.1)
    hunt(3098, "Mottled Boar", 2, { 769, 4865 })
    game:fire("UNIT_SPELLCAST_SENT", "player", "Peacebloom", "Cast-1", 2366)
    loot(2447, guid("GameObject", 1618, 7))
    meet("npc", 3881, "Grimtak", 11)
    world.merchant = { { item = 769, price = 16 } }
    game:fire("MERCHANT_SHOW")
    world.questDialog = { id = 6365, title = "Meats to Orgrimmar", text = "Bring this meat to Gryshka.",
        objectives = "Bring Grimtak's Boar Meat to Gryshka in Orgrimmar." }
    game:fire("QUEST_DETAIL")
    game:fire("QUEST_ACCEPTED", 6365)
end)

Game.endTest()
files.write(target, game.savedVariables.TallowickCompanion)
