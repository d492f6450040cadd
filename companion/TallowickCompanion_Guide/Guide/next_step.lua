-- Chooses the step that the window shows first.
local _, guide = ...
local NONE, readStep, isLocked = guide.NONE, guide.readStep, guide.isLocked
local isLogged, isTaken, all, isCompleted = guide.isLogged, guide.isTaken, guide.all, guide.isCompleted
local any, Journey, markChanged = guide.any, guide.OfficialJourney, guide.markChanged
local isStillDue = guide.isStillDue
local isHere, isReadyToTurnIn = guide.isHere, guide.isReadyToTurnIn

-- A quest without objectives is never complete in the log.
local function canTurnIn(quests, id)
    local quest = guide.findLogged(quests, id)
    return quest ~= nil and (quest.complete or not quest.lines[1])
end

-- Whether the character can do a pending step before those in front of it.
function Journey:canComeFirst(pending, index, level)
    local position = pending[index]
    local step, wanted = self.steps[position], self:wantedQuests(position)
    local category = readStep(step).category
    local test = category == "turn-in" and canTurnIn or category == "objectives" and isTaken
    if test and wanted[1] and not all(wanted, self.quests, test) then return false end
    for before = 1, index - 1 do
        local earlier = self.steps[pending[before]]
        -- If the character goes on, an earlier step may be skipped as left behind. A step that only waits
        -- must not get lost like that.
        local isLost = not earlier.path
            and self:findStatusBehind(pending[before], position, level) == "skipped"
        if isLost then return false end
    end
    return true
end

-- Whether a quest is not offered yet, because a prerequisite is still open on the route or in the quest log.
function Journey:isWaiting(quest)
    for _, either in ipairs(self.route.before[quest] or NONE) do
        local isAhead = false
        for _, id in ipairs(either) do
            isAhead = isAhead or self.route.byQuest[id] ~= nil or isLogged(self.quests, id)
        end
        if isAhead and not any(either, self.quests, isCompleted) then return true end
    end
    return false
end

-- Whether a step takes a quest that is not offered yet.
function Journey:isTooEarly(position)
    if readStep(self.steps[position]).category ~= "accept" then return false end
    for _, quest in ipairs(self:wantedQuests(position)) do
        if not isTaken(self.quests, quest) and self:isWaiting(quest) then return true end
    end
    return false
end

function Journey:score(position, level)
    local step, required, quests = self.steps[position], self.route.quests[position], self.quests
    local reading, here = readStep(step), isHere(step)
    local category, score = reading.category, self:isTooEarly(position) and -9999 or -0.05 * position

    if category == "turn-in" and any(required, quests, isReadyToTurnIn) then
        score = score + 100
    elseif category == "objectives" and here and any(required, quests, isLogged) then
        score = score + 65
    elseif here then
        score = score + 40
    end
    if category == "train" and (reading.trainLevel or math.huge) <= level then
        score = score + 35
    elseif category == "accept" and here then
        score = score + 25
    end
    local apart = step.lvl and math.abs(step.lvl - level) or math.huge
    return score + (apart <= 1 and 20 or apart <= 2 and 10 or 0)
end

-- The first step of the route that can be done now. Steps in another zone do not count, except for travel
-- steps and the first steps of a new character.
function Journey:findNextInOrder(pending, level)
    for index, position in ipairs(pending) do
        if not self:isTooEarly(position) and self:canComeFirst(pending, index, level) then
            local step = self.steps[position]
            local isNear = isHere(step) or not step.locs or step.entry or readStep(step).category == "travel"
            return isNear and index or nil
        end
    end
end

function Journey:hasLockedStep(quest, level)
    for _, position in ipairs(self.route.byQuest[quest] or NONE) do
        if not self.statuses[position] and isLocked(self.steps[position], level) then return true end
    end
    return false
end

-- Whether a step has to wait until the character has the level for its quest, or for the one before it.
function Journey:waitsForLevel(position, level)
    for _, quest in ipairs(self:wantedQuests(position)) do
        if not isTaken(self.quests, quest) then
            if self:hasLockedStep(quest, level) and readStep(self.steps[position]).category ~= "accept" then
                return true
            end
            for _, either in ipairs(self:isWaiting(quest) and self.route.before[quest] or NONE) do
                for _, id in ipairs(either) do
                    if self:hasLockedStep(id, level) then return true end
                end
            end
        end
    end
    return false
end

