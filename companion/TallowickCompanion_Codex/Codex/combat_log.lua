-- Reads from the combat log which spells creatures cast and where they die.
local _, collector = ...
local core = TallowickCompanionCore
local ask, numberOr, ensureTable = core.ask, core.numberOr, core.ensureTable
local find, store, entityOf = collector.find, collector.store, collector.entityOf
local recordCodexSpellById, knownName = collector.recordCodexSpellById, core.knownName
local recordSpawnPin = collector.recordSpawnPin
local openEvents = collector.openEvents
local floor = math.floor

local castEvents = { SPELL_CAST_SUCCESS = true, SPELL_AURA_APPLIED = true, SPELL_DAMAGE = true }

-- The combat log has hundreds of entries a second, and most repeat earlier ones. If a GUID has nothing new to
-- tell, its entries are ignored at once.
local seenCasts, seenDeaths = {}, {}

-- The GUIDs of players and their pets, who cast most spells, begin with this. Totems and mirror images look
-- like creatures and are only recognised by a flag. A mirror image has its owner's name.
local PLAYER_OR_PET = ("P"):byte()
local CONTROLLED_BY_PLAYER = 0x100

local function isPlayers(flags) return floor(numberOr(flags, 0) / CONTROLLED_BY_PLAYER) % 2 == 1 end

local function npcFromLog(id, name)
    local zone = core.getPlayerMapCoords()
    return find("npcs", id) or { id = id, name = knownName(name) or "NPC #" .. id, zone = zone or "" }
end

local function recordCast(guid, name, flags, spellId)
    if guid:byte() == PLAYER_OR_PET or isPlayers(flags) then return end
    local seen = ensureTable(seenCasts, spellId)
    if seen[guid] then return end
    seen[guid] = true
    local kind, id = entityOf(guid)
    if kind ~= "npcs" or seen[id] then return end
    seen[id] = true
    local record = npcFromLog(id, name)
    ensureTable(record, "casts")[tostring(spellId)] = 1
    store("npcs", id, record)
    ask(recordCodexSpellById, spellId)
end

local function recordDeath(guid, name, flags)
    local kind, id = entityOf(guid)
    if kind ~= "npcs" or seenDeaths[id] or isPlayers(flags) then return end
    seenDeaths[id] = true
    local record = npcFromLog(id, name)
    local zone, _, x, y = core.getPlayerMapCoords()
    recordSpawnPin(record, zone, x, y)
    store("npcs", id, record)
end

local function readCombatLogEntry(_, event, _, source, sourceName, sourceFlags, _, target, targetName,
    targetFlags, _, spellId)
    if event == "UNIT_DIED" then return recordDeath(target, targetName, targetFlags) end
    if not castEvents[event] or not source or numberOr(spellId, 0) <= 0 then return end
    recordCast(source, sourceName, sourceFlags, spellId)
end

-- Older versions of the game have this function under another name. In newer ones, players can switch that
-- name off.
local getEntry = C_CombatLog and C_CombatLog.GetCurrentEventInfo or CombatLogGetCurrentEventInfo

function openEvents.COMBAT_LOG_EVENT_UNFILTERED() readCombatLogEntry(getEntry()) end
