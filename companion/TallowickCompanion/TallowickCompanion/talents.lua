-- Armory snapshot: talents. Some clients have talent tabs, others trees, and others only a specialization.
local core = TallowickCompanionCore
local ask, textOr, numberOr = core.ask, core.textOr, core.numberOr
local floor, max = math.floor, math.max
local normalizeIcon = core.normalizeIcon

local specialization = C_SpecializationInfo or {}

-- From Mists of Pandaria on, characters have a specialization. The old functions still exist, but return the
-- same talents for every tab.
local FIRST_WITH_SPECIALIZATIONS = 50000
local hasSpecializations = core.getClientTocVersion() >= FIRST_WITH_SPECIALIZATIONS

-- The specializations and talent tabs of each class, in the game's order.
local SPECIALIZATIONS = {
    DEATHKNIGHT = { "Blood", "Frost", "Unholy" },
    DEMONHUNTER = { "Havoc", "Vengeance", "Devourer" },
    DRUID = hasSpecializations and { "Balance", "Feral", "Guardian", "Restoration" }
        or { "Balance", "Feral Combat", "Restoration" },
    EVOKER = { "Devastation", "Preservation", "Augmentation" },
    HUNTER = { "Beast Mastery", "Marksmanship", "Survival" },
    MAGE = { "Arcane", "Fire", "Frost" },
    MONK = { "Brewmaster", "Mistweaver", "Windwalker" },
    PALADIN = { "Holy", "Protection", "Retribution" },
    PRIEST = { "Discipline", "Holy", "Shadow" },
    ROGUE = { "Assassination", core.getFlavor() == "retail" and "Outlaw" or "Combat", "Subtlety" },
    SHAMAN = { "Elemental", "Enhancement", "Restoration" },
    WARLOCK = { "Affliction", "Demonology", "Destruction" },
    WARRIOR = { "Arms", "Fury", "Protection" },
}

-- The English name of a specialization, which the comparison of gear needs.
local function inEnglish(index, name)
    local _, class = ask(UnitClass, "player")
    return name and not core.isEnglish and (SPECIALIZATIONS[textOr(class)] or {})[index] or name
end

local function currentSpecialization()
    local index = ask(specialization.GetSpecialization or GetSpecialization)
    if not core.isSafeNumber(index) then return nil end
    local _, name, _, icon = ask(specialization.GetSpecializationInfo or GetSpecializationInfo, index)
    name = textOr(name)
    return hasSpecializations and inEnglish(index, name) or name, normalizeIcon(icon)
end

-- The name, icon and points of a talent tab. Players can switch off old functions in the game; then the newer
-- one is used.
local function talentTabInfo(tab)
    if specialization.GetTalentInfo then
        local _, name, _, icon, _, _, points = ask(specialization.GetSpecializationInfo, tab)
        return name, icon, points
    end
    local first, second, third, fourth, fifth = ask(GetTalentTabInfo, tab)
    if type(first) == "number" then return second, fourth, fifth end
    return first, second, third
end

-- The row, column and rank of a talent.
local function talentInfo(tab, index)
    if specialization.GetTalentInfo then
        local talent = ask(specialization.GetTalentInfo, { specializationIndex = tab, talentIndex = index })
        if talent then return talent.tier, talent.column, talent.rank end
        return nil
    end
    return select(3, ask(GetTalentInfo, tab, index))
end

local function talentTab(tab)
    local name, icon, points = talentTabInfo(tab)
    local ranks, sum = {}, 0
    for index = 1, numberOr(ask(GetNumTalents, tab), 0) do
        local tier, column, rank = talentInfo(tab, index)
        if numberOr(rank, 0) > 0 and tier and column then
            ranks[(tier - 1) .. ":" .. (column - 1)] = rank
            sum = sum + rank
        end
    end
    points = max(numberOr(points, 0), sum)
    name = inEnglish(tab, textOr(name, ""))
    return { name = name, icon = normalizeIcon(icon), points = points, ranks = ranks }
end

local function talentTabs()
    local trees = {}
    if hasSpecializations then return trees end
    for tab = 1, numberOr(ask(GetNumTalentTabs), 0) do trees[tab] = talentTab(tab) end
    return trees
end

local function newTree(name) return { name = name, icon = "", points = 0, ranks = {} } end

-- Stores the spell of a talent. WoW Forever tells where a talent is drawn, but not its place in the classic
-- tree. The desktop finds that place by the spell.
local function noteTalentSpell(tree, config, node, rank)
    local active = core.isForeverClient() and node.activeEntry
    local entry = active and ask(C_Traits.GetEntryInfo, config, active.entryID)
    local definition = entry and ask(C_Traits.GetDefinitionInfo, entry.definitionID)
    local spell = definition and numberOr(definition.spellID)
    if spell then core.ensureTable(tree, "spells")[tostring(spell)] = rank end
end

-- WoW Forever has the old tabs as groups of a single tree. It is not known in which field a group has its id,
-- so every number in it is tried.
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

-- The tree with the learned ranks, and its tabs if it has any.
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
                noteTalentSpell(holder, config, node, rank)
            end
        end
    end
    return tree, tabs
end

local function activeTraitConfig()
    local group = numberOr(ask(specialization.GetActiveSpecGroup), 1)
    return ask(specialization.GetCombatConfigIDForSpecGroup, group)
        or C_ClassTalents and ask(C_ClassTalents.GetActiveConfigID)
end

-- The tab with the most points; nil if there are no points.
local function mainTab(tabs)
    local main
    for _, tab in ipairs(tabs) do
        if tab.points > (main and main.points or 0) then main = tab end
    end
    return main
end

-- The trees, and the name of the character's specialization.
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

function core.captureTalents()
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
