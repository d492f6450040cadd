-- The leveling guide in the game. The desktop writes the guide (TallowickGuideData) and every character's
-- route, progress and notes (TallowickDesktopSync) beside this file; what the player does here goes into
-- the character's record, where the desktop reads it back.
--
-- The file runs from what decides to what acts: reading steps, the route, a character's journey on it, the
-- quests, the rules that advance the journey, and last the window and the game's events.
local core = TallowickCompanionCore
if not core then return end

-- The private table of this add-on: what is used before its place below, and by the tests.
local guide = select(2, ...) or {}

local ask = core.ask
local questLog = C_QuestLog or {}

local function set(words)
    local members = {}
    for word in words:gmatch("%S+") do members[word] = true end
    return members
end

-- Stands for a list that a step lacks.
local NONE = {}

local function lower(text) return type(text) == "string" and text:lower() or "" end

local function isId(value) return type(value) == "number" and value > 0 end

local function plural(count) return count == 1 and "" or "s" end

local function say(text, ...) print("|cFFD4A853Tallowick Guide:|r " .. text:format(...)) end

local function isActive() return core.isModuleActive("guide") end

-- The guide that the desktop wrote; nothing while it has written none.
local function guideData()
    local data = TallowickGuideData
    if type(data) == "table" and type(data.steps) == "table" and data.steps[1] then return data end
end

------------------------------------------------------------------------------------------------------------
-- Classes, specs and audiences

local RACE_CLASSES = {
    tauren = set "druid hunter shaman warrior",
    orc = set "hunter mage rogue shaman warlock warrior",
    troll = set "hunter mage priest rogue shaman warlock warrior",
    undead = set "mage paladin priest rogue warlock warrior",
    skyborne = set "druid hunter mage rogue shaman warrior",
    human = set "hunter mage paladin priest rogue warlock warrior",
    dwarf = set "hunter mage paladin priest rogue shaman warlock warrior",
    nightelf = set "druid hunter mage priest rogue warrior",
    gnome = set "hunter mage priest rogue warlock warrior",
}

local ALLIANCE_RACES = { human = "elwynn", dwarf = "dunmorogh", nightelf = "teldrassil", gnome = "dunmorogh" }
local HORDE_STARTS, ALLIANCE_STARTS = set "tauren durotar", set "elwynn dunmorogh teldrassil"
local MULGORE_RACES = set "tauren skyborne"

local DEFAULT_CLASS_SPECS = { druid = "feral", hunter = "bm", mage = "frost", paladin = "ret",
    priest = "shadow", rogue = "combat", shaman = "enhancement", warlock = "affliction", warrior = "arms" }
local SHIELD_CLASSES = set "paladin warrior"

function guide.normalizeSpecForClass(class, spec)
    class = lower(class)
    if SHIELD_CLASSES[class] and lower(spec) == "prot" then return "prot" end
    return DEFAULT_CLASS_SPECS[class] or ""
end

function guide.getSpecPlan(class, spec)
    local data = guideData()
    local classGuide = data and data.classGuides and data.classGuides[lower(class)]
    if not classGuide or not classGuide.specs then return nil end
    local wanted = guide.normalizeSpecForClass(class, spec)
    for _, plan in ipairs(classGuide.specs) do
        if plan.id == wanted then return plan end
    end
    return classGuide.specs[1]
end

function guide.getSpecTalentForLevel(class, spec, level)
    local plan = guide.getSpecPlan(class, spec)
    if not plan or level < 10 then return nil end
    level = math.min(level, 60)
    for _, bracket in ipairs(plan.talents or NONE) do
        if (bracket.s or 10) <= level and level <= (bracket.e or 60) then return bracket end
    end
end

function guide.getSpecTrainingForLevel(class, spec, level)
    local plan = guide.getSpecPlan(class, spec)
    if plan and level >= 2 then return plan.training and plan.training[level] end
end

local function isStartValid(race, start)
    if type(start) ~= "string" or start == "" then return false end
    -- The skyborne are on both sides.
    return ALLIANCE_RACES[race] ~= nil or HORDE_STARTS[start] == true
        or race == "skyborne" and ALLIANCE_STARTS[start] == true
end

function guide.isRouteReady(settings)
    local classes = settings and RACE_CLASSES[settings.race]
    return classes ~= nil and classes[settings.class] == true and isStartValid(settings.race, settings.start)
end

local function contains(list, value)
    for index = 1, #list do
        if list[index] == value then return true end
    end
    return false
end

-- An audience without a list takes everyone.
local function allows(list, value) return not list or contains(list, value) end

local function legOf(start)
    if start == "tauren" then return "mulgore" end
    return start and start ~= "" and start or "durotar"
end

function guide.matchesAudience(audience, settings)
    if not audience then return true end
    if not settings then return false end
    if audience.anyOf then
        for _, alternative in ipairs(audience.anyOf) do
            if guide.matchesAudience(alternative, settings) then return true end
        end
        return false
    end
    return allows(audience.starts, settings.start)
        and allows(audience.legs, legOf(settings.start))
        and allows(audience.races, settings.race)
        and allows(audience.classes, settings.class)
        and (not audience.specs
            or contains(audience.specs, guide.normalizeSpecForClass(settings.class, settings.spec)))
        and not (audience.exClasses and contains(audience.exClasses, settings.class))
end

-- The sides whose races the guide's audiences name.
local sides

local function noteSides(audience)
    for _, race in ipairs(audience.races or NONE) do
        if race ~= "skyborne" then sides[ALLIANCE_RACES[race] and "alliance" or "horde"] = true end
    end
    for _, alternative in ipairs(audience.anyOf or NONE) do noteSides(alternative) end
end

-- A guide that names only races of the other side would lead a character to its enemies.
local function isForRace(race)
    if not sides then
        sides = {}
        for _, step in ipairs(guideData().steps) do noteSides(step.aud or NONE) end
    end
    if race == "skyborne" then return true end
    if ALLIANCE_RACES[race] then return sides.alliance or not sides.horde end
    return sides.horde or not sides.alliance
end

local function firstMatching(variants, settings)
    for _, variant in ipairs(variants or NONE) do
        if guide.matchesAudience(variant.aud, settings) then return variant end
    end
end

------------------------------------------------------------------------------------------------------------
-- Reading a step

