-- What comes back together with a quest that the player reopens.
local _, guide = ...
local NONE, Journey, isTaken = guide.NONE, guide.OfficialJourney, guide.isTaken
local isEntrance = guide.isEntrance

-- Whether one of the quests that can open this one is in the list.
local function follows(before, quests)
    for _, either in ipairs(before or NONE) do
        for _, id in ipairs(either) do
            if quests[id] then return true end
        end
    end
    return false
end

-- Keeps the open steps of the quests open, and of all that follow from them. Those that the guide has skipped
-- by itself are reopened. The others are only marked again if a quest proves that they are done.
function Journey:bringBack(reopened, isConcluded)
    local manual, quests = self.own.manualSkips or NONE, {}
    for _, quest in ipairs(reopened) do quests[quest] = true end
    for position, step in ipairs(self.steps) do
        local isBack = false
        for _, quest in ipairs(self.route.quests[position]) do
            quests[quest] = quests[quest] or follows(self.route.before[quest], quests) or nil
            isBack = isBack or quests[quest] == true
        end
        local mark = self.progress[step.id]
        if isBack and mark == "skipped" and not manual[step.id] then
            self:set(position, nil, isConcluded)
        end
        if isBack and not self.progress[step.id] and not self.keptOpen[step.id] then
            self.keptOpen[step.id] = true
            if mark == nil then guide.noteChangedMark(self.own, step.id, isConcluded) end
        end
    end
end

local function hasAny(ids, quests)
    for _, id in ipairs(ids) do
        if quests[id] then return true end
    end
    return false
end

local function addAll(quests, ids)
    for _, id in ipairs(ids) do quests[id] = true end
end

-- Adds all quests of the route that need one of these, directly or through others.
function Journey:addFollowers(quests)
    for position in ipairs(self.steps) do
        for _, quest in ipairs(self.route.quests[position]) do
            quests[quest] = quests[quest] or follows(self.route.before[quest], quests) or nil
        end
    end
end

-- Of quests that can each open another one, those that have to come back for it.
function Journey:findPrerequisites(either, withOpen)
    local kept, lost, hasTaken = {}, {}, false
    for _, quest in ipairs(either) do
        local isForgone = self:isForgone(quest, math.huge)
        if isForgone == false then kept[#kept + 1] = quest elseif isForgone then lost[#lost + 1] = quest end
        hasTaken = hasTaken or isTaken(self.quests, quest)
    end
    if not kept[1] then return lost end
    return withOpen and not hasTaken and kept or NONE
end

-- Adds the left-out quests without which these are not offered, and `withOpen` also those that the character
-- has not taken yet. A prerequisite comes earlier on the route.
function Journey:addPrerequisites(quests, withOpen)
    for position = #self.steps, 1, -1 do
        for _, quest in ipairs(self.route.quests[position]) do
            for _, either in ipairs(quests[quest] and self.route.before[quest] or NONE) do
                addAll(quests, self:findPrerequisites(either, withOpen))
            end
        end
    end
end

function Journey:statusOf(position) return guide.getStepStatus(self.progress, self.steps[position]) end

-- The steps of a dungeon that were skipped together with this one: without an earlier visit all of them, else
-- those from the skipped entrance on.
function Journey:findVisit(position)
    local path, entrance, visit = self.steps[position].path, nil, {}
    if not path then return { position } end
    for at = position, 1, -1 do
        local isIt = self.steps[at].path == path and isEntrance(self.steps[at])
        entrance = entrance or isIt and at or nil
    end
    local hasEntered = self:hasEntered(path)
    if hasEntered and not (entrance and self:statusOf(entrance) == "skipped") then return { position } end
    for at = hasEntered and entrance or 1, #self.steps do
        local isOpen = self.steps[at].path == path and self:statusOf(at) ~= "done"
        visit[#visit + 1] = isOpen and at or nil
    end
    return visit
end

local IS_PUT_OFF = guide.set "skipped deferred"

-- The steps that are reopened together with those that the player reopens: the rest of their quests, the
-- quests that these need, and all that follows from them. Of a dungeon, the whole visit comes back. Some of
-- the steps are open already and only have to stay open. What the player has skipped by itself stays skipped,
-- unless the reopened quests need it.
function Journey:findReturning(reopened)
    -- The quests that the player wants back, those of which this reopens a part, and the steps.
    local asked, parts, returning = {}, {}, {}
    for _, position in ipairs(reopened) do
        returning[position] = true
        for _, at in ipairs(IS_PUT_OFF[self:statusOf(position)] and self:findVisit(position) or NONE) do
            returning[at] = true
            addAll(asked, self.route.quests[at])
            if self.steps[at].cat == "objectives" then addAll(parts, self.route.quests[at]) end
        end
    end
    self:addPrerequisites(asked)
    local quests = {}
    for quest in pairs(asked) do quests[quest] = true end
    self:addFollowers(quests)
    self:addPrerequisites(quests, true) -- else the guide would skip them later

    local interrupted = {} -- the later steps that these share with other quests were only done for the others
    local manual = self.own.manualSkips or NONE
    local function isReturning(step, ids, status)
        if not status then return hasAny(ids, quests) end
        if status == "done" then return ids[2] ~= nil and hasAny(ids, interrupted) end
        if status == "deferred" then return false end
        if not manual[step.id] then return hasAny(ids, quests) end
        return hasAny(ids, asked) and not (step.cat == "objectives" and hasAny(ids, parts))
    end
    local positions = {}
    for position, step in ipairs(self.steps) do
        local ids = self.route.quests[position]
        if returning[position] or isReturning(step, ids, self:statusOf(position)) then
            positions[#positions + 1] = position
            for _, quest in ipairs(self.statuses[position] and ids or NONE) do
                interrupted[quest] = asked[quest]
            end
        end
    end
    return positions
end
