local Game = require "game"

local function guid(kind, id, spawn) return ("%s-0-3783-1-43-%d-%010X"):format(kind, id, spawn or 1) end

local function codex(game) return game:logout().TallowickCompanionDB.codex end

-- Starts a game in which everything was recorded once. The target is a boar.
local function play(interface)
    local game = Game.new()
    game.world.items[769] = { name = "Chunk of Boar Meat", icon = 133970, tooltip = { "Crafting Reagent" } }
    game.world.items[774] = { name = "Malachite", icon = 134103, tooltip = { "Gem" } }
    game.world.units.target = {
        name = "Elder Mottled Boar", guid = guid("Creature", 3100), level = 8, health = 176,
        creatureType = "Beast", reaction = 4,
    }
    return game:login(interface)
end

test("a creature is recorded with its traits and place on every client", function()
    for interface in pairs(Game.clients) do
        local game = play(interface)
        game.world.x, game.world.y = 0.4125, 0.6374
        game:fire("PLAYER_TARGET_CHANGED")
        local store = codex(game)
        local health = not game.client.secrets and 176 or nil
        same({ id = 3100, name = "Elder Mottled Boar", kills = 0, drops = {}, vendor = {}, minL = 8, maxL = 8,
            rank = 0, ctype = "Beast", maxHp = health, fac = "Neutral", zone = "Durotar", x = 41.3, y = 63.7,
            spawns = { ["Durotar:83:127"] = { zone = "Durotar", x = 41.3, y = 63.7, c = 1 } },
            ts = store.updatedAt }, store.npcs["3100"], interface)
        local realm = game.client.twoNames and "PvP" or "Everlook"
        same({ flavor = game.env.TallowickCompanionCore.getFlavor(), toc = interface, realm = realm },
            pick(store, "flavor toc realm"))
    end
end)

