-- Manual changes and their undo.
local _, guide = ...
local core = TallowickCompanionCore
local getJourney, markChanged = guide.getJourney, guide.markChanged

function guide.copyTable(original)
    local copy = {}
    for key, value in pairs(original) do copy[key] = value end
    return copy
end

function guide.trimHistory(history)
    while #history > core.HISTORY_LIMIT do table.remove(history, 1) end
end

function guide.pushGuideUndo(record)
    local history = record.guide.history
    history[#history + 1] = guide.copyTable(record.guide.progress)
    guide.trimHistory(history)
end

-- What the player skips stays skipped; what the guide skips by itself may come back.
function guide.setManually(record, stepId, status)
    local journey = getJourney(record)
    core.ensureTable(record.guide, "manualSkips")[stepId] = status == "skipped" or nil
    journey:set(journey.route.positions[stepId], status)
end

function guide.setGuideStepManual(record, stepId, status)
    guide.pushGuideUndo(record)
    guide.setManually(record, stepId, status)
    markChanged(record)
    guide.refreshGuideHUD()
end

-- What the player takes back stays so: the guide does not catch up by itself again before the next level.
function guide.undoGuideStepManual(record)
    local snapshot = table.remove(record.guide.history)
    if not snapshot then return end
    record.guide.progress, record.guide.declinedLevel = snapshot, record.level
    markChanged(record)
    guide.refreshGuideHUD()
end
