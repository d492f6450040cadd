-- Makes the companion's record of a character from what the program knows: what the game told when it last
-- wrote its data, and what the player has marked on the page since.
local _, guide = ...
local NONE, readStep, isCompleted = guide.NONE, guide.readStep, guide.isCompleted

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
            lines = readLines(quest.objectivesText), items = quest.items }
    end
    return { completed = completed, active = active, byTitle = {}, turnedInTitles = {} }
end

-- The game only tells the town's name in its own language. If no step knows it, it may be any town.
local function readHome(town)
    for _, step in ipairs(town and guide.guideData().steps or NONE) do
        local inn = readStep(step).hearthstone
        if inn and town:lower():find(guide.dropArticle(inn), 1, true) then return town end
    end
end

local function hasOpenWork(journey, quest)
    for _, position in ipairs(journey.route.byQuest[quest]) do
        local isWork = readStep(journey.steps[position]).category == "objectives"
        if isWork and journey.statuses[position] ~= "done" then return true end
    end
    return false
end

-- What a finished step tells of its quest. Returns whether the game has not told it yet.
local function learn(journey, position, id)
    local quests, category = journey.quests, readStep(journey.steps[position]).category
    if isCompleted(quests, id) then return false end
    local quest = guide.findLogged(quests, id)
    if category == "accept" and not quest then
        quests.active[id] = { id = id, complete = false, lines = {} }
    elseif category == "objectives" and quest and not quest.complete and not journey:isBrief(position)
        and not hasOpenWork(journey, id) then
        quest.complete = true
    elseif category == "turn-in" then
        if quest then quests.active[quest.id] = nil end
        quests.completed.known[id] = true
    else
        return false
    end
    return true
end

-- The position of the step that the player chose if the game knew it as done. Then the player went back to
-- it, and marked the open steps before it on the way. These do not count as done now.
local function findReturn(journey, told)
    local chosen = journey.route.positions[journey.own.chosen]
    return chosen and guide.getStepStatus(told, journey.steps[chosen]) == "done" and chosen or 1
end

-- The quests that a finished step tells about: those that the character does not leave out, if there are any.
local function findTold(journey, position)
    local wanted = journey:wantedQuests(position)
    return wanted[1] and wanted or journey.route.quests[position]
end

-- Adds what the steps tell that the player has finished since the game's data were written.
local function catchUpWithMarks(journey, record, told)
    local first, changed = findReturn(journey, told), {}
    local before, now, last = record.level or 0, 0, nil
    for position, step in ipairs(journey.steps) do
        if journey.statuses[position] == "done" then
            local isNew = position >= first and guide.getStepStatus(told, step) ~= "done"
            for _, quest in ipairs(findTold(journey, position)) do
                if isNew and learn(journey, position, quest) then
                    changed[#changed + 1], now = quest, math.max(now, step.lvl or 0)
                else
                    before = math.max(before, step.lvl or 0)
                end
            end
            if step.locs then last = { step = step, isNew = isNew } end
        end
    end
    for _, quest in ipairs(changed) do journey:reconsider(quest) end
    -- Characters may be below the level of the steps that they do. If the player has finished steps for two
    -- more levels, the character has gained about two levels.
    if record.level and now > before then record.level = record.level + now - before end
    local hasLeft = last and last.isNew and last.step.cat == "travel" and not guide.isHere(last.step)
    if changed[1] or hasLeft then record.zone = nil end
end

local function setOf(names)
    local set = {}
    for _, name in ipairs(names) do set[name] = true end
    return set
end

-- The record of a character, and its journey. There is no journey if the guide cannot lead the character. If
-- the game has not seen it, it counts as one that is not being played.
function guide.meet(follower)
    local live = follower.live or NONE
    local quests = readQuests(live)
    local record = { level = (live.level or 0) > 0 and live.level or nil, zone = live.zone,
        bindLocation = readHome(live.bindLocation), completed = quests.completed, quests = NONE,
        guide = { settings = follower.settings, progress = follower.progress,
            keptOpen = setOf(follower.keptOpen), manualSkips = setOf(follower.manualSkips),
            chosen = follower.chosen, history = follower.hasUndo and { { was = NONE } } or {}, hud = {} } }
    guide.me, guide.live = follower.live and record, quests
    guide.readPlace()
    local journey = guide.getJourney(record)
    if journey and follower.told then
        catchUpWithMarks(journey, record, follower.told)
        guide.readPlace()
    end
    return record, journey
end
