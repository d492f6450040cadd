-- The functions that the companion's core calls.
local _, collector = ...
local core = TallowickCompanionCore
local refreshClient, keepLoadable = collector.refreshClient, collector.keepLoadable
local scanCodexPassivePlayerState = collector.scanCodexPassivePlayerState
local triggerManualBackscanAndReport = collector.triggerManualBackscanAndReport
local scheduleCodexPassiveSweep = collector.scheduleCodexPassiveSweep
local events = collector.events

core.registerModule("codex", {
    sweep = scanCodexPassivePlayerState,
    scanAndReport = triggerManualBackscanAndReport,
    onEnable = function()
        refreshClient()
        scheduleCodexPassiveSweep(1.0)
    end,
})

if not core.isRestrictedApiClient() then
    for event, action in pairs(collector.openEvents) do events[event] = action end
end
core.listen(events, function(event, ...)
    if core.isModuleActive("codex") then events[event](...) end
end)
-- The records are checked at logout even if the module is switched off, because the game must be able to load
-- them again.
core.listen({ PLAYER_LOGOUT = true }, keepLoadable)