test("settings from another game bring nothing that was recorded there", function()
    local era = play(11509)
    era:fire("PLAYER_TARGET_CHANGED")
    era:advance(5)
    local origin = codex(era).origin
    same(origin, codex(era:login()).origin)

    local function take(from, interface)
        local game = Game.new()
        game.savedVariables.TallowickCompanion = from.savedVariables.TallowickCompanion
        game:login(interface):advance(5)
        local saved, names = game:logout().TallowickCompanionDB, {}
        for key in pairs(saved.characters) do names[#names + 1] = key end
        return game, saved.codex, names
    end
    local forever, records, names = take(era, 16001)
    same({ {}, false, { "PvP - Thrall Storm" } }, { records.npcs, records.origin == origin, names })
    names = select(3, take(forever, 11509))
    same({ "Everlook - Thrall" }, names)
    -- When a client moves on to the next expansion, its records stay.
    same(origin, select(2, take(era, 20506)).origin)
end)

-- Adds creatures to the present store. All of their drops are different.
local function fillStore(game, first, last)
    local npcs = game.env.TallowickCompanionDB.codex.npcs
    for id = first, last do
        local npc = { id = id, name = "Creature " .. id, ts = id, drops = {} }
        for drop = id * 100, id * 100 + 99 do npc.drops[tostring(drop)] = drop end
        npcs[tostring(id)] = npc
    end
end

test("games that share their settings keep what each has recorded, as long as there is room", function()
    local ERA, ANNIVERSARY = 11509, 20506
    local game = Game.new()
    local function enter(interface)
        game.world.player.guid = "Player-" .. interface .. "-0000C0DE"
        game.world.player.name = "Thrall" .. interface
        game:login(interface):advance(5)
    end
    local function namesIn(characters)
        local names = {}
        for _, character in pairs(characters) do names[#names + 1] = character.name end
        return names
    end
    enter(ERA)
    fillStore(game, 1, 700)
    local origin = codex(game).origin
    enter(ANNIVERSARY)
    local saved = game:logout().TallowickCompanionDB
    same({ nil, { "Thrall20506" } }, { next(saved.codex.npcs), namesIn(saved.characters) })
    local era = saved.elsewhere.classic_era
    same({ origin, "Creature 700", { "Thrall11509" } },
        { era.codex.origin, era.codex.npcs["700"].name, namesIn(era.characters) })
    enter(ERA)
    same(origin, codex(game).origin)

    enter(ANNIVERSARY)
    fillStore(game, 701, 1400)
    saved = game:logout().TallowickCompanionDB
    same({ nil, true }, { saved.elsewhere.classic_era.codex, saved.codex.npcs["701"] ~= nil })
end)

test("what an older companion has recorded is mended when it is seen again", function()
    local game = Game.new()
    game.world.items[1168] = { name = "Skullflame Shield", icon = 3, equipLoc = "INVTYPE_SHIELD",
        tooltip = { "40 Block" } }
    game.world.bags[0] = { 1168 }
    game.world.questDialog = { id = 788, title = "Cutting Teeth", text = "Well met!" }
    game:login():advance(5)
    game:fire("QUEST_DETAIL")
    game:logout()
    local saved = game.savedVariables
    saved.TallowickCompanion = saved.TallowickCompanion:gsub("40 Block", "%0 Block")
        :gsub("Well met", "%0, Thrall"):gsub("textsSince", "x")
    game:login():advance(5)
    game:fire("QUEST_TURNED_IN", 788, 10, 10)
    local store = codex(game)
    same({ { "40 Block" }, "Well met, <name>!" }, { store.items["1168"].lines, store.quests["788"].desc })
end)

test("what is played later looks newer, also when the clock has gone back", function()
    local game = play()
    game:fire("PLAYER_TARGET_CHANGED")
    game:advance(20)
    local before = codex(game).npcs["3100"].ts
    game.startedAt = game.startedAt - 7200
    game:login():fire("PLAYER_TARGET_CHANGED")
    same(before + 1, codex(game).npcs["3100"].ts)
end)

test("spawn cells count sightings, and 64 of them are enough", function()
    local game = play(20506)
    local function see(x, y)
        game.world.x, game.world.y = x / 100, y / 100
        game:advance(16)
        game:fire("PLAYER_TARGET_CHANGED")
    end
    see(41.25, 63.74)
    see(41.4, 63.6)
    see(41.3, 63.8)
    for cell = 1, 70 do see(cell, 10) end
    local spawns, count = codex(game).npcs["3100"].spawns, 0
    for _ in pairs(spawns) do count = count + 1 end
    same({ 2, 1, 64 }, { spawns["Durotar:83:127"].c, spawns["Durotar:83:128"].c, count })
end)

test("a creature's subtitle is read from its own tooltip", function()
    local game = play(11509)
    local tooltip = game.env.GameTooltip
    game.world.units.mouseover = { name = "Zlagk", guid = guid("Creature", 5878) }
    local function hover(...)
        tooltip:ClearLines()
        for _, line in ipairs { ... } do tooltip:AddLine(line) end
        game:fire("UPDATE_MOUSEOVER_UNIT")
        game:advance(16)
        return game.env.TallowickCompanionDB.codex.npcs["5878"].sub
    end
    same(nil, hover("Linen Cloth", "Crafting Reagent"))
    same(nil, hover("Zlagk", "Level 7 Humanoid"))
    same(nil, hover("Zlagk", "Thrall's Pet"))
    same("Butcher's Assistant", hover("Zlagk", "|cffffffffButcher's Assistant|r", "Level 7 Humanoid"))
end)

test("owners that an older companion took for subtitles are forgotten, in every language", function()
    local game = play()
    game.locale = "ruRU"
    game.savedVariables.TallowickCompanion = [[TallowickCompanionDB = { codex = { npcs = {
        ["1"] = { id = 1, name = "A", sub = "Спутник Зугрима" },
        ["2"] = { id = 2, name = "B", sub = "Мясник" } }, toc = 11509 } }]]
    game:login(11509):fire("PLAYER_TARGET_CHANGED")
    local npcs = codex(game).npcs
    same({ nil, "Мясник" }, { npcs["1"].sub, npcs["2"].sub })
end)

test("a boss raises only the highest level", function()
    local game = play()
    game:fire("PLAYER_TARGET_CHANGED")
    game:advance(16)
    game.world.units.target.level = -1
    game.world.units.target.classification = "worldboss"
    game:fire("PLAYER_TARGET_CHANGED")
    same({ minL = 8, maxL = 63, rank = 3 }, pick(codex(game).npcs["3100"], "minL maxL rank"))
end)

test("a corpse counts once, and a slot that several have filled for each of them", function()
    local game = play(20506)
    local first, second = guid("Creature", 3100, 1), guid("Creature", 3100, 2)
    local third, fourth = guid("Creature", 3100, 3), guid("Creature", 3100, 4)
    game.world.quests[6] = { title = "Meat", objectives = { { text = "Elder Mottled Boar slain: 0/10" } } }
    game.world.questLog = { "Durotar", 6 }
    game.world.items[5052] = { name = "Quest Tusk", class = 12 }
    game.world.units.target.dead = true
    game.world.loot = {
        { item = 769, from = { first, second } }, { item = 5052, from = { first } },
        { from = { first, second, third, fourth } },
    }
    game:fire("PLAYER_TARGET_CHANGED")
    for _ = 1, 2 do
        game:fire("LOOT_READY")
        game:fire("LOOT_OPENED")
    end
    same({ kills = 4, qKills = 4, drops = { ["769"] = 2, ["5052"] = 1 }, qDrops = { ["5052"] = 1 } },
        pick(codex(game).npcs["3100"], "kills qKills drops qDrops"))
end)

test("clients that do not tell the source of loot credit the dead target", function()
    local game = play(11509)
    game.world.units.target.dead = true
    game.world.loot = { { item = 769 }, {} }
    game:fire("LOOT_READY")
    game:fire("LOOT_OPENED")
    same({ kills = 1, drops = { ["769"] = 1 } }, pick(codex(game).npcs["3100"], "kills drops"))
end)

test("a picked pocket is no kill, and the corpse counts later", function()
    for interface in pairs(Game.clients) do
        local game = play(interface)
        local boar = game.world.units.target
        for _, slot in ipairs { { item = 774 }, { item = 769 } } do
            slot.from = { boar.guid }
            game.world.loot = { slot }
            game:fire("LOOT_READY")
            game:fire("LOOT_OPENED")
            game:fire("LOOT_CLOSED")
            boar.dead = true
        end
        same({ kills = 1, drops = { ["769"] = 1 } }, pick(codex(game).npcs["3100"], "kills drops"), interface)
    end
end)

test("what a herb holds is not the loot of the corpse beside it", function()
    local game = play(11509)
    game.world.units.target.dead = true
    local function gather(ending)
        game:fire("UNIT_SPELLCAST_SENT", "player", "Peacebloom", "Cast-1", 2366)
        if ending then game:fire(ending, "player", "Cast-1", 2366) end
        game.world.loot = { { item = 774 } }
        game:fire("LOOT_READY")
        game:fire("LOOT_OPENED")
        game:fire("LOOT_CLOSED")
    end
    gather()
    game:advance(3)
    gather()
    gather("UNIT_SPELLCAST_INTERRUPTED")
    local store = codex(game)
    same({ opens = 2, drops = { ["774"] = 2 } }, pick(store.objects["n:peacebloom"], "opens drops"))
    same({ kills = 1, drops = { ["774"] = 1 } }, pick(store.npcs["3100"], "kills drops"))
end)

test("what an opened item holds is no creature's loot", function()
    local game = play(20506)
    local boar = game.world.units.target
    boar.dead = true
    for _, slot in ipairs { { item = 774, from = { "Item-4440-0-4000000012345678" } },
        { item = 769, from = { boar.guid } } } do
        game.world.loot = { slot }
        game:fire("LOOT_READY")
    end
    same({ kills = 1, drops = { ["769"] = 1 } }, pick(codex(game).npcs["3100"], "kills drops"))
end)

test("herbs and chests are named by the player's cast", function()
    local game = play(20506)
    for _, target in ipairs { "Peacebloom", "Thrall", "Unknown", "Elder Mottled Boar" } do
        game:fire("UNIT_SPELLCAST_SENT", "player", target, "Cast-1", 2366)
    end
    game.world.spells[78] = { name = "Heroic Strike" }
    for _, link in ipairs { "spell:78", "item:769" } do
        game.env.GameTooltip:SetHyperlink(link)
        game.env.GameTooltip:Show()
        game.env.GameTooltip:Hide()
    end
    game.world.loot = { { item = 774, from = { guid("GameObject", 1618) } } }
    game:fire("LOOT_READY")
    game:fire("LOOT_OPENED")
    local objects = codex(game).objects
    local spawns = { ["Durotar:100:80"] = { zone = "Durotar", x = 50, y = 40, c = 1 } }
    same({ id = 0, name = "Peacebloom", spawns = spawns }, pick(objects["n:peacebloom"], "id name spawns"))
    same({}, { objects["n:thrall"], objects["n:unknown"], objects["n:elder mottled boar"] })
    same({ id = 1618, name = "Peacebloom", opens = 1, drops = { ["774"] = 1 }, spawns = spawns },
        pick(objects["1618"], "id name opens drops spawns"))
end)

test("items in combat wait for their tooltip", function()
    for _, interface in ipairs { 11509, 16001 } do
        local game = play(interface)
        game.world.loot = { { item = 769, from = { guid("Creature", 3100) } } }
        game.world.combat = true
        game:fire("LOOT_READY")
        same(nil, game.env.TallowickCompanionDB.codex.items["769"].lines)
        game:advance(5)
        game.world.combat = false
        game:advance(5)
        same({ "Crafting Reagent" }, codex(game).items["769"].lines)
    end
end)

test("an item whose tooltip is only its name is recorded once, after it was loaded", function()
    for interface in pairs(Game.clients) do
        local game = play(interface)
        local function sweep()
            game:advance(15)
            game:fire("BAG_UPDATE_DELAYED")
            game:advance(5)
            return pick(game.env.TallowickCompanionDB.codex.items["6265"], "lines ts")
        end
        local item = { name = "Soul Shard", icon = 134075, tooltip = { game.env.RETRIEVING_ITEM_INFO } }
        game.world.items[6265], game.world.bags[0] = item, { 6265 }
        same(nil, sweep().lines, interface)
        item.tooltip = nil
        local first = sweep()
        same({}, first.lines, interface)
        same(first, sweep(), interface)
    end
end)

test("the desktop's request queue is looked up, three attempts an item", function()
    local queue = "TallowickCodexQueue = { flavor = %q, count = 3, itemIds = { 774, 9000, 5000000 } }"
    local cases = { { "", true }, { "classic_era", true }, { "classic", false } }
    for _, case in ipairs(cases) do
        local game = Game.new()
        game.world.items[774] = { name = "Malachite", icon = 134103, tooltip = { "Gem" } }
        game.files["TallowickCompanion_Codex/TallowickCodexQueue.lua"] = queue:format(case[1])
        game:login(11509):advance(60)
        same(case[2], codex(game).items["774"] ~= nil, case[1])
        same(case[2] and { 9000, 9000 } or {}, game.world.requestedItems, case[1])
    end
end)

test("an item that the client loads late is recorded then", function()
    local game = play(16001)
    game.world.items[4306] = { name = "Silk Cloth", icon = 132905, tooltip = { "Cloth" }, unknown = true }
    game.world.bags[0] = { 4306 }
    game:advance(5)
    game.world.items[4306].unknown = nil
    game:fire("ITEM_DATA_LOAD_RESULT", 4306, true)
    same("Silk Cloth", codex(game).items["4306"].name)
end)

test("what is under the mouse is recorded on every client that shows it", function()
    for interface in pairs(Game.clients) do
        local game = play(interface)
        if game.tooltipPostCall then
            game.tooltipPostCall(nil, { id = 769 })
        else
            game.env.GameTooltip:SetHyperlink("item:769")
            game.env.GameTooltip:Hide()
            game.env.GameTooltip.link = nil
            game.env.GameTooltip:ClearLines()
            game.env.GameTooltip:AddLine("Battered Chest")
            game.env.GameTooltip:Show()
            game.world.loot = { { item = 774, from = { guid("GameObject", 2843) } } }
            game:fire("LOOT_READY")
        end
        local store = codex(game)
        local item, chest = store.items["769"] or {}, store.objects["2843"] or {}
        same({ "Chunk of Boar Meat", not game.tooltipPostCall and "Battered Chest" or nil },
            { item.name, chest.name }, interface)
    end
end)

test("an item under the mouse is recorded, unless the client hides it or the player fights", function()
    local game = play(120107)
    game.tooltipPostCall(nil, game:secret "table")
    game.tooltipPostCall(nil, { id = game:secret "number" })
    game.tooltipPostCall(nil, { id = 769 })
    game.world.combat = true
    game.tooltipPostCall(nil, { id = 774 })
    local items = codex(game).items
    same({ "Chunk of Boar Meat", nil }, { items["769"].name, items["774"] })
end)

test("a merchant's prices are those of one piece on every client", function()
    for interface in pairs(Game.clients) do
        local game = play(interface)
        game.world.units.npc = { name = "Zlagk", guid = guid("Creature", 5878) }
        game.world.merchant = { { item = 769, price = 12, stack = 5 },
            { item = 774, costs = { { item = 769, quantity = 20 } } } }
        game:fire("MERCHANT_SHOW")
        same({ vendor = { ["769"] = 2, ["774"] = 0 }, currencyCosts = { ["774"] = { ["769"] = 20 } } },
            pick(codex(game).npcs["5878"], "vendor currencyCosts"), interface)

        -- The merchant on the player's own mammoth must not be recorded as the target or as anybody else.
        game = play(interface)
        game.world.units.npc = { name = "Mojo", guid = guid("Vehicle", 32642), owner = game.world.player }
        game.world.merchant = { { item = 769, price = 12 } }
        game:fire("PLAYER_TARGET_CHANGED")
        game:fire("MERCHANT_SHOW")
        same({}, codex(game).npcs["3100"].vendor, interface)
    end
end)

test("a trainer teaches the ranks that the player does not know", function()
    for interface in pairs(Game.clients) do
        local game = play(interface)
        game.world.units.npc = { name = "Pyrel", guid = guid("Creature", 331) }
        for rank, id in ipairs { 133, 143, 145, 3140, 8400 } do
            game.world.spells[id] = { name = "Fireball", rank = "Rank " .. rank, icon = 135812 }
        end
        game.world.spellBook = { 133, 143, 145 }
        game.world.trainer = { { name = "Fire", kind = "header" },
            { name = "Fireball", cost = 900, spell = 3140 },
            { name = "Fireball", cost = 2500, spell = 8400, kind = "unavailable" } }
        game:fire("TRAINER_SHOW")
        same({ ["3140"] = 900, ["8400"] = 2500 }, codex(game).npcs["331"].teaches, interface)
    end
end)

test("a trainer's costs replace an unknown one and stay", function()
    local game = play()
    game.world.units.npc = { name = "Frang", guid = guid("Creature", 3153) }
    game.world.spells[6673] = { name = "Battle Shout", icon = 132333, rank = "Rank 1",
        tooltip = { { left = "10 Rage", right = "20 yd range" }, "Instant cast", "The warrior shouts." } }
    for _, cost in ipairs { 0, 100, 0 } do
        game.world.trainer = { { name = "Warrior", kind = "header" },
            { name = "Battle Shout", cost = cost, spell = 6673 } }
        game:fire("TRAINER_SHOW")
    end
    local store = codex(game)
    same({ ["6673"] = 100 }, store.npcs["3153"].teaches)
    same({ cost = "10 Rage", range = "20 yd range", cast = "Instant cast", cd = "" },
        pick(store.spells["6673"], "cost range cast cd"))
end)

test("recipes keep their product and reagents on every client", function()
    for interface in pairs(Game.clients) do
        local game = play(interface)
        game.world.profession = { name = "Cooking", recipes = {
            { name = "Meat", spell = 1, kind = "header", unlearned = true },
            { name = "Roasted Boar Meat", spell = 2540, item = 774, most = 4,
                reagents = { { item = 769, count = 2 } } },
        } }
        game:fire("TRADE_SKILL_SHOW")
        local recipes = codex(game).recipes
        same({ ["2540"] = { id = 2540, name = "Roasted Boar Meat", prof = "Cooking", outId = 774, outCnt = 2,
            reagents = { ["769"] = 2 }, ts = recipes["2540"].ts } }, recipes, interface)
    end
end)

test("a long list of recipes is read in steps", function()
    local game = play(120107)
    local recipes = {}
    for id = 1, 120 do recipes[id] = { name = "Recipe " .. id, spell = id, item = 774 } end
    game.world.profession = { name = "Cooking", recipes = recipes }
    game:fire("TRADE_SKILL_LIST_UPDATE")
    local function count()
        local known = 0
        for _ in pairs(game.env.TallowickCompanionDB.codex.recipes) do known = known + 1 end
        return known
    end
    same(50, count())
    game:advance(2)
    same(120, count())
end)

test("the window of enchanters tells no product", function()
    local game = play()
    game.world.craft = { name = "Enchanting", recipes = { { name = "Enchant Bracer", spell = 7418 } } }
    game:fire("CRAFT_SHOW")
    local recipe = codex(game).recipes["7418"]
    same({ id = 7418, name = "Enchant Bracer", prof = "Enchanting", outId = 0, outCnt = 1,
        reagents = {}, ts = recipe.ts }, recipe)
end)

test("a recipe is read again until the client knows all its parts", function()
    local game = play()
    local roast = { name = "Roast", spell = 1, item = 774, reagents = { { item = 769, count = 2 } } }
    local stew = { name = "Stew", spell = 2, item = 774, reagents = { { count = 1 } } }
    game.world.profession = { name = "Cooking", recipes = { roast, stew } }
    game:fire("TRADE_SKILL_SHOW")
    local known = game:time()
    stew.reagents[1].item = 769
    game:advance(10)
    game:fire("TRADE_SKILL_UPDATE")
    local recipes = codex(game).recipes
    same({ known, { ["769"] = 1 } }, { recipes["1"].ts, recipes["2"].reagents })
end)

test("a quest knows who gives it, who takes it, and what it pays", function()
    local game = play(16001)
    local world = game.world
    world.units.questnpc = { name = "Gornek", guid = guid("Creature", 3143) }
    world.questDialog = { id = 788, title = "Cutting Teeth", objectives = ("é"):rep(300), reward = { 774 } }
    game:fire("QUEST_DETAIL")
    game:fire("QUEST_ACCEPTED", 788)
    world.units.questnpc = { name = "Chest", guid = guid("GameObject", 55) }
    game:fire("QUEST_COMPLETE")
    game:fire("QUEST_TURNED_IN", 788, 170, 25)
    local quest = codex(game).quests["788"]
    same({ startNpcId = 3143, startNpc = "Gornek", endObjectId = 55, xp = 170, money = 25,
        rewards = { 774 }, x = 50 }, pick(quest, "startNpcId startNpc endObjectId xp money rewards x"))
    same(("é"):rep(250), quest.obj)
    world.questDialog.objectives = "x" .. ("é"):rep(300)
    game:login(16001)
    game:fire("QUEST_DETAIL")
    same("x" .. ("é"):rep(249), codex(game).quests["788"].obj)
end)

test("the texts of the quest that was offered last are not those of the next one to be completed", function()
    local game = play()
    local dialog = { id = 788, title = "Cutting Teeth", objectives = "Kill 10 boars.", text = "Go hunting!" }
    game.world.questDialog = dialog
    game:fire("QUEST_DETAIL")
    dialog.id, dialog.title = 789, "Sting of the Scorpid"
    game:fire("QUEST_PROGRESS")
    game:fire("QUEST_COMPLETE")
    dialog.id, dialog.objectives, dialog.text = 790, "Find Sarkoth.", ""
    game:fire("QUEST_COMPLETE")
    local quests = codex(game).quests
    same({ name = "Sting of the Scorpid" }, pick(quests["789"], "name obj desc"))
    same({ "Kill 10 boars.", "Go hunting!", "Find Sarkoth." },
        { quests["788"].obj, quests["788"].desc, quests["790"].obj })
end)

test("a quest's text stays, and nobody's progress is in it", function()
    for interface in pairs(Game.clients) do
        local game = play(interface)
        game.world.quests[788] = { title = "Teeth", objectives = { { text = "Mottled Boar slain: 3/10" } } }
        game.world.quests[789] = { title = "Sting", objectives = { { text = "4/8 Scorpid Tail" } } }
        game.world.questLog = { "Durotar", 788, 789 }
        game.world.questDialog = { id = 788, title = "Cutting Teeth", objectives = "Kill 10 Mottled Boars." }
        game:fire("QUEST_DETAIL")
        game:advance(10)
        game:fire("QUEST_LOG_UPDATE")
        local quests = codex(game).quests
        same({ "Kill 10 Mottled Boars.", "8 Scorpid Tail" }, { quests["788"].obj, quests["789"].obj },
            interface)
    end
end)

test("a quest from a poster has no creature as its giver", function()
    local game = play(11509)
    game.world.units.questnpc = { name = "Wanted Poster", guid = guid("GameObject", 55) }
    game.world.questDialog = { id = 176, title = "Wanted" }
    game:fire("QUEST_DETAIL")
    game.world.units.questnpc = nil
    game:fire("QUEST_ACCEPTED", 1, 176)
    same({ startObjectId = 55 }, pick(codex(game).quests["176"], "startObjectId startNpcId startNpc"))
end)

test("the completed quests only grow, and are looked up", function()
    local game = Game.new()
    game.world.quests[788] = { title = "Cutting Teeth", objectives = { { text = "Boars slain: 10/10" } } }
    game.world.completedQuests = { [788] = true, [4402] = true }
    game:login():advance(10)
    game.world.completedQuests = { [12] = true }
    game:fire("QUEST_TURNED_IN", 12)
    game:advance(3)
    local saved = game:logout().TallowickCompanionDB
    local quests = saved.characters[game:characterKey()].quests
    same({ "12,788,4402", 3 }, { quests.completedCsv, quests.completedCount })
    same("Boars slain: 10", saved.codex.quests["788"].obj)
end)

test("the log, the spell book and the zone map are swept", function()
    for _, interface in ipairs { 11509, 120107 } do
        local game = Game.new()
        local world = game.world
        world.quests[6] = { title = "Meat", level = 4, objectives = { { text = "Meat: 1/4" } } }
        world.questLog = { "Razor Hill", 6 }
        world.spells[78] = { name = "Heroic Strike", icon = 132282, rank = "Rank 1" }
        world.spells[10] = { name = "Blizzard", icon = 135857 }
        world.spellBook = { { flyout = 10 }, 78 }
        world.maps[1411].layers = { { layerWidth = 1002, layerHeight = 668, tileWidth = 256 } }
        world.maps[1411].textures = { 271443, 0, 271445 }
        game:login(interface):advance(5)
        local store = codex(game)
        same({ name = "Meat", qlvl = 4, zone = "Razor Hill" }, pick(store.quests["6"], "name qlvl zone"))
        same({ name = "Heroic Strike", rank = "Rank 1", cls = "Warrior" },
            pick(store.spells["78"], "name rank cls"))
        same(nil, store.spells["10"])
        same({ zone = "Durotar", lw = 1002, th = 256, tiles = { 271443, 0, 271445 } },
            pick(store.zoneMaps["1411"], "zone lw th tiles"))
        world.maps[1411].name = "듀로타"
        game:login():advance(5)
        same("듀로타", codex(game).zoneMaps["1411"].zone)
    end
end)

test("chat links and the combat log tell of items, spells and creatures", function()
    local game = play(20506)
    game.world.spells[3391] = { name = "Thrash", icon = 132152 }
    game:fire("CHAT_MSG_CHANNEL", "WTS " .. game.world.link(774) .. " |cff71d5ff|Hspell:3391|h[Thrash]|h|r")
    local thrasher = guid("Creature", 14123)
    game.world.combatLogEntry = { 0, "SPELL_CAST_SUCCESS", false, thrasher, "Steeljaw Snapper", 0, 0,
        "", "", 0, 0, 3391 }
    for _ = 1, 3 do game:fire("COMBAT_LOG_EVENT_UNFILTERED") end
    game:advance(2)
    local store = codex(game)
    same({ "Malachite", "Thrash" }, { store.items["774"].name, store.spells["3391"].name })
    same({ name = "Steeljaw Snapper", casts = { ["3391"] = 1 } }, pick(store.npcs["14123"], "name casts"))
end)

test("the spells of a crowd of players take no memory", function()
    local game, players = play(20506), {}
    local entry = { 0, "SPELL_CAST_SUCCESS", false, "", "Someone", 0, 0, "", "", 0, 0, 133 }
    game.world.combatLogEntry = entry
    for number = 1, 500 do players[number] = "Player-4440-" .. number end
    local _, bytes = game:cost(function()
        for _, player in ipairs(players) do
            entry[4] = player
            game:fire("COMBAT_LOG_EVENT_UNFILTERED")
        end
    end)
    assert(bytes < 10000, bytes .. " bytes")
end)

test("nothing is recorded while the module is switched off", function()
    local game = play()
    game:type("/tc disable codex")
    game:fire("PLAYER_TARGET_CHANGED")
    game:advance(20)
    same(nil, game:logout().TallowickCompanionDB.codex)
end)

test("a game function that fails costs only its own datum", function()
    local game = play()
    for _, name in ipairs { "UnitLevel", "UnitCreatureType", "C_Map.GetBestMapForUnit", "GetRealZoneText" } do
        game:fail(name)
    end
    game:fire("PLAYER_TARGET_CHANGED")
    same({ name = "Elder Mottled Boar", zone = "Durotar" },
        pick(codex(game).npcs["3100"], "name zone minL ctype x"))
end)

test("hidden values of restricted clients are never touched", function()
    for _, interface in ipairs { 16001, 120107 } do
        local game = play(interface)
        game.world.instance, game.world.keystone = "party", true
        game.world.loot = { { item = 769, from = { game:secret "Creature" } } }
        game:fire("PLAYER_TARGET_CHANGED")
        game:fire("LOOT_READY")
        game:advance(20)
        same({}, codex(game).npcs, interface)
    end
end)

test("a full table drops its oldest records in one go", function()
    local game = play()
    game:advance(5)
    local items = game.env.TallowickCompanionDB.codex.items
    for id = 10001, 40250 do items[tostring(id)] = { id = id, ts = id } end
    game:login()
    game.world.mail = { { 774 } }
    local count, oldest = 0, math.huge
    game.savedVariables = {}
    game.env.TallowickCompanionDB.codex = { items = items }
    game:fire("MAIL_INBOX_UPDATE")
    for _, item in pairs(items) do count, oldest = count + 1, math.min(oldest, item.ts) end
    same({ 30000, 10252 }, { count, oldest })
end)

test("a store that the game could not load again loses its oldest records", function()
    local game = play()
    game:advance(5)
    fillStore(game, 1, 1400)
    game:type("/tc disable codex")
    local kept = codex(game).npcs
    same({ nil, true }, { kept["1"], kept["1400"] ~= nil })
    game:login()
    same("Creature 1400", game.env.TallowickCompanionDB.codex.npcs["1400"].name)
    -- There is room again for items from the chat.
    game:type("/tc enable codex")
    game:fire("CHAT_MSG_GUILD", "|cffffffff|Hitem:774|h[Malachite]|h|r")
    game:advance(5)
    same("Malachite", codex(game).items["774"].name)
end)

test("the manual scan reports what is saved", function()
    local game = play()
    game.world.auctions = {}
    game.env.TallowickCodexQueue = { itemIds = { 1, 2, 3 } }
    game:type("/tc codex")
    same({
        "|cFFD4A853Tallowick Codex (classic_era):|r 0 items, 0 quests (0 completed on char), 0 NPCs, "
            .. "0 objects, 0 spells, 0 recipes saved locally.",
        "|cFFD4A853Tallowick Codex:|r Back-scanning 3 AH/market items & 0 completed quests in "
            .. "background out of combat (/reload when done to flush to disk).",
    }, game.printed)
end)

test("in a quest's text placeholders stand for its reader", function()
    local cases = {
        { "Thrall", "Death Knight", "Orc", "Hail, Thrall! Death knight, the orc warlord waits. Go, bold orc!",
            "Hail, <name>! <class>, the orc warlord waits. Go, bold <race>!" },
        { "Thrall", "Hunter", "Undead", "Grom, an undead, fell to a hunter. Hunters? Undead?\n\nHunter!",
            "Grom, an undead, fell to a hunter. Hunters? <race>?\n\n<class>!" },
        { "Jaina", "Guerrier", "Humain", "Bien, jeune guerrier\194\160! Ce mage humain… humain, va.",
            "Bien, jeune <class>\194\160! Ce mage humain… <race>, va." },
        { "Тралл", "Воин", "Орк", "Жду Тралла. Юный воин, орк, здесь орк Гром.",
            "Жду <name>. Юный <class>, <race>, здесь орк Гром." },
        { "Джайна", "Маг", "Человек", "Жду Джайну. Без Джайны, с Джайной. Джайнский дворец.",
            "Жду <name>. Без <name>, с <name>. Джайнский дворец." },
        { "Ал", "Маг", "Гном", "Альянс ждет Ала, а не Аллерию.", "Альянс ждет <name>, а не Аллерию." },
        { "쓰랄", "전사", "오크", "쓰랄님, 전사여! 오크 족장이 기다린다.", "<name>님, <class>여! 오크 족장이 기다린다." },
        { "Thrall", "전사", "오크", "환영하오, Thrall님. 용감한Thrall!", "환영하오, <name>님. 용감한<name>!" },
        { "萨尔", "战士", "兽人", "你好，兽人。萨尔，兽人酋长在等你，战士！",
            "你好，<race>。<name>，兽人酋长在等你，<class>！" },
        { "An", "Mage", "Gnome", "Ancient mage, An-gnome.", "Ancient <class>, <name>-<race>." },
    }
    for id, case in ipairs(cases) do
        local game = play()
        local player = game.world.player
        player.name, player.class, player.race = case[1], case[2], case[3]
        game.world.questDialog = { id = id, title = "Quest", text = case[4] }
        game:fire("QUEST_DETAIL")
        same(case[5], codex(game).quests[tostring(id)].desc)
    end
end)

test("a quest that comes from an item or another player has no giver", function()
    for interface in pairs(Game.clients) do
        local game = play(interface)
        game.world.units.target.dead = true
        game.world.questDialog = { id = 4881, title = "Assassination Plot" }
        game:fire("QUEST_DETAIL")
        game:fire("QUEST_ACCEPTED", 4881)
        -- Another player shares a quest while the player looks at a merchant's goods.
        game.world.units.questnpc = { name = "Zugrim", guid = "Player-70-00000007", isPlayer = true }
        game.world.units.npc = { name = "Grimtak", guid = guid("Creature", 3881) }
        game.world.questDialog = { id = 788, title = "Cutting Teeth" }
        game:fire("QUEST_DETAIL")
        game:fire("QUEST_ACCEPTED", 788)
        game:fire("QUEST_TURNED_IN", 788, 10, 10)
        local quests = codex(game).quests
        for _, id in ipairs { "4881", "788" } do
            same({}, pick(quests[id], "startNpcId startNpc startObjectId endNpcId endObjectId"), interface)
        end
    end
end)

test("while a chest opens, the mouse may pass anything", function()
    local game = play(11509)
    local function hover(text, owner)
        local tooltip = game.env.GameTooltip
        tooltip:Hide()
        tooltip:SetOwner(owner)
        tooltip:ClearLines()
        tooltip:AddLine(text)
        tooltip:Show()
    end
    local function loot(id)
        game.world.loot = { { item = 774, from = { guid("GameObject", id) } } }
        game:fire("LOOT_READY")
        game:fire("LOOT_CLOSED")
    end
    hover("Battered Chest", game.env.UIParent)
    hover("Game Menu (Escape)", game.env.TallowickMinimapButton)
    game:fire("UNIT_SPELLCAST_SENT", "player", nil, "Cast-1", 3365)
    hover("Peacebloom", game.env.UIParent)
    loot(2843)
    game:advance(13)
    hover("Corpse of Jaina", game.env.UIParent)
    loot(2844)
    local objects = codex(game).objects
    same({ "Battered Chest", "" }, { objects["2843"].name, objects["2844"].name })
end)

test("the back-scan stops where there is no room for more", function()
    local game = play()
    game:advance(5)
    local items, auctions = game.env.TallowickCompanionDB.codex.items, {}
    for id = 10001, 39990 do
        items[tostring(id)] = { id = id, name = "Item", icon = "1", lines = { "" }, ts = id }
    end
    for id = 50001, 50100 do
        game.world.items[id] = { name = "New " .. id, icon = 1, tooltip = { "Gem" } }
        auctions[tostring(id)] = {}
    end
    game:logout()
    game:login()
    rawset(game.env, "Auctionator", { Database = { db = auctions } })
    game:advance(60)
    local count = 0
    for _ in pairs(codex(game).items) do count = count + 1 end
    same(30000, count)
end)
