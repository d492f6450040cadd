local Game = require "game"

local function armory(game)
    return game:logout().TallowickCompanionDB.characters[game:characterKey()].armory
end

test("reputations are listed once, hidden ones too, and kept when none are found", function()
    for _, interface in ipairs { 11509, 120107 } do
        local game = Game.new()
        local function faction(id, name, standing, lowest, highest, value, hidden)
            return { id = id, name = name, standing = standing, lowest = lowest, highest = highest,
                value = value, hidden = hidden }
        end
        local thunderBluff = faction(81, "Thunder Bluff", 5, 3000, 9000, 4000)
        game.world.factions = {
            { id = 67, name = "Horde", header = true }, thunderBluff,
            faction(530, "Darkspear Trolls", 4, 0, 3000, 0, true),
            faction(21, "Booty Bay", 0, 0, 3000, 5, true),
            faction(59, "Thorium Brotherhood", 4, 0, 0, 0, true),
        }
        game:login(interface):advance(5)
        thunderBluff.value = 4500
        game:fire("UPDATE_FACTION")
        game:advance(5)
        game.world.factions = {}
        same({
            { name = "Thunder Bluff", factionId = 81, standingId = 5,
                barMin = 3000, barMax = 9000, barValue = 4500 },
            { name = "Darkspear Trolls", factionId = 530, standingId = 4,
                barMin = 0, barMax = 3000, barValue = 0 },
        }, armory(game).reputations, interface)
    end
end)

test("what fills the bar of a class of Retail has its name", function()
    for power, name in pairs { [0] = "Mana", "Rage", [8] = "Astral Power", [17] = "Fury" } do
        local game = Game.new()
        game.world.player.powerType = power
        game:login(120107):advance(5)
        same(name, armory(game).stats.powerType)
    end
end)

test("a burst of events is answered by one capture, and factions may come late", function()
    local game, captures = Game.new():login(11509), 0
    game:advance(5)
    rawset(game.env, "GetPVPRankProgress", function() captures = captures + 1 end)
    game.world.factions = { { id = 21, name = "Booty Bay", standing = 4, highest = 3000, hidden = true } }
    for _ = 1, 20 do game:fire("UPDATE_FACTION") end
    game:advance(10)
    same(1, captures)
    same("Booty Bay", armory(game).reputations[1].name)
end)

test("the PvP rank comes with its name, and a capture in combat changes nothing", function()
    local game = Game.new()
    game.world.player.pvpRank, game.world.player.pvpRankName = 7, "Sergeant"
    game:login()
    same({ rank = 3, rankName = "Sergeant", rankProgress = 0.25, lifetimeKills = 120, lifetimeHighestRank = 6,
        yesterdayKills = 3, yesterdayHonor = 45 }, armory(game).pvp)
    game.world.player.pvpRank = 0
    game.world.combat = true
    game:fire("PLAYER_PVP_RANK_CHANGED")
    same("Sergeant", armory(game).pvp.rankName)
    game.world.combat = false
    game:fire("PLAYER_PVP_RANK_CHANGED")
    same({ rank = 0, rankName = "" }, pick(armory(game).pvp, "rank rankName"))
end)

test("the highest rank is told on every client", function()
    for interface in pairs(Game.clients) do
        same(6, armory(Game.new():login(interface)).pvp.lifetimeHighestRank, interface)
    end
end)

test("newer clients list recipes that the player does not know", function()
    local game = Game.new():login(16001)
    game.world.profession = { name = "Cooking", rank = 75, recipes = {
        { name = "Herb Baked Egg", spell = 8604, item = 6888 },
        { name = "Feast", spell = 2, unlearned = true },
    } }
    game:fire("TRADE_SKILL_LIST_UPDATE")
    game:advance(2)
    local book = armory(game).recipes.Cooking
    same({ skill = 75, items = { { name = "Herb Baked Egg", itemId = 6888 } } }, pick(book, "skill items"))
end)

test("recipe books are replaced one at a time, and never by nothing", function()
    local game = Game.new():login()
    local function open(name, recipes)
        game.world.profession = { name = name, rank = 75, recipes = recipes }
        game:fire("TRADE_SKILL_SHOW")
    end
    open("Tailoring", { { name = "Cloth", kind = "header" }, { name = "Linen Bag", item = 4238 },
        { name = "LINEN BAG" } })
    open("Cooking", { { name = "Herb Baked Egg" } })
    open("Tailoring", { { name = "Cloth", kind = "header" } })
    game.world.craft = { name = "Enchanting", rank = 10, recipes = { { name = "Enchant Bracer" } } }
    game:fire("CRAFT_SHOW")
    local function book(skill, name, itemId)
        return { skill = skill, updatedAt = game:time(), language = "enUS",
            items = { { name = name, itemId = itemId } } }
    end
    same({ Tailoring = book(75, "Linen Bag", 4238), Cooking = book(75, "Herb Baked Egg", 0),
        Enchanting = book(10, "Enchant Bracer", 0) }, armory(game).recipes)

    -- Alchemy has the same name in German and French.
    open("Alchimie", { { name = "Heiltrank" } })
    game:logout()
    game.locale = "deDE"
    game:login()
    open("Alchimie", { { name = "Manatrank" } })
    same({ { name = "Manatrank", itemId = 0 } }, armory(game).recipes.Alchimie.items)
end)

