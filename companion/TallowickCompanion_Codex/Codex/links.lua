-- Records items and links from the mail, the guild bank, loot rolls, the chat and other players' gear.
local _, collector = ...
local core = TallowickCompanionCore
local ask, numberOr, isInCombat = core.ask, core.numberOr, core.isInCombat
local min = math.min
local isDue, itemIdOf, collectItem = collector.isDue, collector.itemIdOf, collector.collectItem
local recordCodexSpellById, areUnitsHidden = collector.recordCodexSpellById, collector.areUnitsHidden
local enqueueItemForBackscan = collector.enqueueItemForBackscan
local enqueueQuestForBackscan = collector.enqueueQuestForBackscan
local events, openEvents = collector.events, collector.openEvents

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

events.MAIL_INBOX_UPDATE = scanMail
events.GUILDBANKBAGSLOTS_CHANGED = scanGuildBank
events.INSPECT_READY = scanInspectedPlayer
function events.START_LOOT_ROLL(roll) collectItem(ask(GetLootRollItemLink, roll)) end

function openEvents.ENCOUNTER_LOOT_RECEIVED(_, id, link) collectItem(itemIdOf(link) or id) end
for _, channel in ipairs { "LOOT", "SYSTEM", "PARTY", "PARTY_LEADER", "RAID", "RAID_LEADER", "GUILD",
    "CHANNEL", "SAY", "YELL", "WHISPER" } do
    openEvents["CHAT_MSG_" .. channel] = scanChat
end
