-- Finds out what a newer guide's steps mean for a character that has followed the former one. Marks belong to
-- step ids, so all other steps keep theirs.
local _, guide = ...
local NONE, any, isTaken, getStepStatus = guide.NONE, guide.any, guide.isTaken, guide.getStepStatus

-- Up to so many levels above a step, a character can still learn from it.
local INSTRUCTIVE = 4
-- Single finished steps far ahead on the route are ignored.
local OPENING, NEAR = 26, 41

-- The position of the last finished step. New steps do not count for the distance: there can be any number of
-- them between two finished ones.
local function findFront(journey, progress)
    local front, last, known = 0, 0, 0
    for position, step in ipairs(journey.steps) do
        local status = getStepStatus(progress, step)
        known = known + (step.new and 0 or 1)
        if not step.new and status and status ~= "deferred" then
            if known <= OPENING or known - last < NEAR then front = position end
            last = known
        end
    end
    return front
end

-- The quests that the newer guide has added to steps that the character has done for other quests, unless the
-- character is too high for them.
local function findGrown(journey, level)
    local added, grown = {}, {}
    for position, step in ipairs(journey.steps) do
        local isSuited = step.new and (step.lvl or 0) + INSTRUCTIVE >= level
        for _, quest in ipairs(isSuited and journey.route.quests[position] or NONE) do
            added[quest] = not isTaken(journey.quests, quest) or nil
        end
    end
    for position, step in ipairs(journey.steps) do
        local quests = journey.route.quests[position]
        local isDone = journey.progress[step.id] == "done" and any(quests, journey.quests, isTaken)
        for _, quest in ipairs(isDone and quests or NONE) do grown[quest] = added[quest] end
    end
    return grown
end

-- The steps that are opened again, with all that follows from their quests.
local function findGrownSteps(journey, level)
    local grown, found = findGrown(journey, level), {}
    if not next(grown) then return found end
    journey:addFollowers(grown)
    for position, step in ipairs(journey.steps) do
        local isOpen = false
        for _, quest in ipairs(journey.route.quests[position]) do
            isOpen = isOpen or grown[quest] and not isTaken(journey.quests, quest)
        end
        found[#found + 1] = isOpen and step.id or nil
    end
    return found
end

local function areAll(quests, set)
    for _, quest in ipairs(quests) do
        if not set[quest] then return false end
    end
    return true
end

-- New steps before the last one that the character has finished are over: nobody goes back for them. New
-- quests stay open as far as the game tells which of them are done. Returns the steps that are opened again,
-- and those that are over.
function guide.judgeNewSteps(follower)
    local _, journey = guide.meet(follower)
    if not journey then return {} end
    local isSeen, progress, passed = follower.live ~= nil, {}, {}
    for id, status in pairs(journey.progress) do progress[id] = status end
    local reopened = isSeen and findGrownSteps(journey, follower.live.level) or {}
    for _, id in ipairs(reopened) do progress[id] = nil end
    -- Whether the game knows a quest from here on, and the quests that are marked as turned in from here on.
    local isTold, turnedIn = false, {}
    for position = findFront(journey, progress), 1, -1 do
        local step, quests = journey.steps[position], journey.route.quests[position]
        local status = getStepStatus(progress, step)
        isTold = isTold or any(quests, journey.quests, isTaken)
        if status == "done" and step.cat == "turn-in" then
            for _, quest in ipairs(quests) do turnedIn[quest] = true end
        end
        -- If the game does not know the last quests, they were done without the companion.
        local doesGameTell = isSeen and quests[1] and (isTold or not next(turnedIn))
        if step.new and not status and not (doesGameTell and not areAll(quests, turnedIn)) then
            progress[step.id], passed[#passed + 1] = "done", step.id
        end
    end
    return { reopened = reopened, passed = passed }
end
