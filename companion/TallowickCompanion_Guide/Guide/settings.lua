-- Route settings.
local _, guide = ...
local core = TallowickCompanionCore
local guideData, contains, lower = guide.guideData, guide.contains, guide.lower
local HORDE_HOMES, ALLIANCE_HOMES = guide.HORDE_HOMES, guide.ALLIANCE_HOMES
local HORDE_STARTS, RACE_CLASSES, isStartValid = guide.HORDE_STARTS, guide.RACE_CLASSES, guide.isStartValid
local questsOf, markChanged = guide.questsOf, guide.markChanged

-- Guesses the region where the character started: the one that most of its quests belong to.
local function voteForStart(race, quests)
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
    if mulgore == durotar then return HORDE_HOMES[race] or "durotar" end
    return mulgore > durotar and "tauren" or "durotar"
end

-- Returns the chosen start if the character can have it, else its race's own, else the start that its quests
-- suggest.
function guide.chooseStart(race, chosen, record)
    local side = guide.sideOf(race, nil, record.faction)
    local isForeign = side ~= nil and (HORDE_STARTS[chosen] and "horde" or "alliance") ~= side
    if isStartValid(race, chosen) and not isForeign then return chosen end
    side = side or guide.isForSide "horde" and "horde" or "alliance"
    return side == "alliance" and ALLIANCE_HOMES[race] or voteForStart(race, questsOf(record))
end

function guide.inferRouteSettingsIfNeeded(record)
    if not guideData() then return end
    local settings = record.guide.settings or {}
    local isStranger = guide.isStranger(record)
    -- A character of the Alliance cannot start in the Horde's regions, but older versions gave some of them
    -- such a start, or a race of the Horde.
    if isStranger and record.raceKey and settings.race then settings.race = record.raceKey end
    if guide.sideOf(settings.race, nil, record.faction) == "alliance" and HORDE_STARTS[settings.start] then
        settings.start = ""
    end
    if guide.isRouteReady(settings) then
        settings.spec = guide.normalizeSpecForClass(settings.class, settings.spec)
        return
    end
    if isStranger and not settings.race then return end

    local class = lower(settings.class)
    if class == "" then class = lower(record.class) end
    -- In WoW Forever, the guide knows all races that can be paladins except for the undead.
    local isUndead = class == "paladin" and core.isForeverClient()
    local race = RACE_CLASSES[settings.race] and settings.race or record.raceKey
        or isUndead and "undead" or ""
    if not RACE_CLASSES[race] or not RACE_CLASSES[race][class] then return end

    record.guide.settings = { race = race, class = class,
        start = guide.chooseStart(race, settings.start, record),
        spec = guide.normalizeSpecForClass(class, settings.spec) }
    markChanged(record)
end

-- The spec for which advice is shown, also if the player has not chosen a route yet.
function guide.specPlanOf(record)
    local settings = record.guide.settings or {}
    local class = lower(settings.class) ~= "" and settings.class or record.class
    return guide.getSpecPlan(class, settings.spec), class, settings.spec
end
