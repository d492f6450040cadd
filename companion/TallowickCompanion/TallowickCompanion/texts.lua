-- The game's own texts. Each client has them in its language.
local core = TallowickCompanionCore
local ask, textOr = core.ask, core.textOr

-- The texts of English clients. They are also used if another client does not have a text.
local ENGLISH = {
    CORPSE_TOOLTIP = "Corpse of %s",
    DEFENSE = "Defense",
    ENCHANTED_TOOLTIP_LINE = "Enchanted: %s",
    ENERGY_COST = "%s Energy",
    ITEM_CLASSES_ALLOWED = "Classes: %s",
    ITEM_CREATED_BY = "<Made by %s>",
    ITEM_SET_BONUS = "Set: %s",
    ITEM_SET_BONUS_GRAY = "(%d) Set: %s",
    ITEM_SOCKET_BONUS = "Socket Bonus: %s",
    ITEM_SPELL_TRIGGER_ONEQUIP = "Equip:",
    ITEM_SPELL_TRIGGER_ONPROC = "Chance on hit:",
    ITEM_SPELL_TRIGGER_ONUSE = "Use:",
    ITEM_WRAPPED_BY = "<Gift from %s>",
    MANA_COST = "%s Mana",
    MANA_COST_PER_TIME = "%s Mana, plus %s per sec",
    RAGE_COST = "%s Rage",
    SPELL_CAST_CHANNELED = "Channeled",
    SPELL_CAST_TIME_INSTANT = "Instant",
    SPELL_CAST_TIME_INSTANT_NO_MANA = "Instant cast", -- the form in older clients
    SPELL_CAST_TIME_MIN = "%.2g min cast",
    SPELL_CAST_TIME_SEC = "%.2g sec cast",
    SPELL_RANGE = "%s yd range",
    SPELL_RECAST_TIME_DAYS = "%.2g day cooldown",
    SPELL_RECAST_TIME_HOURS = "%.2g hour cooldown",
    SPELL_RECAST_TIME_MIN = "%.2g min cooldown",
    SPELL_RECAST_TIME_SEC = "%.2g sec cooldown",
    TOOLTIP_UNIT_LEVEL = "Level %s",
    UNITNAME_TITLE_COMPANION = "%s's Companion",
    UNITNAME_TITLE_GUARDIAN = "%s's Guardian",
    UNITNAME_TITLE_MINION = "%s's Minion",
    UNITNAME_TITLE_PET = "%s's Pet",
    UNKNOWNOBJECT = "Unknown",
}

function core.gameText(name) return textOr(_G[name], ENGLISH[name]) end

core.isEnglish = textOr(ask(GetLocale), "en"):find("^en") ~= nil

-- The line without narrow blanks, which some languages write inside large numbers.
local function joinThousands(line)
    return (line:gsub("(%d)\194\160%f[%d]", "%1"):gsub("(%d)\226\128\175%f[%d]", "%1"))
end

-- Large numbers may contain points or commas. A range has two numbers.
local NUMBER = "[%%d.,%%-]+"

-- Turns a text of the game into a pattern. `value` replaces "%s", and `number` replaces forms such as "%.2g"
-- or "%1$d". Between "|4" and ";" are several forms of a word, for different numbers.
local function patternOf(text, value, number)
    text = text:gsub("|%d.-;", "\1"):gsub("%%%d?%$?([%d.]*%a)", function(kind)
        return kind == "s" and "\2" or "\3"
    end)
    text = text:gsub("%p", "%%%0"):gsub("\1", ".-"):gsub("\2", value):gsub("\3", number or NUMBER)
    return "^" .. text
end

local beginnings, wholeLines = {}, {}

-- If a line begins like one of these texts, returns what the line has in place of the first "%s". Returns nil
-- if it begins with something else.
function core.readLine(line, name)
    -- A "%s" at the end of a text matches the whole rest of the line.
    beginnings[name] = beginnings[name] or patternOf(core.gameText(name), "(.-)"):gsub("%(%.%-%)$", "(.+)")
    return line:match(beginnings[name])
