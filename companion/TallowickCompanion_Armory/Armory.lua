-- Adds reputations, the PvP rank and known recipes to the character's armory data. The core's snapshot does
-- not have them.
local core = TallowickCompanionCore
if not core then return end

local ask, textOr, numberOr, ensureTable = core.ask, core.textOr, core.numberOr, core.ensureTable
local floor, max, min = math.floor, math.max, math.min

local MAX_LISTED_FACTIONS = 250
-- The largest gap between the ids of factions; those of Season of Discovery come far behind the others.
local WIDEST_GAP = 2000
local MAX_RECIPES = 600

local function whole(value, default) return floor(numberOr(value, default or 0)) end

local function armoryOf(record) return record and ensureTable(record, "armory") end

------------------------------------------------------------------------------------------------------------
-- Reputations

-- Reads a faction with the old or the new functions, always in this order: name, standing, lowest, highest,
-- value, counts, id.
local function readFaction(data)
    if not data then return nil end
    return data.name, data.reaction, data.currentReactionThreshold, data.nextReactionThreshold,
        data.currentStanding, not data.isHeader or data.isHeaderWithRep == true, data.factionID
end

local function readOldFaction(name, _, standing, lowest, highest, value, _, _, isHeader, _, hasRep, _, _, id)
    return name, standing, lowest, highest, value, not isHeader or hasRep == true, id
end

local function askFaction(name, oldAction, number)
    local action = C_Reputation and C_Reputation[name]
    if action then return readFaction(ask(action, number)) end
    return readOldFaction(ask(oldAction, number))
end

local function listedFaction(index) return askFaction("GetFactionDataByIndex", GetFactionInfo, index) end
local function factionById(id) return askFaction("GetFactionDataByID", GetFactionInfoByID, id) end

local function addFaction(list, taken, name, standing, lowest, highest, value, counts, id)
    if not counts or not textOr(name) or taken[name:lower()] then return end
    taken[name:lower()] = true
    list[#list + 1] = {
        name = name, factionId = core.isSafeNumber(id) and floor(id) or nil, standingId = whole(standing, 4),
        barMin = whole(lowest), barMax = whole(highest), barValue = whole(value),
    }
end

-- The ids of the factions that this client has. They are only searched once.
local factionIds = {}

