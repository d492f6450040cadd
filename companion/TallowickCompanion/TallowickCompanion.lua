-- The core of the Tallowick companion. It owns the saved variables, keeps the record of the character that
-- plays, captures its armory snapshot, and switches the child modules, which reach it through
-- TallowickCompanionCore.
local core = TallowickCompanionCore or {}
TallowickCompanionCore = core

core.VERSION = "0.79.4"
core.MIN_COOLDOWN_SECONDS = 3600
core.MAX_COOLDOWN_SECONDS = 14 * 86400
core.UINT32_WRAP_SECONDS = 4294967.296
core.UINT32_WRAP_INT = 4294967
core.HISTORY_LIMIT = 60
core.CHILD_DEFS = {
    {
        key = "cooldowns", addon = "TallowickCompanion_Cooldowns",
        title = "Tradeskill Cooldowns", colour = "FF5EEAD4",
        description = "Tracks 1h+ profession cooldowns (Arcanite, Mooncloth, Salt Shaker, etc.) across alts.",
    },
    {
        key = "guide", addon = "TallowickCompanion_Guide",
        title = "Leveling Guide & HUD", colour = "FFF5D78E",
        description = "In-game 1-60 WoW Forever class/spec leveling HUD, quest sync & skill trainer guide.",
    },
    {
        key = "codex", addon = "TallowickCompanion_Codex",
        title = "Passive Codex Collector", colour = "FFC084FC",
        description = "Out-of-combat passive item tooltips, spells, quests, NPC spawns & loot drop "
            .. "collector.",
    },
}
core.modules = core.modules or {}

local SCHEMA_VERSION = 3
local PREFIX = "|cFFD4A853Tallowick Companion:|r "

local floor, max, min = math.floor, math.max, math.min
local recordHooks = {}

local function say(text) print(PREFIX .. text) end

------------------------------------------------------------------------------------------------------------
-- What the game tells

-- math.atan2 is gone from the newest clients, where math.atan takes both arguments or only their quotient.
core.atan2 = math.atan2 or function(y, x)
    if x > 0 then return math.atan(y / x) end
    if x < 0 then return math.atan(y / x) + (y >= 0 and math.pi or -math.pi) end
    return y > 0 and math.pi / 2 or y < 0 and -math.pi / 2 or 0
end

local function answer(ok, ...)
    if ok then return ... end
end

-- The results of a game function; nothing when this client lacks it or when it fails.
function core.ask(action, ...)
    if action then return answer(pcall(action, ...)) end
end
local ask = core.ask

-- Whether even a comparison with nil is an error for a secret value, nobody is sure: the game is asked first.
function core.isSecretValue(value)
    if issecretvalue and issecretvalue(value) then return true end
    if value == nil then return false end
    if canaccessvalue and not canaccessvalue(value) then return true end
    return issecrettable ~= nil and type(value) == "table" and issecrettable(value) == true
end
local isSecret = core.isSecretValue

function core.isSafeString(value) return type(value) == "string" and not isSecret(value) end
function core.isSafeNumber(value) return type(value) == "number" and not isSecret(value) end

-- A text or number that the game may hide, fail to give, or leave empty.
local function textOr(value, default) return core.isSafeString(value) and value ~= "" and value or default end
local function numberOr(value, default) return core.isSafeNumber(value) and value or default end
core.textOr, core.numberOr = textOr, numberOr

-- Colours by value and by name, and pictures of both kinds.
local MARKUP = { "|c%x%x%x%x%x%x%x%x", "|cn.-:", "|r", "|A.-|a", "|T.-|t" }

-- A text without the game's markup and outer blanks.
function core.strip(text)
    if not core.isSafeString(text) then return "" end
    for _, markup in ipairs(text:find("|", 1, true) and MARKUP or {}) do text = text:gsub(markup, "") end
    return text:match("^%s*(.-)%s*$")
end
local strip = core.strip

function core.getClientTocVersion() return numberOr(select(4, ask(GetBuildInfo)), 0) end

-- Asked with every position and sighting: a realm's name is read once.
local knownRealm, isForeverRealm

function core.isForeverClient()
    local version = core.getClientTocVersion()
    if version >= 16000 and version <= 19999 then return true end
    local realm = textOr(ask(GetRealmName), "")
    if realm ~= knownRealm then
        knownRealm, isForeverRealm = realm, realm:lower():find("forever", 1, true) ~= nil
    end
    return isForeverRealm
end

function core.isRestrictedApiClient()
    return issecretvalue ~= nil or core.getClientTocVersion() >= 120000 or core.isForeverClient()
end

-- Calls handle(event, ...) for each event of the table that this client knows. Its errors end there; the last
-- one is kept for whoever looks into a fault: /dump TallowickCompanionCore.lastError
function core.listen(events, handle)
    local frame = CreateFrame("Frame")
    frame:SetScript("OnEvent", function(_, event, ...)
        local ok, problem = pcall(handle, event, ...)
        if not ok then core.lastError = event .. ": " .. tostring(problem) end
    end)
    for event in pairs(events) do pcall(frame.RegisterEvent, frame, event) end
end

-- Returns schedule(seconds), which runs the action then. While it waits, further calls are dropped: the game
-- tells of many things in bursts.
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

-- The name of a unit, and its realm when that is another one. In WoW Forever characters have two names, and
-- only both together tell them apart.
function core.getUnitName(unit)
    local name, second = ask(UnitName, unit)
    name, second = textOr(name), textOr(second)
    local isKnown = name and name ~= "Unknown" and name ~= UNKNOWNOBJECT
    if isKnown and second and core.isForeverClient() then return name .. " " .. second end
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

-- The realm of the player. WoW Forever has none: worlds are told apart by their ruleset.
function core.getRealm()
    return textOr(ask(GetRealmName)) or core.isForeverClient() and getRuleset() or nil
end

function core.getCharKey()
    local name = core.getUnitName("player")
    if not name or name == "Unknown" or name == UNKNOWNOBJECT then return nil end
    local realm = core.getRealm() or "Unknown"
    return realm .. " - " .. name, name, realm
