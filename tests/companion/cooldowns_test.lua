local Game = require "game"

local HOUR, WRAP = 3600, 4294967.296

local function cooldowns(game)
    return game:logout().TallowickCompanionDB.characters[game:characterKey()].cooldowns
end

-- An alchemist who used a transmute an hour ago.
local function play(interface)
    local game = Game.new()
    game.world.spells[17187] = { name = "Transmute: Arcanite" }
    game.world.spellBook = { 17187 }
    game.world.spellCooldowns[17187] = { start = game.uptime - HOUR, duration = 20 * HOUR + 0.5 }
    return game:login(interface)
end

test("a transmute is recorded with the time it is ready", function()
    local game = play()
    local now = game:time()
    same({ ["cd:transmute: arcanite"] = { name = "Transmute: Arcanite", profession = "Alchemy",
        group = "Transmute", duration = 20 * HOUR, readyAt = now + 19 * HOUR, recordedAt = now } },
        cooldowns(game))
end)

test("a transmute with a cooldown of its own is told apart from those that share one", function()
    for interface, group in pairs { [11509] = "Transmute", [16001] = "" } do
        local game = Game.new()
        game.world.spells[11479], game.world.spellBook = { name = "Transmute: Iron to Gold" }, { 11479 }
        same(group, cooldowns(game:login(interface))["cd:transmute: iron to gold"].group)
    end
end)

test("the game's clock wraps after 49 days", function()
    local game = play()
    game.world.spellCooldowns[17187].start = game.uptime - HOUR - WRAP
    game:type("/tc")
    local entry = cooldowns(game)["cd:transmute: arcanite"]
    same(game:time() + 19 * HOUR, entry.readyAt)
end)

test("after a clock that was a year ahead a cooldown goes on from now, once", function()
    local game = play()
    local begun, year = game.startedAt, 365 * 24 * HOUR
    game.startedAt = begun + year
    game:type("/tc")
    game:logout()
    game.world.spellCooldowns[17187] = {} -- nothing new was recorded
    game.startedAt = begun
    game:login()
    local readyAt = game:time() + 19 * HOUR
    for _ = 1, 2 do
        same(readyAt, cooldowns(game)["cd:transmute: arcanite"].readyAt)
        game.startedAt = game.startedAt + 5 * HOUR
        game:login()
    end
end)

test("a ready cooldown keeps its time, and a doubtful reading does not end a running one", function()
    local game = play()
    local readyAt = game:time() + 19 * HOUR
    game.world.spellCooldowns[17187] = {}
    game:type("/tc")
    same(readyAt, cooldowns(game)["cd:transmute: arcanite"].readyAt)
    game.startedAt = game.startedAt + 30 * HOUR
    game:type("/tc")
    same(readyAt, cooldowns(game)["cd:transmute: arcanite"].readyAt)
end)

test("daily crafts are ready when the region's day ends, whenever they were made", function()
    for _, isOpen in ipairs { false, true } do
        local game = Game.new()
        game.world.dailyReset = game.uptime + 5 * HOUR
        game.world.spells[125557] = { name = "Imperial Silk" }
        game.world.spells[47280] = { name = "Brilliant Glass" }
        game.world.spellBook = { 125557, 47280 }
        game.world.spellCooldowns[125557] = { start = game.uptime - HOUR, duration = 24 * HOUR }
        game.world.spellCooldowns[47280] = { start = game.uptime - HOUR, duration = 20 * HOUR }
        game:login(50504)
        if isOpen then
            game.world.profession = { name = "Tailoring", recipes = {
                { name = "Imperial Silk", spell = 125557, cooldown = 23 * HOUR } } }
            game:fire("TRADE_SKILL_SHOW")
        end
        local now, found = game:time(), cooldowns(game)
        same({ 5 * HOUR, 19 * HOUR },
            { found["cd:imperial silk"].readyAt - now, found["cd:brilliant glass"].readyAt - now })
    end
end)

test("a cooldown that the client hides in combat is not taken for a ready one", function()
    local game = Game.new()
    game.world.spells[17187], game.world.spellBook = { name = "Transmute: Arcanite" }, { 17187 }
    game.world.spellCooldowns[17187] = { start = game.uptime - HOUR, duration = 20 * HOUR }
    game.world.combat = true
    game:login(16001)
    game.world.combat = false
    same(nil, next(game.env.TallowickCompanionDB.characters[game:characterKey()].cooldowns))
    game:advance(3)
    same(game:time() - 3 + 19 * HOUR, cooldowns(game)["cd:transmute: arcanite"].readyAt)
end)

test("a salt shaker in the bank counts, and its reading can be trusted", function()
    local game = Game.new()
    game.world.itemCounts[15846] = 1
    game.world.itemCooldowns[15846] = { start = game.uptime - 10, duration = 72 * HOUR }
    game:login()
    game.world.itemCooldowns[15846] = nil
    game:fire("BAG_UPDATE_COOLDOWN")
    game:advance(1)
    local shaker = cooldowns(game)["cd:salt shaker"]
    same(shaker.recordedAt, shaker.readyAt)
    game.world.itemCounts[15846] = nil -- it was sold
    same(nil, cooldowns(game:login())["cd:salt shaker"])
end)

