-- The steps that have to wait for something that the player has postponed, or for a part of their quest that
-- the player skips. The desktop uses the same rules.
local _, guide = ...
local NONE, readStep, isEntrance = guide.NONE, guide.readStep, guide.isEntrance
local isCompleted, isTaken = guide.isCompleted, guide.isTaken
local Journey = guide.OfficialJourney

-- Whether the game shows that all of a quest's work is done. The log may not call it complete then: some
-- things are only put together where the quest is turned in. The step at the position `except` does not
-- count.
function Journey:isWorkProved(quest, except)
    local hasWork = false
    for _, position in ipairs(self.route.byQuest[quest] or NONE) do
        local step = self.steps[position]
        if readStep(step).category == "objectives" then
            if position ~= except and not guide.isWorkDone(step, self.quests, quest) then return false end
            hasWork = true
        end
    end
    return hasWork
end

-- Whether the game proves that a step is done, as far as it is about this quest.
function guide.isProvedFor(step, quests, quest)
    local category = readStep(step).category
    if category == "accept" then return isTaken(quests, quest) end
    return category == "objectives" and guide.isWorkDone(step, quests, quest) or isCompleted(quests, quest)
end

-- Whether a prerequisite of the quest has to wait, and the route has no other quest that could replace it.
function Journey:waitsForQuest(quest, halted)
    for _, either in ipairs(self.route.before[quest] or NONE) do
        local isAnyHalted, serves = false, false
        for _, id in ipairs(either) do
            isAnyHalted = isAnyHalted or halted[id]
            local isAhead = self.route.byQuest[id] and not self.forgone[id] and not halted[id]
            serves = serves or isCompleted(self.quests, id) or isAhead
        end
        if isAnyHalted and not serves then return true end
    end
    return false
end

-- Stores for which quests a step is put off. Parts of a quest's work do not wait for each other, so "work"
-- only halts what comes after them.
function Journey:halt(halted, position)
    local step = self.steps[position]
    local isPlainWork = readStep(step).category == "objectives" and not step.last
    for _, quest in ipairs(self:wantedQuests(position)) do
        if not guide.isProvedFor(step, self.quests, quest) then
            halted[quest] = isPlainWork and (halted[quest] or "work") or "all"
        end
    end
end

-- Whether a step has to wait for an earlier one. A step for several quests waits until all of them allow it.
function Journey:isHalted(halted, position)
    local step = self.steps[position]
    local isPlainWork = readStep(step).category == "objectives" and not step.last
    for _, quest in ipairs(self.route.quests[position]) do
        if halted[quest] == nil then
            local waits = not isTaken(self.quests, quest) and self:waitsForQuest(quest, halted)
            halted[quest] = waits and "all"
        end
        local isWaiting = halted[quest] == "all" or halted[quest] and not isPlainWork
        if isWaiting and not self.forgone[quest] then return true end
    end
    return false
end

-- Finds all steps that have to wait. A step only waits for earlier ones, so the route's order counts. If a
-- visit to a dungeon is postponed, everything in it waits, and also the next visits.
function Journey:findWaiting()
    local waiting, halted, isShut = {}, {}, {}
    if not next(self.putOff) then return waiting end
    for position, step in ipairs(self.steps) do
        local status = self.statuses[position]
        if not status or self.putOff[position] then
            local isInside = isShut[step.path] and step.cat ~= "turn-in"
            waiting[position] = isInside or self:isHalted(halted, position)
            if status or waiting[position] then self:halt(halted, position) end
        end
        if status and isEntrance(step) then isShut[step.path] = status == "deferred" end
    end
    return waiting
end

-- Whether a step has to wait. The answers are kept until a step or a quest changes.
function Journey:isPutOff(position)
    self.waitingSteps = self.waitingSteps or self:findWaiting()
    return self.waitingSteps[position] == true
end
