-- Rules that need data which only the official guide has: for lessons, for journeys and for the end of the
-- guide.
local _, guide = ...
local core = TallowickCompanionCore
local ask, NONE, readStep = core.ask, guide.NONE, guide.readStep
local isLocked, isLessonElsewhere, isHere = guide.isLocked, guide.isLessonElsewhere, guide.isHere
local Base, Journey = guide.Journey, guide.OfficialJourney

-- The level of the character's last lesson; nil if it has had none.
function Journey:findLastLesson(record)
    local last = record.guide.trainedAt
    for _, position in ipairs(not last and self.route.personal or NONE) do
        local trainLevel = readStep(self.steps[position]).trainLevel
        if trainLevel and self.statuses[position] == "done" then last = math.max(last or 0, trainLevel) end
    end
    return last
end

-- Whether a lesson teaches nothing new. If it is not known what the character has learned, a lesson two
-- levels below it counts as old.
function Journey:isOldLesson(trainLevel, record)
    local last = self:findLastLesson(record)
    if last then return last >= trainLevel end
    return (record.level or 1) >= math.max(12, trainLevel + 2)
end

function Journey:findTrainingStatus(step, record, trigger)
    local trainLevel = readStep(step).trainLevel
    if trainLevel then
        if trainLevel > (record.level or 1) then return false end
        if self:skipsTraining(trainLevel) or self:isOldLesson(trainLevel, record) then return "skipped" end
    end
    return Base.findTrainingStatus(self, step, record, trigger)
end

-- A class trainer in the character's zone who can give the lesson, if the route has the lesson in another
-- zone.
function Journey:findTrainerHere(step, record)
    local trainLevel = isLessonElsewhere(step) and readStep(step).trainLevel
    local above = trainLevel and (record.level or 0) - trainLevel
    if record ~= guide.me or not above or above < 0 or above > 1 then return nil end
    for _, position in ipairs(self.route.personal) do
        local other = self.steps[position]
        for _, location in ipairs(other.cat == "train" and other.locs or NONE) do
            if guide.isInZone(location.z) and guide.matchesAudience(location.aud, self.route.settings) then
                return location
            end
        end
    end
end

function Journey:findPersonalStatus(position, record)
    if self.route.quests[position][1] then return nil end
    local step, level = self.steps[position], record.level or 1
    local reading = readStep(step)
    if reading.category == "train" then
        local due = reading.trainLevel and reading.trainLevel <= level
        return due and self:skipsTraining(reading.trainLevel) and "skipped" or nil
    end
    -- Routes come back to some inns. If the hearthstone is set to an inn now, a step for the same inn at a
    -- much higher level is still open.
    local inn = not isLocked(step, level) and reading.hearthstone
    return Base.findPersonalStatus(self, position, record)
        or inn and guide.isHome(inn, record) and "done" or nil
end

-- A step that only puts quests on the game's watch list is done at once. Where the game keeps that list by
-- itself, nothing is put on it. A task without a quest is done when the player arrives at its place.
function Journey:findWorldStatus(position, record, trigger)
    local step = self.steps[position]
    local reading = readStep(step)
    if step.track and guide.isTrackerFragile then return "done" end
    if step.track and not ask(InCombatLockdown) then
        if guide.isShown() then guide.applyStepQuestTracker(step, self.route.settings) end
        return "done"
    end
    local status = Base.findWorldStatus(self, position, record, trigger)
    if status or reading.reachLevel or reading.hearthstone then return status end
    local isWork = step.cat == "objectives" and not self.route.quests[position][1]
    return isWork and guide.isArrived(step, self.route.settings) and "done"
end

-- The text of a step. It only mentions the hearthstone if that leads to the right town, and it names a
-- trainer who is close by.
function Journey:describeDeed(step, record)
    local trainer = self:findTrainerHere(step, record)
    if trainer then return ("Learn what %s has for you."):format(trainer.n) end
    local text = Base.describeDeed(self, step)
    local town = step.locs and step.locs[1].n
    if not text:find("^Use your hearthstone") or not town or guide.isHome(town:lower(), record) ~= false then
        return text
    end
    return ("Make your way to %s. Your hearthstone would take you to %s."):format(town, record.bindLocation)
end

-- If the player abandons a quest near the person who gives it, it is offered again. Anywhere else, the quest
-- and everything that follows from it are left out.
function Journey:abandon(quest)
    if self.forgone[quest] then return end
    guide.readPlace()
    for _, position in ipairs(self.route.byQuest[quest] or NONE) do
        local step = self.steps[position]
        if self.progress[step.id] == "done" then self:set(position, nil) end
        if readStep(step).category == "accept" and not isHere(step) then
            guide.setManually(guide.me, step.id, "skipped")
        end
    end
end

-- The number of steps that need a higher level, and the lowest of these levels.
function Journey:countLocked(level)
    local count, lowest = 0, math.huge
    for position in self:openSteps() do
        local step = self.steps[position]
        if isLocked(step, level) and not self:isPutOff(position) then
            count, lowest = count + 1, math.min(lowest, guide.unlockLevel(step))
        end
    end
    return count, lowest
end

function Journey:isStranger(record)
    if not record.raceKey then return record.race ~= nil and not core.isForeverClient() end
    return not guide.isForSide(guide.sideOf(record.raceKey, nil, record.faction))
end

-- From this level on, the players of the later games find better quests there than in the old world.
local OUTLAND = 58

function Journey:endsAt(level) return level >= OUTLAND and core.getGame().expansion ~= "1" end

function Journey:explainsLesson() return true end
function Journey:chooseSettings(settings) return guide.isRouteReady(settings) and settings or nil end
