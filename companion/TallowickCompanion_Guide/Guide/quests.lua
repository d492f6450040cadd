-- A character's quests, and what they prove about a step.
local _, guide = ...
local core = TallowickCompanionCore
local NONE, set, requirementsOf, straighten = guide.NONE, guide.set, guide.requirementsOf, guide.straighten
local twins = (TallowickGuideData or NONE).questTwins or NONE

-- The quests that a character has completed or has in its log. `active` maps a quest id to { id, complete,
-- lines, title }, `byTitle` maps a title to the same, and `turnedInTitles` maps the title of a quest from
-- this session to its id.
local function newQuests(record)
    return { completed = core.completedQuestsOf(record), active = {}, byTitle = {}, turnedInTitles = {} }
end

-- Whether the names of the quests in the log are known.
guide.knowsTitles = true

local reachedLevel = 0

-- When the player reaches a level, the event has the new level earlier than the game's functions.
function guide.reachLevel(level) reachedLevel = math.max(reachedLevel, level) end

-- Updates `guide.me`, the record of the character that is being played, and `guide.live`, its quests in the
-- game.
function guide.findMe()
    guide.me = core.ensureCharacterRecord() or guide.me
    guide.live = guide.live or guide.me and newQuests(guide.me)
    if guide.me and (guide.me.level or 0) < reachedLevel then guide.me.level = reachedLevel end
    return guide.me
end

-- Whether the window is open. While it is closed, the guide writes no messages and does not change the game's
-- watch list.
function guide.isShown() return guide.me ~= nil and guide.me.guide.hud.shown == true end

-- For other characters, the quests from the time when they were last played.
local savedQuests = setmetatable({}, { __mode = "k" })

function guide.questsOf(record)
    if record == guide.me then return guide.live end
    if not savedQuests[record] then
        local quests = newQuests(record)
        for id, quest in pairs(record.quests.active or NONE) do
            local isComplete = type(quest) == "table" and quest.complete == true
            local items = type(quest) == "table" and quest.items or nil
            quests.active[tonumber(id) or 0] = { complete = isComplete, lines = {}, items = items }
        end
        savedQuests[record] = quests
    end
    return savedQuests[record]
end

-- Whether a text such as "Wolves slain: 8/8" shows that an objective is complete.
function guide.showsFulfilledCount(text)
    for got, needed in text:gmatch("(%d+)%s*/%s*(%d+)") do
        got, needed = tonumber(got), tonumber(needed)
        if needed > 0 then return got >= needed end
    end
    return false
end

local STOP_WORDS = set [[kill loot collect gather find from near around inside outside north south east west
    northern southern eastern western during first loop with then into their your]]

-- The words of a requirement to look for in the quest log, without their plural endings.
local function findKeywords(text)
    local keywords = {}
    for word in text:gmatch("%a+") do
        local stem = word:gsub("es$", ""):gsub("s$", "")
        if #stem >= 4 and not STOP_WORDS[word] and not STOP_WORDS[stem] then
            keywords[#keywords + 1] = stem
        end
    end
    return keywords
end

local function countDone(lines)
    local count = 0
    for _, line in ipairs(lines) do
        if line.done then count = count + 1 end
    end
    return count
end

-- Whether the objective with the most of the keywords is complete; nil if none has any.
local function areLinesDone(lines, keywords)
    local most, done = 0, nil
    for _, line in ipairs(lines) do
        local text, count = line.text:lower(), 0
        for _, keyword in ipairs(keywords) do
            if text:find(keyword, 1, true) then count = count + 1 end
        end
        if count > 0 and count >= most then
            most, done = count, line.done or count == most and done or false
        end
    end
    return done
end

-- Whether the part of a quest that a step asks for is done. In other languages than English, its words cannot
-- be found in the log. Then the number of finished objectives must be as high as the number that the guide
-- has asked for so far.
function guide.isPartialObjectiveSatisfied(objective, quest, askedSoFar)
    if not quest then return false end
    if quest.complete then return true end
    if not guide.isEnglish and askedSoFar then return countDone(quest.lines) >= askedSoFar end
    local satisfied = false
    for _, requirement in ipairs(requirementsOf(objective)) do
        local text = straighten(requirement:lower()):gsub("'", "") .. " and "
        for part in text:gmatch("(.-) and ") do
            local done = areLinesDone(quest.lines, findKeywords(part))
            if done == false then return false end
            satisfied = satisfied or done == true
        end
    end
    return satisfied
end

-- Finds a quest in a list. The same quest may be there under another id, if the character took it from
-- another person.
local function find(list, id)
    local found = list[id]
    for _, twin in ipairs(not found and twins[id] or NONE) do
        found = found or list[twin]
    end
    return found
end

function guide.isCompleted(quests, id) return find(quests.completed.known, id) == true end
function guide.findLogged(quests, id) return find(quests.active, id) end
function guide.isLogged(quests, id) return guide.findLogged(quests, id) ~= nil end
function guide.isReadyToTurnIn(quests, id)
    local quest = guide.findLogged(quests, id)
    return quest ~= nil and quest.complete
end
function guide.isTaken(quests, id) return guide.isCompleted(quests, id) or guide.isLogged(quests, id) end
function guide.isFulfilled(quests, id)
    return guide.isCompleted(quests, id) or guide.isReadyToTurnIn(quests, id)
end

-- Whether something that proves a part of a quest is there: a thing in the bags, perhaps already made into
-- another one, or a finished line of the quest log.
function guide.isGiven(part, quest)
    local line = quest.lines[part.line]
    local function count(item) return (quest.items or NONE)[tostring(item)] or 0 end
    return line ~= nil and line.done or count(part.item) >= (part.n or math.huge) or count(part.into) > 0
end

-- Whether the game shows that a step's work for a quest is done. Some steps are only a part of it.
function guide.isWorkDone(step, quests, id)
    if guide.isFulfilled(quests, id) then return true end
    local quest, hasParts = guide.findLogged(quests, id), false
    for _, part in ipairs(quest and step.parts or NONE) do
        if part.q == id and not guide.isGiven(part, quest) then return false end
        hasParts = hasParts or part.q == id
    end
    return hasParts
end

function guide.all(required, quests, test)
    for _, id in ipairs(required) do
        if not test(quests, id) then return false end
    end
    return required[1] ~= nil
end

function guide.any(required, quests, test)
    for _, id in ipairs(required) do
        if test(quests, id) then return true end
    end
    return false
end

-- Finds a title, also if the step's title has an additional part such as "(1/2)".
function guide.findTitle(titles, title)
    return title and (titles[title] or titles[guide.stripQuestPartSuffix(title)])
end