local function findFactionIds()
    local id, last = 1, 0
    while id <= last + WIDEST_GAP do
        if textOr((factionById(id))) then last, factionIds[#factionIds + 1] = id, id end
        id = id + 1
    end
end

local function addHiddenFaction(list, taken, id)
    local name, standing, lowest, highest, value, counts, reportedId = factionById(id)
    local isMet = numberOr(standing, 0) > 0 and (numberOr(value, 0) ~= 0 or numberOr(highest, 0) > 0)
    id = numberOr(reportedId, id)
    addFaction(list, taken, name, standing, lowest, highest, value, counts and isMet, id)
end

-- The game's list only has the visible factions. Those under closed headers are found by their ids.
local function captureReputations()
    local list, taken = {}, {}
    local count = ask(C_Reputation and C_Reputation.GetNumFactions or GetNumFactions)
    for index = 1, min(numberOr(count, 0), MAX_LISTED_FACTIONS) do
        addFaction(list, taken, listedFaction(index))
    end
    if not factionIds[1] then findFactionIds() end
    for _, id in ipairs(factionIds) do addHiddenFaction(list, taken, id) end
    return list
end

-- The rank in the way that players count it, and its name. The game also counts the four dishonorable ranks.
local function readRank(rank)
    rank = numberOr(rank, 0)
    if rank <= 0 then return 0, "" end
    local name, number = ask(GetPVPRankInfo, rank)
    number = numberOr(number, 0)
    return floor(number > 0 and number or max(0, rank - 4)), textOr(name, "")
end

local function capturePvp()
    local rank, rankName = readRank(ask(UnitPVPRank, "player"))
    -- Older clients return the number of dishonorable kills between these values.
    local lifetimeKills, second, third = ask(GetPVPLifetimeStats)
    local yesterdayKills, _, yesterdayHonor = ask(GetPVPYesterdayStats)
    return {
        rank = rank, rankName = rankName, rankProgress = numberOr(ask(GetPVPRankProgress), 0),
        lifetimeKills = whole(lifetimeKills), lifetimeHighestRank = (readRank(third or second)),
        yesterdayKills = whole(yesterdayKills), yesterdayHonor = whole(yesterdayHonor),
    }
end

local function captureReputationsAndPvp(isClosing)
    if not core.isModuleActive("armory") or core.isInCombat() then return end
    local armory = armoryOf(core.ensureCharacterRecord())
    if not armory then return end
    local reputations = captureReputations()
    if reputations[1] then armory.reputations = reputations end
    -- While the game is closing, it no longer answers everything. So earlier data are kept.
    local pvp = capturePvp()
    if not isClosing or not armory.pvp or pvp.lifetimeKills > 0 then armory.pvp = pvp end
end

------------------------------------------------------------------------------------------------------------
-- Recipes

-- The window does not show recipes under a closed header or those that a filter hides, so these are kept. If
-- the client's language has changed, all names are new and replace the old ones.
local function addKnownRecipes(items, taken, known, language)
    if (known.language or language) ~= language then return end
    for _, item in ipairs(known.items or {}) do
        if not taken[item.name:lower()] and #items < MAX_RECIPES then items[#items + 1] = item end
    end
end

-- Updates a profession's recipes with those in its window. readLine(index) returns the name and item of a
-- recipe, and no name for a header.
local function captureRecipes(profession, skill, count, readLine)
    if not textOr(profession) or numberOr(count, 0) <= 0 or not core.isOwnProfession() then return end
    local armory = armoryOf(core.ensureCharacterRecord())
    if not armory then return end
    local items, taken = {}, {}
    for index = 1, min(count, MAX_RECIPES) do
        local name, link = readLine(index)
        if textOr(name) and not taken[name:lower()] then
            taken[name:lower()] = true
            items[#items + 1] = { name = name, itemId = tonumber(textOr(link, ""):match("item:(%d+)")) or 0 }
        end
    end
    if not items[1] then return end
    local books, language = ensureTable(armory, "recipes"), ask(GetLocale)
    addKnownRecipes(items, taken, books[profession] or {}, language)
    books[profession] = { skill = whole(skill), updatedAt = time(), items = items, language = language }
end

-- Newer clients list all recipes that exist. Those of the newest expansion come first.
local function captureLearnedRecipes(profession, recipes, skill)
    local learned = {}
    for _, id in ipairs(recipes) do
        if core.getLearnedRecipe(id) then learned[#learned + 1] = id end
    end
    captureRecipes(profession, skill, #learned, function(index)
        return core.getLearnedRecipe(learned[index]), ask(C_TradeSkillUI.GetRecipeItemLink, learned[index])
    end)
end

local function captureKnownTradeSkillRecipes()
    local open, recipes, openSkill = core.getOpenProfession()
    if open then return captureLearnedRecipes(open, recipes, openSkill) end
    local profession, skill = core.getListedProfession(GetTradeSkillLine)
    captureRecipes(profession, skill, ask(GetNumTradeSkills), function(index)
        local name, kind = ask(GetTradeSkillInfo, index)
        if kind ~= "header" and kind ~= "subheader" then return name, ask(GetTradeSkillItemLink, index) end
    end)
end

local function captureKnownCraftRecipes()
    local profession, skill = core.getListedProfession(GetCraftDisplaySkillLine)
    captureRecipes(profession, skill, ask(GetNumCrafts), function(index)
        local name, _, kind = ask(GetCraftInfo, index)
        if kind ~= "header" then return name end
    end)
end

------------------------------------------------------------------------------------------------------------
-- Events

local scheduleCapture = core.postpone(captureReputationsAndPvp)
local scheduleRecipes = core.postpone(captureKnownTradeSkillRecipes)

-- Reading hundreds of reputations takes time. So if several events come at once, they are only read once.
local function captureSoon() scheduleCapture(4.5) end

local function enterWorld()
    captureReputationsAndPvp()
    captureSoon()
end

local events = {
    PLAYER_LOGIN = enterWorld, PLAYER_ENTERING_WORLD = enterWorld,
    UPDATE_FACTION = captureSoon, PLAYER_LOGOUT = function() captureReputationsAndPvp(true) end,
    PLAYER_PVP_KILLS_CHANGED = captureSoon, PLAYER_PVP_RANK_CHANGED = captureSoon,
    TRADE_SKILL_SHOW = captureKnownTradeSkillRecipes,
    TRADE_SKILL_LIST_UPDATE = function() scheduleRecipes(1) end, CRAFT_SHOW = captureKnownCraftRecipes,
}

core.registerModule("armory", { sweep = captureReputationsAndPvp, onEnable = captureReputationsAndPvp })

core.listen(events, function(event)
    if core.isModuleActive("armory") then events[event]() end
end)