local straighten, dropArticle, readStep, requirementsOf
do
    local function trim(text) return (text:match("^%s*(.-)%s*$")) end

    function straighten(text) return (text:gsub("\226\128[\152\153]", "'")) end

    function guide.normalizeQuestTitle(title)
        local text = straighten(title or ""):gsub(" \226\128\148 .*", ""):lower()
        return trim((text:gsub("%.+$", ""):gsub("%s+", " ")))
    end

    function guide.stripQuestPartSuffix(title) return (title:gsub("%s+%(%d+/%d+%)$", "")) end

    local TITLE_MARKERS = {
        accept = { start = "accept ", endings = { " from ", " by ", " at ", " on the ", " in ", " (" } },
        ["turn-in"] = { start = "turn in ", endings = { " to ", " at ", " in ", " for ", " (" } },
    }

    -- The first place of `ending`; a part such as " (1/2)" belongs to the title and ends nothing.
    local function findEnding(text, ending)
        local at = text:find(ending, 1, true)
        while at and text:find("^ %(%d+/%d+", at) do at = text:find(ending, at + 1, true) end
        return at
    end

    function guide.extractStepQuestTitle(step)
        local markers = TITLE_MARKERS[step.cat == "turnin" and "turn-in" or step.cat]
        if not markers then return nil end
        local text = straighten(lower(step.txt))
        local _, last = text:find(markers.start, 1, true)
        if not last then return nil end

        text = text:sub(last + 1)
        local stop
        for _, ending in ipairs(markers.endings) do
            local at = findEnding(text, ending)
            if at and (not stop or at < stop) then stop = at end
        end
        stop = stop or text:find(".", 1, true)
        local title = guide.normalizeQuestTitle(stop and text:sub(1, stop - 1) or text)
        if title ~= "" then return title end
    end

    local function levelAfter(text, marker, lowest)
        local level = tonumber(text:match(marker .. "(%d+)"))
        if level and level >= lowest and level <= 60 then return level end
    end

    local DESTINATION_MARKERS = { "return to ", "back to ", "directly to ", "pass to ", "zeppelin to ",
        "travel into ", "travel to ", "fly to ", "teleport: " }

    -- Steps and the game's map differ in whether a place has its article: "The Crossroads".
    function dropArticle(place) return (place:gsub("^the ", "")) end

    -- The place that a travel step leads to, in lower case and without its article.
    function guide.getTravelDestination(step)
        local text = straighten(lower(step.txt))
        for _, marker in ipairs(DESTINATION_MARKERS) do
            local _, last = text:find(marker, 1, true)
            if last then
                local place = dropArticle(text:match("^[^.,;(]*", last + 1)):gsub("%s+and%s.*", "")
                place = trim(place)
                return #place >= 3 and place or nil
            end
        end
    end

    local readings = {}

    -- What a step's texts say, read once a session: the rules ask for it again and again.
    function readStep(step)
        local reading = readings[step]
        if reading then return reading end
        local text = lower(step.txt)
        reading = {
            category = step.cat == "turnin" and "turn-in" or step.cat,
            title = guide.extractStepQuestTitle(step),
            flightPath = text:find("flight path", 1, true) ~= nil,
        }
        reading.partless = reading.title and guide.stripQuestPartSuffix(reading.title)
        if text:find("level ", 1, true) then
            reading.reachLevel = levelAfter(text, "reach level ", 2)
            reading.trainLevel = levelAfter(text, "train level ", 1)
        end
        if step.cat == "train" and not reading.trainLevel then
            reading.trainLevel = levelAfter(lower(step.sec), "level ", 1)
        end
        local inn = text:match("set your hearthstone to ([^.,;]*)")
        if inn and trim(inn) ~= "" then reading.hearthstone = trim(inn) end
        readings[step] = reading
        return reading
    end

    function guide.resolveStepText(step, settings)
        if guide.isRouteReady(settings) then
            for _, variant in ipairs(step.vars or NONE) do
                if variant.txt and guide.matchesAudience(variant.aud, settings) then return variant.txt end
            end
        end
        return step.txt or ""
    end

    function requirementsOf(objective) return objective.req or objective.reqs or NONE end

    -- The objectives that decide a step: those for this audience that it does more than advance.
    local function decidingObjectives(step, settings)
        if not step.objs then return NONE end
        local deciding = {}
        for _, objective in ipairs(step.objs) do
            if objective.act ~= "progress" and guide.matchesAudience(objective.aud, settings) then
                deciding[#deciding + 1] = objective
            end
        end
        return deciding
    end

    -- Whether an objectives step only advances a quest on the way to something else.
    local function isOnlyAdvanced(step, quest, settings)
        local isAdvanced = false
        for _, objective in ipairs(step.cat == "objectives" and step.objs or NONE) do
            if objective.qid == quest and guide.matchesAudience(objective.aud, settings) then
                if objective.act ~= "progress" then return false end
                isAdvanced = true
            end
        end
        return isAdvanced
    end

    -- The quests that decide a step, and the objectives that do.
    function guide.getStepRequiredQuests(step, settings)
        local quests, deciding = {}, decidingObjectives(step, settings)
        for _, quest in ipairs(step.qids or NONE) do
            if isId(quest) and not isOnlyAdvanced(step, quest, settings) and not contains(quests, quest) then
                quests[#quests + 1] = quest
            end
        end
        for _, objective in ipairs(deciding) do
            if isId(objective.qid) and not contains(quests, objective.qid) then
                quests[#quests + 1] = objective.qid
            end
        end
        return quests, deciding
    end
end

------------------------------------------------------------------------------------------------------------
-- The route

local lockLevel, getRoute
do
    -- Steps in a ring that begins and ends at the ring itself: a step moves at the same cost wherever it
    -- goes.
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

    -- Moves steps behind the anchors that their first matching rule names. An anchor that moves itself goes
    -- first; a step that is already on its way ends a circle of rules.
    local function placeAfterAnchors(ring, steps, settings)
        local anchors, placed = {}, {}
        for _, step in ipairs(steps) do
            local rule = firstMatching(step.after, settings)
            anchors[step] = rule and ring.byId[rule.id]
        end
        local function place(step)
            local anchor = anchors[step]
            if not anchor or placed[step] then return end
            placed[step] = true
            place(anchor)
            ring:remove(step)
            ring:insertAfter(anchor == step and ring.preceding[ring] or anchor, step)
        end
        for _, step in ipairs(steps) do place(step) end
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

    -- Files a step under everything that can change its status, so that an event finds its steps at once.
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

    -- A turn-in followed by an accept step of the same section is a chain: the second quest needs the first.
    local function findChains(route)
        for position = 1, #route.steps - 1 do
            local step, following = route.steps[position], route.steps[position + 1]
            local given, taken = route.quests[position], route.quests[position + 1]
            if readStep(step).category == "turn-in" and readStep(following).category == "accept"
                and step.sec == following.sec and #given == 1 and #taken == 1 and given[1] ~= taken[1] then
                route.prerequisites[taken[1]] = given[1]
            end
        end
    end

    -- The quests of the route that are offered only when another one is done.
    local function findSuccessors(route)
        for quest in pairs(route.byQuest) do
            for _, either in ipairs(route.before[quest] or NONE) do
                for _, id in ipairs(either) do addPosition(route.successors, id, quest) end
            end
        end
    end

    -- The level of a step that is too early for a character; nothing when it is not.
    function lockLevel(step, level)
        local trainLevel = step.cat == "train" and readStep(step).trainLevel
        if not level then return nil end
        if trainLevel and trainLevel > level then return trainLevel end
        if (step.lvl or 0) > level + 2 then return step.lvl end
    end

    -- The lowest level at which lockLevel gives nothing.
    local function unlockLevel(step)
        local trainLevel = step.cat == "train" and readStep(step).trainLevel or 0
        return math.max(trainLevel, (step.lvl or 0) - 2)
    end

    local function buildRoute(settings)
        local route = { steps = orderSteps(settings), settings = settings, quests = {}, objectives = {},
            positions = {}, byQuest = {}, byTitle = {}, personal = {}, derived = {}, prerequisites = {},
            before = guideData().questsBefore or NONE, successors = {}, unlocked = {}, boundaries = {} }
        for position, step in ipairs(route.steps) do
            route.positions[step.id] = position
            route.quests[position], route.objectives[position] = guide.getStepRequiredQuests(step, settings)
            indexStep(route, position, step)
        end
        findChains(route)
        findSuccessors(route)
        -- unlocked[p]: the lowest level that unlocks anything from position p on.
        local lowest = math.huge
        for position = #route.steps, 1, -1 do
            lowest = math.min(lowest, unlockLevel(route.steps[position]))
            route.unlocked[position] = lowest
        end
        return route
    end

    -- Routes live as long as a journey on them.
    local routes = setmetatable({}, { __mode = "v" })

    function getRoute(settings)
        if not guideData() or not guide.isRouteReady(settings) or not isForRace(settings.race) then
            return nil
        end
        local spec = guide.normalizeSpecForClass(settings.class, settings.spec)
        local key = settings.race .. ":" .. settings.class .. ":" .. settings.start .. ":" .. spec
        local route = routes[key]
        if not route then
            route = buildRoute { race = settings.race, class = settings.class, start = settings.start,
                spec = spec }
            routes[key] = route
        end
        return route
    end

    function guide.getApplicableSteps(settings)
        local route = getRoute(settings)
        return route and route.steps or {}
    end
end

------------------------------------------------------------------------------------------------------------
-- Quests

-- What a character has done and has in its log: `active` maps a quest id to { id, complete, lines, title },
-- `byTitle` a title to the same, and `turnedInTitles` one to the id of a quest of this session.
local function newQuests(record)
    return { completed = core.completedQuestsOf(record), active = {}, byTitle = {}, turnedInTitles = {} }
end

-- The record of the character that plays, and its quests as the game tells them.
local me, live
local reachedLevel = 0

local function findMe()
    me = core.ensureCharacterRecord() or me
    live = live or me and newQuests(me)
    -- The game tells a new level in the event first.
    if me and (me.level or 0) < reachedLevel then me.level = reachedLevel end
    return me
end

-- Another character's quests are those it had when it was last played.
local savedQuests = setmetatable({}, { __mode = "k" })

local function questsOf(record)
    if record == me then return live end
    if not savedQuests[record] then
        local quests = newQuests(record)
        for id, quest in pairs(record.quests.active or NONE) do
            local isComplete = type(quest) == "table" and quest.complete == true
            quests.active[tonumber(id) or 0] = { complete = isComplete, lines = {} }
        end
        savedQuests[record] = quests
    end
    return savedQuests[record]
end

-- A text such as "Wolves slain: 8/8" tells that an objective is met.
local function showsFulfilledCount(text)
    for got, needed in text:gmatch("(%d+)%s*/%s*(%d+)") do
        got, needed = tonumber(got), tonumber(needed)
        if needed > 0 then return got >= needed end
    end
    return false
end

local STOP_WORDS = set [[kill loot collect gather find from near around inside outside north south east west
    northern southern eastern western during first loop with then into their your]]

-- The words of a requirement that can be found again in the quest log, without their plural endings.
local function findKeywords(text)
    local keywords = {}
    for word in text:gmatch("%a+") do
        local stem = word:gsub("es$", ""):gsub("s$", "")
        if #stem >= 4 and not STOP_WORDS[word] and not STOP_WORDS[stem] then
            keywords[#keywords + 1] = stem
        end
    end
    return keywords
end

-- Whether the objective lines with one of the keywords are met; nothing when no line has any.
local function areLinesDone(lines, keywords)
    local found, done = false, false
    for _, line in ipairs(lines) do
        local text = line.text:lower()
        for _, keyword in ipairs(keywords) do
            if text:find(keyword, 1, true) then
                found, done = true, done or line.done
                break
            end
        end
    end
    if found then return done end
end

function guide.isPartialObjectiveSatisfied(objective, quest)
    if not quest then return false end
    if quest.complete then return true end
    local satisfied = false
    for _, requirement in ipairs(requirementsOf(objective)) do
        local text = straighten(requirement:lower()):gsub("'", "") .. " and "
        for part in text:gmatch("(.-) and ") do
            local done = areLinesDone(quest.lines, findKeywords(part))
            if done == false then return false end
            satisfied = satisfied or done == true
        end
    end
    return satisfied
end

------------------------------------------------------------------------------------------------------------
-- A journey: the route with one character's statuses on it

local STATUSES = set "done skipped deferred"
local FINISHED = set "done skipped"

function guide.getStepStatus(progress, step)
    local own = progress[step.id]
    if STATUSES[own] then return own end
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

local Journey = {}
Journey.__index = Journey

local journeys = setmetatable({}, { __mode = "k" })

-- Puts a step on the list of those to judge again.
function Journey:touch(position)
    if self.touched[position] then return end
    self.touched[position] = true
    self.waiting = self.waiting + 1
    self.queue[self.waiting] = position
end

function Journey:touchAll(positions)
    for _, position in ipairs(positions or NONE) do self:touch(position) end
end

-- Open steps, neither done nor skipped, are chained: nobody walks over the finished ones to find the next.
function Journey:open(position)
    local before = position - 1
    while before > 0 and FINISHED[self.statuses[before]] do before = before - 1 end
    local after = self.following[before]
    self.following[before], self.preceding[position] = position, before
    self.following[position], self.preceding[after] = after, position
    self.finished = self.finished - 1
end

-- The closed step still points onward, so that a walk over the chain may close the steps it meets.
function Journey:close(position)
    local before, after = self.preceding[position], self.following[position]
    self.following[before], self.preceding[after] = after, before
    self.finished = self.finished + 1
end

function Journey:update(position)
    local old = self.statuses[position]
    local new = guide.getStepStatus(self.progress, self.steps[position]) or false
    if new == old then return end
    self.statuses[position] = new
    self:touch(position)
    if FINISHED[old] and not FINISHED[new] then self:open(position) end
    if FINISHED[new] and not FINISHED[old] then self:close(position) end
    if old == "skipped" then self:reconsiderSuccessors(position) end
    if new ~= "skipped" then return end
    self.skipped[#self.skipped + 1] = position
    self:leaveOutQuests(position)
end

-- The one place that writes a step's status, and with it the statuses that others derive from it.
function Journey:set(position, status)
    local id = self.steps[position].id
    self.progress[id] = status
    self:update(position)
    for _, derived in ipairs(self.route.derived[id] or NONE) do self:update(derived) end
end

local function startJourney(record, route)
    local journey = setmetatable({ route = route, steps = route.steps, progress = record.guide.progress,
        quests = questsOf(record), statuses = {}, following = {}, preceding = {}, finished = 0,
        touched = {}, queue = {}, waiting = 0, skipped = {}, verified = {}, lastVerified = 0 }, Journey)
    local length = #route.steps
    for position = 0, length + 1 do
        journey.following[position], journey.preceding[position] = position + 1, position - 1
        journey.statuses[position] = false
    end
    for position = 1, length do
        journey:touch(position)
        journey:update(position)
    end
    return journey
end

-- The journey of a character, begun anew when its route or its whole progress was replaced.
local function getJourney(record)
    local route = getRoute(record.guide.settings)
    if not route or not route.steps[1] then return nil end
    local journey = journeys[record]
    if not journey or journey.route ~= route or journey.progress ~= record.guide.progress then
        journey = startJourney(record, route)
        journeys[record] = journey
    end
    return journey
end

local function nextOpenStep(journey, position)
    local following = journey.following[position]
    if journey.steps[following] then return following, journey.statuses[following] end
end

function Journey:openSteps() return nextOpenStep, self, 0 end

function Journey:firstPending()
    for position, status in self:openSteps() do
        if not status then return position end
    end
end

function Journey:trainingAt(level)
    local settings = self.route.settings
    return level and guide.getSpecTrainingForLevel(settings.class, settings.spec, level)
end

function Journey:skipsTraining(level)
    local training = self:trainingAt(level)
    return training ~= nil and training.p == "skip-visit"
end

local function markChanged(record) record.guide.updatedAt = time() end

------------------------------------------------------------------------------------------------------------
-- Manual changes and their undo

local function copyTable(original)
    local copy = {}
    for key, value in pairs(original) do copy[key] = value end
    return copy
end

local function trimHistory(history)
    while #history > core.HISTORY_LIMIT do table.remove(history, 1) end
end

function guide.pushGuideUndo(record)
    local history = record.guide.history
    history[#history + 1] = copyTable(record.guide.progress)
    trimHistory(history)
end

-- What the player skips stays skipped; what the guide skips by itself may come back.
local function setManually(record, stepId, status)
    local journey = getJourney(record)
    core.ensureTable(record.guide, "manualSkips")[stepId] = status == "skipped" or nil
    journey:set(journey.route.positions[stepId], status)
end

function guide.setGuideStepManual(record, stepId, status)
    guide.pushGuideUndo(record)
    setManually(record, stepId, status)
    markChanged(record)
    guide.refreshGuideHUD()
end

-- What the player takes back stays so: the guide does not catch up by itself again before the next level.
function guide.undoGuideStepManual(record)
    local snapshot = table.remove(record.guide.history)
    if not snapshot then return end
    record.guide.progress, record.guide.declinedLevel = snapshot, record.level
    markChanged(record)
    guide.refreshGuideHUD()
end

------------------------------------------------------------------------------------------------------------
-- Route settings

-- The character's quests vote for the region that it began in. The skyborne are on both sides.
local function voteForStart(race, quests)
    if not isForRace "orc" then return "elwynn" end
    local mulgore, durotar = 0, 0
    for _, step in ipairs(guideData().steps) do
        local quest = step.qids and step.qids[1]
        local legs = step.aud and step.aud.legs
        if quest and legs and (quests.completed.known[quest] or quests.active[quest]) then
            if contains(legs, "mulgore") then
                mulgore = mulgore + 1
            elseif contains(legs, "durotar") then
                durotar = durotar + 1
            end
        end
    end
    if mulgore == durotar then return MULGORE_RACES[race] and "tauren" or "durotar" end
    return mulgore > durotar and "tauren" or "durotar"
end

function guide.inferRouteSettingsIfNeeded(record)
    if not guideData() then return end
    local settings = record.guide.settings or {}
    -- Nobody of the Alliance begins in the Horde's regions, though such a start was given to some.
    if ALLIANCE_RACES[settings.race] and HORDE_STARTS[settings.start] then settings.start = "" end
    if guide.isRouteReady(settings) then
        settings.spec = guide.normalizeSpecForClass(settings.class, settings.spec)
        return
    end

    local class = lower(settings.class)
    if class == "" then class = lower(record.class) end
    local race = RACE_CLASSES[settings.race] and settings.race or record.raceKey
        or class == "paladin" and "undead" or ""
    if not RACE_CLASSES[race] or not RACE_CLASSES[race][class] or not isForRace(race) then return end

    local start = isStartValid(race, settings.start) and settings.start or ALLIANCE_RACES[race]
        or voteForStart(race, questsOf(record))
    record.guide.settings = { race = race, class = class, start = start,
        spec = guide.normalizeSpecForClass(class, settings.spec) }
    markChanged(record)
end

------------------------------------------------------------------------------------------------------------
-- What the quests and the character itself prove about a step

local function isCompleted(quests, id) return quests.completed.known[id] == true end
local function isLogged(quests, id) return quests.active[id] ~= nil end
local function isTaken(quests, id) return isCompleted(quests, id) or isLogged(quests, id) end
local function isFulfilled(quests, id)
    return isCompleted(quests, id) or isLogged(quests, id) and quests.active[id].complete
end

local function all(required, quests, test)
    for _, id in ipairs(required) do
        if not test(quests, id) then return false end
    end
    return required[1] ~= nil
end

local function any(required, quests, test)
    for _, id in ipairs(required) do
        if test(quests, id) then return true end
    end
    return false
end

-- Looks a title up, also without its part such as "(1/2)".
local function findTitle(titles, title)
    return title and (titles[title] or titles[guide.stripQuestPartSuffix(title)])
end

local function isObjectiveMet(objective, quests)
    local id = objective.qid
    if not isId(id) then
        local title = guide.normalizeQuestTitle(objective.q)
        local quest = findTitle(quests.byTitle, title)
        return quest and quest.complete or findTitle(quests.turnedInTitles, title)
    end
    if isCompleted(quests, id) then return true end
    if objective.act == "start" then return isLogged(quests, id) end
    if objective.act == "partial" then
        return guide.isPartialObjectiveSatisfied(objective, quests.active[id])
    end
    return isFulfilled(quests, id)
end

local function areObjectivesMet(required, objectives, quests)
    if not objectives[1] then return all(required, quests, isFulfilled) end
    for _, objective in ipairs(objectives) do
        local isWanted = not isId(objective.qid) or contains(required, objective.qid)
        if isWanted and not isObjectiveMet(objective, quests) then return false end
    end
    return true
end

-- Whether the character does without a quest: because the step to take it, which lies before a position, is
-- skipped, or because it is offered only to those who have done another such quest. Nothing for a quest that
-- the route has not met there.
function Journey:isForgone(quest, position)
    local first = (self.route.byQuest[quest] or NONE)[1]
    if isTaken(self.quests, quest) then return false end
    if not first or first > position then return nil end
    if first < position and self.statuses[first] == "skipped" then return true end
    for _, either in ipairs(self.route.before[quest] or NONE) do
        local isBarred, isOpen = false, false
        for _, id in ipairs(either) do
            local isForgone = self:isForgone(id, first)
            isBarred, isOpen = isBarred or isForgone == true, isOpen or isForgone == false
        end
        if isBarred and not isOpen then return true end
    end
    return false
end

-- The quests that decide a step, but for those that the character does without.
function Journey:wantedQuests(position)
    local wanted = {}
    for _, quest in ipairs(self.route.quests[position]) do
        if not self:isForgone(quest, position) then wanted[#wanted + 1] = quest end
    end
    return wanted
end

function Journey:isLeftOut(position)
    return self.route.quests[position][1] ~= nil and self:wantedQuests(position)[1] == nil
end

-- Whoever does not take a quest is not asked to do it and to turn it in either, nor to take what follows it.
function Journey:leaveOut(quest)
    for _, position in ipairs(self.route.byQuest[quest]) do
        local isOpen = not guide.getStepStatus(self.progress, self.steps[position])
        if isOpen and self:isLeftOut(position) then
            self:set(position, "skipped")
            self.hasLeftOut = true
        else
            self:touch(position)
        end
    end
    if isTaken(self.quests, quest) then return end
    for _, successor in ipairs(self.route.successors[quest] or NONE) do self:leaveOut(successor) end
end

-- What follows a quest that is taken after all may come back.
function Journey:reconsiderSuccessors(position)
    for _, quest in ipairs(self.route.quests[position]) do
        for _, successor in ipairs(self.route.successors[quest] or NONE) do
            for _, later in ipairs(self.route.byQuest[successor]) do
                if self.statuses[later] == "skipped" then self.skipped[#self.skipped + 1] = later end
            end
        end
    end
end

function Journey:leaveOutQuests(position)
    for _, quest in ipairs(self.route.quests[position]) do self:leaveOut(quest) end
end

-- Whether the guide has skipped a step of a quest that is in the log now.
function Journey:isTakenAfterAll(position, record)
    local manual, id = record.guide.manualSkips or NONE, self.steps[position].id
    return self.progress[id] == "skipped" and not manual[id]
        and any(self.route.quests[position], self.quests, isLogged)
end

-- Whether a quest that has the step's title is the step's. Quests that follow one another often share their
-- title: a step that has quest ids takes only one that the route knows by no id.
function Journey:isMeant(position, id)
    return id ~= nil and (not self.route.quests[position][1] or not self.route.byQuest[id])
end

-- Whether the character's quests prove that a step is done.
function Journey:isProved(position)
    local required, quests = self:wantedQuests(position), self.quests
    local reading = readStep(self.steps[position])
    if all(required, quests, isCompleted) then return true end
    local isTurnedIn = self:isMeant(position, findTitle(quests.turnedInTitles, reading.title))
    if reading.category == "accept" then
        local logged = findTitle(quests.byTitle, reading.title)
        return all(required, quests, isTaken) or isTurnedIn or self:isMeant(position, logged and logged.id)
    end
    if reading.category == "turn-in" then return isTurnedIn end
    return reading.category == "objectives" and required[1]
        and areObjectivesMet(required, self.route.objectives[position], quests)
end

-- The status that level and hearthstone give to a step without quests.
function Journey:findPersonalStatus(position, record)
    if self.route.quests[position][1] then return nil end
    local reading, level = readStep(self.steps[position]), record.level or 1
    if reading.category == "train" then
        local due = reading.trainLevel and reading.trainLevel <= level
        return due and self:skipsTraining(reading.trainLevel) and "skipped" or nil
    end
    if reading.category == "accept" or reading.category == "turn-in" then return nil end
    if reading.reachLevel and reading.reachLevel <= level then return "done" end
    if reading.hearthstone and lower(record.bindLocation):find(reading.hearthstone, 1, true) then
        return "done"
    end
end

function Journey:judge(position, record)
    if self:isTakenAfterAll(position, record) then
        self:set(position, nil)
        markChanged(record)
    end
    local status = self.statuses[position]
    local passedOver = status == "skipped" or status == "deferred"
    local proved = not passedOver and self:isProved(position)
    -- Optional paths say nothing about how far the character is.
    self.verified[position] = proved and not self.steps[position].path or nil
    if self.verified[position] and position > self.lastVerified then self.lastVerified = position end
    if status then return 0 end

    local new = proved and "done" or self:isLeftOut(position) and "skipped"
        or self:findPersonalStatus(position, record)
    if not new then return 0 end
    self:set(position, new)
    return 1
end

-- Judges the steps that something has touched since the last time; an event touches a handful.
function Journey:judgeTouched(record)
    local changed, index = 0, 0
    while index < self.waiting do
        index = index + 1
        local position = self.queue[index]
        changed = changed + self:judge(position, record)
        self.touched[position] = nil
    end
    self.waiting = 0
    return changed
end

------------------------------------------------------------------------------------------------------------
-- Catching up with a character that plays without the guide

local function hasVerifiedNeighbour(verified, position)
    for distance = 1, 40 do
        if verified[position - distance] or verified[position + distance] then return true end
    end
    return false
end

-- The last step that the quests prove, passing over a proof that stands alone far along the route.
function Journey:findFrontier(level)
    for position = self.lastVerified, 1, -1 do
        if self.verified[position] and (level <= 0 or (self.steps[position].lvl or 0) <= level + 1)
            and (position <= 25 or hasVerifiedNeighbour(self.verified, position)) then
            return position
        end
    end
end

local BRIEF_ACTIONS = set "partial follow start"

function Journey:isBrief(position)
    local objectives = self.route.objectives[position]
    for _, objective in ipairs(objectives) do
        if not BRIEF_ACTIONS[objective.act] then return false end
    end
    return self.steps[position].cat == "objectives" and objectives[1] ~= nil
end

-- What becomes of an open step that the character has left behind.
function Journey:findStatusBehind(position, frontier, level, catchUp)
    local step, required = self.steps[position], self.route.quests[position]
    local earlierSection = step.sec ~= self.steps[frontier].sec
    if not required[1] then
        local ahead = (readStep(step).reachLevel or 0) > level
        return (earlierSection or not ahead) and "done" or nil
    end
    if self:isBrief(position) then return "done" end
    if any(required, self.quests, isLogged) then return nil end
    local distance = frontier - position
    if distance > 25 or catchUp and earlierSection and distance >= 6 then return "skipped" end
end

function Journey:sweepBehindFrontier(level, catchUp)
    local frontier = self:findFrontier(level)
    local changed = 0
    for position, status in self:openSteps() do
        if not frontier or position >= frontier then break end
        local step = self.steps[position]
        -- A note has been read when the character goes on.
        local isRead = step.cat == "note" and not self.route.quests[position][1]
        local isOver = level <= 0 or (step.lvl or 0) < level or isRead
        if not status and not step.path and isOver then
            local new = self:findStatusBehind(position, frontier, level, catchUp)
            if new then
                self:set(position, new)
                changed = changed + 1
            end
        end
    end
    return changed
end

-- The first step of the main route that still suits the level.
function Journey:findBoundary(level)
    local boundaries = self.route.boundaries
    if not boundaries[level] then
        boundaries[level] = #self.steps + 1
        for position, step in ipairs(self.steps) do
            if not step.path and (step.lvl or 1) >= math.max(1, level - 1) then
                boundaries[level] = position
                break
            end
        end
    end
    return boundaries[level]
end

-- The last trainer visit before the boundary that the character must still make.
function Journey:findEssentialTraining(boundary, level)
    local found
    for position, status in self:openSteps() do
        if position >= boundary then break end
        local step = self.steps[position]
        local trainLevel = step.cat == "train" and readStep(step).trainLevel
        if not status and trainLevel and trainLevel <= level then
            local training = self:trainingAt(trainLevel)
            if training and training.p == "essential" then found = position end
        end
    end
    return found
end

-- Whether the window returns a step to the route that was skipped without the player's doing.
local function isStillDue(step, level)
    if step.cat == "train" and (readStep(step).trainLevel or math.huge) <= level then return false end
    return (step.lvl or 0) >= level
end

function Journey:findOutleveledStatus(position, level)
    local step, required = self.steps[position], self.route.quests[position]
    if all(required, self.quests, isCompleted) then return "done" end
    if any(required, self.quests, isLogged) then return nil end
    if not step.ess then return not isStillDue(step, level) and "skipped" or nil end
    if readStep(step).flightPath and (step.lvl or 1) + 8 < level then return "deferred" end
end

-- What the level catch-up would change, as a map from position to status, and how many steps that is.
function Journey:planLevelCatchUp(level)
    local plan, count = {}, 0
    local first = self:firstPending()
    if level < 3 or not first or level < (self.steps[first].lvl or 1) + 2 then return plan, count end
    local boundary = self:findBoundary(level)
    local training = self:findEssentialTraining(boundary, level)
    for position, status in self:openSteps() do
        if position >= boundary then break end
        if not status and position ~= training then
            plan[position] = self:findOutleveledStatus(position, level)
            if plan[position] then count = count + 1 end
        end
    end
    return plan, count
end

function Journey:follow(record, plan)
    for position, status in pairs(plan) do self:set(position, status) end
    if next(plan) then markChanged(record) end
end

function guide.applyLevelCatchUp(record, level)
    local journey = getJourney(record)
    if not journey then return 0 end
    local plan, count = journey:planLevelCatchUp(level or record.level or 1)
    journey:follow(record, plan)
    return count
end

function Journey:catchUpByItself(record, level, catchUp)
    local first = self:firstPending()
    local isDeclined = level <= (record.guide.declinedLevel or 0) and not catchUp
    if level < 6 or not first or isDeclined then return 0 end
    local firstLevel = self.steps[first].lvl or 1
    if level < firstLevel + (catchUp and 1 or 2) then return 0 end
    local plan, count = self:planLevelCatchUp(level)
    if count == 0 then return 0 end

    if next(record.guide.progress) then guide.pushGuideUndo(record) end
    self:follow(record, plan)
    say("Auto-synced to Level %d — skipped %d outleveled Lv %d–%d step%s (preserved flight paths, "
        .. "class quests & active quests — click Undo to restore).",
        level, count, firstLevel, math.max(firstLevel, level - 1), plural(count))
    return count
end

function guide.applyLiveQuestInference(record, catchUp)
    guide.inferRouteSettingsIfNeeded(record)
    local journey = getJourney(record)
    if not journey then return 0 end
    local hasChanged = journey.level ~= record.level or journey.bindLocation ~= record.bindLocation
    if hasChanged then
        journey.level, journey.bindLocation = record.level, record.bindLocation
        journey:touchAll(journey.route.personal)
    end
    if journey.waiting == 0 and not hasChanged and not catchUp then return 0 end

    local level = record.level or 1
    local changed = journey:judgeTouched(record)
    changed = changed + journey:sweepBehindFrontier(level, catchUp)
    changed = changed + journey:catchUpByItself(record, level, catchUp)
    if changed > 0 or journey.hasLeftOut then markChanged(record) end
    journey.hasLeftOut = false
    return changed
end

------------------------------------------------------------------------------------------------------------
-- What happens in the world

-- Tracks the quests of a step in the game's quest tracker, in place of those tracked now.
function guide.applyStepQuestTracker(step, settings)
    local variant = firstMatching(step.track, settings)
    if not variant or not variant.q then return 0 end
    local newer = questLog.AddQuestWatch ~= nil
    local count = newer and questLog.GetNumQuestWatches or GetNumQuestWatches
    local find = newer and questLog.GetQuestIDForQuestWatchIndex or GetQuestIndexForWatch
    local remove = newer and questLog.RemoveQuestWatch or RemoveQuestWatch
    local add = newer and questLog.AddQuestWatch or AddQuestWatch

    local watched = 0
    ask(function()
        for index = count(), 1, -1 do remove(find(index)) end
        for _, quest in ipairs(variant.q) do
            -- Newer clients watch a quest by its id, older ones by its place in the log.
            local target = newer and questLog.IsOnQuest(quest.id) and quest.id
                or not newer and GetQuestLogIndexByID(quest.id) or 0
            if target > 0 then
                add(target)
                watched = watched + 1
            end
        end
    end)
    return watched
end

-- Where the player is, in lower case; one table for all events.
local place = {}

local function readPlace()
    local zone, subZone, x, y = core.getPlayerMapCoords()
    place.zone, place.subZone, place.x, place.y = lower(zone), lower(subZone), x, y
    return place
end

local function distanceTo(location)
    if not place.x or not location.x or not location.y then return nil end
    if lower(location.z) ~= place.zone then return nil end
    return math.sqrt((location.x - place.x) ^ 2 + (location.y - place.y) ^ 2)
end

local function isInZoneOf(step, settings)
    local known = false
    for _, location in ipairs(step.locs or NONE) do
        if lower(location.z) ~= "" and guide.matchesAudience(location.aud, settings) then
            if lower(location.z) == place.zone then return true end
            known = true
        end
    end
    return place.zone == "" or not known
end

local function isArrived(step, settings)
    for _, location in ipairs(step.locs or NONE) do
        local distance = distanceTo(location)
        if distance and distance <= 2.4 and guide.matchesAudience(location.aud, settings) then return true end
    end
    local destination = guide.getTravelDestination(step)
    return destination ~= nil and (destination == dropArticle(place.subZone)
        or destination == dropArticle(place.zone))
end

local TRAINER_TRIGGERS = set "LEARNED_SPELL_IN_TAB LEARNED_SPELL_IN_SKILL_LINE TRAINER_CLOSED"

function Journey:findTrainingStatus(trainLevel, level, trigger)
    if trainLevel and level >= trainLevel then
        if self:skipsTraining(trainLevel) or level >= math.max(12, trainLevel + 2) then return "skipped" end
    end
    local due = not trainLevel or level >= trainLevel
    return due and TRAINER_TRIGGERS[trigger] and "done"
end

-- The status that the player's place and deeds give to the step to do now; the first rule that fits
-- decides.
function Journey:findWorldStatus(position, record, trigger)
    local step, settings = self.steps[position], self.route.settings
    local reading, level = readStep(step), record.level or 1
    local category, hasQuests = reading.category, self.route.quests[position][1] ~= nil
    if step.track and not ask(InCombatLockdown) then
        guide.applyStepQuestTracker(step, settings)
        return "done"
    elseif reading.reachLevel then
        return level >= reading.reachLevel and "done"
    elseif reading.hearthstone then
        local bound = lower(record.bindLocation):find(reading.hearthstone, 1, true)
        return (bound or trigger == "HEARTHSTONE_BOUND") and "done"
    elseif reading.flightPath and (category == "travel" or category == "note") then
        return trigger == "TAXIMAP_OPENED" and isInZoneOf(step, settings) and "done"
    elseif category == "train" then
        return self:findTrainingStatus(reading.trainLevel, level, trigger)
    elseif category == "supplies" then
        return not hasQuests and trigger == "MERCHANT_CLOSED" and "done"
    elseif category == "travel" or category == "objectives" and not hasQuests then
        return isArrived(step, settings) and "done"
    end
end

-- The step that the world moves, and its new status: the first open one, or else the one that the window
-- shows. Another may be best where the player arrives: the step that led there is done all the same.
function Journey:findWorldChange(record, trigger)
    local first = self:firstPending()
    if not first then return nil end
    local status = self:findWorldStatus(first, record, trigger)
    if status then return first, status end
    local shown = self.shown
    if not shown or self.statuses[shown] then shown = self:listPending(record)[1] end
    if not shown or shown == first or self.statuses[shown] then return nil end
    return shown, self:findWorldStatus(shown, record, trigger)
end

-- Advances the route from where the player is and from the event that happened; an event ends one step
-- only.
local function advanceJourney(record, trigger)
    if record.guide.hud.autoSync == false then return 0 end
    guide.inferRouteSettingsIfNeeded(record)
    local journey = getJourney(record)
    if not journey then return 0 end
    readPlace()
    local advanced = 0
    while advanced < 8 do
        local position, status = journey:findWorldChange(record, trigger)
        if not status then break end
        journey:set(position, status)
        advanced, trigger = advanced + 1, nil
    end
    if advanced > 0 then markChanged(record) end
    return advanced
end

function guide.checkActiveStepWorldAutoProgress(trigger)
    local record = findMe()
    local advanced = record and advanceJourney(record, trigger) or 0
    if advanced > 0 then guide.refreshGuideHUD() end
    return advanced
end

------------------------------------------------------------------------------------------------------------
-- The quest log

-- The quests of this session that the game's own lists show late.
local turnedIn, accepted = {}, {}
-- The log as the desktop reads it.
local savedActive = {}
-- The number of the latest reading of the log, and how often something about a quest was new.
local scan, changes = 0, 0

-- Something about a quest is new: the steps that it decides are judged again.
local function touchQuest(id, title)
    changes = changes + 1
    local journey = journeys[me]
    if not journey then return end
    journey:touchAll(journey.route.byQuest[id])
    journey:touchAll(title and journey.route.byTitle[title])
end

local function forgetQuest(id)
    local quest = live.active[id]
    if not quest then return end
    live.active[id], savedActive[tostring(id)] = nil, nil
    if quest.title and live.byTitle[quest.title] == quest then live.byTitle[quest.title] = nil end
    touchQuest(id, quest.title)
end

-- How many of the completed quests the route knows of.
local learnedQuests = 0

-- Other modules learn of completed quests too.
local function learnCompletedQuests()
    local ids = live.completed.ids
    while learnedQuests < #ids do
        learnedQuests = learnedQuests + 1
        forgetQuest(ids[learnedQuests])
        touchQuest(ids[learnedQuests])
    end
end

local function completeQuest(id)
    core.addCompletedQuest(live.completed, id)
    learnCompletedQuests()
end

local function isFlaggedCompleted(id)
    return turnedIn[id] or ask(questLog.IsQuestFlaggedCompleted, id) == true
        or ask(IsQuestFlaggedCompleted, id) == true
end

local function isInLog(id)
    return accepted[id] or ask(questLog.IsOnQuest, id) == true
        or core.numberOr(ask(questLog.GetLogIndexForQuestID, id), 0) > 0
        or core.numberOr(ask(GetQuestLogIndexByID, id), 0) > 0
end

-- Writes an objective line over the one known so far; returns whether it differs.
local function setLine(quest, number, text, finished)
    local line = quest.lines[number]
    if line and line.text == text and line.finished == finished then return false end
    quest.lines[number] = { text = text, finished = finished, done = finished or showsFulfilledCount(text) }
    return true
end

-- The objective lines of a quest: as records, or on older clients from the log's leaderboard.
local function readLines(quest, id, index)
    local count, changed = 0, false
    local objectives = ask(questLog.GetQuestObjectives, id)
    for number = 1, objectives and #objectives or 0 do
        local text = core.textOr(objectives[number].text)
        if text then
            count = count + 1
            changed = setLine(quest, count, text, objectives[number].finished == true) or changed
        end
    end
    if count == 0 and GetQuestLogLeaderBoard then
        index = index or core.numberOr(ask(GetQuestLogIndexByID, id), 0)
        for number = 1, index > 0 and core.numberOr(ask(GetNumQuestLeaderBoards, index), 0) or 0 do
            local text, _, finished = ask(GetQuestLogLeaderBoard, number, index)
            if core.textOr(text) then
                count = count + 1
                changed = setLine(quest, count, text, finished == true or finished == 1) or changed
            end
        end
    end
    for number = #quest.lines, count + 1, -1 do
        quest.lines[number], changed = nil, true
    end
    return changed
end

local function areLinesFinished(lines)
    for _, line in ipairs(lines) do
        if not line.done then return false end
    end
    return lines[1] ~= nil
end

local function joinLines(lines)
    local texts = {}
    for number, line in ipairs(lines) do texts[number] = line.text end
    return table.concat(texts, "; ")
end

-- Brings what is known of a quest in the log up to date. `flag` is the log's own word on its completion.
local function readQuest(id, title, index, flag)
    local quest = live.active[id]
    local changed = not quest
    if not quest then
        quest = { id = id, lines = {}, complete = false }
        live.active[id] = quest
    end
    quest.scan = scan
    if title and title ~= quest.name then
        quest.name, quest.title, changed = title, guide.normalizeQuestTitle(title), true
        if quest.title ~= "" then live.byTitle[quest.title] = quest end
    end
    changed = readLines(quest, id, index) or changed
    local complete = flag == 1 or flag == true or areLinesFinished(quest.lines)
        or ask(questLog.IsComplete or IsQuestComplete, id) == true
    if not changed and complete == quest.complete then return end

    quest.complete = complete
    savedActive[tostring(id)] = { complete = complete, text = core.textOr(joinLines(quest.lines)) }
    touchQuest(id, quest.title)
end

-- Asks the game about one quest that its log did not list.
local function checkQuest(id)
    local quest = live.active[id]
    if isCompleted(live, id) then return end
    if isFlaggedCompleted(id) then
        completeQuest(id)
    elseif isInLog(id) then
        if not quest or quest.scan ~= scan then readQuest(id) end
    elseif quest then
        forgetQuest(id)
    end
end

local function readQuestLog()
    scan = scan + 1
    for index = 1, core.getQuestLogSize() do
        local title, _, isHeader, id, flag = core.getQuestLogEntry(index)
        if not isHeader and isId(id) and not isCompleted(live, id) then readQuest(id, title, index, flag) end
    end
    -- A quest that is not listed is gone, hidden under a folded header, or too new for the list.
    for id, quest in pairs(live.active) do
        if quest.scan ~= scan then checkQuest(id) end
    end
    for id in pairs(accepted) do
        if not live.active[id] then checkQuest(id) end
    end
end

-- Everything that the guide refers to: for moments when the player waits anyway.
local function checkAllQuests()
    for id, done in pairs(ask(GetQuestsCompleted) or {}) do
        if done == true and isId(id) then completeQuest(id) end
    end
    for _, id in ipairs(guideData().allQuests or NONE) do checkQuest(id) end
end

local function saveQuests(record)
    local csv = core.joinCompletedQuests(live.completed)
    if record.quests.completedCsv ~= csv or record.quests.active ~= savedActive then
        record.quests = { completedCsv = csv, active = savedActive }
    end
end

local function syncRoute(record, force)
    local catchUp = force or next(record.guide.progress) == nil and live.completed.ids[1] ~= nil
    if not catchUp and record.guide.hud.autoSync == false then
        guide.inferRouteSettingsIfNeeded(record)
        return 0
    end
    return guide.applyLiveQuestInference(record, catchUp) + advanceJourney(record)
end

-- The level, experience and changes of quests that the window shows.
local drawn = {}

-- Reads the quest log and brings the route up to date. An event reads the log alone; everything that the
-- guide refers to is asked at login and when the player wants it.
local function scanQuests(force, everything)
    local record = findMe()
    if not record or not guideData() then return 0 end
    learnCompletedQuests()
    readQuestLog()
    if everything then checkAllQuests() end
    saveQuests(record)
    local changed = syncRoute(record, force)
    local hasAdvanced = drawn.level ~= record.level or drawn.xp ~= record.xp or drawn.changes ~= changes
    if everything or changed > 0 or hasAdvanced then
        guide.refreshGuideHUD()
    else
        guide.refreshDirection()
    end
    return changed
end

function guide.scanQuestsAndSyncGuide(force) return scanQuests(force, true) end

local QUESTS_A_FRAME = 100
local latestCheck = 0

-- Turning in a quest can complete others unseen. The guide's quests are asked again a few a frame, never in
-- combat; a later check takes the place of one that still runs.
local function checkQuestsFrom(first, check)
    if check ~= latestCheck or not live or not isActive() or not guideData() then return end
    local quests = guideData().allQuests or NONE
    local isFighting = core.isInCombat()
    local last = isFighting and first - 1 or math.min(first + QUESTS_A_FRAME - 1, #quests)
    for index = first, last do checkQuest(quests[index]) end
    if last == #quests then return scanQuests() end
    C_Timer.After(isFighting and 2 or 0, function() ask(checkQuestsFrom, last + 1, check) end)
end

local function checkQuestsInBackground()
    latestCheck = latestCheck + 1
    checkQuestsFrom(1, latestCheck)
end

-- Brings the route to where the character is; the undo is kept only when that changes something.
function guide.triggerManualLevelCatchUp()
    local record = guide.getShownCharacter()
    if not record or not guideData() then return end
    local history, before = record.guide.history, copyTable(record.guide.progress)
    history[#history + 1] = before
    local changed = record == me and guide.scanQuestsAndSyncGuide(true) or 0
    changed = changed + guide.applyLevelCatchUp(record)
    if changed == 0 then table.remove(history) end
    trimHistory(history)

    local completed = #questsOf(record).completed.ids
    local where = core.textOr(record.zone) and " in " .. record.zone or ""
    local found = ("Synced Level %d%s (%d completed quest%s detected) — ")
        :format(record.level or 1, where, completed, plural(completed))
    if changed > 0 then
        say("%scaught up %d step%s (flight paths, class quests & active log quests preserved; "
            .. "click Undo to restore).", found, changed, plural(changed))
    else
        say("%syour route is already caught up!", found)
    end
    if record == me then advanceJourney(record) end
    guide.refreshGuideHUD()
end

------------------------------------------------------------------------------------------------------------
-- What the desktop changed

-- The desktop's entry of a character: under its key, or under its bare name when the desktop knows no
-- realm.
local function findDesktopEntry(key, name)
    local characters = type(TallowickDesktopSync) == "table" and TallowickDesktopSync.characters
    if type(characters) ~= "table" then return nil end
    if characters[key] then return characters[key] end
    for entryKey, entry in pairs(characters) do
        local isBareName = not entryKey:find(" - ", 1, true)
        if isBareName and (entryKey:lower() == name:lower() or lower(entry.name) == name:lower()) then
            return entry
        end
    end
end

local function readSettings(given)
    local settings = {}
    for _, key in ipairs { "race", "class", "start", "spec" } do
        settings[key] = tostring(given[key] or "")
    end
    if settings.class ~= "" then
        settings.spec = guide.normalizeSpecForClass(settings.class, settings.spec)
    end
    return settings
end

local function takeEntries(entries, accepts)
    local taken = {}
    for id, value in pairs(entries) do
        if accepts(value) then taken[id] = value end
    end
    return taken
end

-- What was skipped on the desktop was skipped by the player.
local function noteDesktopSkips(own, old)
    local manual = core.ensureTable(own, "manualSkips")
    for id, status in pairs(own.progress) do
        if status == "skipped" and old[id] ~= "skipped" then manual[id] = true end
    end
end

-- Marks belong to the leveling pack that they were made in. The desktop keeps them for it and knows those of
-- the pack that came in its place, also where it was changed while the game still had the former one.
local function dropMarksOfOtherPack(own)
    local data = guideData()
    if not data or not data.pack then return end
    if own.pack and own.pack ~= data.pack then
        own.progress, own.history, own.manualSkips = {}, {}, nil
        own.updatedAt, own.lastDesktopSyncAt = 0, nil
    end
    own.pack = data.pack
end

local merged = {}

-- The newer side wins whole, and what the desktop wrote once is merged once.
function guide.mergeDesktopSyncIfNewer(key, name, record)
    if merged[key] then return end
    merged[key] = true
    local entry, own = findDesktopEntry(key, name), record.guide
    dropMarksOfOtherPack(own)
    local writtenAt = entry and type(entry.updatedAt) == "number" and entry.updatedAt or 0
    local tomorrow = time() + 86400
    if (own.updatedAt or 0) > tomorrow then own.updatedAt = 0 end -- a clock was wrong: nothing would be newer
    if writtenAt <= (own.updatedAt or 0) or writtenAt == own.lastDesktopSyncAt then return end

    if type(entry.settings) == "table" then own.settings = readSettings(entry.settings) end
    if type(entry.progress) == "table" then
        local old = own.progress
        own.progress = takeEntries(entry.progress, function(status) return STATUSES[status] end)
        noteDesktopSkips(own, old)
    end
    if type(entry.stepNotes) == "table" then
        own.stepNotes = takeEntries(entry.stepNotes, core.textOr)
    end
    own.updatedAt, own.lastDesktopSyncAt = writtenAt, writtenAt
end

------------------------------------------------------------------------------------------------------------
-- The window: what it says

-- A Lua file holds 200 local names at most: the window's functions stand in tables.
local describe, window = {}, {}

local GOLD, GREEN, BLUE, VIOLET = "|cFFD4A853", "|cFF42C77A", "|cFF5CAEF5", "|cFFA885F5"
local GREY, PALE, LIGHT, AMBER = "|cFF94A3BC", "|cFFCBD5E1", "|cFFE2E8F0", "|cFFF59E0B"
-- The game's font has few signs besides letters, and no check mark.
local CHECK = "|TInterface\\RaidFrame\\ReadyCheck-Ready:12|t "

local CATEGORY_STYLES = {
    accept = { label = "ACCEPT", colour = "FFDCA847" },
    objectives = { label = "OBJECTIVES", colour = "FFF07352" },
    ["turn-in"] = { label = "TURN IN", colour = "FF42C77A" },
    travel = { label = "TRAVEL", colour = "FF5CAEF5" },
    train = { label = "TRAIN", colour = "FFA885F5" },
    supplies = { label = "SUPPLIES", colour = "FF47C2BD" },
    note = { label = "NOTE", colour = "FF94A3BC" },
}

local CLASS_COLORS_HEX = { WARRIOR = "FFC69B6D", PALADIN = "FFF48CBA", HUNTER = "FFAAD372",
    ROGUE = "FFFFF468", PRIEST = "FFFFFFFF", SHAMAN = "FF0070DD", MAGE = "FF3FC7EB", WARLOCK = "FF8788EE",
    DRUID = "FFFF7C0A" }

local function styleOf(step) return CATEGORY_STYLES[readStep(step).category] or CATEGORY_STYLES.note end

-- The red, green and blue, from 0 to 1, of a colour such as "FFDCA847".
local function splitColour(colour)
    local value = tonumber(colour:sub(3), 16)
    return math.floor(value / 65536) / 255, math.floor(value / 256) % 256 / 255, value % 256 / 255
end

local function classColour(record)
    return "|c" .. (CLASS_COLORS_HEX[(record.class or ""):upper()] or "FFD4A853")
end

local function capitalize(text) return (text:gsub("^%l", string.upper)) end

local function titleOfPath(id)
    for _, path in ipairs(guideData().paths or NONE) do
        if path.id == id then return path.title end
    end
end

-- The settings to show advice for, also while the route is not chosen yet.
local function specPlanOf(record)
    local settings = record.guide.settings or {}
    local class = lower(settings.class) ~= "" and settings.class or record.class
    return guide.getSpecPlan(class, settings.spec), class, settings.spec
end

local function questLogSize()
    if core.isForeverClient() then return 40 end
    return core.getClientTocVersion() >= 20000 and 25 or 20
end

function describe.character(record)
    local settings, parts = record.guide.settings, {}
    if record.level then parts[1] = "Lv " .. record.level end
    if guide.isRouteReady(settings) then
        local plan = specPlanOf(record)
        parts[#parts + 1] = capitalize(settings.race)
        parts[#parts + 1] = plan and plan.short
        parts[#parts + 1] = capitalize(settings.class)
    elseif record.class and record.class ~= "UNKNOWN" then
        parts[#parts + 1] = record.class
    end
    local logged = 0
    for _ in pairs(record.quests.active or {}) do logged = logged + 1 end
    return ("%s%s|r%s %s· %s%s|r"):format(classColour(record), record.name,
        record == me and "" or " " .. GOLD .. "(Alt)|r", GREY, table.concat(parts, " "),
        logged > 0 and (" · %d/%d log"):format(logged, questLogSize()) or "")
end

function describe.addTraining(lines, record, trainLevel)
    local plan, class, spec = specPlanOf(record)
    if not plan or not trainLevel then return end
    local training = guide.getSpecTrainingForLevel(class, spec, trainLevel)
    local who = (plan.short or "Spec") .. " Lv " .. trainLevel
    if training and training.p == "skip-visit" then
        lines[#lines + 1] = AMBER .. who .. ": SKIP TRAINER VISIT — save mount gold!|r"
    elseif training then
        local urgency = training.p == "essential" and GREEN .. "MUST TRAIN" or BLUE .. "TRAIN IF IN TOWN"
        lines[#lines + 1] = urgency .. " (" .. who .. "):|r " .. table.concat(training.tr or {}, ", ")
        if training.sk and training.sk[1] then
            lines[#lines + 1] = GREY .. "Skip (Save Gold): " .. table.concat(training.sk, ", ") .. "|r"
        end
        if training.tip then lines[#lines + 1] = GOLD .. "Build Tip: " .. training.tip .. "|r" end
    end
    local talent = guide.getSpecTalentForLevel(class, spec, trainLevel)
    if talent then
        lines[#lines + 1] = VIOLET .. ("Lv %d Talent:|r %s — %s (%s)")
            :format(trainLevel, talent.tree, talent.t, talent.pts)
    end
end

function describe.addObjectiveLines(lines, quest, indent)
    for _, line in ipairs(quest.lines) do
        lines[#lines + 1] = indent .. (line.done and GREEN .. CHECK or LIGHT .. "• ") .. line.text .. "|r"
    end
end

function describe.objectiveHeader(objective)
    local quest = objective.q or ""
    if objective.act == "progress" then return GREY .. "Along the way (" .. quest .. "):|r" end
    if objective.act == "partial" then return AMBER .. "PARTIAL — " .. quest .. ":|r" end
    return GOLD .. (objective.act or "OBJECTIVE"):upper() .. " — " .. quest .. ":|r"
end

-- What the step asks of its quests, with the counts of the quest log; returns the quests it has shown.
function describe.addObjectives(lines, step, settings, isMine)
    local shown = {}
    for _, objective in ipairs(step.objs or NONE) do
        if guide.matchesAudience(objective.aud, settings) then
            lines[#lines + 1] = describe.objectiveHeader(objective)
            local quest = isMine and live.active[objective.qid or 0]
            if isMine and not isId(objective.qid) then
                quest = findTitle(live.byTitle, guide.normalizeQuestTitle(objective.q))
            end
            if quest and quest.lines[1] then
                describe.addObjectiveLines(lines, quest, "  ")
                shown[quest] = true
            else
                for _, text in ipairs(requirementsOf(objective)) do
                    lines[#lines + 1] = "  " .. PALE .. "• " .. text .. "|r"
                end
            end
        end
    end
    return shown
end

function describe.addRequiredQuests(lines, step, required, shown)
    local category = readStep(step).category
    for _, id in ipairs(required) do
        local quest = live.active[id]
        local isMissing = not isTaken(live, id) and (category == "turn-in" or category == "objectives")
        if isMissing then
            lines[#lines + 1] = AMBER .. "! Quest not currently in your quest log|r"
        elseif quest and not shown[quest] then
            describe.addObjectiveLines(lines, quest, "")
            if quest.complete and not quest.lines[1] then
                lines[#lines + 1] = GREEN .. CHECK .. "Quest complete in log — ready to turn in|r"
            end
        end
    end
end

local SHORTCUTS = {
    { class = "druid", category = "train", level = 10,
        text = "Shortcut: Cast Teleport: Moonglade for your Druid trainer & flight path." },
    { class = "mage", category = "travel", level = 20,
        text = "Shortcut: Use Teleport to reach your capital trainer faster." },
    { class = "shaman", category = "travel", level = 30,
        text = "Shortcut: Astral Recall returns you to your Hearth inn." },
}

function describe.addShortcuts(lines, category, record)
    for _, shortcut in ipairs(SHORTCUTS) do
        if shortcut.class == record.guide.settings.class and shortcut.category == category
            and (record.level or 0) >= shortcut.level then
            lines[#lines + 1] = GREEN .. shortcut.text .. "|r"
        end
    end
    if category == "train" and record.bindLocation and record.bindLocation ~= "" then
        lines[#lines + 1] = GREY .. "Hearthstone set to: " .. record.bindLocation .. "|r"
    end
end

-- Everything that the card says below the text of the step.
function describe.step(journey, position, record)
    local step, settings = journey.steps[position], journey.route.settings
    local reading, lines = readStep(step), {}
    if reading.category == "train" then describe.addTraining(lines, record, reading.trainLevel) end
    local shown = describe.addObjectives(lines, step, settings, record == me)
    if record == me then describe.addRequiredQuests(lines, step, journey:wantedQuests(position), shown) end
    for _, detail in ipairs(step.details or NONE) do lines[#lines + 1] = PALE .. "• " .. detail .. "|r" end
    if step.inc then lines[#lines + 1] = GREY .. "Along the way: " .. step.inc .. "|r" end
    if step.pnote then lines[#lines + 1] = GOLD .. "Tip: " .. step.pnote .. "|r" end
    if record == me then describe.addShortcuts(lines, reading.category, record) end
    return table.concat(lines, "\n")
end

function describe.build(record)
    local plan, class, spec = specPlanOf(record)
    local level = record.level or 1
    local lines = { GOLD .. plan.name .. "|r " .. GREY .. "(" .. (plan.role or "") .. ")|r" }
    local talent = guide.getSpecTalentForLevel(class, spec, math.max(10, level))
    if talent then
        local prefix = level < 10 and "Lv 10 First Talent" or "Lv " .. math.min(level, 60) .. " Talent"
        lines[2] = VIOLET .. ("%s:|r %s — |cFFFFFFFF%s (%s)|r")
            :format(prefix, talent.tree, talent.t, talent.pts)
    end
    -- Trainers have something new at every even level.
    local trainLevel = math.max(2, math.min(60, level + level % 2))
    local training = guide.getSpecTrainingForLevel(class, spec, trainLevel)
    if not training then return table.concat(lines, "\n") end
    if training.p == "skip-visit" then
        lines[#lines + 1] = AMBER
            .. ("Lv %d Skills: SKIP TRAINER VISIT (Save Mount Gold!)|r"):format(trainLevel)
    elseif training.tr and training.tr[1] then
        lines[#lines + 1] = GREEN .. ("Lv %d Train:|r "):format(trainLevel) .. table.concat(training.tr, ", ")
    end
    if training.sk and training.sk[1] then
        lines[#lines + 1] = GREY .. ("Lv %d Skip:|r "):format(trainLevel) .. table.concat(training.sk, ", ")
    end
    return table.concat(lines, "\n")
end

function guide.formatLiveDirection(location)
    local text = (location.n or "Location") .. " — " .. (location.z or "")
    if location.x and location.y then text = text .. (" (%.1f, %.1f)"):format(location.x, location.y) end
    local distance = distanceTo(location)
    if not distance then return text end
    if distance < 1.2 then return GREEN .. "Here|r · " .. text end
    return GOLD .. ("%.1f"):format(distance) .. "|r · " .. text
end

function describe.experience(record, unlockedAt)
    local most, now = core.numberOr(ask(UnitXPMax, "player"), 0), core.numberOr(ask(UnitXP, "player"), 0)
    if record ~= me or not record.level or most <= 0 then return "" end
    local left = math.max(0, most - now)
    local percent = math.floor(left * 100 / most + 0.5)
    if unlockedAt == record.level + 1 then
        return "\n" .. GREY .. ("Stay & grind ~%d XP (%d%% left) in your current zone to limit travel time.")
            :format(left, percent) .. "|r"
    end
    return "\n" .. GREY .. ("~%d XP (%d%%) remaining to Lv %d.|r"):format(left, percent, record.level + 1)
end

function describe.otherSide(race)
    return ("This guide is for the %s. Choose one for your side in Tallowick, under Leveling Packs.")
        :format(ALLIANCE_RACES[race] and "Horde" or "Alliance")
end

-- What to do when nothing on the route is left for this level.
function describe.ending(journey, record)
    local locked, lowest = 0, math.huge
    for position in journey:openSteps() do
        local level = lockLevel(journey.steps[position], record.level)
        if level then locked, lowest = locked + 1, math.min(lowest, level) end
    end
    if locked == 0 then
        return GREEN .. "Route 100% Complete!|r Congratulations on finishing the guide."
    end
    return GOLD .. ("Level to %d|r — next %d guide step%s unlock at Lv %d (grind locally, run a dungeon, "
        .. "or check Later queue).%s"):format(lowest, locked, plural(locked), lowest,
        describe.experience(record, lowest))
end

------------------------------------------------------------------------------------------------------------
-- The window: what comes next

local function isHere(step)
    for _, location in ipairs(step.locs or NONE) do
        if place.zone ~= "" and lower(location.z) == place.zone then return true end
    end
    return false
end

local function isReadyToTurnIn(quests, id) return isLogged(quests, id) and quests.active[id].complete end

-- A quest without objectives is never complete in the log.
local function canTurnIn(quests, id)
    return isReadyToTurnIn(quests, id) or isLogged(quests, id) and not quests.active[id].lines[1]
end

-- Whether the character can do a pending step before those in front of it.
function Journey:canComeFirst(pending, index, level)
    local position = pending[index]
    local step, wanted = self.steps[position], self:wantedQuests(position)
    local category = readStep(step).category
    local test = category == "turn-in" and canTurnIn or category == "objectives" and isTaken
    if test and wanted[1] and not all(wanted, self.quests, test) then return false end
    for before = 1, index - 1 do
        local earlier = self.steps[pending[before]]
        -- Many a quest is offered only when another of the section is turned in.
        local mayBringIt = category == "accept" and readStep(earlier).category == "turn-in"
            and earlier.sec == step.sec
        -- What waits must not be skipped as something that the player left behind.
        local isLost = not earlier.path
            and self:findStatusBehind(pending[before], position, level) == "skipped"
        if mayBringIt or isLost then return false end
    end
    return true
end

-- Whether a quest is offered only when one before it is done.
function Journey:isTooEarly(position)
    local required, quests = self.route.quests[position], self.quests
    local isAccept = readStep(self.steps[position]).category == "accept"
    local before = isAccept and #required == 1 and self.route.prerequisites[required[1]]
    return before and not isCompleted(quests, before) and not isLogged(quests, required[1])
end

function Journey:score(position, level)
    local step, required, quests = self.steps[position], self.route.quests[position], self.quests
    local reading, here = readStep(step), isHere(step)
    local category, score = reading.category, self:isTooEarly(position) and -9999 or -0.05 * position

    if category == "turn-in" and any(required, quests, isReadyToTurnIn) then
        score = score + 100
    elseif category == "objectives" and here and any(required, quests, isLogged) then
        score = score + 65
    elseif here then
        score = score + 40
    end
    if category == "train" and (reading.trainLevel or math.huge) <= level then
        score = score + 35
    elseif category == "accept" and here then
        score = score + 25
    end
    local apart = step.lvl and math.abs(step.lvl - level) or math.huge
    return score + (apart <= 1 and 20 or apart <= 2 and 10 or 0)
end

-- The first step of the route that can be done now, while it takes the player nowhere else: for another zone
-- only a travel step leads.
function Journey:findNextInOrder(pending, level)
    for index, position in ipairs(pending) do
        if not self:isTooEarly(position) and self:canComeFirst(pending, index, level) then
            local step = self.steps[position]
            local isNear = isHere(step) or not step.locs or readStep(step).category == "travel"
            return isNear and index or nil
        end
    end
end

-- Brings the next step to the front: the route's own, or else the best one, when it is clearly better than
-- the first and can be done now.
function Journey:putBestFirst(pending, level)
    local inOrder = self:findNextInOrder(pending, level)
    if inOrder then return table.insert(pending, 1, table.remove(pending, inOrder)) end
    local best, bestScore = 1, self:score(pending[1], level)
    for index = 2, #pending do
        local score = self:score(pending[index], level)
        if score > bestScore + 20 and self:canComeFirst(pending, index, level) then
            best, bestScore = index, score
        end
    end
    table.insert(pending, 1, table.remove(pending, best))
end

-- The next steps that are not too early for the character, at most twenty, with the one to do now in front.
function Journey:listPending(record)
    local pending, level = {}, record.level
    for position in self:openSteps() do
        if #pending == 20 or level and self.route.unlocked[position] > level then break end
        if not lockLevel(self.steps[position], level) then pending[#pending + 1] = position end
    end
    if record == me and pending[2] then self:putBestFirst(pending, level or -math.huge) end
    self.shown = pending[1]
    return pending
end

-- Steps that the guide skipped by itself come back while the character is not above them, unless they are
-- about quests that were left out.
function Journey:returnSkippedSteps(record)
    if record ~= me or not record.level then return end
    local manual = record.guide.manualSkips or {}
    for _, position in ipairs(self.skipped) do
        local step = self.steps[position]
        local isOwn = self.progress[step.id] == "skipped" and not manual[step.id]
        if isOwn and isStillDue(step, record.level) and not self:isLeftOut(position) then
            self:set(position, nil)
            markChanged(record)
        end
    end
    self.skipped = {}
end

------------------------------------------------------------------------------------------------------------
-- The window: its parts

local WIDTH, HEADER_HEIGHT, MARGIN, GAP = 338, 28, 8, 6
local INNER_WIDTH = WIDTH - 2 * MARGIN

-- Background and border of panels and buttons.
local TONES = {
    dark = { { 0.05, 0.06, 0.09, 0.94 }, { 0.83, 0.66, 0.33, 0.55 } },
    panel = { { 0.09, 0.11, 0.15, 0.95 }, { 0.20, 0.24, 0.32, 1 } },
    neutral = { { 0.13, 0.15, 0.20, 1 }, { 0.28, 0.32, 0.41, 1 } },
    gold = { { 0.24, 0.19, 0.09, 1 }, { 0.83, 0.66, 0.33, 0.9 } },
    green = { { 0.07, 0.21, 0.14, 1 }, { 0.26, 0.78, 0.48, 0.8 } },
    indigo = { { 0.14, 0.14, 0.31, 1 }, { 0.49, 0.52, 0.96, 0.8 } },
}

local hud
-- Whose guide the window shows (nothing: the character that plays), which drawer is open, and whether the
-- window still has to take its place on the screen.
local shownCharacter, openDrawer
local isPlaced = false

function guide.getShownCharacter() return shownCharacter or me end

function window.newBox(kind, parent, tone, width, height)
    local box = core.makeBorderedBox(kind, nil, parent, unpack(TONES[tone]))
    box:SetSize(width, height)
    return box
end

function window.setTone(box, tone)
    local background, border = unpack(TONES[tone])
    core.setSolidTex(box.background, unpack(background))
    for _, line in ipairs(box.border) do core.setSolidTex(line, unpack(border)) end
end

function window.newText(parent, font, width, text)
    local label = core.addText(parent, font, text or "")
    if width then label:SetWidth(width) end
    return label
end

function window.newButton(parent, width, label, tone, onClick)
    local button = core.addButton(parent, width, label, function() ask(onClick) end)
    button:SetHeight(18)
    window.setTone(button, tone)
    return button
end

-- A button that reads as a line of text, cut off where it does not fit.
function window.newLine(parent, width, tone, onClick)
    local line = window.newButton(parent, width, "", tone, onClick)
    line.label:SetFontObject("GameFontHighlightSmall")
    line.label:SetWordWrap(false)
    line.label:ClearAllPoints()
    line.label:SetPoint("LEFT", 6, 0)
    line.label:SetWidth(width - 12)
    return line
end

-- Buttons that stand for values, of which one is chosen.
function window.newChoices(parent, width, choose, choices)
    local buttons = {}
    for index, choice in ipairs(choices) do
        local button
        button = window.newButton(parent, width, choice.label, "neutral", function() choose(button.value) end)
        button.value = choice.value
        buttons[index] = button
    end
    return buttons
end

function window.showChosen(buttons, value)
    for _, button in ipairs(buttons) do
        window.setTone(button, button.value == value and "gold" or "neutral")
    end
end

function window.addTooltip(button, title, text)
    button.tip = title
    button:SetScript("OnEnter", function()
        GameTooltip:SetOwner(button, "ANCHOR_BOTTOM")
        GameTooltip:AddLine(button.tip)
        GameTooltip:AddLine(text, 1, 1, 1, true)
        GameTooltip:Show()
    end)
    button:SetScript("OnLeave", function() GameTooltip:Hide() end)
end

-- Puts elements side by side, from a place below the top left of their parent.
function window.layRow(x, y, elements)
    for _, element in ipairs(elements) do
        element:SetPoint("TOPLEFT", x, -y)
        x = x + element:GetWidth() + 4
    end
end

-- Stacks the elements that are shown, from the top of their parent down; returns the height they take.
function window.layColumn(inset, elements)
    local y = inset
    for _, element in ipairs(elements) do
        if element:IsShown() then
            element:ClearAllPoints()
            element:SetPoint("TOPLEFT", inset, -y)
            local isText = element:GetObjectType() == "FontString"
            y = y + (isText and element:GetStringHeight() or element:GetHeight()) + GAP
        end
    end
    return y - GAP + inset
end

function window.toggleDrawer(name)
    return function()
        openDrawer = openDrawer ~= name and name or nil
        guide.refreshGuideHUD()
    end
end

function window.createHeader()
    hud.title = core.addText(hud, "GameFontNormal", "|cFFD4A853TW|r |cFFFFFFFFGuide|r")
    hud.title:SetPoint("TOPLEFT", MARGIN, -8)
    hud.close = window.newButton(hud, 16, "×", "neutral", function()
        me.guide.hud.shown = false
        hud:Hide()
    end)
    hud.collapse = window.newButton(hud, 16, "–", "neutral", function()
        me.guide.hud.collapsed = not me.guide.hud.collapsed
        guide.refreshGuideHUD()
    end)
    hud.sync = window.newButton(hud, 34, "Sync", "green", guide.triggerManualLevelCatchUp)
    hud.route = window.newButton(hud, 38, "Route", "gold", window.toggleDrawer("route"))
    hud.build = window.newButton(hud, 34, "Build", "indigo", window.toggleDrawer("build"))
    local right = 5
    for _, button in ipairs { hud.close, hud.collapse, hud.sync, hud.route, hud.build } do
        button:SetPoint("TOPRIGHT", -right, -5)
        right = right + button:GetWidth() + 3
    end
    window.addTooltip(hud.sync, "Sync & Catch Up to Character", "Scans your completed quests, active quest "
        .. "log, level & zone to jump the guide to where you actually are. Click Undo anytime to revert.")
    window.addTooltip(hud.route, "Route, Spec & Auto-Sync",
        "Switch your starting zone, spec, or toggle automatic quest-log syncing.")

    hud.progress = window.newText(hud, "GameFontHighlightSmall")
    hud.progress:SetPoint("LEFT", hud.title, "RIGHT", 6, 0)
    hud.progress:SetPoint("RIGHT", hud.build, "LEFT", -4, 0)
    hud.progress:SetWordWrap(false)
    hud.bar = hud:CreateTexture(nil, "ARTWORK")
    hud.bar:SetPoint("TOPLEFT", 1, -HEADER_HEIGHT)
    hud.bar:SetHeight(3)
    core.setSolidTex(hud.bar, 0.83, 0.66, 0.33)
end

function window.createCharacterBar()
    local bar = window.newBox("Frame", hud.body, "panel", INNER_WIDTH, 22)
    bar.switch = window.newButton(bar, 74, "", "neutral", window.toggleDrawer("characters"))
    bar.switch:SetPoint("RIGHT", -2, 0)
    bar.text = window.newText(bar, "GameFontHighlightSmall")
    bar.text:SetPoint("LEFT", 6, 0)
    bar.text:SetPoint("RIGHT", bar.switch, "LEFT", -4, 0)
    bar.text:SetWordWrap(false)
    return bar
end

function window.createCharacterDrawer()
    local drawer = window.newBox("Frame", hud.body, "panel", INNER_WIDTH, 0)
    drawer.buttons = {}
    for index = 1, 6 do
        drawer.buttons[index] = window.newLine(drawer, INNER_WIDTH - 8, "neutral", function()
            local record = hud.characters[index]
            shownCharacter, openDrawer = record ~= me and record or nil, nil
            guide.refreshGuideHUD()
        end)
        drawer.buttons[index]:SetPoint("TOPLEFT", 4, -4 - (index - 1) * 21)
    end
    return drawer
end

-- A new choice is saved, and the quests of the character that plays are weighed against its new route.
local function routeChanged(record)
    markChanged(record)
    if record == me then guide.scanQuestsAndSyncGuide() else guide.refreshGuideHUD() end
end

-- Settings for a character that has none: its own race and class, when the guide knows the pair.
local function newSettings(record, start)
    local class = core.textOr(record.class, "warrior"):lower()
    local race = record.raceKey or class == "paladin" and "undead" or "orc"
    if not RACE_CLASSES[race] or not RACE_CLASSES[race][class] then race, class = "orc", "warrior" end
    return { race = race, class = class, start = start or race == "tauren" and "tauren" or "durotar",
        spec = DEFAULT_CLASS_SPECS[class] }
end

local function chooseRace(race)
    local record = guide.getShownCharacter()
    local settings, class = record.guide.settings or {}, lower(record.class)
    if not RACE_CLASSES[race][class] then class = next(RACE_CLASSES[race]) end
    local start = HORDE_STARTS[settings.start] and settings.start
        or MULGORE_RACES[race] and "tauren" or "durotar"
    record.guide.settings = { race = race, class = class, start = start,
        spec = guide.normalizeSpecForClass(class, settings.spec) }
    routeChanged(record)
end

local function chooseStart(start)
    local record = guide.getShownCharacter()
    guide.inferRouteSettingsIfNeeded(record)
    record.guide.settings = record.guide.settings or newSettings(record, start)
    record.guide.settings.start = start
    openDrawer = nil
    routeChanged(record)
end

local function chooseSpec(spec)
    local record = guide.getShownCharacter()
    record.guide.settings = record.guide.settings or newSettings(record)
    record.guide.settings.spec = spec
    routeChanged(record)
end

local function toggleAutoSync()
    me.guide.hud.autoSync = not me.guide.hud.autoSync
    if me.guide.hud.autoSync then guide.scanQuestsAndSyncGuide() else guide.refreshGuideHUD() end
end

local RACE_CHOICES = { { label = "Tauren", value = "tauren" }, { label = "Orc", value = "orc" },
    { label = "Troll", value = "troll" }, { label = "Undead", value = "undead" },
    { label = "Skyborne", value = "skyborne" } }
local START_CHOICES = { { label = "Mulgore", value = "tauren" }, { label = "Durotar", value = "durotar" } }
-- Only these classes level in more than one way.
local SPEC_CHOICES = {
    warrior = { { label = "Arms (2H)", value = "arms" }, { label = "Prot (Shield)", value = "prot" } },
    paladin = { { label = "Ret (2H)", value = "ret" }, { label = "Prot (Shield)", value = "prot" } },
}

function window.createSpecRow(parent)
    local row = CreateFrame("Frame", nil, parent)
    row:SetSize(INNER_WIDTH - 2 * MARGIN, 18)
    local label = window.newText(row, "GameFontDisableSmall", 54, "Spec:")
    row.buttons = window.newChoices(row, 100, chooseSpec, SPEC_CHOICES.warrior)
    window.layRow(0, 0, { label, unpack(row.buttons) })
    return row
end

function window.showSpecRow(row, record)
    local _, class, spec = specPlanOf(record)
    local choices = SPEC_CHOICES[lower(class)]
    row:SetShown(choices ~= nil)
    for index, choice in ipairs(choices or NONE) do
        row.buttons[index].label:SetText(choice.label)
        row.buttons[index].value = choice.value
    end
    window.showChosen(row.buttons, guide.normalizeSpecForClass(class, spec))
end

function window.createRouteDrawer()
    local drawer = window.newBox("Frame", hud.body, "panel", INNER_WIDTH, 76)
    local heading = "|cFFD4A853Route Setup|r (1–6 Race; 6–60 Route & Leveling Spec)"
    core.addText(drawer, "GameFontHighlightSmall", heading):SetPoint("TOPLEFT", MARGIN, -6)
    drawer.races = window.newChoices(drawer, 58, chooseRace, RACE_CHOICES)
    window.layRow(MARGIN, 24, drawer.races)

    local label = window.newText(drawer, "GameFontDisableSmall", 54, "6+ Route:")
    drawer.starts = window.newChoices(drawer, 70, chooseStart, START_CHOICES)
    drawer.autoSync = window.newButton(drawer, 70, "", "neutral", toggleAutoSync)
    window.addTooltip(drawer.autoSync, "Automatic Quest Sync", "When ON, turning in quests, accepting "
        .. "quests, leveling up, or training automatically aligns and advances the guide.")
    window.layRow(MARGIN, 48, { label, drawer.starts[1], drawer.starts[2], drawer.autoSync })
    drawer.hordeChoices = { label, unpack(drawer.races) }
    for _, button in ipairs(drawer.starts) do table.insert(drawer.hordeChoices, button) end
    drawer.specs = window.createSpecRow(drawer)
    drawer.specs:SetPoint("TOPLEFT", MARGIN, -72)
    return drawer
end

function window.createBuildDrawer()
    local drawer = window.newBox("Frame", hud.body, "panel", INNER_WIDTH, 0)
    drawer.text = window.newText(drawer, "GameFontHighlightSmall", INNER_WIDTH - 2 * MARGIN)
    drawer.specs = window.createSpecRow(drawer)
    return drawer
end

function window.createCard()
    local card = window.newBox("Frame", hud.body, "panel", INNER_WIDTH, 0)
    local width = INNER_WIDTH - 2 * MARGIN
    card.heading = CreateFrame("Frame", nil, card)
    card.heading:SetSize(width, 16)
    card.pill = window.newBox("Frame", card.heading, "panel", 80, 16)
    card.pill:SetPoint("LEFT")
    card.pill.label = window.newText(card.pill, "GameFontNormalSmall")
    card.pill.label:SetPoint("CENTER")
    card.section = window.newText(card.heading, "GameFontDisableSmall", width - 86)
    card.section:SetPoint("LEFT", 86, 0)
    card.section:SetWordWrap(false)
    card.text = window.newText(card, "GameFontHighlight", width)
    card.details = window.newText(card, "GameFontHighlightSmall", width)

    local function setWaypoint() guide.setInGameWaypoint(hud.location) end
    card.place = window.newLine(card, width - 36, "neutral", setWaypoint)
    card.pin = window.newButton(card.place, 32, "Pin", "indigo", setWaypoint)
    card.pin:SetPoint("LEFT", card.place, "RIGHT", 4, 0)

    card.tracker = window.newButton(card, width, "Sync Quest Tracker", "indigo", function()
        guide.trackActiveStep()
    end)
    card.actions = CreateFrame("Frame", nil, card)
    card.actions:SetSize(width, 18)
    card.undo = window.newButton(card.actions, 70, "Undo", "neutral", function()
        guide.undoGuideStepManual(guide.getShownCharacter())
    end)
    card.undo:SetPoint("LEFT")
    window.addTooltip(card.undo, "Undo", "Restore your previous step action.")
    card.skip = window.newButton(card.actions, 70, "Skip", "gold", function() guide.skipAhead(1) end)
    card.skip:SetPoint("RIGHT")
    window.addTooltip(card.skip, "Skip Step",
        "Skip this step for this character (stays skipped; Undo restores).")
    return card
end

function window.createUpcoming()
    local upcoming = CreateFrame("Frame", nil, hud.body)
    upcoming.rows = {}
    for index = 1, 4 do
        local row = window.newLine(upcoming, INNER_WIDTH, "panel", function() guide.skipAhead(index) end)
        row:SetHeight(24)
        row:SetPoint("TOPLEFT", 0, -(index - 1) * 27)
        window.addTooltip(row, "",
            "Click to skip ahead to this step. Click Undo on the active card to restore.")
        upcoming.rows[index] = row
    end
    return upcoming
end

-- The window stays where the player drags it.
function window.savePlace()
    local point, _, relPoint, x, y = hud:GetPoint()
    local own = me.guide.hud
    own.point, own.relPoint, own.x, own.y = point, relPoint, math.floor(x + 0.5), math.floor(y + 0.5)
end

-- Every character with a name: the one that plays first, then those played last.
function guide.getTrackedCharactersList()
    local characters = {}
    for _, record in pairs(core.ensureDB().characters) do
        if record.name and record.name ~= "" and record.name ~= "Unknown" then
            characters[#characters + 1] = core.ensureRecordTables(record)
        end
    end
    table.sort(characters, function(one, other)
        if one == me or other == me then return one == me and other ~= me end
        local seen, otherSeen = one.lastSeen or 0, other.lastSeen or 0
        if seen ~= otherSeen then return seen > otherSeen end
        return one.name:lower() < other.name:lower()
    end)
    return characters
end

function window.create()
    hud = window.newBox("Frame", UIParent, "dark", WIDTH, HEADER_HEIGHT)
    core.makeMovable(hud)
    hud:HookScript("OnDragStop", function() ask(window.savePlace) end)
    window.createHeader()
    hud.body = CreateFrame("Frame", nil, hud)
    hud.body:SetPoint("TOPLEFT", MARGIN, -38)
    hud.body:SetWidth(INNER_WIDTH)
    hud.characterBar = window.createCharacterBar()
    hud.drawers = { characters = window.createCharacterDrawer(), route = window.createRouteDrawer(),
        build = window.createBuildDrawer() }
    hud.card = window.createCard()
    hud.upcoming = window.createUpcoming()
    hud.column = { hud.characterBar, hud.drawers.characters, hud.drawers.route, hud.drawers.build, hud.card,
        hud.upcoming }
    hud.characters = guide.getTrackedCharactersList()
end

------------------------------------------------------------------------------------------------------------
-- The window: what it shows now

function window.showProgress(text, share)
    hud.progress:SetText(text)
    hud.bar:SetWidth(math.max(1, math.floor((WIDTH - 2) * share)))
end

function window.showCharacters(record)
    local drawer, characters = hud.drawers.characters, hud.characters
    hud.characterBar:Show()
    hud.characterBar.text:SetText(describe.character(record))
    hud.characterBar.switch.label:SetText(("Chars (%d)"):format(math.max(1, #characters)))
    drawer:SetShown(openDrawer == "characters")
    if not drawer:IsShown() then return end
    for index, button in ipairs(drawer.buttons) do
        local character = characters[index]
        button:SetShown(character ~= nil)
        if character then
            local level = character.level and "Lv " .. character.level .. " " or ""
            button.label:SetText(("%s%s|r %s%s%s|r%s"):format(classColour(character), character.name, GREY,
                level, capitalize(lower(character.class)),
                character == me and " " .. GREEN .. "(Active)|r" or ""))
            window.setTone(button, character == record and "gold" or "neutral")
        end
    end
    drawer:SetHeight(8 + 21 * math.min(#characters, #drawer.buttons))
end

function window.showRouteDrawer(record, isReady)
    local drawer, settings = hud.drawers.route, record.guide.settings or {}
    drawer:SetShown(openDrawer == "route" or not isReady)
    if not drawer:IsShown() then return end
    for _, choice in ipairs(drawer.hordeChoices) do choice:SetShown(not ALLIANCE_RACES[settings.race]) end
    window.showChosen(drawer.races, settings.race)
    window.showChosen(drawer.starts, settings.start)
    window.showSpecRow(drawer.specs, record)
    drawer:SetHeight(drawer.specs:IsShown() and 100 or 76)
    local isOn = me.guide.hud.autoSync ~= false
    drawer.autoSync.label:SetText(isOn and "Auto: ON" or "Auto: OFF")
    window.setTone(drawer.autoSync, isOn and "green" or "neutral")
end

function window.showBuildDrawer(record)
    local drawer = hud.drawers.build
    drawer:SetShown(openDrawer == "build" and specPlanOf(record) ~= nil)
    if not drawer:IsShown() then return end
    drawer.text:SetText(describe.build(record))
    window.showSpecRow(drawer.specs, record)
    drawer:SetHeight(window.layColumn(MARGIN, { drawer.text, drawer.specs }))
end

-- The place to go to: the first that is essential or has coordinates, else the last one named.
local function findLocation(step, settings)
    local found
    for _, location in ipairs(step.locs or NONE) do
        if guide.matchesAudience(location.aud, settings) then
            found = location
            if location.ess or location.x then break end
        end
    end
    return found
end

function window.layCard()
    local card = hud.card
    card:SetHeight(window.layColumn(MARGIN, { card.heading, card.text, card.details, card.place, card.tracker,
        card.actions }))
end

-- A card with a text in place of a step. What brought the route here can still be undone.
function window.showMessage(text, record)
    local card = hud.card
    hud.location = nil
    card:Show()
    window.setTone(card, "panel")
    for _, element in ipairs { card.heading, card.details, card.place, card.tracker, card.skip } do
        element:Hide()
    end
    card.text:SetText(text)
    card.actions:SetShown(record ~= nil and record.guide.history[1] ~= nil)
    window.layCard()
end

function window.showCard(journey, record, position)
    local card, step, settings = hud.card, journey.steps[position], journey.route.settings
    local style = styleOf(step)
    local red, green, blue = splitColour(style.colour)
    for _, line in ipairs(card.border) do core.setSolidTex(line, red, green, blue) end
    core.setSolidTex(card.pill.background, red, green, blue, 0.25)
    card.pill.label:SetText("|c" .. style.colour .. style.label .. "|r")
    card.section:SetText(("#%d · %s%s"):format(position, step.lvl and "Lv " .. step.lvl .. " · " or "",
        step.path and titleOfPath(step.path) or step.sec or ""))

    local conditions = step.conds and step.conds[1]
        and GOLD .. "[" .. table.concat(step.conds, " · ") .. "]|r " or ""
    card.text:SetText(conditions .. guide.resolveStepText(step, settings))
    local details = describe.step(journey, position, record)
    card.details:SetText(details)
    hud.location = findLocation(step, settings)

    card:Show()
    card.heading:Show()
    card.details:SetShown(details ~= "")
    card.place:SetShown(hud.location ~= nil)
    guide.refreshDirection()
    card.tracker:SetShown(step.track ~= nil)
    card.actions:Show()
    card.skip:Show()
    card.undo:SetAlpha(record.guide.history[1] and 1 or 0.45)
    window.layCard()
end

function window.showUpcoming(journey)
    local upcoming, count = hud.upcoming, math.min(#hud.pending - 1, 4)
    upcoming:SetShown(count > 0)
    upcoming:SetSize(INNER_WIDTH, math.max(1, count * 27 - 3))
    for index, row in ipairs(upcoming.rows) do
        local position = hud.pending[index + 1]
        row:SetShown(position ~= nil)
        if position then
            local step = journey.steps[position]
            local style = styleOf(step)
            row.label:SetText(("|c%s%s|r %s#%d|r %s"):format(style.colour, style.label, GREY, position,
                guide.resolveStepText(step, journey.route.settings)))
            row.tip = "Jump to Step #" .. position
        end
    end
end

function window.showRoute(record)
    guide.inferRouteSettingsIfNeeded(record)
    local journey = getJourney(record)
    hud.pending = {}
    if journey then
        journey:returnSkippedSteps(record)
        local total = #journey.steps
        window.showProgress(("%d/%d (%d%%)"):format(journey.finished, total,
            math.floor(journey.finished * 100 / total + 0.5)), journey.finished / total)
    else
        window.showProgress("Choose Route", 0)
    end
    if me.guide.hud.collapsed then return end

    readPlace()
    window.showCharacters(record)
    local isStranger = not journey and record.raceKey ~= nil and not isForRace(record.raceKey)
    window.showRouteDrawer(record, journey ~= nil or isStranger)
    window.showBuildDrawer(record)
    hud.card:Hide()
    hud.upcoming:Hide()
    if isStranger then return window.showMessage(describe.otherSide(record.raceKey)) end
    if not journey then return end
    hud.pending = journey:listPending(record)
    if not hud.pending[1] then return window.showMessage(describe.ending(journey, record), record) end
    window.showCard(journey, record, hud.pending[1])
    window.showUpcoming(journey)
end

function window.showMissingGuide()
    window.showProgress("Sync in Tallowick app", 0)
    for _, element in ipairs(hud.column) do element:Hide() end
    window.showMessage("Open Tallowick on your desktop and click 'Install / Upgrade Companion' in the Guide "
        .. "tab to load the WoW Forever Leveling Guide data.")
end

function window.takePlace(own)
    if isPlaced then return end
    isPlaced = true
    hud:ClearAllPoints()
    if own.point and own.relPoint and own.x and own.y then
        hud:SetPoint(own.point, UIParent, own.relPoint, own.x, own.y)
    else
        hud:SetPoint("TOPLEFT", UIParent, "TOPLEFT", 22, -135)
    end
end

function guide.refreshGuideHUD()
    local record = guide.getShownCharacter()
    if not record then return end
    drawn.level, drawn.xp, drawn.changes = me.level, me.xp, changes
    if not hud and not me.guide.hud.shown then return end
    if not hud then window.create() end
    local own = me.guide.hud
    window.takePlace(own)
    hud:SetShown(own.shown == true)
    if not own.shown then return end

    if guideData() then window.showRoute(record) else window.showMissingGuide() end
    hud.collapse.label:SetText(own.collapsed and "+" or "–")
    hud.body:SetShown(not own.collapsed)
    if own.collapsed then return hud:SetHeight(33) end
    local height = window.layColumn(0, hud.column)
    hud.body:SetHeight(height)
    hud:SetHeight(38 + height + MARGIN)
end

-- Only the way to the step's place, for events that change nothing else.
function guide.refreshDirection()
    if not hud or not hud:IsShown() or not hud.location then return end
    readPlace()
    hud.card.place.label:SetText(guide.formatLiveDirection(hud.location))
end

------------------------------------------------------------------------------------------------------------
-- The window: what its buttons do

-- Skips the step to do now, and the steps behind it up to that count, in one action.
function guide.skipAhead(count)
    local record = guide.getShownCharacter()
    local journey = getJourney(record)
    guide.pushGuideUndo(record)
    for index = 1, count do setManually(record, journey.steps[hud.pending[index]].id, "skipped") end
    markChanged(record)
    guide.refreshGuideHUD()
end

function guide.trackActiveStep()
    local record = guide.getShownCharacter()
    local step = getJourney(record).steps[hud.pending[1]]
    local watched = guide.applyStepQuestTracker(step, record.guide.settings)
    say("Updated quest tracker (%d active quest%s watched).", watched, plural(watched))
    guide.setGuideStepManual(record, step.id, "done")
end

local ZONE_MAPS = 3 -- the kind of map that zones and cities have
local AZEROTH = 947

local function findZoneBelow(map, zone)
    for _, child in ipairs(ask(C_Map.GetMapChildrenInfo, map, ZONE_MAPS, true) or NONE) do
        if lower(child.name) == zone then return child.mapID end
    end
end

-- The map of a zone, the nearest where several have its name: looked for from the player's own map up. Some
-- maps have none above them. In other languages no name fits, and the own map has to do.
local function findMap(zone)
    if not C_Map then return nil end
    zone = lower(zone)
    local own = core.numberOr(ask(C_Map.GetBestMapForUnit, "player"))
    local map = own
    while map do
        local info = ask(C_Map.GetMapInfo, map) or NONE
        local found = lower(info.name) == zone and map or findZoneBelow(map, zone)
        if found then return found end
        map = core.numberOr(info.parentMapID, 0) > 0 and info.parentMapID
    end
    return findZoneBelow(AZEROTH, zone) or own
end

-- A pin on a map, where the client has pins and allows them.
local function pinOnMap(map, x, y)
    if not C_Map.SetUserWaypoint or not UiMapPoint or core.isInRestrictedInstance() then return false end
    local point = ask(UiMapPoint.CreateFromCoordinates, map, x, y)
    local isPinned = point ~= nil and pcall(C_Map.SetUserWaypoint, point)
    if isPinned then ask(C_SuperTrack and C_SuperTrack.SetSuperTrackedUserWaypoint, true) end
    return isPinned
end

function guide.setInGameWaypoint(location)
    if not location or not location.x or not location.y then return end
    local map, x, y = findMap(location.z), location.x / 100, location.y / 100
    if map and TomTom then
        ask(TomTom.AddWaypoint, TomTom, map, x, y, { from = "Tallowick",
            title = (location.n or "Guide Target") .. " (" .. (location.z or "") .. ")" })
    end
    say("%s — %s (|cFF5CAEF5%.1f, %.1f|r)%s", location.n or "Location", location.z or "",
        location.x, location.y, map and pinOnMap(map, x, y) and " [Map Pin Set]" or "")
end

function guide.toggleHUD()
    local record = findMe()
    if not record then return end
    record.guide.hud.shown = not record.guide.hud.shown
    if record.guide.hud.shown then guide.scanQuestsAndSyncGuide() end
    guide.refreshGuideHUD()
end

function guide.resetPos()
    local record = findMe()
    if not record then return end
    local own = record.guide.hud
    own.point, own.relPoint, own.x, own.y = nil, nil, nil, nil
    own.shown, own.collapsed, isPlaced = true, false, false
    guide.refreshGuideHUD()
    say("HUD position reset.")
end

------------------------------------------------------------------------------------------------------------
-- Events

local isTrainerOpen, isMerchantOpen = false, false

local function scanNow()
    if isActive() then ask(scanQuests) end
end

-- Completion flags come late, and for quests that nobody turned in.
local function scanLate()
    if not isActive() then return end
    ask(scanQuests)
    ask(checkQuestsInBackground)
end

guide.scheduleQuestGuideScan = core.postpone(scanNow)

local function after(delay, action)
    if C_Timer then C_Timer.After(delay, action) end
end

function guide.initializeGuideOnLogin()
    local record = findMe()
    if not isActive() or not record then return end
    local own, level = record.guide.hud, record.level or 0
    if own.shown == nil then
        own.shown = guideData() ~= nil and core.isForeverClient() and RACE_CLASSES[record.raceKey] ~= nil
            and isForRace(record.raceKey) and level >= 1 and level <= 59
    end
    guide.scanQuestsAndSyncGuide()
    guide.refreshGuideHUD()
end

local function enterWorld()
    guide.initializeGuideOnLogin()
    after(2.0, scanLate)
end

local function scanSoon(delay)
    return function() guide.scheduleQuestGuideScan(delay) end
end

local function advance(event) guide.checkActiveStepWorldAutoProgress(event) end

local function changeZone(event)
    if guide.checkActiveStepWorldAutoProgress(event) == 0 then guide.refreshGuideHUD() end
end

local events = {
    PLAYER_LOGIN = enterWorld,
    PLAYER_ENTERING_WORLD = enterWorld,
    ZONE_CHANGED_NEW_AREA = changeZone,
    ZONE_CHANGED = changeZone,
    ZONE_CHANGED_INDOORS = changeZone,
    HEARTHSTONE_BOUND = advance,
    TAXIMAP_OPENED = advance,
    QUEST_LOG_UPDATE = scanSoon(0.25),
    QUEST_WATCH_UPDATE = scanSoon(0.25),
    QUEST_WATCH_LIST_CHANGED = scanSoon(0.25),
}

function events.QUEST_TURNED_IN(_, id)
    if not live or not core.isSafeNumber(id) then return end
    local quest = live.active[id]
    local title = quest and quest.title
        or guide.normalizeQuestTitle(core.textOr(ask(questLog.GetTitleForQuestID, id)))
    turnedIn[id], accepted[id] = true, nil
    if title ~= "" then live.turnedInTitles[title] = id end
    completeQuest(id)
    touchQuest(id, title)
    scanNow()
    after(0.30, scanNow)
    after(1.00, scanLate)
end

-- Some clients name the place in the log before the quest's id.
function events.QUEST_ACCEPTED(_, first, second)
    local id = isId(second) and second or second == nil and isId(first) and first
    if id then accepted[id] = true end
    scanNow()
    after(0.25, scanNow)
    after(1.00, scanNow)
end

function events.QUEST_REMOVED(_, id)
    if id then accepted[id] = nil end
    guide.scheduleQuestGuideScan(0.15)
end

function events.UNIT_QUEST_LOG_CHANGED(_, unit)
    if unit == "player" then guide.scheduleQuestGuideScan(0.20) end
end

function events.PLAYER_LEVEL_UP(_, level)
    reachedLevel = math.max(reachedLevel, core.numberOr(level, 0))
    scanNow()
    after(0.50, scanNow)
end

-- A flight master whom the player has not met before tells of the path and shows no map.
function events.UI_INFO_MESSAGE(_, _, message)
    if ERR_NEWTAXIPATH and core.textOr(message) == ERR_NEWTAXIPATH then advance("TAXIMAP_OPENED") end
end

function events.TRAINER_SHOW() isTrainerOpen = true end

function events.LEARNED_SPELL_IN_TAB(event)
    if isTrainerOpen then advance(event) end
end

-- The newer clients' name for the same.
events.LEARNED_SPELL_IN_SKILL_LINE = events.LEARNED_SPELL_IN_TAB

function events.TRAINER_CLOSED(event)
    local wasOpen = isTrainerOpen
    isTrainerOpen = false
    if wasOpen then advance(event) end
end

function events.MERCHANT_SHOW() isMerchantOpen = true end

function events.MERCHANT_CLOSED(event)
    local wasOpen = isMerchantOpen
    isMerchantOpen = false
    if wasOpen then advance(event) end
end

core.listen(events, function(event, ...)
    if isActive() then events[event](event, ...) end
end)

-- The slash command calls these directly: their failures end here.
local function guarded(action)
    return function(...) return ask(action, ...) end
end

core.registerRecordHook(guide.mergeDesktopSyncIfNewer)
core.registerModule("guide", {
    toggleHUD = guarded(guide.toggleHUD),
    sync = function(force) return ask(guide.scanQuestsAndSyncGuide, force) or 0 end,
    catchup = guarded(guide.triggerManualLevelCatchUp),
    resetPos = guarded(guide.resetPos),
    onEnable = guarded(guide.initializeGuideOnLogin),
    onDisable = function()
        if hud then hud:Hide() end
    end,
})
