-- The game's quest log.
local _, guide = ...
local core = TallowickCompanionCore
local ask = core.ask
local questLog = C_QuestLog or {}
local isId, guideData, NONE, isActive = guide.isId, guide.guideData, guide.NONE, guide.isActive
local showsFulfilledCount, isCompleted, findMe = guide.showsFulfilledCount, guide.isCompleted, guide.findMe
local journeys, advanceJourney = guide.journeys, guide.advanceJourney

-- Quests of this session that the game's own lists do not show yet.
local turnedIn, accepted = {}, {}
-- The quest log in the form that the desktop reads.
local savedActive = {}
-- How often the log was read, and how often something about a quest has changed.
local scan, changes = 0, 0

-- Something about a quest has changed, so the steps that depend on it are checked again.
local function touchQuest(id, title)
    changes = changes + 1
    local journey = journeys[guide.me]
    if not journey then return end
    journey:reconsider(id)
    journey:touchAll(journey.route.byQuest[id])
    journey:touchAll(title and journey.route.byTitle[title])
end

local function forgetQuest(id)
    local quest = guide.live.active[id]
    if not quest then return end
    guide.live.active[id], savedActive[tostring(id)] = nil, nil
    if quest.title and guide.live.byTitle[quest.title] == quest then guide.live.byTitle[quest.title] = nil end
    touchQuest(id, quest.title)
end

-- How many of the completed quests were already reported to the journey and to other modules.
local learnedQuests = 0

-- Other modules use the completed quests, too.
local function learnCompletedQuests()
    local ids = guide.live.completed.ids
    while learnedQuests < #ids do
        learnedQuests = learnedQuests + 1
        forgetQuest(ids[learnedQuests])
        touchQuest(ids[learnedQuests])
    end
end

local function completeQuest(id)
    core.addCompletedQuest(guide.live.completed, id)
    learnCompletedQuests()
end

function guide.noteAccepted(id, isAccepted) accepted[id] = isAccepted end

function guide.noteTurnedIn(id)
    local live = guide.live
    local quest = live.active[id]
    local title = quest and quest.title
        or guide.normalizeQuestTitle(core.textOr(ask(questLog.GetTitleForQuestID, id)))
    turnedIn[id], accepted[id] = true, nil
    if title ~= "" then live.turnedInTitles[title] = id end
    completeQuest(id)
    touchQuest(id, title)
end

local function isFlaggedCompleted(id)
    return turnedIn[id] or ask(questLog.IsQuestFlaggedCompleted, id) == true
        or ask(IsQuestFlaggedCompleted, id) == true
end

local function isInLog(id)
    return accepted[id] or ask(questLog.IsOnQuest, id) == true
        or core.numberOr(ask(questLog.GetLogIndexForQuestID, id), 0) > 0
        or core.numberOr(ask(GetQuestLogIndexByID, id), 0) > 0
end

-- Stores the text of an objective. Returns whether it has changed.
local function setLine(quest, number, text, finished)
    local line = quest.lines[number]
    if line and line.text == text and line.finished == finished then return false end
    quest.lines[number] = { text = text, finished = finished, done = finished or showsFulfilledCount(text) }
    return true
end

-- The objectives of a quest. Older clients only have them as lines of the quest log.
local function readLines(quest, id, index)
    local count, changed = 0, false
    local objectives = ask(questLog.GetQuestObjectives, id)
    for number = 1, objectives and #objectives or 0 do
        local text = core.textOr(objectives[number].text)
        if text then
            count = count + 1
            changed = setLine(quest, count, text, objectives[number].finished == true) or changed
        end
    end
    if count == 0 and GetQuestLogLeaderBoard then
        index = index or core.numberOr(ask(GetQuestLogIndexByID, id), 0)
        for number = 1, index > 0 and core.numberOr(ask(GetNumQuestLeaderBoards, index), 0) or 0 do
            local text, _, finished = ask(GetQuestLogLeaderBoard, number, index)
            if core.textOr(text) then
                count = count + 1
                changed = setLine(quest, count, text, finished == true or finished == 1) or changed
            end
        end
    end
    for number = #quest.lines, count + 1, -1 do
        quest.lines[number], changed = nil, true
    end
    return changed
end

