-- The player and the units around: names, levels, combat. Restricted clients hide what they tell of other
-- units in combat and in instances, unless they belong to the group.
return function(game, world, client)
    -- The game also accepts the names of the player and the group as units.
    local function unit(token)
        if token == "player" or token == world.player.name then return world.player end
        for _, member in ipairs(world.group) do
            if token == member.name then return member end
        end
        return world.units[token]
    end

    local function isOfGroup(token)
        for _, member in ipairs(world.group) do
            if member == unit(token) then return true end
        end
        return token == "player"
    end

    local function tell(token, value)
        if isOfGroup(token) then return value end
        return game:tell(value)
    end

    local function field(name, default)
        return function(token)
            local found = unit(token)
            if found then return tell(token, found[name] == nil and default or found[name]) end
        end
    end

    local level = field("level", 1)
    local api = {
        UnitExists = function(token) return unit(token) ~= nil end,
        UnitName = function(token)
            local found = unit(token)
            local second = client.twoNames and found and found.secondName or found and found.realm
            if found then return tell(token, found.name), tell(token, second) end
        end,
        UnitGUID = field("guid"),
        UnitLevel = function(token) return level(token) or 0 end,
        UnitHealthMax = field("health", 0),
        UnitClassification = field("classification", "normal"),
        -- The type's name and number. 10 means "not specified".
        UnitCreatureType = function(token)
            return field("creatureType")(token), field("creatureTypeId")(token)
        end,
        UnitReaction = function(token) return field("reaction", 4)(token) end,
        UnitFactionGroup = field("faction"),
        UnitIsDead = field("dead", false),
        UnitPlayerControlled = function(token)
            local found = unit(token)
            return found ~= nil and (found == world.player or found.isPlayer == true or found.owner ~= nil)
        end,
        UnitOwnerGUID = function(token)
            local found = unit(token)
            return found and found.owner and found.owner.guid
        end,
        UnitIsPlayer = function(token)
            local found = unit(token)
            return found ~= nil and (found == world.player or found.isPlayer == true)
        end,
        UnitClass = function(token)
            local found = unit(token)
            if found then return found.class, found.classFile end
        end,
        UnitRace = function(token)
            local found = unit(token)
            if found then return found.race, found.raceFile end
        end,
        UnitXP = function() return world.player.xp end,
        UnitXPMax = function() return world.player.xpMax end,
        InCombatLockdown = function() return world.combat end,
        UnitAffectingCombat = function(token) return token == "player" and world.combat end,
        IsResting = function() return world.resting == true end,
        IsInInstance = function() return world.instance ~= nil, world.instance or "none" end,
    }
    return api
end
