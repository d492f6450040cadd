-- Plays one character from level 1 to 60 who does what the companion's window says, and tells where that
-- leads. journeys.mjs starts it.
--     lua5.1 bench/guide/journey.lua <folder> <race> <class> <zone> window|order
package.path = "tests/guide/?.lua;" .. package.path
local Player = require "guided_player"

local folder, race, class, zone, follows = unpack(arg)
local facts = dofile(folder .. "/facts.lua")

local function say(...) print(table.concat({ ... }, "\t")) end

local player = Player.new(folder, race, class, zone)
local game, world, guide = player.game, player.game.world, player.guide

-- The towns are what travel steps lead to.
local towns = {}
for _, step in ipairs(player.route) do
    for _, town in ipairs(step.cat == "travel" and step.locs or {}) do
        local name = guide.getTravelDestination(step)
        if town.x and name and town.n:lower():find(name, 1, true) then towns[#towns + 1] = town end
    end
end

local function subZoneAt(place, x, y)
    for _, town in ipairs(towns) do
        if town.z == place and (town.x - x) ^ 2 + (town.y - y) ^ 2 < 16 then return town.n end
    end
    return ""
end

-- The game tells of a change of place at its border only, where the way is not over yet. Dungeons and the end
-- of a ship's way have no coordinates.
function player:goTo(place, name, x, y)
    local subZone = x and subZoneAt(place, x, y) or name:lower()
    local isOther = place ~= world.zone or subZone:lower() ~= world.subZone:lower()
    if x then say("to", place, x, y, world.player.level) end
    world.zone, world.subZone, world.x, world.y = place, subZone, nil, nil
    if isOther then game:fire("ZONE_CHANGED_NEW_AREA") end
    if x then world.x, world.y = x / 100, y / 100 end
end

local experience = 0
local function earn(rewards, quest)
    experience = experience + (rewards[quest] and rewards[quest][world.player.level] or 0)
    local level = world.player.level
    while level < 60 and experience >= facts.levelStart[level + 1] do level = level + 1 end
    player:reachLevel(level)
end

local function fight(level)
    experience = math.max(experience, facts.levelStart[math.min(60, level)])
    player:reachLevel(math.min(60, level))
end

-- Who follows the order takes the first step that the window lists, whatever it puts in front.
local function nextStep()
    local card = player:card()
    if not card or follows == "window" then return card end
    for number in game:seen():gmatch "\n[%u ]+ #(%d+) " do card = math.min(card, tonumber(number)) end
    return card
end

local shown, worked, refused, stayed = {}, {}, 0, 0
for _ = 1, 3 * #player.route do
    local seen = game:seen()
    if seen:find("Route 100% Complete!", 1, true) then break end
    local number = nextStep()
    local step = player.route[number]
    if not step then
        fight(assert(tonumber(seen:match "Level to (%d+)"), seen))
    else
        shown[step.id] = true
        local level = tonumber(step.txt:match "reach level (%d+)")
        if level then fight(level) end
        local completed = {}
        for quest in pairs(world.completedQuests) do completed[quest] = true end
        local isDone = player:follow(step)
        if step.txt:find "flight path" then say("flight", step.locs[1].z, step.locs[1].x, step.locs[1].y) end
        local quests = guide.getStepRequiredQuests(step, player.settings)
        for _, quest in ipairs(isDone and quests or {}) do
            if step.cat == "objectives" and not worked[quest] then
                worked[quest] = true
                earn(facts.work, quest)
            end
            if step.cat == "turn-in" and not completed[quest] then earn(facts.handIn, quest) end
        end
        local isOpen = not guide.getStepStatus(player.record.guide.progress, step)
        if isOpen and not isDone then refused = refused + 1 end
        if isOpen and isDone and step.cat ~= "note" then stayed = stayed + 1 end
        if isOpen then guide.setGuideStepManual(player.record, step.id, isDone and "done" or "skipped") end
    end
end

local skipped, flights = 0, 0
for _, step in ipairs(player.route) do
    local status = guide.getStepStatus(player.record.guide.progress, step)
    if status ~= "done" then skipped = skipped + 1 end
    if step.txt:find "flight path" and not shown[step.id] then flights = flights + 1 end
end
say("end", world.player.level, skipped, flights, refused, stayed)
