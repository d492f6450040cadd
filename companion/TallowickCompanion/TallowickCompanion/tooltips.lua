-- Reads tooltips, line by line.
local core = TallowickCompanionCore
local ask, numberOr, isSecret, strip = core.ask, core.numberOr, core.isSecretValue, core.strip

-- Older clients tell what a tooltip says only to a tooltip: a hidden one that nobody sees.
function core.newScanTip(name)
    local tip = CreateFrame("GameTooltip", name, nil, "GameTooltipTemplate")
    local left, right = {}, {}

    -- Fills the tooltip with one of its own methods, e.g. tip:fill("SetItemByID", 25); returns it when it
    -- has lines.
    function tip:fill(method, ...)
        ask(self.SetOwner, self, WorldFrame, "ANCHOR_NONE")
        ask(self.ClearLines, self)
        if not self[method] then return nil end
        ask(self[method], self, ...)
        return numberOr(ask(self.NumLines, self), 0) > 0 and self or nil
    end

    function tip:line(index)
        left[index] = left[index] or _G[name .. "TextLeft" .. index]
        right[index] = right[index] or _G[name .. "TextRight" .. index]
        return left[index], right[index]
    end
    return tip
end

-- How many lines a tooltip has: the client's tooltip data, or a scan tooltip.
function core.tooltipLength(tooltip)
    return tooltip.lines and #tooltip.lines or numberOr(ask(tooltip.NumLines, tooltip), 0)
end

-- The stripped left and right text of a line, and the colour of the left one.
function core.tooltipLine(tooltip, index)
    if tooltip.lines then
        local line = tooltip.lines[index]
        if isSecret(line) or not line then return "", "" end
        local colour = line.leftColor
        if isSecret(colour) or not colour then return strip(line.leftText), strip(line.rightText) end
        return strip(line.leftText), strip(line.rightText), colour.r, colour.g, colour.b
    end
    local left, right = tooltip:line(index)
    if not left then return "", "" end
    local rightText = right and right:IsShown() and strip(right:GetText()) or ""
    return strip(left:GetText()), rightText, left:GetTextColor()
end

-- The game's words while it still loads what the tooltip is about.
function core.isLoadingText(text)
    return text == RETRIEVING_ITEM_INFO or text == RETRIEVING_DATA or text == "Retrieving item information"
end

-- What a tooltip says of this one piece, or to the player who looks at it now.
local OWN = { "ITEM_CREATED_BY", "ITEM_WRAPPED_BY", "ITEM_COOLDOWN_TIME", "ITEM_SPELL_KNOWN",
    "EQUIPMENT_SETS", "BIND_TRADE_TIME_REMAINING", "REFUND_TIME_REMAINING",
    "TRANSMOGRIFY_TOOLTIP_APPEARANCE_KNOWN", "TRANSMOGRIFY_TOOLTIP_APPEARANCE_UNKNOWN",
    "TRANSMOGRIFY_TOOLTIP_ITEM_UNKNOWN_APPEARANCE_KNOWN" }

local ownTexts

-- Whether a line is true for nobody else, or not for long.
function core.isOwnLine(line)
    if not ownTexts then
        ownTexts = {}
        for _, name in ipairs(OWN) do
            local text = strip(core.gameText(name))
            ownTexts[#ownTexts + 1], ownTexts[text] = text, true
        end
    end
    return ownTexts[line] or core.isTextWithValue(line, ownTexts)
end

function core.joinLine(left, right) return right == "" and left or left .. "   " .. right end
