-- Handles the game's events and the calls from the companion's core.
local _, guide = ...
local core = TallowickCompanionCore
local ask = core.ask
local isActive, guideData, isId = guide.isActive, guide.guideData, guide.isId
local findMe = guide.findMe
local scanQuests, checkQuestsInBackground = guide.scanQuests, guide.checkQuestsInBackground
local window = guide.window

local isTrainerOpen, isMerchantOpen = false, false

local function scanNow()
    if isActive() then ask(scanQuests) end
end

-- The game reports some completed quests late, and also completes quests that the player never turned in.
local function scanLate()
    if not isActive() then return end
    ask(scanQuests)
    ask(checkQuestsInBackground)
end

guide.scheduleQuestGuideScan = core.postpone(scanNow)

local function after(delay, action)
    if C_Timer then C_Timer.After(delay, action) end
end

function guide.initializeGuideOnLogin()
    local record = findMe()
    if not isActive() or not record then return end
    local own, level = record.guide.hud, record.level or 0
    if own.shown == nil then
        own.shown = guideData() ~= nil and core.isForeverClient() and record.raceKey ~= nil
            and not guide.isStranger(record) and level >= 1 and level <= 59
    end
    for _, character in pairs(core.ensureDB().characters) do
        guide.shrinkHistory(core.ensureRecordTables(character).guide)
    end
    guide.scanQuestsAndSyncGuide()
    guide.refreshGuideHUD()
end

-- The quest log is empty until the player is in the world and the game has sent the log. If the steps were
-- checked before, all quests would seem to be missing.
local isInWorld, isLogKnown = false, false

local function learnLog()
    if isLogKnown or not isInWorld then return end
    isLogKnown = true
    ask(guide.initializeGuideOnLogin)
end

local function enterWorld()
    isInWorld = true
    if isLogKnown then guide.initializeGuideOnLogin() end
    after(2.0, function()
        learnLog()
        scanLate()
    end)
end

local function scanSoon(delay)
    return function() guide.scheduleQuestGuideScan(delay) end
end

local function advance(event) guide.checkActiveStepWorldAutoProgress(event) end

local function changeZone(event)
    if guide.checkActiveStepWorldAutoProgress(event) == 0 then guide.refreshGuideHUD() end
end

local events = {
    PLAYER_ENTERING_WORLD = enterWorld,
    ZONE_CHANGED_NEW_AREA = changeZone,
    ZONE_CHANGED = changeZone,
    ZONE_CHANGED_INDOORS = changeZone,
    HEARTHSTONE_BOUND = advance,
    TAXIMAP_OPENED = advance,
    QUEST_WATCH_UPDATE = scanSoon(0.25),
    QUEST_WATCH_LIST_CHANGED = scanSoon(0.25),
}

function events.QUEST_LOG_UPDATE()
    if isLogKnown then guide.scheduleQuestGuideScan(0.25) else learnLog() end
end

-- The quest log does not name all things that a quest needs.
function events.BAG_UPDATE_DELAYED()
    if guide.needsThings() then guide.scheduleQuestGuideScan(0.25) end
end

function events.QUEST_TURNED_IN(_, id)
    if not guide.live or not core.isSafeNumber(id) then return end
    guide.noteTurnedIn(id)
    scanNow()
    after(0.30, scanNow)
    after(1.00, scanLate)
end

-- Some clients send the quest's place in the log before its id.
function events.QUEST_ACCEPTED(_, first, second)
    local id = isId(second) and second or second == nil and isId(first) and first
    if id then guide.noteAccepted(id, true) end
    scanNow()
    after(0.25, scanNow)
    after(1.00, scanNow)
end

function events.QUEST_REMOVED(_, id)
    if id then guide.noteAccepted(id, nil) end
    guide.scheduleQuestGuideScan(0.15)
end

function events.UNIT_QUEST_LOG_CHANGED(_, unit)
    if unit == "player" then guide.scheduleQuestGuideScan(0.20) end
end

function events.PLAYER_LEVEL_UP(_, level)
    guide.reachLevel(core.numberOr(level, 0))
    scanNow()
    after(0.50, scanNow)
end

-- When the player meets a new flight master, the game shows a message about the path, and no map.
function events.UI_INFO_MESSAGE(_, _, message)
    if ERR_NEWTAXIPATH and core.textOr(message) == ERR_NEWTAXIPATH then advance("TAXIMAP_OPENED") end
end

function events.TRAINER_SHOW()
    isTrainerOpen, guide.teachesCraft = true, ask(IsTradeskillTrainer)
end

function events.LEARNED_SPELL_IN_TAB(event)
    if isTrainerOpen then advance(event) end
end

-- Newer clients use this name for the same event.
events.LEARNED_SPELL_IN_SKILL_LINE = events.LEARNED_SPELL_IN_TAB

function events.TRAINER_CLOSED(event)
    local wasOpen = isTrainerOpen
    isTrainerOpen = false
    if wasOpen then advance(event) end
end

function events.MERCHANT_SHOW() isMerchantOpen = true end

function events.MERCHANT_CLOSED(event)
    local wasOpen = isMerchantOpen
    isMerchantOpen = false
    if wasOpen then advance(event) end
end

core.listen(events, function(event, ...)
    if isActive() then events[event](event, ...) end
end)

-- The slash command calls these functions directly, so their errors must be caught here.
local function guarded(action)
    return function(...) return ask(action, ...) end
end

core.registerRecordHook(guide.mergeDesktopSyncIfNewer)
core.registerModule("guide", {
    toggleHUD = guarded(guide.toggleHUD),
    sync = function(force) return ask(guide.scanQuestsAndSyncGuide, force) or 0 end,
    catchup = guarded(guide.triggerManualLevelCatchUp),
    resetPos = guarded(guide.resetPos),
    onEnable = guarded(guide.initializeGuideOnLogin),
    onDisable = function()
        if window.frame then window.frame:Hide() end
    end,
})
