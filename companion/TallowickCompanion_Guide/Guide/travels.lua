-- Leaves out the journeys that lead nowhere.
--
-- The next steps are listed in the route's order. A journey waits until a quest follows that the character
-- can do, because everything before that may be done, skipped or postponed. Then only those journeys are kept
-- that lead from the character's place to the quest. Repairs, inns and flight paths are visited on the way.
local _, guide = ...
local readStep, isWay, isEntrance = guide.readStep, guide.isWay, guide.isEntrance
local Journey = guide.OfficialJourney

local Travels = {}
Travels.__index = Travels

-- Without `isHere`, the character's place is not known. Then it counts as being where the last finished step
-- of the route leads.
function Journey:newTravels(isHere)
    return setmetatable({ journey = self, steps = self.steps, quests = self.route.quests, isHere = isHere,
        stays = {}, listed = {}, waiting = {} }, Travels)
end

function Travels:isDue(position)
    return not self.journey.statuses[position] and not self.journey:isPutOff(position)
end

function Travels:hasQuests(position) return self.quests[position][1] ~= nil end

-- Whether a step is worth a journey.
function Journey:isDeed(position)
    local deeds = self.route.deeds
    if deeds[position] == nil then
        local step = self.steps[position]
        deeds[position] = self.route.quests[position][1] ~= nil or isEntrance(step)
            or readStep(step).reachLevel ~= nil
    end
    return deeds[position]
end

