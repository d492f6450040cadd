-- Records the recipes in the windows of professions.
local _, collector = ...
local core = TallowickCompanionCore
local ask, textOr, numberOr, isInCombat = core.ask, core.textOr, core.numberOr, core.isInCombat
local floor, max, min = math.floor, math.max, math.min
local amount, isDue, store, linkId = collector.amount, collector.isDue, collector.store, collector.linkId
local collectItem, spellInfo = collector.collectItem, collector.spellInfo
local recordCodexSpellById = collector.recordCodexSpellById
local events = collector.events

-- The game sends an event for this window after every craft. If a recipe was read completely in this session,
-- it is not read again.
local wholeRecipes = {}

-- Reads the reagents of a recipe. Returns whether the client had the data of all of them.
local function readReagents(index, count, link, info)
    local reagents, isWhole = {}, true
    for number = 1, count do
        local id = collectItem(ask(link, index, number))
        local _, _, needed = ask(info, index, number)
        if id then reagents[tostring(id)] = amount(needed, 1) else isWhole = false end
    end
    return reagents, isWhole
end

local RECIPES_A_STEP = 50

local scanRecipesLater

-- Newer clients describe each recipe in a large table. So only a few are read at a time.
local function scanLearnedRecipes(profession, recipes)
    local basic = Enum and Enum.CraftingReagentType and Enum.CraftingReagentType.Basic
    local left = RECIPES_A_STEP
    for _, id in ipairs(recipes) do
        local name = wholeRecipes[id] == nil and core.getLearnedRecipe(id)
        local recipe = name and ask(C_TradeSkillUI.GetRecipeSchematic, id, false)
        if recipe then
            if left == 0 then return scanRecipesLater(0.5) end
            left = left - 1
            local reagents = {}
            for _, slot in ipairs(recipe.reagentSlotSchematics or {}) do
                local isBasic = not basic or slot.reagentType == basic
                local reagent = isBasic and slot.reagents and slot.reagents[1]
                local itemId = reagent and collectItem(reagent.itemID)
                if itemId then reagents[tostring(itemId)] = amount(slot.quantityRequired, 1) end
            end
            local least = amount(recipe.quantityMin, 1)
            store("recipes", id, { id = id, name = name, prof = profession,
                outId = collectItem(recipe.outputItemID) or 0,
                outCnt = floor((least + amount(recipe.quantityMax, least)) / 2), reagents = reagents })
            wholeRecipes[id] = true
        end
    end
end

local function scanTradeSkill()
    if isInCombat() then return end
    local open, recipes = core.getOpenProfession()
    if open then return scanLearnedRecipes(open, recipes) end
    if not isDue("professions", 1.5) then return end
    local profession = core.getListedProfession(GetTradeSkillLine)
    if not profession then return end
    for index = 1, min(400, numberOr(ask(GetNumTradeSkills), 0)) do
        local name, kind = ask(GetTradeSkillInfo, index)
        local id = linkId(ask(GetTradeSkillRecipeLink, index), "enchant", "spell")
        if id and not wholeRecipes[id] and kind ~= "header" and kind ~= "subheader" then
            local least, most = ask(GetTradeSkillNumMade, index)
            least = numberOr(least, 0)
            local made = least > 0 and max(1, floor((least + numberOr(most, least)) / 2)) or 1
            local product = ask(GetTradeSkillItemLink, index)
            local count = min(12, numberOr(ask(GetTradeSkillNumReagents, index), 0))
            local reagents, isWhole =
                readReagents(index, count, GetTradeSkillReagentItemLink, GetTradeSkillReagentInfo)
            store("recipes", id, { id = id, name = textOr(name, ""), prof = profession,
                outId = collectItem(product) or 0, outCnt = made, reagents = reagents })
            wholeRecipes[id] = isWhole and product ~= nil
        end
    end
end

scanRecipesLater = core.postpone(scanTradeSkill)

local function scanCraft()
    local profession = core.getListedProfession(GetCraftDisplaySkillLine)
    if not profession then return end
    for index = 1, min(400, numberOr(ask(GetNumCrafts), 0)) do
        local name, _, kind = ask(GetCraftInfo, index)
        local id = linkId(ask(GetCraftItemLink, index), "enchant", "spell") or select(4, spellInfo(name))
        if id and not wholeRecipes[id] and kind ~= "header" then
            ask(recordCodexSpellById, id)
            local count = min(8, numberOr(ask(GetCraftNumReagents, index), 0))
            local reagents, isWhole =
                readReagents(index, count, GetCraftReagentItemLink, GetCraftReagentInfo)
            store("recipes", id, { id = id, name = textOr(name, ""), prof = profession,
                outId = 0, outCnt = 1, reagents = reagents })
            wholeRecipes[id] = isWhole
        end
    end
end

events.CRAFT_SHOW, events.CRAFT_UPDATE = scanCraft, scanCraft
events.TRADE_SKILL_SHOW, events.TRADE_SKILL_UPDATE = scanTradeSkill, scanTradeSkill
events.TRADE_SKILL_LIST_UPDATE = scanTradeSkill