end

local CAVE_MAPS = 5 -- the kind of map that caves and other small places have
local zoneMaps = {}

-- The map of the zone that a map belongs to: a place lies elsewhere on the map of a cave.
local function zoneMapOf(map)
    if not zoneMaps[map] then
        local info = ask(C_Map.GetMapInfo, map)
        local isCave = info and info.mapType == CAVE_MAPS and numberOr(info.parentMapID, 0) > 0
        zoneMaps[map] = isCave and zoneMapOf(info.parentMapID) or map
    end
    return zoneMaps[map]
end

-- Zone, sub-zone, and the position in percent of the zone map with the map's id, when the game tells it.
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

function core.getQuestLogSize()
    return numberOr(ask(GetNumQuestLogEntries or C_QuestLog and C_QuestLog.GetNumQuestLogEntries), 0)
end

-- Title, level, header flag and quest id of a line of the quest log. Older clients tell them one by one and
-- with them whether the quest is complete (1), newer ones give a record.
function core.getQuestLogEntry(index)
    if GetQuestLogTitle then
        local title, level, _, isHeader, _, complete, _, id = ask(GetQuestLogTitle, index)
        return textOr(title), numberOr(level, 0), isHeader, numberOr(id), complete
    end
    local entry = ask(C_QuestLog.GetInfo, index)
    if not entry then return nil end
    return textOr(entry.title), numberOr(entry.level, 0), entry.isHeader, numberOr(entry.questID)
end

------------------------------------------------------------------------------------------------------------
-- Tooltips

-- Older clients tell what a tooltip says only to a tooltip: a hidden one that nobody sees.
function core.newScanTip(name)
    local tip = CreateFrame("GameTooltip", name, nil, "GameTooltipTemplate")
    local left, right = {}, {}

    -- Fills the tooltip with one of its own methods, e.g. tip:fill("SetItemByID", 25); returns it when it
    -- has lines.
    function tip:fill(method, ...)
        ask(self.SetOwner, self, WorldFrame, "ANCHOR_NONE")
        ask(self.ClearLines, self)
        if not self[method] then return nil end
        ask(self[method], self, ...)
        return numberOr(ask(self.NumLines, self), 0) > 0 and self or nil
    end

    function tip:line(index)
        left[index] = left[index] or _G[name .. "TextLeft" .. index]
        right[index] = right[index] or _G[name .. "TextRight" .. index]
        return left[index], right[index]
    end
    return tip
end

-- How many lines a tooltip has: the client's tooltip data, or a scan tooltip.
function core.tooltipLength(tooltip)
    return tooltip.lines and #tooltip.lines or numberOr(ask(tooltip.NumLines, tooltip), 0)
end

-- The stripped left and right text of a line, and the colour of the left one.
function core.tooltipLine(tooltip, index)
    if tooltip.lines then
        local line = tooltip.lines[index]
        if isSecret(line) or not line then return "", "" end
        local colour = line.leftColor
        if isSecret(colour) or not colour then return strip(line.leftText), strip(line.rightText) end
        return strip(line.leftText), strip(line.rightText), colour.r, colour.g, colour.b
    end
    local left, right = tooltip:line(index)
    if not left then return "", "" end
    local rightText = right and right:IsShown() and strip(right:GetText()) or ""
    return strip(left:GetText()), rightText, left:GetTextColor()
end

-- The game's words while it still loads what the tooltip is about.
function core.isLoadingText(text)
    return text == "Retrieving item information" or text == RETRIEVING_ITEM_INFO or text == RETRIEVING_DATA
end

function core.joinLine(left, right) return right == "" and left or left .. "   " .. right end

------------------------------------------------------------------------------------------------------------
-- The profession window of newer clients

-- Its profession, the ids of all recipes, and the player's skill; nothing until the window is filled.
function core.getOpenProfession()
    local window = C_TradeSkillUI
    if not window or not window.GetAllRecipeIDs then return nil end
    if window.IsTradeSkillReady and not ask(window.IsTradeSkillReady) then return nil end
    if ask(window.IsDataSourceChanging) then return nil end
    local recipes = ask(window.GetAllRecipeIDs) or {}
    if #recipes == 0 then return nil end
    local base, _, lineName = ask(window.GetBaseProfessionInfo), ask(window.GetTradeSkillLine)
    local name = textOr(base and base.professionName) or textOr(lineName, "Trade Skill")
    return name, recipes, numberOr(base and base.skillLevel, 0)
end

-- The names of learned recipes, and false for others, until the window opens again: the game builds a large
-- record for each question, and there are thousands of recipes.
local recipeNames = {}

function core.getLearnedRecipe(id)
    if recipeNames[id] == nil then
        local info = ask(C_TradeSkillUI.GetRecipeInfo, id)
        recipeNames[id] = info and info.learned == true and textOr(info.name) or false
    end
    return recipeNames[id]
end

------------------------------------------------------------------------------------------------------------
-- Saved variables and the character record

local function ensureTable(holder, key)
    if type(holder[key]) ~= "table" then holder[key] = {} end
    return holder[key]
end
core.ensureTable = ensureTable

function core.ensureDB()
    if type(TallowickCompanionDB) ~= "table" then TallowickCompanionDB = {} end
    ensureTable(TallowickCompanionDB, "characters")
    ensureTable(TallowickCompanionDB, "disabledModules")
    TallowickCompanionDB.schemaVersion = SCHEMA_VERSION
    return TallowickCompanionDB
end