end

-- Whether a line is exactly one of these texts with numbers. Other lines may also mention mana or rage.
function core.isLineOf(line, names)
    line = joinThousands(line)
    for _, name in ipairs(names) do
        wholeLines[name] = wholeLines[name] or patternOf(core.gameText(name), NUMBER) .. "$"
        if line:find(wholeLines[name]) then return true end
    end
    return false
end

-- The parts before and after the "%s" of a text. Some languages change the name and have codes for that:
-- "Familier |2 %s", "Питомец |3-1(%s)".
local function aroundValue(text)
    return text:gsub("|%d%-%d+%((.-)%)", "%1"):gsub("|%d%s*%%", "%%"):match("^(.-)%%%d?%$?s(.*)$")
end

-- Whether a line is one of these texts with a value, such as a player's name.
function core.isTextWithValue(line, texts)
    for _, text in ipairs(texts) do
        local before, after = aroundValue(text)
        local isText = before and before .. after ~= "" and #line > #before + #after
            and line:sub(1, #before) == before and line:sub(#line - #after + 1) == after
        if isText then return true end
    end
    return false
end

-- A name. Returns nil for the word that the client shows until it knows the name.
function core.knownName(name)
    name = textOr(name)
    return name ~= ENGLISH.UNKNOWNOBJECT and name ~= UNKNOWNOBJECT and name or nil
end

-- The effects of gear in the words of English clients. "%c%s" is a number with its sign.
local GEAR = {
    ARMOR_TEMPLATE = "%s Armor",
    DAMAGE_TEMPLATE = "%s - %s Damage",
    DPS_TEMPLATE = "(%s damage per second)",
    SHIELD_BLOCK_TEMPLATE = "%s Block",
    EMPTY_SOCKET_BLUE = "Blue Socket",
    EMPTY_SOCKET_META = "Meta Socket",
    EMPTY_SOCKET_PRISMATIC = "Prismatic Socket",
    EMPTY_SOCKET_RED = "Red Socket",
    EMPTY_SOCKET_YELLOW = "Yellow Socket",
    ITEM_UNIQUE = "Unique",
    ITEM_UNIQUE_EQUIPPABLE = "Unique-Equipped",
    ITEM_MOD_AGILITY = "%c%s Agility",
    ITEM_MOD_HEALTH = "%c%s Health",
    ITEM_MOD_INTELLECT = "%c%s Intellect",
    ITEM_MOD_MANA = "%c%s Mana",
    ITEM_MOD_SPIRIT = "%c%s Spirit",
    ITEM_MOD_STAMINA = "%c%s Stamina",
    ITEM_MOD_STRENGTH = "%c%s Strength",
    ITEM_MOD_ARMOR_PENETRATION_RATING = "Increases your armor penetration by %s.",
    ITEM_MOD_ATTACK_POWER = "Increases attack power by %s.",
    ITEM_MOD_BLOCK_RATING = "Increases your shield block by %s.",
    ITEM_MOD_BLOCK_VALUE = "Increases the block value of your shield by %s.",
    ITEM_MOD_CRIT_RATING = "Increases your critical strike by %s.",
    ITEM_MOD_CRIT_SPELL_RATING = "Improves spell critical strike by %s.",
    ITEM_MOD_DEFENSE_SKILL_RATING = "Increases defense by %s.",
    ITEM_MOD_DODGE_RATING = "Increases your dodge by %s.",
    ITEM_MOD_EXPERTISE_RATING = "Increases your expertise by %s.",
    ITEM_MOD_FERAL_ATTACK_POWER =
        "Increases attack power by %s in Cat, Bear, Dire Bear, and Moonkin forms only.",
    ITEM_MOD_HASTE_RATING = "Increases your haste by %s.",
    ITEM_MOD_HASTE_SPELL_RATING = "Improves spell haste by %s.",
    ITEM_MOD_HEALTH_REGEN = "Restores %s health per 5 sec.",
    ITEM_MOD_HIT_RATING = "Increases your hit by %s.",
    ITEM_MOD_HIT_SPELL_RATING = "Improves spell hit by %s.",
    ITEM_MOD_MANA_REGENERATION = "Restores %s mana per 5 sec.",
    ITEM_MOD_MASTERY_RATING = "Increases your mastery by %s.",
    ITEM_MOD_PARRY_RATING = "Increases your parry by %s.",
    ITEM_MOD_RANGED_ATTACK_POWER = "Increases ranged attack power by %s.",
    ITEM_MOD_RESILIENCE_RATING = "Increases your PvP resilience by %s.",
    ITEM_MOD_SPELL_DAMAGE_DONE = "Increases damage done by magical spells and effects by up to %s.",
    ITEM_MOD_SPELL_HEALING_DONE = "Increases healing done by magical spells and effects by up to %s.",
    ITEM_MOD_SPELL_PENETRATION = "Increases spell penetration by %s.",
    ITEM_MOD_SPELL_POWER = "Increases spell power by %s.",
}
-- Other lines have a number and one of these names: "+57 Haste". In some languages, and in enchants of older
-- clients, the number comes last: "Agility +15".
local NAMES = {
    AGILITY_SHORT = "Agility", INTELLECT_SHORT = "Intellect", SPIRIT_SHORT = "Spirit",
    STAMINA_SHORT = "Stamina", STRENGTH_SHORT = "Strength",
    AGILITY_OR_STRENGTH_SHORT = "Agility or Strength", AGILITY_OR_INTELLECT_SHORT = "Agility or Intellect",
    STRENGTH_OR_INTELLECT_SHORT = "Strength or Intellect",
    AGILITY_OR_STRENGTH_OR_INTELLECT_SHORT = "Agility or Strength or Intellect",
    HEALTH_SHORT = "Health", MANA_SHORT = "Mana",
    ATTACK_POWER_SHORT = "Attack Power", RANGED_ATTACK_POWER_SHORT = "Ranged Attack Power",
    SPELL_POWER_SHORT = "Spell Power", POWER_REGEN0_SHORT = "Mana per 5 sec.",
    CRIT_RATING_SHORT = "Critical Strike", HASTE_RATING_SHORT = "Haste", MASTERY_RATING_SHORT = "Mastery",
    VERSATILITY = "Versatility", HIT_RATING_SHORT = "Hit", EXPERTISE_RATING_SHORT = "Expertise",
    DODGE_RATING_SHORT = "Dodge", PARRY_RATING_SHORT = "Parry", BLOCK_RATING_SHORT = "Block",
    DEFENSE_SKILL_RATING_SHORT = "Defense",
}

-- A point or comma before three digits belongs to a large number. Otherwise, decimals follow it.
local function inEnglish(number)
    number = number:gsub("[.,](%d%d%d)%f[%D]", "%1")
    return (number:gsub(",", "."))
end

-- Patterns for the same texts in another language. Each matches a whole line. English clients need none.
local gear

-- Trying all patterns takes long, and much gear has the same lines. So the latest lines are remembered with
-- their translation.
local MAX_KNOWN_LINES = 2000
local knownLines, knownCount = {}, 0

local function forgetLines() knownLines, knownCount = {}, 0 end

local SIGNED = "([+%%-]?" .. NUMBER .. ")"

local function readGearTexts()
    gear = {}
    if core.isEnglish then return end
    local function add(pattern, english)
        gear[#gear + 1] = { pattern = pattern .. "$", english = english }
    end
    for name, english in pairs(GEAR) do
        local own = textOr(_G[name], english):gsub("%%%d?%$?c", "")
        add(patternOf(own, SIGNED, SIGNED), (english:gsub("%%c", "")))
    end
    for name, english in pairs(NAMES) do
        local own = textOr(_G["ITEM_MOD_" .. name], english)
        -- Chinese has no blank between name and number, and some gear has a full stop after them.
        add(patternOf("%s " .. own, SIGNED):gsub(" ", " ?") .. "%.?", "%s " .. english)
        add(patternOf(own .. " %s", SIGNED), english .. " %s")
    end
end

local LEARNED_NUMBER = "([%d.,]+)"

-- Turns a line into a pattern that matches all lines that only differ in these numbers. Returns nil if the
-- line does not have each number exactly once and in this order, or if it has another count of numbers than
-- the English sentence.
local function patternFromLine(line, numbers, english)
    local pattern, from = line:gsub("%p", "%%%0"), 1
    for _, number in ipairs(numbers) do
        local wholeNumber = "%f[%d]" .. number .. "%f[%D]"
        local first, last = pattern:find(wholeNumber, from)
        if not first or pattern:find(wholeNumber, last + 1) then return nil end
        pattern = pattern:sub(1, first - 1) .. LEARNED_NUMBER .. pattern:sub(last + 1)
        from = first + #LEARNED_NUMBER
    end
    local _, others = pattern:gsub("%d+", "")
    local _, wanted = english:gsub("%d+", "")
    return others == wanted and "^" .. pattern .. "$" or nil
end

-- Learns the client's form of an English sentence: it is the line that contains these numbers. If several
-- lines could be it, nothing is learned.
function core.learnGearText(lines, numbers, english)
    local patterns = {}
    for _, line in ipairs(lines) do
        local isRead = core.gearLine(line) ~= line
        patterns[#patterns + 1] = not isRead and patternFromLine(line, numbers, english) or nil
    end
    if #patterns ~= 1 then return end
    gear[#gear + 1] = { pattern = patterns[1], english = english }
    forgetLines()
end

local LONG_NAMES = { DEATHKNIGHT = "Death Knight", DEMONHUNTER = "Demon Hunter" }

-- Translates a list such as "Hunter, Rogue" into English. Returns nil if the client does not know one of the
-- classes.
local function classesInEnglish(names)
    local classes, isKnown = {}, true
    for token, name in pairs(LOCALIZED_CLASS_NAMES_MALE or {}) do
        classes[name] = LONG_NAMES[token] or token:sub(1, 1) .. token:sub(2):lower()
    end
    local english = names:gsub("[^,%s][^,]*", function(name)
        isKnown = isKnown and classes[name]
        return classes[name]
    end)
    return isKnown and english
end

local function translateLine(line)
    local trigger = core.readLine(line, "ITEM_SPELL_TRIGGER_ONEQUIP")
    if trigger then
        local effect = line:sub(#trigger + 1):gsub("^%s+", "")
        local known = core.gearLine(effect)
        return known ~= effect and ENGLISH.ITEM_SPELL_TRIGGER_ONEQUIP .. " " .. known or line
    end
    local enchantment = core.readLine(line, "ENCHANTED_TOOLTIP_LINE")
    if enchantment then return ENGLISH.ENCHANTED_TOOLTIP_LINE:format(core.gearLine(enchantment)) end
    local allowed = core.readLine(line, "ITEM_CLASSES_ALLOWED")
    allowed = allowed and classesInEnglish(allowed)
    if allowed then return (ENGLISH.ITEM_CLASSES_ALLOWED:gsub("%%s", allowed)) end
    local joined = joinThousands(line)
    for _, text in ipairs(gear) do
        local values = { joined:match(text.pattern) }
        if values[1] then
            local place = 0
            return (text.english:gsub("%%s", function()
                place = place + 1
                return inEnglish(values[place])
            end))
        end
    end
    -- A line such as "+57 Haste (Reforged from Hit)".
    local reforged = line:match("^([^(].-) ?%b()$") or line:match("^(.+)（.+）$")
    local known = reforged and core.gearLine(reforged)
    return known ~= reforged and known or line
end

-- Translates a line of an item's tooltip into English, if it describes the item's effects or who can use it.
-- The comparison of gear needs these lines. All others stay as they are.
function core.gearLine(line)
    if not gear then readGearTexts() end
    if not gear[1] then return line end
    if knownLines[line] then return knownLines[line] end
    if knownCount == MAX_KNOWN_LINES then forgetLines() end
    local translated = translateLine(line)
    knownLines[line], knownCount = translated, knownCount + 1
    return translated
end
