-- Records quests: who starts and ends them, their objectives and their rewards.
local _, collector = ...
local core = TallowickCompanionCore
local ask, strip, textOr, numberOr = core.ask, core.strip, core.textOr, core.numberOr
local isInCombat, ensureTable = core.isInCombat, core.ensureTable
local min = math.min
local isFilled, setEntry, fill, cut = collector.isFilled, collector.setEntry, collector.fill, collector.cut
local amount, isDue, find, store = collector.amount, collector.isDue, collector.find, collector.store
local questIdOf, readQuestTooltip = collector.questIdOf, collector.readQuestTooltip
local collectItem, recordCodexNpcUnit = collector.collectItem, collector.recordCodexNpcUnit
local recordCodexWorldObjectUnit = collector.recordCodexWorldObjectUnit
local withoutReader, withoutCharacters = collector.withoutReader, collector.withoutCharacters
local events = collector.events

function collector.isQuestComplete(id)
    local record = find("quests", id)
    return record ~= nil and isFilled(record.name) and (isFilled(record.obj) or isFilled(record.desc))
end

local function questRecord(id)
    local record = find("quests", id) or { id = id }
    if collector.isOutdated(record) then
        record.obj, record.desc = withoutCharacters(record.obj), withoutCharacters(record.desc)
    end
    return record
end

-- Records the quests that somebody offers, and those that can be turned in there.
local function noteQuests(available, active)
    local id, _, npc = recordCodexNpcUnit("npc")
    if not id then return end
    local changed = false
    local function note(quests, field)
        for _, quest in ipairs(quests or {}) do
            local questId = questIdOf(quest.questID)
            if questId then
                collector.enqueueQuestForBackscan(questId)
                changed = setEntry(ensureTable(npc, field), questId, 1) or changed
            end
        end
    end
    note(available, "startsQuests")
    note(active, "endsQuests")
    if changed then store("npcs", id, npc) end
end

local function scanGossip()
    if not C_GossipInfo then return end
    noteQuests(ask(C_GossipInfo.GetAvailableQuests), ask(C_GossipInfo.GetActiveQuests))
end

-- If a person has nothing but quests, another kind of window is opened.
local function scanGreeting()
    local available, active = {}, {}
    for index = 1, numberOr(ask(GetNumAvailableQuests), 0) do
        available[index] = { questID = select(5, ask(GetAvailableQuestInfo, index)) }
    end
    for index = 1, numberOr(ask(GetNumActiveQuests), 0) do
        active[index] = { questID = ask(GetActiveQuestID, index) }
    end
    noteQuests(available, active)
end

-- Records who started ("start") or ended ("end") the quest, from the open window. If a quest comes from an
-- item or another player, nobody is recorded, even if another window is open.
local function noteQuestSource(record, stage)
    local unit = ask(UnitExists, "questnpc") and "questnpc" or "npc"
    local id, _, npc = recordCodexNpcUnit(unit)
    if not id then
        record[stage .. "ObjectId"] = recordCodexWorldObjectUnit(unit) or record[stage .. "ObjectId"]
        return
    end
    record[stage .. "NpcId"] = id
    if isFilled(npc.name) then record[stage .. "Npc"] = npc.name end
end