test("professions and specializations have their English names in every language", function()
    for interface, specialization in pairs { [11509] = "Protection", [50504] = "Arms", [120107] = "Arms" } do
        local game = Game.new()
        game.locale = "deDE"
        local world, player = game.world, game.world.player
        player.talents = { { name = "Waffen", points = 1 }, { name = "Furor" },
            { name = "Schutz", points = 5 } }
        player.specialization, player.professions = "Waffen", { 1 }
        player.skills = { { name = "Schneiderei", rank = 300, max = 300, main = true } }
        local function open(recipe)
            world.profession = { name = "Schneiderei", rank = 300, recipes = { recipe } }
            game:login(interface):advance(5)
            game:fire(interface > 100000 and "TRADE_SKILL_LIST_UPDATE" or "TRADE_SKILL_SHOW")
            game:advance(2)
            return armory(game)
        end
        -- An older companion stored the profession's name in the player's language.
        same("Schneiderei", (next(open({ name = "Robe", spell = 1 }).recipes)), interface)
        world.professionNames = { [197] = "Schneiderei" }
        local known = open({ name = "Tasche", spell = 2 })
        same({ "Tailoring", specialization }, { known.professions[1].name, known.talents.specName },
            interface)
        same(2, #known.recipes.Tailoring.items, interface)
        same(nil, known.recipes.Schneiderei, interface)
    end
end)

test("somebody else's profession is looked at and forgotten", function()
    for interface in pairs(Game.clients) do
        local game = Game.new()
        game.world.items[4238] = { name = "Linen Bag" }
        game:login(interface):advance(5)
        local function open(recipe, rank, whose)
            game.world.profession = { name = "Tailoring", rank = rank, linkedBy = whose, recipes = {
                { name = recipe, spell = rank, item = 4238, cooldown = 7200 } } }
            game:fire("TRADE_SKILL_SHOW")
            game:advance(2)
        end
        open("Mooncloth", 300)
        open("Linen Bag", 75, "Jaina")
        local record = game:logout().TallowickCompanionDB.characters[game:characterKey()]
        local book, cooldowns = record.armory.recipes.Tailoring, record.cooldowns
        same({ 300, "Mooncloth" }, { book.skill, book.items[1].name }, interface)
        same({ true }, { cooldowns["cd:mooncloth"] ~= nil, cooldowns["cd:linen bag"] }, interface)
    end
end)

test("the window goes from somebody else's recipes to the player's own without opening again", function()
    for _, interface in ipairs { 16001, 120107 } do
        local game = Game.new():login(interface)
        game:advance(5)
        local feast = { name = "Feast", spell = 2 }
        game.world.profession = { name = "Cooking", rank = 300, linkedBy = "Jaina", recipes = { feast } }
        game:fire("TRADE_SKILL_SHOW")
        game:advance(2)
        feast.unlearned = true
        local egg = { name = "Egg", spell = 3 }
        game.world.profession = { name = "Cooking", rank = 75, recipes = { feast, egg } }
        game:fire("TRADE_SKILL_DATA_SOURCE_CHANGED")
        game:fire("TRADE_SKILL_LIST_UPDATE")
        game:advance(2)
        same({ { name = "Egg", itemId = 0 } }, armory(game).recipes.Cooking.items, interface)
    end
end)

test("what lies under a folded header is still known, and a dropped profession is not", function()
    local game = Game.new()
    game.world.player.skills = { { name = "Tailoring", rank = 75, max = 75, main = true } }
    local belt, bags = { name = "Belt" }, { name = "Bags", kind = "header" }
    game.world.profession = { name = "Tailoring", rank = 75, recipes = { belt, bags, { name = "Linen Bag" },
        { name = "Mooncloth", cooldown = 7200 } } }
    local function names()
        game:fire("TRADE_SKILL_SHOW")
        local list = {}
        for index, item in ipairs(armory(game).recipes.Tailoring.items) do list[index] = item.name end
        game:login():advance(5)
        return list
    end
    game:login():advance(5)
    same({ "Belt", "Linen Bag", "Mooncloth" }, names())
    game.world.profession.recipes = { belt, bags }
    same({ "Belt", "Linen Bag", "Mooncloth" }, names())
    game.world.profession.recipes = { bags, { name = "Robe" } }
    same({ "Robe", "Belt", "Linen Bag", "Mooncloth" }, names())

    game.world.player.skills = { { name = "Mining", rank = 1, max = 75, main = true } }
    game:login():advance(5)
    local record = game:logout().TallowickCompanionDB.characters[game:characterKey()]
    same({ {}, {} }, { record.armory.recipes, record.cooldowns })
end)

test("factions of the newest expansion and season are found, too", function()
    for interface, ids in pairs { [11509] = { 21, 910, 2586, 2587 },
        [120107] = { 21, 500, 950, 1400, 1880, 2300, 2736 } } do
        local game = Game.new()
        for _, id in ipairs(ids) do
            table.insert(game.world.factions, { id = id, name = "Faction " .. id, standing = 4,
                highest = 3000, hidden = true })
        end
        same(#ids, #armory(game:login(interface)).reputations, interface)
    end
end)
