-- Records loot, and the creature or object from which it came.
local _, collector = ...
local core = TallowickCompanionCore
local ask, strip, textOr, numberOr = core.ask, core.strip, core.textOr, core.numberOr
local ensureTable = core.ensureTable
local min = math.min
local tickUp, isFilled, store = collector.tickUp, collector.isFilled, collector.store
local entityOf, collectItem, findOrNew = collector.entityOf, collector.collectItem, collector.findOrNew
local recordPlace, areUnitsHidden = collector.recordPlace, collector.areUnitsHidden
local recordCodexNpcUnit, lastObject = collector.recordCodexNpcUnit, collector.lastObject
local events = collector.events

local objectivesText

-- The objectives of all quests in the log, in lower case. They are kept until the log changes.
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

function collector.forgetObjectives() objectivesText = nil end

local function isWanted(name)
    return type(name) == "string" and #name >= 3 and questObjectives():find(name:lower(), 1, true) ~= nil
end

local QUEST_ITEM_CLASS = 12
local lootCounters = { npcs = { "kills", "qKills" }, objects = { "opens", "qOpens" } }
local looted = {}

-- Adds a slot of the loot window to its source, a creature or object. The source is given by its GUID or is
-- the object that the player has opened. `window` has what this loot window has already counted.
local function creditLoot(window, source, itemId, isQuestItem)
    local isNode = source == collector.openedNode
    local kind, id = "objects", isNode and source.key
    if not isNode then kind, id = entityOf(source) end
    -- Picking a pocket is not a kill. The same creature may be killed later.
    if not kind or source == window.living then return end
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
end

-- The GUID of the target, first if it is a dead creature, else if it is a living one.
local function lootTarget()
    if areUnitsHidden() or not ask(UnitExists, "target") then return nil end
    local guid = ask(UnitGUID, "target")
    if entityOf(guid) ~= "npcs" then return nil end
    if not ask(UnitIsDead, "target") then return nil, guid end
    recordCodexNpcUnit("target")
    return guid
end

-- If the client does not tell the source of loot, it is the object that the player has opened, or the dead
-- target.
local function unnamedSource(corpse)
    local node = collector.openedNode
    return node and GetTime() - node.at <= 12 and node or corpse
end

local function scanLootSlot(window, slot, source)
    local link = textOr(ask(GetLootSlotLink, slot), "")
    local itemId = collectItem(link)
    local class = itemId and select(6, core.getItemInfoInstant(itemId))
    local isQuestItem = itemId ~= nil and (class == QUEST_ITEM_CLASS or isWanted(link:match("%[(.-)%]")))
    -- After each source comes its share of the items. If several corpses are looted together, many of them
    -- may be in one slot.
    local sources = { ask(GetLootSourceInfo, slot) }
    for index = 1, #sources, 2 do creditLoot(window, sources[index], itemId, isQuestItem) end
    -- If an item is opened or disenchanted, such as a clam, the item itself is the source.
    if sources[1] or not source or looted[source] then return end
    creditLoot(window, source, itemId, isQuestItem)
end

-- The game sends two events for one loot window. At the second one, everything is already counted.
local function scanCodexLoot()
    local slots = numberOr(ask(GetNumLootItems), 0)
    if slots == 0 then return end
    local corpse, living = lootTarget()
    local window = { met = {}, wanted = {}, living = living }
    local source = unnamedSource(corpse)
    for slot = 1, slots do scanLootSlot(window, slot, source) end
    for met in pairs(window.met) do looted[met] = true end
end

events.LOOT_READY, events.LOOT_OPENED = scanCodexLoot, scanCodexLoot
