local Game = require "game"

local PARTS = 6 -- so many of the game's functions fail at the same time; each has its turn

local function guid(kind, id) return ("%s-0-3783-1-43-%d-0000000001"):format(kind, id) end

local plainEvents = [[
    PLAYER_LOGIN PLAYER_TARGET_CHANGED UPDATE_MOUSEOVER_UNIT LOOT_READY LOOT_OPENED QUEST_DETAIL
    QUEST_COMPLETE QUEST_LOG_UPDATE GOSSIP_SHOW TRAINER_SHOW MERCHANT_SHOW TRADE_SKILL_SHOW CRAFT_SHOW
    MAIL_INBOX_UPDATE GUILDBANKBAGSLOTS_CHANGED AUCTION_HOUSE_SHOW AUCTION_ITEM_LIST_UPDATE
    AUCTION_HOUSE_BROWSE_RESULTS_UPDATED INSPECT_READY COMBAT_LOG_EVENT_UNFILTERED UPDATE_FACTION
    PLAYER_EQUIPMENT_CHANGED ZONE_CHANGED_NEW_AREA HEARTHSTONE_BOUND TAXIMAP_OPENED]]
local otherEvents = {
    { "QUEST_ACCEPTED", 1, 6 }, { "QUEST_TURNED_IN", 6, 170, 25 }, { "START_LOOT_ROLL", 774 },
    { "UNIT_SPELLCAST_SENT", "player", "Peacebloom" }, { "UNIT_SPELLCAST_SUCCEEDED", "player", "C", 17187 },
    { "PLAYER_LEVEL_UP", 11 },
}
local commands = { "/tc", "/tc modules", "/tc codex", "/tc sync", "/tc guide", "/tc armory", "/twlc" }

local function newGame()
    local game = Game.new()
    local world = game.world
    world.items[774] = { name = "Malachite", quality = 4, icon = 134103, tooltip = { "Gem" } }
    world.spells[6673] = { name = "Battle Shout", icon = 132333 }
    world.spellBook = { 6673 }
    world.quests[6] = { title = "Meat", objectives = { { text = "Meat: 1/4" } } }
    world.questLog = { "Durotar", 6 }
    world.questDialog = { id = 6, title = "Meat", reward = { 774 } }
    world.units.target = { name = "Mottled Boar", guid = guid("Creature", 3098), level = 2, dead = true }
    world.units.npc = { name = "Grimtak", guid = guid("Creature", 3881), level = 11 }
    world.loot = { { item = 774, from = { world.units.target.guid } } }
    world.merchant = { { item = 774, price = 5, costs = { { item = 774, quantity = 1 } } } }
    world.trainer = { { name = "Battle Shout", cost = 10 } }
    world.profession = { name = "Cooking", recipes = {
        { name = "Stew", spell = 5, item = 774, cooldown = 9999, reagents = { { item = 774, count = 1 } } },
    } }
    world.craft, world.mail, world.auctions = world.profession, { { 774 } }, { 774 }
    world.combatLogEntry = { 0, "SPELL_DAMAGE", false, guid("Creature", 9), "Boar", 0, 0, "", "", 0, 0, 6673 }
    return game
end

-- The functions that return data of the world. Frames, timers and clocks never fail, because the add-ons
-- could not run without them.
local function worldFunctions(game)
    local names, ground = {}, { CreateFrame = true, GetTime = true }
    for name, value in pairs(game.env) do
        if type(value) == "function" and name:match("^%u") and not ground[name] then
            names[#names + 1] = name
        end
        if type(value) == "table" and name:match("^C_") and name ~= "C_Timer" then
            for member in pairs(value) do names[#names + 1] = name .. "." .. member end
        end
    end
    table.sort(names)
    return names
end

test("whatever fails in the game, the player sees no error", function()
    for interface in pairs(Game.clients) do
        for part = 1, PARTS do
            local game = newGame():login(interface)
            for index, name in ipairs(worldFunctions(game)) do
                if index % PARTS + 1 == part then game:fail(name) end
            end
            for event in plainEvents:gmatch("%S+") do
                if game:hasEvent(event) then game:fire(event) end
            end
            for _, event in ipairs(otherEvents) do game:fire(unpack(event)) end
            game:advance(8)
            for _, command in ipairs(commands) do game:type(command) end
            game:logout()
        end
    end
end)
