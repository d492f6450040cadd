-- Records the windows of merchants and trainers.
local _, collector = ...
local core = TallowickCompanionCore
local ask, textOr, numberOr, ensureTable = core.ask, core.textOr, core.numberOr, core.ensureTable
local floor, max, min = math.floor, math.max, math.min
local setEntry, amount, store = collector.setEntry, collector.amount, collector.store
local linkId, openScanTip, collectItem = collector.linkId, collector.openScanTip, collector.collectItem
local recordCodexSpellById = collector.recordCodexSpellById
local recordCodexNpcUnit = collector.recordCodexNpcUnit
local events = collector.events

-- The merchant or trainer whose window is open.
local function recordTrader()
    local id, _, record = recordCodexNpcUnit(ask(UnitExists, "npc") and "npc" or "target")
    return id, record
end

-- A price is stored once, and again if it has changed. 0 means that it was not seen.
local function changePrice(prices, id, price)
    return (prices[tostring(id)] == nil or price > 0) and setEntry(prices, id, price)
end

-- The price of an offer, and the number of pieces for this price.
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
    local id, merchant = recordTrader()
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

-- The spell that a trainer offers. Its name alone would find the rank that the player already has.
local function offeredSpell(index)
    if C_TooltipInfo and C_TooltipInfo.GetTrainerService then
        local tooltip = ask(C_TooltipInfo.GetTrainerService, index)
        return tooltip and tooltip.type ~= Enum.TooltipDataType.Item and numberOr(tooltip.id)
    end
    local tooltip = openScanTip("SetTrainerService", index)
    return tooltip and numberOr((select(2, ask(tooltip.GetSpell, tooltip))))
end

local function scanTrainer()
    local id, trainer = recordTrader()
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

events.TRAINER_SHOW, events.TRAINER_UPDATE = scanTrainer, scanTrainer
events.MERCHANT_SHOW, events.MERCHANT_UPDATE = scanMerchant, scanMerchant
