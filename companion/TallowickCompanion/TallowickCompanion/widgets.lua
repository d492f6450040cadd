-- The elements that the companion's windows are made of.
local core = TallowickCompanionCore

core.DARK, core.PANEL = { 0.05, 0.06, 0.09, 0.96 }, { 0.09, 0.11, 0.15, 1 }
core.GOLD = { 0.83, 0.66, 0.33, 0.65 }

function core.setSolidTex(texture, red, green, blue, alpha)
    texture:SetTexture("Interface\\Buttons\\WHITE8X8")
    texture:SetVertexColor(red, green, blue, alpha or 1)
end

local EDGES = { { "TOPLEFT", "TOPRIGHT" }, { "BOTTOMLEFT", "BOTTOMRIGHT" }, { "TOPLEFT", "BOTTOMLEFT" },
    { "TOPRIGHT", "BOTTOMRIGHT" } }

-- A frame with a background and a border of one pixel. Colours are { red, green, blue, alpha }.
-- `frame.background` and the four textures of `frame.border` can be given other colours later.
function core.makeBorderedBox(kind, name, parent, background, border)
    local frame = CreateFrame(kind, name, parent)
    frame.background = frame:CreateTexture(nil, "BACKGROUND")
    frame.background:SetAllPoints()
    core.setSolidTex(frame.background, unpack(background))
    frame.border = {}
    for index, edge in ipairs(EDGES) do
        local line = frame:CreateTexture(nil, "BORDER")
        line:SetPoint(edge[1])
        line:SetPoint(edge[2])
        if index <= 2 then line:SetHeight(1) else line:SetWidth(1) end
        core.setSolidTex(line, unpack(border))
        frame.border[index] = line
    end
    return frame
end

function core.addText(frame, font, text)
    local label = frame:CreateFontString(nil, "OVERLAY", font)
    label:SetJustifyH("LEFT")
    label:SetText(text)
    return label
end

function core.addButton(parent, width, text, onClick)
    local button = core.makeBorderedBox("Button", nil, parent, core.PANEL, core.GOLD)
    button:SetSize(width, 22)
    button.label = core.addText(button, "GameFontNormalSmall", text)
    button.label:SetPoint("CENTER")
    button:SetScript("OnClick", onClick)
    return button
end

-- Lets the player move a window by dragging it.
function core.makeMovable(window)
    window:SetMovable(true)
    window:SetClampedToScreen(true)
    window:EnableMouse(true)
    window:RegisterForDrag("LeftButton")
    window:SetScript("OnDragStart", window.StartMoving)
    window:SetScript("OnDragStop", window.StopMovingOrSizing)
end

-- A hidden window in the middle of the screen. The player can move it, and close it with its button or with
-- Escape.
function core.makeDialog(name, width, height, background)
    local window = core.makeBorderedBox("Frame", name, UIParent, background, core.GOLD)
    window:SetSize(width, height)
    window:SetPoint("CENTER", UIParent, "CENTER", 0, 40)
    window:SetFrameStrata("DIALOG")
    core.makeMovable(window)
    core.addButton(window, 22, "×", function() window:Hide() end):SetPoint("TOPRIGHT", -8, -8)
    table.insert(UISpecialFrames, name)
    window:Hide()
    return window
end
