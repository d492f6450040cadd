-- Reads data from the game.
local _, own = ...
local core = TallowickCompanionCore
local floor = math.floor

-- The newest clients have no math.atan2. Their math.atan accepts either both arguments or only the quotient.
core.atan2 = math.atan2 or function(y, x)
    if x > 0 then return math.atan(y / x) end
    if x < 0 then return math.atan(y / x) + (y >= 0 and math.pi or -math.pi) end
    return y > 0 and math.pi / 2 or y < 0 and -math.pi / 2 or 0
end

local function answer(ok, ...)
    if ok then return ... end
end

-- Calls a game function and returns its results. Returns nil if this client does not have the function or if
-- it fails.
function core.ask(action, ...)
    if action then return answer(pcall(action, ...)) end
end
local ask = core.ask

-- Whether the game hides some values from add-ons. Clients that hide nothing also have these functions.
local hidesValues = not C_Secrets or ask(C_Secrets.HasSecretRestrictions) ~= false

-- Whether the game hides this value from add-ons. Must be asked first, because even comparing a hidden value
-- with nil may be an error.
function core.isSecretValue(value)
    if not hidesValues then return false end
    if issecretvalue and issecretvalue(value) then return true end
    if value == nil then return false end
    if canaccessvalue and not canaccessvalue(value) then return true end
    return issecrettable ~= nil and type(value) == "table" and issecrettable(value) == true
end
local isSecret = core.isSecretValue

function core.isSafeString(value) return type(value) == "string" and not isSecret(value) end
function core.isSafeNumber(value) return type(value) == "number" and not isSecret(value) end

-- Returns a text or number, or a default if the game hides it, does not return it, or returns an empty one.
local function textOr(value, default) return core.isSafeString(value) and value ~= "" and value or default end
local function numberOr(value, default) return core.isSafeNumber(value) and value or default end
core.textOr, core.numberOr = textOr, numberOr

-- The game's codes for colours and pictures, in both of their forms.
local MARKUP = { "|c%x%x%x%x%x%x%x%x", "|cn.-:", "|r", "|A.-|a", "|T.-|t" }

-- The text without the game's codes and without blanks at its ends.
function core.strip(text)
    if not core.isSafeString(text) then return "" end
    for _, markup in ipairs(text:find("|", 1, true) and MARKUP or {}) do text = text:gsub(markup, "") end
    return text:match("^%s*(.-)%s*$")
end

function core.getClientTocVersion() return numberOr(select(4, ask(GetBuildInfo)), 0) end

local games = core.readTable(own["games.tsv"])
table.sort(games, function(a, b) return tonumber(a.interface) > tonumber(b.interface) end)

-- The row of data/game/games.tsv for an interface version. The versions of a game begin at the number in its
-- row and end before that of the next game.
function core.gameOfVersion(version)
    for _, game in ipairs(games) do
        if version >= tonumber(game.interface) then return game end
    end
end

-- The realm's name is needed for every position, so it is only read once.
local knownRealm, isForeverRealm

function core.isForeverClient()
    if core.gameOfVersion(core.getClientTocVersion()).game == "forever" then return true end
    local realm = textOr(ask(GetRealmName), "")
    if realm ~= knownRealm then
        knownRealm, isForeverRealm = realm, realm:lower():find("forever", 1, true) ~= nil
    end
    return isForeverRealm
end

-- The row of data/game/games.tsv for the game that is running.
function core.getGame()
    for _, game in ipairs(core.isForeverClient() and games or {}) do
        if game.game == "forever" then return game end
    end
    return core.gameOfVersion(core.getClientTocVersion())
end

-- The desktop's name for this client.
function core.getFlavor() return core.getGame().client end

-- Whether the game hides values from add-ons and does not show them the combat log.
function core.isRestrictedApiClient()
    return C_Secrets ~= nil and hidesValues or core.getClientTocVersion() >= 120000 or core.isForeverClient()
end

-- Calls handle(event, ...) for each event of the table that this client has. Errors are caught here, and the
-- last one is kept for finding a fault: /dump TallowickCompanionCore.lastError
function core.listen(events, handle)
    local frame = CreateFrame("Frame")
    frame:SetScript("OnEvent", function(_, event, ...)
        local ok, problem = pcall(handle, event, ...)
        if not ok then core.lastError = event .. ": " .. tostring(problem) end
    end)
    for event in pairs(events) do pcall(frame.RegisterEvent, frame, event) end
end

-- Returns schedule(seconds), which runs the action after that time. Further calls are ignored until then,
-- because the game often sends many events at once.
function core.postpone(action)
    local isWaiting = false
    local function run()
        isWaiting = false
        ask(action)
    end
    return function(seconds)
        if isWaiting then return end
        if not C_Timer then return run() end
        isWaiting = true
        C_Timer.After(seconds, run)
    end
