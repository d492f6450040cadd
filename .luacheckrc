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
        "setmetatable", "tonumber", "tostring", "type", "unpack", "math", "string", "table", "print",
        "time", "date", "wipe", "coroutine", "_G",
        -- what the desktop and other add-ons put beside ours
        "TallowickCodexQueue", "TallowickCodexLedger", "TallowickGuideData", "TallowickDesktopSync", "TomTom", "Auctionator",
        "AUCTIONATOR_PRICE_DATABASE", "aux_items",
        -- frames and timers
        "C_Timer", "CreateFrame", "Enum", "GameTooltip", "GetCursorPosition", "GetTime", "IsShiftKeyDown",
        "Minimap", "ReloadUI", "TooltipDataProcessor", "UIParent", "UISpecialFrames", "WorldFrame",
        -- the client, its add-ons and hidden values
        "C_AddOns", "C_GameRules", "C_Secrets", "GetBuildInfo", "GetRealmName", "UNKNOWNOBJECT", "canaccessvalue", "issecrettable",
        "issecretvalue",
        -- units and combat
        "InCombatLockdown", "IsInInstance", "UnitAffectingCombat", "UnitClass", "UnitClassification",
        "UnitCreatureType", "UnitExists", "UnitFactionGroup", "UnitGUID", "UnitHealthMax", "UnitIsDead",
        "UnitIsPlayer", "UnitLevel", "UnitName", "UnitOwnerGUID", "UnitPlayerControlled", "UnitRace",
        "UnitReaction", "UnitXP", "UnitXPMax",
        -- the character's sheet
        "C_ClassTalents", "C_Reputation", "C_SpecializationInfo", "C_Traits", "CollapseSkillHeader", "ExpandSkillHeader",
        "GetBlockChance",
        "GetCritChance", "GetCurrentTitle", "GetDodgeChance", "GetFactionInfo", "GetFactionInfoByID",
        "GetGuildInfo", "GetNormalizedRealmName", "GetNumFactions", "GetNumSkillLines", "GetNumTalentTabs",
        "GetNumTalents", "GetPVPLifetimeStats", "GetPVPRankInfo", "GetPVPRankProgress",
        "GetPVPYesterdayStats", "GetParryChance", "GetProfessionInfo", "GetProfessions", "GetSkillLineInfo",
        "GetSpecialization", "GetSpecializationInfo", "GetSpellBonusDamage", "GetSpellBonusHealing",
        "GetSpellCritChance", "GetTalentInfo", "GetTalentTabInfo", "GetTitleName", "UnitArmor",
        "UnitAttackPower", "UnitDefense", "UnitDefenseSkill", "UnitManaMax", "UnitPVPRank", "UnitPowerMax", "UnitPowerType",
        "UnitStat",
        -- items and tooltips
        "C_Container", "C_Item", "C_TooltipInfo", "GameTooltipTextLeft1", "GameTooltipTextLeft2",
        "GetContainerItemLink", "GetContainerNumSlots", "GetInventoryItemID", "GetInventoryItemLink",
        "GetInventoryItemTexture", "GetItemCooldown", "GetItemCount", "GetItemInfo", "GetItemInfoInstant",
        "RETRIEVING_DATA", "RETRIEVING_ITEM_INFO",
        -- quests
        "AddQuestWatch", "C_QuestLog", "GetActiveQuestID", "GetAvailableQuestInfo", "GetNumActiveQuests",
        "GetNumAvailableQuests", "GetNumQuestChoices", "GetNumQuestLeaderBoards",
        "GetNumQuestLogEntries", "GetNumQuestRewards", "GetNumQuestWatches", "GetObjectiveText",
        "GetQuestID", "GetQuestIndexForWatch", "GetQuestItemLink", "GetQuestLogIndexByID",
        "GetQuestLogLeaderBoard", "GetQuestLogRewardMoney", "GetQuestLogRewardXP", "GetQuestLogTitle",
        "GetQuestText", "GetQuestsCompleted", "GetRewardMoney", "GetRewardXP", "GetTitleText",
        "IsQuestComplete", "IsQuestFlaggedCompleted", "QuestUtils_GetQuestName", "RemoveQuestWatch",
        -- maps
        "C_Map", "C_SuperTrack", "GetBindLocation", "GetLocale", "IsResting",
        "GetRealZoneText", "GetSubZoneText", "GetZoneText",
        "UiMapPoint", "ERR_NEWTAXIPATH",
        -- the windows of others: loot, merchants, trainers, mail, banks, auctions
        "C_AuctionHouse", "C_CombatLog", "C_GossipInfo", "C_MerchantFrame", "C_NamePlate",
        "CombatLogGetCurrentEventInfo",
        "GetAuctionItemLink", "GetCurrentGuildBankTab", "GetGuildBankItemLink", "GetInboxItemLink",
        "GetInboxNumItems", "GetLootRollItemLink", "GetLootSlotLink", "GetLootSourceInfo",
        "GetMerchantItemCostInfo", "GetMerchantItemCostItem", "GetMerchantItemInfo", "GetMerchantItemLink",
        "GetMerchantNumItems", "GetNumAuctionItems", "GetNumLootItems", "GetNumTrainerServices",
        "GetTrainerServiceCost", "GetTrainerServiceInfo", "GetTrainerServiceItemLink",
        -- spells
        "C_Spell", "C_SpellBook", "GetNumSpellTabs", "GetSpellBookItemInfo", "GetSpellCooldown",
        "GetSpellInfo", "GetSpellSubtext", "GetSpellTabInfo", "GetSpellTexture", "IsPlayerSpell",
        "IsSpellKnown",
        -- professions
        "C_TradeSkillUI", "GetCraftDisplaySkillLine", "GetCraftInfo", "GetCraftItemLink",
        "GetCraftNumReagents", "GetCraftReagentInfo", "GetCraftReagentItemLink", "GetNumCrafts",
        "GetNumTradeSkills", "GetTradeSkillCooldown", "GetTradeSkillInfo", "GetTradeSkillItemLink",
        "GetTradeSkillLine", "GetTradeSkillNumMade", "GetTradeSkillNumReagents", "GetTradeSkillReagentInfo",
        "GetTradeSkillReagentItemLink", "GetTradeSkillRecipeLink", "IsTradeSkillLinked",
        -- the group
        "C_ChatInfo", "GetNumGroupMembers", "IsInGroup", "IsInRaid", "UnitIsGroupAssistant",
        "UnitIsGroupLeader",
    },
}

files["companion"] = { std = "game" }
files["tests/companion"] = { std = "lua51", globals = { "test", "same", "pick" } }
files["bench/companion"] = { std = "lua51" }
