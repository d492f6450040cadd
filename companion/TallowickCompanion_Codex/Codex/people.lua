-- Keeps the names of players out of the records, because everybody can read the codex: the reader of a
-- quest's text, and other players with their pets and totems.
local _, collector = ...
local core = TallowickCompanionCore
local ask, textOr = core.ask, core.textOr

-- The game's texts for things that belong to a player: "Thrall's Pet". The texts after the last one are for
-- toys and guests. Some creatures of the world also have these: "Butcher's Assistant".
local OWNED = { "PET", "COMPANION", "GUARDIAN", "MINION", "CHARM", "CREATION", "SQUIRE", "OPPONENT",
    "WAR_BANNER" }
local LAST_SUMMON_TITLE = 18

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

-- Whether a creature's subtitle names its owner.
function collector.namesOwner(subtitle)
    if not ownerTitles then readOwnerTitles() end
    return core.isTextWithValue(subtitle, ownerTitles)
end

-- Older companions stored such lines as subtitles. The desktop does not recognise them in every language, so
-- they are removed here.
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

-- Whether a creature belongs to a player. Such creatures have no fixed place in the world, and some have
-- their owner's name.
function collector.isSomebodys(unit)
    local isControlled, owner = ask(UnitPlayerControlled, unit), textOr(ask(UnitOwnerGUID, unit), "")
    return not core.isSecretValue(isControlled) and isControlled == true or owner:find("^Player%-") ~= nil
end

function collector.isCorpse(name) return core.isTextWithValue(name, { core.gameText("CORPSE_TOOLTIP") }) end

-- Asian texts have no blanks between words.
local function isAsian(word) return word:find("[\227-\237]") ~= nil end
local function isCyrillic(word) return word:find("[\208\209]") ~= nil end

local LETTER = "%w\128-\255"

local function wholeWord(pattern) return "%f[" .. LETTER .. "]" .. pattern .. "%f[^" .. LETTER .. "]" end

-- Asian letters may come directly before or after a Latin name. Their first bytes are different from those of
-- Latin letters. The same holds for punctuation marks.
local FIRST_BYTES = "%w\195-\223"

local function latinName(pattern)
    return "%f[" .. FIRST_BYTES .. "]" .. pattern .. "%f[^\128-\191" .. FIRST_BYTES .. "]"
end

-- In Russian, the end of a name changes with its role in the sentence: "Джайна, Джайну, Джайной", "Тралл,
-- Тралла, Траллом".
local ENDINGS = { [""] = true }
for ending in ("а я й ь ы и е у ю ой ою ей ею ом ем"):gmatch "%S+" do ENDINGS[ending] = true end

-- The name without its last letter, which may change. Very short names keep it, because the rest would also
-- match other words.
local function stemOf(name) return #name > 4 and ENDINGS[name:sub(-2)] and name:sub(1, -3) or name end

local function withoutName(text, name)
    local pattern = name:gsub("%p", "%%%0")
    if isAsian(name) then return (text:gsub(pattern, "<name>")) end
    if not isCyrillic(name) then return (text:gsub(latinName(pattern), "<name>")) end
    return (text:gsub(wholeWord(stemOf(pattern) .. "([\128-\255]*)"), function(ending)
        return ENDINGS[ending] and "<name>"
    end))
end

-- The word with its first letter in lower case. Lua's own function cannot do this for Cyrillic letters.
local function withSmallLetter(word)
    return word:gsub("^\208([\144-\159])", function(byte) return "\208" .. string.char(byte:byte() + 32) end)
        :gsub("^\208([\160-\175])", function(byte) return "\209" .. string.char(byte:byte() - 32) end)
end

-- The part of a sentence up to the next punctuation mark. Marks outside ASCII begin with one of four bytes.
local CLAUSE = "[^.,;:!?\"\n\194\226\227\239]+"
local REST_OF_MARK = "[\128-\191]*"

-- What may follow the name inside such a part. In Korean, one syllable is added when somebody is addressed.
local ADDRESS = "([\234-\237]?[\128-\191]*%s*)$"

-- If a text addresses its reader, the reader's class or race is alone between two punctuation marks, perhaps
-- after one other word: "Well met, young orc!" In any other place it belongs to the story, as in "Grom, an
-- orc, …". Articles are recognised because they are short.
local function withoutKind(text, kind, placeholder)
    local patterns = {}
    for index, word in ipairs { kind, (withSmallLetter(kind)) } do
        local pattern = word:gsub("%p", "%%%0"):gsub("%a", function(letter)
            return "[" .. letter:upper() .. letter:lower() .. "]"
        end)
        patterns[index] = "^(.-)" .. (isAsian(word) and pattern or wholeWord(pattern)) .. ADDRESS
    end
    return (text:gsub(CLAUSE, function(clause)
        for _, pattern in ipairs(patterns) do
            local before, after = clause:match(pattern)
            local word = before and before:match("^" .. REST_OF_MARK .. "%s*(%S*)%s*$")
            if word and (word == "" or collector.lettersOf(word) > 3) then
                return before .. placeholder .. after
            end
        end
    end))
end

-- In WoW Forever characters have two names, and texts only use the first one.
local function withoutNames(text, name) return withoutName(withoutName(text, name), name:match("^%S+")) end

-- In the records of older companions, quest texts may contain their readers' names.
function collector.withoutCharacters(text)
    for _, character in pairs(core.ensureDB().characters) do
        local name = textOr(character.name)
        if name and text then text = withoutNames(text, name) end
    end
    return text
end

-- The game writes the reader's name, class and race into a quest's text. Placeholders replace them here.
function collector.withoutReader(text)
    local name = core.knownName((core.getUnitName("player")))
    if name then text = withoutNames(text, name) end
    local class, race = textOr((ask(UnitClass, "player"))), textOr((ask(UnitRace, "player")))
    if class then text = withoutKind(text, class, "<class>") end
    if race then text = withoutKind(text, race, "<race>") end
    return text
end
