-- Records the thing under the mouse.
local _, collector = ...
local core = TallowickCompanionCore
local ask, numberOr, isInCombat = core.ask, core.numberOr, core.isInCombat
local recordCodexItem, noteHoveredObject = collector.recordCodexItem, collector.noteHoveredObject

local lastHovered

local function hoverItem(item)
    if not item or item == lastHovered or isInCombat() or not core.isModuleActive("codex") then return end
    lastHovered = item
    recordCodexItem(item)
end

-- The game opens the tooltips of things in the world itself; those of buttons are opened by the buttons.
-- Tooltips on the minimap contain players' names.
local function isOfWorld(tooltip)
    local owner = tooltip:GetOwner()
    return (owner == nil or owner == UIParent) and not ask(Minimap.IsMouseOver, Minimap)
end

-- If a tooltip is not for a unit, item or spell, it is for an object.
local function hoverObject(tooltip)
    if not core.isModuleActive("codex") or not isOfWorld(tooltip) or ask(UnitExists, "mouseover") then
        return
    end
    if ask(tooltip.GetItem, tooltip) or ask(tooltip.GetSpell, tooltip) then return end
    noteHoveredObject(GameTooltipTextLeft1 and GameTooltipTextLeft1:GetText())
end

local function hookTooltips()
    -- Some clients have this function but no tooltip data, and never call it.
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

hookTooltips()
