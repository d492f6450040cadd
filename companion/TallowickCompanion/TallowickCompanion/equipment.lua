-- Armory snapshot: equipment.
local core = TallowickCompanionCore
local ask, textOr, numberOr = core.ask, core.textOr, core.numberOr
local min = math.min

function core.getItemInfo(item)
    return ask(C_Item and C_Item.GetItemInfo or GetItemInfo, item)
end

function core.getItemInfoInstant(item)
    return ask(C_Item and C_Item.GetItemInfoInstant or GetItemInfoInstant, item)
end

function core.normalizeIcon(icon)
    icon = core.isSafeNumber(icon) and tostring(icon) or textOr(icon, "")
    if icon == "0" then return "" end
    if icon:match("^%d*$") then return icon end
    icon = icon:gsub("\\", "/"):lower()
    return (icon:gsub("^interface/icons/", ""):gsub("%.blp$", ""):gsub("%.tga$", ""))
end

-- Green lines in tooltips that are not the enchant.
local EFFECTS = { "ITEM_SPELL_TRIGGER_ONEQUIP", "ITEM_SPELL_TRIGGER_ONUSE", "ITEM_SPELL_TRIGGER_ONPROC",
    "ITEM_SOCKET_BONUS", "ITEM_SET_BONUS", "ITEM_SET_BONUS_GRAY" }

local function isEnchantment(text, red, green, blue)
    if not core.isSafeNumber(red) or red >= 0.25 or green <= 0.80 or blue >= 0.25 then return false end
    for _, effect in ipairs(EFFECTS) do
        if core.readLine(text, effect) then return false end
    end
    return text:sub(1, 1) ~= "<"
end

local armoryTip

local function inventoryTooltip(slot)
    if C_TooltipInfo and C_TooltipInfo.GetInventoryItem then
        return ask(C_TooltipInfo.GetInventoryItem, "player", slot)
    end
    armoryTip = armoryTip or core.newScanTip("TallowickArmoryScanTip")
    return armoryTip:fill("SetInventoryItem", "player", slot)
end

-- Adds the data from the item's tooltip to the equipment entry.
local function readEquipmentTooltip(entry, slot)
    local tooltip = inventoryTooltip(slot)
    if not tooltip then return end
    entry.name = entry.name or textOr((core.tooltipLine(tooltip, 1)))
    for index = 2, min(28, core.tooltipLength(tooltip)) do
        local left, right, red, green, blue = core.tooltipLine(tooltip, index)
        if left ~= "" and not core.isLoadingText(left) and not core.isOwnLine(left) then
            local wanted = entry.enchantId > 0 and entry.enchantText == ""
            local enchanted = core.readLine(left, "ENCHANTED_TOOLTIP_LINE")
            if enchanted then
                entry.enchantText = core.gearLine(enchanted)
            elseif wanted and isEnchantment(left, red, green, blue) then
                entry.enchantText = core.gearLine(left)
            end
            entry.lines[#entry.lines + 1] = core.joinLine(core.gearLine(left), right)
        end
    end
end

local function equipmentEntry(slot)
    local link = textOr(ask(GetInventoryItemLink, "player", slot), "")
    local linkId, enchantId = link:match("item:(%d+):?(%d*)")
    local id = tonumber(linkId) or numberOr(ask(GetInventoryItemID, "player", slot))
    if not id or id == 0 then return nil end

    local item = linkId and link or id
    local name, _, quality, level, required, kind, subKind, _, equipLoc, icon = core.getItemInfo(item)
    -- The item's level before any upgrade.
    local upgraded = numberOr(ask(C_Item and C_Item.GetDetailedItemLevelInfo, item), 0)
    if upgraded > 0 then level = upgraded end
    local _, instantKind, instantSubKind, instantEquipLoc, instantIcon, class, subclass =
        core.getItemInfoInstant(id)
    local entry = {
        slot = slot, id = id, name = textOr(name),
        q = numberOr(quality, 1), ilvl = numberOr(level, 0), rlvl = numberOr(required, 0),
        icon = core.normalizeIcon(icon or instantIcon or ask(GetInventoryItemTexture, "player", slot)),
        equipLoc = textOr(equipLoc) or textOr(instantEquipLoc, ""),
        type = textOr(kind) or textOr(instantKind, ""),
        subType = textOr(subKind) or textOr(instantSubKind, ""),
        cls = numberOr(class, 0), sub = numberOr(subclass, 0),
        enchantId = tonumber(enchantId) or 0, enchantText = "", lines = {},
    }
    readEquipmentTooltip(entry, slot)
    entry.name = entry.name or "Item #" .. id
    return entry
end

function core.captureEquipment()
    local equipment = {}
    for slot = 1, 19 do equipment[#equipment + 1] = equipmentEntry(slot) end
    return equipment
end
