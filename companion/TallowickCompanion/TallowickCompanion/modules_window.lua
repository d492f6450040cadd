-- The window that lists the modules and switches them on and off.
local core = TallowickCompanionCore
local ask, numberOr = core.ask, core.numberOr
local isLoaded = core.isLoaded
local addText, addButton = core.addText, core.addButton
local PANEL, THIN = core.PANEL, { 0.20, 0.24, 0.32, 1 }

-- The player may also have switched a module off in the game's own list. For characters of WoW Forever, the
-- name alone is not enough to read that list.
local function isSwitchedOn(definition)
    local character = ask(core.isForeverClient() and UnitGUID or UnitName, "player")
    return core.isModuleActive(definition.key)
        and numberOr(ask(C_AddOns.GetAddOnEnableState, definition.addon, character), 0) > 0
end

local function moduleStatus(definition)
    local loaded = isLoaded(definition)
    if isSwitchedOn(definition) then return loaded and "Active" or "Enabled (/reload to load)" end
    return loaded and "Paused (/reload to unload)" or "Disabled"
end

local function describe(definition)
    return core.getGame().expansion ~= "1" and definition.elsewhere or definition.description
end

local modulesWindow

local function addModuleCard(window, definition, index)
    local card = core.makeBorderedBox("Frame", nil, window, PANEL, THIN)
    card:SetSize(356, 54)
    card:SetPoint("TOPLEFT", 12, -36 - (index - 1) * 60)
    local title = ("|c%s%s|r"):format(definition.colour, definition.title)
    addText(card, "GameFontNormal", title):SetPoint("TOPLEFT", 8, -6)
    local description = addText(card, "GameFontHighlightSmall", describe(definition))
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

-- WoW Forever lets no add-on reload the interface, not even after a click.
local function addReload(window)
    if core.isForeverClient() then
        local text = addText(window, "GameFontHighlightSmall", "Type /reload to reload the UI")
        return text:SetPoint("BOTTOMRIGHT", -12, 17)
    end
    addButton(window, 84, "Reload UI", function() ReloadUI() end):SetPoint("BOTTOMRIGHT", -12, 12)
end

local function createModulesWindow()
    local window = core.makeDialog("TallowickModulesFrame", 380, 86 + 60 * #core.CHILD_DEFS, core.DARK)
    local title = addText(window, "GameFontNormal", "|cFFD4A853Tallowick|r Companion — Child Addons")
    title:SetPoint("TOPLEFT", 12, -12)
    window.cards = {}
    for index, definition in ipairs(core.CHILD_DEFS) do
        window.cards[index] = addModuleCard(window, definition, index)
    end
    addReload(window)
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
