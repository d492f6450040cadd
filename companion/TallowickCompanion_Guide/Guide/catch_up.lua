-- Updates the journey of a character that was played without the guide.
local _, guide = ...
local set, say, plural = guide.set, guide.say, guide.plural
local readStep, any, isLogged, all = guide.readStep, guide.any, guide.isLogged, guide.all
local isCompleted, Journey = guide.isCompleted, guide.OfficialJourney

local function hasVerifiedNeighbour(verified, position)
    for distance = 1, 40 do
        if verified[position - distance] or verified[position + distance] then return true end
    end
    return false
end

-- The last step that the quests prove. Single proofs far ahead on the route are ignored.
function Journey:findFrontier(level)
    for position = self.lastVerified, 1, -1 do
        if self.verified[position] and (level <= 0 or (self.steps[position].lvl or 0) <= level + 1)
            and (position <= 25 or hasVerifiedNeighbour(self.verified, position)) then
            return position
        end
    end
end

local BRIEF_ACTIONS = set "follow start"

function Journey:isBrief(position)
    local objectives = self.route.objectives[position]
    for _, objective in ipairs(objectives) do
        if not BRIEF_ACTIONS[objective.act] then return false end
    end
    return self.steps[position].cat == "objectives" and objectives[1] ~= nil
end

-- Up to so many levels above a quest, a character can still learn from it.
local INSTRUCTIVE = 4

-- Whether a step is still useful for a character that is in its zone but already too high for it.
function Journey:isWorthStaying(position, level)
    local step = self.steps[position]
    return self.quests == guide.live and self.route.quests[position][1] ~= nil
        and (step.lvl or 1) + INSTRUCTIVE >= level and guide.isHere(step)
end

-- The new status of an open step that the character has left behind.
function Journey:findStatusBehind(position, frontier, level, catchUp)
    local step, required = self.steps[position], self.route.quests[position]
    local earlierSection = step.sec ~= self.steps[frontier].sec
    if not required[1] then
        local ahead = (readStep(step).reachLevel or 0) > level
        return (earlierSection or not ahead) and "done" or nil
    end
    if self:isBrief(position) then return "done" end
    if any(required, self.quests, isLogged) or self:isWorthStaying(position, level) then return nil end
    local distance = frontier - position
    local isFar = distance > 25 or catchUp and earlierSection and distance >= 6
    return isFar and not self:isKept(position) and "skipped" or nil
end

-- Marks the steps that the character has left behind. After a change of the guide, new steps among them are
-- marked as well.
function Journey:sweepBehindFrontier(level, catchUp, isFromFormer)
    local frontier = self:findFrontier(level)
    local changed = 0
    for position, status in self:openSteps() do
        if not frontier or position >= frontier then break end
        local step = self.steps[position]
        local hasQuests = self.route.quests[position][1] ~= nil
        local isNew = isFromFormer and step.new and not hasQuests
        local isRead = step.cat == "note" and not hasQuests
        local isOver = (level <= 0 or (step.lvl or 0) < level or isRead) and not readStep(step).flightPath
        -- Once the character has moved on, notes and journeys behind it are over, even if they were reopened.
        local isGone = isRead or isOver and guide.isWay(step) and step.id ~= self.own.chosen
        if isGone then self.keptOpen[step.id] = nil end
        -- Of the other steps, those are over whose place the character has finished and left.
        local isOther = not status and not hasQuests and (step.path or not isOver)
        local isPast = isOther and self:newTravels():isPast(position, frontier)
        if not status and (isPast or isNew or isOver and not step.path) then
            local new = isPast and "done" or self:findStatusBehind(position, frontier, level, catchUp)
            if new and self:pass(position, new) then changed = changed + 1 end
        end
    end
    return changed
end

-- The first step of the main route that is not too easy for the level.
function Journey:findBoundary(level)
    local boundaries = self.route.boundaries
    if not boundaries[level] then
        boundaries[level] = #self.steps + 1
        for position, step in ipairs(self.steps) do
            if not step.path and (step.lvl or 1) >= math.max(1, level - 1) then
                boundaries[level] = position
                break
            end
        end
    end
    return boundaries[level]
