-- Plays Thrall for a minute with the guide's files of a client, and what the companion saved there before:
--     lua5.1 tests/companion/guided_session.lua <guide folder> <saved variables> <seconds from now> [quest]
-- He turns the quest in. Prints his progress, a step a line.
package.path = "tests/companion/?.lua;" .. package.path
local files = require "files"
local Game = require "game"

local folder, saved, seconds, quest = arg[1], arg[2], tonumber(arg[3]), tonumber(arg[4])

local game = Game.new()
for _, name in ipairs { "TallowickGuideData.lua", "TallowickGuideSync.lua" } do
    game.files["TallowickCompanion_Guide/" .. name] = assert(files.read(folder .. "/" .. name))
end
game.savedVariables.TallowickCompanion = files.read(saved)
game.startedAt = os.time() - game.uptime + seconds
game.world.player.level = 2
game:login(16001)
if quest then
    game.world.completedQuests[quest] = true
    game:fire("QUEST_TURNED_IN", quest, 170, 0)
end
game:advance(3)

local _, thrall = next(game.env.TallowickCompanionDB.characters)
game:logout()
Game.endTest()
files.write(saved, game.savedVariables.TallowickCompanion)
for step, status in pairs(thrall.guide.progress) do print(step .. " " .. status) end
