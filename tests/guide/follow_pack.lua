-- Plays an evening with a leveling pack: does what the companion's window says, and goes on behind what only
-- the player can know to be done. Prints the steps that were done, in their order.
--     lua5.1 tests/guide/follow_pack.lua <guide folder> <saved variables> <interface> <race> <class> <level>
--         <number of steps> <language>
package.path = "tests/companion/?.lua;" .. package.path
local files = require "files"
local Game = require "game"

local folder, saved, interface, race, class, level, count, language = unpack(arg)

local game = Game.new()
local world, character = game.world, game.world.player
game.locale = language

-- In other languages than English, the game's names are different from those in the pack.
local function translate(name) return language == "enUS" and name or "Ü" .. name:reverse():lower() end

for _, name in ipairs { "TallowickGuideData.lua", "TallowickGuideSync.lua" } do
    game.files["TallowickCompanion_Guide/" .. name] = assert(files.read(folder .. "/" .. name))
end
game.disabledAddons.TallowickCompanion_Codex = true
game.savedVariables.TallowickCompanion = files.read(saved)
character.race, character.raceFile, character.class, character.classFile = race, race, class, class
character.level, world.bindLocation, world.zone, world.subZone = tonumber(level), "Home", "Nowhere", ""

-- The character's quests since the last evening, one in each line.
local memory = saved .. ".world"
local known = files.read(memory) or ""
-- The next evening must be later than the last one and than all clicks on the page.
game.startedAt = math.max(tonumber(known:match "^%d+\n") or 0, os.time()) + 60 - game.uptime
for id, stage, title in known:gmatch "(%d+) (%a+) ([^\n]*)\n" do
    id = tonumber(id)
    if stage == "finished" then
        world.completedQuests[id] = true
    else
        world.quests[id] = { title = title, complete = stage == "worked" }
        table.insert(world.questLog, id)
    end
end

local maps = {}
local guideData = game.files["TallowickCompanion_Guide/TallowickGuideData.lua"]
for zone, map in guideData:match "\n  zones = (%b{})":gmatch '%["([^"]+)"%]=(%d+)' do
    maps[zone] = tonumber(map)
    world.maps[maps[zone]] = { name = translate(zone) }
end

game:login(tonumber(interface))
game:advance(3)
local guide = game.loaded.TallowickCompanion_Guide.private
if not guide.isShown() then game:type "/twguide" end

local function goTo(zone, x, y)
    world.zone, world.map = translate(zone), maps[zone] or 1
    world.x, world.y = (x or 50) / 100, (y or 50) / 100
    game:fire "ZONE_CHANGED_NEW_AREA"
end

local function take(id, title)
    if world.quests[id] or world.completedQuests[id] then return end
    world.quests[id] = { title = translate(title), objectives = { { text = "Deeds: 0/1" } } }
    table.insert(world.questLog, id)
    game:fire("QUEST_ACCEPTED", id)
end

local function work(id)
    local quest = world.quests[id]
    if not quest or quest.complete then return end
    quest.complete, quest.objectives = true, { { text = "Deeds: 1/1", finished = true } }
    game:fire "QUEST_LOG_UPDATE"
end

local function finish(id)
    for index, logged in ipairs(world.questLog) do
        if logged == id then table.remove(world.questLog, index) end
    end
    world.completedQuests[id] = true
    game:fire("QUEST_TURNED_IN", id, 100, 0)
    world.quests[id] = nil
end

-- The names of these quests end with their numbers.
local function doQuest(step)
    local title, id = step.txt:match "^%a+ [in ]*(%u%a+ %u%a+ (%d+))"
    if not id then return end
    id = tonumber(id)
    take(id, title)
    if step.cat ~= "accept" then work(id) end
    if step.cat == "turn-in" then finish(id) end
end

local function follow(step)
    local place = (step.locs or {})[1]
    local zone = step.txt:match "^Travel to ([^.]+)"
    if place or zone then goTo(zone or place.z, place and place.x, place and place.y) end
    local goal, inn = step.txt:match "reach level (%d+)", step.txt:match "hearthstone to ([^.]+)"
    if goal and tonumber(goal) > character.level then
        character.level = tonumber(goal)
        game:fire("PLAYER_LEVEL_UP", character.level)
    end
    if inn then
        world.bindLocation = translate(inn)
        game:fire "HEARTHSTONE_BOUND"
    end
    if step.txt:find "flight path" then game:fire "TAXIMAP_OPENED" end
    if step.cat == "train" then game:fire "TRAINER_SHOW" game:fire "TRAINER_CLOSED" end
    if step.cat == "supplies" then game:fire "MERCHANT_SHOW" game:fire "MERCHANT_CLOSED" end
    doQuest(step)
    game:advance(3)
end

-- The steps in the window. The one to do now comes first.
local function listed()
    local steps, journey = {}, guide.getJourney(guide.me)
    for index, position in ipairs(guide.window.pending or {}) do steps[index] = journey.steps[position] end
    return steps
end

local hasDone = {}
local function findNext()
    for _, step in ipairs(listed()) do
        if not hasDone[step.id] then return step end
    end
end

for number = 1, 1000 do
    local shown, step = listed()[1], findNext()
    if not step or number > tonumber(count) and not hasDone[shown.id] then break end
    print("did " .. step.id)
    hasDone[step.id] = true
    follow(step)
end
local left = listed()[1]
if not left then print("says " .. game:seen():gsub("\n", " ")) end

local lines = { game:time() .. "\n" }
for _, id in ipairs(world.questLog) do
    local quest = world.quests[id]
    lines[#lines + 1] = ("%d %s %s\n"):format(id, quest.complete and "worked" or "taken", quest.title)
end
for id in pairs(world.completedQuests) do lines[#lines + 1] = id .. " finished \n" end
files.write(memory, table.concat(lines))
print("level " .. character.level)
game:logout()
Game.endTest()
files.write(saved, game.savedVariables.TallowickCompanion)