local function collectRewards(kind, count)
    local ids = {}
    for index = 1, min(8, numberOr(ask(count), 0)) do
        ids[#ids + 1] = collectItem(ask(GetQuestItemLink, kind, index))
    end
    return ids[1] and ids
end

-- The quests, by the texts with which they were offered. When the player turns in another quest, the game may
-- still have the texts of the last offer.
local offeredWith = {}

local function dialogText(read, id, stage)
    local text = textOr(ask(read))
    if not text then return nil end
    if stage == "start" then offeredWith[text] = id end
    return (offeredWith[text] or id) == id and withoutReader(text) or nil
end

local function scanOpenQuest(stage)
    local id, title = questIdOf(ask(GetQuestID)), textOr(ask(GetTitleText))
    if not id or not title then return end
    local record = questRecord(id)
    local zone, _, x, y = core.getPlayerMapCoords()
    record.name = title
    fill(record, "zone", zone)
    noteQuestSource(record, stage)
    if stage == "start" and x then record.x, record.y = x, y end

    local objectives = dialogText(GetObjectiveText, id, stage)
    local description = dialogText(GetQuestText, id, stage)
    if objectives then record.obj = cut(objectives, 500) end
    if description then fill(record, "desc", cut(description, 650)) end
    record.money = amount(ask(GetRewardMoney), record.money)
    record.xp = amount(ask(GetRewardXP), record.xp)
    record.rewards = collectRewards("reward", GetNumQuestRewards) or record.rewards
    record.choices = collectRewards("choice", GetNumQuestChoices) or record.choices
    store("quests", id, record)
end

local function questAccepted(first, second)
    local id = numberOr(second, 0) > 0 and questIdOf(second) or questIdOf(first)
    if not id then return end
    local record = questRecord(id)
    local zone, _, x, y = core.getPlayerMapCoords()
    fill(record, "zone", zone)
    if x and numberOr(record.x, 0) == 0 then record.x, record.y = x, y end
    store("quests", id, record)
    collector.enqueueQuestForBackscan(id)
end

local function questTurnedIn(id, experience, money)
    id = questIdOf(id)
    if id then
        local record = questRecord(id)
        record.xp, record.money = amount(experience, record.xp), amount(money, record.money)
        store("quests", id, record)
        collector.enqueueQuestForBackscan(id)
    end
    C_Timer.After(2.0, function() pcall(collector.harvestCharacterCompletedQuests) end)
end

-- The client adds the player's progress to objectives: "Boar slain: 3/10". Only the 10 belongs to the quest.
local PROGRESS = "%d+/(%d+)"
local function withoutProgress(text) return (text:gsub(PROGRESS, "%1")) end

-- The texts of a quest's objectives without the progress.
local function objectiveTexts(id, most)
    local texts = {}
    for _, objective in ipairs(C_QuestLog and ask(C_QuestLog.GetQuestObjectives, id) or {}) do
        local text = withoutProgress(strip(objective.text))
        if text ~= "" and #texts < most then texts[#texts + 1] = text end
    end
    return texts
end

function collector.leaderBoardTexts(index, most)
    local texts = {}
    for number = 1, min(most, numberOr(ask(GetNumQuestLeaderBoards, index), 0)) do
        local text = withoutProgress(strip((ask(GetQuestLogLeaderBoard, number, index))))
        if text ~= "" then texts[#texts + 1] = text end
    end
    return texts
end

-- Calls update(record, title, level, header, index) for the quests in the first `most` lines of the log. The
-- log is read very often, so a quest is only stored if something has changed.
function collector.updateQuestsFromLog(most, update)
    local header
    for index = 1, min(most, core.getQuestLogSize()) do
        local title, level, isHeader, id = core.getQuestLogEntry(index)
        id = questIdOf(id)
        if isHeader then
            header = title
        elseif id and title then
            local record = questRecord(id)
            local name, oldLevel, zone, objectives = record.name, record.qlvl, record.zone, record.obj
            update(record, title, level, header, index)
            if record.name ~= name or record.qlvl ~= oldLevel or record.zone ~= zone
                or record.obj ~= objectives then
                store("quests", id, record)
            end
        end
    end
end

local function scanQuestLogUpdate()
    collector.forgetObjectives()
    if isInCombat() or not isDue("quest log", 5.0) then return end
    local hasRecords, zone = not GetQuestLogTitle, core.getPlayerMapCoords()
    collector.updateQuestsFromLog(60, function(record, title, level, header, index)
        fill(record, "name", title)
        if level > 0 then fill(record, "qlvl", level) end
        if hasRecords then fill(record, "zone", header or zone) end
        local texts = hasRecords and objectiveTexts(record.id, math.huge)
            or collector.leaderBoardTexts(index, 10)
        -- Older versions stored the player's progress in place of the quest's own text.
        local isKnown = isFilled(record.obj) and not record.obj:find(PROGRESS)
        if texts[1] and not isKnown then record.obj = table.concat(texts, "\n") end
    end)
end

local function questTitle(id)
    local log = C_QuestLog or {}
    return textOr((ask(log.GetTitleForQuestID, id))) or textOr((ask(log.GetQuestInfo, id)))
        or textOr((ask(QuestUtils_GetQuestName, id)))
end

function collector.recordCompletedQuestById(id)
    local tooltipTitle, body = readQuestTooltip(id)
    local title = questTitle(id) or tooltipTitle
    body = body and withoutReader(body)
    if not title then return false end
    local record = questRecord(id)
    record.name = title
    if not isFilled(record.obj) then
        local texts = objectiveTexts(id, 8)
        if texts[1] then record.obj = cut(table.concat(texts, " • "), 500) end
    end
    if body and not isFilled(record.obj) then
        record.obj = cut(body, 500)
    elseif body then
        fill(record, "desc", cut(body, 650))
    end
    fill(record, "qlvl", amount(ask(C_QuestLog and C_QuestLog.GetQuestDifficultyLevel, id)))
    fill(record, "xp", amount(ask(GetQuestLogRewardXP, id)))
    fill(record, "money", amount(ask(GetQuestLogRewardMoney, id)))
    store("quests", id, record)
    return true
end

local function completeQuest() scanOpenQuest("end") end

events.GOSSIP_SHOW, events.QUEST_GREETING = scanGossip, scanGreeting
function events.QUEST_DETAIL() scanOpenQuest("start") end
events.QUEST_PROGRESS, events.QUEST_COMPLETE = completeQuest, completeQuest
events.QUEST_ACCEPTED, events.QUEST_TURNED_IN = questAccepted, questTurnedIn
events.QUEST_LOG_UPDATE = scanQuestLogUpdate
