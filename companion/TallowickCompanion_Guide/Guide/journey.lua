-- A journey: a route with one character's statuses.
local _, guide = ...
local set, NONE, getRoute, questsOf = guide.set, guide.NONE, guide.getRoute, guide.questsOf

guide.STATUSES = set "done skipped deferred"
local FINISHED = set "done skipped"

function guide.getStepStatus(progress, step)
    local own = progress[step.id]
    if guide.STATUSES[own] then return own end
    if step.track and step.before and FINISHED[progress[step.before]] then return progress[step.before] end
    if not step.from or not step.from[1] then return nil end

    local result = "done"
    for _, source in ipairs(step.from) do
        local status = progress[source]
        if not status then return nil end
        if status == "deferred" or result == "deferred" then
            result = "deferred"
        elseif status ~= "done" then
            result = "skipped"
        end
    end
    return result
end

-- Steps that the player has reopened.
function guide.keptOpenOf(own)
    own.keptOpen = own.keptOpen or {}
    return own.keptOpen
end

guide.Journey = {}
guide.Journey.__index = guide.Journey

local function newKind()
    local kind = setmetatable({}, guide.Journey)
    kind.__index = kind
    return kind
end

-- There are two kinds of guides. The official guide and packs made from it have data for every step: its
-- level, its place, which quest needs which, and where each race starts. Any other pack is followed in its
-- author's order. Each kind has its own rules, so that a rule for one kind cannot break the other.
guide.OfficialJourney, guide.PackJourney = newKind(), newKind()

function guide.kindOfJourney()
    return guide.guideData().id == "forever-session-1" and guide.OfficialJourney or guide.PackJourney
end

guide.journeys = setmetatable({}, { __mode = "k" })

-- Adds a step to the list of steps to check again.
function guide.Journey:touch(position)
    if self.touched[position] then return end
    self.touched[position] = true
    self.waiting = self.waiting + 1
    self.queue[self.waiting] = position
end

function guide.Journey:touchAll(positions)
    for _, position in ipairs(positions or NONE) do self:touch(position) end
end

-- Open steps are linked to each other, so that finding the next one does not have to visit the finished ones.
function guide.Journey:open(position)
    local before = position - 1
    while before > 0 and FINISHED[self.statuses[before]] do before = before - 1 end
    local after = self.following[before]
    self.following[before], self.preceding[position] = position, before
    self.following[position], self.preceding[after] = after, position
    self.finished = self.finished - 1
end

-- The closed step still has its link to the next one, so a loop over the open steps may close steps on its
-- way.
function guide.Journey:close(position)
    local before, after = self.preceding[position], self.following[position]
    self.following[before], self.preceding[after] = after, before
    self.finished = self.finished + 1
end

-- A step that is left out counts as skipped, although it has no mark.
function guide.Journey:update(position)
    local old = self.statuses[position]
    local mark = guide.getStepStatus(self.progress, self.steps[position])
    local new = mark or self:isLeftOut(position) and "skipped" or false
    if mark == "skipped" then self.skipped[#self.skipped + 1] = position end
    -- Steps of which others may have to wait. Who skips another step of a quest gives the quest up.
    local isPutOff = mark == "deferred" or mark == "skipped" and self.steps[position].parts ~= nil
    self.putOff[position] = isPutOff or nil
    self.waitingSteps, self.inOrder = nil, nil
    if new == old then return end
    self.statuses[position] = new
    self:touch(position)
    if FINISHED[old] and not FINISHED[new] then self:open(position) end
    if FINISHED[new] and not FINISHED[old] then self:close(position) end
end

function guide.Journey:mark(position)
    self:update(position)
    for _, quest in ipairs(self.route.quests[position]) do self:reconsider(quest) end
end

-- The only function that writes a step's status. It also updates the statuses that follow from it. The guide
-- may only have concluded the new one. Of a change that can be undone, changeWithUndo() notes the time.
function guide.Journey:set(position, status, isConcluded)
    local id = self.steps[position].id
    local was = guide.undoing
    if self.progress[id] ~= status then
        if not was then guide.noteChangedMark(self.own, id, isConcluded) end
        if was and was[id] == nil then was[id] = self.progress[id] or false end
    end
    self.progress[id] = status
    if status then self.keptOpen[id] = nil end
    self:mark(position)
    for _, derived in ipairs(self.route.derived[id] or NONE) do self:mark(derived) end
end

-- Gives a step a status that nobody has set or proved. Steps that the player has reopened stay open.
function guide.Journey:pass(position, status)
    if self.keptOpen[self.steps[position].id] then return false end
    self:set(position, status, true)
    return true
end

local function startJourney(record, route)
    guide.shrinkHistory(record.guide)
    local journey = setmetatable({ own = record.guide, route = route, steps = route.steps,
        progress = record.guide.progress, keptOpen = guide.keptOpenOf(record.guide),
        quests = questsOf(record), statuses = {}, following = {}, preceding = {}, finished = 0, touched = {},
        queue = {}, waiting = 0, skipped = {}, putOff = {}, verified = {}, lastVerified = 0, forgone = {},
        stages = {} }, guide.kindOfJourney())
    local length = #route.steps
    for position = 0, length + 1 do
        journey.following[position], journey.preceding[position] = position + 1, position - 1
        journey.statuses[position] = false
    end
    for position = 1, length do
        journey:touch(position)
        journey:mark(position)
    end
    return journey
end

-- A character's journey. It is made again if its route or its whole progress was replaced.
function guide.getJourney(record)
    local route = getRoute(record.guide.settings)
    if not route or not route.steps[1] then return nil end
    local journey = guide.journeys[record]
    if not journey or journey.route ~= route or journey.progress ~= record.guide.progress
        or journey.keptOpen ~= record.guide.keptOpen then
        journey = startJourney(record, route)
        guide.journeys[record] = journey
    end
    return journey
end

local function nextOpenStep(journey, position)
    local following = journey.following[position]
    if journey.steps[following] then return following, journey.statuses[following] end
end

function guide.Journey:openSteps() return nextOpenStep, self, 0 end

function guide.Journey:firstPending()
    for position, status in self:openSteps() do
        if not status and not self:isPutOff(position) then return position end
    end
end

function guide.Journey:trainingAt(level)
    local settings = self.route.settings
    return level and guide.getSpecTrainingForLevel(settings.class, settings.spec, level)
end

function guide.Journey:skipsTraining(level)
    local training = self:trainingAt(level)
    return training ~= nil and training.p == "skip-visit"
end

function guide.Journey:describeDeed(step) return guide.resolveStepText(step, self.route.settings) end
