-- The core of the Tallowick companion. It manages the saved variables, keeps the record of the character that
-- is being played, takes the armory snapshot, and switches the other modules on and off. These use it through
-- TallowickCompanionCore.
local core = TallowickCompanionCore or {}
TallowickCompanionCore = core

core.VERSION = "0.79.4" -- of this table, for other add-ons that use it
core.MIN_COOLDOWN_SECONDS = 3600
core.MAX_COOLDOWN_SECONDS = 14 * 86400
core.UINT32_WRAP_SECONDS = 4294967.296
core.UINT32_WRAP_INT = 4294967
core.HISTORY_LIMIT = 60
-- Some descriptions are only true for the game with level 60. Other clients show the text in `elsewhere`.
core.CHILD_DEFS = {
    {
        key = "cooldowns", addon = "TallowickCompanion_Cooldowns",
        title = "Tradeskill Cooldowns", colour = "FF5EEAD4",
        description = "Tracks 1h+ profession cooldowns (Arcanite, Mooncloth, Salt Shaker, etc.) across alts.",
        elsewhere = "Tracks 1h+ profession cooldowns across alts.",
    },
    {
        key = "guide", addon = "TallowickCompanion_Guide",
        title = "Leveling Guide & HUD", colour = "FFF5D78E",
        description = "In-game 1-60 WoW Forever class/spec leveling HUD, quest sync & skill trainer guide.",
        elsewhere = "In-game leveling HUD, quest sync & skill trainer guide.",
    },
    {
        key = "codex", addon = "TallowickCompanion_Codex",
        title = "Passive Codex Collector", colour = "FFC084FC",
        description = "Out-of-combat passive item tooltips, spells, quests, NPC spawns & loot drop "
            .. "collector.",
    },
    {
        key = "lootcouncil", addon = "TallowickCompanion_LootCouncil",
        title = "Loot Council", colour = "FFF5C542",
        description = "Votes on loot in your raid. Opens only after the leader has typed /twlc.",
    },
}
core.modules = core.modules or {}

local PREFIX = "|cFFD4A853Tallowick Companion:|r "

-- The rows of a table from data/game. Its first line names the columns. A module contains the tables that its
-- order.txt names.
function core.readTable(text)
    local columns, rows = nil, {}
    for line in text:gmatch("[^\n]+") do
        local row, at = {}, 0
        for cell in (line .. "\t"):gmatch("([^\t]*)\t") do
            at = at + 1
            row[columns and columns[at] or at] = cell
        end
        if columns then rows[#rows + 1] = row else columns = row end
    end
    return rows
end

function core.say(text) print(PREFIX .. text) end
