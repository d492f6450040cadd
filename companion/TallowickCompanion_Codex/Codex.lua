-- The Codex Collector. It records what the player's client shows of the game world, into
-- TallowickCompanionDB.codex: items, quests, creatures, objects, spells, recipes and zone maps. What cannot
-- be read at once is read later in small steps, and nothing is read from tooltips in combat.
local core = TallowickCompanionCore
if not core then return end

local ask, strip, textOr, numberOr = core.ask, core.strip, core.textOr, core.numberOr
local isInCombat, ensureTable = core.isInCombat, core.ensureTable
local floor, max, min = math.floor, math.max, math.min

local MAX_CODEX_ITEMS, MAX_CODEX_QUESTS, MAX_CODEX_NPCS = 30000, 12000, 12000
local MAX_CODEX_OBJECTS, MAX_CODEX_SPELLS, MAX_CODEX_RECIPES = 6000, 8000, 1500
local TRIM_EVICT_BATCH = 250
local MAX_ID = 5000000
local MAX_SPAWN_CELLS = 64
local NPC_GUID_COOLDOWN_SEC = 15

local caps = {
    items = MAX_CODEX_ITEMS, quests = MAX_CODEX_QUESTS, npcs = MAX_CODEX_NPCS, objects = MAX_CODEX_OBJECTS,
    spells = MAX_CODEX_SPELLS, recipes = MAX_CODEX_RECIPES, zoneMaps = math.huge,
}

-- What each event of the game does, and those that restricted clients forbid. A section with many functions
-- of its own is closed and registers them here: Lua allows 200 names in a file.
local events, openEvents = {}, {}

-- Tells whether an action may run again: at most once in so many seconds.
local lastRuns = {}
local function isDue(name, seconds)
    local now = GetTime()
    if lastRuns[name] and now - lastRuns[name] < seconds then return false end
    lastRuns[name] = now
    return true
end

-- The first `limit` bytes of a text, without a broken character at the end.
local function cut(text, limit)
    if #text <= limit then return text end
    while limit > 0 and text:byte(limit + 1) >= 0x80 and text:byte(limit + 1) < 0xC0 do limit = limit - 1 end
    return text:sub(1, limit)
end

local function tickUp(counters, key, default) counters[key] = numberOr(counters[key], default or 0) + 1 end

-- Sets an entry; tells whether it differs from before.
local function setEntry(entries, key, value)
    key = tostring(key)
    if entries[key] == value then return false end
    entries[key] = value
    return true
end

local function isFilled(text) return type(text) == "string" and text ~= "" end

-- Amounts count only when there are any.
local function amount(value, default)
    value = numberOr(value, 0)
    return value > 0 and floor(value) or default
end

------------------------------------------------------------------------------------------------------------
-- The store

local client = {}
local openStore

local function refreshClient()
    openStore = nil
    client.toc = core.getClientTocVersion()
    client.flavor = core.isForeverClient() and "forever" or client.toc >= 100000 and "retail"
        or client.toc >= 30000 and "classic" or client.toc >= 20000 and "classic_anniversary" or "classic_era"
    client.realm = core.getRealm() or client.realm
    client.restricted = core.isRestrictedApiClient()
end

-- Every write asks for the store; it is put in order once a session, or when another one took its place.
local function ensureCodexStore()
    local database = TallowickCompanionDB
    if openStore and type(database) == "table" and database.codex == openStore then return openStore end
    if not client.toc then refreshClient() end
    openStore = ensureTable(core.ensureDB(), "codex")
    openStore.flavor, openStore.toc = client.flavor, client.toc
    openStore.realm = client.realm or openStore.realm or ""
    -- Tells which desktop counts what is recorded from now on.
    openStore.ledger = textOr(TallowickCodexLedger)
    for kind in pairs(caps) do ensureTable(openStore, kind) end
    return openStore
end

local counts = {}
-- The items that are known to need nothing more: bags and auctions show the same ones over and over.
local completeItems = {}

local function countRecords(records)
    local count = 0
    for _ in pairs(records) do count = count + 1 end
    return count
end

local function ageOf(record) return type(record) == "table" and numberOr(record.ts, 0) or 0 end

