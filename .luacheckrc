-- The add-on sees the game's functions and no others; its tests run on plain Lua.
max_line_length = 110
self = false

stds.game = {
    globals = {
        "TallowickCompanionDB", "TallowickCompanionCore", "SlashCmdList", "SLASH_TALLOWICK1",
        "SLASH_TALLOWICK2", "SLASH_TALLOWICK3", "SLASH_TALLOWICKGUIDE1", "SLASH_TALLOWICKLC1",
    },
    read_globals = {
        -- the language
        "assert", "error", "getmetatable", "ipairs", "next", "pairs", "pcall", "rawget", "select",
        "setmetatable", "tonumber", "tostring", "type", "unpack", "math", "string", "table",
        "print", "time", "date", "wipe", "coroutine", "_G",
        -- what the desktop and other add-ons put beside ours
        "TallowickCodexQueue", "TallowickCodexLedger", "TallowickGuideData", "TallowickDesktopSync",
        "TomTom", "Auctionator", "AUCTIONATOR_PRICE_DATABASE", "aux_items",
        -- frames, texts and functions that the game's own interface adds
        "ERR_NEWTAXIPATH", "Enum", "GameTooltip", "GameTooltipTextLeft1", "GameTooltipTextLeft2",
        "GetContainerItemLink", "GetContainerNumSlots", "GetItemCooldown", "GetItemCount",
        "GetItemInfo", "GetItemInfoInstant", "GetNormalizedRealmName", "IsPlayerSpell",
        "IsQuestFlaggedCompleted", "IsSpellKnown", "LOCALIZED_CLASS_NAMES_MALE", "Minimap",
        "QuestUtils_GetQuestName",
        "RETRIEVING_DATA", "RETRIEVING_ITEM_INFO", "TooltipDataProcessor", "UIParent", "UISpecialFrames",
        "UNKNOWNOBJECT", "UiMapPoint", "UnitManaMax", "WorldFrame",
    },
}

-- The game's functions stand in the table that the tests play it by.
for line in io.lines("tests/companion/game/functions.tsv") do
    table.insert(stds.game.read_globals, line:match("^[%w_]+"))
end

files["companion"] = { std = "game" }
files["src/guide/rules"] = { std = "lua51", globals = { "TallowickCompanionCore", "GetLocale", "time" } }

-- The program runs the guide's rules, too. There they have the language and what game.lua stands in for, and no
-- other names.
local core = { other_fields = false, fields = { "HISTORY_LIMIT" } }
stds.rules = {
    read_globals = {
        "assert", "error", "getmetatable", "ipairs", "next", "pairs", "select", "setmetatable", "tonumber",
        "tostring", "type", "unpack", "math", "string", "table", "TallowickGuideData",
        TallowickCompanionCore = core,
    },
}
for line in io.lines("src/guide/rules/game.lua") do
    table.insert(core.fields, line:match("^function core%.([%w_]+)"))
    table.insert(stds.rules.read_globals, line:match("^function ([%w_]+)%("))
end

-- What these sources also use, in functions that only the game calls.
local inGame = {
    ["basics.lua"] = { "print", core = { "isModuleActive" } },
    ["places.lua"] = { "C_Map", "IsInInstance" },
    ["quests.lua"] = { core = { "ensureCharacterRecord" } },
    ["settings.lua"] = { core = { "isForeverClient" } },
    ["official.lua"] = { "InCombatLockdown", core = { "isForeverClient", "getGame" } },
}
local readsGame = { ["desktop.lua"] = true, ["quest_log.lua"] = true, ["world.lua"] = true }
local guide = "companion/TallowickCompanion_Guide/Guide/"
for name in io.lines(guide .. "order.txt") do
    if name == "style.lua" then break end -- the first source of the window
    local names = inGame[name] or {}
    names.TallowickCompanionCore, names.core = { fields = names.core or {} }, nil
    files[guide .. name] = { std = readsGame[name] and "game" or "rules", read_globals = names }
end

files["tests/companion"] = { std = "lua51", globals = { "test", "same", "pick" } }
files["bench/companion"] = { std = "lua51" }
