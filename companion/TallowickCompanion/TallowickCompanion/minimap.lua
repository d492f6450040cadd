-- The minimap button.
local core = TallowickCompanionCore
local ask, numberOr = core.ask, core.numberOr
local operation, say = core.operation, core.say
local DARK, GOLD = core.DARK, core.GOLD
local addText = core.addText

local minimapButton

function core.updateMinimapButtonPos()
    if not minimapButton then return end
    local angle = math.rad(numberOr(core.ensureDB().minimapAngle, 215))
    local radius = Minimap:GetWidth() / 2 + 6
    minimapButton:ClearAllPoints()
    minimapButton:SetPoint("CENTER", Minimap, "CENTER", math.cos(angle) * radius, math.sin(angle) * radius)
end

local function followCursor()
    local x, y = GetCursorPosition()
    local scale = Minimap:GetEffectiveScale()
    local centerX, centerY = Minimap:GetCenter()
    core.ensureDB().minimapAngle = math.deg(core.atan2(y / scale - centerY, x / scale - centerX)) % 360
    core.updateMinimapButtonPos()
end

local function syncActiveModules()
    ask(operation("cooldowns", "scan"))
    local updated = numberOr(ask(operation("guide", "sync"), true), 0)
    say(("Synced active modules (%d guide step%s updated)."):format(updated, updated == 1 and "" or "s"))
end

local function clickMinimapButton(_, mouseButton)
    if IsShiftKeyDown() then return syncActiveModules() end
    local toggleGuide = mouseButton ~= "RightButton" and operation("guide", "toggleHUD")
    if toggleGuide then toggleGuide() else core.toggleModulesWindow() end
end

local function showMinimapTooltip(button)
    GameTooltip:SetOwner(button, "ANCHOR_LEFT")
    GameTooltip:AddLine("|cFFD4A853Tallowick|r Companion")
    GameTooltip:AddLine("Left-Click: Toggle Leveling Guide HUD", 1, 1, 1)
    GameTooltip:AddLine("Right-Click: Manage Child Addons (Modules)", 1, 1, 1)
    GameTooltip:AddLine("Shift-Click: Sync Quests & Cooldowns", 1, 1, 1)
    GameTooltip:AddLine("Drag: Move around minimap", 1, 1, 1)
    GameTooltip:Show()
end

function core.createMinimapButton()
    if minimapButton or not Minimap then return end
    minimapButton = core.makeBorderedBox("Button", "TallowickMinimapButton", Minimap, DARK, GOLD)
    minimapButton:SetSize(26, 26)
    minimapButton:SetFrameStrata("MEDIUM")
    minimapButton:SetFrameLevel(8)
    addText(minimapButton, "GameFontNormalSmall", "TW"):SetPoint("CENTER")
    minimapButton:RegisterForClicks("LeftButtonUp", "RightButtonUp")
    minimapButton:RegisterForDrag("LeftButton")
    minimapButton:SetScript("OnClick", clickMinimapButton)
    minimapButton:SetScript("OnDragStart", function(button) button:SetScript("OnUpdate", followCursor) end)
    minimapButton:SetScript("OnDragStop", function(button) button:SetScript("OnUpdate", nil) end)
    minimapButton:SetScript("OnEnter", showMinimapTooltip)
    minimapButton:SetScript("OnLeave", function() GameTooltip:Hide() end)
    core.updateMinimapButtonPos()
end
