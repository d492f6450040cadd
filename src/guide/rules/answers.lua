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
        if not guide.getStepStatus(journey.progress, step) then
            if journey:isLeftOut(position) then
                leftOut[#leftOut + 1] = position
            elseif journey:isPutOff(position) then
                waiting[#waiting + 1] = position
            end
        end
    end
    for quest in pairs(journey.quests.active) do
        if journey.forgone[quest] then questsInLog[#questsInLog + 1] = quest end
    end
    table.sort(questsInLog)
    local pending, level = journey:listPending(record), nil
    if not pending[1] and record.level then
        local count, lowest = journey:countLocked(record.level)
        level = count > 0 and lowest or nil
    end
    return { leftOut = namesOf(journey, leftOut), waiting = namesOf(journey, waiting),
        questsInLog = questsInLog, next = namesOf(journey, pending), level = level }
end

-- The step to which a place belongs, and its number there.
local function findOwner(journey, place)
    for _, step in ipairs(place and journey.steps or guide.NONE) do
        for index, location in ipairs(step.locs or guide.NONE) do
            if location == place then return step.id, index end
        end
    end
end

-- The steps whose texts depend on the place where the character is.
function guide.findLocalTexts(follower)
    local record, journey = guide.meet(follower)
    local texts = {}
    for _, step in ipairs(journey and journey.steps or guide.NONE) do
        local text = journey:describeDeed(step, record)
        if text ~= guide.resolveStepText(step, follower.settings) then
            local stepThere, placeThere = findOwner(journey, journey:findTrainerHere(step, record))
            texts[#texts + 1] =
                { step = step.id, text = text, stepThere = stepThere, placeThere = placeThere }
        end
    end
    return { texts = texts }
end
