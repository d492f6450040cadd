-- Reads tooltips, line by line.
local core = TallowickCompanionCore
local ask, numberOr, isSecret, strip = core.ask, core.numberOr, core.isSecretValue, core.strip

-- Older clients only write a tooltip's text into a tooltip window. So a hidden one is used.
function core.newScanTip(name)
    local tip = CreateFrame("GameTooltip", name, nil, "GameTooltipTemplate")
    local left, right = {}, {}

    -- Fills the tooltip with one of its own methods, for example tip:fill("SetItemByID", 25). Returns it if
    -- it has lines.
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

-- The number of lines, either in the client's tooltip data or in the hidden tooltip.
function core.tooltipLength(tooltip)
    return tooltip.lines and #tooltip.lines or numberOr(ask(tooltip.NumLines, tooltip), 0)
end

-- The left and right text of a line without the game's codes, and the colour of the left one.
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

-- The text that the game shows while the tooltip's data are still being loaded.
function core.isLoadingText(text)
    return text == RETRIEVING_ITEM_INFO or text == RETRIEVING_DATA or text == "Retrieving item information"
end

-- Lines that only hold for this single item, or only for the player who looks at it now.
local OWN = { "ITEM_CREATED_BY", "ITEM_WRAPPED_BY", "ITEM_COOLDOWN_TIME", "ITEM_SPELL_KNOWN",
    "EQUIPMENT_SETS", "BIND_TRADE_TIME_REMAINING", "REFUND_TIME_REMAINING",
    "TRANSMOGRIFY_TOOLTIP_APPEARANCE_KNOWN", "TRANSMOGRIFY_TOOLTIP_APPEARANCE_UNKNOWN",
    "TRANSMOGRIFY_TOOLTIP_ITEM_UNKNOWN_APPEARANCE_KNOWN" }

local ownTexts

-- Whether a line does not hold for other players, or only for a short time.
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
