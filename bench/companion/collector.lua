-- Measures what the recording modules cost while the game runs, with 20,000 items, 5,000 creatures and 3,000
-- quests already stored:
--     lua5.1 bench/companion/collector.lua [interface number of the client] [its language]
package.path = "tests/companion/?.lua;bench/companion/?.lua;" .. package.path
local Game = require "game"
local measure = require "measure"

local ITEMS, CREATURES, QUESTS = 20000, 5000, 3000

local game = Game.new()
game.disabledAddons.TallowickCompanion_Guide = true
local world = game.world

local function guid(id, spawn) return ("Creature-0-3783-1-43-%d-%010X"):format(id, spawn or 1) end

for id = 1, ITEMS + 2000 do
    world.items[id] = { name = "Item " .. id, icon = 132000, tooltip = { "Cloth", id .. " Armor" } }
end
for bag = 0, 4 do
    world.bags[bag] = {}
    for slot = 1, 16 do world.bags[bag][slot] = bag * 100 + slot end
end
for id = 1, 100 do
    world.factions[id] = { id = id, name = "Faction " .. id, standing = 4, lowest = 0, highest = 3000,
        value = 10 }
end
for quest = 1, 20 do
    world.quests[quest] = { title = "Quest " .. quest, objectives = { { text = "Boars slain: 0/8" } } }
    world.questLog[quest] = quest
end

local codex = { items = {}, npcs = {}, quests = {}, constants = 0 }
for id = 1, ITEMS do
    codex.items[tostring(id)] = { id = id, name = "Item " .. id, icon = "1", lines = { "Cloth" }, ts = id }
end
for id = 1, CREATURES do
    codex.npcs[tostring(id)] = { id = id, name = "Creature " .. id, drops = {}, ts = id }
end
for id = 1, QUESTS do
    codex.quests[tostring(id)] = { id = id, name = "Quest " .. id, obj = "Boars", ts = id }
end

game.locale = arg[2] or game.locale
game:login(tonumber(arg[1]) or 11509)
game.env.TallowickCompanionDB.codex = codex
game:advance(30)

local function report(name, action) measure(game, name, action) end

local spawn = 0
local function meet(unit, event)
    return function()
        spawn = spawn + 1
        world.units[unit] = { name = "Creature " .. spawn, guid = guid(spawn, spawn), level = 20,
            creatureType = "Beast" }
        game:fire(event)
    end
end

report("a second without events", function() game:advance(1) end)
report("creature targeted", meet("target", "PLAYER_TARGET_CHANGED"))
report("the same creature again", function() game:fire("PLAYER_TARGET_CHANGED") end)
report("corpse looted, 4 items", function()
    spawn = spawn + 1
    local source = { guid(spawn, spawn) }
    for slot = 1, 4 do world.loot[slot] = { item = slot, from = source } end
    game:fire("LOOT_READY")
    game:fire("LOOT_OPENED")
end)
if game:hasEvent("COMBAT_LOG_EVENT_UNFILTERED") then
    world.spells[133] = { name = "Fireball", icon = 135812 }
    world.combatLogEntry = { 0, "SPELL_DAMAGE", false, guid(9), "Creature 9", 0, 0, "", "", 0, 0, 133 }
    game:fire("COMBAT_LOG_EVENT_UNFILTERED")
    report("100 combat log entries", function()
        for _ = 1, 100 do game:fire("COMBAT_LOG_EVENT_UNFILTERED") end
    end)
end
report("100 chat lines without links", function()
    for _ = 1, 100 do game:fire("CHAT_MSG_CHANNEL", "LFM Ragefire Chasm, need a healer") end
end)
report("quest log event", function()
    game:advance(6)
    game:fire("QUEST_LOG_UPDATE")
end)
report("bags swept, 80 known items", function()
    game:advance(13)
    game:fire("BAG_UPDATE_DELAYED")
    game:advance(3.1)
end)
report("100 cooldown events and their scan", function()
    for _ = 1, 100 do game:fire("SPELL_UPDATE_COOLDOWN") end
    game:advance(0.6)
end)
report("20 reputation events and their capture", function()
    for _ = 1, 20 do game:fire("UPDATE_FACTION") end
    game:advance(4.6)
end)
local recipes = {}
for index = 1, 300 do
    recipes[index] = { name = "Recipe " .. index, spell = 1000 + index, item = index,
        reagents = { { item = index + 1, count = 2 }, { item = index + 2, count = 1 } } }
end
world.profession = { name = "Tailoring", rank = 300, recipes = recipes }
game:fire("TRADE_SKILL_SHOW")
local crafted = game:hasEvent("TRADE_SKILL_UPDATE") and "TRADE_SKILL_UPDATE" or "TRADE_SKILL_LIST_UPDATE"
report("craft with 300 recipes in the window", function()
    game:advance(2)
    game:fire(crafted)
end)
game:advance(5)
local new = ITEMS
report("merchant with 100 new items", function()
    for index = 1, 100 do world.merchant[index] = { item = new + index, price = 10 } end
    new = new + 100
    game:fire("MERCHANT_SHOW")
end)
-- Gear has other numbers on each piece, and a few sentences that many share.
for index = 1, 500 do
    world.items[new + index] = { name = "Gear " .. index, icon = 132000, equipLoc = "INVTYPE_CHEST" }
    world.items[new + index].tooltip = {
        "Soulbound", "Chest", index % 90 .. " Rüstung", "+" .. index % 25 .. " Ausdauer",
        "Haltbarkeit " .. index % 80 .. " / 80", "Benötigt Stufe 60", "Klassen: Krieger",
        "Anlegen: Stellt alle 5 Sek. " .. index % 9 .. " Punkt(e) Mana wieder her.",
        "Anlegen: Erhöht die Trefferchance um " .. index % 3 .. "%." }
    world.merchant[index] = { item = new + index, price = 10 }
end
game:fire("MERCHANT_SHOW")
game:advance(2.5)
report("back-scan of 100 pieces of gear", function() game:advance(2.5) end)
game:advance(60)
for index = 1, 40000 do world.auctions[index] = index % ITEMS + 1 end
if game:hasEvent("AUCTION_ITEM_LIST_UPDATE") then
    report("auction scan, 40,000 entries: event", function() game:fire("AUCTION_ITEM_LIST_UPDATE") end)
    report("auction scan: each of its steps", function() game:advance(0.5) end)
end
