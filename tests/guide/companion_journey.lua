-- Plays characters from level 1 to 60 who do nothing but what the companion's window tells them, with the
-- guide's file in a folder. Prints where that leads them astray, a line each.
--     lua5.1 tests/guide/companion_journey.lua <folder>
package.path = "tests/companion/?.lua;" .. package.path
local Game = require "game"

local file = assert(io.open(arg[1] .. "/TallowickGuideData.lua", "rb"))
local guideData = file:read "*a"
file:close()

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

-- What players do with a quest of a step; each tells whether the quest let them.
local deeds = {}

function deeds.accept(game, id, title)
    local world = game.world
    if world.quests[id] then return false end
    world.quests[id] = { title = title or "Quest " .. id, objectives = { { text = "Deeds: 0/1" } } }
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
        if logged == id then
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
    reachLevel(game, tonumber(step.txt:match "reach level (%d+)") or step.lvl - 1)
    for _, place in ipairs(step.locs or {}) do
        if guide.matchesAudience(place.aud, settings) then goTo(game, place.z, place.n, place.x, place.y) end
    end
    local destination = step.cat == "travel" and guide.getTravelDestination(step)
    if destination then goTo(game, destination, destination) end
    for _, event in ipairs(visits[step.cat] or {}) do game:fire(event) end

    local quests, areDone = guide.getStepRequiredQuests(step, settings), true
    for _, id in ipairs(deeds[step.cat] and quests or {}) do
        areDone = deeds[step.cat](game, id, not quests[2] and guide.extractStepQuestTitle(step)) and areDone
    end
    game:advance(1)
    return areDone
end

local function play(race, class, zone)
    local game = begin(race, class, zone)
    local guide = game.loaded.TallowickCompanion_Guide.private
    local settings = game.env.TallowickCompanionDB.characters[game:characterKey()].guide.settings
    local function shownStep() return tonumber(game:seen():match "#(%d+) · ") end
    while not game:seen():find("Route 100% Complete!", 1, true) do
        local number = shownStep()
        if number then
            local step = guide.getApplicableSteps(settings)[number]
            local isDone = follow(game, guide, step, settings)
            local isStill = shownStep() == number
            if not isDone or isStill and step.cat ~= "note" then print(race, step.id, step.txt) end
            if isStill then game:click "Skip" end
        else
            reachLevel(game, tonumber(game:seen():match "Level to (%d+)"))
        end
    end
end

play("Orc", "WARRIOR", "Durotar")
play("Tauren", "DRUID", "Mulgore")
