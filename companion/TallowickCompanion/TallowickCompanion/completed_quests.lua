-- The quests that each character has completed.
local core = TallowickCompanionCore
local textOr, numberOr = core.textOr, core.numberOr
local floor = math.floor

local completedQuests = setmetatable({}, { __mode = "k" })

-- The quests that a character has completed. `known` finds them by id, and `ids` has them in the order in
-- which they were added.
function core.completedQuestsOf(record)
    local quests = completedQuests[record]
    if quests then return quests end
    quests = { known = {}, ids = {}, ascending = {} }
    completedQuests[record] = quests
    for text in textOr(record.quests.completedCsv, ""):gmatch("%d+") do
        if core.addCompletedQuest(quests, tonumber(text)) then quests.ascending[#quests.ids] = text end
    end
    return quests
end

-- Returns whether the quest was new.
function core.addCompletedQuest(quests, id)
    id = numberOr(id, 0)
    if id <= 0 or quests.known[id] then return false end
    quests.known[id], quests.csv = true, nil
    quests.ids[#quests.ids + 1] = id
    return true
end

local function insertInOrder(texts, id)
    local first, last = 1, #texts + 1
    if last > 1 and tonumber(texts[last - 1]) < id then first = last end
    while first < last do
        local middle = floor((first + last) / 2)
        if tonumber(texts[middle]) < id then first = middle + 1 else last = middle end
    end
    table.insert(texts, first, tostring(id))
end

-- The ids in the form that the desktop reads. There can be ten thousand, so only the new ones are sorted.
function core.joinCompletedQuests(quests)
    if quests.csv then return quests.csv end
    local new = {}
    for index = #quests.ascending + 1, #quests.ids do new[#new + 1] = quests.ids[index] end
    table.sort(new)
    for _, id in ipairs(new) do insertInOrder(quests.ascending, id) end
    quests.csv = table.concat(quests.ascending, ",")
    return quests.csv
end
