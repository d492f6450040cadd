-- Pins on the map.
local _, guide = ...
local core = TallowickCompanionCore
local ask = core.ask
local NONE, lower, say = guide.NONE, guide.lower, guide.say

local ZONE_MAPS = 3 -- the kind of map that zones and cities have

local AZEROTH = 947

local function findZoneBelow(map, zone)
    for _, child in ipairs(ask(C_Map.GetMapChildrenInfo, map, ZONE_MAPS, true) or NONE) do
        if lower(child.name) == zone then return child.mapID end
    end
end

-- Finds the map of a zone. Several maps may have its name, so the search starts at the player's own map and
-- goes up, as far as maps have a parent. Returns nil if the client does not know the zone.
local function findMap(zone)
    if not C_Map then return nil end
    zone = guide.zoneName(zone)
    local map = core.numberOr(ask(C_Map.GetBestMapForUnit, "player"))
    while map do
        local info = ask(C_Map.GetMapInfo, map) or NONE
        local found = lower(info.name) == zone and map or findZoneBelow(map, zone)
        if found then return found end
        map = core.numberOr(info.parentMapID, 0) > 0 and info.parentMapID
    end
    return findZoneBelow(AZEROTH, zone)
end

-- Sets a pin on a map, if the client has pins and allows one there.
local function pinOnMap(map, x, y)
    if not C_Map.SetUserWaypoint or not UiMapPoint or core.isInRestrictedInstance() then return false end
    local point = ask(UiMapPoint.CreateFromCoordinates, map, x, y)
    local isPinned = point ~= nil and pcall(C_Map.SetUserWaypoint, point)
    if isPinned then ask(C_SuperTrack and C_SuperTrack.SetSuperTrackedUserWaypoint, true) end
    return isPinned
end

-- The newer quest tracker also reads its list again when a pin gets its arrow. If an add-on has caused that,
-- its quest items may be blocked, as after a change of the list.
function guide.tellOfReload()
    if guide.isTrackerFragile then say("If a quest item refuses to work now, type /reload.") end
end

local isTold = false

function guide.setInGameWaypoint(location)
    if not location or not location.x or not location.y then return end
    local map, x, y = findMap(location.z), location.x / 100, location.y / 100
    if map and TomTom then
        ask(TomTom.AddWaypoint, TomTom, map, x, y, { from = "Tallowick",
            title = (location.n or "Guide Target") .. " (" .. (location.z or "") .. ")" })
    end
    local isPinned = map and pinOnMap(map, x, y)
    say("%s — %s (|cFF5CAEF5%.1f, %.1f|r)%s", location.n or "Location", location.z or "",
        location.x, location.y, isPinned and " [Map Pin Set]" or "")
    if not isPinned or isTold then return end
    isTold = true
    guide.tellOfReload()
end
