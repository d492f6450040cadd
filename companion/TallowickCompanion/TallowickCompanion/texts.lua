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
    RAGE_COST = "%s Rage",
    SPELL_CAST_CHANNELED = "Channeled",
    SPELL_CAST_TIME_INSTANT = "Instant",
    SPELL_CAST_TIME_INSTANT_NO_MANA = "Instant",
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

-- What "%s" and numbers such as "%.2g" or "%1$d" stand for. Between "|4" and ";" are the forms of a word that
-- bends with its number.
local function patternOf(text)
    text = text:gsub("|%d.-;", "%%s"):gsub("%%%d?%$?([%d.]*%a)", function(kind)
        return kind == "s" and "\1" or "\2"
    end)
    local pattern = text:gsub("%p", "%%%0"):gsub("\1", "(.-)"):gsub("\2", "[%%d.,]+")
    local ending = text:find("\1$") and "$" or text:find("%a$") and "%f[%A]" or ""
    return "^" .. pattern .. ending
end

local patterns = {}

-- What stands in a line in the place of the first "%s" of one of these texts, or the line's beginning where
-- the text has none. Nothing when the line is another one.
function core.readLine(line, name)
    patterns[name] = patterns[name] or patternOf(core.gameText(name))
    return line:match(patterns[name])
end

-- Whether a line is like one of these texts.
function core.isLineOf(line, names)
    for _, name in ipairs(names) do
        if core.readLine(line, name) then return true end
    end
    return false
end

-- Nothing for the word that stands in for a name the client has not heard yet.
function core.knownName(name)
    name = textOr(name)
    return name ~= ENGLISH.UNKNOWNOBJECT and name ~= UNKNOWNOBJECT and name or nil
end
