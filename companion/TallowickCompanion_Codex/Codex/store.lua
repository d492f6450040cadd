-- The store with all records, which the game saves.
local _, collector = ...
local core = TallowickCompanionCore
local textOr, numberOr, ensureTable = core.textOr, core.numberOr, core.ensureTable
local floor, max, min = math.floor, math.max, math.min

local MAX_CODEX_ITEMS, MAX_CODEX_QUESTS, MAX_CODEX_NPCS = 30000, 12000, 12000
local MAX_CODEX_OBJECTS, MAX_CODEX_SPELLS, MAX_CODEX_RECIPES = 6000, 8000, 1500
local TRIM_EVICT_BATCH = 250

local caps = {
    items = MAX_CODEX_ITEMS, quests = MAX_CODEX_QUESTS, npcs = MAX_CODEX_NPCS, objects = MAX_CODEX_OBJECTS,
    spells = MAX_CODEX_SPELLS, recipes = MAX_CODEX_RECIPES, zoneMaps = math.huge,
}
collector.caps = caps

-- The game loads the saved file as a single piece of Lua code, which can contain at most 262,143 different
-- texts and numbers. A larger file cannot be loaded, and the next logout would replace it by an empty one.
-- `constants` is an estimate that is never too low. Only if it is above the limit are the texts and numbers
-- really counted, at logout.
local MAX_CONSTANTS, CONSTANTS_AFTER_DROP = 200000, 190000
local CONSTANTS_IN_NEW_RECORD, CONSTANTS_IN_UPDATE = 20, 4

local client = {}
collector.client = client
local openStore

-- If records are older than all others, the desktop thinks that they come from a restored copy. So the
-- records of a session must always be newer than those of the last one, even if the computer's clock was set
-- back.
local sessionStart

-- Whether a record comes from an older companion. Its texts may be damaged or contain the name of their
-- reader.
function collector.isOutdated(record)
    local since = collector.ensureCodexStore().textsSince
    return numberOr(record.ts, since) < since
end

function collector.refreshClient()
    openStore = nil
    client.toc = core.getClientTocVersion()
    client.flavor = core.getFlavor()
    client.realm = core.getRealm() or client.realm
    client.restricted = core.isRestrictedApiClient()
end

function collector.countRecords(records)
    local count = 0
    for _ in pairs(records) do count = count + 1 end
    return count
end

-- Gives the recordings a name, by which the desktop recognises copies. If an older companion started them,
-- the name is made so that all copies get the same one.
local function newOrigin(codex)
    if codex.updatedAt then return codex.updatedAt .. "-" .. collector.countRecords(codex.items) end
    return time() .. "-" .. tostring({}):match("%x*$")
end

-- Every write uses the store. It is only checked once in a session, or if it was replaced.
function collector.ensureCodexStore()
    local database = TallowickCompanionDB
    if openStore and type(database) == "table" and database.codex == openStore then return openStore end
    if not client.toc then collector.refreshClient() end
    openStore = ensureTable(core.ensureDB(), "codex")
    openStore.flavor, openStore.toc = client.flavor, client.toc
    openStore.realm = client.realm or openStore.realm or ""
    -- Stores the name of the desktop's ledger that counts all records from now on.
    openStore.ledger = textOr(TallowickCodexLedger)
    for kind in pairs(caps) do ensureTable(openStore, kind) end
    openStore.origin = textOr(openStore.origin) or newOrigin(openStore)
    collector.forgetOwners(openStore)
    sessionStart = numberOr(openStore.updatedAt, 0) + 1
    openStore.textsSince = openStore.textsSince or sessionStart
    return openStore
end

local counts = {}
collector.counts = counts