test("the profession window tells of long, daily, notable and charged cooldowns", function()
    local recipes = {
        { name = "Short", spell = 1, cooldown = 1800 },
        { name = "Long", spell = 2, cooldown = 2 * HOUR },
        { name = "Ready", spell = 3 },
    }
    local classic = Game.new()
    classic.world.profession = { name = "Tailoring", recipes = {
        { name = "Cloth", kind = "header" }, { name = "Mooncloth", spell = 4, cooldown = 1800 },
        unpack(recipes) } }
    classic:login(11509)
    classic:fire("TRADE_SKILL_SHOW")
    local now, found = classic:time(), cooldowns(classic)
    same({ now + 2 * HOUR, now + 1800 }, { found["cd:long"].readyAt, found["cd:mooncloth"].readyAt })
    same({}, { found["cd:short"], found["cd:ready"], found["cd:cloth"] })

    local retail = Game.new()
    recipes[4] = { name = "Daily", spell = 5, cooldown = HOUR / 2, dayCooldown = true }
    recipes[5] = { name = "Charged", spell = 6, cooldown = 9 * HOUR, charges = 1, maxCharges = 2 }
    recipes[6] = { name = "Spent", spell = 7, cooldown = 9 * HOUR, charges = 0, maxCharges = 2 }
    recipes[7] = { name = "Unlearned", spell = 8, cooldown = 9 * HOUR, unlearned = true }
    retail.world.profession = { name = "Alchemy", recipes = recipes }
    retail:login(120107)
    retail:fire("TRADE_SKILL_SHOW")
    local names = {}
    for _, entry in pairs(cooldowns(retail)) do names[entry.name] = entry.duration end
    same({ Long = 2 * HOUR, Daily = 24 * HOUR, Spent = 9 * HOUR }, names)
end)

test("cooldowns have the names that the client gives to them", function()
    local game = Game.new()
    game.locale = "deDE"
    game.world.spells[18560] = { name = "Mondstoff" }
    game.world.spellBook = { 18560 }
    game.world.items[15846] = { name = "Salzstreuer" }
    game.world.itemCounts[15846] = 1
    game.world.profession = { name = "Schneiderei", recipes = { { name = "Mondstoff", spell = 18560 },
        { name = "Leinentasche", spell = 2 } } }
    game:login(11509)
    game:fire("TRADE_SKILL_SHOW")
    local names = {}
    for _, entry in pairs(cooldowns(game)) do names[entry.name] = entry.craft or "" end
    same({ Mondstoff = "Mooncloth", Salzstreuer = "Salt Shaker" }, names)

    -- With another language, it is still the same cooldown.
    game.world.spells[18560].name, game.world.items[15846].name = "Mooncloth", "Salt Shaker"
    game:login()
    names = {}
    for _, entry in pairs(cooldowns(game)) do names[entry.name] = entry.craft or "" end
    same({ Mooncloth = "", ["Salt Shaker"] = "" }, names)
end)

test("a profession whose name is known or not keeps its cooldowns in every language", function()
    for _, names in ipairs { { [197] = "Couture" }, {} } do
        local game = Game.new()
        local world = game.world
        world.professionNames = names
        world.spells[3908], world.spells[18560] = { name = "Tailleur" }, { name = "Étoffe lunaire" }
        world.spellBook = { 3908, 18560 }
        world.player.skills = { { name = "Couture", rank = 300, max = 300, main = true } }
        game:login(11509):advance(5)
        game:fire("PLAYER_EQUIPMENT_CHANGED")
        game:advance(2)
        same("Mooncloth", (cooldowns(game)["cd:Étoffe lunaire"] or {}).craft)
    end
end)

test("a cast is followed by a scan, but not in combat or while the module is off", function()
    local game = Game.new()
    game.world.spells[17187] = { name = "Transmute: Arcanite" }
    game:login():advance(3)
    local function cast()
        game.world.spellCooldowns[17187] = { start = game.uptime, duration = 20 * HOUR }
        game:fire("UNIT_SPELLCAST_SUCCEEDED", "player", "Cast-1", 17187)
        game:advance(2)
        local thrall = game.env.TallowickCompanionDB.characters[game:characterKey()]
        return thrall.cooldowns["cd:transmute: arcanite"] ~= nil
    end
    game.world.combat = true
    same(false, cast())
    game.world.combat = false
    game:type("/tc disable cooldowns")
    same(false, cast())
    game:type("/tc enable cooldowns")
    same(true, cast())
end)

test("the crafts of each client are known before a profession is opened", function()
    local letters, crafts = {}, {}
    local core = Game.new():login().env.TallowickCompanionCore
    for interface in pairs(Game.clients) do letters[core.gameOfVersion(interface).letter] = interface end
    for line in io.lines "data/game/crafts.tsv" do
        local spell, name, profession = line:match("^(%d+)\t([^\t]*)\t([^\t]*)")
        for letter in (spell and line:match("[^\t]*$") or ""):gmatch "%u" do
            local interface = letters[letter]
            crafts[interface] = crafts[interface] or {}
            crafts[interface][tonumber(spell)] = name .. " " .. profession
        end
    end
    for interface, expected in pairs(crafts) do
        local known = {}
        for _, craft in ipairs(Game.new():login(interface).loaded.TallowickCompanion_Cooldowns.private
            .pickForClient()) do
            known[craft.spell] = craft.name .. " " .. craft.profession
        end
        for spell, craft in pairs(expected) do same(craft, known[spell], interface .. " " .. spell) end
    end
end)
