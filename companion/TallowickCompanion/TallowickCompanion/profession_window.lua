-- Reads the window with a profession's recipes.
local core = TallowickCompanionCore
local ask, textOr, numberOr = core.ask, core.textOr, core.numberOr

-- Whether the window shows the player's own profession. It also opens for links in the chat, for guild
-- members, and for crafting orders.
function core.isOwnProfession()
    local window = C_TradeSkillUI or {}
    local isLinked = ask(window.IsTradeSkillLinked or IsTradeSkillLinked)
    return not (isLinked or ask(window.IsTradeSkillGuild) or ask(window.IsTradeSkillGuildMember)
        or ask(window.IsNPCCrafting))
end

-- For newer clients: the window's profession, the ids of all recipes, and the player's skill. Nil until the
-- window is filled.
function core.getOpenProfession()
    local window = C_TradeSkillUI
    if not window or not window.GetAllRecipeIDs then return nil end
    if window.IsTradeSkillReady and not ask(window.IsTradeSkillReady) then return nil end
    if ask(window.IsDataSourceChanging) then return nil end
    local recipes = ask(window.GetAllRecipeIDs) or {}
    if #recipes == 0 then return nil end
    local base, _, lineName = ask(window.GetBaseProfessionInfo), ask(window.GetTradeSkillLine)
    local name = textOr(base and base.professionName) or textOr(lineName, "Trade Skill")
    return core.professionInEnglish(name), recipes, numberOr(base and base.skillLevel, 0)
end

-- For older clients: the window's profession and the player's skill. Enchanting has its own function.
function core.getListedProfession(read)
    local name, skill = ask(read)
    if textOr(name) and name ~= "UNKNOWN" then return core.professionInEnglish(name), skill end
end

-- The names of learned recipes, and false for all others. They are kept until the window is opened again,
-- because there are thousands of recipes and the game needs long for each.
local recipeNames = {}

function core.getLearnedRecipe(id)
    if recipeNames[id] == nil then
        local info = ask(C_TradeSkillUI.GetRecipeInfo, id)
        recipeNames[id] = info and info.learned == true and textOr(info.name) or false
    end
    return recipeNames[id]
end

function core.forgetRecipes() recipeNames = {} end
