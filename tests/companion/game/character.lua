-- The player's own sheet: statistics, talents, skills, title, factions and rank, from world.player.
return function(_, world, client)
    local player = world.player
    local function stat(name, default) return function() return player[name] or default or 0 end end

    local api = {
        UnitStat = function(_, index) return 20 + index, (player.attributes or {})[index] or 20 + index end,
        UnitArmor = function() return 100, player.armor or 100 end,
        UnitAttackPower = function() return player.attackPower or 50, 10, -5 end,
        UnitPowerType = function()
            return player.powerType or 1, player.powerType == 0 and "MANA" or "RAGE"
        end,
        UnitPowerMax = stat("power", 100),
        GetSpellBonusDamage = function(school) return (player.spellDamage or {})[school] or 0 end,
        GetSpellBonusHealing = stat("healing"),
        GetCritChance = stat("crit", 5.4321),
        GetSpellCritChance = function() return player.spellCrit or 0 end,
        GetDodgeChance = stat("dodge"), GetParryChance = stat("parry"), GetBlockChance = stat("block"),
        GetGuildInfo = function(token) if token == "player" then return player.guild end end,
        GetCurrentTitle = function() return player.title and 1 or 0 end,
        GetTitleName = function(id) if id == 1 then return player.title end end,
    }

    local function defense() return player.defense or 0, 0 end
    if client.skillLines then
        api.UnitDefense = defense
        api.GetNumSkillLines = function() return #(player.skills or {}) end
        api.GetSkillLineInfo = function(index)
            local skill = player.skills[index]
            local rank, modifier = skill.rank or 0, skill.modifier or 0
            return skill.name, skill.header == true, true, rank, 0, modifier, skill.max or 0
        end
        api.UnitPVPRank = function() return player.pvpRank or 0 end
        api.GetPVPRankInfo = function(rank) return player.pvpRankName, rank > 4 and rank - 4 or 0 end
    else
        api.UnitDefenseSkill = client.twoNames and defense or nil
        api.GetProfessions = function() return unpack(player.professions or {}, 1, 7) end
        api.GetProfessionInfo = function(index)
            local skill = player.skills[index]
            return skill.name, 136240, skill.rank, skill.max
        end
    end

    if client.talentTabs then
        local function tab(index) return (player.talents or {})[index] or {} end
        api.GetNumTalentTabs = function() return #(player.talents or {}) end
        api.GetTalentTabInfo = function(index)
            return tab(index).name, tab(index).icon, tab(index).points or 0
        end
        api.GetNumTalents = function(index) return #tab(index) end
        api.GetTalentInfo = function(index, number) return unpack(tab(index)[number], 1, 6) end
    end
    local function specialization() return player.specialization and 1 end
    local function specializationInfo() return 71, player.specialization, "", 132355 end
    if client.specializations and not client.traits then
        api.GetSpecialization, api.GetSpecializationInfo = specialization, specializationInfo
    end
    if not client.traits then return api end

    api.C_SpecializationInfo = {
        GetSpecialization = specialization, GetSpecializationInfo = specializationInfo,
    }
    api.C_Traits = {
        GetConfigInfo = function() return { treeIDs = { 1 } } end,
        GetTreeNodes = function()
            local nodes = {}
            for id in ipairs(player.traits) do nodes[id] = id end
            return nodes
        end,
        GetNodeInfo = function(_, id) return player.traits[id] end,
    }
    local function config() return player.traits and 7 end
    if client.talentGroups then
        api.C_SpecializationInfo.GetActiveSpecGroup = function() return 1 end
        api.C_SpecializationInfo.GetCombatConfigIDForSpecGroup = config
        api.C_Traits.GetGroupDisplayInfoByTreeID = function() return player.traitGroups end
    else
        api.C_ClassTalents = { GetActiveConfigID = config }
    end
    return api
end
