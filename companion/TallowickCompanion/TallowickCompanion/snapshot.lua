-- Armory snapshot: statistics, professions and the character's identity.
local core = TallowickCompanionCore
local ask, textOr, numberOr = core.ask, core.textOr, core.numberOr
local floor, max = math.floor, math.max
local captureEquipment, captureTalents = core.captureEquipment, core.captureTalents

local powerTypes = {
    [1] = "Rage", [2] = "Focus", [3] = "Energy", [6] = "Runic Power",
    [8] = "Astral Power", [11] = "Maelstrom", [13] = "Insanity", [17] = "Fury",
    RAGE = "Rage", FOCUS = "Focus", ENERGY = "Energy", RUNIC_POWER = "Runic Power",
}
local attributes = { "strength", "agility", "stamina", "intellect", "spirit" }
local FIRST_SPELL_SCHOOL, LAST_SPELL_SCHOOL = 2, 7

-- The sum of what the game tells. Nil if it hides any of that at the moment.
local function sum(...)
    local total = 0
    for index = 1, select("#", ...) do
        local value = select(index, ...)
        if core.isSecretValue(value) then return nil end
        total = total + numberOr(value, 0)
    end
    return total
end

local function effective(action, ...)
    local base, value = ask(action, "player", ...)
    if core.isSafeNumber(value) then return floor(value) end
    local told = sum(base, value)
    return told and floor(told)
end

local function percent(value) return value and floor(value * 100 + 0.5) / 100 end

local function highestOverSchools(action)
    local highest = 0
    for school = FIRST_SPELL_SCHOOL, LAST_SPELL_SCHOOL do
        local value = sum((ask(action, school)))
        if not value then return nil end
        highest = max(highest, value)
    end
    return highest
end

-- In keystone runs and the like, the newest clients hide most of these, also between two fights. What is
-- hidden keeps the value that is known.
local function captureStats(known)
    local power, token = ask(UnitPowerType, "player")
    local stats = {
        health = sum((ask(UnitHealthMax, "player"))),
        power = sum((ask(UnitPowerMax or UnitManaMax, "player"))),
        powerType = powerTypes[numberOr(power, 0)] or powerTypes[textOr(token, "MANA")] or "Mana",
        armor = effective(UnitArmor),
        attackPower = sum(ask(UnitAttackPower, "player")),
        spellPower = highestOverSchools(GetSpellBonusDamage),
        healingPower = sum((ask(GetSpellBonusHealing))),
        critPct = percent(sum((ask(GetCritChance)))),
        spellCritPct = percent(highestOverSchools(GetSpellCritChance)),
        dodgePct = percent(sum((ask(GetDodgeChance)))),
        parryPct = percent(sum((ask(GetParryChance)))),
        blockPct = percent(sum((ask(GetBlockChance)))),
        defense = sum(ask(UnitDefense or UnitDefenseSkill, "player")),
    }
    for index, name in ipairs(attributes) do stats[name] = effective(UnitStat, index) end
    for name, value in pairs(known or {}) do
        if stats[name] == nil then stats[name] = value end
    end
    return stats
end

-- The professions by the numbers of their skills. The game has names for these numbers in every language.
local PROFESSIONS = { [171] = "Alchemy", [164] = "Blacksmithing", [333] = "Enchanting",
    [202] = "Engineering", [182] = "Herbalism", [773] = "Inscription", [755] = "Jewelcrafting",
    [165] = "Leatherworking", [186] = "Mining", [393] = "Skinning", [197] = "Tailoring",
    [185] = "Cooking", [129] = "First Aid", [356] = "Fishing", [794] = "Archaeology" }

-- The numbers by name, in English and in the client's language.
local professionNumbers

local function professionNumber(name)
    if not professionNumbers then
        professionNumbers = {}
        local nameOf = C_TradeSkillUI and C_TradeSkillUI.GetTradeSkillDisplayName
        for number, english in pairs(PROFESSIONS) do
            professionNumbers[english] = number
            professionNumbers[textOr(ask(nameOf, number), english)] = number
        end
    end
    return professionNumbers[name]
end

-- A profession is sent with its English name, because players of all languages read it.
function core.professionInEnglish(name) return PROFESSIONS[professionNumber(name)] or name end

-- The game does not list skills under a closed header. Calls visit for each visible one.
local function visitSkills(visit)
    local folded, index = {}, 0
    while index < numberOr(ask(GetNumSkillLines), 0) do
        index = index + 1
        local name, isHeader, isExpanded, rank, _, modifier, most, canBeUnlearned =
            ask(GetSkillLineInfo, index)
        if isHeader and not isExpanded then
            table.insert(folded, 1, index)
            ask(ExpandSkillHeader, index)
        elseif not isHeader and textOr(name) then
            visit(name, numberOr(rank, 0) + numberOr(modifier, 0), numberOr(most, 0), canBeUnlearned)
        end
    end
    for _, header in ipairs(folded) do ask(CollapseSkillHeader, header) end