-- The last place of a ship's journey is where it lands.
local function zoneOf(way) return way.locs and way.locs[#way.locs].z or "" end

function Travels:findLastZone()
    for position = #self.steps, 1, -1 do
        local zone = self.journey.statuses[position] == "done" and zoneOf(self.steps[position]) or ""
        if zone ~= "" then return zone end
    end
    return ""
end

-- Whether a journey leads to the character's zone.
function Travels:leadsHere(way)
    local zone = zoneOf(self.steps[way])
    local isKnown = self.isHere and guide.place.zone ~= ""
    if not self.zone and not isKnown then self.zone = self:findLastZone() end
    if self.zone then return zone == self.zone end
    return zone ~= "" and self.isHere(zone)
end

-- The position of the next journey, or the one after the route's end.
function Travels:findNextWay(position)
    local route = self.journey.route
    if not route.nextWays then
        route.nextWays = {}
        local following = #route.steps + 1
        for at = #route.steps, 0, -1 do
            route.nextWays[at] = following
            if at > 0 and isWay(route.steps[at]) then following = at end
        end
    end
    return route.nextWays[position]
end

-- Whether nothing is left to do inside a dungeon.
function Travels:isVisited(entrance)
    for position = entrance + 1, #self.steps do
        local step = self.steps[position]
        if step.path == self.steps[entrance].path then
            if isEntrance(step) then break end
            local isInside = step.cat ~= "turn-in" and self:hasQuests(position)
            if isInside and self:isDue(position) then return false end
        end
    end
    return true
end

-- What is left to do between a journey and the next one: "done" if the character has done a quest there,
-- "passed" if all are left out or postponed. A lesson is a reason to go there, and a flight path if the route
-- has no quests there: "visits". Returns false if the journey only leads to the next one.
function Travels:readStay(way)
    local hasQuests, hasVisits, hasLesson, isOpen = false, false, false, false
    for position = way + 1, self:findNextWay(way) - 1 do
        if self:hasQuests(position) then
            if self.journey.statuses[position] == "done" then return "done" end
            hasQuests = true
        elseif self.steps[position].cat ~= "note" then
            hasVisits, isOpen = true, isOpen or self:isDue(position)
            hasLesson = hasLesson or self.steps[position].cat == "train" and self:isDue(position)
        end
    end
    if hasLesson or isOpen and not hasQuests then return "visits" end
    return (hasQuests or hasVisits) and "passed" or false
end

function Travels:findStay(way)
    if self.stays[way] == nil then self.stays[way] = self:readStay(way) end
    return self.stays[way]
end

-- Whether the character has done what there was to do around a shop, an inn or a flight master, and has left.
function Travels:isLeft(position)
    local following, first = self:findNextWay(position), position
    while first > 1 and not isWay(self.steps[first - 1]) do first = first - 1 end
    local hasGone = self.steps[following] ~= nil and self.journey.statuses[following]
    if not hasGone or self.steps[position].cat == "train" then return false end
    local isDone = false
    for other = first, following - 1 do
        if self:hasQuests(other) then
            if self:isDue(other) then return false end
            isDone = isDone or self.journey.statuses[other] == "done"
        end
    end
    return isDone
end

-- Whether a journey, a dungeon's entrance, a shop or alike is over, although nobody has marked it: the
-- character has done the quests there and has gone on, at least to the step `front`. Lessons and flight paths
-- are still worth it.
function Travels:isPast(position, front)
    local step, first = self.steps[position], position
    local isDungeon = isEntrance(step)
    if step.cat == "train" or readStep(step).flightPath then return false end
    if self.journey:isDeed(position) and not isDungeon then return false end
    local following = isDungeon and #self.steps + 1 or self:findNextWay(position)
    if not isDungeon and following >= front then return false end
    while not (isDungeon or isWay(step) or first == 1 or isWay(self.steps[first - 1])) do
        first = first - 1
    end
    local hasQuests, isDone = false, false
    for other = first, following - 1 do
        local isThere = not isDungeon or self.steps[other].path == step.path
        if isDungeon and isThere and other > position and isEntrance(self.steps[other]) then break end
        if isThere and self:hasQuests(other) then
            local status = self.journey.statuses[other]
            if not status or status == "deferred" then return false end
            hasQuests, isDone = true, isDone or status == "done"
        end
    end
    return isDone or not hasQuests and isWay(step) and self:isPast(following, front)
end

-- Whether the character has made a journey before, on the way to the target. That is so if it has done a
-- quest there, or the next journey. If some is left to do there, the character must be where the next one
-- leads, and the one before does not.
function Travels:isOver(way, target)
    local following = self:findNextWay(way)
    if following < target then
        return self.journey.statuses[following] == "done" or self:findStay(way) == "done"
    end
    local before = way - 1
    while before > 0 and not isWay(self.steps[before]) do before = before - 1 end
    return self.steps[following] ~= nil and not self:leadsHere(way) and self:leadsHere(following)
        and not (before > 0 and self:leadsHere(before)) and self:findStay(way) == "done"
end

-- Adds the next open step.
function Travels:add(position, isChosen)
    if isChosen or self.journey:isDeed(position) then
        local isEntry = not self:hasQuests(position) and isEntrance(self.steps[position])
        if isEntry and not isChosen and self:isVisited(position) then return end
        if self.waiting[1] then self:leadTo(position) end
        self.listed[#self.listed + 1] = position
    elseif isWay(self.steps[position]) or not self:isLeft(position) then
        self.waiting[#self.waiting + 1] = position
    end
end

-- The first place on the way to which a journey comes back without need, because everything since then is
-- left out or postponed. The character's own place comes first in the list.
function Travels:findKnown(places, way, stay)
    local known, hasPassed, zone = nil, stay == "passed", zoneOf(self.steps[way])
    for index = #places, 1, -1 do
        local place = places[index]
        local isSame = place.zone == zone or index == 1 and self:leadsHere(way)
        if hasPassed and isSame then known = index end
        if place.stay == "visits" then break end
        hasPassed = hasPassed or place.stay == "passed"
    end
    return known
end

local function cut(list, length)
    for index = #list, length + 1, -1 do list[index] = nil end
end

-- The journeys that lead to the target, with what can be done on the way, and the zone where they end. Each
-- place on the way has the number of steps until the character goes on from there.
function Travels:findWay(target)
    local steps, places, first = {}, { {} }, 0
    for _, position in ipairs(self.waiting) do
        if position >= first and not isWay(self.steps[position]) then
            steps[#steps + 1] = position
        elseif position >= first then
            places[#places].count = #steps
            local following, isOver = self:findNextWay(position), self:isOver(position, target)
            local stay = following < target and self:findStay(position) or nil
            local known = self:findKnown(places, position, stay)
            if isOver then
                steps, places = {}, { {} }
            elseif known then
                cut(steps, places[known].count)
                cut(places, known)
            end
            if isOver or known and stay == "passed" then
                first = following
            else
                steps[#steps + 1] = position
                places[#places + 1] = { zone = zoneOf(self.steps[position]), stay = stay }
            end
        end
    end
    -- The journey on from a place may be over or have to wait. Then nothing is left to do there.
    while places[#places].stay == "passed" do
        cut(places, #places - 1)
        cut(steps, places[#places].count)
    end
    return steps, places[#places].zone
end

-- Lists the journeys that lead to a step, but not the step itself: the character may be too low for it.
function Travels:leadTo(target)
    if not self.waiting[1] then return end
    local steps, zone = self:findWay(target)
    for _, position in ipairs(steps) do self.listed[#self.listed + 1] = position end
    self.zone, self.waiting = zone or self.zone, {}
end

function Travels:isFull() return #self.listed >= 20 end

-- All steps that were listed. Called at the end of the route, or when the list is full. Behind the last quest
-- of the route, no journey leads to places where everything is done or left out.
function Travels:take()
    local listed, count, isIdle = self.listed, #self.listed, false
    if not self:isFull() then self:leadTo(#self.steps + 2) end
    for index = #listed, count + 1, -1 do
        if not isWay(self.steps[listed[index]]) then break end
        local stay = self:findStay(listed[index])
        isIdle = isIdle or stay == "passed" or stay == "done"
        if not isIdle then break end
        listed[index] = nil
    end
    return listed
end
