-- The history of a character that was played without the guide: most quests of some zones are done, and a few
-- of the present zone are still in the log. It is the same each time.
local facts = require "quest_facts"

local TAKEN, LOG = 0.75, 7

-- Quests by their level, each with its zone.
local rows = {}
for _, quest in pairs(facts.quests) do rows[#rows + 1] = quest.id and quest end
table.sort(rows, function(one, other)
    if one.at ~= other.at then return one.at < other.at end
    return one.id < other.id
end)

local function isFor(quest, who)
    local race = who.race == "Scourge" and "undead" or who.race:lower()
    return (quest.races == "" or quest.races:find(race, 1, true) ~= nil)
        and (quest.classes == "" or quest.classes:find(who.class:lower(), 1, true) ~= nil)
end

return function(world, who)
    local seed = who.level * 977 + #who.zone
    local function chance()
        seed = seed * 16807 % 2147483647
        return seed / 2147483647
    end
    local hasBeenTo = {}
    for _, quest in ipairs(rows) do
        local zone, isHere = quest.zone, quest.zone == who.zone
        if hasBeenTo[zone] == nil then hasBeenTo[zone] = chance() < 0.6 end
        local isPast = quest.at < who.level - (isHere and 0 or 2)
        local isTaken = isHere and chance() < 0.35 or hasBeenTo[zone] and chance() < TAKEN
        if quest.kind == "" and facts.isOffered(world, quest.id) and isFor(quest, who) then
            if isPast and isTaken then
                world.completedQuests[quest.id] = true
            elseif isHere and math.abs(quest.at - who.level) <= 3 and #world.questLog < LOG then
                world.quests[quest.id] = { title = quest.name, objectives = { { text = "Deeds: 0/1" } } }
                table.insert(world.questLog, quest.id)
            end
        end
    end
end