-- Drops the oldest records of a kind when it has grown a batch beyond its cap.
local function trimCodexMap(kind, records, isNew)
    if not counts[kind] then
        counts[kind] = countRecords(records)
    elseif isNew then
        counts[kind] = counts[kind] + 1
    end
    if counts[kind] <= caps[kind] + TRIM_EVICT_BATCH then return end

    local times = {}
    for _, record in pairs(records) do times[#times + 1] = ageOf(record) end
    local excess = #times - caps[kind]
    counts[kind] = #times
    if excess <= 0 then return end
    table.sort(times)
    local newestDropped = times[excess]
    local older = 0
    while older < excess and times[older + 1] < newestDropped do older = older + 1 end
    local sameAge = excess - older
    for key, record in pairs(records) do
        local ts = ageOf(record)
        if ts == newestDropped and sameAge > 0 then
            records[key], sameAge = nil, sameAge - 1
        elseif ts < newestDropped then
            records[key] = nil
        end
    end
    counts[kind] = caps[kind]
    completeItems = {}
end

-- Every table is keyed by text: the game fills the gaps of a list of numbers with nil, where readers stop.
local function find(kind, id)
    local record = ensureCodexStore()[kind][tostring(id)]
    return type(record) == "table" and record or nil
end

-- The game loads the saved file as one Lua chunk. It holds at most 262,143 different texts and numbers; a
-- file with more does not load, and the next logout would overwrite everything. `constants` in the store is
-- a high estimate of them; only when it passes the limit are they counted, at logout.
local MAX_CONSTANTS, CONSTANTS_AFTER_DROP = 200000, 190000
local CONSTANTS_IN_NEW_RECORD, CONSTANTS_IN_UPDATE = 20, 4

local function store(kind, id, record)
    local codex = ensureCodexStore()
    local records, key = codex[kind], tostring(id)
    local isNew = records[key] == nil
    records[key] = record
    record.ts = time()
    codex.updatedAt = record.ts
    if codex.constants then
        codex.constants = codex.constants + (isNew and CONSTANTS_IN_NEW_RECORD or CONSTANTS_IN_UPDATE)
    end
    trimCodexMap(kind, records, isNew)
end

-- Adds a text or number to `uses`, or takes it away; tells how many more different ones there are.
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

local function recordsByAge(codex)
    local records = {}
    for kind in pairs(caps) do
        for key, record in pairs(codex[kind]) do
            records[#records + 1] = { kind = kind, key = key, ts = ageOf(record) }
        end
    end
    table.sort(records, function(one, other) return one.ts < other.ts end)
    return records
end

local function keepLoadable()
    if type(core.ensureDB().codex) ~= "table" then return end
    local codex = ensureCodexStore()
    if codex.constants and codex.constants <= MAX_CONSTANTS then return end
    local uses = {}
    codex.constants = useAll(uses, TallowickCompanionDB, 1)
    if codex.constants <= MAX_CONSTANTS then return end
    for _, oldest in ipairs(recordsByAge(codex)) do
        if codex.constants <= CONSTANTS_AFTER_DROP then break end
        local records = codex[oldest.kind]
        codex.constants = codex.constants + useAll(uses, { [oldest.key] = records[oldest.key] }, -1)
        records[oldest.key] = nil
    end
end

------------------------------------------------------------------------------------------------------------
-- Ids

local function validId(id)
    id = id and floor(id)
    return id and id >= 1 and id < MAX_ID and id or nil
end

local function itemIdOf(item)
    if core.isSafeNumber(item) then return validId(item) end
    if not core.isSafeString(item) then return nil end
    return validId(tonumber(item:match("item:(%d+)") or item:match("^%d+$") or item:match("^g:(%d+)")
        or item:match("^(%d+):")))
end

local function questIdOf(id) return core.isSafeNumber(id) and validId(id) or nil end

local entityKinds = { Creature = "npcs", Vehicle = "npcs", GameObject = "objects" }

-- What a GUID names: "npcs" or "objects", and the id.
local function entityOf(guid)
    if not core.isSafeString(guid) then return nil end
    local kind, id = guid:match("^(%a+)%-%d+%-%d+%-%d+%-%d+%-(%d+)%-")
    id = tonumber(id)
    if id and id > 0 and entityKinds[kind] then return entityKinds[kind], id end
end

-- The id that a link holds for the first of two kinds, or else for the second.
local function linkId(link, kind, otherKind)
    link = textOr(link, "")
    return tonumber(link:match(kind .. ":(%d+)") or link:match(otherKind .. ":(%d+)"))
end

------------------------------------------------------------------------------------------------------------
-- Tooltips

local scanTip

local function openScanTip(method, subject)
    if client.restricted or isInCombat() then return nil end
    scanTip = scanTip or core.newScanTip("TallowickCodexScanTip")
    return scanTip:fill(method, subject)
end

-- The client's tooltip data, or the scan tooltip where there is none and the client allows one.
local function openTooltip(dataCall, subject, link)
    if not C_TooltipInfo or not C_TooltipInfo[dataCall] then return openScanTip("SetHyperlink", link) end
    return not isInCombat() and ask(C_TooltipInfo[dataCall], subject) or nil
end

-- The lines from the second up to `last` that say something; nothing when there are none.
local function readLines(tooltip, last)
    local lines = {}
    for index = 2, tooltip and min(last, core.tooltipLength(tooltip)) or 0 do
        local left, right = core.tooltipLine(tooltip, index)
        if left ~= "" and not core.isLoadingText(left) then lines[#lines + 1] = core.joinLine(left, right) end
    end
    return lines[1] and lines or nil
end

local function readQuestTooltip(id)
    local link = "quest:" .. id
    local tooltip = openTooltip("GetHyperlink", link, link)
    if not tooltip then return nil end
    local title = core.tooltipLine(tooltip, 1)
    if title == "" or core.isLoadingText(title) or title:lower():match("^retrieving") then title = nil end
    local lines = readLines(tooltip, 18)
    return title, lines and table.concat(lines, "\n")
end

------------------------------------------------------------------------------------------------------------
-- Items

local function isItemComplete(id)
    if completeItems[id] then return true end
    local record = find("items", id)
    completeItems[id] = record and isFilled(record.name) and isFilled(record.icon)
        and type(record.lines) == "table" and record.lines[1] ~= nil or nil
    return completeItems[id] == true
end

-- Records an item given by id or link; tells its id, and whether its tooltip is known now.
local function recordCodexItem(item)
    local id = itemIdOf(item)
    if not id then return nil, false end
    if isItemComplete(id) then return id, true end
    local name, _, quality, level, required, kind, subKind, _, equipLoc, icon, sell, class, subclass =
        core.getItemInfo(id)
    if not textOr(name) then return id, false end

    local _, instantKind, instantSubKind, instantEquipLoc, instantIcon, instantClass, instantSubclass =
        core.getItemInfoInstant(id)
    local previous = find("items", id) or {}
    icon = icon or instantIcon
    local record = {
        id = id, name = name,
        quality = numberOr(quality, previous.quality or 1),
        ilvl = numberOr(level, previous.ilvl or 0),
        rlvl = numberOr(required, previous.rlvl or 0),
        type = textOr(kind) or textOr(instantKind, ""),
        subType = textOr(subKind) or textOr(instantSubKind, ""),
        equipLoc = textOr(equipLoc) or textOr(instantEquipLoc, ""),
        icon = icon and tostring(icon) or previous.icon or "",
        sell = numberOr(sell, previous.sell or 0),
        cls = numberOr(class) or numberOr(instantClass, 0),
        sub = numberOr(subclass) or numberOr(instantSubclass, 0),
        lines = readLines(openTooltip("GetItemByID", id, "item:" .. id), 24) or previous.lines,
    }
    store("items", id, record)
    return id, record.lines ~= nil
end

-- A frame records only so many items itself, whatever was opened; the back-scan takes the others.
local FRAME_ITEM_BUDGET = 48
local frameTime, frameItems = 0, 0

local function hasFrameBudget()
    local now = GetTime()
    if now ~= frameTime then frameTime, frameItems = now, 0 end
    frameItems = frameItems + 1
    return frameItems <= FRAME_ITEM_BUDGET
end

local enqueueItemForBackscan

-- Records an item now or later; tells its id.
local function collectItem(item)
    local id = itemIdOf(item)
    if not id or isItemComplete(id) then return id end
    if not hasFrameBudget() or not select(2, recordCodexItem(id)) then enqueueItemForBackscan(id) end
    return id
end

------------------------------------------------------------------------------------------------------------
-- Spells

local function spellInfo(spell)
    if C_Spell and C_Spell.GetSpellInfo then
        local info = ask(C_Spell.GetSpellInfo, spell)
        if not info then return nil end
        local id = info.spellID
        return textOr(info.name), textOr(ask(C_Spell.GetSpellSubtext, id)), info.iconID, id
    end
    local name, rank, icon, _, _, _, id = ask(GetSpellInfo, spell)
    return textOr(name), textOr(rank), icon, id
end

local castTimes = { ["Instant"] = true, ["Instant cast"] = true, ["Channeled"] = true }

-- Cost, range, cast time and cooldown stand in the first lines under the name, in no fixed places.
local function readSpellFacts(record, tooltip)
    for index = 2, tooltip and min(4, core.tooltipLength(tooltip)) or 0 do
        local left, right = core.tooltipLine(tooltip, index)
        local rightOrLeft = right ~= "" and right or left
        if left:find("Mana") or left:find("Rage") or left:find("Energy") then record.cost = left end
        if right:find("yd") or left:find("yd range") then record.range = rightOrLeft end
        if left:find("cast") or castTimes[left] then record.cast = left end
        if left:find("cooldown") or right:find("cooldown") then record.cd = rightOrLeft end
    end
end

local function recordCodexSpellById(id, className, rankHint)
    id = numberOr(id, 0)
    if id <= 0 then return end
    local previous = find("spells", id) or {}
    if type(previous.lines) == "table" and previous.lines[1] and isFilled(previous.icon) then return end
    local name, rank, icon = spellInfo(id)
    if not name then return end
    icon = icon or ask(GetSpellTexture, id)

    local record = {
        id = id, name = name, rank = rank or textOr(rankHint, ""), icon = icon and tostring(icon) or "",
        cls = textOr(className, ""), cost = "", range = "", cast = "", cd = "",
    }
    local tooltip = openTooltip("GetSpellByID", id, "spell:" .. id)
    readSpellFacts(record, tooltip)
    record.lines = readLines(tooltip, 14) or previous.lines
    store("spells", id, record)
end

------------------------------------------------------------------------------------------------------------
-- Creatures and objects

-- Counts a sighting at a position; positions in one cell of half a map percent are one pin.
local function recordSpawnPin(record, zone, x, y)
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

local function recordPlace(record)
    local zone, _, x, y = core.getPlayerMapCoords()
    if not zone then return end
    record.zone = zone
    recordSpawnPin(record, zone, x, y)
end

local newRecords = {
    npcs = function(id) return { id = id, name = "", kills = 0, drops = {}, vendor = {} } end,
    objects = function(id) return { id = id, name = "", opens = 0, drops = {} } end,
}

local function findOrNew(kind, id) return find(kind, id) or newRecords[kind](id) end

-- Nothing for the word that stands in for a name the client has not heard yet.
local function knownName(name)
    name = textOr(name)
    return name ~= "Unknown" and name or nil
end

local function unitName(unit) return knownName((ask(UnitName, unit))) end

-- Restricted clients hide units in combat and in instances.
local function areUnitsHidden()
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

local ranks = { worldboss = 3, Boss = 3, rareelite = 2, rare = 4 }

local function updateTraits(record, unit)
    local class, rank = textOr(ask(UnitClassification, unit), "normal"), numberOr(record.rank, 0)
    record.rank = ranks[class] or class == "elite" and max(rank, 1) or rank
    local kind = textOr((ask(UnitCreatureType, unit)))
    if kind and kind ~= "Not specified" then record.ctype = kind end
    local health = client.restricted and 0 or numberOr(ask(UnitHealthMax, unit), 0)
    if health > 100 then record.maxHp = max(numberOr(record.maxHp, 0), health) end
    local faction, reaction = textOr((ask(UnitFactionGroup, unit))), ask(UnitReaction, unit, "player")
    if faction == "Alliance" or faction == "Horde" then
        record.fac = faction
    elseif core.isSafeNumber(reaction) then
        record.fac = reaction >= 4 and "Neutral" or "Hostile"
    end
end

-- The game shows a creature's subtitle only in the second line of its tooltip. The one under the mouse may
-- still hold what it showed before.
local function updateSubtitle(record, unit)
    if unit ~= "mouseover" or client.restricted or isFilled(record.sub) then return end
    local title, line = GameTooltipTextLeft1, GameTooltipTextLeft2
    if not line or not strip(title:GetText()):find(record.name, 1, true) then return end
    local text = strip(line:GetText())
    if #text >= 2 and #text <= 48 and not text:match("^Level ") then record.sub = text end
end

local npcRecordedAt = {}

-- Records the creature behind a unit; tells its id, GUID and record.
local function recordCodexNpcUnit(unit)
    if areUnitsHidden() or not ask(UnitExists, unit) or ask(UnitIsPlayer, unit) then return nil end
    local guid = ask(UnitGUID, unit)
    local kind, id = entityOf(guid)
    if kind ~= "npcs" then return nil end
    local now = GetTime()
    if npcRecordedAt[guid] and now - npcRecordedAt[guid] < NPC_GUID_COOLDOWN_SEC then
        local record = find("npcs", id)
        if record then return id, guid, record end
    end
    local name = unitName(unit)
    if not name then return nil end
    npcRecordedAt[guid] = now

    local record = findOrNew("npcs", id)
    record.name = name
    updateLevel(record, numberOr(ask(UnitLevel, unit), 0))
    updateTraits(record, unit)
    updateSubtitle(record, unit)
    recordPlace(record)
    store("npcs", id, record)
    return id, guid, record
end

local lastObject = { name = nil, at = 0 }

-- Notes the text as the name of an object when it can be one; returns the name then.
local function noteObjectName(text)
    local name = knownName(strip(text))
    if not name or #name < 3 or #name > 64 then return nil end
    lastObject.name, lastObject.at = name, GetTime()
    return name
end

-- Records the object behind a unit, which some quests are taken from or brought to.
local function recordCodexWorldObjectUnit(unit)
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

-- The herb, vein or chest that the player is opening, until its loot is taken.
local openedNode

-- They have no unit: the player's cast names them.
local function recordCastTarget(unit, target)
    if not core.isSafeString(unit) or unit ~= "player" or isInCombat() or areUnitsHidden() then return end
    -- The player and the group are units under their names.
    if strip(target) == unitName("target") or ask(UnitExists, target) then return end
    local name = noteObjectName(target)
    local zone, _, x, y = core.getPlayerMapCoords()
    if not name or not zone or not x or x <= 0 or y <= 0 then return end
    local key = "n:" .. name:lower()
    local record = find("objects", key) or { id = 0, name = name, zone = zone, opens = 0 }
    record.zone = record.zone or zone
    recordSpawnPin(record, zone, x, y)
    store("objects", key, record)
    openedNode = { key = key, at = GetTime() }
end

local function closeNode(unit)
    if unit == nil or core.isSafeString(unit) and unit == "player" then openedNode = nil end
end

------------------------------------------------------------------------------------------------------------
-- Loot

local objectivesText

-- What the quests in the log ask for, in lower case. Kept until the log changes.
local function questObjectives()
    if objectivesText then return objectivesText end
    local lines = {}
    for index = 1, GetQuestLogLeaderBoard and min(80, core.getQuestLogSize()) or 0 do
        local _, _, isHeader = core.getQuestLogEntry(index)
        for number = 1, isHeader and 0 or min(6, numberOr(ask(GetNumQuestLeaderBoards, index), 0)) do
            lines[#lines + 1] = strip((ask(GetQuestLogLeaderBoard, number, index))):lower()
        end
    end
    objectivesText = table.concat(lines, "\n")
    return objectivesText
end

local function isWanted(name)
    return type(name) == "string" and #name >= 3 and questObjectives():find(name:lower(), 1, true) ~= nil
end

local QUEST_ITEM_CLASS = 12
local lootCounters = { npcs = { "kills", "qKills" }, objects = { "opens", "qOpens" } }
local looted = {}

-- Adds a loot slot to the creature or object it came from, which is given by its GUID or as the opened node;
-- `window` holds what this loot window has met.
local function creditLoot(window, source, itemId, isQuestItem)
    if not source then return false end
    local isNode = source == openedNode
    local kind, id = "objects", isNode and source.key
    if not isNode then kind, id = entityOf(source) end
    if not kind then return false end
    -- A picked pocket is no kill, and the corpse is still to come.
    if source == window.living then return true end
    local record = findOrNew(kind, id)
    local total, forQuests = unpack(lootCounters[kind])
    if not looted[source] then
        if not window.met[source] then
            window.met[source] = true
            tickUp(record, total)
            if kind == "objects" and not isNode then
                local isRecent = GetTime() - lastObject.at <= 12
                if not isFilled(record.name) and isRecent then record.name = lastObject.name or "" end
                recordPlace(record)
            end
        end
        if not window.wanted[source] and (isQuestItem or isWanted(record.name)) then
            window.wanted[source] = true
            tickUp(record, forQuests)
        end
        if itemId then tickUp(ensureTable(record, "drops"), tostring(itemId)) end
        if itemId and isQuestItem then tickUp(ensureTable(record, "qDrops"), tostring(itemId)) end
    end
    store(kind, id, record)
    return true
end

-- Tells the GUID of the target when it is a dead creature, or else when it is a living one.
local function lootTarget()
    if areUnitsHidden() or not ask(UnitExists, "target") then return nil end
    local guid = ask(UnitGUID, "target")
    if entityOf(guid) ~= "npcs" then return nil end
    if not ask(UnitIsDead, "target") then return nil, guid end
    recordCodexNpcUnit("target")
    return guid
end

-- Where the client does not tell the source of loot: the node that the player has opened, or the corpse.
local function unnamedSource(corpse)
    return openedNode and GetTime() - openedNode.at <= 12 and openedNode or corpse
end

local function scanLootSlot(window, slot, source)
    local link = textOr(ask(GetLootSlotLink, slot), "")
    local itemId = collectItem(link)
    local class = itemId and select(6, core.getItemInfoInstant(itemId))
    local isQuestItem = itemId ~= nil and (class == QUEST_ITEM_CLASS or isWanted(link:match("%[(.-)%]")))
    local first, _, second = ask(GetLootSourceInfo, slot)
    local credited = creditLoot(window, first, itemId, isQuestItem)
    credited = creditLoot(window, second, itemId, isQuestItem) or credited
    -- What comes out of a clam, or of an item that is disenchanted, tells that item as its source.
    if credited or not source or first or looted[source] then return end
    creditLoot(window, source, itemId, isQuestItem)
end

-- One window raises two events; the second finds every GUID counted.
local function scanCodexLoot()
    local slots = numberOr(ask(GetNumLootItems), 0)
    if slots == 0 then return end
    local corpse, living = lootTarget()
    local window = { met = {}, wanted = {}, living = living }
    local source = unnamedSource(corpse)
    for slot = 1, slots do scanLootSlot(window, slot, source) end
    for met in pairs(window.met) do looted[met] = true end
end

------------------------------------------------------------------------------------------------------------
-- Windows of merchants, trainers and professions

do
    local function recordNpcOrTarget()
        local id, _, record = recordCodexNpcUnit("npc")
        if not id then id, _, record = recordCodexNpcUnit("target") end
        return id, record
    end

    -- A price is written once, and again when a known one differs; 0 means "not seen".
    local function changePrice(prices, id, price)
        return (prices[tostring(id)] == nil or price > 0) and setEntry(prices, id, price)
    end

    -- The price of an offer and the number of pieces that it is for.
    local function merchantOffer(index)
        local offer = C_MerchantFrame and ask(C_MerchantFrame.GetItemInfo, index)
        if offer then return offer.price, offer.stackCount end
        return select(3, ask(GetMerchantItemInfo, index))
    end

    local function scanMerchantCosts(merchant, index, itemId)
        local changed = false
        for number = 1, min(5, numberOr(ask(GetMerchantItemCostInfo, index), 0)) do
            local _, quantity, link = ask(GetMerchantItemCostItem, index, number)
            local costId = collectItem(link)
            if costId and merchant then
                local costs = ensureTable(ensureTable(merchant, "currencyCosts"), tostring(itemId))
                changed = setEntry(costs, costId, amount(quantity, 1)) or changed
            end
        end
        return changed
    end

    local function scanMerchant()
        local id, merchant = recordNpcOrTarget()
        local changed = false
        for index = 1, min(200, numberOr(ask(GetMerchantNumItems), 0)) do
            local itemId = collectItem(ask(GetMerchantItemLink, index))
            if itemId then
                local price, quantity = merchantOffer(index)
                price, quantity = amount(price, 0), max(1, numberOr(quantity, 1))
                if merchant then
                    local prices = ensureTable(merchant, "vendor")
                    changed = changePrice(prices, itemId, floor(price / quantity + 0.5)) or changed
                end
                changed = scanMerchantCosts(merchant, index, itemId) or changed
            end
        end
        if changed then store("npcs", id, merchant) end
    end

    -- The spell that a trainer offers. Its name would find the rank that the player knows already.
    local function offeredSpell(index)
        if C_TooltipInfo and C_TooltipInfo.GetTrainerService then
            local tooltip = ask(C_TooltipInfo.GetTrainerService, index)
            return tooltip and tooltip.type ~= Enum.TooltipDataType.Item and numberOr(tooltip.id)
        end
        local tooltip = openScanTip("SetTrainerService", index)
        return tooltip and numberOr((select(2, ask(tooltip.GetSpell, tooltip))))
    end

    local function scanTrainer()
        local id, trainer = recordNpcOrTarget()
        if not id then return end
        local changed = false
        for index = 1, min(300, numberOr(ask(GetNumTrainerServices), 0)) do
            local name, _, kind = ask(GetTrainerServiceInfo, index)
            if textOr(name) and kind ~= "header" then
                local link = textOr(ask(GetTrainerServiceItemLink, index), "")
                if link:find("item:", 1, true) then collectItem(link) end
                local spellId = linkId(link, "spell", "enchant") or offeredSpell(index)
                if spellId then
                    ask(recordCodexSpellById, spellId)
                    local cost = amount(ask(GetTrainerServiceCost, index), 0)
                    changed = changePrice(ensureTable(trainer, "teaches"), spellId, cost) or changed
                end
            end
        end
        if changed then store("npcs", id, trainer) end
    end

    -- The profession window is read again after every craft: what was read whole this session is left alone.
    local wholeRecipes = {}

    -- Reads the reagents of a line of the window; tells whether the client knew them all.
    local function readReagents(index, count, link, info)
        local reagents, isWhole = {}, true
        for number = 1, count do
            local id = collectItem(ask(link, index, number))
            local _, _, needed = ask(info, index, number)
            if id then reagents[tostring(id)] = amount(needed, 1) else isWhole = false end
        end
        return reagents, isWhole
    end

    local RECIPES_A_STEP = 50
    local scanRecipesLater

    -- Newer clients describe each recipe in a record: a few are read at a time.
    local function scanLearnedRecipes(profession, recipes)
        local basic = Enum and Enum.CraftingReagentType and Enum.CraftingReagentType.Basic
        local left = RECIPES_A_STEP
        for _, id in ipairs(recipes) do
            local name = wholeRecipes[id] == nil and core.getLearnedRecipe(id)
            local recipe = name and ask(C_TradeSkillUI.GetRecipeSchematic, id, false)
            if recipe then
                if left == 0 then return scanRecipesLater(0.5) end
                left = left - 1
                local reagents = {}
                for _, slot in ipairs(recipe.reagentSlotSchematics or {}) do
                    local isBasic = not basic or slot.reagentType == basic
                    local reagent = isBasic and slot.reagents and slot.reagents[1]
                    local itemId = reagent and collectItem(reagent.itemID)
                    if itemId then reagents[tostring(itemId)] = amount(slot.quantityRequired, 1) end
                end
                local least = amount(recipe.quantityMin, 1)
                store("recipes", id, { id = id, name = name, prof = profession,
                    outId = collectItem(recipe.outputItemID) or 0,
                    outCnt = floor((least + amount(recipe.quantityMax, least)) / 2), reagents = reagents })
                wholeRecipes[id] = true
            end
        end
    end

    local function scanTradeSkill()
        if isInCombat() then return end
        local open, recipes = core.getOpenProfession()
        if open then return scanLearnedRecipes(open, recipes) end
        if not isDue("professions", 1.5) then return end
        local profession = textOr((ask(GetTradeSkillLine)))
        if not profession or profession == "UNKNOWN" then return end
        for index = 1, min(400, numberOr(ask(GetNumTradeSkills), 0)) do
            local name, kind = ask(GetTradeSkillInfo, index)
            local id = linkId(ask(GetTradeSkillRecipeLink, index), "enchant", "spell")
            if id and not wholeRecipes[id] and kind ~= "header" and kind ~= "subheader" then
                local least, most = ask(GetTradeSkillNumMade, index)
                least = numberOr(least, 0)
                local made = least > 0 and max(1, floor((least + numberOr(most, least)) / 2)) or 1
                local product = ask(GetTradeSkillItemLink, index)
                local count = min(12, numberOr(ask(GetTradeSkillNumReagents, index), 0))
                local reagents, isWhole =
                    readReagents(index, count, GetTradeSkillReagentItemLink, GetTradeSkillReagentInfo)
                store("recipes", id, { id = id, name = textOr(name, ""), prof = profession,
                    outId = collectItem(product) or 0, outCnt = made, reagents = reagents })
                wholeRecipes[id] = isWhole and product ~= nil
            end
        end
    end

    scanRecipesLater = core.postpone(scanTradeSkill)

    local function scanCraft()
        local profession = textOr((ask(GetCraftDisplaySkillLine)))
        if not profession then return end
        for index = 1, min(400, numberOr(ask(GetNumCrafts), 0)) do
            local name, _, kind = ask(GetCraftInfo, index)
            local id = linkId(ask(GetCraftItemLink, index), "enchant", "spell") or select(4, spellInfo(name))
            if id and not wholeRecipes[id] and kind ~= "header" then
                ask(recordCodexSpellById, id)
                local count = min(8, numberOr(ask(GetCraftNumReagents, index), 0))
                local reagents, isWhole =
                    readReagents(index, count, GetCraftReagentItemLink, GetCraftReagentInfo)
                store("recipes", id, { id = id, name = textOr(name, ""), prof = profession,
                    outId = 0, outCnt = 1, reagents = reagents })
                wholeRecipes[id] = isWhole
            end
        end
    end

    events.TRAINER_SHOW, events.TRAINER_UPDATE = scanTrainer, scanTrainer
    events.MERCHANT_SHOW, events.MERCHANT_UPDATE = scanMerchant, scanMerchant
    events.CRAFT_SHOW, events.CRAFT_UPDATE = scanCraft, scanCraft
    events.TRADE_SKILL_SHOW, events.TRADE_SKILL_UPDATE = scanTradeSkill, scanTradeSkill
    events.TRADE_SKILL_LIST_UPDATE = scanTradeSkill
end

------------------------------------------------------------------------------------------------------------
-- Quests

local enqueueQuestForBackscan

local function isQuestComplete(id)
    local record = find("quests", id)
    return record ~= nil and isFilled(record.name) and (isFilled(record.obj) or isFilled(record.desc))
end

local function questRecord(id) return find("quests", id) or { id = id } end

-- Sets a field that is still empty, absent or 0.
local function fill(record, field, value)
    if record[field] == nil or record[field] == "" or record[field] == 0 then record[field] = value end
end

local function scanGossip()
    local id, _, npc = recordCodexNpcUnit("npc")
    if not id or not C_GossipInfo then return end
    local changed = false
    local function note(quests, field)
        for _, quest in ipairs(quests or {}) do
            local questId = questIdOf(quest.questID)
            if questId then
                enqueueQuestForBackscan(questId)
                changed = setEntry(ensureTable(npc, field), questId, 1) or changed
            end
        end
    end
    note(ask(C_GossipInfo.GetAvailableQuests), "startsQuests")
    note(ask(C_GossipInfo.GetActiveQuests), "endsQuests")
    if changed then store("npcs", id, npc) end
end

-- Notes who offered ("start") or completed ("end") the quest.
local function noteQuestSource(record, stage)
    for _, unit in ipairs { "questnpc", "npc", "target" } do
        local id, _, npc = recordCodexNpcUnit(unit)
        if id then
            record[stage .. "NpcId"] = id
            if isFilled(npc.name) then record[stage .. "Npc"] = npc.name end
            return
        end
        id = recordCodexWorldObjectUnit(unit)
        if id then
            record[stage .. "ObjectId"] = id
            return
        end
    end
end

-- Once the dialog is closed the target may be anybody: it counts only when no dialog has told the source.
local function guessQuestSource(record, stage)
    if record[stage .. "NpcId"] or record[stage .. "ObjectId"] then return end
    noteQuestSource(record, stage)
end

local function collectRewards(kind, count)
    local ids = {}
    for index = 1, min(8, numberOr(ask(count), 0)) do
        ids[#ids + 1] = collectItem(ask(GetQuestItemLink, kind, index))
    end
    return ids[1] and ids
end

local function scanOpenQuest(stage)
    local id, title = questIdOf(ask(GetQuestID)), textOr(ask(GetTitleText))
    if not id or not title then return end
    local record = questRecord(id)
    local zone, _, x, y = core.getPlayerMapCoords()
    record.name = title
    fill(record, "zone", zone)
    noteQuestSource(record, stage)
    if stage == "start" and x then record.x, record.y = x, y end

    local objectives, description = textOr(ask(GetObjectiveText)), textOr(ask(GetQuestText))
    if objectives then record.obj = cut(objectives, 500) end
    if description then fill(record, "desc", cut(description, 650)) end
    record.money = amount(ask(GetRewardMoney), record.money)
    record.xp = amount(ask(GetRewardXP), record.xp)
    record.rewards = collectRewards("reward", GetNumQuestRewards) or record.rewards
    record.choices = collectRewards("choice", GetNumQuestChoices) or record.choices
    store("quests", id, record)
end

local function questAccepted(first, second)
    local id = numberOr(second, 0) > 0 and questIdOf(second) or questIdOf(first)
    if not id then return end
    local record = questRecord(id)
    local zone, _, x, y = core.getPlayerMapCoords()
    guessQuestSource(record, "start")
    fill(record, "zone", zone)
    if x and numberOr(record.x, 0) == 0 then record.x, record.y = x, y end
    store("quests", id, record)
    enqueueQuestForBackscan(id)
end

local harvestCharacterCompletedQuests

local function questTurnedIn(id, experience, money)
    id = questIdOf(id)
    if id then
        local record = questRecord(id)
        guessQuestSource(record, "end")
        record.xp, record.money = amount(experience, record.xp), amount(money, record.money)
        store("quests", id, record)
        enqueueQuestForBackscan(id)
    end
    C_Timer.After(2.0, function() pcall(harvestCharacterCompletedQuests) end)
end

-- The client tells objectives with the player's progress: "Boar slain: 3/10". The quest asks for the 10.
local PROGRESS = "%d+/(%d+)"
local function withoutProgress(text) return (text:gsub(PROGRESS, "%1")) end

-- The stripped texts of a quest's objectives.
local function objectiveTexts(id, most)
    local texts = {}
    for _, objective in ipairs(C_QuestLog and ask(C_QuestLog.GetQuestObjectives, id) or {}) do
        local text = withoutProgress(strip(objective.text))
        if text ~= "" and #texts < most then texts[#texts + 1] = text end
    end
    return texts
end

local function leaderBoardTexts(index, most)
    local texts = {}
    for number = 1, min(most, numberOr(ask(GetNumQuestLeaderBoards, index), 0)) do
        local text = withoutProgress(strip((ask(GetQuestLogLeaderBoard, number, index))))
        if text ~= "" then texts[#texts + 1] = text end
    end
    return texts
end

-- Calls update(record, title, level, header, index) for the quests among the first `most` entries of the log,
-- which is read over and over: a quest is stored only when that changed something.
local function updateQuestsFromLog(most, update)
    local header
    for index = 1, min(most, core.getQuestLogSize()) do
        local title, level, isHeader, id = core.getQuestLogEntry(index)
        id = questIdOf(id)
        if isHeader then
            header = title
        elseif id and title then
            local record = questRecord(id)
            local name, oldLevel, zone, objectives = record.name, record.qlvl, record.zone, record.obj
            update(record, title, level, header, index)
            if record.name ~= name or record.qlvl ~= oldLevel or record.zone ~= zone
                or record.obj ~= objectives then
                store("quests", id, record)
            end
        end
    end
end

local function scanQuestLogUpdate()
    objectivesText = nil
    if isInCombat() or not isDue("quest log", 5.0) then return end
    local hasRecords, zone = not GetQuestLogTitle, core.getPlayerMapCoords()
    updateQuestsFromLog(60, function(record, title, level, _, index)
        fill(record, "name", title)
        if level > 0 then fill(record, "qlvl", level) end
        if hasRecords then fill(record, "zone", zone) end
        local texts = hasRecords and objectiveTexts(record.id, math.huge) or leaderBoardTexts(index, 10)
        -- Older versions wrote the progress over the quest's own text.
        local isKnown = isFilled(record.obj) and not record.obj:find(PROGRESS)
        if texts[1] and not isKnown then record.obj = table.concat(texts, "\n") end
    end)
end

local function questTitle(id)
    local log = C_QuestLog or {}
    return textOr((ask(log.GetTitleForQuestID, id))) or textOr((ask(log.GetQuestInfo, id)))
        or textOr((ask(QuestUtils_GetQuestName, id)))
end

local function recordCompletedQuestById(id)
    local tooltipTitle, body = readQuestTooltip(id)
    local title = questTitle(id) or tooltipTitle
    if not title then return false end
    local record = questRecord(id)
    record.name = title
    if not isFilled(record.obj) then
        local texts = objectiveTexts(id, 8)
        if texts[1] then record.obj = cut(table.concat(texts, " • "), 500) end
    end
    if body and not isFilled(record.obj) then
        record.obj = cut(body, 500)
    elseif body then
        fill(record, "desc", cut(body, 650))
    end
    fill(record, "qlvl", amount(ask(C_QuestLog and C_QuestLog.GetQuestDifficultyLevel, id)))
    fill(record, "xp", amount(ask(GetQuestLogRewardXP, id)))
    fill(record, "money", amount(ask(GetQuestLogRewardMoney, id)))
    store("quests", id, record)
    return true
end

------------------------------------------------------------------------------------------------------------
-- Back-scan: ids that were seen but cannot be read yet, taken up again in small steps out of combat

local MAX_BACKSCAN_QUEUE = 25000
local BACKSCAN_TICK_SEC = 0.5
local BACKSCAN_ITEM_BUDGET, BACKSCAN_QUEST_BUDGET = 20, 10
local MAX_ATTEMPTS = 3
local ERRAND_STEP = 500

local function newQueue(queue)
    queue.first, queue.last = 1, 0
    queue.ids, queue.queued, queue.attempts, queue.retries = {}, {}, {}, {}
    return queue
end

local itemQueue = newQueue {
    budget = BACKSCAN_ITEM_BUDGET, retryDelay = 2.5, isComplete = isItemComplete,
    record = function(id) return select(2, recordCodexItem(id)) end,
    link = "item:", request = function(id) ask(C_Item and C_Item.RequestLoadItemDataByID, id) end,
}
local questQueue = newQueue {
    budget = BACKSCAN_QUEST_BUDGET, retryDelay = 3.0, isComplete = isQuestComplete,
    record = recordCompletedQuestById,
    link = "quest:", request = function(id) ask(C_QuestLog and C_QuestLog.RequestLoadQuestByID, id) end,
}

-- Long lists of ids (auction catalogues, completed quests) are read by coroutines that pause after every
-- step.
local errands = {}
local ticker
local startTicker

local function runErrands()
    for name, errand in pairs(errands) do
        errand.left = ERRAND_STEP
        coroutine.resume(errand.thread)
        if coroutine.status(errand.thread) == "dead" then errands[name] = nil end
    end
end

-- Calls offer(id) for what `read` passes to its argument; the first step runs at once, the others in the
-- background.
local function startErrand(name, offer, read)
    local errand = { left = ERRAND_STEP }
    errand.thread = coroutine.create(function()
        read(function(id)
            offer(id)
            errand.left = errand.left - 1
            if errand.left <= 0 then coroutine.yield() end
        end)
    end)
    coroutine.resume(errand.thread)
    errands[name] = coroutine.status(errand.thread) ~= "dead" and errand or nil
    startTicker()
end

local function pendingCount(queue) return queue.last - queue.first + 1 end

local function enqueue(queue, id)
    if not id or queue.queued[id] or (queue.attempts[id] or 0) >= MAX_ATTEMPTS then return end
    if pendingCount(queue) >= MAX_BACKSCAN_QUEUE or queue.isComplete(id) then return end
    queue.last = queue.last + 1
    queue.ids[queue.last] = id
    queue.queued[id] = true
    startTicker()
end

function enqueueItemForBackscan(item) enqueue(itemQueue, itemIdOf(item)) end
function enqueueQuestForBackscan(id) enqueue(questQueue, questIdOf(id)) end

local function hasWork(queue) return pendingCount(queue) > 0 or next(queue.retries) ~= nil end

local function queueDueRetries(queue, now)
    for id, due in pairs(queue.retries) do
        if due <= now then
            queue.retries[id] = nil
            enqueue(queue, id)
        end
    end
end

local function workQueue(queue, now)
    queueDueRetries(queue, now)
    for _ = 1, min(queue.budget, pendingCount(queue)) do
        local id = queue.ids[queue.first]
        queue.ids[queue.first], queue.queued[id] = nil, nil
        queue.first = queue.first + 1
        local ok, isRead = pcall(queue.record, id)
        if not (ok and isRead) then
            queue.attempts[id] = (queue.attempts[id] or 0) + 1
            if queue.attempts[id] < MAX_ATTEMPTS then
                -- Clients also load what a tooltip is to show.
                queue.request(id)
                openScanTip("SetHyperlink", queue.link .. id)
                queue.retries[id] = now + queue.retryDelay
            end
        end
    end
    if pendingCount(queue) == 0 then queue.first, queue.last = 1, 0 end
end

local function processBackscanTick()
    if not core.isModuleActive("codex") or isInCombat() then return end
    local now = GetTime()
    runErrands()
    workQueue(itemQueue, now)
    workQueue(questQueue, now)
    if hasWork(itemQueue) or hasWork(questQueue) or next(errands) then return end
    ticker:Cancel()
    ticker = nil
end

function startTicker()
    if ticker or not (hasWork(itemQueue) or hasWork(questQueue) or next(errands)) then return end
    ticker = C_Timer.NewTicker(BACKSCAN_TICK_SEC, function() pcall(processBackscanTick) end)
end

-- The client has loaded what was asked for.
local function dataLoaded(queue, id, success)
    if not id or not success or isInCombat() or queue.isComplete(id) then return end
    if hasFrameBudget() and queue.record(id) then return end
    if (queue.attempts[id] or 0) >= MAX_ATTEMPTS then return end
    queue.retries[id] = GetTime() + 1.5
    startTicker()
end

------------------------------------------------------------------------------------------------------------
-- Completed quests

-- How many of the completed quests were handed to the back-scan.
local offeredQuests = 0

-- Brings the character's list of completed quests up to date; tells how many there are.
function harvestCharacterCompletedQuests()
    if not core.isModuleActive("codex") then return 0 end
    local record = core.ensureCharacterRecord()
    if not record then return 0 end
    local completed = core.completedQuestsOf(record)
    for _, id in ipairs(C_QuestLog and ask(C_QuestLog.GetAllCompletedQuestIDs) or {}) do
        if not completed.known[id] then core.addCompletedQuest(completed, id) end
    end
    for id, isCompleted in pairs(ask(GetQuestsCompleted) or {}) do
        if isCompleted == true and not completed.known[id] then core.addCompletedQuest(completed, id) end
    end
    local count = #completed.ids
    if count == 0 then return 0 end

    startErrand("completed quests", enqueueQuestForBackscan, function(offer)
        while offeredQuests < count do
            offeredQuests = offeredQuests + 1
            offer(completed.ids[offeredQuests])
        end
    end)
    local quests = record.quests
    quests.completedCsv, quests.completedCount = core.joinCompletedQuests(completed), count
    quests.updatedAt = time()
    return count
end

------------------------------------------------------------------------------------------------------------
-- Auction catalogues

local function offerKeys(offer, entries)
    if type(entries) ~= "table" then return end
    for key in pairs(entries) do offer(key) end
end

local function offerRealms(offer, realms)
    if type(realms) ~= "table" then return end
    for realm, entries in pairs(realms) do
        if type(entries) == "table" and not tostring(realm):match("^__") then
            for key in pairs(entries) do
                if key ~= "serialized" and key ~= "version" then offer(key) end
            end
        end
    end
end

-- Offers the ids that the desktop asks for, then those that other auction add-ons know.
local function harvestAuctionHouseDatabases()
    startErrand("auction databases", enqueueItemForBackscan, function(offer)
        local requested = TallowickCodexQueue
        if type(requested) == "table" and type(requested.itemIds) == "table" then
            local flavor = textOr(requested.flavor)
            if not flavor or flavor == ensureCodexStore().flavor then
                for _, id in ipairs(requested.itemIds) do offer(id) end
            end
        end
        offerKeys(offer, type(Auctionator) == "table" and Auctionator.Database and Auctionator.Database.db)
        offerRealms(offer, AUCTIONATOR_PRICE_DATABASE)
        offerKeys(offer, aux_items)
    end)
end

local function auctionCount() return min(numberOr(ask(GetNumAuctionItems, "list"), 0), 40000) end

-- A full scan grows the list for many events: the errand that runs reads it to its end.
local function scanAuctionList()
    if errands["auction list"] then return end
    local direct = auctionCount() <= 100 and not isInCombat() and 25 or 0
    for index = 1, min(direct, auctionCount()) do collectItem(ask(GetAuctionItemLink, "list", index)) end
    startErrand("auction list", enqueueItemForBackscan, function(offer)
        local index = direct + 1
        while index <= auctionCount() do
            offer((ask(GetAuctionItemLink, "list", index)))
            index = index + 1
        end
    end)
end

local function scanAuctionBrowser()
    if errands["auction browser"] then return end
    startErrand("auction browser", enqueueItemForBackscan, function(offer)
        local results = ask(C_AuctionHouse.GetBrowseResults) or {}
        for index = 1, min(2000, #results) do
            local key = results[index].itemKey
            offer(key and key.itemID)
        end
        for index = 0, min(numberOr(ask(C_AuctionHouse.GetNumReplicateItems), 0) - 1, 45000) do
            offer((select(17, ask(C_AuctionHouse.GetReplicateItemInfo, index))))
        end
    end)
end

local function scanLiveAuctionHouseListings()
    if GetNumAuctionItems then scanAuctionList() end
    if C_AuctionHouse then scanAuctionBrowser() end
end

------------------------------------------------------------------------------------------------------------
-- Zone maps

local function scanCurrentZoneMapArt()
    if not C_Map or not C_Map.GetMapArtLayers or not C_Map.GetMapArtLayerTextures then return end
    local id = numberOr(ask(C_Map.GetBestMapForUnit, "player"), 0)
    if id <= 0 then return end
    local known = find("zoneMaps", id)
    if known and type(known.tiles) == "table" and known.tiles[1] then return end
    local info = ask(C_Map.GetMapInfo, id)
    local zone = textOr(info and info.name) or textOr(ask(GetRealZoneText))
    local layers, textures = ask(C_Map.GetMapArtLayers, id), ask(C_Map.GetMapArtLayerTextures, id, 1)
    local layer = layers and layers[1]
    if not zone or not layer or not textures or #textures == 0 then return end

    local tiles = {}
    for index = 1, min(64, #textures) do tiles[index] = amount(textures[index], 0) end
    store("zoneMaps", id, {
        id = id, zone = zone, lw = amount(layer.layerWidth, 1002), lh = amount(layer.layerHeight, 668),
        tw = amount(layer.tileWidth, 256), th = amount(layer.tileHeight, 256), tiles = tiles,
    })
end

------------------------------------------------------------------------------------------------------------
-- Passive sweep: what the player holds, has accepted and can cast

local function scanNameplates()
    if client.restricted or not C_NamePlate then return end
    local plates = ask(C_NamePlate.GetNamePlates) or {}
    for index = 1, min(80, #plates) do
        local unit = plates[index].namePlateUnitToken
        if unit then recordCodexNpcUnit(unit) end
    end
end

local function sweepItems()
    for slot = 1, 19 do collectItem(ask(GetInventoryItemLink, "player", slot)) end
    local bags = C_Container or {}
    local slotCount = bags.GetContainerNumSlots or GetContainerNumSlots
    local itemLink = bags.GetContainerItemLink or GetContainerItemLink
    for bag = 0, 11 do
        for slot = 1, numberOr(ask(slotCount, bag), 0) do collectItem(ask(itemLink, bag, slot)) end
    end
end

local function sweepQuestLog()
    updateQuestsFromLog(math.huge, function(record, title, level, header, index)
        record.name = title
        if level > 0 then record.qlvl = level end
        fill(record, "zone", header)
        if GetQuestLogTitle and not isFilled(record.obj) then
            local texts = leaderBoardTexts(index, 6)
            if texts[1] then record.obj = cut(table.concat(texts, " • "), 500) end
        end
    end)
end

-- Calls visit(spell id, rank) for the spells of the player's book.
local function visitSpellBook(visit)
    if C_SpellBook and C_SpellBook.GetNumSpellBookSkillLines then
        local bank = Enum and Enum.SpellBookSpellBank and Enum.SpellBookSpellBank.Player
        for line = 1, min(8, numberOr(ask(C_SpellBook.GetNumSpellBookSkillLines), 0)) do
            local info = ask(C_SpellBook.GetSpellBookSkillLineInfo, line) or {}
            local offset = numberOr(info.itemIndexOffset, 0)
            for slot = offset + 1, offset + numberOr(info.numSpellBookItems, 0) do
                local spell = ask(C_SpellBook.GetSpellBookItemInfo, slot, bank) or {}
                visit(spell.spellID, spell.subName)
            end
        end
        return
    end
    for tab = 1, min(6, numberOr(ask(GetNumSpellTabs), 0)) do
        local _, _, offset, count = ask(GetSpellTabInfo, tab)
        offset = numberOr(offset, 0)
        for slot = offset + 1, offset + numberOr(count, 0) do
            local kind, id = ask(GetSpellBookItemInfo, slot, "spell")
            -- A flyout gathers several spells under an id of its own.
            if kind ~= "FLYOUT" then visit(id, id and ask(GetSpellSubtext, id)) end
        end
    end
end

local function sweepSpellBook()
    local className, budget = ask(UnitClass, "player"), 36
    visitSpellBook(function(id, rank)
        if budget == 0 or numberOr(id, 0) <= 0 or find("spells", id) then return end
        budget = budget - 1
        ask(recordCodexSpellById, id, className, rank)
    end)
end

local isFirstSweep = true

local function scanCodexPassivePlayerState()
    if not core.isModuleActive("codex") or isInCombat() or not isDue("sweep", 12.0) then return end
    pcall(scanCurrentZoneMapArt)
    pcall(scanNameplates)
    pcall(sweepItems)
    pcall(sweepQuestLog)
    pcall(sweepSpellBook)
    if not isFirstSweep then return end
    isFirstSweep = false
    pcall(harvestCharacterCompletedQuests)
    harvestAuctionHouseDatabases()
    -- Other add-ons may fill their databases late.
    C_Timer.After(12.0, function()
        if core.isModuleActive("codex") then harvestAuctionHouseDatabases() end
    end)
end

local scheduleCodexPassiveSweep = core.postpone(scanCodexPassivePlayerState)

local function triggerManualBackscanAndReport()
    lastRuns.sweep = nil
    pcall(scanCodexPassivePlayerState)
    local completedCount = harvestCharacterCompletedQuests()
    harvestAuctionHouseDatabases()
    startTicker()
    local codex = ensureCodexStore()
    for kind in pairs(caps) do counts[kind] = countRecords(codex[kind]) end
    print(("|cFFD4A853Tallowick Codex (%s):|r %d items, %d quests (%d completed on char), %d NPCs, "
        .. "%d objects, %d spells, %d recipes saved locally."):format(codex.flavor or "forever", counts.items,
        counts.quests, completedCount, counts.npcs, counts.objects, counts.spells, counts.recipes))
    local items, quests = pendingCount(itemQueue), pendingCount(questQueue)
    if items + quests == 0 then return end
    print(("|cFFD4A853Tallowick Codex:|r Back-scanning %d AH/market items & %d completed quests in "
        .. "background out of combat (/reload when done to flush to disk)."):format(items, quests))
end

------------------------------------------------------------------------------------------------------------
-- Other sources: hovers, mail, guild bank, rolls, inspection, chat and the combat log

do
    local lastHovered

    local function hoverItem(item)
        if not item or item == lastHovered or isInCombat() or not core.isModuleActive("codex") then return end
        lastHovered = item
        recordCodexItem(item)
    end

    -- A tooltip of no unit, item or spell is that of an object.
    local function hoverObject(tooltip)
        if not core.isModuleActive("codex") or ask(UnitExists, "mouseover") then return end
        if ask(tooltip.GetItem, tooltip) or ask(tooltip.GetSpell, tooltip) then return end
        noteObjectName(GameTooltipTextLeft1 and GameTooltipTextLeft1:GetText())
    end

    local function hookTooltips()
        -- Some clients have the processor without the data, and it never calls.
        if TooltipDataProcessor and C_TooltipInfo then
            ask(TooltipDataProcessor.AddTooltipPostCall, Enum.TooltipDataType.Item, function(_, data)
                if not core.isSecretValue(data) and data then pcall(hoverItem, numberOr(data.id)) end
            end)
        elseif not core.isRestrictedApiClient() then
            ask(GameTooltip.HookScript, GameTooltip, "OnTooltipSetItem", function(tooltip)
                local _, link = ask(tooltip.GetItem, tooltip)
                pcall(hoverItem, link)
            end)
            ask(GameTooltip.HookScript, GameTooltip, "OnShow", function(tooltip)
                pcall(hoverObject, tooltip)
            end)
        end
    end

    local function scanMail()
        if isInCombat() or not isDue("mail", 3.0) then return end
        for mail = 1, min(50, numberOr(ask(GetInboxNumItems), 0)) do
            for attachment = 1, 12 do collectItem(ask(GetInboxItemLink, mail, attachment)) end
        end
    end

    local function scanGuildBank()
        if isInCombat() or not isDue("guild bank", 4.0) then return end
        local tab = ask(GetCurrentGuildBankTab)
        for slot = 1, tab and 98 or 0 do collectItem(ask(GetGuildBankItemLink, tab, slot)) end
    end

    local function scanInspectedPlayer()
        if isInCombat() or areUnitsHidden() or not ask(UnitIsPlayer, "target") then return end
        for slot = 1, 19 do collectItem(ask(GetInventoryItemLink, "target", slot)) end
    end

    local linkActions = {
        item = function(id) enqueueItemForBackscan(id) end,
        quest = function(id) enqueueQuestForBackscan(id) end,
        spell = function(id) ask(recordCodexSpellById, id) end,
    }
    local seenLinks = { item = {}, quest = {}, spell = {} }

    local function scanChat(text)
        if not core.isSafeString(text) or not text:find("|H", 1, true) then return end
        for kind, id in text:gmatch("|H(%l+):(%d+)") do
            kind, id = kind == "enchant" and "spell" or kind, tonumber(id)
            if linkActions[kind] and not seenLinks[kind][id] then
                seenLinks[kind][id] = true
                linkActions[kind](id)
            end
        end
    end

    local castEvents = { SPELL_CAST_SUCCESS = true, SPELL_AURA_APPLIED = true, SPELL_DAMAGE = true }
    -- The log repeats itself by the hundred a second: what a GUID has shown already is dropped before
    -- anything is read.
    local seenCasts, seenDeaths = {}, {}
    -- The GUIDs of players and their pets, who cast most, begin with it.
    local PLAYER_OR_PET = ("P"):byte()

    local function npcFromLog(id, name)
        local zone = core.getPlayerMapCoords()
        return find("npcs", id) or { id = id, name = knownName(name) or "NPC #" .. id, zone = zone or "" }
    end

    local function recordCast(guid, name, spellId)
        if guid:byte() == PLAYER_OR_PET then return end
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

    local function recordDeath(guid, name)
        local kind, id = entityOf(guid)
        if kind ~= "npcs" or seenDeaths[id] then return end
        seenDeaths[id] = true
        local record = npcFromLog(id, name)
        local zone, _, x, y = core.getPlayerMapCoords()
        recordSpawnPin(record, zone, x, y)
        store("npcs", id, record)
    end

    local function readCombatLogEntry(_, event, _, source, sourceName, _, _, target, targetName, _, _,
        spellId)
        if event == "UNIT_DIED" then return recordDeath(target, targetName) end
        if not castEvents[event] or not source or numberOr(spellId, 0) <= 0 then return end
        recordCast(source, sourceName, spellId)
    end

    hookTooltips()

    events.MAIL_INBOX_UPDATE = scanMail
    events.GUILDBANKBAGSLOTS_CHANGED = scanGuildBank
    events.INSPECT_READY = scanInspectedPlayer
    function events.START_LOOT_ROLL(roll) collectItem(ask(GetLootRollItemLink, roll)) end

    openEvents.NAME_PLATE_UNIT_ADDED = recordCodexNpcUnit
    function openEvents.ENCOUNTER_LOOT_RECEIVED(_, id, link) collectItem(itemIdOf(link) or id) end
    function openEvents.COMBAT_LOG_EVENT_UNFILTERED() readCombatLogEntry(CombatLogGetCurrentEventInfo()) end
    for _, channel in ipairs { "LOOT", "SYSTEM", "PARTY", "PARTY_LEADER", "RAID", "RAID_LEADER", "GUILD",
        "CHANNEL", "SAY", "YELL", "WHISPER" } do
        openEvents["CHAT_MSG_" .. channel] = scanChat
    end
end

------------------------------------------------------------------------------------------------------------
-- Events

local function recordNpc() recordCodexNpcUnit("npc") end

local function enterWorld()
    refreshClient()
    scheduleCodexPassiveSweep(3.5)
end

local function enterZone()
    scanCurrentZoneMapArt()
    scanNameplates()
end

local function openAuctionHouse()
    recordNpc()
    harvestAuctionHouseDatabases()
end

local function completeQuest() scanOpenQuest("end") end

for event, action in pairs {
    PLAYER_LOGIN = enterWorld,
    PLAYER_ENTERING_WORLD = enterWorld,
    ZONE_CHANGED_NEW_AREA = enterZone,
    BAG_UPDATE_DELAYED = function() scheduleCodexPassiveSweep(3.0) end,
    BANKFRAME_OPENED = function()
        recordNpc()
        scheduleCodexPassiveSweep(3.0)
    end,
    GOSSIP_SHOW = scanGossip,
    QUEST_GREETING = scanGossip,
    TAXIMAP_OPENED = recordNpc,
    MAIL_SHOW = recordNpc,
    AUCTION_HOUSE_SHOW = openAuctionHouse,
    AUCTION_HOUSE_CLOSED = openAuctionHouse,
    AUCTION_ITEM_LIST_UPDATE = scanLiveAuctionHouseListings,
    REPLICATE_ITEM_LIST_UPDATE = scanLiveAuctionHouseListings,
    AUCTION_HOUSE_BROWSE_RESULTS_UPDATED = scanLiveAuctionHouseListings,
    AUCTION_HOUSE_BROWSE_RESULTS_ADDED = scanLiveAuctionHouseListings,
    LOOT_READY = scanCodexLoot,
    LOOT_OPENED = scanCodexLoot,
    QUEST_DETAIL = function() scanOpenQuest("start") end,
    QUEST_PROGRESS = completeQuest,
    QUEST_COMPLETE = completeQuest,
    QUEST_ACCEPTED = questAccepted,
    QUEST_TURNED_IN = questTurnedIn,
    QUEST_LOG_UPDATE = scanQuestLogUpdate,
    ITEM_DATA_LOAD_RESULT = function(id, success) dataLoaded(itemQueue, itemIdOf(id), success) end,
    QUEST_DATA_LOAD_RESULT = function(id, success) dataLoaded(questQueue, questIdOf(id), success) end,
    PLAYER_TARGET_CHANGED = function() recordCodexNpcUnit("target") end,
    UPDATE_MOUSEOVER_UNIT = function()
        if isDue("mouseover", 0.35) then recordCodexNpcUnit("mouseover") end
    end,
    UNIT_SPELLCAST_SENT = recordCastTarget,
    UNIT_SPELLCAST_FAILED = closeNode,
    UNIT_SPELLCAST_INTERRUPTED = closeNode,
    LOOT_CLOSED = function() closeNode() end,
} do events[event] = action end

core.registerModule("codex", {
    sweep = scanCodexPassivePlayerState,
    scanAndReport = triggerManualBackscanAndReport,
    onEnable = function()
        refreshClient()
        scheduleCodexPassiveSweep(1.0)
    end,
})

if not core.isRestrictedApiClient() then
    for event, action in pairs(openEvents) do events[event] = action end
end
core.listen(events, function(event, ...)
    if core.isModuleActive("codex") then events[event](...) end
end)
-- What was recorded before the player switched the module off must load again too.
core.listen({ PLAYER_LOGOUT = true }, keepLoadable)