end

-- Older clients list professions together with all other skills, and the defense skill is in that list, too.
-- Every skill that can be unlearned is a profession, even if it is not in the table above.
local function skillLineProfessions(stats)
    local professions = {}
    visitSkills(function(name, rank, most, canBeUnlearned)
        if canBeUnlearned or professionNumber(name) then
            name = core.professionInEnglish(name)
            professions[#professions + 1] = { name = name, rank = rank, maxRank = most }
        elseif name == core.gameText("DEFENSE") and stats.defense == 0 then
            stats.defense = rank
        end
    end)
    return professions
end

local function listedProfessions()
    local first, second, archaeology, fishing, cooking, sixth, seventh = ask(GetProfessions)
    local professions = {}
    local function add(index)
        local name, _, rank, maxRank = ask(index and GetProfessionInfo, index)
        if not textOr(name) then return end
        name, rank, maxRank = core.professionInEnglish(name), numberOr(rank, 0), numberOr(maxRank, 0)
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

-- From Cataclysm on, the list of skills may be empty.
local function captureProfessions(stats)
    local professions = skillLineProfessions(stats)
    return professions[1] and professions or listedProfessions()
end

-- The professions of the present character, by number. Nil until the game has told them. The game's list may
-- be incomplete for a while, so a profession only counts as unlearned if it is missing twice.
local ownProfessions
local UNKNOWN = 0 -- it is not known which profession this is

local function noteProfessions(captured, before)
    if not captured[1] then return end
    ownProfessions = {}
    for _, professions in ipairs { captured, before or {} } do
        for _, profession in ipairs(professions) do
            ownProfessions[professionNumber(profession.name) or UNKNOWN] = true
        end
    end
end

-- Whether the character certainly does not have this profession.
function core.lacksProfession(name)
    local number = professionNumber(name)
    return number ~= nil and ownProfessions ~= nil and not ownProfessions[number]
        and not ownProfessions[UNKNOWN]
end

-- If a profession was unlearned, removes its recipes and cooldowns. Older companions stored it under its name
-- in the player's language.
local function forgetDroppedProfessions(record)
    local books = {}
    for profession, book in pairs(record.armory.recipes or {}) do
        local name = core.professionInEnglish(profession)
        local known = books[name]
        local isOlder = known and numberOr(book.updatedAt, 0) < numberOr(known.updatedAt, 0)
        if not isOlder and not core.lacksProfession(name) then books[name] = book end
    end
    record.armory.recipes = record.armory.recipes and books
    for key, cooldown in pairs(record.cooldowns) do
        if core.lacksProfession(cooldown.profession) then record.cooldowns[key] = nil end
    end
end

local function isMissing(value)
    return value == nil or value == "" or value == 0 or type(value) == "table" and next(value) == nil
end

-- Adds earlier data that a new snapshot does not have, because the game no longer answers everything while it
-- is closing.
local function keepKnown(capture, known)
    for key, value in pairs(known or {}) do
        if isMissing(capture[key]) then capture[key] = value end
    end
    return capture
end

-- The talents are named after the specialization.
local function keepKnownSnapshot(capture, known)
    if known.talents and capture.talents.specName == "" then capture.talents = known.talents end
    keepKnown(capture.stats, known.stats)
    local title = capture.title
    keepKnown(capture, known)
    if numberOr(ask(GetCurrentTitle)) then capture.title = title end
end

local function currentTitle()
    local title = textOr(ask(GetTitleName, ask(GetCurrentTitle)), "")
    title = title:gsub("%%s", ""):gsub("^[%s,]+", ""):gsub("[%s,]+$", "")
    if title ~= "" then return title end
    local rank = numberOr(ask(UnitPVPRank, "player"), 0)
    return rank > 0 and textOr(ask(GetPVPRankInfo, rank), "") or ""
end

local lastSnapshot

-- The game may close before the next snapshot. Then an empty slot looks the same as a slot that the game no
-- longer tells.
function core.forgetTakenOff(slot)
    local record = core.ensureDB().characters[core.getCharKey() or ""]
    local equipment = type(record) == "table" and record.armory and record.armory.equipment or {}
    if ask(GetInventoryItemLink, "player", slot) then return end
    for index, item in ipairs(equipment) do
        if item.slot == slot then return table.remove(equipment, index) end
    end
end

function core.captureArmorySnapshot(force, isClosing)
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
    local stats = captureStats(previous.stats)
    record.armory = {
        -- The time of a snapshot must never decrease, because the desktop would then take the file for an old
        -- copy.
        updatedAt = max(time(), numberOr(previous.updatedAt, 0)),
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
    if isClosing then keepKnownSnapshot(record.armory, previous) end
    noteProfessions(record.armory.professions, previous.professions)
    forgetDroppedProfessions(record)
    return true
end
