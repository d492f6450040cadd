-- Plays a quest whose parts lie in different zones, in every order of its parts and with each one skipped.
-- Prints what went wrong. journeys.mjs starts it.
--     lua5.1 tests/guide/parts.lua <folder> <race> <class> <zone> <start> <quest>
package.path = "tests/guide/?.lua;" .. package.path
local Player = require "guided_player"
local parted = require "parted_quests"

local folder, race, class, zone, start, quest = unpack(arg)
quest = tonumber(quest)

-- All orders of a list.
local function ordersOf(list)
    if not list[2] then return { list } end
    local orders = {}
    for index, first in ipairs(list) do
        local rest = { unpack(list) }
        table.remove(rest, index)
        for _, order in ipairs(ordersOf(rest)) do orders[#orders + 1] = { first, unpack(order) } end
    end
    return orders
end

-- Does the quests of a step without an event of the game.
local function live(player, step)
    local world = player.game.world
    for _, id in ipairs(player.guide.getStepRequiredQuests(step, player.settings)) do
        local logged, own = world.quests[id], parted.quests[id]
        if step.cat == "accept" then
            world.quests[id] = { title = "Quest " .. id, objectives = player.work[id] }
            table.insert(world.questLog, id)
            if own then player:writeLog(id) end
        elseif step.cat == "turn-in" then
            player:forget(id)
            world.completedQuests[id] = true
        elseif own then
            parted.work(world, id, own[step.locs[1].z])
            player:writeLog(id)
        elseif logged then
            logged.complete = true
        end
    end
end

-- A player who has just taken the quest, with the steps of its parts and its end.
local function begin(locale)
    local player = Player.new { folder = folder, race = race, class = class, zone = zone, start = start,
        locale = locale }
    local parts, taking, ending = {}, nil, nil
    for _, step in ipairs(player.route) do
        local isAbout = player.guide.contains(step.qids or {}, quest)
        if isAbout and step.cat == "objectives" then parts[#parts + 1] = step end
        if isAbout and step.cat == "turn-in" then ending = step end
        if isAbout and step.cat == "accept" then taking = step end
        if not taking then
            live(player, step)
            player.record.guide.progress[step.id] = "done"
        end
    end
    player.game.world.player.level = taking.lvl
    player:arrive(taking.locs[1].z, "")
    player.game:logout()
    player:enter()
    assert(player:follow(taking), "the quest is not offered")
    return player, parts, ending
end

local function statusOf(player, step)
    local journey = player.guide.getJourney(player.record)
    return journey.statuses[journey.route.positions[step.id]] or "open"
end

-- Follows the card until the quest is turned in, or for so many steps. Returns whether it was turned in.
local function followTo(player, ending, most)
    for _ = 1, most do
        local step, isDone = player:followCard()
        if step and not isDone then return print("the card cannot be done: " .. step.txt) end
        if step and step.id == ending.id then return true end
    end
    return false
end

-- The player does all parts but the last one in an order of their own, and then what the card says.
local function playOrder(order, locale)
    local player, parts, ending = begin(locale)
    local name = table.concat(order, " ") .. " in " .. locale
    for index = 1, #order - 1 do
        local step = parts[order[index]]
        local isDone, status = player:follow(step), statusOf(player, step)
        if isDone ~= (status == "done") then print(name, step.txt, status) end
    end
    if followTo(player, ending, 400) == false then print(name, "is never turned in") end
end

-- The player skips a part. The others stay on the route, and the end waits.
local function skipOne(skipped)
    local player, parts, ending = begin "enUS"
    player.guide.setGuideStepManual(player.record, parts[skipped].id, "skipped")
    parts[#parts + 1] = ending
    for index, step in ipairs(parts) do
        if index ~= skipped and statusOf(player, step) ~= "open" then print("skips", step.txt) end
    end
    if player.game:seen():find("can be abandoned", 1, true) then print "can be abandoned" end
    if followTo(player, ending, 150) then print "is turned in without a part" end
end

local _, parts = begin "enUS"
local numbers = {}
for index in ipairs(parts) do numbers[index] = index end
for index, order in ipairs(ordersOf(numbers)) do playOrder(order, index % 2 == 0 and "enUS" or "koKR") end
for _, index in ipairs(numbers) do skipOne(index) end
