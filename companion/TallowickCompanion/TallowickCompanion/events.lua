-- The game's events.
local core = TallowickCompanionCore
local ask = core.ask

-- The frame is only visible while a snapshot is due. A hidden frame costs nothing.
local frame = CreateFrame("Frame")
local countdown = 0
local isMissed = false -- in combat, no snapshot can be taken
frame:Hide()
frame:SetScript("OnUpdate", function(_, elapsed)
    countdown = countdown - elapsed
    if countdown > 0 then return end
    frame:Hide()
    isMissed = core.isInCombat()
    ask(core.captureArmorySnapshot, true)
end)

local function scheduleCapture(delay)
    countdown = delay
    frame:Show()
end

local function enterWorld()
    core.ensureCharacterRecord()
    core.createMinimapButton()
    core.learnSentences()
    scheduleCapture(4.0)
end

local function characterChanged() scheduleCapture(1.5) end

local events = {
    PLAYER_LOGIN = enterWorld,
    PLAYER_ENTERING_WORLD = enterWorld,
    PLAYER_EQUIPMENT_CHANGED = function(slot)
        core.forgetTakenOff(slot)
        characterChanged()
    end,
    PLAYER_LEVEL_UP = characterChanged,
    CHARACTER_POINTS_CHANGED = characterChanged,
    PLAYER_TALENT_UPDATE = characterChanged,
    TRAIT_CONFIG_UPDATED = characterChanged,
    ACTIVE_COMBAT_CONFIG_CHANGED = characterChanged,
    PLAYER_GUILD_UPDATE = function(unit)
        if core.isSafeString(unit) and unit == "player" then characterChanged() end
    end,
    PLAYER_REGEN_ENABLED = function()
        if isMissed then scheduleCapture(1.0) end
    end,
    PLAYER_LOGOUT = function() core.captureArmorySnapshot(true, true) end,
    TRADE_SKILL_SHOW = core.forgetRecipes, TRADE_SKILL_DATA_SOURCE_CHANGED = core.forgetRecipes,
}

core.listen(events, function(event, ...) events[event](...) end)
