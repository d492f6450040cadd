-- Adds what the core's snapshot lacks to the character's armory: reputations, PvP rank and known recipes.
local core = TallowickCompanionCore
if not core then return end

local ask, textOr, numberOr, ensureTable = core.ask, core.textOr, core.numberOr, core.ensureTable
local floor, max, min = math.floor, math.max, math.min

local MAX_LISTED_FACTIONS = 250
local LAST_FACTION_ID = 2600
local MAX_RECIPES = 600

local function whole(value, default) return floor(numberOr(value, default or 0)) end

local function armoryOf(record) return record and ensureTable(record, "armory") end

------------------------------------------------------------------------------------------------------------
-- Reputations

-- Both interfaces of the game, in one order: name, standing, lowest, highest, value, counts, id.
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

-- The ids that this client has factions for: only the first capture that finds some probes them all.
local factionIds = {}

local function findFactionIds()
    for id = 1, LAST_FACTION_ID do
        if textOr((factionById(id))) then factionIds[#factionIds + 1] = id end
    end
end

local function addHiddenFaction(list, taken, id)
    local name, standing, lowest, highest, value, counts, reportedId = factionById(id)
    local isMet = numberOr(standing, 0) > 0 and (numberOr(value, 0) ~= 0 or numberOr(highest, 0) > 0)
    id = numberOr(reportedId, id)
    addFaction(list, taken, name, standing, lowest, highest, value, counts and isMet, id)
end

-- The list shows what the player sees; factions under closed headers are found by their ids.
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

local function capturePvp()
    local rank, rankName = numberOr(ask(UnitPVPRank, "player"), 0), ""
    if rank > 0 then
        local name, number = ask(GetPVPRankInfo, rank)
        rank, rankName = max(0, floor(rank) - 4), textOr(name, "")
        if numberOr(number, 0) > 0 then rank = floor(number) end
    end
    -- Older clients tell of dishonorable kills in between.
    local lifetimeKills, second, third = ask(GetPVPLifetimeStats)
    local yesterdayKills, _, yesterdayHonor = ask(GetPVPYesterdayStats)
    return {
        rank = rank, rankName = rankName, rankProgress = numberOr(ask(GetPVPRankProgress), 0),
        lifetimeKills = whole(lifetimeKills), lifetimeHighestRank = whole(third or second),
        yesterdayKills = whole(yesterdayKills), yesterdayHonor = whole(yesterdayHonor),
    }
end

local function captureReputationsAndPvp()
    if not core.isModuleActive("armory") or core.isInCombat() then return end
    local armory = armoryOf(core.ensureCharacterRecord())
    if not armory then return end
    local reputations = captureReputations()
    if reputations[1] then armory.reputations = reputations end
    armory.pvp = capturePvp()
end

------------------------------------------------------------------------------------------------------------
-- Recipes

-- Replaces a profession's book with what its window lists; readLine(index) tells a recipe's name and item,
-- and no name for a header.
local function captureRecipes(profession, skill, count, readLine)
    if not textOr(profession) or numberOr(count, 0) <= 0 then return end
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
    ensureTable(armory, "recipes")[profession] = { skill = whole(skill), updatedAt = time(), items = items }
end

-- Newer clients list all recipes that there are, first those of the newest expansion.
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
    local profession, skill = ask(GetTradeSkillLine)
    if profession == "UNKNOWN" then return end
    captureRecipes(profession, skill, ask(GetNumTradeSkills), function(index)
        local name, kind = ask(GetTradeSkillInfo, index)
        if kind ~= "header" and kind ~= "subheader" then return name, ask(GetTradeSkillItemLink, index) end
    end)
end

local function captureKnownCraftRecipes()
    local profession, skill = ask(GetCraftDisplaySkillLine)
    captureRecipes(profession, skill, ask(GetNumCrafts), function(index)
        local name, _, kind = ask(GetCraftInfo, index)
        if kind ~= "header" then return name end
    end)
end

------------------------------------------------------------------------------------------------------------
-- Events

local scheduleCapture = core.postpone(captureReputationsAndPvp)
local scheduleRecipes = core.postpone(captureKnownTradeSkillRecipes)

-- A capture reads hundreds of reputations: one answers a burst of events.
local function captureSoon() scheduleCapture(4.5) end

local function enterWorld()
    captureReputationsAndPvp()
    captureSoon()
end

local events = {
    PLAYER_LOGIN = enterWorld, PLAYER_ENTERING_WORLD = enterWorld,
    UPDATE_FACTION = captureSoon, PLAYER_LOGOUT = captureReputationsAndPvp,
    PLAYER_PVP_KILLS_CHANGED = captureSoon, PLAYER_PVP_RANK_CHANGED = captureSoon,
    TRADE_SKILL_SHOW = captureKnownTradeSkillRecipes,
    TRADE_SKILL_LIST_UPDATE = function() scheduleRecipes(1) end, CRAFT_SHOW = captureKnownCraftRecipes,
}

core.registerModule("armory", { sweep = captureReputationsAndPvp, onEnable = captureReputationsAndPvp })

core.listen(events, function(event)
    if core.isModuleActive("armory") then events[event]() end
end)
