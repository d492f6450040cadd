-- Where people really stand, as the client's own map shows it. The tables in tools/guide have the places on
-- the classic maps. WoW Forever has other maps of some zones.
local readTable = require "read_table"

-- The width of the classic map and of WoW Forever's in yards, and how far the new one reaches further west
-- and north. All maps are half as wide again as they are high.
local NEW_MAPS = {
    Mulgore = { classic = 5137, new = 6154, west = 431, north = 539 },
    ["Eastern Plaguelands"] = { classic = 3871, new = 4303, west = -71, north = -108 },
}

-- The towns there. Steps lead to anybody in or around a town, so it has a size, in percent of the map.
local TOWNS = { { "Camp Narache", "Mulgore", 44.5, 76.5 }, { "Bloodhoof Village", "Mulgore", 47.5, 59.5 },
    { "Light's Hope Chapel", "Eastern Plaguelands", 81, 59.5 } }
local SIZE_OF_TOWN, SIZE_OF_PERSON = 8, 0.3

local places = {} -- by name and zone; some people walk around and have several

local function add(name, zone, x, y, size)
    if zone == "" or x == "" then return end
    local key = name .. " in " .. zone
    places[key] = places[key] or {}
    table.insert(places[key], { x = tonumber(x), y = tonumber(y), size = size or SIZE_OF_PERSON })
end

for _, quest in ipairs(readTable "quests.tsv") do
    if quest.rough ~= "from" then add(quest.giver, quest.gz, quest.gx, quest.gy) end
    if quest.rough ~= "to" then add(quest.ender, quest.ez, quest.ex, quest.ey) end
end
for _, person in ipairs(readTable "services.tsv") do add(person.name, person.zone, person.x, person.y) end
for _, town in ipairs(TOWNS) do add(town[1], town[2], town[3], town[4], SIZE_OF_TOWN) end

local function onClientsMap(zone, isForever, place)
    local map = isForever and NEW_MAPS[zone]
    if not map then return place.x, place.y end
    local x = (place.x / 100 * map.classic + map.west) / map.new * 100
    return x, (place.y / 100 * map.classic + map.north * 1.5) / map.new * 100
end

-- Returns where a player ends who looks for somebody or for a town at a place of the client's map, and
-- whether that is somewhere else. Of several places, the nearest one counts. What has no known place is
-- always found.
return function(name, zone, isForever, x, y)
    local nearest, foundX, foundY, isThere = math.huge, x, y, true
    for _, place in ipairs(places[name .. " in " .. zone] or {}) do
        local realX, realY = onClientsMap(zone, isForever, place)
        local distance = ((realX - x) ^ 2 + (realY - y) ^ 2) ^ 0.5
        if distance < nearest then
            nearest, foundX, foundY, isThere = distance, realX, realY, distance <= place.size
        end
    end
    if isThere then return x, y, false end
    return foundX, foundY, true
end
