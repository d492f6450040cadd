-- Plays one character from level 1 to 60 who does what the companion's window says, and tells where that leads.
-- See journeys.mjs, which starts it.
--     lua5.1 bench/guide/journey.lua <folder> <race> <class> <zone> window|order
package.path = "tests/guide/?.lua;" .. package.path
local Player = require "guided_player"

local folder, race, class, zone, follows = unpack(arg)
local facts = dofile(folder .. "/facts.lua")

local function say(...) print(table.concat({ ... }, "\t")) end

local player = Player.new(folder, race, class, zone)
local game, world, guide = player.game, player.game.world, player.guide

-- The towns are what travel steps lead to. The game tells of a change of place at its border only, where the
-- way is not over yet.
local towns = {}
for _, step in ipairs(player.route) do
    local town = step.cat == "travel" and step.locs and step.locs[1]
    if town and town.x and not step.txt:find "flight path" and not step.txt:find "hearthstone" then
        towns[#towns + 1] = town
    end
end

local function subZoneAt(place, x, y)
    for _, town in ipairs(towns) do
        if town.z == place and (town.x - x) ^ 2 + (town.y - y) ^ 2 < 16 then return town.n end
    end
    return ""
end

function player:goTo(place, _, x, y)
    if not x then return end
    local subZone = subZoneAt(place, x, y)
    local isOther = place ~= world.zone or subZone ~= world.subZone
    say("to", place, x, y, world.player.level)
    world.zone, world.subZone, world.x, world.y = place, subZone, nil, nil
    if isOther then game:fire("ZONE_CHANGED_NEW_AREA") end
    world.x, world.y = x / 100, y / 100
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
    for number in game:seen():gmatch "#(%d+)" do card = math.min(card, tonumber(number)) end
    return card
end

local shown, refused, stayed = {}, 0, 0
for _ = 1, 3 * #player.route do
    local seen = game:seen()
    if seen:find("Route 100% Complete!", 1, true) then break end
    local number = nextStep()
    local step = player.route[number]
    if not step then
        fight(assert(tonumber(seen:match "Level to (%d+)"), seen))
    else
        shown[step.id] = true
        local level = tonumber(step.txt:match "until you reach level (%d+)" or step.txt:match "reach level (%d+)")
        if level then fight(level) end
        local completed = {}
        for quest in pairs(world.completedQuests) do completed[quest] = true end
        local isDone = player:follow(step)
        if step.txt:find "flight path" then say("flight", world.zone, world.x * 100, world.y * 100) end
        local quests = guide.getStepRequiredQuests(step, player.settings)
        for _, quest in ipairs(isDone and quests or {}) do
            if step.cat == "objectives" then earn(facts.work, quest) end
            if step.cat == "turn-in" and not completed[quest] then earn(facts.handIn, quest) end
        end
        local isOpen = not guide.getStepStatus(player.record.guide.progress, step)
        if not isDone then refused = refused + 1 end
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
