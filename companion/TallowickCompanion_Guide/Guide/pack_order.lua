-- Follows a leveling pack in its author's order. A step that the player has not marked is only marked because
-- of a finished quest or a level that the step itself states.
local _, guide = ...
local NONE, readStep, all, isCompleted = guide.NONE, guide.readStep, guide.all, guide.isCompleted
local say, plural, lower, set = guide.say, guide.plural, guide.lower, guide.set
local Base, Journey = guide.Journey, guide.PackJourney

function Journey:listPending()
    local pending = {}
    for position, status in self:openSteps() do
        if not status and #pending < 20 then pending[#pending + 1] = position end
    end
    self.shown = pending[1]
    return pending
end

local IS_DEAL = set "accept turn-in" -- with somebody who gives or takes a quest

function Journey:isQuestStep(position)
    local hasQuests = self.route.quests[position][1] or self.route.objectives[position][1]
    return hasQuests ~= nil or IS_DEAL[readStep(self.steps[position]).category] == true
end

local IS_PASSED_BY = set "note travel objectives"

-- Whether no event of the game can end the step, as for notes and journeys.
function Journey:isPassedBy(position)
    local reading = readStep(self.steps[position])
    return IS_PASSED_BY[reading.category] == true and not self:isQuestStep(position)
        and not reading.reachLevel and not reading.hearthstone and not reading.flightPath
end

-- When a step is done, the notes and journeys before it that the window has shown are done as well.
function Journey:set(position, status, isConcluded)
    Base.set(self, position, status, isConcluded)
    if status ~= "done" or not self.shown or self.statuses[self.shown] then return end
    local passed = {}
    for open, state in self:openSteps() do
        if open >= position then break end
        if not state and not self:isPassedBy(open) then return end
        passed[#passed + 1] = not state and open or nil
    end
    for _, open in ipairs(passed) do Base.set(self, open, "done", isConcluded) end
end

-- An event ends the first step that is not just a note. The player may also have passed some of the places on
-- the way to it.
function Journey:findWorldChange(record, trigger)
    for position, status in self:openSteps() do
        if not status then
            local new = self:findStatusFromWorld(position, record, trigger)
            if new then return position, new end
            if not trigger or not self:isPassedBy(position) then return nil end
        end
    end
end

-- Whether the character has finished the quest of a step.
function Journey:isFinished(position)
    return self.statuses[position] == "done" and (readStep(self.steps[position]).category == "turn-in"
        or all(self.route.quests[position], self.quests, isCompleted))
end

-- Marks steps without a quest as done if they come before a finished quest. Stops at the first quest that is
-- still open.
function Journey:passFinished()
    local passed, last = {}, #self.steps
    for position, status in self:openSteps() do
        if not status and self:isQuestStep(position) then
            last = position - 1
            break
        end
        local isGoal = readStep(self.steps[position]).reachLevel ~= nil
        if not status and not isGoal then passed[#passed + 1] = position end
    end
    while passed[1] and last > passed[1] and not self:isFinished(last) do last = last - 1 end
    local changed = 0
    for _, position in ipairs(passed) do
        if position < last and self:pass(position, "done") then changed = changed + 1 end
    end
    return changed
end

-- Whether the step's quest is in the quest log, which may only know its name. The desktop does not know the
-- names in the log. So there, every quest without a number may be in it.
function Journey:isUnderWay(position)
    local titles, step = self.quests.byTitle, self.steps[position]
    if not guide.knowsTitles and not self.route.quests[position][1] then return self:isQuestStep(position) end
    for _, objective in ipairs(step.objs or NONE) do
        if guide.findTitle(titles, guide.normalizeQuestTitle(objective.q)) then return true end
    end
    return guide.findTitle(titles, readStep(step).title) ~= nil
        or Base.isUnderWay(self, position)
end

-- Up to so many levels above a step, a character can still learn from it.
local INSTRUCTIVE = 4

-- The changes for a character that is so many levels above those for which steps say they are.
function Journey:planLevelCatchUp(level, _, most)
    local plan, count = {}, 0
    for position, status in self:openSteps() do
        local step = self.steps[position]
        local above = level - (step.lvl or step.upTo or math.huge)
        local isOver = above > (most or 1) and not self:isUnderWay(position)
        if not status and isOver and not self.keptOpen[step.id] then
            local isFlight = readStep(step).flightPath
            plan[position] = not step.ess and "skipped" or isFlight and above > 8 and "deferred" or nil
            if plan[position] then count = count + 1 end
        end
    end
    return plan, count
end

function Journey:goOn(record, level)
    local plan, count = self:planLevelCatchUp(level, false, INSTRUCTIVE)
    if count > 0 then guide.changeWithUndo(record, function() self:follow(record, plan) end, true) end
    if count > 0 and guide.isShown() then
        say("Level %d — passed over %d step%s for lower levels. Click Undo to restore them.", level, count,
            plural(count))
    end
    return count + self:passFinished()
end

-- A pack has steps for everybody, so it also works for races that the official guide does not know.
function Journey:isStranger(record)
    local side = lower(record.faction)
    return not guide.isForSide(side ~= "" and side or guide.sideOf(record.raceKey, nil, nil))
end

function Journey:chooseSettings(settings) return guide.isRouteReady(settings) and settings or {} end

-- The pack's author sends players to the trainer for a reason. So the visit is shown, even if the plan for
-- the class would skip it.
function Journey:explainsLesson(level) return not self:skipsTraining(level) end

-- Rules of the official guide that do not hold for packs.
function Journey:wantedQuests(position) return self.route.quests[position] end
Journey.currentQuests = Journey.wantedQuests
function Journey:isLeftOut() return false end
function Journey:isPutOff() return false end
function Journey:hasRoom() return true end
function Journey:reconsider() end
function Journey:bringBack() end
function Journey:abandon() end
function Journey:questsToAbandon() return NONE end
function Journey:skipsVisit() return false end
function Journey:findSkippedWith(position) return { position } end
function Journey:findReturning(positions) return positions end
function Journey:returnSkippedSteps() end
function Journey:findTrainerHere() end
function Journey:countLocked() return 0 end
function Journey:endsAt() return false end
