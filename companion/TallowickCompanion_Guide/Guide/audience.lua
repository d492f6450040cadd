-- Classes, specs and whom a step is for.
local _, guide = ...
local set, lower, guideData, NONE = guide.set, guide.lower, guide.guideData, guide.NONE
local contains = guide.contains

guide.RACE_CLASSES = {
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

guide.ALLIANCE_RACES = { human = "elwynn", dwarf = "dunmorogh", nightelf = "teldrassil", gnome = "dunmorogh" }
guide.HORDE_STARTS = set "tauren durotar"
local ALLIANCE_STARTS = set "elwynn dunmorogh teldrassil"
guide.MULGORE_RACES = set "tauren skyborne"

guide.DEFAULT_CLASS_SPECS = { druid = "feral", hunter = "bm", mage = "frost", paladin = "ret",
    priest = "shadow", rogue = "combat", shaman = "enhancement", warlock = "affliction", warrior = "arms" }
local SHIELD_CLASSES = set "paladin warrior"

function guide.normalizeSpecForClass(class, spec)
    class = lower(class)
    if SHIELD_CLASSES[class] and lower(spec) == "prot" then return "prot" end
    return guide.DEFAULT_CLASS_SPECS[class] or ""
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
    -- The skyborne are on both sides.
    return guide.ALLIANCE_RACES[race] ~= nil or guide.HORDE_STARTS[start] == true
        or race == "skyborne" and ALLIANCE_STARTS[start] == true
end

function guide.isRouteReady(settings)
    local classes = settings and guide.RACE_CLASSES[settings.race]
    return classes ~= nil and classes[settings.class] == true
        and guide.isStartValid(settings.race, settings.start)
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
        if race ~= "skyborne" then sides[guide.ALLIANCE_RACES[race] and "alliance" or "horde"] = true end
    end
    for _, alternative in ipairs(audience.anyOf or NONE) do noteSides(alternative) end
end

-- A guide that names only races of the other side would lead a character to its enemies.
function guide.isForRace(race)
    if not sides then
        sides = {}
        for _, step in ipairs(guideData().steps) do noteSides(step.aud or NONE) end
    end
    if race == "skyborne" then return true end
    if guide.ALLIANCE_RACES[race] then return sides.alliance or not sides.horde end
    return sides.horde or not sides.alliance
end

function guide.firstMatching(variants, settings)
    for _, variant in ipairs(variants or NONE) do
        if guide.matchesAudience(variant.aud, settings) then return variant end
    end
end
