-- The elements that the window is made of.
local _, guide = ...
local core = TallowickCompanionCore
local ask = core.ask

local widgets = { WIDTH = 338, MARGIN = 8, INNER_WIDTH = 338 - 2 * 8 }
guide.widgets = widgets

-- The parts of the guide's window; the window itself is `frame`. `character` is the character whose guide it
-- shows, or nil for the one that is being played. `openDrawer` is the name of the open drawer.
guide.window = {}

local GAP = 6

-- Background and border of panels and buttons.
local TONES = {
    dark = { { 0.05, 0.06, 0.09, 0.94 }, { 0.83, 0.66, 0.33, 0.55 } },
    panel = { { 0.09, 0.11, 0.15, 0.95 }, { 0.20, 0.24, 0.32, 1 } },
    neutral = { { 0.13, 0.15, 0.20, 1 }, { 0.28, 0.32, 0.41, 1 } },
    gold = { { 0.24, 0.19, 0.09, 1 }, { 0.83, 0.66, 0.33, 0.9 } },
    green = { { 0.07, 0.21, 0.14, 1 }, { 0.26, 0.78, 0.48, 0.8 } },
    indigo = { { 0.14, 0.14, 0.31, 1 }, { 0.49, 0.52, 0.96, 0.8 } },
}

function widgets.newBox(kind, parent, tone, width, height)
    local box = core.makeBorderedBox(kind, nil, parent, unpack(TONES[tone]))
    box:SetSize(width, height)
    return box
end

function widgets.setTone(box, tone)
    local background, border = unpack(TONES[tone])
    core.setSolidTex(box.background, unpack(background))
    for _, line in ipairs(box.border) do core.setSolidTex(line, unpack(border)) end
end

function widgets.newText(parent, font, width, text)
    local label = core.addText(parent, font, text or "")
    if width then label:SetWidth(width) end
    return label
end

function widgets.newButton(parent, width, label, tone, onClick)
    local button = core.addButton(parent, width, label, function() ask(onClick) end)
    button:SetHeight(18)
    widgets.setTone(button, tone)
    return button
end

-- A button that looks like a line of text. Text that is too long is cut off.
function widgets.newLine(parent, width, tone, onClick)
    local line = widgets.newButton(parent, width, "", tone, onClick)
    line.label:SetFontObject("GameFontHighlightSmall")
    line.label:SetWordWrap(false)
    line.label:ClearAllPoints()
    line.label:SetPoint("LEFT", 6, 0)
    line.label:SetWidth(width - 12)
    return line
end

-- A row of buttons for several values. One of them is chosen.
function widgets.newChoices(parent, width, choose, choices)
    local buttons = {}
    for index, choice in ipairs(choices) do
        local button
        button = widgets.newButton(parent, width, choice.label, "neutral", function()
            choose(button.value)
        end)
        button.value = choice.value
        buttons[index] = button
    end
    return buttons
end

function widgets.showChosen(buttons, value)
    for _, button in ipairs(buttons) do
        widgets.setTone(button, button.value == value and "gold" or "neutral")
    end
end

function widgets.addTooltip(button, title, text)
    button.tip = title
    button:SetScript("OnEnter", function()
        GameTooltip:SetOwner(button, "ANCHOR_BOTTOM")
        GameTooltip:AddLine(button.tip)
        GameTooltip:AddLine(text, 1, 1, 1, true)
        GameTooltip:Show()
    end)
    button:SetScript("OnLeave", function() GameTooltip:Hide() end)
end

-- Places elements side by side. `x` and `y` are measured from their parent's top left corner.
function widgets.layRow(x, y, elements)
    for _, element in ipairs(elements) do
        element:SetPoint("TOPLEFT", x, -y)
        x = x + element:GetWidth() + 4
    end
end

-- Places the visible elements below each other, starting at their parent's top. Returns their total height.
function widgets.layColumn(inset, elements)
    local y = inset
    for _, element in ipairs(elements) do
        if element:IsShown() then
            element:ClearAllPoints()
            element:SetPoint("TOPLEFT", inset, -y)
            local isText = element:GetObjectType() == "FontString"
            y = y + (isText and element:GetStringHeight() or element:GetHeight()) + GAP
        end
    end
    return y - GAP + inset
end
