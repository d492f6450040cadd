-- Prints what the companion makes of the guide's files in a folder: a line for each character that they
-- know, with the steps of its route, their statuses, the quests that decide them, and a minus where one is
-- left out.     lua5.1 tests/guide/companion_routes.lua <folder>
package.path = "tests/companion/?.lua;" .. package.path
local Game = require "game"

local game = Game.new()
for _, name in ipairs { "TallowickGuideData.lua", "TallowickGuideSync.lua" } do
    local file = assert(io.open(arg[1] .. "/" .. name, "rb"))
    game.files["TallowickCompanion_Guide/" .. name] = file:read "*a"
    file:close()
end
game:login(16001)

local guide = game.loaded.TallowickCompanion_Guide.private
local characters, keys = game.env.TallowickDesktopSync.characters, {}
for key in pairs(characters) do keys[#keys + 1] = key end
table.sort(keys)
for _, key in ipairs(keys) do
    local character, line = characters[key], { key }
    local journey = guide.getJourney { guide = character, quests = { completedCsv = "", active = {} } }
    for position, step in ipairs(guide.getApplicableSteps(character.settings)) do
        local status = guide.getStepStatus(character.progress, step) or ""
        local quests = guide.getStepRequiredQuests(step, character.settings)
        local leftOut = status == "" and journey:isLeftOut(position) and "-" or ""
        line[#line + 1] = step.id .. " " .. status .. " " .. table.concat(quests, ",") .. leftOut
    end
    print(table.concat(line, "|"))
end