-- How many more records of a kind can be stored. Both the kind and the whole file have a limit.
function collector.roomFor(kind)
    local codex = collector.ensureCodexStore()
    counts[kind] = counts[kind] or collector.countRecords(codex[kind])
    local roomInFile = floor((MAX_CONSTANTS - numberOr(codex.constants, 0)) / CONSTANTS_IN_NEW_RECORD)
    return min(caps[kind] - counts[kind], roomInFile)
end
-- Items whose data are complete. They are remembered, because bags and auctions show the same items again and
-- again.
collector.completeItems = {}

-- The records of these kinds, the oldest first.
local function recordsByAge(codex, kinds)
    local records = {}
    for kind in pairs(kinds) do
        for key, record in pairs(codex[kind]) do
            local ts = type(record) == "table" and numberOr(record.ts, 0) or 0
            records[#records + 1] = { kind = kind, key = key, ts = ts }
        end
    end
    table.sort(records, function(one, other) return one.ts < other.ts end)
    return records
end

-- Removes the oldest records of a kind if it has clearly passed its limit.
local function trimCodexMap(codex, kind, isNew)
    if not counts[kind] then
        counts[kind] = collector.countRecords(codex[kind])
    elseif isNew then
        counts[kind] = counts[kind] + 1
    end
    if counts[kind] <= caps[kind] + TRIM_EVICT_BATCH then return end
    local oldest = recordsByAge(codex, { [kind] = true })
    for index = 1, #oldest - caps[kind] do codex[kind][oldest[index].key] = nil end
    counts[kind] = min(#oldest, caps[kind])
    collector.completeItems = {}
end

-- All keys are texts. In a list with numbers as keys, the game would write nil for missing ones, and readers
-- would stop there.
function collector.find(kind, id)
    local record = collector.ensureCodexStore()[kind][tostring(id)]
    return type(record) == "table" and record or nil
end

function collector.store(kind, id, record)
    local codex = collector.ensureCodexStore()
    local records, key = codex[kind], tostring(id)
    local isNew = records[key] == nil
    records[key] = record
    record.ts = max(time(), sessionStart)
    codex.updatedAt = record.ts
    if codex.constants then
        codex.constants = codex.constants + (isNew and CONSTANTS_IN_NEW_RECORD or CONSTANTS_IN_UPDATE)
    end
    trimCodexMap(codex, kind, isNew)
end

-- Adds a text or number to `uses`, or removes it. Returns the change in the number of different ones.
local function use(uses, value, change)
    local before = uses[value] or 0
    uses[value] = before + change
    return before == 0 and 1 or before + change == 0 and -1 or 0
end

local function useAll(uses, content, change)
    local different = 0
    for key, value in pairs(content) do
        if type(key) == "string" then different = different + use(uses, key, change) end
        if type(value) == "table" then
            different = different + useAll(uses, value, change)
        elseif type(value) ~= "boolean" then
            different = different + use(uses, value, change)
        end
    end
    return different
end

-- Removes what was recorded in other games until the file is small enough. The desktop has mostly read it.
local function dropElsewhere(codex, uses)
    for _, records in pairs(core.ensureDB().elsewhere or {}) do
        if codex.constants <= MAX_CONSTANTS then return end
        codex.constants = codex.constants + useAll(uses, { codex = records.codex }, -1)
        records.codex = nil
    end
end

function collector.keepLoadable()
    if type(core.ensureDB().codex) ~= "table" then return end
    local codex = collector.ensureCodexStore()
    if codex.constants and codex.constants <= MAX_CONSTANTS then return end
    local uses = {}
    codex.constants = useAll(uses, TallowickCompanionDB, 1)
    dropElsewhere(codex, uses)
    if codex.constants <= MAX_CONSTANTS then return end
    for _, oldest in ipairs(recordsByAge(codex, caps)) do
        if codex.constants <= CONSTANTS_AFTER_DROP then break end
        local records = codex[oldest.kind]
        codex.constants = codex.constants + useAll(uses, { [oldest.key] = records[oldest.key] }, -1)
        records[oldest.key] = nil
    end
end
