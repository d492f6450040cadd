-- Chooses the step that the window shows first.
local _, guide = ...
local NONE, readStep, isLocked = guide.NONE, guide.readStep, guide.isLocked
local isLogged, isTaken, isCompleted = guide.isLogged, guide.isTaken, guide.isCompleted
local any, Journey, markChanged = guide.any, guide.OfficialJourney, guide.markChanged
local isStillDue, isWay = guide.isStillDue, guide.isWay
local IS_WORK, IS_BY_THE_WAY = guide.set "objectives turn-in", guide.set "note supplies"
local isHere, isReadyToTurnIn = guide.isHere, guide.isReadyToTurnIn

-- Whether the quest log allows a step, as far as it is about this quest. A quest without objectives is
-- never complete in the log.
function Journey:isPossibleFor(position, id)
    local step = self.steps[position]
    local category = readStep(step).category
    if category == "objectives" then
        return isTaken(self.quests, id) and (not step.last or self:isWorkProved(id, position))
    end
    if category ~= "turn-in" or isCompleted(self.quests, id) then return true end
    local quest = guide.findLogged(self.quests, id)
    return quest ~= nil and (quest.complete or not quest.lines[1] or self:isWorkProved(id))
end

-- Whether the quest log allows a step now.
function Journey:isPossible(position)
    for _, quest in ipairs(self:currentQuests(position)) do
        if not self:isPossibleFor(position, quest) then return false end
    end
    return true
end

-- If the character goes on to a step, earlier ones may be skipped as left behind. Returns whether one of the
-- first `count` pending steps, which only wait, would get lost like that.
function Journey:losesAny(pending, count, position, level)
    for index = 1, count do
        local isLost = not self.steps[pending[index]].path
            and self:findStatusBehind(pending[index], position, level) == "skipped"
        if isLost then return true end
    end
    return false
end

-- Whether the character can do a pending step before those in front of it.
function Journey:canComeFirst(pending, index, level)
    return self:isPossible(pending[index]) and not self:losesAny(pending, index - 1, pending[index], level)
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
    for _, quest in ipairs(self:currentQuests(position)) do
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
            local isNear = not guide.isElsewhere(step) or step.entry or readStep(step).category == "travel"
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
    for _, quest in ipairs(self:currentQuests(position)) do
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

-- Whether the quest log has no room for the quests of a step.
function Journey:lacksRoom(position)
    if readStep(self.steps[position]).category ~= "accept" then return false end
    local count = 0
    for _ in pairs(self.quests.active) do count = count + 1 end
    for _, quest in ipairs(self:currentQuests(position)) do
        if not isTaken(self.quests, quest) then count = count + 1 end
    end
    return count > (guide.guideData().questLogSize or math.huge)
end

-- The first pending step that takes no quest and is possible. Returns its place in the list, or that of the
-- journey that leads to it, and its position. Nobody travels only for notes and repairs.
function Journey:findWork(pending, isPossible)
    local journey
    for index, position in ipairs(pending) do
        local isJourney = isWay(self.steps[position])
        local goesOn = isJourney and not (index > 1 and isWay(self.steps[pending[index - 1]]))
        if goesOn then journey = index end
        local isWork = not isJourney and not (journey and IS_BY_THE_WAY[self.steps[position].cat])
        if isWork and isPossible(position) then return journey or index, position end
    end
end

-- The first possible step for a quest in the log, wherever it is on the route.
function Journey:findWorkAhead(isPossible, level)
    for position, status in self:openSteps() do
        local step = self.steps[position]
        local isOpen = not status and IS_WORK[readStep(step).category] and not isLocked(step, level)
        if isOpen and not self:isPutOff(position) and isPossible(position) then return position end
    end
end

function Journey:findPostponedWork(later, isPossible)
    for _, position in ipairs(later) do
        local hasWork = self.route.quests[position][1] or guide.isEntrance(self.steps[position])
        if hasWork and isPossible(position) then return position end
    end
end

-- If the quest log has no room for the next quests, a step that takes no quest comes first, wherever it is on
-- the route. If pending steps would get lost by it, one that the player has postponed is better.
function Journey:mindTheLog(pending, later, level)
    if not self:lacksRoom(pending[1]) then return end
    local function isPossible(position)
        return readStep(self.steps[position]).category ~= "accept" and self:isPossible(position)
    end
    local index, work = self:findWork(pending, isPossible)
    work = work or self:findWorkAhead(isPossible, level)
    local isGood = work and not self:losesAny(pending, #pending, work, level)
    local postponed = not isGood and self:findPostponedWork(later, isPossible)
    local first = postponed or index and table.remove(pending, index) or work
    if first then table.insert(pending, 1, first) end
end

-- The next steps in the route's order, at most twenty. Lessons in other zones and postponed steps are only
-- listed if nothing else is left and no step waits for a level. The second list has all of these.
function Journey:listInOrder(record)
    local travels = self:newTravels(record == guide.me and guide.isInZone or nil)
    local later, isWaiting, level = {}, false, record.level
    for position, status in self:openSteps() do
        if travels:isFull() then break end
        local step = self.steps[position]
        local isChosen = step.id == self.own.chosen
        local isPossible = isChosen or not self:isPutOff(position)
        if isPossible and level and self.route.levels[position] > level then
            local areAllLocked = self.route.unlocked[position] > level
            isWaiting = true
            if areAllLocked or travels:isDeed(position) then travels:leadTo(position) end
            if areAllLocked then break end
        elseif isPossible then
            local isLater = status == "deferred"
                or record == guide.me and guide.isLessonElsewhere(step)
                and not self:findTrainerHere(step, record)
            if isLater and not isChosen then
                later[#later + 1] = position
            else
                travels:add(position, isChosen)
            end
        end
    end
    local pending = travels:take()
    return (pending[1] or isWaiting) and pending or later, later
end

-- The same lists, which are kept until a step, a quest, the level or the zone changes.
function Journey:findInOrder(record)
    local place, known = guide.place, self.inOrder
    local isSame = known and known.level == record.level and known.chosen == self.own.chosen
        and known.zone == place.zone and known.map == place.map and known.isMe == (record == guide.me)
    if not isSame then
        known = { level = record.level, chosen = self.own.chosen, zone = place.zone, map = place.map,
            isMe = record == guide.me }
        known.pending, known.later = self:listInOrder(record)
        self.inOrder = known
    end
    local pending = {}
    for index, position in ipairs(known.pending) do pending[index] = position end
    return pending, known.later
end

-- The next steps that the character can do; the one to do now comes first.
function Journey:listPending(record)
    local pending, later = self:findInOrder(record)
    local level = record.level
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
    if record == guide.me and not chosen and pending[1] then self:mindTheLog(pending, later, level) end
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
            self:set(position, nil, true)
            markChanged(record)
        end
    end
end
