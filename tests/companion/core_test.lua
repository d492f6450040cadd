local Game = require "game"

local prefix = "|cFFD4A853Tallowick Companion:|r "

local function record(game)
    return game:logout().TallowickCompanionDB.characters[game:characterKey()]
end

test("a new character gets its record on every client", function()
    for interface in pairs(Game.clients) do
        local game = Game.new()
        game:login(interface):advance(5)
        local thrall = record(game)
        thrall.armory = nil
        local isForever = interface == 16001
        same({
            name = isForever and "Thrall Storm" or "Thrall", realm = isForever and "PvP" or "Everlook",
            class = "WARRIOR", race = "Orc", raceKey = "orc", level = 10,
            xp = 100, xpMax = 7600, zone = "Durotar", subZone = "Razor Hill", bindLocation = "Razor Hill",
            x = 50, y = 40, mapId = 1411, lastSeen = thrall.lastSeen, cooldowns = {},
            guid = "Player-70-0000C0DE", faction = "Horde", ledger = "",
            quests = { completedCsv = "", active = {} },
            guide = { progress = {}, stepNotes = {}, history = {}, hud = { autoSync = true, shown = false } },
        }, thrall, interface)
    end
end)

test("a place in a cave is told on the map of the zone", function()
    local game = Game.new()
    game.world.maps[2], game.world.map = { name = "Burning Blade Coven", caveOf = 1411 }, 2
    same({ x = 50, y = 40, mapId = 1411 }, pick(record(game:login(120107)), "x y mapId"))
end)