-- The things that prove parts of quests, as lists of item numbers by quest.
local things = {}
local function addThings(parts)
    for _, part in ipairs(parts or NONE) do
        if part.item then
            local items = things[part.q] or {}
            things[part.q], items[#items + 1] = items, part.item
            items[#items + 1] = part.into
        end
    end
end
for _, step in ipairs((guideData() or NONE).steps or NONE) do
    addThings(step.parts)
    for _, location in ipairs(step.locs or NONE) do addThings(location.parts) end
end

-- Counts the things in the bags that prove parts of a quest. Returns whether a number has changed.
local function countThings(quest, id)
    if not things[id] then return false end
    quest.items = quest.items or {}
    local changed = false
    for _, item in ipairs(things[id]) do
        local key = tostring(item) -- the game would save numbers as a list with holes
        local count = core.numberOr(ask(C_Item and C_Item.GetItemCount or GetItemCount, item), 0)
        changed = changed or quest.items[key] ~= count
        quest.items[key] = count
    end
    return changed
end

-- Whether things in the bags prove parts of a quest in the log.
function guide.needsThings()
    for id in pairs(things) do
        if guide.live and guide.live.active[id] then return true end
    end
    return false
end

local function areLinesFinished(lines)
    for _, line in ipairs(lines) do
        if not line.done then return false end
    end
    return lines[1] ~= nil
end

local function joinLines(lines)
    local texts = {}
    for number, line in ipairs(lines) do texts[number] = line.text end
    return table.concat(texts, "; ")
end

-- Updates the data about a quest in the log. `flag` is the log's own value for "complete".
local function readQuest(id, title, index, flag)
    local quest = guide.live.active[id]
    local changed = not quest
    if not quest then
        quest = { id = id, lines = {}, complete = false }
        guide.live.active[id] = quest
    end
    quest.scan = scan
    if title and title ~= quest.name then
        quest.name, quest.title, changed = title, guide.normalizeQuestTitle(title), true
        if quest.title ~= "" then guide.live.byTitle[quest.title] = quest end
    end
    changed = readLines(quest, id, index) or changed
    changed = countThings(quest, id) or changed
    local complete = flag == 1 or flag == true or areLinesFinished(quest.lines)
        or ask(questLog.IsComplete or IsQuestComplete, id) == true
    if not changed and complete == quest.complete then return end

    quest.complete = complete
    savedActive[tostring(id)] =
        { complete = complete, text = core.textOr(joinLines(quest.lines)), items = quest.items }
    touchQuest(id, quest.title)
end

-- Asks the game about a quest that was missing in its log.
local function checkQuest(id)
    local quest = guide.live.active[id]
    if isCompleted(guide.live, id) then return end
    if isFlaggedCompleted(id) then
        completeQuest(id)
    elseif isInLog(id) then
        if not quest or quest.scan ~= scan then readQuest(id) end
    elseif quest then
        forgetQuest(id)
        if journeys[guide.me] then journeys[guide.me]:abandon(id) end
    end
end

local function readQuestLog()
    scan = scan + 1
    for index = 1, core.getQuestLogSize() do
        local title, _, isHeader, id, flag = core.getQuestLogEntry(index)
        if not isHeader and isId(id) and not isCompleted(guide.live, id) then
            readQuest(id, title, index, flag)
        end
    end
    -- If a quest is missing in the list, it is gone, hidden under a closed header, or too new.
    for id, quest in pairs(guide.live.active) do
        if quest.scan ~= scan then checkQuest(id) end
    end
    for id in pairs(accepted) do
        if not guide.live.active[id] then checkQuest(id) end
    end
end

-- Checks every quest of the guide. This takes long, so it is only done when the player is waiting anyway.
local function checkAllQuests()
    for id, done in pairs(ask(GetQuestsCompleted) or {}) do
        if done == true and isId(id) then completeQuest(id) end
    end
    for _, id in ipairs(ask(questLog.GetAllCompletedQuestIDs) or NONE) do
        if isId(id) and not isCompleted(guide.live, id) then completeQuest(id) end
    end
    for _, id in ipairs(guideData().allQuests or NONE) do checkQuest(id) end
end

local function saveQuests(record)
    local csv = core.joinCompletedQuests(guide.live.completed)
    if record.quests.completedCsv ~= csv or record.quests.active ~= savedActive then
        record.quests = { completedCsv = csv, active = savedActive }
    end
end

local function syncRoute(record, force)
    local catchUp = force or next(record.guide.progress) == nil and guide.live.completed.ids[1] ~= nil
    if not catchUp and record.guide.hud.autoSync == false then
        guide.inferRouteSettingsIfNeeded(record)
        return 0
    end
    return guide.applyLiveQuestInference(record, catchUp) + advanceJourney(record)
end

-- The level, the experience and the number of quest changes when the window was last drawn.
local drawn = {}

function guide.noteDrawn() drawn.level, drawn.xp, drawn.changes = guide.me.level, guide.me.xp, changes end

-- Reads the quest log and updates the route. After an event only the log is read. All quests of the guide are
-- checked at login and when the player asks for it.
function guide.scanQuests(force, everything)
    local record = findMe()
    if not record or not guideData() then return 0 end
    learnCompletedQuests()
    readQuestLog()
    if everything then checkAllQuests() end
    saveQuests(record)
    local changed = syncRoute(record, force)
    local hasAdvanced = drawn.level ~= record.level or drawn.xp ~= record.xp or drawn.changes ~= changes
    if everything or changed > 0 or hasAdvanced then
        guide.refreshGuideHUD()
    else
        guide.refreshDirection()
    end
    return changed
end

function guide.scanQuestsAndSyncGuide(force) return guide.scanQuests(force, true) end

local QUESTS_A_FRAME = 100
local latestCheck = 0

-- Turning in a quest can complete others without an event. So the guide's quests are checked again, a few in
-- each frame and never in combat. A new check replaces one that is still running.
local function checkQuestsFrom(first, check)
    if check ~= latestCheck or not guide.live or not isActive() or not guideData() then return end
    local quests = guideData().allQuests or NONE
    local isFighting = core.isInCombat()
    local last = isFighting and first - 1 or math.min(first + QUESTS_A_FRAME - 1, #quests)
    for index = first, last do checkQuest(quests[index]) end
    if last == #quests then return guide.scanQuests() end
    C_Timer.After(isFighting and 2 or 0, function() ask(checkQuestsFrom, last + 1, check) end)
end

function guide.checkQuestsInBackground()
    latestCheck = latestCheck + 1
    checkQuestsFrom(1, latestCheck)
end

