-- The add-on sees the game's functions and no others; its tests run on plain Lua.
max_line_length = 110
self = false

stds.game = {
    globals = {
        "TallowickCompanionDB", "TallowickCompanionCore", "SlashCmdList", "SLASH_TALLOWICK1",
        "SLASH_TALLOWICK2", "SLASH_TALLOWICK3", "SLASH_TALLOWICK4", "SLASH_TALLOWICKLC1",
    },
    read_globals = {
        -- the language
        "assert", "error", "getmetatable", "ipairs", "next", "pairs", "pcall", "rawget", "select",
        "setmetatable", "tonumber", "tostring", "type", "unpack", "math", "string", "table", "print",
        "time", "date", "wipe", "_G",
        -- what the desktop and other add-ons put beside ours
        "TallowickCodexQueue", "TallowickGuideData", "TallowickDesktopSync", "TomTom", "Auctionator",
        "AUCTIONATOR_PRICE_DATABASE", "aux_items",
        -- frames and timers
        "CreateFrame", "UIParent", "WorldFrame", "Minimap", "GameTooltip", "C_Timer", "GetTime",
        "GetCursorPosition", "IsShiftKeyDown", "ReloadUI", "TooltipDataProcessor", "Enum",
        -- the client, its add-ons and hidden values
        "C_AddOns", "GetBuildInfo", "GetRealmName", "issecretvalue", "canaccessvalue", "issecrettable",
        "UNKNOWNOBJECT",
        -- units and combat
        "UnitAffectingCombat", "InCombatLockdown", "IsInInstance", "UnitClass", "UnitClassification",
        "UnitCreatureType", "UnitExists", "UnitFactionGroup", "UnitGUID", "UnitHealthMax", "UnitIsDead",
        "UnitIsPlayer", "UnitLevel", "UnitName", "UnitRace", "UnitReaction", "UnitXP", "UnitXPMax",
        -- the character's sheet
        "C_ClassTalents", "C_SpecializationInfo", "C_Traits", "GetBlockChance", "GetCritChance",
        "GetCurrentTitle", "GetDodgeChance", "GetGuildInfo", "GetNumSkillLines", "GetNumTalentTabs",
        "GetNumTalents", "GetPVPRankInfo", "GetParryChance", "GetProfessionInfo", "GetProfessions",
        "GetSkillLineInfo", "GetSpecialization", "GetSpecializationInfo", "GetSpellBonusDamage",
        "GetSpellBonusHealing", "GetSpellCritChance", "GetTalentInfo", "GetTalentTabInfo", "GetTitleName",
        "UnitArmor", "UnitAttackPower", "UnitDefense", "UnitManaMax", "UnitPVPRank", "UnitPowerMax",
        "UnitPowerType", "UnitStat",
        -- items and tooltips
        "C_Item", "C_TooltipInfo", "GetInventoryItemID", "GetInventoryItemLink", "GetInventoryItemTexture",
        "GetItemInfo", "GetItemInfoInstant", "RETRIEVING_DATA", "RETRIEVING_ITEM_INFO",
        -- quests
        "C_QuestLog", "AddQuestWatch", "GetNumQuestLeaderBoards", "GetNumQuestLogEntries",
        "GetNumQuestWatches", "GetQuestIndexForWatch", "GetQuestLogIndexByID", "GetQuestLogLeaderBoard",
        "GetQuestLogRewardMoney", "GetQuestLogRewardXP", "GetQuestLogTitle", "GetQuestsCompleted",
        "IsQuestComplete", "IsQuestFlaggedCompleted", "RemoveQuestWatch",
        -- maps
        "C_Map", "C_SuperTrack", "UiMapPoint", "GetBindLocation", "GetRealZoneText", "GetSubZoneText",
        "GetZoneText",
    },
}

files["companion"] = { std = "game" }
files["tests/companion"] = { std = "lua51", globals = { "test", "same" } }