end

-- The last trainer visit before the boundary that the character still needs.
function Journey:findEssentialTraining(boundary, level)
    local found
    for position, status in self:openSteps() do
        if position >= boundary then break end
        local step = self.steps[position]
        local trainLevel = step.cat == "train" and readStep(step).trainLevel
        if not status and trainLevel and trainLevel <= level then
            local training = self:trainingAt(trainLevel)
            if training and training.p == "essential" then found = position end
        end
    end
    return found
end

-- Whether a step that the guide skipped by itself should return to the route.
function guide.isStillDue(step, level)
    if step.cat == "train" and (readStep(step).trainLevel or math.huge) <= level then return false end
    return (step.lvl or 0) >= level
end

function Journey:findOutleveledStatus(position, level, isLeaving)
    local step, required = self.steps[position], self.route.quests[position]
    if all(required, self.quests, isCompleted) then return "done" end
    if any(required, self.quests, isLogged) or self:isKept(position) then return nil end
    local isUseful = self.keptOpen[step.id] or self:isWorthStaying(position, level)
    if isUseful and not isLeaving then return nil end
    if not step.ess then return (isLeaving or not guide.isStillDue(step, level)) and "skipped" or nil end
    if readStep(step).flightPath and (step.lvl or 1) + 8 < level then return "deferred" end
end

-- The level of the next open step; nil if there is none. Steps that were reopened do not show that the
-- character is too high for the others, and neither do the journeys to them.
function Journey:nextLevel(isLeaving)
    local highest = 1
    for position, status in self:openSteps() do
        local step = self.steps[position]
        local counts = isLeaving or not guide.isWay(step)
        if not status and counts and not self:isPutOff(position) then
            highest = math.max(highest, step.lvl or 1)
            if isLeaving or not self.keptOpen[step.id] then return highest end
        end
    end
end

-- The changes that the catch-up by level would make, as a map from position to status, and their number. If
-- the player asks for it on the desktop, the character is leaving: it will go on somewhere else. So it also
-- skips reopened steps, those that could still be done here, and dungeons on the way.
function Journey:planLevelCatchUp(level, isLeaving)
    local plan, count = {}, 0
    local nextLevel = self:nextLevel(isLeaving)
    if level < 3 or not nextLevel or level < nextLevel + 2 then return plan, count end
    local boundary = self:findBoundary(level)
    local training = self:findEssentialTraining(boundary, level)
    for position, status in self:openSteps() do
        if position >= boundary then break end
        if not status and position ~= training then
            plan[position] = self:findOutleveledStatus(position, level, isLeaving)
            if plan[position] then count = count + 1 end
        end
    end
    return plan, count
end

-- Steps that are too easy by now are skipped once for each level and zone. If the player opens some of them
-- afterwards, they stay open.
function Journey:catchUpByItself(record, level, catchUp)
    local nextLevel, place = self:nextLevel(), level .. guide.place.zone
    if level < 6 or not nextLevel or self.caughtUpAt == place and not catchUp then return 0 end
    if level < nextLevel + (catchUp and 1 or 2) then return 0 end
    self.caughtUpAt = place
    local plan, count = self:planLevelCatchUp(level)
    if count == 0 then return 0 end

    local function follow() self:follow(record, plan, true) end
    if next(record.guide.progress) then guide.changeWithUndo(record, follow, true) else follow() end
    if not guide.isShown() then return count end
    say("Auto-synced to Level %d — skipped %d outleveled Lv %d–%d step%s (preserved flight paths, "
        .. "class quests & active quests — click Undo to restore).",
        level, count, nextLevel, math.max(nextLevel, level - 1), plural(count))
    return count
end

-- Moves the journey to the place where the character is. The quests must be checked first.
function Journey:goOn(record, level, catchUp, isFirst)
    if isFirst and self:enter(record, level) then catchUp = false end
    local changed = self:sweepBehindFrontier(level, catchUp, record.guide.isFromFormer)
    record.guide.isFromFormer = nil
    return changed + self:catchUpByItself(record, level, catchUp)
end
