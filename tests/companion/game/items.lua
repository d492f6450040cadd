-- Items and where the player keeps them. world.items[id] = { name, quality, level, required, type, subType,
-- equipLoc, icon, sell, class, subclass, tooltip }; one with `unknown` has not been loaded yet. `upgraded` is
-- the level that the player's own piece has reached, `suffixes` are what random enchantments add to its name.
return function(_, world)
    local function find(item)
        local id = tonumber(item) or tonumber(tostring(item):match("item:(%d+)"))
        return id, world.items[id]
    end
    local function link(id) return id and world.items[id] and world.link(id) end

    local function info(item)
        local id, found = find(item)
        if not found or found.unknown then return nil end
        local suffix = tonumber(tostring(item):match("item:%d+:%d*:%d*:%d*:%d*:%d*:(%d+)"))
        local name = found.name .. (found.suffixes and found.suffixes[suffix] or "")
        return name, world.link(id, nil, name), found.quality or 1, found.level or 1, found.required or 0,
            found.type or "Misc", found.subType or "Junk", found.stack or 1, found.equipLoc or "",
            found.icon or 134400, found.sell or 0, found.class or 15, found.subclass or 0
    end
    local function instantInfo(item)
        local id, found = find(item)
        if not found then return nil end
        return id, found.type or "Misc", found.subType or "Junk", found.equipLoc or "", found.icon or 134400,
            found.class or 15, found.subclass or 0
    end

    local function levelInfo(item)
        local _, found = find(item)
        if found then return found.upgraded or found.level or 1, false, found.level or 1 end
    end

    local function itemCount(id) return world.itemCounts[id] or 0 end
    local function itemCooldown(id)
        local cooldown = world.itemCooldowns[id] or {}
        return cooldown.start or 0, cooldown.duration or 0, 1
    end
    return {
        C_Item = {
            GetItemInfo = info, GetItemInfoInstant = instantInfo, GetItemCount = itemCount,
            GetItemCooldown = itemCooldown, GetDetailedItemLevelInfo = levelInfo,
            RequestLoadItemDataByID = function(id) table.insert(world.requestedItems, id) end,
        },
        C_Container = {
            GetContainerNumSlots = function(bag) return #(world.bags[bag] or {}) end,
            GetContainerItemLink = function(bag, slot) return link((world.bags[bag] or {})[slot]) end,
            GetItemCooldown = itemCooldown,
        },
        GetInventoryItemLink = function(token, slot)
            if token == "player" then return world.equipment[slot] end
            return world.units[token] and (world.units[token].equipment or {})[slot]
        end,
        GetInventoryItemID = function(_, slot) return (find(world.equipment[slot])) end,
        GetInventoryItemTexture = function() return nil end,
    }
end
