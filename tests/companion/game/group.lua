-- The party or raid, and add-on messages. world.group lists the members: the player is one of them.
return function(game, world)
    local function member(unit)
        if unit == "player" then
            for _, found in ipairs(world.group) do
                if found.name == world.player.name and not found.realm then return found end
            end
        end
        return world.group[tonumber(unit:match("%d+$"))] or {}
    end
    for index, found in ipairs(world.group) do
        world.units["raid" .. index], world.units["party" .. index] = found, found
    end
    return {
        IsInGroup = function() return #world.group > 0 end,
        IsInRaid = function() return world.raid end,
        GetNumGroupMembers = function() return #world.group end,
        UnitIsGroupLeader = function(unit) return member(unit).leader == true end,
        UnitIsGroupAssistant = function(unit) return member(unit).assistant == true end,
        C_ChatInfo = {
            RegisterAddonMessagePrefix = function() return true end,
            SendAddonMessage = function(prefix, text, channel)
                game.sent[#game.sent + 1] = prefix .. " " .. channel .. " " .. text
            end,
        },
    }
end
