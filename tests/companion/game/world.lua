-- The data that the game functions return. A test can change them at any time.
local World = {}

function World.new()
    return {
        link = World.link,
        realm = "Everlook",
        ruleset = "PvP",     -- of clients without realms
        player = { name = "Thrall", secondName = "Storm", class = "Warrior", classFile = "WARRIOR",
            race = "Orc", raceFile = "Orc", faction = "Horde", level = 10, xp = 100, xpMax = 7600,
            health = 300, guid = "Player-70-0000C0DE" },
        units = {},          -- unit token = { name, guid, level, ... }; "player" is `player` above
        combat = false,
        instance = nil,      -- "party", "raid", "pvp", "arena" or "scenario"

        zone = "Durotar", subZone = "Razor Hill", bindLocation = "Razor Hill",
        map = 1411, x = 0.5, y = 0.4,      -- map position from 0 to 1; x = nil: unknown
        maps = { [1411] = { name = "Durotar" } }, -- map id = { name, caveOf = map id, parent = map id }

        items = {}, spells = {}, -- by id, see items.lua and spells.lua
        equipment = {},      -- slot = item link
        bags = {},           -- bag = list of item ids
        itemCounts = {}, itemCooldowns = {}, requestedItems = {},
        spellBook = {}, spellCooldowns = {}, dailyReset = 90000, -- at this uptime

        loot = {},           -- { { item, from = { GUIDs } } }
        merchant = {},       -- { { item, price, stack, costs = { { item, quantity } } } }
        trainer = {},        -- { { name, cost, spell, link, kind } }
        gossip = {},         -- { available = { { questID } }, active = ... }
        greeting = {},       -- { available = { quest ids }, active = ... }, of who has nothing but quests
        questDialog = {},    -- { id, title, objectives, text, money, xp, reward = { ids }, choice = { ids } }
        mail = {},           -- { { item ids } }
        guildBank = {}, auctions = {}, -- item ids
        nameplates = {},     -- unit tokens
        profession = nil, craft = nil, professionNames = {}, -- see professions.lua
        factions = {},       -- { { id, name, standing, lowest, highest, value, header, hidden } }
        group = {},          -- { { name, realm, leader, assistant } } with the player; empty when alone
        raid = false,
        bossFight = false, keystone = false, -- running

        quests = {},         -- quest id = { title, level, objectives = { { text, finished } }, complete, xp }
        questLog = {},       -- in log order: quest ids, and texts for headers
        completedQuests = {},-- quest id = true
        watchedQuests = {},  -- quest ids
    }
end

-- The link of an item; `enchant` is the id of its enchantment.
function World.link(id, enchant, name)
    return ("|cffffffff|Hitem:%d:%s::::::|h[%s]|h|r"):format(id, enchant or "", name or "Item " .. id)
end

return World
