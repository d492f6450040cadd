-- Reads auctions, and the item ids that other auction add-ons know.
local _, collector = ...
local core = TallowickCompanionCore
local ask, textOr, numberOr, isInCombat = core.ask, core.textOr, core.numberOr, core.isInCombat
local min = math.min
local ensureCodexStore, collectItem = collector.ensureCodexStore, collector.collectItem
local recordCodexNpcUnit, startErrand = collector.recordCodexNpcUnit, collector.startErrand
local enqueueItemForBackscan, errands = collector.enqueueItemForBackscan, collector.errands
local events = collector.events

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

-- Offers the ids that the desktop has asked for, then those from other auction add-ons.
function collector.harvestAuctionHouseDatabases()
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

-- During a full scan, the list grows over many events. The running task reads it to its end, so further
-- events need not start another one.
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

local function openAuctionHouse()
    recordCodexNpcUnit("npc")
    collector.harvestAuctionHouseDatabases()
end

events.AUCTION_HOUSE_SHOW, events.AUCTION_HOUSE_CLOSED = openAuctionHouse, openAuctionHouse
for _, event in ipairs { "AUCTION_ITEM_LIST_UPDATE", "REPLICATE_ITEM_LIST_UPDATE",
    "AUCTION_HOUSE_BROWSE_RESULTS_UPDATED", "AUCTION_HOUSE_BROWSE_RESULTS_ADDED" } do
    events[event] = scanLiveAuctionHouseListings
end
