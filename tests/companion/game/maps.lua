-- The player's position, and the maps of the zones.
local AZEROTH = 947

return function(_, world)
    local function zone(id)
        local map = world.maps[id]
        return map and { mapID = id, name = map.name, mapType = map.caveOf and 5 or 3,
            parentMapID = map.caveOf or map.parent or AZEROTH }
    end
    local maps = {
        GetBestMapForUnit = function(token) return token == "player" and world.map or nil end,
        GetMapInfo = function(id)
            if id == AZEROTH then return { mapID = id, name = "Azeroth", mapType = 1, parentMapID = 0 } end
            return zone(id)
        end,
        GetMapChildrenInfo = function(id, kind)
            local zones = {}
            for child in pairs(world.maps) do
                local info = zone(child)
                if id == AZEROTH and kind == 3 and info.parentMapID == id then zones[#zones + 1] = info end
            end
            table.sort(zones, function(one, other) return one.mapID < other.mapID end)
            return zones
        end,
        GetPlayerMapPosition = function(id)
            if world.maps[id] and world.maps[id].caveOf then return { x = 0.5, y = 0.99 } end
            -- The game returns no position inside dungeons.
            if not world.x or world.instance then return nil end
            return { x = world.x, y = world.y, GetXY = function() return world.x, world.y end }
        end,
        GetMapArtLayers = function(id) return world.maps[id] and world.maps[id].layers end,
        GetMapArtLayerTextures = function(id) return world.maps[id] and world.maps[id].textures end,
        SetUserWaypoint = function(point) world.waypoint = point end,
    }
    return {
        C_Map = maps,
        GetZoneText = function() return world.zone end,
        GetRealZoneText = function() return world.zone end,
        GetSubZoneText = function() return world.subZone end,
        GetBindLocation = function() return world.bindLocation end,
        UiMapPoint = {
            CreateFromCoordinates = function(map, x, y) return { uiMapID = map, x = x, y = y } end,
        },
        C_SuperTrack = {
            SetSuperTrackedUserWaypoint = function(tracked) world.waypointTracked = tracked end,
        },
    }
end
