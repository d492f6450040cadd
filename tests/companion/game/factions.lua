-- Reputations, from world.factions. Those marked `hidden` are under a closed header and can only be found by
-- their ids.
return function(_, world, client)
    local function listed()
        local list = {}
        for _, faction in ipairs(world.factions) do
            if not faction.hidden then list[#list + 1] = faction end
        end
        return list
    end
    local function byId(id)
        for _, faction in ipairs(world.factions) do
            if faction.id == id then return faction end
        end
    end

    local function results(faction)
        if not faction then return nil end
        return faction.name, "", faction.standing, faction.lowest, faction.highest, faction.value,
            false, false, faction.header == true, false, false, false, false, faction.id
    end
    local function record(faction)
        return faction and { factionID = faction.id, name = faction.name, reaction = faction.standing,
            currentReactionThreshold = faction.lowest, nextReactionThreshold = faction.highest,
            currentStanding = faction.value, isHeader = faction.header == true, isHeaderWithRep = false }
    end
    local function count() return #listed() end
    return {
        GetNumFactions = count,
        GetFactionInfo = function(index) return results(listed()[index]) end,
        GetFactionInfoByID = function(id) return results(byId(id)) end,
        C_Reputation = {
            GetNumFactions = count,
            GetFactionDataByIndex = function(index) return record(listed()[index]) end,
            GetFactionDataByID = function(id) return record(byId(id)) end,
        },
        -- Older clients also return dishonorable kills and yesterday's honor. The game's tenth rank is the
        -- one that players call the sixth.
        GetPVPLifetimeStats = function()
            if client.secrets then return 120, 10 end
            return 120, 0, 10
        end,
        GetPVPYesterdayStats = function()
            if client.secrets then return 3, 0 end
            return 3, 0, 45
        end,
        GetPVPRankProgress = function() return 0.25 end,
    }
end
