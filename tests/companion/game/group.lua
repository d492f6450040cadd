-- The party or raid, and the messages between add-ons. world.group lists the members, including the player.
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
    -- Up to ten messages can be sent at once, then one each second. The newest clients send none during a
    -- boss fight and the like.
    local SUCCESS, THROTTLED, LOCKED = 0, 3, 11
    local allowance, countedAt = 10, game.uptime
    local function sendMessage(prefix, text, channel)
        allowance, countedAt = math.min(10, allowance + game.uptime - countedAt), game.uptime
        if #text > 255 then game:refuse("the message is too long") end
        if game:isLocked() then return LOCKED end
        if allowance < 1 then return THROTTLED end
        allowance = allowance - 1
        game.sent[#game.sent + 1] = prefix .. " " .. channel .. " " .. text
        return SUCCESS
    end
    return {
        IsInGroup = function() return #world.group > 0 end,
        IsInRaid = function() return world.raid end,
        GetNumGroupMembers = function() return #world.group end,
        UnitIsGroupLeader = function(unit) return member(unit).leader == true end,
        UnitIsGroupAssistant = function(unit) return member(unit).assistant == true end,
        C_ChatInfo = {
            RegisterAddonMessagePrefix = function() return true end,
            SendAddonMessage = sendMessage,
        },
    }
end