-- Moves the step to do now to the front: the next one of the route, or the one with the best score if its
-- score is clearly better.
function Journey:putBestFirst(pending, level)
    local inOrder = self:findNextInOrder(pending, level)
    if inOrder then return table.insert(pending, 1, table.remove(pending, inOrder)) end
    local isPossible = not self:waitsForLevel(pending[1], level)
    local best, bestScore = 1, isPossible and self:score(pending[1], level) or -math.huge
    for index = 2, #pending do
        local score = self:score(pending[index], level)
        if score > bestScore + 20 and self:canComeFirst(pending, index, level) then
            best, bestScore = index, score
        end
    end
    table.insert(pending, 1, table.remove(pending, best))
end

-- The place in the list of the step that the player chose, if it is still open.
function Journey:findChosen(pending)
    for index, position in ipairs(self.own.chosen and pending or NONE) do
        if self.steps[position].id == self.own.chosen then return index end
    end
    self.own.chosen = nil
end

-- If the quest log has no room for the next quests, a step that takes no quest comes first.
function Journey:mindTheLog(pending)
    local step, logged = self.steps[pending[1]], 0
    for _ in pairs(self.quests.active) do logged = logged + 1 end
    local isFull = logged + #(step.qids or NONE) > (guide.guideData().questLogSize or math.huge)
    if readStep(step).category ~= "accept" or not isFull then return end
    for index, position in ipairs(pending) do
        local category, wanted = readStep(self.steps[position]).category, self:wantedQuests(position)
        local test = category == "turn-in" and canTurnIn or isTaken
        if category ~= "accept" and (not wanted[1] or all(wanted, self.quests, test)) then
            return table.insert(pending, 1, table.remove(pending, index))
        end
    end
end

-- Whether a step is for a quest that the player has postponed.
function Journey:isForLater(position)
    for _, quest in ipairs(self:wantedQuests(position)) do
        if self:isPutOff(quest) then return true end
    end
    return false
end

-- The next steps that the character can do, at most twenty; the one to do now comes first. Lessons in other
-- zones and postponed quests are only listed if nothing else is left and no step waits for a level.
function Journey:listPending(record)
    local pending, later, isWaiting, level = {}, {}, false, record.level
    for position, status in self:openSteps() do
        if #pending == 20 then break end
        local step = self.steps[position]
        if isLocked(step, level) then
            isWaiting = true
            if self.route.unlocked[position] > level then break end
        else
            local isLater = status == "deferred" or self:isForLater(position)
                or record == guide.me and guide.isLessonElsewhere(step)
                and not self:findTrainerHere(step, record)
            table.insert(isLater and step.id ~= self.own.chosen and later or pending, position)
        end
    end
    if not pending[1] and not isWaiting then pending = later end
    local chosen = self:findChosen(pending)
    if chosen then
        table.insert(pending, 1, table.remove(pending, chosen))
    elseif record == guide.me and pending[2] then
        self:putBestFirst(pending, level or -math.huge)
    end
    if level and pending[1] and self:waitsForLevel(pending[1], level) then pending = {} end
    -- The next step is in another zone or needs a higher level. Before that, the character does quests here
    -- that it took early.
    local leadsAway = level and not chosen and not (pending[1] and isHere(self.steps[pending[1]]))
    local ahead = leadsAway and record == guide.me and self:findAhead(level)
    if ahead then table.insert(pending, 1, ahead) end
    if record == guide.me and not chosen and pending[1] then self:mindTheLog(pending) end
    self.shown = pending[1]
    return pending
end

-- Whether a step that the guide skipped may return to the route. It may not if its quests are no longer
-- offered or the player skipped them.
function Journey:mayReturn(position, manual)
    local quests = self.route.quests[position]
    for _, quest in ipairs(quests) do
        local isOpen = not self:isBarred(quest)
        for _, other in ipairs(self.route.byQuest[quest]) do
            isOpen = isOpen and not manual[self.steps[other].id]
        end
        if isOpen then return true end
    end
    return quests[1] == nil
end

-- Steps that the guide skipped by itself return as long as the character is not too high for them.
function Journey:returnSkippedSteps(record)
    if record ~= guide.me or not record.level then return end
    local manual, skipped = record.guide.manualSkips or NONE, self.skipped
    self.skipped = {}
    for _, position in ipairs(skipped) do
        local step = self.steps[position]
        local isOwn = self.progress[step.id] == "skipped" and not manual[step.id]
        if isOwn and isStillDue(step, record.level) and self:mayReturn(position, manual) then
            self:set(position, nil)
            markChanged(record)
        end
    end
end
