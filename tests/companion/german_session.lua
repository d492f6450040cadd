-- Plays a moment in the Barrens as the German game tells of it, and writes the companion's saved variables:
--     lua5.1 tests/companion/german_session.lua <file> [dungeon to leave the game in]
package.path = "tests/companion/?.lua;" .. package.path
local files = require "files"
local Game = require "game"

local target, dungeon = arg[1], arg[2]
local game = Game.new()
local world = game.world
game.locale = "deDE"
world.zone, world.map, world.maps[1413] = "Brachland", 1413, { name = "Brachland" }
game:login(16001):advance(5)
if dungeon then
    world.zone, world.instance = dungeon, "party"
    game:fire("ZONE_CHANGED_NEW_AREA")
    game:advance(5)
end
game:logout()
Game.endTest()

files.write(target, game.savedVariables.TallowickCompanion)
