-- Classes and specs, and the characters that a step is for.
local _, guide = ...
local lower, guideData, NONE = guide.lower, guide.guideData, guide.NONE
local contains = guide.contains

-- The desktop's data about who can be played: the classes and the home of each race, the starts, and the
-- specs with which classes level.
local playable = TallowickGuideData and TallowickGuideData.playable or {}

guide.RACE_CLASSES, guide.ALLIANCE_RACES, guide.CLASS_SPECS = {}, {}, {}
guide.HORDE_HOMES, guide.HORDE_STARTS, guide.ALLIANCE_HOMES = {}, {}, {}
local BOTH_SIDES, LEGS = {}, {}

for _, race in ipairs(playable.races or NONE) do
    guide.RACE_CLASSES[race.id] = {}
    for _, class in ipairs(race.classes) do guide.RACE_CLASSES[race.id][class] = true end
    guide.HORDE_HOMES[race.id], guide.ALLIANCE_HOMES[race.id] = race.homes.horde, race.homes.alliance
    guide.ALLIANCE_RACES[race.id] = not race.homes.horde and race.homes.alliance or nil
    BOTH_SIDES[race.id] = race.homes.horde and race.homes.alliance and true
end
for _, start in ipairs(playable.starts or NONE) do
    guide.HORDE_STARTS[start.id] = start.side == "horde" or nil
    LEGS[start.id] = start.leg
end
for _, class in ipairs(playable.classes or NONE) do guide.CLASS_SPECS[class.id] = class.specs end

-- The chosen spec if the class has a choice, else its default.
function guide.normalizeSpecForClass(class, spec)
    local specs = guide.CLASS_SPECS[lower(class)] or NONE
    return contains(specs, lower(spec)) and lower(spec) or specs[1] or ""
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

function guide.isStartValid(race, start)
    if type(start) ~= "string" or start == "" then return false end
    return guide.ALLIANCE_RACES[race] ~= nil or guide.HORDE_STARTS[start] == true
        or BOTH_SIDES[race] == true and LEGS[start] ~= nil
end

function guide.isRouteReady(settings)
    local classes = settings and guide.RACE_CLASSES[settings.race]
    return classes ~= nil and classes[settings.class] == true
        and guide.isStartValid(settings.race, settings.start)
end

-- An audience without a list includes everyone.
local function allows(list, value) return not list or contains(list, value) end

local function legOf(start) return LEGS[start] or start and start ~= "" and start or "durotar" end

function guide.matchesAudience(audience, settings)
    if not audience then return true end
    if not settings or not settings.race then return false end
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

-- A character's faction. For a race that both factions have, it comes from the game or from the character's
-- start.
function guide.sideOf(race, start, faction)
    if not BOTH_SIDES[race] then return guide.ALLIANCE_RACES[race] and "alliance" or "horde" end
    if lower(faction) ~= "" then return lower(faction) end
    return guide.HORDE_STARTS[start] and "horde" or LEGS[start] and "alliance" or nil
end

-- Whether a guide works for a faction. Some guides would lead characters of the other one to their enemies.
function guide.isForSide(side) return side == nil or side ~= guideData().strangers end

-- Whether the guide is not for this character: it is for another client, other races or the other faction.
function guide.isStranger(record)
    return guideData().isForOtherGame == true or guide.kindOfJourney():isStranger(record)
end

function guide.firstMatching(variants, settings)
    for _, variant in ipairs(variants or NONE) do
        if guide.matchesAudience(variant.aud, settings) then return variant end
    end
end
