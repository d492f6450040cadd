-- Records the items that the player has, the quests in the log and the known spells.
local _, collector = ...
local core = TallowickCompanionCore
local ask, textOr, numberOr, isInCombat = core.ask, core.textOr, core.numberOr, core.isInCombat
local min = math.min
local isFilled, cut, isDue = collector.isFilled, collector.cut, collector.isDue
local allowAgain, client, find = collector.allowAgain, collector.client, collector.find
local ensureCodexStore, caps, counts = collector.ensureCodexStore, collector.caps, collector.counts
local countRecords, refreshClient = collector.countRecords, collector.refreshClient
local collectItem, recordCodexSpellById = collector.collectItem, collector.recordCodexSpellById
local recordCodexNpcUnit, updateQuestsFromLog = collector.recordCodexNpcUnit, collector.updateQuestsFromLog
local fill, leaderBoardTexts = collector.fill, collector.leaderBoardTexts
local startTicker, pendingCount = collector.startTicker, collector.pendingCount
local itemQueue, questQueue = collector.itemQueue, collector.questQueue
local harvestCharacterCompletedQuests = collector.harvestCharacterCompletedQuests
local harvestAuctionHouseDatabases = collector.harvestAuctionHouseDatabases
local scanCurrentZoneMapArt = collector.scanCurrentZoneMapArt
local events = collector.events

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

-- Calls visit(spell id, rank) for each spell in the player's spell book.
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
            -- A button that opens several spells has an id of its own.
            if kind ~= "FLYOUT" then visit(id, id and ask(GetSpellSubtext, id)) end
        end
    end
end

-- The player's class in English. Clients in other languages only have the game's internal word, which is the
-- English name without blanks.
local function className()
    local name, word = ask(UnitClass, "player")
    name, word = textOr(name, ""), textOr(word, "")
    if word == "" or name:gsub(" ", ""):upper() == word then return name end
    return word:sub(1, 1) .. word:sub(2):lower()
end

local function sweepSpellBook()
    local class, budget = className(), 36
    visitSpellBook(function(id, rank)
        if budget == 0 or numberOr(id, 0) <= 0 or find("spells", id) then return end
        budget = budget - 1
        ask(recordCodexSpellById, id, class, rank)
    end)
end

local isFirstSweep = true

function collector.scanCodexPassivePlayerState()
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
    -- Other add-ons may load their data late.
    C_Timer.After(12.0, function()
        if core.isModuleActive("codex") then harvestAuctionHouseDatabases() end
    end)
end

collector.scheduleCodexPassiveSweep = core.postpone(collector.scanCodexPassivePlayerState)

function collector.triggerManualBackscanAndReport()
    allowAgain("sweep")
    pcall(collector.scanCodexPassivePlayerState)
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

local function enterWorld()
    refreshClient()
    collector.scheduleCodexPassiveSweep(3.5)
end

events.PLAYER_LOGIN, events.PLAYER_ENTERING_WORLD = enterWorld, enterWorld
function events.ZONE_CHANGED_NEW_AREA()
    scanCurrentZoneMapArt()
    scanNameplates()
end
function events.BAG_UPDATE_DELAYED() collector.scheduleCodexPassiveSweep(3.0) end
function events.BANKFRAME_OPENED()
    recordCodexNpcUnit("npc")
    collector.scheduleCodexPassiveSweep(3.0)
end
