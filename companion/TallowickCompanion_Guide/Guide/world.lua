-- Advances the journey when something happens in the world: an arrival, a flight path, a trainer.
local _, guide = ...
local core = TallowickCompanionCore
local ask = core.ask
local questLog = C_QuestLog or {}
local lower, set, firstMatching = guide.lower, guide.set, guide.firstMatching
local readStep, findMe = guide.readStep, guide.findMe
local Journey, getJourney, markChanged = guide.Journey, guide.getJourney, guide.markChanged

-- Newer clients track each accepted quest by themselves. If an add-on changes the list there, the game blocks
-- the quest items in its tracker until the next /reload. So only the player may ask for that.
guide.isTrackerFragile = questLog.AddQuestWatch ~= nil

-- Tracks the quests of a step in the game's quest tracker, in place of those tracked now.
function guide.applyStepQuestTracker(step, settings)
    local variant = firstMatching(step.track, settings)
    if not variant or not variant.q then return 0 end
    local newer = guide.isTrackerFragile
    local count = newer and questLog.GetNumQuestWatches or GetNumQuestWatches
    local find = newer and questLog.GetQuestIDForQuestWatchIndex or GetQuestIndexForWatch
    local remove = newer and questLog.RemoveQuestWatch or RemoveQuestWatch
    local add = newer and questLog.AddQuestWatch or AddQuestWatch

    local watched = 0
    ask(function()
        for index = count(), 1, -1 do remove(find(index)) end
        for _, quest in ipairs(variant.q) do
            -- Newer clients need the quest's id for this, older ones its place in the log.
            local target = newer and questLog.IsOnQuest(quest.id) and quest.id
                or not newer and GetQuestLogIndexByID(quest.id) or 0
            if target > 0 then
                add(target)
                watched = watched + 1
            end
        end
    end)
    return watched
end

local TRAINER_TRIGGERS = set "LEARNED_SPELL_IN_TAB LEARNED_SPELL_IN_SKILL_LINE TRAINER_CLOSED"

-- Whether the trainer whose window was open last can teach what a step asks for.
local function canBeTaught(step)
    if step.badge == "First Aid" then return guide.teachesCraft ~= false end
    return not guide.teachesCraft or readStep(step).trainLevel == nil
end

function Journey:findTrainingStatus(step, _, trigger)
    return TRAINER_TRIGGERS[trigger] and canBeTaught(step) and "done"
end

-- Stores the name that the game gives to the innkeeper's town, which may be in another language.
function Journey:isHearthstoneSet(town, record, trigger)
    if trigger ~= "HEARTHSTONE_BOUND" then return guide.isHome(town, record) end
    record.guide.home = { town = town, bound = lower(core.textOr(ask(GetBindLocation))) }
    return true
end

-- The new status of the current step, from the player's place and the last event. The first rule that fits
-- decides.
function Journey:findWorldStatus(position, record, trigger)
    local step, settings = self.steps[position], self.route.settings
    local reading, level = readStep(step), record.level or 1
    local category, hasQuests = reading.category, self.route.quests[position][1] ~= nil
    if reading.reachLevel then
        return level >= reading.reachLevel and "done"
    elseif reading.hearthstone then
        return self:isHearthstoneSet(reading.hearthstone, record, trigger) and "done"
    elseif reading.flightPath and (category == "travel" or category == "note") then
        return trigger == "TAXIMAP_OPENED" and guide.isInZoneOf(step, settings) and "done"
    elseif category == "train" then
        return self:findTrainingStatus(step, record, trigger)
    elseif category == "supplies" then
        return not hasQuests and trigger == "MERCHANT_CLOSED" and "done"
    elseif category == "travel" then
        return guide.isArrived(step, settings) and "done"
    end
end

-- A step that the player has reopened only ends with a new event, not because of the place where the player
-- is.
function Journey:findStatusFromWorld(position, record, trigger)
    local status = self:findWorldStatus(position, record, trigger)
    local isKeptOpen = self.keptOpen[self.steps[position].id]
    return (not isKeptOpen or trigger and status == "done") and status
end

-- The step that an event changes, and its new status. The one that the window shows is tried first: after the
-- player's arrival another step may be the next one, but the step that led there is done all the same. At the
-- end, the window also shows steps that the player has postponed.
function Journey:findWorldChange(record, trigger)
    local shown = self.shown
    if not shown or self.statuses[shown] then shown = self:listPending(record)[1] end
    local status = shown and self:findStatusFromWorld(shown, record, trigger)
    if status then return shown, status end
    local first = self:firstPending()
    if not first or first == shown then return nil end
    return first, self:findStatusFromWorld(first, record, trigger)
end

-- Advances the journey because of the player's place or an event. One event ends only one step.
function guide.advanceJourney(record, trigger)
    if record.guide.hud.autoSync == false then return 0 end
    guide.inferRouteSettingsIfNeeded(record)
    local journey = getJourney(record)
    if not journey then return 0 end
    guide.readPlace()
    local advanced = 0
    while advanced < 8 do
        local position, status = journey:findWorldChange(record, trigger)
        if not status then break end
        local step = journey.steps[position]
        local wasMissed = guide.isLessonElsewhere(step)
        if status == "done" and readStep(step).trainLevel then record.guide.trainedAt = record.level end
        journey:set(position, status)
        advanced, trigger = advanced + 1, wasMissed and trigger or nil
    end
    if advanced > 0 then markChanged(record) end
    return advanced
end

function guide.checkActiveStepWorldAutoProgress(trigger)
    local record = findMe()
    local advanced = record and guide.advanceJourney(record, trigger) or 0
    if advanced > 0 then guide.refreshGuideHUD() end
    return advanced
end
