-- What the game requires before it offers a quest, and where the quest is, from the tables in tools/guide.
local readTable = require "read_table"

local function listOf(text)
    local ids = {}
    for id in text:gmatch "%d+" do ids[#ids + 1] = tonumber(id) end
    return ids
end

local facts = {}
for _, row in ipairs(readTable "quests.tsv") do
    facts[tonumber(row.id)] = { id = tonumber(row.id), name = row.name, at = tonumber(row.level) or 1,
        zone = row.gz ~= "" and row.gz or row.zone, races = row.races:lower(),
        classes = row.classes:lower(), kind = row.kind, level = tonumber(row.min) or 1,
        any = listOf(row.after:match "any:([%d,]+)" or ""),
        all = listOf(row.after:match "all:([%d,]+)" or ""),
        hiddenBy = listOf(row.after:match "not:([%d,]+)" or ""),
        closedBy = listOf(row.next .. "," .. row.excludes) }
end

-- The number of quests in a list for which this is true.
local function count(list, has)
    local found = 0
    for _, id in ipairs(list) do
        if has(id) then found = found + 1 end
    end
    return found
end

-- `isOlder` is true in games that do not have the quests of WoW Forever, whose ids begin at 70000.
local function isOffered(world, id, isOlder)
    local quest = facts[id]
    local function isDone(one) return world.completedQuests[one] end
    local function isLogged(one) return world.quests[one] end
    local function isTaken(one) return isLogged(one) or isDone(one) end
    local function isFulfilled(one) return isDone(one) or isOlder and one >= 70000 end
    return world.player.level >= quest.level and not isTaken(id)
        and count(quest.closedBy, isTaken) == 0 and count(quest.hiddenBy, isLogged) == 0
        and count(quest.all, isFulfilled) == #quest.all and (not quest.any[1] or count(quest.any, isDone) > 0)
end

return { quests = facts, isOffered = isOffered }
