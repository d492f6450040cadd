-- The other modules of the companion: their functions, and whether they are switched on.
local core = TallowickCompanionCore
local ask = core.ask
local say = core.say

local function findDefinition(key)
    key = type(key) == "string" and key:lower() or ""
    for _, definition in ipairs(core.CHILD_DEFS) do
        if key == definition.key or key == definition.addon:lower() then return definition end
    end
end

function core.registerModule(key, api)
    api = api or {}
    core.modules[key] = api
    local definition = findDefinition(key)
    if definition then core.modules[definition.addon] = api end
end

function core.isModuleActive(key)
    local database = TallowickCompanionDB
    local disabled = type(database) == "table" and database.disabledModules
    return not (type(disabled) == "table" and disabled[key])
end

-- Returns a function of a module, if the module is loaded and switched on.
function core.operation(key, name)
    local module = core.isModuleActive(key) and core.modules[key]
    return module and module[name]
end

function core.isLoaded(definition) return ask(C_AddOns.IsAddOnLoaded, definition.addon) == true end

-- The game has a separate list of add-ons for each character. A switch here changes it for all of them,
-- because the saved variables, which they share, also store it.
local function enableModule(definition)
    core.ensureDB().disabledModules[definition.key] = nil
    ask(C_AddOns.EnableAddOn, definition.addon)
    if not core.isLoaded(definition) then ask(C_AddOns.LoadAddOn, definition.addon) end
    ask(core.operation(definition.key, "onEnable"))
    say(("Enabled child addon |c%s%s|r for all characters."):format(definition.colour, definition.title))
end

local function disableModule(definition)
    core.ensureDB().disabledModules[definition.key] = true
    ask(C_AddOns.DisableAddOn, definition.addon)
    local module = core.modules[definition.key]
    ask(module and module.onDisable)
    say(("Disabled child addon |c%s%s|r for all characters (active hooks paused "
        .. "immediately; /reload to unload memory).")
        :format(definition.colour, definition.title))
end

function core.setModuleEnabled(key, enabled)
    local definition = findDefinition(key)
    if not definition then return false end
    if enabled then enableModule(definition) else disableModule(definition) end
    core.refreshModulesWindow()
    return true
end
