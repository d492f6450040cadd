-- Quests whose parts lie in different zones, as the game has them: the lines of the quest log, and what
-- players do for the quest in each zone. `gets` and `takes` are numbers of items in the bags, by the items'
-- ids; `does` are lines of the log. The log does not name every part.
local CHARMS = { [4479] = 8, [4480] = 8, [4481] = 8 }

local quests = {
    [30] = { log = { { "Pendant of the Sea Lion", item = 15885 } },
        ["The Barrens"] = { gets = { [15883] = 1 } },
        ["Silverpine Forest"] = { gets = { [15882] = 1 } },
        Moonglade = { takes = { [15882] = 1, [15883] = 1 }, gets = { [15885] = 1 } } },
    [553] = { log = { { "Flame of Azel" }, { "Flame of Veraz" }, { "Flame of Uzel" } },
        ["Hillsbrad Foothills"] = { does = { 1, 2 } }, ["Alterac Mountains"] = { does = { 3 } } },
    [1476] = { log = { { "Dalin's Heart", item = 6312 }, { "Comar's Heart", item = 6313 } },
        ["Silverpine Forest"] = { gets = { [6312] = 1 } }, Wetlands = { gets = { [6313] = 1 } } },
    [1525] = { log = { { "Fire Tar", item = 5026 }, { "Reagent Pouch", item = 6652 } },
        ["The Barrens"] = { gets = { [5026] = 1 } }, Durotar = { gets = { [6652] = 1 } } },
    [1712] = { log = { { "Liferoot", item = 3357, count = 8 }, { "Bloodscalp Tusk", item = 3901, count = 30 },
        { "Essence of the Exile", item = 6851 } },
        ["Arathi Highlands"] = { gets = { [3357] = 8, [4479] = 8, [4480] = 8, [4481] = 8 } },
        ["Stranglethorn Vale"] = { gets = { [3901] = 30 } },
        atEnd = { takes = CHARMS, gets = { [6851] = 1 } } },
    [1803] = { log = { { "Moldy Tome", item = 6931 }, { "Tattered Manuscript", item = 6997 } },
        ["Hillsbrad Foothills"] = { gets = { [6931] = 1 } },
        ["Thousand Needles"] = { gets = { [6997] = 1 } } },
    [5096] = { log = {
        { "Destroy the command tent and plant the Scourge banner in the camp", isPlain = true } },
        ["Tirisfal Glades"] = { gets = { [12814] = 1 } },
        ["Western Plaguelands"] = { takes = { [12814] = 1 }, does = { 1 } } },
    [7602] = { log = { { "Flawless Fel Essence (Jaedenar)", item = 18622 },
        { "Flawless Fel Essence (Dark Portal)", item = 18623 },
        { "Flawless Fel Essence (Azshara)", item = 18624 } },
        Felwood = { gets = { [18622] = 1 } }, ["Blasted Lands"] = { gets = { [18623] = 1 } },
        Azshara = { gets = { [18624] = 1 } } },
}

local function add(counts, items, sign)
    for item, count in pairs(items or {}) do counts[item] = (counts[item] or 0) + sign * count end
end

-- The quest's lines in the log, in a player's language.
local function writeLog(world, id, translate)
    local quest, isComplete = world.quests[id], true
    quest.done, quest.objectives = quest.done or {}, {}
    for number, line in ipairs(quests[id].log) do
        local needed = line.count or 1
        local has = line.item and world.itemCounts[line.item] or quest.done[number] and 1 or 0
        local count = line.isPlain and "" or (": %d/%d"):format(math.min(has, needed), needed)
        quest.objectives[number] = { text = translate(line[1]) .. count, finished = has >= needed }
        isComplete = isComplete and has >= needed
    end
    quest.complete = isComplete
end

-- Does a part of a quest. Returns whether the player has what it takes.
local function work(world, id, deed)
    for item, count in pairs(deed.takes or {}) do
        if (world.itemCounts[item] or 0) < count then return false end
    end
    add(world.itemCounts, deed.takes, -1)
    add(world.itemCounts, deed.gets, 1)
    for _, number in ipairs(deed.does or {}) do world.quests[id].done[number] = true end
    return true
end

return { quests = quests, writeLog = writeLog, work = work }
