-- Records objects: herbs, veins, chests, and things that start quests.
local _, collector = ...
local core = TallowickCompanionCore
local ask, strip, isInCombat = core.ask, core.strip, core.isInCombat
local isFilled, store, find = collector.isFilled, collector.store, collector.find
local lettersOf = collector.lettersOf
local entityOf, knownName = collector.entityOf, core.knownName
local areUnitsHidden, findOrNew = collector.areUnitsHidden, collector.findOrNew
local unitName, recordPlace = collector.unitName, collector.recordPlace
local recordSpawnPin = collector.recordSpawnPin
local events = collector.events

-- While an object is being opened, the mouse may move over others. They are ignored until `keptUntil`.
local lastObject = { name = nil, at = 0, keptUntil = 0 }
local LONGEST_OPENING = 12
collector.lastObject = lastObject

local function noteObjectName(text)
    local name = knownName(strip(text))
    if not name or #name < 3 or lettersOf(name) > 64 or collector.isCorpse(name) then return nil end
    lastObject.name, lastObject.at = name, GetTime()
    return name
end

-- Stores the first line of a tooltip in the world as the name of an object.
function collector.noteHoveredObject(text)
    if GetTime() >= lastObject.keptUntil then noteObjectName(text) end
end

-- Records the object behind a unit. Some quests are started or ended at such objects.
function collector.recordCodexWorldObjectUnit(unit)
    if areUnitsHidden() or not ask(UnitExists, unit) then return nil end
    local guid = ask(UnitGUID, unit)
    local kind, id = entityOf(guid)
    if kind ~= "objects" then return nil end
    local record = findOrNew("objects", id)
    record.name = unitName(unit) or isFilled(record.name) and record.name or lastObject.name or ""
    recordPlace(record)
    store("objects", id, record)
    return id, guid, record
end

-- Spells that open or gather something, with and without a text, for herbs, veins and locks. Each has many
-- ranks with the same name.
local OPENING = { 3365, 22810, 2366, 2575, 1804 }

local openingSpells

local function isOpeningSpell(id)
    if not openingSpells then
        openingSpells = {}
        for _, spell in ipairs(OPENING) do
            openingSpells[spell] = true
            openingSpells[core.getSpellName(spell) or spell] = true
        end
    end
    return openingSpells[core.numberOr(id, 0)] or openingSpells[core.getSpellName(id) or 0] or false
end

-- Herbs, veins and chests are not units. Their name comes from the spell that the player casts on them.
-- `openedNode` is the object that the player is opening, until its loot was taken.
local function recordCastTarget(unit, target, _, spellId)
    if not core.isSafeString(unit) or unit ~= "player" or isInCombat() or areUnitsHidden() then return end
    if not isOpeningSpell(spellId) then return end
    -- The names of the player and the group also identify units.
    if strip(target) == unitName("target") or ask(UnitExists, target) then return end
    local name = noteObjectName(target)
    lastObject.keptUntil = GetTime() + LONGEST_OPENING
    local zone, _, x, y = core.getPlayerMapCoords()
    if not name or not zone or not x or x <= 0 or y <= 0 then return end
    local key = "n:" .. name:lower()
    local record = find("objects", key) or { id = 0, name = name, zone = zone, opens = 0 }
    record.zone = record.zone or zone
    recordSpawnPin(record, zone, x, y)
    store("objects", key, record)
    collector.openedNode = { key = key, at = GetTime() }
end

local function closeNode(unit)
    if unit ~= nil and not (core.isSafeString(unit) and unit == "player") then return end
    collector.openedNode, lastObject.keptUntil = nil, 0
end

events.UNIT_SPELLCAST_SENT = recordCastTarget
events.UNIT_SPELLCAST_FAILED, events.UNIT_SPELLCAST_INTERRUPTED = closeNode, closeNode
function events.LOOT_CLOSED() closeNode() end
