-- Plays Thrall for a minute with the guide's files of a client, and what the companion saved there before:
--     lua5.1 tests/companion/guided_session.lua <guide folder> <saved variables> <seconds from now> [quest]
-- He turns the quest in. Prints his progress, a step a line.
package.path = "tests/companion/?.lua;" .. package.path
local Game = require "game"

local folder, saved, seconds, quest = arg[1], arg[2], tonumber(arg[3]), tonumber(arg[4])

local function read(path)
    local file = io.open(path, "rb")
    if not file then return nil end
    local text = file:read "*a"
    file:close()
    return text
end

local game = Game.new()
for _, name in ipairs { "TallowickGuideData.lua", "TallowickGuideSync.lua" } do
    game.files["TallowickCompanion_Guide/" .. name] = assert(read(folder .. "/" .. name))
end
game.savedVariables.TallowickCompanion = read(saved)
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
local file = assert(io.open(saved, "wb"))
file:write(game.savedVariables.TallowickCompanion)
file:close()
for step, status in pairs(thrall.guide.progress) do print(step .. " " .. status) end
