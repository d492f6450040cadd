-- The game's add-on list, its build and its realm.
return function(game, world, client)
    -- The list is separate for each character. A character is given by its GUID, or by its name if no other
    -- has it. Without a character, the change is for all.
    local list = {}
    local function switch(name, disabled, character)
        local isMe = character == world.player.guid or not client.twoNames and character == world.player.name
        if not character then game.changedForAll = true end
        if isMe or not character then game.disabledAddons[name] = disabled end
    end
    function list.IsAddOnLoaded(name) return game.loaded[name] ~= nil end
    function list.GetAddOnEnableState(name) return game.disabledAddons[name] and 0 or 2 end
    function list.EnableAddOn(name, character) switch(name, nil, character) end
    function list.DisableAddOn(name, character) switch(name, true, character) end
    function list.LoadAddOn(name)
        if game.disabledAddons[name] then return false, "DISABLED" end
        return game:loadAddon(name)
    end
    local rules = { "HC", "RP", "PvP" }
    return {
        C_AddOns = list,
        C_Secrets = { HasSecretRestrictions = function() return client.secrets == true end },
        C_GameRules = {
            IsGameRuleActive = function(rule)
                return client.twoNames and world.ruleset:find(rules[rule], 1, true) ~= nil
            end,
        },
        Enum = { CraftingReagentType = { Basic = 1 }, TooltipDataType = { Item = 0 },
            GameRule = { HardcoreRuleset = 1, RPRuleset = 2, PvPRuleset = 3 } },
        GetBuildInfo = function() return client.version, "60000", "Jan 1 2026", game.interface end,
        GetRealmName = function() return client.twoNames and "" or world.realm end,
        -- Retail allows this after a click, WoW Forever never.
        ReloadUI = function()
            if client.letter == "F" then return game:block("ReloadUI") end
            game.reloaded = true
        end,
    }
end
