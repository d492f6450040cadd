-- The steps that have to wait for something that the player has postponed, or for a part of their quest that
-- the player skips.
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

-- The quests of a step that have to wait for an earlier one; nil if there are none.
function Journey:findHeld(halted, position)
    local step, held = self.steps[position], nil
    local isPlainWork = readStep(step).category == "objectives" and not step.last
    for _, quest in ipairs(self.route.quests[position]) do
        if halted[quest] == nil then
            local waits = not isTaken(self.quests, quest) and self:waitsForQuest(quest, halted)
            halted[quest] = waits and "all"
        end
        local isHeld = halted[quest] == "all" or halted[quest] and not isPlainWork
        if isHeld and not self.forgone[quest] then
            held = held or {}
            held[quest] = true
        end
    end
    return held
end

-- Whether nothing is left to do for the quests of a step that do not have to wait.
function Journey:isRestDone(position, held)
    for _, quest in ipairs(self:wantedQuests(position)) do
        local isDone = held[quest] or guide.isProvedFor(self.steps[position], self.quests, quest)
        if not isDone then return false end
    end
    return true
end

-- Finds all steps that have to wait, and the quests that wait. A step only waits for earlier ones, so the
-- route's order counts. If a visit to a dungeon is postponed, everything in it waits, and also the next
-- visits.
function Journey:findWaiting()
    local waiting, heldQuests, halted, isShut = {}, {}, {}, {}
    if not next(self.putOff) then return waiting, heldQuests end
    for position, step in ipairs(self.steps) do
        local status = self.statuses[position]
        if not status or self.putOff[position] then
            local isInside = isShut[step.path] and step.cat ~= "turn-in"
            local held = self:findHeld(halted, position)
            waiting[position] = isInside or held ~= nil and self:isRestDone(position, held)
            heldQuests[position] = held
            if status or waiting[position] then self:halt(halted, position) end
        end
        if status and isEntrance(step) then isShut[step.path] = status == "deferred" end
    end
    return waiting, heldQuests
end

-- Whether a step has to wait. A step for several quests can be done as soon as one of them allows it. The
-- answers are kept until a step or a quest changes.
function Journey:isPutOff(position)
    if not self.waitingSteps then self.waitingSteps, self.heldQuests = self:findWaiting() end
    return self.waitingSteps[position] == true
end

-- Whether at least one of a step's quests has to wait. Such steps are never skipped as left behind.
function Journey:isKept(position) return self:isPutOff(position) or self.heldQuests[position] ~= nil end

-- The quests that a step is about, without those that are left out or have to wait.
function Journey:currentQuests(position)
    local held, current = self:isKept(position) and self.heldQuests[position], {}
    if not held then return self:wantedQuests(position) end
    for _, quest in ipairs(self:wantedQuests(position)) do
        if not held[quest] then current[#current + 1] = quest end
    end
    return current
end
