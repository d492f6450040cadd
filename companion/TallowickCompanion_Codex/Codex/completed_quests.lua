-- Gives the player's completed quests to the back-scan, which reads their data.
local _, collector = ...
local core = TallowickCompanionCore
local ask = core.ask
local startErrand, enqueueQuestForBackscan = collector.startErrand, collector.enqueueQuestForBackscan

-- How many of the completed quests the back-scan already has.
local offeredQuests = 0

-- Updates the character's list of completed quests. Returns their number.
function collector.harvestCharacterCompletedQuests()
    if not core.isModuleActive("codex") then return 0 end
    local record = core.ensureCharacterRecord()
    if not record then return 0 end
    local completed = core.completedQuestsOf(record)
    for _, id in ipairs(C_QuestLog and ask(C_QuestLog.GetAllCompletedQuestIDs) or {}) do
        if not completed.known[id] then core.addCompletedQuest(completed, id) end
    end
    for id, isCompleted in pairs(ask(GetQuestsCompleted) or {}) do
        if isCompleted == true and not completed.known[id] then core.addCompletedQuest(completed, id) end
    end
    local count = #completed.ids
    if count == 0 then return 0 end

    startErrand("completed quests", enqueueQuestForBackscan, function(offer)
        while offeredQuests < count do
            offeredQuests = offeredQuests + 1
            offer(completed.ids[offeredQuests])
        end
    end)
    local quests = record.quests
    quests.completedCsv, quests.completedCount = core.joinCompletedQuests(completed), count
    quests.updatedAt = time()
    return count
end
