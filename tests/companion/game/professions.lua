-- Profession windows. world.profession = { name, rank, recipes = { { name, kind, spell, item, least, most,
-- cooldown, dayCooldown, charges, maxCharges, reagents = { { item, count } } } }, linkedBy, isGuild }; the
-- game does not list what is folded. world.craft is the same for the window that enchanters and beast
-- trainers have on older clients. world.professionNames has the names by the numbers of the skills.
return function(_, world)
    local function link(kind, id) return id and ("|cffffffff|H%s:%d|h[]|h|r"):format(kind, id) end

    local function windowApi(source, names)
        local function recipe(index) return world[source].recipes[index] end
        return {
            [names.count] = function() return world[source] and #world[source].recipes or 0 end,
            [names.reagents] = function(index) return #(recipe(index).reagents or {}) end,
            [names.reagentLink] = function(index, number)
                return link("item", recipe(index).reagents[number].item)
            end,
            [names.reagentInfo] = function(index, number)
                return "", 0, recipe(index).reagents[number].count
            end,
        }
    end
    local api = {}
    local function join(more)
        for name, action in pairs(more) do api[name] = action end
    end

    join(windowApi("profession", { count = "GetNumTradeSkills", reagents = "GetTradeSkillNumReagents",
        reagentLink = "GetTradeSkillReagentItemLink", reagentInfo = "GetTradeSkillReagentInfo" }))
    local function skillRecipe(index) return world.profession.recipes[index] end
    local function isLinked()
        local name = world.profession and world.profession.linkedBy
        return name ~= nil, name
    end
    join {
        GetTradeSkillLine = function()
            if not world.profession then return "UNKNOWN", 0, 0 end
            return world.profession.name, world.profession.rank or 1, 300
        end,
        IsTradeSkillLinked = isLinked,
        GetTradeSkillInfo = function(index)
            return skillRecipe(index).name, skillRecipe(index).kind or "optimal"
        end,
        GetTradeSkillRecipeLink = function(index) return link("enchant", skillRecipe(index).spell) end,
        GetTradeSkillItemLink = function(index) return link("item", skillRecipe(index).item) end,
        GetTradeSkillNumMade = function(index)
            return skillRecipe(index).least or 1, skillRecipe(index).most or 1
        end,
        GetTradeSkillCooldown = function(index) return skillRecipe(index).cooldown end,
    }
    join(windowApi("craft", { count = "GetNumCrafts", reagents = "GetCraftNumReagents",
        reagentLink = "GetCraftReagentItemLink", reagentInfo = "GetCraftReagentInfo" }))
    local function craftRecipe(index) return world.craft.recipes[index] end
    join {
        GetCraftDisplaySkillLine = function()
            if world.craft then return world.craft.name, world.craft.rank or 1, 300 end
        end,
        GetCraftInfo = function(index)
            return craftRecipe(index).name, "", craftRecipe(index).kind or "optimal"
        end,
        GetCraftItemLink = function(index) return link("enchant", craftRecipe(index).spell) end,
    }
    local function find(id)
        for _, recipe in ipairs(world.profession.recipes) do
            if recipe.spell == id then return recipe end
        end
    end
    api.C_TradeSkillUI = {
        GetTradeSkillDisplayName = function(number) return world.professionNames[number] end,
        IsTradeSkillReady = function() return world.profession ~= nil end,
        IsDataSourceChanging = function() return false end,
        IsTradeSkillLinked = isLinked,
        IsTradeSkillGuild = function() return (world.profession or {}).isGuild == true end,
        IsTradeSkillGuildMember = function() return false end,
        IsNPCCrafting = function() return false end,
        GetBaseProfessionInfo = function()
            return { professionName = world.profession.name, skillLevel = world.profession.rank or 1 }
        end,
        GetAllRecipeIDs = function()
            local ids = {}
            for index, recipe in ipairs(world.profession.recipes) do ids[index] = recipe.spell end
            return ids
        end,
        GetRecipeInfo = function(id)
            local recipe = find(id)
            return { recipeID = id, name = recipe.name, learned = recipe.unlearned ~= true }
        end,
        GetRecipeItemLink = function(id) return link("item", find(id).item) end,
        GetRecipeSchematic = function(id)
            local recipe = find(id)
            local slots = { { reagentType = 2, quantityRequired = 1, reagents = { { itemID = 999 } } } }
            for _, reagent in ipairs(recipe.reagents or {}) do
                slots[#slots + 1] = { reagentType = 1, quantityRequired = reagent.count,
                    reagents = { { itemID = reagent.item } } }
            end
            return { outputItemID = recipe.item, quantityMin = recipe.least or 1,
                quantityMax = recipe.most or 1, reagentSlotSchematics = slots }
        end,
        GetRecipeCooldown = function(id)
            local recipe = find(id)
            local charges, most = recipe.charges or 0, recipe.maxCharges or 0
            return recipe.cooldown, recipe.dayCooldown == true, charges, most
        end,
    }
    return api
end