test("a character without a name yet gets no record, and old nameless ones go", function()
    local game = Game.new()
    game.savedVariables.TallowickCompanion = [[TallowickCompanionDB = { characters = {
        ["Everlook - Unknown"] = {}, ["Unknown - Unknown"] = {}, ["Everlook - Jaina"] = {} } }]]
    local function names(saved)
        local keys = {}
        for key in pairs(saved.TallowickCompanionDB.characters) do keys[#keys + 1] = key end
        table.sort(keys)
        return keys
    end
    game.world.player.name = "Unknown"
    same({ "Everlook - Jaina", "Everlook - Unknown", "Unknown - Unknown" }, names(game:login():logout()))
    game.world.player.name = "Thrall"
    same({ "Everlook - Jaina", "Everlook - Thrall" }, names(game:login():logout()))
end)

test("stored cooldown times are corrected", function()
    local now, wrap, day = 1767230000, 4294967, 86400
    local cases = {
        { "wrapped clock", now + wrap + 600, now + 600 },
        { "beyond any cooldown", now + 90 * day, now },
        { "in the past", now - 100 * day, now - 100 * day },
        { "no number", "soon", 0 },
        { "never", -5, 0 },
    }
    local core = Game.new():login().env.TallowickCompanionCore
    for _, case in ipairs(cases) do same(case[3], core.sanitizeReadyAt(case[2], now), case[1]) end

    local game = Game.new()
    game.savedVariables.TallowickCompanion = [[TallowickCompanionDB = { characters = { A = { cooldowns = {
        { name = "Mooncloth", readyAt = 1767230060, recordedAt = 1767230000, duration = 9e9 },
        { name = "MOONCLOTH", readyAt = 1767230090, recordedAt = 1767230000 }, 7 } } } }]]
    same({ ["cd:mooncloth"] = {
        name = "MOONCLOTH", profession = "Trade Skill", readyAt = now + 90, recordedAt = now,
    } }, game:login():logout().TallowickCompanionDB.characters.A.cooldowns)
end)

test("the armory snapshot shows gear with its enchantment, talents, stats and professions", function()
    for _, interface in ipairs { 11509, 20506 } do
        local game = Game.new()
        local world = game.world
        world.items[873] = {
            name = "Staff of Jordan", quality = 4, level = 40, required = 35,
            type = "Weapon", subType = "Staves", class = 2, subclass = 10, equipLoc = "INVTYPE_2HWEAPON",
            icon = "Interface\\Icons\\INV_Staff_13.blp",
            tooltip = {
                { left = "Two-Hand", right = "Staff" }, "",
                { left = "Equip: Increases damage.", red = 0, green = 1, blue = 0 },
                { left = "|cff00ff00+22 Intellect|r", red = 0, green = 1, blue = 0 },
            },
        }
        world.equipment[16] = world.link(873, 1904)
        world.player.skills = {
            { name = "Professions", header = true }, { name = "Mining", rank = 70, modifier = 5, max = 75 },
        }
        world.player.talents = {
            { name = "Arms", icon = 132292, points = 0, { "Deflection", 1, 1, 2, 3, 5 } },
            { name = "Fury", icon = 132347, points = 1 },
        }
        game:login(interface):advance(5)
        local armory = record(game).armory
        same({ {
            slot = 16, id = 873, name = "Staff of Jordan", q = 4, ilvl = 40, rlvl = 35, icon = "inv_staff_13",
            equipLoc = "INVTYPE_2HWEAPON", type = "Weapon", subType = "Staves", cls = 2, sub = 10,
            enchantId = 1904, enchantText = "+22 Intellect",
            lines = { "Two-Hand   Staff", "Equip: Increases damage.", "+22 Intellect" },
        } }, armory.equipment)
        same({ specName = "Arms", summary = "3 / 1", trees = {
            { name = "Arms", icon = "132292", points = 3, ranks = { ["0:1"] = 3 } },
            { name = "Fury", icon = "132347", points = 1, ranks = {} } } }, armory.talents)
        same({ { name = "Mining", rank = 75, maxRank = 75 } }, armory.professions)
        local stats = armory.stats
        same({ 300, "Rage", 21, 5.43, 55 },
            { stats.health, stats.powerType, stats.strength, stats.critPct, stats.attackPower })
    end
end)

test("gear has the level that it was upgraded to", function()
    for interface in pairs(Game.clients) do
        local game = Game.new()
        game.world.items[237728] = { name = "Voidglass Kris", level = 207, upgraded = 259 }
        game.world.equipment[16] = game.world.link(237728)
        game:login(interface):advance(5)
        same(259, record(game).armory.equipment[1].ilvl, interface)
    end
end)

test("clients without talent tabs show trait trees, or else the specialization", function()
    local game = Game.new()
    game.world.player.specialization = "Fury"
    game.world.player.traits = {
        { ranksPurchased = 2, posX = 300.5, posY = 600 }, { ranksPurchased = 0, activeRank = 1 },
    }
    game:login(120107):advance(5)
    same({ specName = "Fury", summary = "3", trees = {
        { name = "Fury", icon = "", points = 3, ranks = { ["600:300"] = 2, ["2"] = 1 } } } },
        record(game).armory.talents)
    -- On this client, the function returns the same talents for every tab.
    game.world.player.talents = { { name = "Arms", { "Charge", 1, 1, 1, 6 } }, { name = "Fury" } }
    game:login(50504)
    same({ specName = "Fury", summary = "Fury", trees = {
        { name = "Fury", icon = "132355", points = 1, ranks = {} } } }, record(game).armory.talents)
end)

test("WoW Forever tells its characters, talents and professions in its own way", function()
    local game = Game.new()
    local player = game.world.player
    player.specialization = "Warrior"
    player.traitGroups = { { name = "Arms", groupID = 81 }, { name = "Fury", groupID = 82 } }
    player.traits = { { ranksPurchased = 2, posX = 300, posY = 600, groupIDs = { 7, 82 } },
        { ranksPurchased = 1, posX = 0, posY = 0, groupIDs = { 81 } } }
    player.skills = { { name = "Mining", rank = 70, max = 75 }, { name = "First Aid", rank = 5, max = 75 } }
    player.professions = { 1, nil, nil, nil, nil, 2 }
    player.defense = 40
    game.world.ruleset = "RPPvP"
    game:login(16001):advance(5)
    local armory = game:logout().TallowickCompanionDB.characters["RPPvP - Thrall Storm"].armory
    same({ specName = "Fury", summary = "1 / 2", trees = {
        { name = "Arms", icon = "", points = 1, ranks = { ["0:0"] = 1 } },
        { name = "Fury", icon = "", points = 2, ranks = { ["600:300"] = 2 } } } }, armory.talents)
    same({ { name = "Mining", rank = 70, maxRank = 75 }, { name = "First Aid", rank = 5, maxRank = 75 } },
        armory.professions)
    same({ "Thrall Storm", "RPPvP", 40 }, { armory.name, armory.realm, armory.stats.defense })
end)

test("the talents of WoW Forever are told by their spells, too", function()
    for interface, spells in pairs { [16001] = { ["12282"] = 2 }, [120107] = false } do
        local game = Game.new()
        game.world.player.specialization = "Warrior"
        game.world.player.traits = { { ranksPurchased = 2, posX = 300, posY = 600, spell = 12282 } }
        game:login(interface):advance(5)
        same(spells or nil, record(game).armory.talents.trees[1].spells, interface)
    end
end)

test("an enchantment is told without the game's markup", function()
    local game = Game.new()
    local enchanted = "Enchanted: |cnGREEN_FONT_COLOR:Authority of the Depths "
        .. "|A:Professions-ChatIcon-Quality-Tier3:17:15::1|a|r |TInterface\\Icons\\X:0|t"
    game.world.items[873] = { name = "Staff", tooltip = { { left = enchanted } } }
    game.world.equipment[16] = game.world.link(873, 7463)
    game:login(120107):advance(5)
    same("Authority of the Depths", record(game).armory.equipment[1].enchantText)
end)

test("a value is asked for its secrecy before anything else is done with it", function()
    local game, asked = Game.new():login(120107), 0
    rawset(game.env, "issecretvalue", function() asked = asked + 1 end)
    game.env.TallowickCompanionCore.isSecretValue(nil)
    same(1, asked)
end)

test("a module is switched for all characters, and the other one's window knows it", function()
    for interface in pairs(Game.clients) do
        local game = Game.new():login(interface)
        game:type("/tc disable codex")
        game:logout()
        game.world.player.name, game.world.player.guid = "Jaina", "Player-70-00000001"
        game:login():type("/tc modules")
        local card = game.env.TallowickModulesFrame.cards[3]
        same({ "Disabled", "Enable" }, { card.status:GetText(), card.switch.label:GetText() }, interface)
        game:type("/tc enable codex")
        same("Active", card.status:GetText(), interface)
    end
end)

test("the modules are described in the words of each game", function()
    for interface, isClassic in pairs { [11509] = true, [16001] = true, [50504] = false, [120107] = false } do
        local game = Game.new():login(interface)
        game:type("/tc modules")
        same(isClassic, game:seen():find("Mooncloth", 1, true) ~= nil, interface)
    end
end)

test("a renamed character stays one character, with all that is known of it", function()
    local game = Game.new():login()
    game:fire("PLAYER_LOGOUT")
    local thrall = game.env.TallowickCompanionDB.characters["Everlook - Thrall"]
    thrall.cooldowns["cd:mooncloth"] = { name = "Mooncloth", readyAt = game:time() + 9 }
    game:logout()
    game.world.player.name = "Goel"
    local characters = game:login():logout().TallowickCompanionDB.characters
    same({ "Goel", "Mooncloth" }, { characters["Everlook - Goel"].name,
        (characters["Everlook - Goel"].cooldowns["cd:mooncloth"] or {}).name })
    same(nil, characters["Everlook - Thrall"])
end)

test("a new character does not inherit the life of a deleted one", function()
    for _, guid in ipairs { "Player-70-0000C0DE", false } do
        local game = Game.new()
        local player = game.world.player
        game.world.spells[17187], game.world.spellBook = { name = "Transmute: Arcanite" }, { 17187 }
        player.level, game.world.completedQuests = 40, { [788] = true }
        game:login():advance(5)
        game:fire("QUEST_TURNED_IN", 788)
        game:advance(3)
        game.env.TallowickCompanionDB.characters[game:characterKey()].guid = guid or nil
        game:fail "UnitClass" -- tells nothing of who it is
        game:fire("PLAYER_ENTERING_WORLD", false, false)
        game:logout()
        local function begin(newGuid, class, level)
            player.guid, player.classFile, player.level = newGuid, class, level
            game.world.completedQuests, game.world.spellBook = {}, {}
            game:login():advance(5)
            local saved = record(game)
            return { saved.level, next(saved.cooldowns) ~= nil, saved.quests.completedCsv }
        end
        same({ 41, true, "788" }, begin("Player-70-0000C0DE", "WARRIOR", 41), "it is the same one")
        same({ 1, false, "" }, begin("Player-70-0000BEEF", "MAGE", 1), "it is another one")
    end
end)

test("games that share their settings take turns, and each finds its own records again", function()
    local ERA, ANNIVERSARY, MISTS, FOREVER = 11509, 20506, 50504, 16001
    local turns = { ERA, ANNIVERSARY, ERA, FOREVER, MISTS, ANNIVERSARY, ERA, MISTS, ANNIVERSARY, ERA }
    local game, evenings = Game.new(), {}
    for turn, interface in ipairs(turns) do
        game.world.player.guid = "Player-" .. interface .. "-0000C0DE"
        game:login(interface):advance(5)
        local database = game.env.TallowickCompanionDB
        local council = game.env.TallowickCompanionCore.ensureTable(database, "lootCouncil")
        local guide = database.characters[game:characterKey()].guide
        local before = evenings[interface]
        same(before, guide.evenings, "guide, turn " .. turn)
        same(before, before and council.evenings, "awards, turn " .. turn)
        evenings[interface] = (before or 0) + 1
        guide.evenings, council.evenings = evenings[interface], evenings[interface]
        game:logout()
    end
end)

test("what the game no longer answers while it closes stays as it was", function()
    local game = Game.new()
    game.world.player.specialization, game.world.player.guild = "Fury", "Last Lantern"
    game.world.player.traits = { { ranksPurchased = 2, posX = 300, posY = 600 } }
    game.world.player.professions = { 1 }
    game.world.player.skills = { { name = "Mining", rank = 70, max = 75 } }
    game:login(120107):advance(5)
    game.world.player.professions = nil
    local armory = record(game).armory
    same({ "Fury", "Fury", "Mining", "Last Lantern" }, { armory.talents.specName,
        armory.talents.trees[1].name, armory.professions[1].name, armory.guild })

    game:login():advance(5)
    game.world.player.guild = nil
    game:fire("PLAYER_GUILD_UPDATE", "player")
    game:advance(2)
    same("", record(game).armory.guild)
end)

test("what the game hides in a keystone run keeps its last known value", function()
    for interface, client in pairs(Game.clients) do
        local game = Game.new()
        local player = game.world.player
        player.parry, player.block = 7.5, 5
        game:login(interface):advance(5)
        local before = game.env.TallowickCompanionDB.characters[game:characterKey()].armory.stats
        player.armor, player.block, player.health = 900, 0, 350
        game.world.keystone = true
        game:fire("PLAYER_EQUIPMENT_CHANGED", 17)
        game:advance(2)
        local stats = record(game).armory.stats
        local expected = client.secrets and { 350, 100, 5, 7.5, 21, 55, 5.43 }
            or { 350, 900, 0, 7.5, 21, 55, 5.43 }
        same(expected, { stats.health, stats.armor, stats.blockPct, stats.parryPct, stats.strength,
            stats.attackPower, stats.critPct }, interface)
        same(before.powerType, stats.powerType)
    end
end)

test("what was taken off right before the logout is not worn", function()
    for _, interface in ipairs { 11509, 120107 } do
        local game = Game.new()
        game.world.items[873] = { name = "Staff", icon = 3 }
        game.world.equipment[16], game.world.player.title = game.world.link(873), "Champion %s"
        game:login(interface):advance(5)
        local armory = record(game).armory
        same({ "Champion", 1 }, { armory.title, #armory.equipment }, interface)
        game:login():advance(5)
        game.world.equipment[16], game.world.player.title = nil, nil
        game:fire("PLAYER_EQUIPMENT_CHANGED", 16, true)
        armory = record(game).armory
        same({ "", 0 }, { armory.title, #armory.equipment }, interface)
    end
end)

test("no snapshot is taken in combat, and a new one keeps what the Armory module wrote", function()
    local game = Game.new():login()
    game.world.combat = true
    game:advance(10)
    same(nil, game.env.TallowickCompanionDB.characters[game:characterKey()].armory.equipment)
    game:type("/tc armory")
    game.world.combat = false
    game:type("/tc armory")
    game.env.TallowickCompanionDB.characters[game:characterKey()].armory.recipes = { Mining = {} }
    game:fire("PLAYER_EQUIPMENT_CHANGED", 16)
    game:advance(2)
    same({ Mining = {} }, record(game).armory.recipes)
    same({
        prefix .. "Unable to capture Armory snapshot during combat.",
        prefix .. "Captured character Armory snapshot (gear, talents, stats & professions).",
    }, game.printed)
end)

test("a snapshot that fell due in combat is taken after it", function()
    local game = Game.new():login()
    game:advance(5)
    game.world.items[873] = { name = "Staff", icon = 3 }
    game.world.combat, game.world.equipment[16] = true, game.world.link(873)
    game:fire("PLAYER_EQUIPMENT_CHANGED", 16)
    game:advance(10)
    game.world.combat = false
    game:fire("PLAYER_REGEN_ENABLED")
    game:advance(2)
    local character = game.env.TallowickCompanionDB.characters[game:characterKey()]
    same(1, #character.armory.equipment)
end)

test("modules are switched by the slash command and the window", function()
    local game = Game.new():login()
    local core = game.env.TallowickCompanionCore
    local calls = {}
    core.registerModule("guide", {
        toggleHUD = function(mustBeShown) calls[#calls + 1] = mustBeShown and "open" or "toggle" end,
        onDisable = function() calls[#calls + 1] = "off" end,
        sync = function(force) return force and 2 or 0 end,
    })
    game:type("/tc DISABLE Guide")
    same(false, core.isModuleActive("guide"))
    game:type("/tc guide")
    game:type("/tc enable TallowickCompanion_Guide")
    game:type("/twguide")
    game:type("/tc hud")
    game:type("/tc sync")
    game:type("/tc enable armory")
    game:type("/twguide enable armory")
    same({ "off", "open", "toggle" }, calls)
    same({
        prefix .. "Disabled child addon |cFFF5D78ELeveling Guide & HUD|r "
            .. "for all characters (active hooks paused immediately; /reload to unload memory).",
        prefix .. "Leveling Guide module is disabled. "
            .. "Type |cFFD4A853/tc enable guide|r or |cFFD4A853/tc modules|r.",
        prefix .. "Enabled child addon |cFFF5D78ELeveling Guide & HUD|r for all characters.",
        "|cFFD4A853Tallowick Guide:|r Synced quest history (2 steps updated).",
        prefix .. "Unknown module 'armory'. Available: cooldowns, guide, codex, lootcouncil",
        prefix .. "Unknown module 'armory'. Available: cooldowns, guide, codex, lootcouncil",
    }, game.printed)

    game:type("/tc modules")
    local card = game.env.TallowickModulesFrame.cards[3]
    card.switch:Click()
    same({ "Paused (/reload to unload)", "Enable" }, { card.status:GetText(), card.switch.label:GetText() })
end)

test("the modules window reloads the interface, or says how where no add-on may", function()
    for interface in pairs(Game.clients) do
        local game = Game.new():login(interface)
        game:type("/tc modules")
        local isTold = game:seen():find("Type /reload", 1, true) ~= nil
        if not isTold then game:click("Reload UI") end
        same({ interface == 16001, not isTold }, { isTold, game.reloaded == true }, interface)
    end
end)

test("the minimap button toggles the guide, the modules, and follows the cursor", function()
    local game = Game.new():login()
    local button = game.env.TallowickMinimapButton
    button:Click("RightButton")
    same(true, game.env.TallowickModulesFrame:IsShown())
    game.shiftHeld = true
    button:Click()
    same(prefix .. "Synced active modules (0 guide steps updated).", game.printed[#game.printed])
    game:script(button, "OnDragStart")
    game.cursor = { 960, 700 }
    game:advance(0.1)
    game:script(button, "OnDragStop")
    same(90, game:logout().TallowickCompanionDB.minimapAngle)
end)
