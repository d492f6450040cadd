-- Where the player is, and where the steps' places are. Steps have English zone names, but the game has them
-- in the player's language.
local _, guide = ...
local core = TallowickCompanionCore
local ask = core.ask
local lower, NONE, dropArticle = guide.lower, guide.NONE, guide.dropArticle

local isEnglish = lower(ask(GetLocale)):find("^en") ~= nil
guide.isEnglish = isEnglish

-- The maps of the zones by their English names, and the same names in the form that the steps' texts use.
local maps, isKnown, zonesInTexts = (TallowickGuideData or NONE).zones or NONE, {}, {}
for zone, map in pairs(maps) do isKnown[map], zonesInTexts[dropArticle(lower(zone))] = true, zone end

-- The player's zone and other names of the place, in lower case. The same table is used for all events.
local place = {}
guide.place = place

function guide.readPlace()
    local zone, subZone, x, y, map = core.getPlayerMapCoords()
    place.zone, place.subZone, place.x, place.y, place.map = lower(zone), lower(subZone), x, y, map
    return place
end

local zoneNames = {}

-- The client's name for a zone, in lower case, found by the map's id. On English clients, and for zones
-- without a map, the guide's name is used.
function guide.zoneName(zone)
    local name = zoneNames[zone or ""]
    if name then return name end
    local info = not isEnglish and maps[zone] and C_Map and ask(C_Map.GetMapInfo, maps[zone]) or NONE
    name = lower(core.textOr(info.name, zone))
    zoneNames[zone or ""] = name
    return name
end

-- In other languages, an unknown map counts as the guide's only zone without a known map.
function guide.isInZone(zone)
    if place.zone == "" then return false end
    local isUnknown = not isEnglish and not maps[zone] and place.map ~= nil and not isKnown[place.map]
    return isUnknown or guide.zoneName(zone) == place.zone
end

function guide.distanceTo(location)
    if not place.x or not location.x or not location.y or not guide.isInZone(location.z) then return nil end
    return math.sqrt((location.x - place.x) ^ 2 + (location.y - place.y) ^ 2)
end

function guide.isHere(step)
    for _, location in ipairs(step.locs or NONE) do
        if guide.isInZone(location.z) then return true end
    end
    return false
end

-- Whether the player is in another zone than a step, as far as that is known.
function guide.isElsewhere(step) return place.zone ~= "" and step.locs ~= nil and not guide.isHere(step) end

-- The next trainer on the way also teaches what was missed, so no lesson is worth a journey of its own.
function guide.isLessonElsewhere(step) return step.cat == "train" and guide.isElsewhere(step) end

-- Whether a step is in the player's zone, as far as that is known.
function guide.isInZoneOf(step, settings)
    local known = false
    for _, location in ipairs(step.locs or NONE) do
        if lower(location.z) ~= "" and guide.matchesAudience(location.aud, settings) then
            if guide.isInZone(location.z) then return true end
            known = true
        end
    end
    return place.zone == "" or not known
end

-- The game reports a town when the player crosses its border, and that is close enough. The name is in the
-- player's language, so the distance is used.
local AT_THE_BORDER, AT_THE_PLACE = 5, 2.4

local function isWithin(distance, location)
    local own = guide.distanceTo(location)
    return own ~= nil and own <= distance
end

local towns

-- The places of a town to which steps lead, by its name in the texts. A step for a ship only names the town
-- where the ship arrives.
local function findTowns(name)
    if not towns then
        towns = {}
        for _, step in ipairs(guide.guideData().steps) do
            for _, location in ipairs(step.cat == "travel" and step.locs or NONE) do
                local town = dropArticle(lower(location.n))
                towns[town] = towns[town] or {}
                table.insert(towns[town], location)
            end
        end
    end
    return towns[name]
end

-- Whether the player has arrived at the zone, town or dungeon that the text of a travel step names.
local function isDestination(step)
    local destination = guide.getTravelDestination(step)
    if not destination then return false end
    if destination == dropArticle(place.subZone) or destination == dropArticle(place.zone) then
        return true
    end
    local zone = zonesInTexts[destination]
    if zone then return guide.isInZone(zone) end
    for _, town in ipairs(findTowns(destination) or NONE) do
        if isWithin(AT_THE_BORDER, town) then return true end
    end
    return step.path ~= nil and step.badge == "Form a group" and select(2, ask(IsInInstance)) == "party"
end

function guide.isArrived(step, settings)
    local isNamed = place.subZone ~= "" and place.subZone ~= place.zone and not isEnglish
    local most = step.cat == "travel" and isNamed and AT_THE_BORDER or AT_THE_PLACE
    for _, location in ipairs(step.locs or NONE) do
        if isWithin(most, location) and guide.matchesAudience(location.aud, settings) then return true end
    end
    return isDestination(step)
end

-- Whether the hearthstone leads to a town of the guide. Returns nil if that is not known, because the game
-- names the town in another language.
function guide.isHome(town, record)
    local bound, home = lower(record.bindLocation), record.guide.home
    if bound == "" then return nil end
    town = dropArticle(town)
    if bound:find(town, 1, true) then return true end
    if home and home.bound == bound then return dropArticle(home.town) == town end
    if isEnglish then return false end
end
