-- What a character can do now: which steps its place, its level and its quest log allow.
local _, guide = ...
local NONE, readStep, isWay = guide.NONE, guide.readStep, guide.isWay
local isLogged, isTaken, isCompleted = guide.isLogged, guide.isTaken, guide.isCompleted
local any, Journey = guide.any, guide.OfficialJourney

-- The game only tells the place of the character that is being played.
function Journey:knowsPlace() return self.quests == guide.live end

function Journey:isHere(position) return self:knowsPlace() and guide.isHere(self.steps[position]) end

-- Whether the character has to go somewhere for a step. Notes are read on the way.
function Journey:isSomewhere(position) return self:isDeed(position) or self.steps[position].locs ~= nil end

-- Whether a step needs the character to be in another zone.
function Journey:isElsewhere(position)
    local step = self.steps[position]
    return not isWay(step) and self:knowsPlace() and guide.isElsewhere(step)
        and not self:findTrainerHere(step, guide.me)
end

function Journey:isLessonElsewhere(position)
    return self.steps[position].cat == "train" and self:isElsewhere(position)
end

-- Whether a step goes on with a quest of the log.
function Journey:isInLog(position)
    return readStep(self.steps[position]).category ~= "accept"
        and any(self:currentQuests(position), self.quests, isLogged)
end

-- The same for a quest that the route only takes behind the position `now`.
function Journey:isEarly(position, now)
    for _, quest in ipairs(self:isInLog(position) and self:currentQuests(position) or NONE) do
        if self.route.byQuest[quest][1] > now and isLogged(self.quests, quest) then return true end
    end
    return false
end

-- Whether a step can be done now.
function Journey:canDo(position, level)
    return self:hasLevel(position, level) and self:isWork(position) and self:isPossible(position)
end

-- Whether there is something to do at a step. Journeys never count. Inns, shops and trainers only count where
-- the character is, and dungeons as long as something is left to do inside.
function Journey:isWork(position)
    local step, travels = self.steps[position], self:newTravels()
    if isWay(step) then return false end
    if self:isDeed(position) then
        return travels:hasQuests(position) or not guide.isEntrance(step) or not travels:isVisited(position)
    end
    return not self:isElsewhere(position) and not travels:isLeft(position)
end

-- Where the character is, quests of its log can be done as soon as their own level allows it, whatever the
-- route says. They are not worth a journey before their time.
function Journey:hasLevel(position, level)
    if not level or self.route.levels[position] <= level then return true end
    local lowest = self.steps[position].min
    return lowest ~= nil and lowest <= level and self:isHere(position) and self:isInLog(position)
end

-- Whether the game allows a step now. The work for several quests can be done for those in the log.
function Journey:isPossible(position)
    local step, areAll = self.steps[position], true
    for _, quest in ipairs(self:currentQuests(position)) do
        local isPossible = self:isPossibleFor(position, quest)
        local isWork = isPossible and readStep(step).category == "objectives"
        if isWork and not guide.isProvedFor(step, self.quests, quest) then return true end
        areAll = areAll and isPossible
    end
    return areAll
end

-- The same as far as the step is about this quest. A quest without objectives is never complete in the log.
function Journey:isPossibleFor(position, id)
    local step = self.steps[position]
    local category = readStep(step).category
    if category == "accept" then return isTaken(self.quests, id) or not self:isWaiting(id) end
    if category == "objectives" then
        return isTaken(self.quests, id) and (not step.last or self:isWorkProved(id, position))
    end
    if category ~= "turn-in" or isCompleted(self.quests, id) then return true end
    local quest = guide.findLogged(self.quests, id)
    return quest ~= nil and (quest.complete or not quest.lines[1] or self:isWorkProved(id))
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

-- The number of quests for which the log still has room.
function Journey:countRoom()
    local room = guide.guideData().questLogSize or math.huge
    for _ in pairs(self.quests.active) do room = room - 1 end
    return room
end

-- The number of quests that a step adds to the log.
function Journey:countNew(position)
    local count = 0
    if readStep(self.steps[position]).category ~= "accept" then return count end
    for _, quest in ipairs(self:currentQuests(position)) do
        if not isTaken(self.quests, quest) then count = count + 1 end
    end
    return count
end

function Journey:hasRoom(position) return self:countNew(position) <= self:countRoom() end

-- Whether the log has no room for the quests of these steps, although some are turned in between.
function Journey:lacksRoom(steps)
    local room = self:countRoom()
    for _, position in ipairs(steps) do
        local isTurnIn = readStep(self.steps[position]).category == "turn-in"
        room = room - self:countNew(position) + (isTurnIn and #self:currentQuests(position) or 0)
        if room < 0 then return true end
    end
    return false
end
