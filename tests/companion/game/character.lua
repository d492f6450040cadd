-- The character's own data: statistics, talents, skills, title, factions and rank, from world.player. The
-- newest clients hide the statistics at times.
return function(game, world, client)
    local player = world.player
    local function stat(name, default) return function() return player[name] or default or 0 end end
    local function chance(name, default)
        return function() return game:tell(player[name] or default or 0) end
    end

    -- The list does not contain entries under a closed header.
    local function shownSkills()
        local shown, isFolded = {}, false
        for _, skill in ipairs(player.skills or {}) do
            if skill.header or not isFolded then shown[#shown + 1] = skill end
            if skill.header then isFolded = skill.folded end
        end
        return shown
    end

    local function defense() return player.defense or 0, 0 end
    local function tab(index) return (player.talents or {})[index] or {} end
    local function talent(index, number)
        return unpack(tab(client.oneTalentTree and 1 or index)[number] or {}, 1, 6)
    end
    -- Older clients also return their talent tabs here.
    local function specialization(index)
        if client.offers.GetNumTalentTabs and not client.oneTalentTree then
            return 0, tab(index).name, "", tab(index).icon, nil, nil, tab(index).points or 0
        end
        -- While Retail is closing, this returns nothing. During a reload it still does.
        if client.letter == "R" and game.isClosing then return nil end
        return 71, player.specialization, "", 132355
    end
    local function currentSpecialization() return player.specialization and 1 end
    local function config() return player.traits and 7 end
    return {
        UnitStat = function(_, index)
            return game:tell(20 + index), game:tell((player.attributes or {})[index] or 20 + index)
        end,
        UnitArmor = function() return game:tell(100), game:tell(player.armor or 100) end,
        UnitAttackPower = function()
            return game:tell(player.attackPower or 50), game:tell(10), game:tell(-5)
        end,
        UnitPowerType = function()
            local power = player.powerType or 1
            return power, ({ [0] = "MANA", "RAGE", [8] = "LUNAR_POWER", [17] = "FURY" })[power]
        end,
        UnitPowerMax = stat("power", 100),
        GetSpellBonusDamage = function(school) return game:tell((player.spellDamage or {})[school] or 0) end,
        GetSpellBonusHealing = chance("healing"),
        GetCritChance = chance("crit", 5.4321), GetSpellCritChance = chance("spellCrit"),
        GetDodgeChance = chance("dodge"), GetParryChance = chance("parry"),
        GetBlockChance = chance("block"),
        GetGuildInfo = function(token)
            local isAnswered = client.letter ~= "R" or not game.isClosing
            if token == "player" and isAnswered then return player.guild end
        end,
        GetCurrentTitle = function() return player.title and 1 or 0 end,
        GetTitleName = function(id) if id == 1 then return player.title end end,

        UnitDefense = defense,
        UnitDefenseSkill = defense,
        GetNumSkillLines = function() return #shownSkills() end,
        GetSkillLineInfo = function(index)
            local skill = shownSkills()[index]
            return skill.name, skill.header and 1, not skill.folded and 1 or nil, skill.rank or 0, 0,
                skill.modifier or 0, skill.max or 0, skill.main and 1
        end,
        ExpandSkillHeader = function(index) shownSkills()[index].folded = nil end,
        CollapseSkillHeader = function(index) shownSkills()[index].folded = true end,
        GetProfessions = function() return unpack(player.professions or {}, 1, 7) end,
        GetProfessionInfo = function(index)
            local skill = player.skills[index]
            return skill.name, 136240, skill.rank, skill.max
        end,
        UnitPVPRank = function() return player.pvpRank or 0 end,
        GetPVPRankInfo = function(rank, faction)
            assert(not faction, "the rank's name is that of the player's own side")
            return player.pvpRankName, rank > 4 and rank - 4 or 0
        end,

        GetNumTalentTabs = function() return #(player.talents or {}) end,
        GetTalentTabInfo = function(index)
            return tab(index).name, tab(index).icon, tab(index).points or 0
        end,
        GetNumTalents = function(index) return #tab(index) end,
        GetTalentInfo = talent,

        GetSpecialization = currentSpecialization, GetSpecializationInfo = specialization,
        C_SpecializationInfo = {
            GetSpecialization = currentSpecialization, GetSpecializationInfo = specialization,
            GetTalentInfo = function(query)
                local name, icon, tier, column, rank, most =
                    talent(query.specializationIndex, query.talentIndex)
                return name and { name = name, icon = icon, tier = tier, column = column, rank = rank,
                    maxRank = most }
            end,
            GetActiveSpecGroup = function() return 1 end,
            GetCombatConfigIDForSpecGroup = config,
        },
        C_ClassTalents = { GetActiveConfigID = config },
        C_Traits = {
            GetConfigInfo = function() return { treeIDs = { 1 } } end,
            GetTreeNodes = function()
                local nodes = {}
                for id in ipairs(player.traits) do nodes[id] = id end
                return nodes
            end,
            GetNodeInfo = function(_, id)
                local trait = player.traits[id]
                if trait.spell then trait.activeEntry = { entryID = id, rank = trait.ranksPurchased } end
                return trait
            end,
            GetEntryInfo = function(_, id) return { definitionID = id } end,
            GetDefinitionInfo = function(id) return { spellID = player.traits[id].spell } end,
            GetGroupDisplayInfoByTreeID = function() return player.traitGroups end,
        },
    }
end
