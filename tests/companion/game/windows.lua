-- What the windows show that the player opens: loot, merchants, trainers, gossip, quest dialogs, mail, the
-- guild bank and the auction house. Each is a list in `world`; items are given by id.
return function(_, world)
    -- The link of an item that is not loaded yet has no name.
    local function link(id)
        local item = world.items[id] or {}
        return id and world.link(id, nil, item.unknown and "" or item.name)
    end
    local function count(name) return function() return #world[name] end end

    local dialog = function(field) return function() return world.questDialog[field] end end
    local function offer(index) return world.merchant[index].price or 0, world.merchant[index].stack or 1 end
    local function readCombatLog() return unpack(world.combatLogEntry, 1, 15) end
    return {
        GetNumLootItems = count("loot"),
        GetLootSlotLink = function(slot) return world.loot[slot].link or link(world.loot[slot].item) end,
        -- A drop with `unread` has no quality yet.
        GetLootSlotInfo = function(slot)
            local drop = world.loot[slot]
            local item = world.items[drop.item] or {}
            return item.icon, item.name, 1, nil, not drop.unread and (item.quality or 1) or nil, false, false
        end,
        GetLootRollItemLink = function(roll) return link(roll) end,

        GetMerchantNumItems = count("merchant"),
        GetMerchantItemLink = function(index) return link(world.merchant[index].item) end,
        GetMerchantItemCostInfo = function(index) return #(world.merchant[index].costs or {}) end,
        GetMerchantItemCostItem = function(index, number)
            local cost = world.merchant[index].costs[number]
            return 0, cost.quantity, link(cost.item)
        end,

        GetNumTrainerServices = count("trainer"),
        IsTradeskillTrainer = function() return world.teachesCraft == true end,
        GetTrainerServiceInfo = function(index)
            return world.trainer[index].name, "", world.trainer[index].kind or "available"
        end,
        GetTrainerServiceCost = function(index) return world.trainer[index].cost or 0 end,
        GetTrainerServiceItemLink = function(index) return world.trainer[index].link end,

        C_GossipInfo = {
            GetAvailableQuests = function() return world.gossip.available end,
            GetActiveQuests = function() return world.gossip.active end,
        },
        GetNumAvailableQuests = function() return #(world.greeting.available or {}) end,
        GetAvailableQuestInfo = function(index)
            return false, 1, false, false, world.greeting.available[index]
        end,
        GetNumActiveQuests = function() return #(world.greeting.active or {}) end,
        GetActiveQuestID = function(index) return world.greeting.active[index] end,
        GetQuestID = dialog "id", GetTitleText = dialog "title", GetObjectiveText = dialog "objectives",
        GetQuestText = dialog "text", GetRewardMoney = dialog "money", GetRewardXP = dialog "xp",
        GetNumQuestRewards = function() return #(world.questDialog.reward or {}) end,
        GetNumQuestChoices = function() return #(world.questDialog.choice or {}) end,
        GetQuestItemLink = function(kind, index) return link(world.questDialog[kind][index]) end,

        GetInboxNumItems = count("mail"),
        GetInboxItemLink = function(mail, attachment) return link(world.mail[mail][attachment]) end,
        GetCurrentGuildBankTab = function() return 1 end,
        GetGuildBankItemLink = function(_, slot) return link(world.guildBank[slot]) end,
        C_NamePlate = {
            GetNamePlates = function()
                local plates = {}
                for index, unit in ipairs(world.nameplates) do
                    plates[index] = { namePlateUnitToken = unit }
                end
                return plates
            end,
        },

        C_MerchantFrame = {
            GetItemInfo = function(index)
                local price, stack = offer(index)
                return { price = price, stackCount = stack }
            end,
        },
        GetMerchantItemInfo = function(index) return "", 0, offer(index) end,
        GetLootSourceInfo = function(slot)
            local results = {}
            for _, source in ipairs(world.loot[slot].from or {}) do
                results[#results + 1] = source
                results[#results + 1] = 1
            end
            return unpack(results)
        end,
        C_AuctionHouse = {
            GetBrowseResults = function()
                local results = {}
                for index, id in ipairs(world.auctions) do results[index] = { itemKey = { itemID = id } } end
                return results
            end,
            GetNumReplicateItems = function() return 0 end,
            GetReplicateItemInfo = function() end,
        },
        GetNumAuctionItems = count("auctions"),
        GetAuctionItemLink = function(_, index) return link(world.auctions[index]) end,
        C_CombatLog = { GetCurrentEventInfo = readCombatLog },
        CombatLogGetCurrentEventInfo = readCombatLog,
    }
end
