-- What comes back together with a quest that the player reopens. The desktop has the same rules.
local _, guide = ...
local NONE, Journey = guide.NONE, guide.OfficialJourney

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
