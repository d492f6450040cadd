-- Prints what the companion makes of the guide's files in a folder, a line for each character that they
-- know: the steps of its route, their statuses, the quests that decide them, and a minus where one is left
-- out. With players.lua, which says how the game finds the characters, it is what they can do next. With
-- "begin", they begin with the guide now, and it is what that leaves open.
--     lua5.1 tests/guide/companion_routes.lua <folder> [players.lua [begin]]
package.path = "tests/companion/?.lua;" .. package.path
local files = require "files"
local Game = require "game"

local game = Game.new()
for _, name in ipairs { "TallowickGuideData.lua", "TallowickGuideSync.lua" } do
    game.files["TallowickCompanion_Guide/" .. name] = assert(files.read(arg[1] .. "/" .. name))
end
game:login(16001)

local guide = game.loaded.TallowickCompanion_Guide.private
local characters, keys = game.env.TallowickDesktopSync.characters, {}
for key in pairs(characters) do keys[#keys + 1] = key end
table.sort(keys)
local function tellRoute(key)
    local character, line = characters[key], { key }
    local journey = guide.getJourney { guide = character, quests = { completedCsv = "", active = {} } }
    for position, step in ipairs(guide.getApplicableSteps(character.settings)) do
        local status = guide.getStepStatus(character.progress, step) or ""
        local quests = guide.getStepRequiredQuests(step, character.settings)
        local leftOut = status == "" and journey:isLeftOut(position) and "-" or ""
        line[#line + 1] = step.id .. " " .. status .. " " .. table.concat(quests, ",") .. leftOut
    end
    return line
end

local players = arg[2] and dofile(arg[2])

-- Logs a character in, and returns its record.
local function bring(key)
    local player, own = players[key], characters[key]
    own.history, own.hud = {}, {}
    guide.me, game.world.zone = { guide = own, level = player.level }, player.zone
    guide.live = { completed = { known = player.completed }, active = player.active, byTitle = {},
        turnedInTitles = {} }
    guide.readPlace()
    return guide.me
end

local function tellNextSteps(key)
    local record, line = bring(key), { key }
    local journey = guide.getJourney(record)
    for _, position in ipairs(journey:listPending(record)) do
        line[#line + 1] = journey.steps[position].id
    end
    return line
end

local function tellBeginning(key)
    local record, line = bring(key), { key }
    guide.applyLiveQuestInference(record, true)
    local journey = guide.getJourney(record)
    for position, status in journey:openSteps() do
        if not status then line[#line + 1] = journey.steps[position].id end
    end
    return line
end

local tell = arg[3] and tellBeginning or players and tellNextSteps or tellRoute
for _, key in ipairs(keys) do print(table.concat(tell(key), "|")) end
