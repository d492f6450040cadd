-- Route settings.
local _, guide = ...
local guideData, contains, lower, isForRace = guide.guideData, guide.contains, guide.lower, guide.isForRace
local HORDE_HOMES, ALLIANCE_RACES = guide.HORDE_HOMES, guide.ALLIANCE_RACES
local HORDE_STARTS, RACE_CLASSES, isStartValid = guide.HORDE_STARTS, guide.RACE_CLASSES, guide.isStartValid
local questsOf, markChanged = guide.questsOf, guide.markChanged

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
    if mulgore == durotar then return HORDE_HOMES[race] or "durotar" end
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

-- The settings to show advice for, also while the route is not chosen yet.
function guide.specPlanOf(record)
    local settings = record.guide.settings or {}
    local class = lower(settings.class) ~= "" and settings.class or record.class
    return guide.getSpecPlan(class, settings.spec), class, settings.spec
end
