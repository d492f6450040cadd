-- Makes the companion's record of a character from what the program knows: what the game told when it last
-- wrote its data, and what the player has marked on the page since.
local _, guide = ...
local NONE, readStep, isCompleted = guide.NONE, guide.readStep, guide.isCompleted
local getStepStatus = guide.getStepStatus

-- The lines of a quest in the log, which the game's data join to one text.
local function readLines(text)
    local lines = {}
    for line in (text or ""):gmatch "[^;]+" do
        lines[#lines + 1] = { text = line, done = guide.showsFulfilledCount(line) }
    end
    return lines
end

local function readQuests(live)
    local completed, active = { known = {}, ids = live.completedQuestIds or NONE }, {}
    for _, id in ipairs(completed.ids) do completed.known[id] = true end
    for _, quest in ipairs(live.activeQuests or NONE) do
        active[quest.questId] = { id = quest.questId, complete = quest.complete,
            text = quest.objectivesText, lines = readLines(quest.objectivesText), items = quest.items }
    end
    return { completed = completed, active = active, byTitle = {}, turnedInTitles = {} }
end

local inns

-- The game only tells the town's name in its own language. If no step knows it, it may be any town.
local function readHome(town)
    if not inns then
        inns = {}
        for _, step in ipairs(guide.guideData().steps) do
            local inn = readStep(step).hearthstone
            if inn then inns[guide.dropArticle(inn)] = true end
        end
    end
    for inn in pairs(town and inns or NONE) do
        if town:lower():find(inn, 1, true) then return town end
    end
end

-- What the player has marked on the page since the game has written its data tells more about the quests.
local News = {}
News.__index = News

function News:hasOpenWork(quest)
    for _, position in ipairs(self.route.byQuest[quest]) do
        local step = self.steps[position]
        local isWork = readStep(step).category == "objectives"
        if isWork and getStepStatus(self.progress, step) ~= "done" then return true end
    end
    return false
end

-- Whether a finished step tells something about its quest that the game has not told yet. If so, adds it.
function News:learnQuest(position, id)
    local quests, category = self.quests, readStep(self.steps[position]).category
    if isCompleted(quests, id) then return false end
    local quest = guide.findLogged(quests, id)
    if category == "accept" and not quest then
        quests.active[id] = { id = id, complete = false, lines = {} }
    elseif category == "objectives" and quest and not quest.complete
        and not guide.OfficialJourney.isBrief(self, position) and not self:hasOpenWork(id) then
        quest.complete = true
    elseif category == "turn-in" then
        if quest then quests.active[quest.id] = nil end
        quests.completed.known[id] = true
    else
        return false
    end
    return true
end

-- Players also finish steps for several quests if they leave out some of these. Returns whether a step told
-- anything new.
function News:learnStep(position)
    local ids, isNew, isLogged = self.route.quests[position], false, {}
    local isAccept = readStep(self.steps[position]).category == "accept"
    local isForAll = isAccept or not guide.any(ids, self.quests, guide.isLogged)
    for _, id in ipairs(ids) do isLogged[id] = isForAll or guide.isLogged(self.quests, id) end
    for _, id in ipairs(ids) do isNew = isLogged[id] and self:learnQuest(position, id) or isNew end
    return isNew
end

-- The position of the step that the player chose if the game knew it as done. Then the player went back to
-- it, and marked the open steps before it on the way. These do not count as done now.
function News:findReturn(chosen)
    local position = self.route.positions[chosen]
    local isBack = position and getStepStatus(self.told, self.steps[position]) == "done"
    return isBack and position or 1
end

-- Adds the news to the character's quests, level and place.
function News:learn(record)
    local first = self:findReturn(record.guide.chosen)
    local before, now, last, isLastNew, hasNews = record.level or 0, 0, nil, false, false
    for position, step in ipairs(self.steps) do
        local mark = self.progress[step.id]
        if mark == "done" or not mark and getStepStatus(self.progress, step) == "done" then
            local isNew = position >= first and getStepStatus(self.told, step) ~= "done"
            if isNew and self:learnStep(position) then
                hasNews, now = true, math.max(now, step.lvl or 0)
            elseif self.route.quests[position][1] then
                before = math.max(before, step.lvl or 0)
            end
            if step.locs then last, isLastNew = step, isNew end
        end
    end
    -- Characters may be below the level of the steps that they do. If the player has finished steps for two
    -- more levels, the character has gained about two levels.
    if record.level and now > before then record.level = record.level + now - before end
    local hasLeft = isLastNew and last.cat == "travel" and not guide.isHere(last)
    if hasNews or hasLeft then record.zone = nil end
end

local function setOf(names)
    local set = {}
    for _, name in ipairs(names) do set[name] = true end
    return set
end

local function isSameQuest(one, other)
    if not one or not other then return one == other end
    local items, others = one.items or NONE, other.items or NONE
    for item, count in pairs(items) do
        if others[item] ~= count then return false end
    end
    return one.complete == other.complete and one.text == other.text
end

-- Adds the ids of quests that only the first of two lists has, or that have changed.
local function compareQuests(changed, some, others)
    for id in pairs(some.completed.known) do
        if not others.completed.known[id] then changed[id] = true end
    end
    for id, quest in pairs(some.active) do
        if not isSameQuest(quest, others.active[id]) then changed[id] = true end
    end
end

-- Gives a journey other quests. Returns those that have changed.
local function replaceQuests(journey, quests)
    local changed = {}
    compareQuests(changed, journey.quests, quests)
    compareQuests(changed, quests, journey.quests)
    journey.quests = quests
    return changed
end

-- Gives a journey other marks. Returns the steps whose marks have changed.
local function replaceMarks(journey, progress)
    local known, changed = journey.progress, {}
    for id, status in pairs(progress) do
        if known[id] ~= status then changed[id] = true end
    end
    for id in pairs(known) do
        if not progress[id] then changed[id] = true end
    end
    for id in pairs(changed) do known[id] = progress[id] end
    return changed
end

local function replaceAll(list, others)
    for key in pairs(list) do list[key] = nil end
    for key, value in pairs(others) do list[key] = value end
end

-- Brings a journey from an earlier question to where the character is now. That costs much less than a new
-- one: usually one mark has changed.
local function renew(journey, own, quests)
    local steps, ids = replaceMarks(journey, own.progress), replaceQuests(journey, quests)
    replaceAll(journey.keptOpen, own.keptOpen)
    own.progress, own.keptOpen, journey.own = journey.progress, journey.keptOpen, own
    -- These marks are given. Nothing may follow from them yet.
    journey.reopenShared = function() end
    for id in pairs(steps) do
        local position = journey.route.positions[id]
        if position then journey:mark(position) end
        for _, derived in ipairs(journey.route.derived[id] or NONE) do journey:mark(derived) end
    end
    for id in pairs(ids) do
        journey:reconsider(id)
        journey:touchAll(journey.route.byQuest[id])
    end
    journey.reopenShared, journey.waitingSteps, journey.inOrder = nil, nil, nil
end

-- The last character that was asked about, and its journey.
local last, lastJourney

-- The record of a character, and its journey. There is no journey if the guide cannot lead the character. If
-- the game has not seen it, it counts as one that is not being played.
function guide.meet(follower)
    local live, route = follower.live or NONE, guide.getRoute(follower.settings)
    local quests = readQuests(live)
    local record = { level = (live.level or 0) > 0 and live.level or nil, zone = live.zone,
        bindLocation = readHome(live.bindLocation), faction = live.faction, completed = quests.completed,
        quests = quests,
        guide = { settings = follower.settings, progress = follower.progress,
            keptOpen = setOf(follower.keptOpen), manualSkips = setOf(follower.manualSkips),
            chosen = follower.chosen, history = follower.hasUndo and { { was = NONE } } or {}, hud = {} } }
    guide.me, guide.live = follower.live and record, quests
    guide.readPlace()
    if route and follower.told then
        setmetatable({ route = route, steps = route.steps, quests = quests, progress = follower.progress,
            told = follower.told }, News):learn(record)
        guide.readPlace()
    end
    local isSame = last and follower.id and last.id == follower.id and not last.live == not follower.live
    if isSame and lastJourney and lastJourney.route == route then
        renew(lastJourney, record.guide, quests)
        guide.journeys[record] = lastJourney
    end
    local journey = guide.getJourney(record)
    if follower.id then last, lastJourney = follower, journey end
    return record, journey
end
