-- The player's own changes, and undo.
local _, guide = ...
local core = TallowickCompanionCore
local getJourney, markChanged = guide.getJourney, guide.markChanged

-- Makes a change that the next undo takes back. The journey stores the former status of each changed step in
-- `undoing`; false means that it was open. A step that has the same status again counts as unchanged.
function guide.changeWithUndo(record, change, isConcluded)
    if guide.undoing then return change() end
    local history, was = record.guide.history, {}
    history[#history + 1] = { was = was }
    while #history > core.HISTORY_LIMIT do table.remove(history, 1) end
    guide.undoing = was
    local result = core.ask(change)
    guide.undoing = nil
    for id, status in pairs(was) do
        if record.guide.progress[id] ~= (status or nil) then
            guide.noteChangedMark(record.guide, id, isConcluded)
        end
    end
    return result
end

-- Older companions stored the whole progress for each change, which took megabytes.
function guide.shrinkHistory(own)
    local history, after = own.history or guide.NONE, own.progress
    for index = #history, 1, -1 do
        local before = history[index]
        if before.was then return end
        local was = {}
        for id, status in pairs(before) do
            if after[id] ~= status then was[id] = status end
        end
        for id in pairs(after) do
            if not before[id] then was[id] = false end
        end
        history[index], after = { was = was }, before
    end
end

-- Steps that the player skipped stay skipped. Steps that the guide skipped by itself may return.
function guide.setManually(record, stepId, status)
    local journey = getJourney(record)
    core.ensureTable(record.guide, "manualSkips")[stepId] = status == "skipped" or nil
    journey:set(journey.route.positions[stepId], status)
end

function guide.setGuideStepManual(record, stepId, status)
    guide.changeWithUndo(record, function() guide.setManually(record, stepId, status) end)
    markChanged(record)
    guide.refreshGuideHUD()
end

-- A new version of a guide may no longer have the steps of a change.
local function isOfRoute(change, journey)
    for id in pairs(change.was) do
        if not journey or journey.route.positions[id] then return true end
    end
    return false
end

function guide.undoGuideStepManual(record)
    guide.shrinkHistory(record.guide)
    local undo, journey = table.remove(record.guide.history), getJourney(record)
    while undo and not isOfRoute(undo, journey) do undo = table.remove(record.guide.history) end
    if not undo then return end
    local progress, manual, quests = {}, core.ensureTable(record.guide, "manualSkips"), {}
    for id, status in pairs(record.guide.progress) do progress[id] = status end
    for id, status in pairs(undo.was) do
        if progress[id] ~= (status or nil) then guide.noteChangedMark(record.guide, id) end
        local isBack = progress[id] == "skipped" and not status and journey.route.positions[id]
        for _, quest in ipairs(isBack and journey.route.quests[isBack] or guide.NONE) do
            quests[#quests + 1] = quest
        end
        progress[id] = status or nil
        guide.keptOpenOf(record.guide)[id] = not status or nil
        manual[id] = status == "skipped" and manual[id] or nil
    end
    record.guide.progress, record.guide.chosen = progress, nil
    if quests[1] then getJourney(record):bringBack(quests) end
    markChanged(record)
    guide.refreshGuideHUD()
end
