-- Measures what the leveling guide costs while the game runs, on a route of 3,000 steps with 20 quests in the
-- log:
--     lua5.1 bench/companion/guide.lua [interface number of the client]
package.path = "tests/companion/?.lua;bench/companion/?.lua;" .. package.path
local Game = require "game"
local measure = require "measure"
local guideFiles = require "guide_files"

local STEPS, LOGGED = 3000, 20

local forms = {
    'cat="accept",sec="Section %d",txt="Accept Quest %d from Gornek.",lvl=%d,qids={%d},'
        .. 'locs={{n="Gornek",z="Durotar",x=42.1,y=68.4}}',
    'cat="objectives",sec="Section %d",txt="Kill the monsters of quest %d.",lvl=%d,qids={%d},'
        .. 'objs={{q="Quest",act="partial",req={"Kill monsters"}}},'
        .. 'locs={{n="Camp",z="Durotar",x=44.0,y=63.0}}',
    'cat="turn-in",sec="Section %d",txt="Turn in Quest %d to Gornek.",lvl=%d,qids={%d}',
}

local steps = {}
for number = 1, STEPS do
    local quest, level = math.ceil(number / 3), 1 + math.floor(number * 59 / STEPS)
    steps[number] = forms[(number - 1) % 3 + 1]:format(math.ceil(number / 30), quest, level, quest)
end

local game = guideFiles.install(Game.new(), steps)
for _, module in ipairs { "Armory", "Codex", "Cooldowns", "LootCouncil" } do
    game.disabledAddons["TallowickCompanion_" .. module] = true
end
local world = game.world
local first = 150
for quest = 1, first - 1 do world.completedQuests[quest] = true end
for quest = first, first + LOGGED - 1 do
    world.questLog[#world.questLog + 1] = quest
    world.quests[quest] = { title = "Quest " .. quest, objectives = { { text = "Monsters slain: 0/8" } } }
end

local function report(name, action) measure(game, name, action) end

local start = os.clock()
game:login(tonumber(arg[1]) or 11509)
print(("%-44s %7.2f ms"):format("logging in", (os.clock() - start) * 1000))
game:type("/tc guide")
game:advance(6)

local function scanLog()
    game:fire("QUEST_LOG_UPDATE")
    game:advance(0.3)
end
report("quest log event, nothing new", scanLog)
local slain = 0
report("quest log event, a monster counted", function()
    slain = slain % 7 + 1
    world.quests[first + 5].objectives[1].text = "Monsters slain: " .. slain .. "/8"
    scanLog()
end)
local last = first + LOGGED
report("quest accepted", function()
    last = last + 1
    table.insert(world.questLog, last)
    world.quests[last] = { title = "Quest " .. last }
    game:fire("QUEST_ACCEPTED", 1, last)
end)
report("quest turned in", function()
    local quest = table.remove(world.questLog, 1)
    world.completedQuests[quest] = true
    game:fire("QUEST_TURNED_IN", quest)
end)
report("zone entered", function() game:fire("ZONE_CHANGED") end)
game:advance(5)
report("a second without events", function() game:advance(1) end)
