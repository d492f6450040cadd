-- People. Everybody reads the codex, and nobody's name belongs into it: neither that of the player who
-- reads a quest, nor those of others who stand around with their pets and totems.
local _, collector = ...
local core = TallowickCompanionCore
local ask, textOr = core.ask, core.textOr

-- What the game calls things that belong to somebody: "Thrall's Pet".
local OWNED = { "PET", "COMPANION", "GUARDIAN", "MINION", "CHARM", "CREATION", "SQUIRE", "OPPONENT",
    "WAR_BANNER" }
local LAST_SUMMON_TITLE = 99

local ownerTitles

local function readOwnerTitles()
    ownerTitles = {}
    for _, kind in ipairs(OWNED) do
        ownerTitles[#ownerTitles + 1] = core.gameText("UNITNAME_TITLE_" .. kind)
    end
    for number = 1, LAST_SUMMON_TITLE do
        ownerTitles[#ownerTitles + 1] = textOr(_G["UNITNAME_SUMMON_TITLE" .. number])
    end
end

-- Whether a creature's subtitle tells whose it is.
function collector.namesOwner(subtitle)
    if not ownerTitles then readOwnerTitles() end
    return core.isAboutPerson(subtitle, ownerTitles)
end

-- Older companions took such lines for subtitles. The desktop does not know them in every language.
function collector.forgetOwners(codex)
    if codex.isWithoutOwners then return end
    codex.isWithoutOwners = true
    local isOwner = {}
    for _, record in pairs(codex.npcs) do
        local subtitle = type(record) == "table" and textOr(record.sub)
        if subtitle then
            if isOwner[subtitle] == nil then isOwner[subtitle] = collector.namesOwner(subtitle) end
            if isOwner[subtitle] then record.sub = nil end
        end
    end
end

-- Whether a creature belongs to a player: it has no place in the world, and some have their owner's name.
function collector.isSomebodys(unit)
    local owner = textOr(ask(UnitOwnerGUID, unit), "")
    return ask(UnitPlayerControlled, unit) == true or owner:find("^Player%-") ~= nil
end

function collector.isCorpse(name) return core.isAboutPerson(name, { core.gameText("CORPSE_TOOLTIP") }) end

-- The game writes name, class and race of the reader into a quest's text. Alphabets with capitals have
-- words of their own; Cyrillic ones bend them, and in Asian texts they stand without blanks.
local LETTER = "%w\128-\255"

local function patternOf(word, isName)
    local pattern = word:gsub("%p", "%%%0")
    if not isName then
        pattern = pattern:gsub("^%a", function(first) return "[" .. first:upper() .. first:lower() .. "]" end)
    end
    if word:find("[\224-\244]") then return pattern end
    if word:find("[\208\209]") then return "%f[" .. LETTER .. "]" .. pattern .. "[\128-\255]*" end
    return "%f[" .. LETTER .. "]" .. pattern .. "%f[^" .. LETTER .. "]"
end

-- A quest's text with placeholders for who reads it.
function collector.withoutReader(text)
    local first, second = ask(UnitName, "player")
    local words = {
        { textOr(first), "<name>", true }, { textOr(second), "<name>", true },
        { textOr((ask(UnitClass, "player"))), "<class>" }, { textOr((ask(UnitRace, "player"))), "<race>" },
    }
    for _, word in ipairs(words) do
        if word[1] then text = text:gsub(patternOf(word[1], word[3]), word[2]) end
    end
    return (text:gsub("<name> <name>", "<name>"))
end
