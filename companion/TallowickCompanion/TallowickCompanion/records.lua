-- The saved variables and the characters' records.
local core = TallowickCompanionCore
local ask, textOr, numberOr = core.ask, core.textOr, core.numberOr
local floor = math.floor

local SCHEMA_VERSION = 3
local recordHooks = {}

local function ensureTable(holder, key)
    if type(holder[key]) ~= "table" then holder[key] = {} end
    return holder[key]
end
core.ensureTable = ensureTable

-- The order in which a client moves from one game to the next. Characters can only move like this.
local EXPANSIONS = { classic_era = 1, classic_anniversary = 2, classic = 3 }

local function isLater(game, last) return (EXPANSIONS[game] or 0) > (EXPANSIONS[last] or math.huge) end

-- The game for which these saved variables were last used. Older companions only stored it in the codex.
local function lastGameOf(database)
    local version = type(database.codex) == "table" and numberOr(database.codex.toc, 0) or 0
    return textOr(database.game) or version > 0 and core.gameOfVersion(version).client or nil
end

-- Whether one of these characters is on the realm of the present one. Realms have different numbers in each
-- game, and the number is a part of the characters' GUIDs.
local function areOfThisRealm(characters)
    local realm = textOr(ask(UnitGUID, "player"), ""):match("^Player%-%d+%-")
    for _, record in pairs(type(characters) == "table" and characters or {}) do
        local guid = type(record) == "table" and textOr(record.guid, "") or ""
        if realm and guid:sub(1, #realm) == realm then return true end
    end
    return false
end

-- Players copy their settings from one game to another, or share them between several. Records of another
-- game must not be used here. So they wait in `elsewhere` until that game is played again. The desktop reads
-- them there, too. The same client after an update to a later expansion goes on with its records.
local function changeGame(database)
    local version, last = core.getClientTocVersion(), lastGameOf(database)
    if version == 0 then return end
    local game = core.gameOfVersion(version).client
    database.game = game
    if not last or last == game then return end
    local elsewhere = ensureTable(database, "elsewhere")
    if not elsewhere[game] and isLater(game, last) and areOfThisRealm(database.characters) then return end
    local own = elsewhere[game] or {}
    elsewhere[game], elsewhere[last] = nil, {}
    for _, member in ipairs { "characters", "lootCouncil", "codex" } do
        elsewhere[last][member], database[member] = database[member], own[member]
    end
    -- This is a count of the whole file, which has changed meanwhile.
    if type(database.codex) == "table" then database.codex.constants = nil end
end

local openDatabase

function core.ensureDB()
    if type(TallowickCompanionDB) ~= "table" then TallowickCompanionDB = {} end
    local database = TallowickCompanionDB
    if openDatabase ~= database then
        openDatabase = database
        changeGame(database)
    end
    ensureTable(database, "characters")
    ensureTable(database, "disabledModules")
    database.schemaVersion = SCHEMA_VERSION
    return database
end

function core.registerRecordHook(hook) recordHooks[#recordHooks + 1] = hook end

-- On some clients the clock had passed its highest value and started again. Companions then stored times that
-- are 2^32 milliseconds too late.
function core.sanitizeReadyAt(readyAt, refTime)
    if type(readyAt) ~= "number" or readyAt <= 0 then return 0 end
    if type(refTime) ~= "number" or refTime <= 0 then return floor(readyAt) end
    local latest = refTime + core.MAX_COOLDOWN_SECONDS
    if readyAt <= latest then return floor(readyAt) end
    local unwrapped = readyAt - core.UINT32_WRAP_INT
    local plausible = unwrapped >= refTime - 90 * 86400 and unwrapped <= latest
    return floor(plausible and unwrapped or refTime)
end

local function positive(value) return type(value) == "number" and value > 0 and value or nil end

local function cleanCooldown(entry, characterTime, now)
    if type(entry) ~= "table" or type(entry.name) ~= "string" or entry.name == "" then return nil end
    local duration, recordedAt = positive(entry.duration), positive(entry.recordedAt)
    local readyAt = core.sanitizeReadyAt(entry.readyAt, recordedAt or characterTime)
    if recordedAt and recordedAt > now then
        -- The computer's clock was ahead. Everything that was recorded then counts as recorded now.
        readyAt = readyAt > recordedAt and now + readyAt - recordedAt or math.min(readyAt, now)
        recordedAt = now
    end
    if readyAt > now + core.MAX_COOLDOWN_SECONDS then readyAt = core.sanitizeReadyAt(readyAt, now) end
    if readyAt == 0 then return nil end
    return {
        name = entry.name,
        profession = entry.profession and tostring(entry.profession) or "Trade Skill",
        readyAt = readyAt,
        duration = duration and duration <= core.MAX_COOLDOWN_SECONDS and floor(duration) or nil,
        recordedAt = recordedAt and floor(recordedAt),
        group = entry.group,
        craft = entry.craft,
    }
end

local function cleanCooldowns(character, now)
    local clean = {}
    for _, entry in pairs(character.cooldowns) do
        local kept = cleanCooldown(entry, positive(character.lastSeen) or now, now)
        if kept then
            local key = "cd:" .. kept.name:lower()
            if not clean[key] or kept.readyAt > clean[key].readyAt then clean[key] = kept end
        end
    end
    character.cooldowns = clean
end

function core.sanitizeAllSavedCooldowns(now)
    local characters = core.ensureDB().characters
    for key, character in pairs(characters) do
        if type(key) == "string" and key:match(" %- Unknown$") then
            characters[key] = nil
        elseif type(character) == "table" and type(character.cooldowns) == "table" then
            cleanCooldowns(character, now)
        end
    end
end

-- Players delete a character and give its name to a new one; in Hardcore this happens every week. Records of
-- older companions have no GUID. They belong to the first character of the same class whose level is not
-- lower.
local function isOfAnother(record, guid, level)
    if record.guid then return record.guid ~= guid end
    local _, class = ask(UnitClass, "player")
    local known = textOr(record.class, "UNKNOWN")
    local hasOtherClass = known ~= "UNKNOWN" and known ~= textOr(class, known)
    return hasOtherClass or level < numberOr(record.level, 0)
end

-- If the character was renamed, removes and returns the record under its old name.
local function takeRenamed(characters, guid)
    for key, record in pairs(characters) do
        if type(record) == "table" and record.guid == guid then
            characters[key] = nil
            return record
        end
    end
end

-- The record with this key. If it belongs to another character, a new one is started. `since` is the time of
-- that start: the desktop's older data belong to the former character.
local function findRecord(characters, key, now)
    local record = ensureTable(characters, key)
    local guid, level = textOr(ask(UnitGUID, "player")), numberOr(ask(UnitLevel, "player"), 0)
    if not guid or level == 0 then return record end
    local isNew = next(record) == nil
    if isNew or isOfAnother(record, guid, level) then
        record = takeRenamed(characters, guid) or {}
        record.since = not isNew and now or record.since
        characters[key] = record
    end
    record.guid = guid
    return record
end

local function updateIdentity(record)
    local raceName, raceFile = ask(UnitRace, "player")
    local _, classFile = ask(UnitClass, "player")
    record.class = textOr(classFile) or record.class or "UNKNOWN"
    record.race = textOr(raceFile) or textOr(raceName) or record.race
    record.raceKey = core.normalizeRaceKey(raceFile, raceName) or record.raceKey
    record.faction = textOr(ask(UnitFactionGroup, "player")) or record.faction

    local level = numberOr(ask(UnitLevel, "player"), 0)
    if level > 0 then record.level = level end
    record.xp = numberOr(ask(UnitXP, "player"), record.xp)
    local xpMax = numberOr(ask(UnitXPMax, "player"), 0)
    if xpMax > 0 then record.xpMax = xpMax end
end

local function updatePosition(record)
    local zone, subZone, x, y, map = core.getPlayerMapCoords()
    -- Dungeons have no position, so the last one from outside must be removed.
    local hasMoved = zone and zone ~= record.zone
    if x or hasMoved then record.x, record.y, record.mapId = x, y, map end
    if zone then record.zone, record.subZone = zone, subZone end
    record.bindLocation = textOr(ask(GetBindLocation)) or record.bindLocation
end

-- Makes the tables that the modules need in every character's record.
function core.ensureRecordTables(record)
    ensureTable(record, "cooldowns")
    if type(record.quests) ~= "table" then record.quests = { completedCsv = "", active = {} } end
    local guide = ensureTable(record, "guide")
    ensureTable(guide, "progress")
    ensureTable(guide, "stepNotes")
    ensureTable(guide, "history")
    if ensureTable(guide, "hud").autoSync == nil then guide.hud.autoSync = true end
    return record
end

-- The cooldowns of other characters only change when these are played. So they are only checked once in each
-- session.
local cleanedCharacters

function core.ensureCharacterRecord()
    local key, name, realm = core.getCharKey()
    if not key then return nil end
    local characters = core.ensureDB().characters
    local now = time()
    if cleanedCharacters ~= characters then
        core.sanitizeAllSavedCooldowns(now)
        cleanedCharacters = characters
    end

    local record = findRecord(characters, key, now)
    record.name, record.realm, record.lastSeen = name, realm, now
    -- The desktop that may publish the character. Players download settings from others, which contain other
    -- people's characters.
    record.ledger = textOr(TallowickCodexLedger, "")
    core.ensureRecordTables(record)

    updateIdentity(record)
    updatePosition(record)
    for _, hook in ipairs(recordHooks) do pcall(hook, key, name, record) end
    return record, now, key
end
