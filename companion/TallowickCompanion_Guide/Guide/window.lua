-- The window as a whole.
local _, guide = ...
local core = TallowickCompanionCore
local ask = core.ask
local guideData, say, findMe = guide.guideData, guide.say, guide.findMe
local getJourney, readPlace = guide.getJourney, guide.readPlace
local widgets, window = guide.widgets, guide.window
local WIDTH, MARGIN, INNER_WIDTH = widgets.WIDTH, widgets.MARGIN, widgets.INNER_WIDTH

local HEADER_HEIGHT = 28
-- Whether the window was already moved to its saved place on the screen.
local isPlaced = false

function guide.getShownCharacter() return window.character or guide.me end

function window.toggleDrawer(name)
    return function()
        window.openDrawer = window.openDrawer ~= name and name or nil
        guide.refreshGuideHUD()
    end
end

local function createHeader()
    window.title = core.addText(window.frame, "GameFontNormal", "|cFFD4A853TW|r |cFFFFFFFFGuide|r")
    window.title:SetPoint("TOPLEFT", MARGIN, -8)
    window.close = widgets.newButton(window.frame, 16, "×", "neutral", function()
        guide.me.guide.hud.shown = false
        window.frame:Hide()
    end)
    window.collapse = widgets.newButton(window.frame, 16, "–", "neutral", function()
        guide.me.guide.hud.collapsed = not guide.me.guide.hud.collapsed
        guide.refreshGuideHUD()
    end)
    window.sync = widgets.newButton(window.frame, 34, "Sync", "green", guide.triggerManualLevelCatchUp)
    window.route = widgets.newButton(window.frame, 38, "Route", "gold", window.toggleDrawer("route"))
    window.build = widgets.newButton(window.frame, 34, "Build", "indigo", window.toggleDrawer("build"))
    local right = 5
    for _, button in ipairs { window.close, window.collapse, window.sync, window.route, window.build } do
        button:SetPoint("TOPRIGHT", -right, -5)
        right = right + button:GetWidth() + 3
    end
    widgets.addTooltip(window.sync, "Sync & Catch Up to Character", "Scans your completed quests, active "
        .. "quest log, level & zone to jump the guide to where you actually are. "
        .. "Click Undo anytime to revert.")
    widgets.addTooltip(window.route, "Route, Spec & Auto-Sync",
        "Switch your starting zone, spec, or toggle automatic quest-log syncing.")

    window.progress = widgets.newText(window.frame, "GameFontHighlightSmall")
    window.progress:SetPoint("LEFT", window.title, "RIGHT", 6, 0)
    window.progress:SetPoint("RIGHT", window.build, "LEFT", -4, 0)
    window.progress:SetWordWrap(false)
    window.bar = window.frame:CreateTexture(nil, "ARTWORK")
    window.bar:SetPoint("TOPLEFT", 1, -HEADER_HEIGHT)
    window.bar:SetHeight(3)
    core.setSolidTex(window.bar, 0.83, 0.66, 0.33)
end

-- The window stays where the player drags it.
local function savePlace()
    local point, _, relPoint, x, y = window.frame:GetPoint()
    local own = guide.me.guide.hud
    own.point, own.relPoint, own.x, own.y = point, relPoint, math.floor(x + 0.5), math.floor(y + 0.5)
end

local function createWindow()
    window.frame = widgets.newBox("Frame", UIParent, "dark", WIDTH, HEADER_HEIGHT)
    core.makeMovable(window.frame)
    window.frame:HookScript("OnDragStop", function() ask(savePlace) end)
    createHeader()
    window.body = CreateFrame("Frame", nil, window.frame)
    window.body:SetPoint("TOPLEFT", MARGIN, -38)
    window.body:SetWidth(INNER_WIDTH)
    window.characterBar = window.createCharacterBar()
    window.drawers = { characters = window.createCharacterDrawer(), route = window.createRouteDrawer(),
        build = window.createBuildDrawer() }
    window.card = window.createCard()
    window.upcoming = window.createUpcoming()
    window.column = { window.characterBar, window.drawers.characters, window.drawers.route,
        window.drawers.build, window.card, window.upcoming }
    window.characters = guide.getTrackedCharactersList()
end

local function showProgress(text, share)
    window.progress:SetText(text)
    window.bar:SetWidth(math.max(1, math.floor((WIDTH - 2) * share)))
end

local function showRoute(record)
    guide.inferRouteSettingsIfNeeded(record)
    local journey = getJourney(record)
    window.pending = {}
    if journey then
        journey:returnSkippedSteps(record)
        local total = #journey.steps
        showProgress(("%d/%d (%d%%)"):format(journey.finished, total,
            math.floor(journey.finished * 100 / total + 0.5)), journey.finished / total)
    else
        showProgress("Choose Route", 0)
    end
    if guide.me.guide.hud.collapsed then return end

    readPlace()
    window.showCharacters(record)
    local farewell = guide.describeFarewell(record)
    window.showRouteDrawer(record, journey ~= nil, farewell ~= nil)
    window.showBuildDrawer(record)
    window.card:Hide()
    window.upcoming:Hide()
    if farewell then return window.showMessage(farewell) end
    if not journey then return end
    window.pending = journey:listPending(record)
    if not window.pending[1] then return window.showMessage(guide.describeEnding(journey, record), record) end
    window.showCard(journey, record, window.pending[1])
    window.showUpcoming(journey, record)
end

local function showMissingGuide()
    showProgress("Sync in Tallowick app", 0)
    for _, element in ipairs(window.column) do element:Hide() end
    window.showMessage("Open Tallowick on your desktop and click 'Install / Upgrade Companion' in the Guide "
        .. "tab to load the WoW Forever Leveling Guide data.")
end

local function takePlace(own)
    if isPlaced then return end
    isPlaced = true
    window.frame:ClearAllPoints()
    if own.point and own.relPoint and own.x and own.y then
        window.frame:SetPoint(own.point, UIParent, own.relPoint, own.x, own.y)
    else
        window.frame:SetPoint("TOPLEFT", UIParent, "TOPLEFT", 22, -135)
    end
end

function guide.refreshGuideHUD()
    local record = guide.getShownCharacter()
    if not record then return end
    guide.noteDrawn()
    if not window.frame and not guide.me.guide.hud.shown then return end
    if not window.frame then createWindow() end
    local own = guide.me.guide.hud
    takePlace(own)
    window.frame:SetShown(own.shown == true)
    if not own.shown then return end

    if guideData() then showRoute(record) else showMissingGuide() end
    window.collapse.label:SetText(own.collapsed and "+" or "–")
    window.body:SetShown(not own.collapsed)
    if own.collapsed then return window.frame:SetHeight(33) end
    local height = widgets.layColumn(0, window.column)
    window.body:SetHeight(height)
    window.frame:SetHeight(38 + height + MARGIN)
end

-- Opens the window, or closes it if it is open. After opening, all of its parts are visible.
function guide.toggleHUD(isOpened)
    local record = findMe()
    if not record then return end
    local own = record.guide.hud
    own.shown = isOpened or not own.shown
    if isOpened then own.collapsed = false end
    if own.shown then guide.scanQuestsAndSyncGuide() end
    guide.refreshGuideHUD()
end

function guide.resetPos()
    local record = findMe()
    if not record then return end
    local own = record.guide.hud
    own.point, own.relPoint, own.x, own.y = nil, nil, nil, nil
    own.shown, own.collapsed, isPlaced = true, false, false
    guide.refreshGuideHUD()
    say("HUD position reset.")
end
