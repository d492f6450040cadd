-- Decides what the quests and the character itself prove about a step.
local _, guide = ...
local isId, contains, NONE = guide.isId, guide.contains, guide.NONE
local readStep, findTitle, isCompleted = guide.readStep, guide.findTitle, guide.isCompleted
local isLogged, isFulfilled, all, isTaken = guide.isLogged, guide.isFulfilled, guide.all, guide.isTaken
local any, Journey, markChanged = guide.any, guide.Journey, guide.markChanged
local OTHERS_TELL = guide.set "accept turn-in train"

local function isObjectiveMet(objective, quests, asked)
    local id = objective.qid
    if not isId(id) then
        local title = guide.normalizeQuestTitle(objective.q)
        local quest = findTitle(quests.byTitle, title)
        return quest and quest.complete or findTitle(quests.turnedInTitles, title)
    end
    if isCompleted(quests, id) then return true end
    if objective.act == "start" then return isLogged(quests, id) end
    if objective.act == "partial" then
        return guide.isPartialObjectiveSatisfied(objective, quests.active[id], asked[objective])
    end
    return isFulfilled(quests, id)
end

local function areObjectivesMet(required, objectives, quests, asked)
    if not objectives[1] then return all(required, quests, isFulfilled) end
    for _, objective in ipairs(objectives) do
        local isWanted = not isId(objective.qid) or contains(required, objective.qid)
        if isWanted and not isObjectiveMet(objective, quests, asked) then return false end
    end
    return true
end

function Journey:isUnderWay(position) return any(self.route.quests[position], self.quests, isLogged) end

-- Whether the quest log has a quest whose step the guide has skipped by itself.
function Journey:isTakenAfterAll(position, record)
    local manual, id = record.guide.manualSkips or NONE, self.steps[position].id
    return self.progress[id] == "skipped" and not manual[id]
        and self:isUnderWay(position)
end

-- Whether a quest with the step's title is the right one. Quests that follow one another often have the same
-- title. So if the step has quest ids, the quest must not be another one of the route.
function Journey:isMeant(position, id)
    return id ~= nil and (not self.route.quests[position][1] or not self.route.byQuest[id])
end

-- Whether the character's quests prove that a step is done. If all of them are left out, they prove nothing.
function Journey:isProved(position)
    if self:isLeftOut(position) then return false end
    local required, quests = self:wantedQuests(position), self.quests
    local reading = readStep(self.steps[position])
    if all(required, quests, isCompleted) then return true end
    local isTurnedIn = self:isMeant(position, findTitle(quests.turnedInTitles, reading.title))
    if reading.category == "accept" then
        local logged = findTitle(quests.byTitle, reading.title)
        return all(required, quests, isTaken) or isTurnedIn or self:isMeant(position, logged and logged.id)
    end
    if reading.category == "turn-in" then return isTurnedIn end
    local step, objectives = self.steps[position], self.route.objectives[position]
    if step.parts then
        return all(required, quests, function(_, id) return guide.isWorkDone(step, quests, id) end)
    end
    return reading.category == "objectives" and (required[1] or objectives[1])
        and areObjectivesMet(required, objectives, quests, self.route.asked)
end

-- The status of a step without quests, as the character's level proves it.
function Journey:findPersonalStatus(position, record)
    local reading = readStep(self.steps[position])
    if self.route.quests[position][1] or OTHERS_TELL[reading.category] then return nil end
    return reading.reachLevel and reading.reachLevel <= (record.level or 1) and "done" or nil
end

function Journey:judge(position, record)
    if self:isTakenAfterAll(position, record) then
        self:set(position, nil)
        markChanged(record)
    end
    local status = self.statuses[position]
    local proved = status ~= "skipped" and self:isProved(position)
    -- Steps on side routes do not tell how far the character is on the main route.
    self.verified[position] = proved and not self.steps[position].path or nil
    if self.verified[position] and position > self.lastVerified then self.lastVerified = position end
    if proved and status ~= "done" then
        -- The player does a postponed quest now. What follows lies far behind the others and must not be
        -- skipped because of that.
        if status == "deferred" then self:bringBack(self:wantedQuests(position), true) end
        self:set(position, "done")
        return 1
    end
    if status then return 0 end
    local new = self:findPersonalStatus(position, record)
    return new and self:pass(position, new) and 1 or 0
end

-- Checks the steps that have changed since the last call. A single event changes only a few.
function Journey:judgeTouched(record)
    local changed, index = 0, 0
    while index < self.waiting do
        index = index + 1
        local position = self.queue[index]
        changed = changed + self:judge(position, record)
        self.touched[position] = nil
    end
    self.waiting = 0
    return changed
end