end

local restrictedInstances = { party = true, raid = true, arena = true, pvp = true, scenario = true }

function core.isInRestrictedInstance()
    local inside, kind = ask(IsInInstance)
    return inside == true and restrictedInstances[kind] == true
end

function core.isInCombat()
    return ask(InCombatLockdown) == true or ask(UnitAffectingCombat, "player") == true
end

local races = { scourge = "undead", forsaken = "undead" }
for race in ("tauren orc troll undead skyborne human dwarf nightelf gnome"):gmatch("%a+") do
    races[race] = race
end

function core.normalizeRaceKey(raceFile, raceName)
    local function key(text) return races[textOr(text, ""):lower():gsub("%s", "")] end
    return key(raceFile) or key(raceName)
end

-- The name of a unit, and its realm if that is another one. In WoW Forever characters have two names, and
-- only both together identify them.
function core.getUnitName(unit)
    local name, second = ask(UnitName, unit)
    name, second = textOr(name), textOr(second)
    if core.knownName(name) and second and core.isForeverClient() then return name .. " " .. second end
    return name, second
end

local function isRuleActive(name)
    local rule = Enum and Enum.GameRule and Enum.GameRule[name]
    return rule ~= nil and C_GameRules ~= nil and ask(C_GameRules.IsGameRuleActive, rule) == true
end

local function getRuleset()
    if isRuleActive("HardcoreRuleset") then return "HC" end
    local ruleset = (isRuleActive("RPRuleset") and "RP" or "") .. (isRuleActive("PvPRuleset") and "PvP" or "")
    return ruleset ~= "" and ruleset or "PvE"
end

-- The player's realm. WoW Forever has no realms, so there the ruleset is used.
function core.getRealm()
    return textOr(ask(GetRealmName)) or core.isForeverClient() and getRuleset() or nil
end

function core.getCharKey()
    local name = core.knownName((core.getUnitName("player")))
    if not name then return nil end
    local realm = core.getRealm() or "Unknown"
    return realm .. " - " .. name, name, realm
end

local CAVE_MAPS = 5 -- the game's number for maps of caves and other small places
local zoneMaps = {}

-- The map of the zone to which a map belongs. On the map of a cave, the same place has other coordinates.
local function zoneMapOf(map)
    if not zoneMaps[map] then
        local info = ask(C_Map.GetMapInfo, map)
        local isCave = info and info.mapType == CAVE_MAPS and numberOr(info.parentMapID, 0) > 0
        zoneMaps[map] = isCave and zoneMapOf(info.parentMapID) or map
    end
    return zoneMaps[map]
end

-- The zone, the part of the zone, and the position in percent of the zone's map, with the map's id. The
-- position is missing if the game does not tell it.
function core.getPlayerMapCoords()
    local zone = textOr(ask(GetRealZoneText)) or textOr(ask(GetZoneText))
    local subZone = textOr(ask(GetSubZoneText))
    if not C_Map then return zone, subZone end
    if core.isRestrictedApiClient() and core.isInRestrictedInstance() then return zone, subZone end
    local map = numberOr(ask(C_Map.GetBestMapForUnit, "player"))
    map = map and zoneMapOf(map)
    local position = map and ask(C_Map.GetPlayerMapPosition, map, "player")
    if isSecret(position) or not position then return zone, subZone end
    local x, y = numberOr(position.x, 0), numberOr(position.y, 0)
    if x == 0 and y == 0 then return zone, subZone end
    return zone, subZone, floor(x * 1000 + 0.5) / 10, floor(y * 1000 + 0.5) / 10, map
end

function core.getSpellName(id)
    return textOr((ask(C_Spell and C_Spell.GetSpellName or GetSpellInfo, id)))
end

function core.getQuestLogSize()
    return numberOr(ask(GetNumQuestLogEntries or C_QuestLog and C_QuestLog.GetNumQuestLogEntries), 0)
end

-- The title, level, header mark and quest id of a line in the quest log. Older clients return them as
-- separate values, together with 1 for a complete quest. Newer ones return a table.
function core.getQuestLogEntry(index)
    if GetQuestLogTitle then
        local title, level, _, isHeader, _, complete, _, id = ask(GetQuestLogTitle, index)
        return textOr(title), numberOr(level, 0), isHeader, numberOr(id), complete
    end
    local entry = ask(C_QuestLog.GetInfo, index)
    if not entry then return nil end
    return textOr(entry.title), numberOr(entry.level, 0), entry.isHeader, numberOr(entry.questID)
end