function core.registerRecordHook(hook) recordHooks[#recordHooks + 1] = hook end

-- Clients whose clock had wrapped once stored times that lie 2^32 milliseconds ahead.
function core.sanitizeReadyAt(readyAt, refTime)
    if type(readyAt) ~= "number" or readyAt <= 0 then return 0 end
    if type(refTime) ~= "number" or refTime <= 0 then return floor(readyAt) end
    local latest = refTime + core.MAX_COOLDOWN_SECONDS
    if readyAt <= latest then return floor(readyAt) end
    local unwrapped = readyAt - core.UINT32_WRAP_INT
    local plausible = unwrapped >= refTime - 90 * 86400 and unwrapped <= latest
    return floor(plausible and unwrapped or refTime)
end

local function positive(value) return type(value) == "number" and value > 0 and value or nil end

local function cleanCooldown(entry, characterTime, now)
    if type(entry) ~= "table" or type(entry.name) ~= "string" or entry.name == "" then return nil end
    local readyAt = core.sanitizeReadyAt(entry.readyAt, positive(entry.recordedAt) or characterTime)
    if readyAt > now + core.MAX_COOLDOWN_SECONDS then readyAt = core.sanitizeReadyAt(readyAt, now) end
    if readyAt == 0 then return nil end
    local duration, recordedAt = positive(entry.duration), positive(entry.recordedAt)
    return {
        name = entry.name,
        profession = entry.profession and tostring(entry.profession) or "Trade Skill",
        readyAt = readyAt,
        duration = duration and duration <= core.MAX_COOLDOWN_SECONDS and floor(duration) or nil,
        recordedAt = recordedAt and floor(recordedAt),
        group = entry.group,
    }
end

local function cleanCooldowns(character, now)
    local clean = {}
    for _, entry in pairs(character.cooldowns) do
        local kept = cleanCooldown(entry, positive(character.lastSeen) or now, now)
        if kept then
            local key = "cd:" .. kept.name:lower()
            if not clean[key] or kept.readyAt > clean[key].readyAt then clean[key] = kept end
        end
    end
    character.cooldowns = clean
end

function core.sanitizeAllSavedCooldowns(now)
    local characters = core.ensureDB().characters
    for key, character in pairs(characters) do
        if type(key) == "string" and key:match(" %- Unknown$") then
            characters[key] = nil
        elseif type(character) == "table" and type(character.cooldowns) == "table" then
            cleanCooldowns(character, now)
        end
    end
end

local function updateIdentity(record)
    local raceName, raceFile = ask(UnitRace, "player")
    local _, classFile = ask(UnitClass, "player")
    record.class = textOr(classFile) or record.class or "UNKNOWN"
    record.race = textOr(raceFile) or textOr(raceName) or record.race
    record.raceKey = core.normalizeRaceKey(raceFile, raceName) or record.raceKey

    local level = numberOr(ask(UnitLevel, "player"), 0)
    if level > 0 then record.level = level end
    record.xp = numberOr(ask(UnitXP, "player"), record.xp)
    local xpMax = numberOr(ask(UnitXPMax, "player"), 0)
    if xpMax > 0 then record.xpMax = xpMax end
end

local function updatePosition(record)
    local zone, subZone, x, y, map = core.getPlayerMapCoords()
    record.zone = zone or record.zone
    record.subZone = subZone
    record.bindLocation = textOr(ask(GetBindLocation)) or record.bindLocation
    if x then record.x, record.y, record.mapId = x, y, map end
end

-- The tables that the modules expect on every character's record.
function core.ensureRecordTables(record)
    ensureTable(record, "cooldowns")
    if type(record.quests) ~= "table" then record.quests = { completedCsv = "", active = {} } end
    local guide = ensureTable(record, "guide")
    ensureTable(guide, "progress")
    ensureTable(guide, "stepNotes")
    ensureTable(guide, "history")
    if ensureTable(guide, "hud").autoSync == nil then guide.hud.autoSync = true end
    return record
end

-- The others' cooldowns change only while their own characters play: one pass a session is enough.
local cleanedCharacters

function core.ensureCharacterRecord()
    local key, name, realm = core.getCharKey()
    if not key then return nil end
    local characters = core.ensureDB().characters
    local now = time()
    if cleanedCharacters ~= characters then
        core.sanitizeAllSavedCooldowns(now)
        cleanedCharacters = characters
    end

    local record = ensureTable(characters, key)
    record.name, record.realm, record.lastSeen = name, realm, now
    core.ensureRecordTables(record)

    updateIdentity(record)
    updatePosition(record)
    for _, hook in ipairs(recordHooks) do pcall(hook, key, name, record) end
    return record, now, key
end

------------------------------------------------------------------------------------------------------------
-- Completed quests

local completedQuests = setmetatable({}, { __mode = "k" })

-- The quests that a character has completed: `known` by id, and their `ids` in the order they were learned.
function core.completedQuestsOf(record)
    local quests = completedQuests[record]
    if quests then return quests end
    quests = { known = {}, ids = {}, ascending = {} }
    completedQuests[record] = quests
    for text in textOr(record.quests.completedCsv, ""):gmatch("%d+") do
        if core.addCompletedQuest(quests, tonumber(text)) then quests.ascending[#quests.ids] = text end
    end
    return quests
end

-- Tells whether the quest was new.
function core.addCompletedQuest(quests, id)
    id = numberOr(id, 0)
    if id <= 0 or quests.known[id] then return false end
    quests.known[id], quests.csv = true, nil
    quests.ids[#quests.ids + 1] = id
    return true
end

local function insertInOrder(texts, id)
    local first, last = 1, #texts + 1
    if last > 1 and tonumber(texts[last - 1]) < id then first = last end
    while first < last do
        local middle = floor((first + last) / 2)
        if tonumber(texts[middle]) < id then first = middle + 1 else last = middle end
    end
    table.insert(texts, first, tostring(id))
end

-- The ids as the desktop reads them. There can be ten thousand: only the new ones are sorted.
function core.joinCompletedQuests(quests)
    if quests.csv then return quests.csv end
    local new = {}
    for index = #quests.ascending + 1, #quests.ids do new[#new + 1] = quests.ids[index] end
    table.sort(new)
    for _, id in ipairs(new) do insertInOrder(quests.ascending, id) end
    quests.csv = table.concat(quests.ascending, ",")
    return quests.csv
end

------------------------------------------------------------------------------------------------------------
-- Armory snapshot: equipment

function core.getItemInfo(item)
    return ask(C_Item and C_Item.GetItemInfo or GetItemInfo, item)
end

function core.getItemInfoInstant(item)
    return ask(C_Item and C_Item.GetItemInfoInstant or GetItemInfoInstant, item)
end

local function normalizeIcon(icon)
    icon = core.isSafeNumber(icon) and tostring(icon) or textOr(icon, "")
    if icon == "0" then return "" end
    if icon:match("^%d*$") then return icon end
    icon = icon:gsub("\\", "/"):lower()
    return (icon:gsub("^interface/icons/", ""):gsub("%.blp$", ""):gsub("%.tga$", ""))
end

-- Green lines that are not the enchantment.
local effects = { "^equip:", "^use:", "^chance on hit:", "^socket bonus:", "^%(%d+%) set:", "^set:", "^<" }

local function isEnchantment(text, red, green, blue)
    if not core.isSafeNumber(red) or red >= 0.25 or green <= 0.80 or blue >= 0.25 then return false end
    text = text:lower()
    for _, effect in ipairs(effects) do
        if text:match(effect) then return false end
    end
    return true
end

local armoryTip

local function inventoryTooltip(slot)
    if C_TooltipInfo and C_TooltipInfo.GetInventoryItem then
        return ask(C_TooltipInfo.GetInventoryItem, "player", slot)
    end
    armoryTip = armoryTip or core.newScanTip("TallowickArmoryScanTip")
    return armoryTip:fill("SetInventoryItem", "player", slot)
end

-- Adds what the item's tooltip says to the equipment entry.
local function readEquipmentTooltip(entry, slot)
    local tooltip = inventoryTooltip(slot)
    if not tooltip then return end
    entry.name = entry.name or textOr((core.tooltipLine(tooltip, 1)))
    for index = 2, min(28, core.tooltipLength(tooltip)) do
        local left, right, red, green, blue = core.tooltipLine(tooltip, index)
        if left ~= "" and not core.isLoadingText(left) then
            local wanted = entry.enchantId > 0 and entry.enchantText == ""
            local enchanted = left:match("^Enchanted:%s*(.+)")
            if enchanted then
                entry.enchantText = enchanted
            elseif wanted and isEnchantment(left, red, green, blue) then
                entry.enchantText = left
            end
            entry.lines[#entry.lines + 1] = core.joinLine(left, right)
        end
    end
end

local function equipmentEntry(slot)
    local link = textOr(ask(GetInventoryItemLink, "player", slot), "")
    local linkId, enchantId = link:match("item:(%d+):?(%d*)")
    local id = tonumber(linkId) or numberOr(ask(GetInventoryItemID, "player", slot))
    if not id or id == 0 then return nil end

    local name, _, quality, level, required, kind, subKind, _, equipLoc, icon =
        core.getItemInfo(linkId and link or id)
    local _, instantKind, instantSubKind, instantEquipLoc, instantIcon = core.getItemInfoInstant(id)
    local entry = {
        slot = slot, id = id, name = textOr(name),
        q = numberOr(quality, 1), ilvl = numberOr(level, 0), rlvl = numberOr(required, 0),
        icon = normalizeIcon(icon or instantIcon or ask(GetInventoryItemTexture, "player", slot)),
        equipLoc = textOr(equipLoc) or textOr(instantEquipLoc, ""),
        type = textOr(kind) or textOr(instantKind, ""),
        subType = textOr(subKind) or textOr(instantSubKind, ""),
        enchantId = tonumber(enchantId) or 0, enchantText = "", lines = {},
    }
    readEquipmentTooltip(entry, slot)
    entry.name = entry.name or "Item #" .. id
    return entry
end

local function captureEquipment()
    local equipment = {}
    for slot = 1, 19 do equipment[#equipment + 1] = equipmentEntry(slot) end
    return equipment
end

------------------------------------------------------------------------------------------------------------
-- Armory snapshot: talents. Clients have talent tabs, trait trees, or only a specialization.

local function currentSpecialization()
    local index = GetSpecialization and ask(GetSpecialization)
        or C_SpecializationInfo and ask(C_SpecializationInfo.GetSpecialization)
    if not core.isSafeNumber(index) then return nil end
    local _, name, _, icon = ask(GetSpecializationInfo or C_SpecializationInfo.GetSpecializationInfo, index)
    return textOr(name), normalizeIcon(icon)
end

local function talentTab(tab)
    local first, second, third, fourth, fifth = ask(GetTalentTabInfo, tab)
    local name, icon, points = first, second, third
    if type(first) == "number" then name, icon, points = second, fourth, fifth end
    local ranks, sum = {}, 0
    for index = 1, numberOr(ask(GetNumTalents, tab), 0) do
        local _, _, tier, column, rank = ask(GetTalentInfo, tab, index)
        if numberOr(rank, 0) > 0 and tier and column then
            ranks[(tier - 1) .. ":" .. (column - 1)] = rank
            sum = sum + rank
        end
    end
    points = max(numberOr(points, 0), sum)
    return { name = textOr(name, ""), icon = normalizeIcon(icon), points = points, ranks = ranks }
end

-- From Mists of Pandaria on a character has a specialization, and the old functions tell the same talents for
-- every tab.
local FIRST_WITH_SPECIALIZATIONS = 50000

local function talentTabs()
    local trees = {}
    if core.getClientTocVersion() >= FIRST_WITH_SPECIALIZATIONS then return trees end
    for tab = 1, numberOr(ask(GetNumTalentTabs), 0) do trees[tab] = talentTab(tab) end
    return trees
end

local function newTree(name) return { name = name, icon = "", points = 0, ranks = {} } end

-- WoW Forever keeps the old tabs as groups of one tree: a list of them, and which group is which. Where a
-- group has its id is not known: any number in it is taken for that.
local function traitTabs(treeId)
    local tabs, byGroup = {}, {}
    if not core.isForeverClient() then return tabs, byGroup end
    for number, group in ipairs(ask(C_Traits.GetGroupDisplayInfoByTreeID, treeId) or {}) do
        tabs[number] = newTree(textOr(group.name) or textOr(group.displayName, "Tree " .. number))
        for _, value in pairs(group) do
            if core.isSafeNumber(value) then byGroup[value] = tabs[number] end
        end
    end
    return tabs, byGroup
end

local function findTab(byGroup, node)
    for _, group in ipairs(node.groupIDs or {}) do
        if byGroup[group] then return byGroup[group] end
    end
end

-- The tree with the ranks bought in it, and its tabs when it has any.
local function traitTree(config, treeId)
    local tree, tabs, byGroup = newTree(), traitTabs(treeId)
    for _, nodeId in ipairs(ask(C_Traits.GetTreeNodes, treeId) or {}) do
        local node = ask(C_Traits.GetNodeInfo, config, nodeId)
        local rank = node and max(numberOr(node.ranksPurchased, 0), 0) or 0
        if node and rank == 0 then rank = numberOr(node.activeRank, 0) end
        if rank > 0 then
            local placed = core.isSafeNumber(node.posX) and core.isSafeNumber(node.posY)
            local place = placed and floor(node.posY) .. ":" .. floor(node.posX) or tostring(nodeId)
            local tab = findTab(byGroup, node)
            for _, holder in ipairs { tree, tab } do
                holder.ranks[place], holder.points = rank, holder.points + rank
            end
        end
    end
    return tree, tabs
end

local function activeTraitConfig()
    local specialization = C_SpecializationInfo or {}
    local group = numberOr(ask(specialization.GetActiveSpecGroup), 1)
    return ask(specialization.GetCombatConfigIDForSpecGroup, group)
        or C_ClassTalents and ask(C_ClassTalents.GetActiveConfigID)
end

-- The tab with the most points, or none.
local function mainTab(tabs)
    local main
    for _, tab in ipairs(tabs) do
        if tab.points > (main and main.points or 0) then main = tab end
    end
    return main
end

-- The trees and the name of what the character is.
local function traitTrees(specName)
    local config = C_Traits and activeTraitConfig()
    local info = config and ask(C_Traits.GetConfigInfo, config)
    local trees = {}
    for number, treeId in ipairs(info and info.treeIDs or {}) do
        local tree, tabs = traitTree(config, treeId)
        tree.name = number == 1 and specName or "Tree " .. number
        if tabs[1] then return tabs, (mainTab(tabs) or tree).name end
        if number == 1 or tree.points > 0 then trees[#trees + 1] = tree end
    end
    return trees, specName
end

local function captureTalents()
    local trees = talentTabs()
    local main = mainTab(trees)
    local specName = main and main.name or ""
    if not main then
        local current, icon = currentSpecialization()
        local traits, name = traitTrees(current)
        if traits[1] then
            trees, specName = traits, name or specName
        elseif current then
            return { specName = current, summary = current,
                trees = { { name = current, points = 1, icon = icon, ranks = {} } } }
        end
    end
    local points = {}
    for index, tree in ipairs(trees) do points[index] = tree.points end
    return { specName = specName, summary = table.concat(points, " / "), trees = trees }
end

------------------------------------------------------------------------------------------------------------
-- Armory snapshot: statistics, professions, identity

local powerTypes = {
    [1] = "Rage", [2] = "Focus", [3] = "Energy", [6] = "Runic Power",
    RAGE = "Rage", FOCUS = "Focus", ENERGY = "Energy", RUNIC_POWER = "Runic Power",
}
local attributes = { "strength", "agility", "stamina", "intellect", "spirit" }
local FIRST_SPELL_SCHOOL, LAST_SPELL_SCHOOL = 2, 7

local function effective(action, ...)
    local base, value = ask(action, "player", ...)
    return floor(numberOr(value) or numberOr(base, 0))
end

local function percent(action) return floor(numberOr(ask(action), 0) * 100 + 0.5) / 100 end

local function highestOverSchools(action)
    local highest = 0
    for school = FIRST_SPELL_SCHOOL, LAST_SPELL_SCHOOL do
        highest = max(highest, numberOr(ask(action, school), 0))
    end
    return highest
end

local function captureStats()
    local power, token = ask(UnitPowerType, "player")
    local attack, attackUp, attackDown = ask(UnitAttackPower, "player")
    local defense, defenseBonus = ask(UnitDefense or UnitDefenseSkill, "player")
    local stats = {
        health = numberOr(ask(UnitHealthMax, "player"), 0),
        power = numberOr(ask(UnitPowerMax or UnitManaMax, "player"), 0),
        powerType = powerTypes[numberOr(power, 0)] or powerTypes[textOr(token, "MANA")] or "Mana",
        armor = effective(UnitArmor),
        attackPower = numberOr(attack, 0) + numberOr(attackUp, 0) + numberOr(attackDown, 0),
        spellPower = highestOverSchools(GetSpellBonusDamage),
        healingPower = numberOr(ask(GetSpellBonusHealing), 0),
        critPct = percent(GetCritChance),
        spellCritPct = floor(highestOverSchools(GetSpellCritChance) * 100 + 0.5) / 100,
        dodgePct = percent(GetDodgeChance),
        parryPct = percent(GetParryChance),
        blockPct = percent(GetBlockChance),
        defense = numberOr(defense, 0) + numberOr(defenseBonus, 0),
    }
    for index, name in ipairs(attributes) do stats[name] = effective(UnitStat, index) end
    return stats
end

local professionNames = {}
for name in ("alchemy,blacksmithing,enchanting,engineering,herbalism,inscription,jewelcrafting,"
    .. "leatherworking,mining,skinning,tailoring,cooking,first aid,fishing"):gmatch("[^,]+") do
    professionNames[name] = true
end

-- Older clients list professions among the character's skills, and with them the defense skill.
local function skillLineProfessions(stats)
    local professions = {}
    for index = 1, numberOr(ask(GetNumSkillLines), 0) do
        local name, isHeader, _, rank, _, modifier, maxRank = ask(GetSkillLineInfo, index)
        local total = numberOr(rank, 0) + numberOr(modifier, 0)
        local key = textOr(name, ""):lower()
        if not isHeader and professionNames[key] then
            professions[#professions + 1] = { name = name, rank = total, maxRank = numberOr(maxRank, 0) }
        elseif not isHeader and key == "defense" and stats.defense == 0 then
            stats.defense = total
        end
    end
    return professions
end

local function captureProfessions(stats)
    if GetNumSkillLines then return skillLineProfessions(stats) end
    local first, second, archaeology, fishing, cooking, sixth, seventh = ask(GetProfessions)
    local professions = {}
    local function add(index)
        local name, _, rank, maxRank = ask(index and GetProfessionInfo, index)
        if not textOr(name) then return end
        rank, maxRank = numberOr(rank, 0), numberOr(maxRank, 0)
        professions[#professions + 1] = { name = name, rank = rank, maxRank = maxRank }
    end
    add(first)
    add(second)
    add(cooking)
    add(fishing)
    add(archaeology)
    add(sixth)
    add(seventh)
    return professions
end

local function currentTitle()
    local title = textOr(ask(GetTitleName, ask(GetCurrentTitle)), "")
    title = title:gsub("%%s", ""):gsub("^[%s,]+", ""):gsub("[%s,]+$", "")
    if title ~= "" then return title end
    local rank = numberOr(ask(UnitPVPRank, "player"), 0)
    return rank > 0 and textOr(ask(GetPVPRankInfo, rank, "player"), "") or ""
end

local lastSnapshot

function core.captureArmorySnapshot(force)
    if core.isInCombat() then return false end
    local now = GetTime and GetTime() or time()
    if not force and lastSnapshot and now - lastSnapshot < 2.5 then return false end
    local key, name, realm = core.getCharKey()
    if not key then return false end
    local record = core.ensureDB().characters[key]
    if type(record) ~= "table" then record = core.ensureCharacterRecord() end
    if not record then return false end
    lastSnapshot = now

    local className, classFile = ask(UnitClass, "player")
    local raceName, raceFile = ask(UnitRace, "player")
    local level = numberOr(ask(UnitLevel, "player"), 0)
    local previous = type(record.armory) == "table" and record.armory or {}
    local stats = captureStats()
    record.armory = {
        updatedAt = time(),
        name = name,
        realm = realm,
        level = level > 0 and level or record.level or 1,
        className = textOr(className) or textOr(classFile) or record.class or "",
        classFile = textOr(classFile) or record.class or "",
        raceName = textOr(raceName) or textOr(raceFile) or record.race or "",
        faction = textOr(ask(UnitFactionGroup, "player"), ""),
        guild = textOr(ask(GetGuildInfo, "player"), ""),
        title = currentTitle(),
        equipment = captureEquipment(),
        talents = captureTalents(),
        stats = stats,
        professions = captureProfessions(stats),
        reputations = previous.reputations,
        pvp = previous.pvp,
        recipes = previous.recipes,
    }
    return true
end

------------------------------------------------------------------------------------------------------------
-- Modules

local function findDefinition(key)
    key = type(key) == "string" and key:lower() or ""
    for _, definition in ipairs(core.CHILD_DEFS) do
        if key == definition.key or key == definition.addon:lower() then return definition end
    end
end

function core.registerModule(key, api)
    api = api or {}
    core.modules[key] = api
    local definition = findDefinition(key)
    if definition then core.modules[definition.addon] = api end
end

function core.isModuleActive(key)
    local database = TallowickCompanionDB
    local disabled = type(database) == "table" and database.disabledModules
    return not (type(disabled) == "table" and disabled[key])
end

-- An operation of a module that is loaded and active.
local function operation(key, name)
    local module = core.isModuleActive(key) and core.modules[key]
    return module and module[name]
end

-- The game keeps its list of add-ons for each character, and without one it changes the list of all. A name
-- does not tell the characters of WoW Forever apart.
local function getListedCharacter()
    return (ask(core.isForeverClient() and UnitGUID or UnitName, "player"))
end

local function isLoaded(definition) return ask(C_AddOns.IsAddOnLoaded, definition.addon) == true end

local function enableModule(definition)
    core.ensureDB().disabledModules[definition.key] = nil
    ask(C_AddOns.EnableAddOn, definition.addon, getListedCharacter())
    if not isLoaded(definition) then ask(C_AddOns.LoadAddOn, definition.addon) end
    ask(operation(definition.key, "onEnable"))
    say(("Enabled child addon |c%s%s|r."):format(definition.colour, definition.title))
end

local function disableModule(definition)
    core.ensureDB().disabledModules[definition.key] = true
    ask(C_AddOns.DisableAddOn, definition.addon, getListedCharacter())
    local module = core.modules[definition.key]
    ask(module and module.onDisable)
    say(("Disabled child addon |c%s%s|r (active hooks paused immediately; /reload to unload memory).")
        :format(definition.colour, definition.title))
end

function core.setModuleEnabled(key, enabled)
    local definition = findDefinition(key)
    if not definition then return false end
    if enabled then enableModule(definition) else disableModule(definition) end
    core.refreshModulesWindow()
    return true
end

------------------------------------------------------------------------------------------------------------
-- Module window

function core.setSolidTex(texture, red, green, blue, alpha)
    texture:SetTexture("Interface\\Buttons\\WHITE8X8")
    texture:SetVertexColor(red, green, blue, alpha or 1)
end

local EDGES = { { "TOPLEFT", "TOPRIGHT" }, { "BOTTOMLEFT", "BOTTOMRIGHT" }, { "TOPLEFT", "BOTTOMLEFT" },
    { "TOPRIGHT", "BOTTOMRIGHT" } }

-- A frame with a background and a border of one pixel. Colours are { red, green, blue, alpha };
-- `frame.background` and the four textures of `frame.border` can be coloured anew.
function core.makeBorderedBox(kind, name, parent, background, border)
    local frame = CreateFrame(kind, name, parent)
    frame.background = frame:CreateTexture(nil, "BACKGROUND")
    frame.background:SetAllPoints()
    core.setSolidTex(frame.background, unpack(background))
    frame.border = {}
    for index, edge in ipairs(EDGES) do
        local line = frame:CreateTexture(nil, "BORDER")
        line:SetPoint(edge[1])
        line:SetPoint(edge[2])
        if index <= 2 then line:SetHeight(1) else line:SetWidth(1) end
        core.setSolidTex(line, unpack(border))
        frame.border[index] = line
    end
    return frame
end

local DARK, PANEL = { 0.05, 0.06, 0.09, 0.96 }, { 0.09, 0.11, 0.15, 1 }
local GOLD, THIN = { 0.83, 0.66, 0.33, 0.65 }, { 0.20, 0.24, 0.32, 1 }

function core.addText(frame, font, text)
    local label = frame:CreateFontString(nil, "OVERLAY", font)
    label:SetJustifyH("LEFT")
    label:SetText(text)
    return label
end

function core.addButton(parent, width, text, onClick)
    local button = core.makeBorderedBox("Button", nil, parent, PANEL, GOLD)
    button:SetSize(width, 22)
    button.label = core.addText(button, "GameFontNormalSmall", text)
    button.label:SetPoint("CENTER")
    button:SetScript("OnClick", onClick)
    return button
end

-- Lets the player drag a window about the screen.
function core.makeMovable(window)
    window:SetMovable(true)
    window:SetClampedToScreen(true)
    window:EnableMouse(true)
    window:RegisterForDrag("LeftButton")
    window:SetScript("OnDragStart", window.StartMoving)
    window:SetScript("OnDragStop", window.StopMovingOrSizing)
end

local addText, addButton = core.addText, core.addButton

-- The player may also have switched it off in the game's own list of add-ons.
local function isSwitchedOn(definition)
    return core.isModuleActive(definition.key)
        and numberOr(ask(C_AddOns.GetAddOnEnableState, definition.addon, getListedCharacter()), 0) > 0
end

local function moduleStatus(definition)
    local loaded = isLoaded(definition)
    if isSwitchedOn(definition) then return loaded and "Active" or "Enabled (/reload to load)" end
    return loaded and "Paused (/reload to unload)" or "Disabled"
end

local modulesWindow

local function addModuleCard(window, definition, index)
    local card = core.makeBorderedBox("Frame", nil, window, PANEL, THIN)
    card:SetSize(356, 54)
    card:SetPoint("TOPLEFT", 12, -36 - (index - 1) * 60)
    local title = ("|c%s%s|r"):format(definition.colour, definition.title)
    addText(card, "GameFontNormal", title):SetPoint("TOPLEFT", 8, -6)
    local description = addText(card, "GameFontHighlightSmall", definition.description)
    description:SetPoint("TOPLEFT", 8, -22)
    description:SetSize(260, 26)
    card.status = addText(card, "GameFontDisableSmall", "")
    card.status:SetPoint("TOPRIGHT", -8, -6)
    card.switch = addButton(card, 64, "", function()
        core.setModuleEnabled(definition.key, not isSwitchedOn(definition))
    end)
    card.switch:SetPoint("BOTTOMRIGHT", -8, 6)
    card.definition = definition
    return card
end

local function createModulesWindow()
    local window = core.makeBorderedBox("Frame", "TallowickModulesFrame", UIParent, DARK, GOLD)
    window:SetSize(380, 266)
    window:SetPoint("CENTER", UIParent, "CENTER", 0, 40)
    window:SetFrameStrata("DIALOG")
    core.makeMovable(window)
    window:Hide()

    local title = addText(window, "GameFontNormal", "|cFFD4A853Tallowick|r Companion — Child Addons")
    title:SetPoint("TOPLEFT", 12, -12)
    addButton(window, 22, "×", function() window:Hide() end):SetPoint("TOPRIGHT", -8, -7)
    window.cards = {}
    for index, definition in ipairs(core.CHILD_DEFS) do
        window.cards[index] = addModuleCard(window, definition, index)
    end
    addButton(window, 84, "Reload UI", function() ReloadUI() end):SetPoint("BOTTOMRIGHT", -12, 12)
    addText(window, "GameFontDisableSmall", "Tip: /tc modules  •  /tc guide"):SetPoint("BOTTOMLEFT", 12, 17)
    return window
end

function core.refreshModulesWindow()
    if not modulesWindow then return end
    for _, card in ipairs(modulesWindow.cards) do
        card.status:SetText(moduleStatus(card.definition))
        card.switch.label:SetText(isSwitchedOn(card.definition) and "Disable" or "Enable")
    end
end

function core.toggleModulesWindow()
    modulesWindow = modulesWindow or createModulesWindow()
    core.refreshModulesWindow()
    modulesWindow:SetShown(not modulesWindow:IsShown())
end

------------------------------------------------------------------------------------------------------------
-- Minimap button

local minimapButton

function core.updateMinimapButtonPos()
    if not minimapButton then return end
    local angle = math.rad(numberOr(core.ensureDB().minimapAngle, 215))
    local radius = Minimap:GetWidth() / 2 + 6
    minimapButton:ClearAllPoints()
    minimapButton:SetPoint("CENTER", Minimap, "CENTER", math.cos(angle) * radius, math.sin(angle) * radius)
end

local function followCursor()
    local x, y = GetCursorPosition()
    local scale = Minimap:GetEffectiveScale()
    local centerX, centerY = Minimap:GetCenter()
    core.ensureDB().minimapAngle = math.deg(core.atan2(y / scale - centerY, x / scale - centerX)) % 360
    core.updateMinimapButtonPos()
end

local function syncActiveModules()
    ask(operation("cooldowns", "scan"))
    local updated = numberOr(ask(operation("guide", "sync"), true), 0)
    say(("Synced active modules (%d guide step%s updated)."):format(updated, updated == 1 and "" or "s"))
end

local function clickMinimapButton(_, mouseButton)
    if IsShiftKeyDown() then return syncActiveModules() end
    local toggleGuide = mouseButton ~= "RightButton" and operation("guide", "toggleHUD")
    if toggleGuide then toggleGuide() else core.toggleModulesWindow() end
end

local function showMinimapTooltip(button)
    GameTooltip:SetOwner(button, "ANCHOR_LEFT")
    GameTooltip:AddLine("|cFFD4A853Tallowick|r Companion")
    GameTooltip:AddLine("Left-Click: Toggle Leveling Guide HUD", 1, 1, 1)
    GameTooltip:AddLine("Right-Click: Manage Child Addons (Modules)", 1, 1, 1)
    GameTooltip:AddLine("Shift-Click: Sync Quests & Cooldowns", 1, 1, 1)
    GameTooltip:AddLine("Drag: Move around minimap", 1, 1, 1)
    GameTooltip:Show()
end

function core.createMinimapButton()
    if minimapButton or not Minimap then return end
    minimapButton = core.makeBorderedBox("Button", "TallowickMinimapButton", Minimap, DARK, GOLD)
    minimapButton:SetSize(26, 26)
    minimapButton:SetFrameStrata("MEDIUM")
    minimapButton:SetFrameLevel(8)
    addText(minimapButton, "GameFontNormalSmall", "TW"):SetPoint("CENTER")
    minimapButton:RegisterForClicks("LeftButtonUp", "RightButtonUp")
    minimapButton:RegisterForDrag("LeftButton")
    minimapButton:SetScript("OnClick", clickMinimapButton)
    minimapButton:SetScript("OnDragStart", function(button) button:SetScript("OnUpdate", followCursor) end)
    minimapButton:SetScript("OnDragStop", function(button) button:SetScript("OnUpdate", nil) end)
    minimapButton:SetScript("OnEnter", showMinimapTooltip)
    minimapButton:SetScript("OnLeave", function() GameTooltip:Hide() end)
    core.updateMinimapButtonPos()
end

------------------------------------------------------------------------------------------------------------
-- Slash command

local function guideOperation(name)
    local action = operation("guide", name)
    if not action then
        say("Leveling Guide module is disabled. "
            .. "Type |cFFD4A853/tc enable guide|r or |cFFD4A853/tc modules|r.")
    end
    return action
end

local function callGuide(name)
    return function()
        local action = guideOperation(name)
        if action then action() end
    end
end

local function syncGuide()
    local sync = guideOperation("sync")
    if not sync then return end
    local updated = numberOr(sync(true), 0)
    print(("|cFFD4A853Tallowick Guide:|r Synced quest history (%d step%s updated).")
        :format(updated, updated == 1 and "" or "s"))
end

local function captureArmory()
    local captured = core.captureArmorySnapshot(true)
    say(captured and "Captured character Armory snapshot (gear, talents, stats & professions)."
        or "Unable to capture Armory snapshot during combat.")
end

local function scanCodex()
    local scan = operation("codex", "scanAndReport")
    if scan then return scan() end
    say("Codex Collector module is disabled. Type |cFFD4A853/tc enable codex|r.")
end

local function reportCharacter()
    core.captureArmorySnapshot()
    ask(operation("cooldowns", "scan"))
    ask(operation("guide", "sync"))

    local record = core.ensureCharacterRecord()
    local player = record and record.name or "Unknown"
    local names = {}
    for _, cooldown in pairs(record and record.cooldowns or {}) do
        names[#names + 1] = cooldown.name or "?"
    end
    if not names[1] then
        return say(("Loaded for %s — type |cFFD4A853/tc modules|r to manage child addons "
            .. "or |cFFD4A853/tc guide|r to toggle the Leveling Guide HUD."):format(player))
    end
    table.sort(names)
    say(("Tracked %d cooldown(s) for %s: %s (|cFFD4A853/tc modules|r to manage child addons).")
        :format(#names, player, table.concat(names, ", ")))
end

local function switchModule(enabled)
    return function(name)
        if name == "" then return reportCharacter() end
        if core.setModuleEnabled(name, enabled) then return end
        say(("Unknown module '%s'. Available: cooldowns, guide, codex"):format(name))
    end
end

local commands = {
    modules = core.toggleModulesWindow, enable = switchModule(true), disable = switchModule(false),
    guide = callGuide("toggleHUD"), catchup = callGuide("catchup"), reset = callGuide("resetPos"),
    sync = syncGuide, armory = captureArmory, codex = scanCodex,
}
commands.addons, commands.config, commands.options = commands.modules, commands.modules, commands.modules
commands.hud, commands.toggle = commands.guide, commands.guide
commands.resetpos, commands.scan = commands.reset, commands.codex

SLASH_TALLOWICK1, SLASH_TALLOWICK2 = "/tc", "/twcd"
SLASH_TALLOWICK3, SLASH_TALLOWICK4 = "/tallowick", "/twguide"
SlashCmdList.TALLOWICK = function(text)
    local word, argument = text:lower():match("^%s*(%S*)%s*(.-)%s*$")
    local command = commands[word] or reportCharacter
    command(argument)
end

------------------------------------------------------------------------------------------------------------
-- Events

-- The frame is shown only while a capture is due, so that an idle companion costs nothing a frame.
local frame = CreateFrame("Frame")
local countdown = 0
frame:Hide()
frame:SetScript("OnUpdate", function(_, elapsed)
    countdown = countdown - elapsed
    if countdown > 0 then return end
    frame:Hide()
    ask(core.captureArmorySnapshot, true)
end)

local function scheduleCapture(delay)
    countdown = delay
    frame:Show()
end

local function enterWorld()
    core.ensureCharacterRecord()
    core.createMinimapButton()
    scheduleCapture(4.0)
end

local function characterChanged() scheduleCapture(1.5) end

local events = {
    PLAYER_LOGIN = enterWorld,
    PLAYER_ENTERING_WORLD = enterWorld,
    PLAYER_EQUIPMENT_CHANGED = characterChanged,
    PLAYER_LEVEL_UP = characterChanged,
    CHARACTER_POINTS_CHANGED = characterChanged,
    PLAYER_TALENT_UPDATE = characterChanged,
    TRAIT_CONFIG_UPDATED = characterChanged,
    ACTIVE_COMBAT_CONFIG_CHANGED = characterChanged,
    PLAYER_REGEN_ENABLED = function()
        if frame:IsShown() then scheduleCapture(1.0) end
    end,
    PLAYER_LOGOUT = function() core.captureArmorySnapshot(true) end,
    TRADE_SKILL_SHOW = function() recipeNames = {} end,
}

core.listen(events, function(event) events[event]() end)
