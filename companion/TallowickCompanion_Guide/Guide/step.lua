-- Reads the texts of steps. The desktop writes the steps with short names, and only what a step has:
--
--     id, cat, sec, txt      its id, category, section and text
--     title, inc, pnote, details, locNote, locs, objs, track      what the window shows of it
--     lvl                    the level at which it is usually done
--     upTo                   the highest level that its text or section names, if it has no `lvl`
--     min                    the level at which its quest is offered, if that is not two below `lvl`
--     ess                    it is essential: whoever begins the guide late still does it
--     entry                  whoever begins the guide at its level can begin with it
--     new                    it came with the newest version of the guide
--     path                   the side route, such as a dungeon, to which it belongs
--     badge, conds           a word beside its text, such as "Form a group", and the conditions for it
--     qids                   the quests that it accepts, works on or turns in
--     parts                  what proves that the work on a quest is done: `n` of an `item` in the bags (or
--                            of what it was made `into`), or a `line` of the quest `q` in the log. If a step
--                            has several places, each has its own `parts`
--     last                   its work needs what the quest's other parts give
--     aud, vars              for whom it is, and its texts for others
--     after, before, from    its place on the route, and the steps whose marks give its own
local _, guide = ...
local lower, NONE, isId, contains = guide.lower, guide.NONE, guide.isId, guide.contains

-- Packs come from strangers, and may have texts of any length. So the patterns in this file take a time that
-- grows with the length, and not with its square.
local function trim(text)
    local first = text:find "%S"
    return first and text:match("^.*%S", first) or ""
end

function guide.straighten(text) return (text:gsub("\226\128[\152\153]", "'")) end

function guide.normalizeQuestTitle(title)
    local text = guide.straighten(title or ""):gsub(" \226\128\148 .*", ""):lower()
    return trim(((text:match "^.*[^.]" or ""):gsub("%s+", " ")))
end

function guide.stripQuestPartSuffix(title) return (title:gsub(" %(%d+/%d+%)$", "")) end

local TITLE_MARKERS = {
    accept = { start = "accept ", endings = { " from ", " by ", " at ", " on the ", " in ", " (" } },
    ["turn-in"] = { start = "turn in ", endings = { " to ", " at ", " in ", " for ", " (" } },
}

-- The first occurrence of `ending` that ends the title. A part such as " (1/2)" still belongs to the title.
local function findEnding(text, ending)
    local at = text:find(ending, 1, true)
    while at and text:find("^ %(%d+/%d+", at) do at = text:find(ending, at + 1, true) end
    return at
end

function guide.extractStepQuestTitle(step)
    local markers = TITLE_MARKERS[step.cat == "turnin" and "turn-in" or step.cat]
    if not markers then return nil end
    local text = guide.straighten(lower(step.txt))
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

local function levelAfter(text, marker, lowest, highest)
    local level = tonumber(text:match(marker .. "(%d+)"))
    if level and level >= lowest and level <= highest then return level end
end

local DESTINATION_MARKERS = { "return to ", "back to ", "directly to ", "pass to ", "zeppelin to ",
    "travel into ", "travel to ", "fly to ", "teleport: " }

-- Some steps write a place with its article and the game's map without it, or the other way round: "The
-- Crossroads".
function guide.dropArticle(place) return (place:gsub("^the ", "")) end

-- The place that a travel step leads to, in lower case and without its article.
function guide.getTravelDestination(step)
    local text = guide.straighten(lower(step.txt))
    for _, marker in ipairs(DESTINATION_MARKERS) do
        local _, last = text:find(marker, 1, true)
        if last then
            local place = guide.dropArticle(text:match("^[^.,;(]*", last + 1)):gsub("%sand%s.*", "")
            place = trim(place)
            return #place >= 3 and place or nil
        end
    end
end

local readings = {}

-- What the texts of a step say. They are read once in a session, because the rules need this very often.
function guide.readStep(step)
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
        reading.reachLevel = levelAfter(text, "reach level ", 2, math.huge)
        reading.trainLevel = levelAfter(text, "train level ", 1, 60)
    end
    if step.cat == "train" and not reading.trainLevel then
        reading.trainLevel = levelAfter(lower(step.sec), "level ", 1, 60)
    end
    local inn = text:match("set your hearthstone to ([^.,;]*)")
    if inn and trim(inn) ~= "" then reading.hearthstone = trim(inn) end
    readings[step] = reading
    return reading
end

-- Whether the step only leads to a place.
function guide.isWay(step)
    local reading = guide.readStep(step)
    return step.cat == "travel" and not step.badge and not reading.hearthstone and not reading.flightPath
end

function guide.resolveStepText(step, settings)
    if guide.isRouteReady(settings) then
        for _, variant in ipairs(step.vars or NONE) do
            if variant.txt and guide.matchesAudience(variant.aud, settings) then return variant.txt end
        end
    end
    return step.txt or ""
end

function guide.requirementsOf(objective) return objective.req or objective.reqs or NONE end

-- The objectives that decide whether a step is done for this audience. Those that are only advanced on the
-- way are left out.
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

-- Whether the step only advances a quest on the way to something else.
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

-- The quests and objectives that decide whether a step is done.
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
