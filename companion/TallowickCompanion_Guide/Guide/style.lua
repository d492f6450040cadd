-- The colours and icons of the window.
local _, guide = ...
local readStep = guide.readStep

guide.colours = { GOLD = "|cFFD4A853", GREEN = "|cFF42C77A", BLUE = "|cFF5CAEF5", VIOLET = "|cFFA885F5",
    GREY = "|cFF94A3BC", PALE = "|cFFCBD5E1", LIGHT = "|cFFE2E8F0", AMBER = "|cFFF59E0B" }

-- The game's font has few symbols. For example, it has no check mark.
guide.colours.CHECK = "|TInterface\\RaidFrame\\ReadyCheck-Ready:12|t "

local CATEGORY_STYLES = {
    accept = { label = "ACCEPT", colour = "FFDCA847" },
    objectives = { label = "OBJECTIVES", colour = "FFF07352" },
    ["turn-in"] = { label = "TURN IN", colour = "FF42C77A" },
    travel = { label = "TRAVEL", colour = "FF5CAEF5" },
    train = { label = "TRAIN", colour = "FFA885F5" },
    supplies = { label = "SUPPLIES", colour = "FF47C2BD" },
    note = { label = "NOTE", colour = "FF94A3BC" },
}

local CLASS_COLORS_HEX = { WARRIOR = "FFC69B6D", PALADIN = "FFF48CBA", HUNTER = "FFAAD372",
    ROGUE = "FFFFF468", PRIEST = "FFFFFFFF", SHAMAN = "FF0070DD", MAGE = "FF3FC7EB", WARLOCK = "FF8788EE",
    DRUID = "FFFF7C0A" }

function guide.styleOf(step) return CATEGORY_STYLES[readStep(step).category] or CATEGORY_STYLES.note end

-- The red, green and blue parts of a colour such as "FFDCA847", as numbers from 0 to 1.
function guide.splitColour(colour)
    local value = tonumber(colour:sub(3), 16)
    return math.floor(value / 65536) / 255, math.floor(value / 256) % 256 / 255, value % 256 / 255
end

function guide.classColour(record)
    return "|c" .. (CLASS_COLORS_HEX[(record.class or ""):upper()] or "FFD4A853")
end

function guide.capitalize(text) return (text:gsub("^%l", string.upper)) end
