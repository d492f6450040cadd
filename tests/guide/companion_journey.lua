-- Plays characters from level 1 to 60 who do nothing but what the companion's window tells them, with the
-- guide's file in a folder. Prints where that leads them astray, a line each.
--     lua5.1 tests/guide/companion_journey.lua <folder>
package.path = "tests/companion/?.lua;" .. package.path
local Game = require "game"

local file = assert(io.open(arg[1] .. "/TallowickGuideData.lua", "rb"))
local guideData = file:read "*a"
file:close()

local zones = {}
for zone in guideData:gmatch 'z="([^"]+)"' do zones[zone:lower()] = zone end

-- What must be done before a quest: any quest of one list, and all of another.
local anyBefore, allBefore = {}, {}
for line in io.lines "tools/guide/quests.tsv" do
    local id = tonumber(line:match "^%d+") or 0
    anyBefore[id], allBefore[id] = line:match "any:([%d,]+)", line:match "all:([%d,]+)"
end

local function begin(race, class, zone)
    local game = Game.new()
    local world, player = game.world, game.world.player
    game.files["TallowickCompanion_Guide/TallowickGuideData.lua"] = guideData
    game.disabledAddons.TallowickCompanion_Codex = true
    player.race, player.raceFile, player.class, player.classFile, player.level = race, race, class, class, 1
    world.zone, world.subZone, world.bindLocation = zone, "", ""
    return game:login(16001)
end

local function reachLevel(game, level)
    if level <= game.world.player.level then return end
    game.world.player.level = level
    game:fire("PLAYER_LEVEL_UP", level)
end

local function goTo(game, zone, subZone, x, y)
    local world = game.world
    world.zone, world.subZone, world.x, world.y = zone, subZone, (x or 50) / 100, (y or 50) / 100
    game:fire("ZONE_CHANGED_NEW_AREA")
end

-- How many quests of a list are done, and how many are not.
local function count(world, list)
    local done, open = 0, 0
    for id in (list or ""):gmatch "%d+" do
        if world.completedQuests[tonumber(id)] then done = done + 1 else open = open + 1 end
    end
    return done, open
end

local function isOffered(world, id)
    local _, missing = count(world, allBefore[id])
    return missing == 0 and (not anyBefore[id] or count(world, anyBefore[id]) > 0)
end

-- What players do with a quest of a step; each tells whether the quest let them.
local deeds = {}

function deeds.accept(game, id, title)
    local world = game.world
    if world.quests[id] or not isOffered(world, id) then return false end
    world.quests[id] = { title = title or "Quest " .. id, objectives = game.work[id] }
    table.insert(world.questLog, id)
    game:fire("QUEST_ACCEPTED", id)
    return true
end

function deeds.objectives(game, id)
    if not game.world.quests[id] then return false end
    game.world.quests[id].complete = true
    game:fire("QUEST_LOG_UPDATE")
    return true
end

deeds["turn-in"] = function(game, id)
    for index, logged in ipairs(game.world.questLog) do
        if logged == id and (game.world.quests[id].complete or not game.work[id]) then
            table.remove(game.world.questLog, index)
            game.world.completedQuests[id] = true
            game:fire("QUEST_TURNED_IN", id, 100, 0)
            return true
        end
    end
    return false
end

local visits = { train = { "TRAINER_SHOW", "TRAINER_CLOSED" },
    supplies = { "MERCHANT_SHOW", "MERCHANT_CLOSED" }, travel = { "TAXIMAP_OPENED", "HEARTHSTONE_BOUND" } }

-- Does what a step says; tells whether its quests let the player.
local function follow(game, guide, step, settings)
    for _, place in ipairs(step.locs or {}) do
        if guide.matchesAudience(place.aud, settings) then goTo(game, place.z, place.n, place.x, place.y) end
    end
    local destination = step.cat == "travel" and guide.getTravelDestination(step)
    if destination then
        goTo(game, zones[destination] or zones["the " .. destination] or game.world.zone, destination)
    end
    for _, event in ipairs(visits[step.cat] or {}) do game:fire(event) end

    local quests, areDone = guide.getStepRequiredQuests(step, settings), true
    for _, id in ipairs(deeds[step.cat] and quests or {}) do
        areDone = deeds[step.cat](game, id, not quests[2] and guide.extractStepQuestTitle(step)) and areDone
    end
    game:advance(1)
    return areDone
end

-- The quests of a route that ask for more than a way, with their objectives.
local function findWork(guide, route, settings)
    local work = {}
    for _, step in ipairs(route) do
        for _, id in ipairs(step.cat == "objectives" and guide.getStepRequiredQuests(step, settings) or {}) do
            work[id] = { { text = "Deeds: 0/1" } }
        end
    end
    return work
end

local function play(race, class, zone)
    local game = begin(race, class, zone)
    local guide = game.loaded.TallowickCompanion_Guide.private
    local settings = game.env.TallowickCompanionDB.characters[game:characterKey()].guide.settings
    local route = guide.getApplicableSteps(settings)
    game.work = findWork(guide, route, settings)
    local function shownStep() return tonumber(game:seen():match "#(%d+) · ") end
    -- Whoever walks in circles does not arrive.
    for _ = 1, 2 * #route do
        if game:seen():find("Route 100% Complete!", 1, true) then return end
        local number = shownStep()
        local step = route[number]
        reachLevel(game, not step and tonumber(game:seen():match "Level to (%d+)")
            or tonumber(step.txt:match "reach level (%d+)") or step.lvl - 1)
        -- A new level may bring another step.
        if step and shownStep() == number then
            local isDone = follow(game, guide, step, settings)
            local isStill = shownStep() == number
            if not isDone or isStill and step.cat ~= "note" then print(race, step.id, step.txt) end
            if isStill then game:click "Skip" end
        end
    end
    print(race, "does not arrive")
end

play("Orc", "WARRIOR", "Durotar")
play("Tauren", "DRUID", "Mulgore")
