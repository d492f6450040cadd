-- The steps that a character leaves out because the player does not want to do their quests.
local _, guide = ...
local NONE, readStep, getStepStatus = guide.NONE, guide.readStep, guide.getStepStatus
local isCompleted, isTaken, isFulfilled = guide.isCompleted, guide.isTaken, guide.isFulfilled
local Journey = guide.OfficialJourney
local FINISHED = guide.set "done skipped"

-- Whether the route has a step of this category for the quest, with this status.
function Journey:isMarked(quest, category, status)
    for _, position in ipairs(self.route.byQuest[quest] or NONE) do
        local step = self.steps[position]
        if readStep(step).category == category and getStepStatus(self.progress, step) == status then
            return true
        end
    end
    return false
end

-- Whether the player skips all of a quest's work. Who skips a part of it still does the others. A part that
-- only makes a thing of what these give does not count.
function Journey:skipsWork(quest)
    local skipsAny = false
    for _, position in ipairs(self.route.byQuest[quest] or NONE) do
        local step = self.steps[position]
        if readStep(step).category == "objectives" then
            local isSkipped = getStepStatus(self.progress, step) == "skipped"
            local isMade = step.last and step.parts and step.parts[1].item
            if not isSkipped and not isMade then return false end
            skipsAny = skipsAny or isSkipped
        end
    end
    return skipsAny
end

-- If the player does a skipped quest after all, its turn-in and its follow-up quests return to the route.
function Journey:isGivenUp(quest)
    if isCompleted(self.quests, quest) then return false end
    return self:isMarked(quest, "turn-in", "skipped")
        or self:skipsWork(quest) and not isFulfilled(self.quests, quest)
        or self:isMarked(quest, "accept", "skipped") and not isTaken(self.quests, quest)
end

-- Returns nil if the route reaches the quest later or never.
function Journey:isForgone(quest, later)
    local first = (self.route.byQuest[quest] or NONE)[1]
    if first and first < later then return self.forgone[quest] == true end
    if first and isTaken(self.quests, quest) or isCompleted(self.quests, quest) then return false end
end

-- Whether the quest can no longer be had: the character took another quest that excludes it, or leaves out
-- one of its prerequisites.
function Journey:isBarred(quest)
    if isTaken(self.quests, quest) then return false end
    for _, other in ipairs(self.route.closing[quest] or NONE) do
        if isTaken(self.quests, other) then return true end
    end
    local first = self.route.byQuest[quest][1]
    for _, either in ipairs(self.route.before[quest] or NONE) do
        local isBarred, isOpen = false, false
        for _, id in ipairs(either) do
            local isForgone = self:isForgone(id, first)
            isBarred, isOpen = isBarred or isForgone == true, isOpen or isForgone == false
        end
        if isBarred and not isOpen then return true end
    end
    return false
end

-- While a quest was left out, the steps that it shares with others were done for those only. When it returns
-- to the route, they are open again.
function Journey:reopenShared(quest)
    for _, position in ipairs(self.route.byQuest[quest]) do
        local isShared = self.route.quests[position][2] ~= nil
        local isDone = guide.isProvedFor(self.steps[position], self.quests, quest)
        if isShared and self.statuses[position] == "done" and not isDone then self:set(position, nil) end
    end
end

-- Checks a quest again after something about it changed, and also the quests that need it.
function Journey:reconsider(quest)
    self.waitingSteps, self.inOrder = nil, nil
    local positions = self.route.byQuest[quest]
    local isForgone = positions ~= nil and (self:isGivenUp(quest) or self:isBarred(quest))
    local stage = isCompleted(self.quests, quest) and "completed" or isTaken(self.quests, quest) and "logged"
    if isForgone == (self.forgone[quest] or false) and stage == (self.stages[quest] or false) then return end
    local isBack = self.forgone[quest] and not isForgone
    self.forgone[quest], self.stages[quest] = isForgone, stage
    if isBack then self:reopenShared(quest) end
    for _, position in ipairs(positions or NONE) do
        self:update(position)
        self:touch(position) -- the step may only have waited for this quest
    end
    for _, successor in ipairs(self.route.successors[quest] or NONE) do self:reconsider(successor) end
end

-- The quests that a step is about, without those that the character leaves out.
function Journey:wantedQuests(position)
    local wanted = {}
    for _, quest in ipairs(self.route.quests[position]) do
        if not self.forgone[quest] then wanted[#wanted + 1] = quest end
    end
    return wanted
end

function Journey:isLeftOut(position)
    return self.route.quests[position][1] ~= nil and self:wantedQuests(position)[1] == nil
end

function guide.isEntrance(step) return step.path ~= nil and step.badge == "Form a group" end
local isEntrance = guide.isEntrance

function Journey:hasEntered(path)
    for _, step in ipairs(self.steps) do
        if step.path == path and isEntrance(step) and self.progress[step.id] == "done" then return true end
    end
    return false
end

-- Whether skipping this step also skips others: before the entrance of a dungeon all of its steps, inside it
-- the steps for another visit.
function Journey:skipsVisit(position)
    local step = self.steps[position]
    return step.path ~= nil and (isEntrance(step) or not self:hasEntered(step.path))
end

-- The open steps that are skipped together with this one. Quests that were finished on an earlier visit are
-- still turned in.
function Journey:findSkippedWith(position)
    if not self:skipsVisit(position) then return { position } end
    local path = self.steps[position].path
    local first, left, skipped = self:hasEntered(path) and position or 1, {}, {}
    for at = first, #self.steps do
        local step = self.steps[at]
        if step.path == path and not FINISHED[self.statuses[at]] and step.cat ~= "turn-in" then
            for _, quest in ipairs(self.route.quests[at]) do left[quest] = true end
        end
    end
    local isWanted = false -- the step leads to a turn-in that is not skipped
    for at = #self.steps, first, -1 do
        local step, quests = self.steps[at], self.route.quests[at]
        if step.path == path and not FINISHED[self.statuses[at]] then
            if quests[1] then isWanted = step.cat == "turn-in" and first > 1 and not left[quests[1]] end
            if not isWanted or isEntrance(step) then skipped[#skipped + 1] = at end
        end
    end
    return skipped
end

-- The names of left-out quests in the quest log. The player can abandon them.
function Journey:questsToAbandon()
    local names = {}
    for id, quest in pairs(self.quests.active) do
        if self.forgone[id] and quest.name then names[#names + 1] = quest.name end
    end
    table.sort(names)
    return names
end
