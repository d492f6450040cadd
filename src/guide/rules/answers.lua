-- What the program asks the rules. Each function gets a character as guide_rules.h describes it.
local _, guide = ...

local function namesOf(journey, positions)
    local names = {}
    for index, position in ipairs(positions) do names[index] = journey.steps[position].id end
    return names
end

function guide.lookAhead(follower)
    local record, journey = guide.meet(follower)
    if not journey then return {} end
    local leftOut, waiting, questsInLog = {}, {}, {}
    for position, step in ipairs(journey.steps) do
        local status = journey.statuses[position]
        if not status and journey:isPutOff(position) then
            waiting[#waiting + 1] = position
        elseif status == "skipped" and not guide.getStepStatus(journey.progress, step) then
            leftOut[#leftOut + 1] = position
        end
    end
    for quest in pairs(follower.live and journey.quests.active or guide.NONE) do
        if journey.forgone[quest] then questsInLog[#questsInLog + 1] = quest end
    end
    table.sort(questsInLog)
    local pending, level = journey:listPending(record), nil
    if not pending[1] and record.level then
        local count, lowest = journey:countLocked(record.level)
        level = count > 0 and lowest or nil
    end
    local _, outgrown = journey:planLevelCatchUp(follower.live and follower.live.level or 0, true)
    return { leftOut = namesOf(journey, leftOut), waiting = namesOf(journey, waiting),
        questsInLog = questsInLog, next = namesOf(journey, pending), level = level,
        canCatchUp = outgrown > 0 }
end

-- The steps whose marks were changed since the last question.
local changed = {}
function guide.noteChangedMark(_, id) changed[id] = true end

-- What an action changes about a character's marks. An empty status means that the step is open.
local function findChanges(record, action)
    local own, marks, keptOpen, undo, count = record.guide, {}, {}, {}, 0
    local known = #own.history
    changed = {}
    action()
    for id in pairs(changed) do
        marks[id], count = own.progress[id] or "", count + 1
    end
    for id in pairs(own.keptOpen) do keptOpen[#keptOpen + 1] = id end
    for id, status in pairs(own.history[known + 1] and own.history[known + 1].was or guide.NONE) do
        undo[id] = status or ""
    end
    return { count = count, marks = marks, keptOpen = keptOpen, undo = undo }
end

-- Marks the steps that the game's data prove. With `catchUp`, it marks more of them.
function guide.learnFromGame(follower, catchUp)
    local record, journey = guide.meet(follower)
    if not journey then return {} end
    -- Only in the game, a quest that the guide has skipped by itself returns because the character took it.
    for id, status in pairs(journey.progress) do record.guide.manualSkips[id] = status == "skipped" or nil end
    local isFirst = guide.isNewcomer(record.guide)
    local changes = findChanges(record, function() journey:learn(record, catchUp) end)
    if isFirst then changes.undo = {} end -- the player has not done anything yet
    return changes
end

-- Marks the steps that are too easy for a character of this level.
function guide.catchUpByLevel(follower, level)
    local record, journey = guide.meet(follower)
    if not journey then return {} end
    return findChanges(record, function()
        local plan, count = journey:planLevelCatchUp(level, true)
        for id in pairs(count > 0 and journey.keptOpen or guide.NONE) do journey.keptOpen[id] = nil end
        journey:follow(record, plan)
    end)
end

-- The open steps that are skipped together with this one.
function guide.listSkippedWith(follower, id)
    local _, journey = guide.meet(follower)
    local position = journey and journey.route.positions[id]
    return { steps = position and namesOf(journey, journey:findSkippedWith(position)) or { id } }
end

-- The steps that are reopened together with these, and the steps themselves.
function guide.listReturningWith(follower, ids)
    local _, journey = guide.meet(follower)
    local positions = {}
    for _, id in ipairs(ids) do positions[#positions + 1] = journey and journey.route.positions[id] end
    local steps = positions[1] and namesOf(journey, journey:findReturning(positions)) or {}
    for _, id in ipairs(ids) do
        if not positions[1] or not journey.route.positions[id] then steps[#steps + 1] = id end
    end
    return { steps = steps }
end

local numbers = {}
for number, step in ipairs(guide.guideData().steps) do numbers[step] = number end

-- The numbers of a place and of the step to which it belongs.
local function findOwner(journey, place)
    for _, step in ipairs(place and journey.steps or guide.NONE) do
        for index, location in ipairs(step.locs or guide.NONE) do
            if location == place then return numbers[step], index end
        end
    end
end

-- The steps of the character's route.
function guide.findRoute(follower)
    local record, journey = guide.meet(follower)
    local steps = {}
    for position, step in ipairs(journey and journey.steps or guide.NONE) do
        local text = journey:describeDeed(step, record)
        local stepThere, placeThere = findOwner(journey, journey:findTrainerHere(step, record))
        steps[position] = { number = numbers[step], quests = journey.route.quests[position],
            text = text ~= guide.resolveStepText(step, journey.route.settings) and text or nil,
            stepThere = stepThere, placeThere = placeThere }
    end
    return { steps = steps }
end

-- Where a character begins its route: at the chosen place if it can, else where its race or its quests
-- suggest.
function guide.findStart(follower)
    local settings, record = follower.settings, guide.meet(follower)
    return { start = guide.chooseStart(settings.race, settings.start, record) }
end

-- The highest level that characters on these routes have at each step. They never lose one.
function guide.findReachedLevels(routes)
    local levels = {}
    for _, settings in ipairs(routes) do
        local reached = 1
        for _, step in ipairs(guide.getApplicableSteps(settings)) do
            reached = math.max(reached, step.lvl or 0)
            levels[step.id] = math.max(levels[step.id] or 0, reached)
        end
    end
    return { levels = levels }
end
