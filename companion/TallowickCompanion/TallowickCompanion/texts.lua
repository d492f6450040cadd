-- The game's own texts, which each client has in its language.
local core = TallowickCompanionCore
local textOr = core.textOr

-- As English clients have them, and as they hold where a client lacks one.
local ENGLISH = {
    DEFENSE = "Defense",
    ENCHANTED_TOOLTIP_LINE = "Enchanted: %s",
    ENERGY_COST = "%s Energy",
    ITEM_SET_BONUS = "Set: %s",
    ITEM_SET_BONUS_GRAY = "(%d) Set: %s",
    ITEM_SOCKET_BONUS = "Socket Bonus: %s",
    ITEM_SPELL_TRIGGER_ONEQUIP = "Equip:",
    ITEM_SPELL_TRIGGER_ONPROC = "Chance on hit:",
    ITEM_SPELL_TRIGGER_ONUSE = "Use:",
    MANA_COST = "%s Mana",
    MANA_COST_PER_TIME = "%s Mana, plus %s per sec",
    RAGE_COST = "%s Rage",
    SPELL_CAST_CHANNELED = "Channeled",
    SPELL_CAST_TIME_INSTANT = "Instant",
    SPELL_CAST_TIME_INSTANT_NO_MANA = "Instant cast", -- as older clients have it
    SPELL_CAST_TIME_MIN = "%.2g min cast",
    SPELL_CAST_TIME_SEC = "%.2g sec cast",
    SPELL_RANGE = "%s yd range",
    SPELL_RECAST_TIME_DAYS = "%.2g day cooldown",
    SPELL_RECAST_TIME_HOURS = "%.2g hour cooldown",
    SPELL_RECAST_TIME_MIN = "%.2g min cooldown",
    SPELL_RECAST_TIME_SEC = "%.2g sec cooldown",
    TOOLTIP_UNIT_LEVEL = "Level %s",
    UNKNOWNOBJECT = "Unknown",
}

function core.gameText(name) return textOr(_G[name], ENGLISH[name]) end

-- Thousands are parted by points, commas or one of two narrow blanks; a range can have two ends.
local NUMBER = "[%%d.,%%-\194\160\226\128\175]+"

-- A text of the game as a pattern, with `value` in the places of "%s" and a number in those of "%.2g" or
-- "%1$d". Between "|4" and ";" are the forms of a word that bends with its number.
local function patternOf(text, value)
    text = text:gsub("|%d.-;", "\1"):gsub("%%%d?%$?([%d.]*%a)", function(kind)
        return kind == "s" and "\2" or "\3"
    end)
    text = text:gsub("%p", "%%%0"):gsub("\1", ".-"):gsub("\2", value):gsub("\3", NUMBER)
    return "^" .. text
end

local beginnings, wholeLines = {}, {}

-- What stands in a line in the place of the first "%s" of one of these texts, or the line's beginning where
-- the text has none. Nothing when the line begins otherwise.
function core.readLine(line, name)
    -- At its end "%s" is all that follows.
    beginnings[name] = beginnings[name] or patternOf(core.gameText(name), "(.-)"):gsub("%(%.%-%)$", "(.+)")
    return line:match(beginnings[name])
end

-- Whether a line is one of these texts with its numbers. Descriptions tell of mana and rage, too.
function core.isLineOf(line, names)
    for _, name in ipairs(names) do
        wholeLines[name] = wholeLines[name] or patternOf(core.gameText(name), NUMBER) .. "$"
        if line:find(wholeLines[name]) then return true end
    end
    return false
end

-- A name; nothing for the word that the client shows as long as it does not know the name.
function core.knownName(name)
    name = textOr(name)
    return name ~= ENGLISH.UNKNOWNOBJECT and name ~= UNKNOWNOBJECT and name or nil
end
