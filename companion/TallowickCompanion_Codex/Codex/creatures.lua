-- Records creatures, and the places where they and objects were seen.
local _, collector = ...
local core = TallowickCompanionCore
local ask, strip, textOr, numberOr = core.ask, core.strip, core.textOr, core.numberOr
local isInCombat, ensureTable = core.isInCombat, core.ensureTable
local floor, max, min = math.floor, math.max, math.min
local isFilled, tickUp, isDue = collector.isFilled, collector.tickUp, collector.isDue
local lettersOf = collector.lettersOf
local countRecords, find, client = collector.countRecords, collector.find, collector.client
local store, entityOf = collector.store, collector.entityOf
local events, openEvents = collector.events, collector.openEvents

local MAX_SPAWN_CELLS = 64
local NPC_GUID_COOLDOWN_SEC = 15

-- Counts a sighting at a position. All positions in the same cell, which is half a percent of the map wide,
-- count as one place.
function collector.recordSpawnPin(record, zone, x, y)
    if not isFilled(zone) or not x or not y or x <= 0 or y <= 0 then return end
    x, y = floor(x * 10 + 0.5) / 10, floor(y * 10 + 0.5) / 10
    if numberOr(record.x, 0) == 0 then record.x, record.y = x, y end
    local spawns = ensureTable(record, "spawns")
    local cell = ("%s:%d:%d"):format(zone, floor(x * 2 + 0.5), floor(y * 2 + 0.5))
    if type(spawns[cell]) == "table" then
        tickUp(spawns[cell], "c", 1)
    elseif countRecords(spawns) < MAX_SPAWN_CELLS then
        spawns[cell] = { zone = zone, x = x, y = y, c = 1 }
    end
end

function collector.recordPlace(record)
    local zone, _, x, y = core.getPlayerMapCoords()
    if not zone then return end
    record.zone = zone
    collector.recordSpawnPin(record, zone, x, y)
end

local newRecords = {
    npcs = function(id) return { id = id, name = "", kills = 0, drops = {}, vendor = {} } end,
    objects = function(id) return { id = id, name = "", opens = 0, drops = {} } end,
}

function collector.findOrNew(kind, id) return find(kind, id) or newRecords[kind](id) end

function collector.unitName(unit) return core.knownName((ask(UnitName, unit))) end

-- Some clients hide units in combat and in dungeons.
function collector.areUnitsHidden()
    return client.restricted and (isInCombat() or core.isInRestrictedInstance())
end

local function updateLevel(record, level)
    if level == -1 then
        record.maxL = max(numberOr(record.maxL, 0), 63)
    elseif level > 0 then
        local lowest = numberOr(record.minL, 0)
        record.minL = lowest == 0 and level or min(lowest, level)
        record.maxL = max(numberOr(record.maxL, 0), level)
    end
end

-- The English names for the game's numbers of creature types. Number 10 means that there is no type.
local TYPES = { "Beast", "Dragonkin", "Demon", "Elemental", "Giant", "Undead", "Humanoid", "Critter",
    "Mechanical", false, "Totem", "Non-combat Pet", "Gas Cloud", "Wild Pet", "Aberration" }

local ranks = { worldboss = 3, Boss = 3, rareelite = 2, rare = 4 }

local function updateTraits(record, unit)
    local class, rank = textOr(ask(UnitClassification, unit), "normal"), numberOr(record.rank, 0)
    record.rank = ranks[class] or class == "elite" and max(rank, 1) or rank
    local kind, number = ask(UnitCreatureType, unit)
    local known = TYPES[numberOr(number, 0)]
    if textOr(kind) and known ~= false then record.ctype = known or kind end
    local health = client.restricted and 0 or numberOr(ask(UnitHealthMax, unit), 0)
    if health > 100 then record.maxHp = max(numberOr(record.maxHp, 0), health) end
    local faction, reaction = textOr((ask(UnitFactionGroup, unit))), ask(UnitReaction, unit, "player")
    if faction == "Alliance" or faction == "Horde" then
        record.fac = faction
    elseif core.isSafeNumber(reaction) then
        record.fac = reaction >= 4 and "Neutral" or "Hostile"
    end
end

-- Finds the line with a creature's level in a tooltip. In some languages the creature's type comes first.
local function isLevelLine(text, level)
    return text:find("??", 1, true) ~= nil or text:find("%f[%d]" .. level .. "%f[%D]") ~= nil
        or core.readLine(text, "TOOLTIP_UNIT_LEVEL") ~= nil
end

-- The game shows a creature's subtitle only in the second line of its tooltip. The tooltip under the mouse
-- may still have the text of the creature before.
local function updateSubtitle(record, unit, level)
    if unit ~= "mouseover" or client.restricted or isFilled(record.sub) then return end
    local title, line = GameTooltipTextLeft1, GameTooltipTextLeft2
    if not line or not strip(title:GetText()):find(record.name, 1, true) then return end
    local text = strip(line:GetText())
    local isSubtitle = #text >= 2 and lettersOf(text) <= 48 and not isLevelLine(text, level)
    if isSubtitle and not collector.namesOwner(text) then record.sub = text end
end

local npcRecordedAt = {}

-- Records the creature behind a unit. Returns its id, GUID and record.
function collector.recordCodexNpcUnit(unit)
    if collector.areUnitsHidden() or not ask(UnitExists, unit) or ask(UnitIsPlayer, unit) then return nil end
    if collector.isSomebodys(unit) then return nil end
    local guid = ask(UnitGUID, unit)
    local kind, id = entityOf(guid)
    if kind ~= "npcs" then return nil end
    local now = GetTime()
    if npcRecordedAt[guid] and now - npcRecordedAt[guid] < NPC_GUID_COOLDOWN_SEC then
        local record = find("npcs", id)
        if record then return id, guid, record end
    end
    local name = collector.unitName(unit)
    if not name then return nil end
    npcRecordedAt[guid] = now

    local record = collector.findOrNew("npcs", id)
    record.name = name
    local level = numberOr(ask(UnitLevel, unit), 0)
    updateLevel(record, level)
    updateTraits(record, unit)
    updateSubtitle(record, unit, level)
    collector.recordPlace(record)
    store("npcs", id, record)
    return id, guid, record
end

local function recordNpc() collector.recordCodexNpcUnit("npc") end

events.TAXIMAP_OPENED, events.MAIL_SHOW = recordNpc, recordNpc
function events.PLAYER_TARGET_CHANGED() collector.recordCodexNpcUnit("target") end
function events.UPDATE_MOUSEOVER_UNIT()
    if isDue("mouseover", 0.35) then collector.recordCodexNpcUnit("mouseover") end
end
openEvents.NAME_PLATE_UNIT_ADDED = collector.recordCodexNpcUnit
