-- The route: the guide's steps for one race, class, start and spec, in their order.
local _, guide = ...
local guideData, isId, NONE, firstMatching = guide.guideData, guide.isId, guide.NONE, guide.firstMatching
local readStep = guide.readStep

-- The steps of a route as a linked ring, so that moving a step costs the same over any distance.
local function linkSteps(steps)
    local ring = { following = {}, preceding = {}, byId = {} }
    ring.following[ring], ring.preceding[ring] = ring, ring
    function ring:insertAfter(anchor, step)
        local following = self.following[anchor]
        self.following[anchor], self.preceding[step] = step, anchor
        self.following[step], self.preceding[following] = following, step
    end
    function ring:remove(step)
        local preceding, following = self.preceding[step], self.following[step]
        self.following[preceding], self.preceding[following] = following, preceding
    end
    for _, step in ipairs(steps) do
        ring:insertAfter(ring.preceding[ring], step)
        ring.byId[step.id] = step
    end
    return ring
end

local function listSteps(ring)
    local steps = {}
    local step = ring.following[ring]
    while step ~= ring do
        steps[#steps + 1] = step
        step = ring.following[step]
    end
    return steps
end

-- Moves steps behind their anchors, as the first matching rule of each step says. An anchor that has to move
-- itself is moved first. If rules form a circle, it ends at the step that was already visited.
local function placeAfterAnchors(ring, steps, settings)
    local anchors = {} -- of the steps that were not visited yet
    for _, step in ipairs(steps) do
        local rule = firstMatching(step.after, settings)
        anchors[step] = rule and ring.byId[rule.id]
    end
    for _, first in ipairs(steps) do
        local step, moves = first, {}
        while anchors[step] do
            moves[#moves + 1] = { step = step, anchor = anchors[step] }
            step, anchors[step] = anchors[step], nil
        end
        for index = #moves, 1, -1 do
            local moved, anchor = moves[index].step, moves[index].anchor
            ring:remove(moved)
            ring:insertAfter(anchor == moved and ring.preceding[ring] or anchor, moved)
        end
    end
end

local function placeBeforeAnchors(ring)
    for _, step in ipairs(listSteps(ring)) do
        local anchor = ring.byId[step.before]
        if anchor and anchor ~= step then
            ring:remove(step)
            ring:insertAfter(ring.preceding[anchor], step)
        end
    end
end

local function orderSteps(settings)
    local steps = {}
    for _, step in ipairs(guideData().steps) do
        if guide.matchesAudience(step.aud, settings) then steps[#steps + 1] = step end
    end
    local ring = linkSteps(steps)
    placeAfterAnchors(ring, steps, settings)
    placeBeforeAnchors(ring)
    return listSteps(ring)
end

local function addPosition(index, key, position)
    if not key then return end
    local positions = index[key]
    if not positions then
        index[key] = { position }
    elseif positions[#positions] ~= position then
        positions[#positions + 1] = position
    end
end

-- Lists a step under everything that can change its status, so that an event finds its steps quickly.
local function indexStep(route, position, step)
    local reading = readStep(step)
    for _, quest in ipairs(route.quests[position]) do addPosition(route.byQuest, quest, position) end
    addPosition(route.byTitle, reading.title, position)
    addPosition(route.byTitle, reading.partless, position)
    for _, objective in ipairs(route.objectives[position]) do
        if not isId(objective.qid) then
            local title = guide.normalizeQuestTitle(objective.q)
            addPosition(route.byTitle, title, position)
            addPosition(route.byTitle, guide.stripQuestPartSuffix(title), position)
        end
    end
    if reading.reachLevel or reading.trainLevel or reading.hearthstone then
        route.personal[#route.personal + 1] = position
    end
    for _, source in ipairs(step.from or NONE) do addPosition(route.derived, source, position) end
    if step.track then addPosition(route.derived, step.before, position) end
end

-- For each objective: how many things the route has asked for up to and including it, for the same quest.
local function countWhatIsAsked(route)
    local counts = {}
    for position in ipairs(route.steps) do
        for _, objective in ipairs(route.objectives[position]) do
            local id = objective.qid or 0
            counts[id] = (counts[id] or 0) + #guide.requirementsOf(objective)
            route.asked[objective] = counts[id]
        end
    end
end

-- For each quest, the quests of the route that it opens or excludes.
local function findSuccessors(route)
    for quest in pairs(route.byQuest) do
        for _, id in ipairs(route.closing[quest] or NONE) do addPosition(route.successors, id, quest) end
        for _, either in ipairs(route.before[quest] or NONE) do
            for _, id in ipairs(either) do addPosition(route.successors, id, quest) end
        end
    end
end

-- The lowest level at which a character can do the step and its quests.
function guide.unlockLevel(step)
    local trainLevel = step.cat == "train" and readStep(step).trainLevel or 0
    return math.max(trainLevel, (step.lvl or 0) - 2, step.min or 0)
end

function guide.isLocked(step, level) return level ~= nil and guide.unlockLevel(step) > level end

local function buildRoute(settings)
    local route = { steps = orderSteps(settings), settings = settings, quests = {}, objectives = {},
        positions = {}, byQuest = {}, byTitle = {}, personal = {}, derived = {},
        before = guideData().questsBefore or NONE, closing = guideData().questsClosing or NONE,
        successors = {}, asked = {}, levels = {}, unlocked = {}, deeds = {}, boundaries = {} }
    for position, step in ipairs(route.steps) do
        route.positions[step.id] = position
        route.quests[position], route.objectives[position] = guide.getStepRequiredQuests(step, settings)
        indexStep(route, position, step)
    end
    countWhatIsAsked(route)
    findSuccessors(route)
    -- levels[p]: the level that is needed for the step at position p. unlocked[p]: the lowest one from there
    -- on.
    local lowest = math.huge
    for position = #route.steps, 1, -1 do
        route.levels[position] = guide.unlockLevel(route.steps[position])
        lowest = math.min(lowest, route.levels[position])
        route.unlocked[position] = lowest
    end
    return route
end

-- A route is kept as long as a journey uses it.
local routes = setmetatable({}, { __mode = "v" })

function guide.getRoute(settings)
    local data = guideData()
    local chosen = data and not data.isForOtherGame and guide.kindOfJourney():chooseSettings(settings)
    if not chosen or chosen.race and not guide.isForSide(guide.sideOf(chosen.race, chosen.start)) then
        return nil
    end
    local spec = chosen.class and guide.normalizeSpecForClass(chosen.class, chosen.spec)
    local key = table.concat({ chosen.race or "", chosen.class or "", chosen.start or "", spec or "" }, ":")
    local route = routes[key]
    if not route then
        route = buildRoute { race = chosen.race, class = chosen.class, start = chosen.start, spec = spec }
        routes[key] = route
    end
    return route
end

function guide.getApplicableSteps(settings)
    local route = guide.getRoute(settings)
    return route and route.steps or {}
end
