-- Chooses the steps that come next.
local _, guide = ...
local NONE, isWay, markChanged = guide.NONE, guide.isWay, guide.markChanged
local Journey = guide.OfficialJourney

local function putFirst(steps, position)
    for index = #steps, 1, -1 do
        if steps[index] == position then table.remove(steps, index) end
    end
    table.insert(steps, 1, position)
    return steps
end

-- The character follows the route: next comes the first quest on it that can be done now, and the journey to
-- it. Before that, the character does what it can in its own zone:
--   - If its quest log has no room for the next quests, it goes on with those that it has.
--   - If the route leads away, it does quests that it has taken earlier than the route says.
--   - If no journey of the route leads to the next quest, the character has left the route. Then it does what
--     the route has here before the next journey.
-- If nothing can be done anywhere, the character has to reach a higher level.
function Journey:chooseSteps(level)
    local quest = self:findWork(level, self.isSomewhere) or self:findWork(level)
    if not quest then return self:countLocked(level) > 0 and {} or self:listInOrder(level) end
    local steps, postponed = self:listInOrder(level, quest)
    if self.steps[quest].cat == "train" then return putFirst(steps, quest) end -- the trainer is here
    local isFull, hasLeft = self:lacksRoom(steps), self:isElsewhere(steps[1])
    local isLeaving, journey = hasLeft or isWay(self.steps[steps[1]]), self:findJourney(quest)
    local function comesFirst(_, position)
        return self:isHere(position) and (isFull and self:isInLog(position)
            or self:isEarly(position, quest)
            or hasLeft and position < journey and self:hasRoom(position))
    end
    local last = math.max(self:findEndOfLog(), hasLeft and journey or 0)
    local here = (isFull or isLeaving) and self:findWork(level, comesFirst, last)
    if here then return putFirst(steps, here) end
    local hasRoom = self:hasRoom(quest)
    if not isFull or hasRoom and not hasLeft then return steps end
    return self:listOldQuests(level, postponed) or hasRoom and steps or putFirst(steps, quest)
end

-- Nobody goes elsewhere for a new quest with a full log. The quests in the log come before it, and at last
-- those that the player has postponed. If there are none, the player has to make room.
function Journey:listOldQuests(level, postponed)
    local old = self:findWork(level, self.isInLog)
    if old then return (self:listInOrder(level, old)) end
    for _, position in ipairs(postponed) do
        local isOld = guide.isEntrance(self.steps[position]) or self:isInLog(position)
        if isOld and self:canDo(position, level) then return putFirst(self:listInOrder(level), position) end
    end
end

-- The first open step of the route that can be done now and passes the test. Nothing behind `last` counts.
function Journey:findWork(level, isWanted, last)
    for position, status in self:openSteps() do
        if last and position > last then return nil end
        local isOpen = not status and not self:isPutOff(position)
        if isOpen and (not isWanted or isWanted(self, position)) and self:canDo(position, level) then
            return position
        end
    end
end

-- The last step of the route for a quest in the log.
function Journey:findEndOfLog()
    local last = 0
    for quest in pairs(self.quests.active) do
        local positions = self.route.byQuest[quest] or NONE
        last = math.max(last, positions[#positions] or 0)
    end
    return last
end

-- The next journey of the route behind a step that leads out of the character's zone.
function Journey:findJourney(position)
    local travels = self:newTravels(guide.isInZone)
    local way = travels:findNextWay(position)
    while self.steps[way] and (self.statuses[way] or travels:leadsHere(way)) do
        way = travels:findNextWay(way)
    end
    return way
end

-- The next steps in the route's order, at most twenty. Quests before the position `first` are not possible
-- now. Lessons in other zones and postponed steps are only listed if nothing else is left and no step waits
-- for a level. The second list has all of these.
function Journey:listInOrder(level, first)
    local travels = self:newTravels(self:knowsPlace() and guide.isInZone or nil)
    local later, isWaiting = {}, false
    for position, status in self:openSteps() do
        local step = self.steps[position]
        local isChosen = step.id == self.own.chosen
        if travels:isFull() then break end
        if isChosen or not self:isPutOff(position) then
            if not self:hasLevel(position, level) then
                isWaiting = true
                if self.route.unlocked[position] > level and position > (first or 0) then break end
            elseif not isChosen and (status == "deferred" or self:isLessonElsewhere(position)) then
                later[#later + 1] = position
            elseif isChosen or not first or position >= first or not self:isDeed(position) then
                travels:add(position, isChosen)
            end
        end
    end
    local steps = travels:take()
    if first and not steps[1] then steps[1] = first end
    return (steps[1] or isWaiting) and steps or later, later
end

-- The same with the step that the player chose in front, as long as it can be done.
function Journey:listSteps(level)
    if self.own.chosen then
        local steps = self:listInOrder(level)
        local chosen = self.route.positions[self.own.chosen]
        if guide.contains(steps, chosen) then return putFirst(steps, chosen) end
        self.own.chosen = nil
    end
    return self:chooseSteps(level)
end

-- The next steps; the one to do now comes first. The list is kept until a step, a quest, the level or the
-- zone changes.
function Journey:listPending(record)
    local place, known = guide.place, self.inOrder
    local isSame = known and known.level == record.level and known.chosen == self.own.chosen
        and known.zone == place.zone and known.map == place.map and known.knowsPlace == self:knowsPlace()
    if not isSame then
        known = { level = record.level, zone = place.zone, map = place.map, knowsPlace = self:knowsPlace(),
            steps = self:listSteps(record.level), chosen = self.own.chosen }
        self.inOrder = known
    end
    self.shown = known.steps[1]
    return known.steps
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
        if isOwn and guide.isStillDue(step, record.level) and self:mayReturn(position, manual) then
            self:set(position, nil, true)
            markChanged(record)
        end
    end
end
