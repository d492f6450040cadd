-- The game's add-on list, its build and its realm.
return function(game, world, client)
    local list = {}
    function list.IsAddOnLoaded(name) return game.loaded[name] ~= nil end
    function list.GetAddOnEnableState(name) return game.disabledAddons[name] and 0 or 2 end
    function list.EnableAddOn(name) game.disabledAddons[name] = nil end
    function list.DisableAddOn(name) game.disabledAddons[name] = true end
    function list.LoadAddOn(name)
        if game.disabledAddons[name] then return false, "DISABLED" end
        return game:loadAddon(name)
    end
    local api = {
        C_AddOns = list,
        GetBuildInfo = function() return client.version, "60000", "Jan 1 2026", game.interface end,
        GetRealmName = function() return client.twoNames and "" or world.realm end,
        GetLocale = function() return "enUS" end,
        ReloadUI = function() game.reloaded = true end,
    }
    if client.twoNames then
        local rules = { "HC", "RP", "PvP" }
        api.C_GameRules = {
            IsGameRuleActive = function(rule) return world.ruleset:find(rules[rule], 1, true) ~= nil end,
        }
    end
    return api
end
