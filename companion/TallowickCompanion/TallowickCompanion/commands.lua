-- The slash commands /tc and /twguide.
local core = TallowickCompanionCore
local ask, numberOr = core.ask, core.numberOr
local operation, say = core.operation, core.say

local function guideOperation(name)
    local action = operation("guide", name)
    if not action then
        say("Leveling Guide module is disabled. "
            .. "Type |cFFD4A853/tc enable guide|r or |cFFD4A853/tc modules|r.")
    end
    return action
end

local function callGuide(name, argument)
    return function()
        local action = guideOperation(name)
        if action then action(argument) end
    end
end

local function syncGuide()
    local sync = guideOperation("sync")
    if not sync then return end
    local updated = numberOr(sync(true), 0)
    print(("|cFFD4A853Tallowick Guide:|r Synced quest history (%d step%s updated).")
        :format(updated, updated == 1 and "" or "s"))
end

local function captureArmory()
    local captured = core.captureArmorySnapshot(true)
    say(captured and "Captured character Armory snapshot (gear, talents, stats & professions)."
        or "Unable to capture Armory snapshot during combat.")
end

local function scanCodex()
    local scan = operation("codex", "scanAndReport")
    if scan then return scan() end
    say("Codex Collector module is disabled. Type |cFFD4A853/tc enable codex|r.")
end

local function reportCharacter()
    core.captureArmorySnapshot()
    ask(operation("cooldowns", "scan"))
    ask(operation("guide", "sync"))

    local record = core.ensureCharacterRecord()
    local player = record and record.name or "Unknown"
    local names = {}
    for _, cooldown in pairs(record and record.cooldowns or {}) do
        names[#names + 1] = cooldown.name or "?"
    end
    if not names[1] then
        return say(("Loaded for %s — type |cFFD4A853/tc modules|r to manage child addons "
            .. "or |cFFD4A853/tc guide|r to toggle the Leveling Guide HUD."):format(player))
    end
    table.sort(names)
    say(("Tracked %d cooldown(s) for %s: %s (|cFFD4A853/tc modules|r to manage child addons).")
        :format(#names, player, table.concat(names, ", ")))
end

local function switchModule(enabled)
    return function(name)
        if name == "" then return reportCharacter() end
        if core.setModuleEnabled(name, enabled) then return end
        local keys = {}
        for index, definition in ipairs(core.CHILD_DEFS) do keys[index] = definition.key end
        say(("Unknown module '%s'. Available: %s"):format(name, table.concat(keys, ", ")))
    end
end

local commands = {
    modules = core.toggleModulesWindow, enable = switchModule(true), disable = switchModule(false),
    guide = callGuide("toggleHUD"), catchup = callGuide("catchup"), reset = callGuide("resetPos"),
    sync = syncGuide, armory = captureArmory, codex = scanCodex,
}
commands.addons, commands.config, commands.options = commands.modules, commands.modules, commands.modules
commands.hud, commands.toggle = commands.guide, commands.guide
commands.resetpos, commands.scan = commands.reset, commands.codex

local function run(text)
    local word, argument = text:lower():match("^%s*(%S*)%s*(.-)%s*$")
    local command = commands[word] or reportCharacter
    command(argument)
end

SLASH_TALLOWICK1, SLASH_TALLOWICK2, SLASH_TALLOWICK3 = "/tc", "/twcd", "/tallowick"
SlashCmdList.TALLOWICK = run

local openGuide = callGuide("toggleHUD", true)

SLASH_TALLOWICKGUIDE1 = "/twguide"
SlashCmdList.TALLOWICKGUIDE = function(text)
    if text:find("%S") then run(text) else openGuide() end
end
