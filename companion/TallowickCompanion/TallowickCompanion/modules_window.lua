-- What windows are made of, and the window with the modules.
local core = TallowickCompanionCore
local ask, numberOr = core.ask, core.numberOr
local getListedCharacter, isLoaded = core.getListedCharacter, core.isLoaded

function core.setSolidTex(texture, red, green, blue, alpha)
    texture:SetTexture("Interface\\Buttons\\WHITE8X8")
    texture:SetVertexColor(red, green, blue, alpha or 1)
end

local EDGES = { { "TOPLEFT", "TOPRIGHT" }, { "BOTTOMLEFT", "BOTTOMRIGHT" }, { "TOPLEFT", "BOTTOMLEFT" },
    { "TOPRIGHT", "BOTTOMRIGHT" } }

-- A frame with a background and a border of one pixel. Colours are { red, green, blue, alpha };
-- `frame.background` and the four textures of `frame.border` can be coloured anew.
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

local DARK, PANEL = { 0.05, 0.06, 0.09, 0.96 }, { 0.09, 0.11, 0.15, 1 }
local GOLD, THIN = { 0.83, 0.66, 0.33, 0.65 }, { 0.20, 0.24, 0.32, 1 }
core.DARK, core.GOLD = DARK, GOLD

function core.addText(frame, font, text)
    local label = frame:CreateFontString(nil, "OVERLAY", font)
    label:SetJustifyH("LEFT")
    label:SetText(text)
    return label
end

function core.addButton(parent, width, text, onClick)
    local button = core.makeBorderedBox("Button", nil, parent, PANEL, GOLD)
    button:SetSize(width, 22)
    button.label = core.addText(button, "GameFontNormalSmall", text)
    button.label:SetPoint("CENTER")
    button:SetScript("OnClick", onClick)
    return button
end

-- Lets the player drag a window about the screen.
function core.makeMovable(window)
    window:SetMovable(true)
    window:SetClampedToScreen(true)
    window:EnableMouse(true)
    window:RegisterForDrag("LeftButton")
    window:SetScript("OnDragStart", window.StartMoving)
    window:SetScript("OnDragStop", window.StopMovingOrSizing)
end

local addText, addButton = core.addText, core.addButton

-- The player may also have switched it off in the game's own list of add-ons.
local function isSwitchedOn(definition)
    return core.isModuleActive(definition.key)
        and numberOr(ask(C_AddOns.GetAddOnEnableState, definition.addon, getListedCharacter()), 0) > 0
end

local function moduleStatus(definition)
    local loaded = isLoaded(definition)
    if isSwitchedOn(definition) then return loaded and "Active" or "Enabled (/reload to load)" end
    return loaded and "Paused (/reload to unload)" or "Disabled"
end

local modulesWindow

local function addModuleCard(window, definition, index)
    local card = core.makeBorderedBox("Frame", nil, window, PANEL, THIN)
    card:SetSize(356, 54)
    card:SetPoint("TOPLEFT", 12, -36 - (index - 1) * 60)
    local title = ("|c%s%s|r"):format(definition.colour, definition.title)
    addText(card, "GameFontNormal", title):SetPoint("TOPLEFT", 8, -6)
    local description = addText(card, "GameFontHighlightSmall", definition.description)
    description:SetPoint("TOPLEFT", 8, -22)
    description:SetSize(260, 26)
    card.status = addText(card, "GameFontDisableSmall", "")
    card.status:SetPoint("TOPRIGHT", -8, -6)
    card.switch = addButton(card, 64, "", function()
        core.setModuleEnabled(definition.key, not isSwitchedOn(definition))
    end)
    card.switch:SetPoint("BOTTOMRIGHT", -8, 6)
    card.definition = definition
    return card
end

local function createModulesWindow()
    local window = core.makeBorderedBox("Frame", "TallowickModulesFrame", UIParent, DARK, GOLD)
    window:SetSize(380, 266)
    window:SetPoint("CENTER", UIParent, "CENTER", 0, 40)
    window:SetFrameStrata("DIALOG")
    core.makeMovable(window)
    window:Hide()

    local title = addText(window, "GameFontNormal", "|cFFD4A853Tallowick|r Companion — Child Addons")
    title:SetPoint("TOPLEFT", 12, -12)
    addButton(window, 22, "×", function() window:Hide() end):SetPoint("TOPRIGHT", -8, -7)
    window.cards = {}
    for index, definition in ipairs(core.CHILD_DEFS) do
        window.cards[index] = addModuleCard(window, definition, index)
    end
    addButton(window, 84, "Reload UI", function() ReloadUI() end):SetPoint("BOTTOMRIGHT", -12, 12)
    addText(window, "GameFontDisableSmall", "Tip: /tc modules  •  /tc guide"):SetPoint("BOTTOMLEFT", 12, 17)
    return window
end

function core.refreshModulesWindow()
    if not modulesWindow then return end
    for _, card in ipairs(modulesWindow.cards) do
        card.status:SetText(moduleStatus(card.definition))
        card.switch.label:SetText(isSwitchedOn(card.definition) and "Disable" or "Enable")
    end
end

function core.toggleModulesWindow()
    modulesWindow = modulesWindow or createModulesWindow()
    core.refreshModulesWindow()
    modulesWindow:SetShown(not modulesWindow:IsShown())
end
