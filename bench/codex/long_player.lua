-- Plays until the companion has recorded some 17,500 things, then writes its saved variables with 25 MB:
--     lua5.1 bench/codex/long_player.lua <file> <number of the account>
package.path = "tests/companion/?.lua;" .. package.path
local Game = require "game"

local target, account = arg[1], tonumber(arg[2]) or 1
local ITEMS, CREATURES, QUESTS = 13500, 3000, 1000

local game = Game.new()
game.disabledAddons.TallowickCompanion_Guide = true
local world = game.world

-- Most lines of a tooltip also appear in thousands of others.
local function tooltip(id)
    local lines = { "Binds when equipped", "Main Hand   Sword", id .. " Armor" }
    for line = 4, 15 do
        lines[line] = ("Equip: Increases what number %d of the many things does by up to %d, for all of those who wear it.")
            :format(line, (id * line) % 97)
    end
    return lines
end

for number = 1, ITEMS do
    local id = account * 100000 + number
    world.items[id] = { name = "Blade of the Bear " .. id, quality = 2, level = 60, required = 55,
        type = "Weapon", subType = "One-Handed Swords", equipLoc = "INVTYPE_WEAPON", icon = 135313,
        sell = id % 5000, class = 2, subclass = 7, tooltip = tooltip(id) }
    world.auctions[number] = id
end
for number = 1, QUESTS do
    local id = account * 10000 + number
    world.quests[id] = { title = "A long way " .. id, level = 20, xp = 1000,
        objectives = { { text = "Mottled Boar slain: 0/8" }, { text = "Ruined Pelt: 0/8" } } }
    world.questLog[number] = id
end

game:login(20506):advance(6)
for number = 1, CREATURES do
    local guid = ("Creature-0-4459-1-61-%d-%010X"):format(account * 10000 + number, number)
    world.x, world.y = number % 97 / 100, number % 89 / 100
    world.units.target = { name = "Creature " .. number, guid = guid, level = number % 60, health = 900,
        creatureType = "Beast", reaction = 2, dead = true }
    game:fire("PLAYER_TARGET_CHANGED")
    world.loot = { { item = account * 100000 + number, from = { guid } } }
    game:fire("LOOT_READY")
end
game:fire("AUCTION_ITEM_LIST_UPDATE")
game:advance(ITEMS / 20 + 60)

game:logout()
local file = assert(io.open(target, "wb"))
file:write(game.savedVariables.TallowickCompanion)
file:close()
