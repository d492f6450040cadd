-- Finds the step at which to start if a character was played without the guide.
local _, guide = ...
local core = TallowickCompanionCore
local set, readStep, any, isLocked = guide.set, guide.readStep, guide.any, guide.isLocked
local isLogged, isCompleted, isTaken = guide.isLogged, guide.isCompleted, guide.isTaken
local Journey = guide.OfficialJourney

-- The levels of the first zone. In other zones, steps for the character's level are better than steps in its
-- own zone that are too easy.
local OPENING, ELSEWHERE, OUTGROWN = 5, 6, 20

-- Whether all prerequisites of a quest are done, or can be done by the character.
function Journey:isOnOffer(quest, doable)
    if isTaken(self.quests, quest) or self:isBarred(quest) then return false end
    for _, either in ipairs(self.route.before[quest] or guide.NONE) do
        local isOpen = false
        for _, id in ipairs(either) do isOpen = isOpen or doable[id] or isCompleted(self.quests, id) end
        if not isOpen then return false end
    end
    return true
end

-- Whether a step offers a quest that the character can start in its zone, or continues a quest of its log.
function Journey:isWorkHere(position, level, doable)
    local step, required = self.steps[position], self.route.quests[position]
    if isLocked(step, level) or not self:isWorthStaying(position, level) then return false end
    local category = readStep(step).category
    if category ~= "accept" then
        return any(required, self.quests, category == "turn-in" and guide.isReadyToTurnIn or isLogged)
    end
    if step.path or step.conds and step.conds[1] then return false end
    for _, quest in ipairs(required) do
        if self:isOnOffer(quest, doable) then return true end
    end
    return false
end

-- A good step to start with for a character of this level that has not followed the guide, if possible in its
-- zone.
function Journey:findEntry(level)
    local best, least = nil, math.huge
    for position, step in ipairs(self.steps) do
        local apart = level - (step.lvl or 0)
        local isNear = self:isWorkHere(position, level, guide.NONE)
        local detour = math.abs(apart) + (isNear and 0 or ELSEWHERE)
            + (apart > 1 and not isNear and OUTGROWN or 0)
        if (isNear or step.entry) and detour < least and not isLocked(step, level) then
            best, least = position, detour
        end
    end
    return best
end

-- Whether the character has done nothing on the route yet. The player may have chosen another route since
-- then.
function guide.isNewcomer(own)
    if next(own.keptOpen or guide.NONE) then return false end
    if own.entry then return own.enteredAt ~= own.settings.start and not own.progress[own.entry] end
    return next(own.progress) == nil and not own.history[1]
end

-- The place where the character continues: behind the last thing it has done if that fits its level, else at
-- a good step to start with.
function Journey:findBeginning(record, level)
    local frontier, entry = self:findFrontier(level), self:findEntry(level)
    local isOnTheWay = frontier and (self.steps[frontier].lvl or 0) >= level - 2
    if isOnTheWay and not (entry and guide.isHere(self.steps[entry])) then return frontier + 1 end
    record.guide.entry = entry and self.steps[entry].id
    record.guide.enteredAt = self.route.settings.start
    return entry
end

local IS_QUEST_STEP = set "accept objectives turn-in"

-- Marks everything before the character's starting point as passed, except for quests in its log and quests
-- that it can do in its zone. Returns false if the character starts with the route's first step.
function Journey:enter(record, level)
    local beginning = level > OPENING and self:findBeginning(record, level)
    if not beginning then return false end
    local manual, doable = core.ensureTable(record.guide, "manualSkips"), {}
    for position, status in self:openSteps() do
        if position >= beginning then break end
        local required = self.route.quests[position]
        if self:isWorkHere(position, level, doable) then
            for _, quest in ipairs(required) do doable[quest] = true end
        end
        -- Other steps only mention quests.
        local isQuest = required[1] and IS_QUEST_STEP[readStep(self.steps[position]).category]
        local isDoable = any(required, self.quests, isLogged)
        for _, quest in ipairs(required) do isDoable = isDoable or doable[quest] end
        if not status and not (isQuest and isDoable) then
            manual[self.steps[position].id] = isQuest
            self:set(position, isQuest and "skipped" or "done", true)
        end
    end
    return true
end
