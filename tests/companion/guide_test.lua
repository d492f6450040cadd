local Game = require "game"
local guideFiles = require "guide_files"

local say = "|cFFD4A853Tallowick Guide:|r "

-- The saved data of Thrall's guide and of other characters. His key depends on the client.
local function remember(game, guide, others)
    game.savedVariables.TallowickCompanion = ([[TallowickCompanionDB = { characters = { %s
        [GetRealmName() == "" and "PvP - Thrall Storm" or "Everlook - Thrall"] = { guide = { %s } } } }]])
        :format(others or "", guide)
    return game
end

-- Adds the tables that the desktop writes after the guide.
local function append(game, line)
    local file = "TallowickCompanion_Guide/TallowickGuideData.lua"
    game.files[file] = game.files[file] .. line .. "\n"
    return game
end

local forHorde = 'TallowickGuideData.strangers = "alliance"'

-- Starts a game with a guide. The character is Thrall, an orc warrior of level 10 in Durotar, and the window
-- is open.
local function play(steps, ...)
    return remember(guideFiles.install(Game.new(), steps, ...), "hud = { shown = true }")
end

local function thrall(game) return game.env.TallowickCompanionDB.characters[game:characterKey()] end

local function statuses(game)
    local list = {}
    for id, status in pairs(thrall(game).guide.progress) do list[#list + 1] = id .. " " .. status end
    table.sort(list)
    return table.concat(list, ", ")
end

local function sees(game, text, isMissing)
    local found = game:seen():find(text, 1, true) ~= nil
    if found == (isMissing == true) then
        error((isMissing and "still shows " or "does not show ") .. text .. "\n" .. game:seen(), 2)
    end
end

local function engine(game) return game.loaded.TallowickCompanion_Guide.private end

------------------------------------------------------------------------------------------------------------
-- The engine on plain tables

test("a stranger's pack with long texts does not stop the game", function()
    local guide, begun = engine(play({}):login()), os.clock()
    for _, filling in ipairs { " ", ".", " (1", "1" } do
        local long = "a" .. filling:rep(60000) .. "b"
        for category, words in pairs { accept = "Accept ", ["turn-in"] = "Turn in ",
            travel = "Set your hearthstone to ", train = "Travel to " } do
            local step = { cat = category, txt = words .. long .. " from X", sec = long }
            guide.readStep(step)
            guide.getTravelDestination(step)
        end
        guide.normalizeQuestTitle(long)
    end
    same(true, os.clock() - begun < 3) -- a minute, if the time grew with the square of the length
end)

test("quest titles are read from the step's text", function()
    local guide = engine(play({}):login())
    local cases = {
        { "accept", "Accept The Balance of Nature (1/2) from Ilthalaine.", "the balance of nature (1/2)" },
        { "accept", "Run north and accept Sarkoth (level 2) at the rock.", "sarkoth" },
        { "accept", "Accept Hana\226\128\153zua\226\128\153s Lost Knife.", "hana'zua's lost knife" },
        { "turn-in", "Turn in Vile Familiars to Zureetha.", "vile familiars" },
        { "turnin", "Turn in  Your Place In The World \226\128\148 the scroll.", "your place" },
        { "travel", "Accept your fate.", nil },
        { "accept", "Talk to Kaltunk.", nil },
    }
    for _, case in ipairs(cases) do
        same(case[3], guide.extractStepQuestTitle { cat = case[1], txt = case[2] }, case[2])
    end
    same("the balance of nature", guide.stripQuestPartSuffix "the balance of nature (1/2)")
end)

test("specs, audiences and ready settings", function()
    local guide = engine(play({}):login())
    for _, case in ipairs { { "Warrior", "fury", "arms" }, { "warrior", "prot", "prot" },
        { "mage", "fire", "frost" }, { "paladin", "", "ret" }, { "monk", "any", "" } } do
        same(case[3], guide.normalizeSpecForClass(case[1], case[2]), case[1])
    end
    local orc = { race = "orc", class = "warrior", start = "durotar", spec = "fury" }
    local tauren = { race = "tauren", class = "druid", start = "tauren", spec = "" }
    for _, case in ipairs {
        { nil, true, true },
        { { specs = { "arms" } }, true, false },
        { { legs = { "mulgore" } }, false, true },
        { { exClasses = { "druid" } }, true, false },
        { { races = { "orc" }, classes = { "mage" } }, false, false },
        { { anyOf = { { races = { "elf" } }, { classes = { "druid" } } }, races = { "orc" } }, false, true },
    } do
        same(case[2], guide.matchesAudience(case[1], orc))
        same(case[3], guide.matchesAudience(case[1], tauren))
    end
    for _, case in ipairs { { "orc", "warrior", "durotar", true }, { "orc", "druid", "durotar", false },
        { "orc", "warrior", "elwynn", false }, { "human", "mage", "elwynn", true },
        { "human", "mage", "", false }, { "skyborne", "rogue", "elwynn", true } } do
        same(case[4], guide.isRouteReady { race = case[1], class = case[2], start = case[3] }, case[1])
    end
end)

test("the route follows the order rules of its audience", function()
    local function order(...)
        local steps = {}
        for index, rest in ipairs { ... } do steps[index] = 'cat="note",sec="A",txt="A note."' .. rest end
        local names = {}
        local settings = { race = "orc", class = "warrior", start = "durotar", spec = "arms" }
        local route = engine(play(steps):login()).getApplicableSteps(settings)
        for index, step in ipairs(route) do names[index] = step.id end
        return table.concat(names, " ")
    end
    same("s1 s3", order("", ',aud={classes={"mage"}}', ""))
    same("s3 s2 s1 s4", order(',after={{id="s2"}}', ',after={{id="s3"}}', "", ""))
    same("s2 s1 s3", order(',after={{id="s2"}}', ',after={{id="s1"}}', ""))
    same("s1 s2 s3", order(',after={{id="s9"}}', "", ""))
    same("s2 s3 s1", order(',after={{id="s2",aud={races={"troll"}}},{id="s3"}}', "", ""))
    same("s3 s1 s2", order("", "", ',before="s1"'))
end)

test("a step can take its status from others", function()
    local guide = engine(play({}):login())
    local from = { id = "x", from = { "a", "b" } }
    for _, case in ipairs { { "done", "skipped", "skipped" }, { "done", "done", "done" },
        { "done", "deferred", "deferred" }, { "done", nil, nil } } do
        same(case[3], guide.getStepStatus({ a = case[1], b = case[2] }, from))
    end
    same("skipped", guide.getStepStatus({ a = "skipped" }, { id = "x", track = {}, before = "a" }))
    same("done", guide.getStepStatus({ a = "skipped", x = "done" }, { id = "x", track = {}, before = "a" }))
end)

test("quests that a step only advances do not decide it", function()
    local guide = engine(play({}):login())
    local settings = { race = "orc", class = "warrior", start = "durotar", spec = "arms" }
    local function required(step) return (guide.getStepRequiredQuests(step, settings)) end
    same({}, required { cat = "objectives", qids = { 100 }, objs = { { act = "progress", qid = 100 } } })
    same({ 100, 7 }, required { cat = "objectives", qids = { 100 },
        objs = { { act = "progress", qid = 100 }, { act = "complete", qid = 100 }, { act = "start", qid = 7 },
            { act = "complete", qid = 8, aud = { races = { "troll" } } } } })
end)

test("a partial objective is met by its own lines of the quest log", function()
    local guide = engine(play({}):login())
    local lines = { { text = "Razormane Scout slain: 8/8", done = true },
        { text = "Kolkar Drudges slain: 2/8", done = false } }
    for _, case in ipairs {
        { "Kill Razormane Scouts", true }, { "Kill scouts and drudges", false }, { "Kill drudges", false },
        { "Loot the chest", false }, { "Kill scouts and loot chests", true },
    } do
        same(case[2], guide.isPartialObjectiveSatisfied({ req = { case[1] } }, { lines = lines }), case[1])
    end
end)

------------------------------------------------------------------------------------------------------------
-- A character on its way

local valley = {
    'cat="accept",sec="Valley",txt="Accept Cutting Teeth from Gornek.",lvl=9,qids={788}',
    'cat="objectives",sec="Valley",txt="Kill boars.",lvl=9,qids={788},objs={{q="Cutting Teeth",'
        .. 'act="complete",qid=788,req={"Kill 8 Boars"}}},locs={{n="Boars",z="Durotar",x=44.0,y=70.0}}',
    'cat="turn-in",sec="Valley",txt="Turn in Cutting Teeth to Gornek.",lvl=9,qids={788}',
    'cat="accept",sec="Valley",txt="Accept Sarkoth from Hana\'zua.",lvl=9,qids={790}',
    'cat="travel",sec="Valley",txt="Go to the Den.",lvl=9,locs={{n="The Den",z="Durotar",x=42.1,y=69.3}}',
}

test("quests move the route on every client", function()
    for interface in pairs(Game.clients) do
        local game = play(valley)
        local world = game.world
        world.quests[788] = { title = "Cutting Teeth", objectives = { { text = "Mottled Boar slain: 0/8" } } }
        game:login(interface):advance(4)
        same("", statuses(game), interface)
        sees(game, "Accept Cutting Teeth from Gornek.")

        world.questLog = { "Valley", 788 }
        game:fire("QUEST_ACCEPTED", 788)
        same("s1 done", statuses(game), interface)
        sees(game, "OBJECTIVE")
        sees(game, "• Mottled Boar slain: 0/8")
        same({ ["788"] = { complete = false, text = "Mottled Boar slain: 0/8" } }, thrall(game).quests.active)

        world.quests[788].objectives[1].text = "Mottled Boar slain: 8/8"
        game:fire("QUEST_LOG_UPDATE")
        game:advance(1)
        same("s1 done, s2 done", statuses(game), interface)

        world.questLog = {}
        game:fire("QUEST_TURNED_IN", 788)
        game:advance(2)
        same("s1 done, s2 done, s3 done", statuses(game), interface)
        local quests = game:logout().TallowickCompanionDB.characters[game:characterKey()].quests
        same("788", quests.completedCsv, interface)
        same({}, quests.active, interface)
    end
end)

test("a reload changes nothing that events have done", function()
    local steps = {}
    for number = 1, 60 do
        local quest, level = 1000 + math.ceil(number / 3), 5 + math.floor(number / 10)
        local kind = number % 3
        steps[number] = ('cat="%s",sec="S%d",txt="%s Quest %d.",lvl=%d,qids={%d}'):format(
            kind == 1 and "accept" or kind == 2 and "objectives" or "turn-in", math.ceil(number / 12),
            kind == 1 and "Accept" or kind == 2 and "Do" or "Turn in", quest, level, quest)
    end
    local game = play(steps)
    local world = game.world
    world.player.level = 6
    game:login(11509):advance(4)
    for quest = 1001, 1020 do
        table.insert(world.questLog, 1, quest)
        world.quests[quest] = { title = "Quest " .. quest, complete = quest % 4 == 0 }
        game:fire("QUEST_ACCEPTED", 1, quest)
        if quest % 3 == 0 then
            table.remove(world.questLog, 1)
            world.completedQuests[quest] = true
            game:fire("QUEST_TURNED_IN", quest)
        elseif quest % 5 == 0 then
            table.remove(world.questLog, 1)
            game:fire("QUEST_REMOVED", quest)
        elseif quest % 7 == 0 then
            world.player.level = world.player.level + 1
            game:fire("PLAYER_LEVEL_UP", world.player.level)
        end
        game:advance(2)
    end
    local before = statuses(game)
    game:logout()
    game:login():advance(5)
    same(before, statuses(game))
end)

test("logging in ticks off nothing that comes after a quest in the log", function()
    local game = play {
        'cat="objectives",sec="A",txt="Hunt boars.",lvl=10,qids={1},locs={{n="Boars",z="Durotar"}}',
        'cat="objectives",sec="A",txt="Then look around.",lvl=10,locs={{n="Den",z="Durotar",x=50.0,y=50.0}}',
    }
    local world = game.world
    world.questLog, world.quests[1] = { 1 }, { title = "Boars", objectives = { { text = "Boar: 0/1" } } }
    world.x, world.y = 0.5, 0.5
    game:login(16001):advance(4)
    same("", statuses(game))
    sees(game, "#1 · Lv 10 · A")
end)

test("what the desktop knows of a deleted character is not given to the next one of its name", function()
    for _, guid in ipairs { 'guid = "Player-70-00000001",', "" } do
        local game = play(valley)
        game.savedVariables.TallowickCompanion = [[TallowickCompanionDB = { characters = {
            ["Everlook - Thrall"] = { level = 40, class = "WARRIOR" } } }]]
        local entry = [[["Everlook - Thrall"] = { updatedAt = %d, %s progress = { s5 = "done" } }]]
        game.files["TallowickCompanion_Guide/TallowickGuideSync.lua"] =
            guideFiles.sync(entry:format(game:time() - 9, guid))
        game.world.player.level = 1
        same("", statuses(game:login(11509)), guid)
    end
end)

test("the route that was chosen last stays, whatever else was clicked since", function()
    for settingsAt, spec in pairs { [490] = "arms", [300] = "prot" } do
        local game = play(valley)
        game.files["TallowickCompanion_Guide/TallowickGuideSync.lua"] = guideFiles.sync((([[
            ["Everlook - Thrall"] = { name = "Thrall", updatedAt = 600, progress = {}, settingsAt = %d,
                settings = { race = "orc", class = "warrior", start = "durotar", spec = "arms" } }]])
            :format(settingsAt)))
        remember(game, [[updatedAt = 500, settingsAt = 400,
            settings = { race = "orc", class = "warrior", start = "durotar", spec = "prot" }]])
        same(spec, thrall(game:login(11509)).guide.settings.spec)
    end
end)

test("for each step the later change wins, and a chosen step that is put off on the desktop waits", function()
    local game = play(valley)
    game.files["TallowickCompanion_Guide/TallowickGuideSync.lua"] = guideFiles.sync([[
        ["Everlook - Thrall"] = { name = "Thrall", updatedAt = 480, progress = { s5 = "deferred" },
            markTimes = { others = 0, steps = { s3 = 470, s5 = 480 } } }]])
    game.world.player.level = 1
    remember(game, [[updatedAt = 500, chosen = "s5", progress = { s3 = "done", s4 = "done" },
        markTimes = { at = 500, others = 0, steps = { s3 = 400, s4 = 500 } }]])
    local guide = thrall(game:login(11509)).guide
    same({ s4 = "done", s5 = "deferred" }, guide.progress)
    same(nil, guide.chosen)
end)

-- The game's folder takes the notes to other computers, whose desktop may have an older record.
test("a note from the desktop comes along, also if the game has changed since it was written", function()
    for lastSync, note in pairs { [300] = "With a group", [450] = "Alone" } do
        local game = play(valley)
        game.files["TallowickCompanion_Guide/TallowickGuideSync.lua"] = guideFiles.sync([[
            ["Everlook - Thrall"] = { updatedAt = 400, stepNotes = { s5 = "With a group" } }]])
        remember(game, ('updatedAt = 500, lastDesktopSyncAt = %d, stepNotes = { s5 = "Alone" }')
            :format(lastSync))
        local guide = thrall(game:login(11509)).guide
        same(note, guide.stepNotes.s5)
        same(math.max(400, lastSync), guide.lastDesktopSyncAt)
    end
end)

test("where an older version wrote no times, the newer side wins whole, and once", function()
    local function merge(saved, ...)
        local game = play(valley)
        game.files["TallowickCompanion_Guide/TallowickGuideSync.lua"] = guideFiles.sync(...)
        game.world.player.level = 1
        return thrall(remember(game, saved):login(11509)).guide
    end
    local function entry(key, updatedAt)
        return ([[    ["%s"] = {
      name = "Thrall",
      updatedAt = %d,
      settings = { race = "troll", class = "warrior", start = "durotar", spec = "fury" },
      progress = {["s1"]="done",["s2"]="todo",["s4"]="deferred",["s5"]="skipped"},
      stepNotes = {["s1"]="Bring arrows",["s2"]=""},
    }]]):format(key, updatedAt)
    end
    local mine = 'updatedAt = 500, progress = { s3 = "done" }'
    for _, key in ipairs { "Everlook - Thrall", "Thrall", "THRALL" } do
        local guide = merge(mine, entry(key, 900))
        same({ s1 = "done", s4 = "deferred", s5 = "skipped" }, guide.progress, key)
        same({ race = "troll", class = "warrior", start = "durotar", spec = "arms" }, guide.settings)
        same({ s1 = "Bring arrows" }, guide.stepNotes)
        same(900, guide.lastDesktopSyncAt)
    end
    same({ s3 = "done" }, merge(mine, entry("Everlook - Thrall", 500)).progress, "not newer")
    same({ s3 = "done" }, merge('updatedAt = 1, lastDesktopSyncAt = 900, progress = { s3 = "done" }',
        entry("Everlook - Thrall", 900)).progress, "merged before")
    same({ s1 = "done", s4 = "deferred", s5 = "skipped" }, merge('pack = "former", updatedAt = 1000, '
        .. 'lastDesktopSyncAt = 900, progress = { s3 = "done" }', entry("Everlook - Thrall", 900)).progress,
        "another pack's marks")
    same({ s1 = "done", s4 = "deferred", s5 = "skipped" }, merge(
        'updatedAt = 4e9, progress = { s3 = "done" }', entry("Everlook - Thrall", 900)).progress,
        "a clock that was wrong")
    same({ s3 = "done" }, merge(mine, entry("Soulseeker - Thrall", 900)).progress, "another realm's namesake")
end)

test("marks of steps that a newer guide lacks wait for the day when it has them again", function()
    local game = remember(play { 'cat="note",sec="A",txt="Read this.",lvl=10' },
        'edition = "former", progress = { s1 = "done", gone = "skipped" }, manualSkips = { gone = true }')
    game:login(16001)
    same({ s1 = "done", gone = "skipped" }, thrall(game).guide.progress)
    same(true, thrall(game).guide.manualSkips.gone)
end)

test("a skip that was taken back is none of the player's when the guide skips the step later", function()
    local game = play { 'cat="note",sec="A",txt="Read this.",lvl=10',
        'cat="note",sec="A",txt="The rest.",lvl=10' }
    game:login(16001)
    game:click "Skip"
    game:click "Undo"
    local guide, record = engine(game), thrall(game)
    guide.getJourney(record):set(1, "skipped")
    guide.refreshGuideHUD()
    same("", statuses(game))
end)

local function warriorGuide(training)
    return { warrior = '{id="arms",name="Arms",short="Arms",role="Two-hander",talents={{s=10,e=60,'
        .. 'tree="Arms",t="Deflection",pts="5/5",note=""}},training={' .. training .. "}}" }
end

test("the level catch-up leaves what still matters", function()
    local steps = {
        'cat="travel",sec="A",txt="Get the flight path.",lvl=20,ess=true',
        'cat="accept",sec="A",txt="Accept Old from X.",lvl=20,qids={1}',
        'cat="accept",sec="A",txt="Accept Logged from X.",lvl=20,qids={2}',
        'cat="turn-in",sec="A",txt="Turn in Finished to X.",lvl=20,qids={3}',
        'cat="train",sec="A",txt="Train level 18 skills.",lvl=18',
        'cat="train",sec="A",txt="Train level 20 skills.",lvl=20',
        'cat="note",sec="A",txt="A class quest.",lvl=20,ess=true',
        'cat="note",sec="A",txt="A dungeon run.",lvl=35,path="dungeon"',
        'cat="accept",sec="B",txt="Accept New from Y.",lvl=28,qids={4}',
    }
    local game = play(steps, warriorGuide '[18]={p="essential",tr={},sk={}},[20]={p="essential",tr={},sk={}}')
    remember(game, 'progress = { s0 = "done" }, hud = { autoSync = false }')
    game.world.questLog, game.world.quests[2] = { 2 }, { title = "Logged" }
    game.world.completedQuests[3] = true
    game:login(16001)
    local guide, record = engine(game), thrall(game)
    for _, case in ipairs { { 21, "" }, { 28, ", s2 skipped, s4 done, s5 skipped" },
        { 29, ", s1 deferred, s2 skipped, s4 done, s5 skipped" } } do
        record.guide.progress = { s0 = "done" }
        guide.applyLevelCatchUp(record, case[1])
        same("s0 done" .. case[2], statuses(game), case[1])
    end
end)

test("an outleveled character is caught up by itself, and told so", function()
    for level, caughtUp in pairs { [29] = "", [30] = "s1 skipped" } do
        local game = play {
            'cat="accept",sec="A",txt="Accept Old from X.",lvl=28,qids={1}',
            'cat="accept",sec="B",txt="Accept New from X.",lvl=30,qids={2}',
        }
        game.world.player.level = level
        same(caughtUp, statuses(game:login(16001)), level)
        same(level == 30 and say .. "Auto-synced to Level 30 — skipped 1 outleveled Lv 28–29 step (preserved "
            .. "flight paths, class quests & active quests — click Undo to restore)." or nil, game.printed[1])
    end
end)

test("nothing else is skipped because an old quest was reopened", function()
    for keptOpen, skipped in pairs { ["s2 = true"] = "", [""] = ", s1 skipped, s2 skipped, s4 skipped" } do
        local game = play {
            'cat="travel",sec="A",txt="Go to Durotar.",lvl=20',
            'cat="accept",sec="A",txt="Accept Old from X.",lvl=20,qids={1}',
            'cat="accept",sec="A",txt="Accept Deep from X.",lvl=28,qids={2},path="dungeon"',
            'cat="accept",sec="A",txt="Accept Next from X.",lvl=26,qids={3}',
            'cat="accept",sec="B",txt="Accept New from X.",lvl=28,qids={4}',
        }
        remember(game, 'progress = { s0 = "done" }, keptOpen = { ' .. keptOpen .. " }")
        game.world.player.level = 28
        same("s0 done" .. skipped, statuses(game:login(16001)), keptOpen)
    end
end)

test("a level-up catches up a guide that has nothing else to judge", function()
    local game = play {
        'cat="accept",sec="A",txt="Accept Old from X.",lvl=28,qids={1}',
        'cat="accept",sec="B",txt="Accept New from X.",lvl=30,qids={2}',
    }
    game.world.player.level = 29
    game:login(16001):advance(3)
    game.world.player.level = 30
    game:fire("PLAYER_LEVEL_UP", 30)
    same("s1 skipped", statuses(game))
end)

test("the guide keeps the player's undo and does not repeat what was taken back", function()
    local game = play {
        'cat="note",sec="A",txt="An old note.",lvl=5',
        'cat="note",sec="A",txt="Another.",lvl=5',
        'cat="note",sec="B",txt="A new one.",lvl=10',
    }
    game.world.player.level = 5
    game:login(11509):advance(3)
    game:click("Skip")
    same("s1 skipped", statuses(game))
    game.world.player.level = 7
    game:fire("PLAYER_LEVEL_UP", 7)
    same("s1 skipped, s2 skipped", statuses(game))
    for _ = 1, 70 do
        game:fire("QUEST_LOG_UPDATE")
        game:advance(0.5)
    end
    same(2, #thrall(game).guide.history)
    game:click("Undo")
    game:logout()
    game:login():advance(1)
    same("s1 skipped", statuses(game))
    game:click("Undo")
    same("", statuses(game))
    for _ = 1, 61 do engine(game).changeWithUndo(thrall(game), function() end) end
    same(60, #thrall(game).guide.history)
end)

test("an undo leaves alone what has happened since", function()
    local game = play {
        'cat="note",sec="A",txt="An old note.",lvl=10',
        'cat="travel",sec="A",txt="Travel to Ratchet.",lvl=10',
        'cat="note",sec="A",txt="A new one.",lvl=10',
    }
    game:login(16001):advance(3)
    game:click("Skip")
    game.world.subZone = "Ratchet"
    game:fire("ZONE_CHANGED")
    same("s1 skipped, s2 done", statuses(game))
    game:click("Undo")
    same("s2 done", statuses(game))
end)

test("a trainer is worth the visit until two levels later", function()
    for level, status in pairs { [9] = "", [10] = "s1 done", [11] = "s1 done", [12] = "s1 skipped" } do
        local game = play { 'cat="train",sec="A",txt="Train level 10 skills.",lvl=10' }
        game.world.player.level = level
        game:login(11509)
        game:fire("TRAINER_SHOW")
        game:fire("TRAINER_CLOSED")
        same(status, statuses(game), level)
    end
end)

test("the next trainer on the way teaches what was missed, and none is worth a journey", function()
    local lesson = 'cat="train",sec="A",txt="Train level %d with %s.",lvl=%d,locs={{n="%s",z="%s",x=50,y=40}}'
    for zone, text in pairs { Durotar = "Learn what Frang has for you.", Tanaris = "Level to 18" } do
        local game = play { lesson:format(12, "Frang", 12, "Frang", "Durotar"),
            lesson:format(16, "Torm", 16, "Torm", "Mulgore"), 'cat="note",sec="A",txt="Later.",lvl=20' }
        remember(game, 'hud = { shown = true }, progress = { s1 = "done" }')
        game.world.player.level, game.world.zone = 16, zone
        game:login(16001):advance(3)
        sees(game, text)
    end
end)

test("only who teaches it ends a lesson", function()
    local game = play { 'cat="train",sec="A",txt="Learn First Aid from Rawrk.",badge="First Aid",lvl=10',
        'cat="train",sec="A",txt="Train level 10 with Frang.",lvl=10' }
    game:login(16001):advance(3)
    local function visit(isCraft, learned)
        game.world.teachesCraft = isCraft
        game:fire("TRAINER_SHOW")
        game:fire("TRAINER_CLOSED")
        same(learned, statuses(game))
    end
    visit(false, "")
    visit(true, "s1 done")
    visit(true, "s1 done")
    visit(false, "s1 done, s2 done")
end)

test("a lesson that still brings something new is not passed over", function()
    local lesson = 'cat="train",sec="A",txt="Train level %d with Frang.",lvl=%d'
    local game = play { lesson:format(20, 20), lesson:format(22, 24), lesson:format(24, 25) }
    game.world.player.level = 20
    game:login(16001):advance(3)
    for _, visit in ipairs { { 20, "s1 done" }, { 24, "s1 done, s2 done, s3 skipped" } } do
        local level, learned = unpack(visit)
        game.world.player.level = level
        game:fire("PLAYER_LEVEL_UP", level)
        game:fire("TRAINER_SHOW")
        game:fire("TRAINER_CLOSED")
        game:advance(3)
        same(learned, statuses(game))
    end
end)

test("a training step ends with the spell that was learned", function()
    for interface in pairs(Game.clients) do
        local game = play { 'cat="train",sec="A",txt="Train level 10 skills.",lvl=10' }
        game:login(interface)
        game:fire("TRAINER_SHOW")
        game:fire("LEARNED_SPELL_IN_SKILL_LINE", 100)
        same("s1 done", statuses(game), interface)
    end
end)

test("the world moves the route, one step an event", function()
    local game = play({
        'cat="travel",sec="A",txt="Set your hearthstone to The Crossroads.",lvl=10',
        'cat="travel",sec="A",txt="Get the flight path.",lvl=10,locs={{n="Devrak",z="The Barrens"}}',
        'cat="train",sec="A",txt="Train level 10 skills.",lvl=10',
        'cat="supplies",sec="A",txt="Buy food.",lvl=10',
        'cat="supplies",sec="A",txt="Buy arrows.",lvl=10',
        'cat="travel",sec="A",txt="Go to the oasis.",lvl=10,locs={{n="Oasis",z="The Barrens",x=45.0,y=22.0}}',
        'cat="travel",sec="A",txt="Return to the Crossroads, and rest.",lvl=10',
        'cat="note",sec="A",txt="Reach level 11.",lvl=10',
    }, warriorGuide '[10]={p="essential",tr={"Cleave"},sk={}}')
    local world = game.world
    game:login(11509):advance(3)
    local function expect(count, event, ...)
        game:fire(event, ...)
        local done = {}
        for number = 1, count do done[number] = "s" .. number .. " done" end
        same(table.concat(done, ", "), statuses(game), event)
    end
    expect(0, "TAXIMAP_OPENED")
    expect(1, "HEARTHSTONE_BOUND")
    expect(1, "TAXIMAP_OPENED")
    world.zone, world.subZone = "The Barrens", "The Crossroads"
    expect(2, "UI_INFO_MESSAGE", 395, "New flight path discovered!")
    expect(2, "TRAINER_CLOSED")
    expect(2, "LEARNED_SPELL_IN_SKILL_LINE")
    expect(2, "TRAINER_SHOW")
    expect(3, "TRAINER_CLOSED")
    expect(3, "MERCHANT_SHOW")
    expect(4, "MERCHANT_CLOSED")
    expect(4, "MERCHANT_CLOSED")
    expect(4, "MERCHANT_SHOW")
    expect(5, "MERCHANT_CLOSED")
    world.subZone, world.x, world.y = "The Lushwater Oasis", 0.46, 0.24
    expect(6, "ZONE_CHANGED")
    world.subZone = "The Crossroads"
    game.world.player.level = 11
    expect(8, "PLAYER_LEVEL_UP", 11)
end)

test("an inn that comes much later is still to be seen", function()
    local game = play {
        'cat="travel",sec="A",txt="Set your hearthstone to Brill.",lvl=12',
        'cat="accept",sec="A",txt="Accept Teeth from X.",lvl=12,qids={788}',
        'cat="travel",sec="A",txt="Set your hearthstone to Brill.",lvl=13',
    }
    game.world.bindLocation, game.world.player.level = "Brill", 10
    game:login(11509):advance(3)
    same("s1 done", statuses(game))
end)

test("nobody goes to a place and back for what is left out", function()
    local game = play {
        'cat="accept",sec="A",txt="Accept Teeth from X.",lvl=10,qids={788}',
        'cat="travel",sec="A",txt="Travel into the Barrens.",lvl=10,locs={{n="Inn",z="The Barrens"}}',
        'cat="objectives",sec="A",txt="Hunt boars.",lvl=10,qids={788}',
        'cat="travel",sec="A",txt="Return to Razor Hill.",lvl=10,locs={{n="Razor Hill",z="Durotar"}}',
        'cat="travel",sec="A",txt="Travel to Orgrimmar.",lvl=10,locs={{n="Gate",z="Orgrimmar"}}',
    }
    game.world.zone, game.world.subZone = "Durotar", "Razor Hill"
    game:login(16001)
    sees(game, "#1 · Lv 10 · A")
    game:click("Skip")
    sees(game, "#5 · Lv 10 · A")
end)

test("whoever lands has flown, by whatever means", function()
    for text, town in pairs { ["Fly to Camp Taurajo; Tal has the wind riders ready."] = "Camp Taurajo",
        ["Talk to Zarise and fly to the Sepulcher."] = "The Sepulcher",
        ["Cast Teleport: Moonglade."] = "Moonglade" } do
        local game = play { ('cat="travel",sec="A",txt="%s",lvl=10'):format(text) }
        game:login(11509)
        game.world.subZone = town
        game:fire("ZONE_CHANGED")
        same("s1 done", statuses(game), text)
    end
end)

------------------------------------------------------------------------------------------------------------
-- The window

local function notes(count, level)
    local steps = {}
    for number = 1, count do
        steps[number] = ('cat="note",sec="A",txt="Note %d.",lvl=%d'):format(number, level)
    end
    return steps
end

-- Goes on playing at another level, with the progress of the last session.
local function resume(game, progress, level, more)
    game.world.player.level = level
    local guide = ("hud = { shown = true }, progress = { %s } %s"):format(progress, more or "")
    return remember(game, guide):login(16001)
end

test("the window tells how far the character is", function()
    local progress = {}
    for number = 1, 42 do
        progress[number] = ('s%d = "%s"'):format(number, number > 30 and "skipped" or "done")
    end
    local game = play(notes(120, 10))
    game.world.questLog = { "Durotar", 1, 2 }
    resume(game, table.concat(progress, ","), 11)
    sees(game, "42/120 (35%)")
    sees(game, "Thrall Storm · Lv 11 Orc Warrior · 2/40 log")
    sees(game, "#43 · Lv 10 · A")
    sees(game, "NOTE #47 Note 47.")
    sees(game, "Note 48.", true)
end)

test("the window follows the character's level and experience", function()
    local game = resume(play { 'cat="note",sec="A",txt="Later.",lvl=14' }, "", 10)
    sees(game, "Level to 12")
    sees(game, "~7500 XP (99%) remaining to Lv 11.")
    game.world.player.xp = 3800
    game:fire("QUEST_LOG_UPDATE")
    game:advance(1)
    sees(game, "~3800 XP (50%) remaining to Lv 11.")
    game.world.player.level = 12
    game:fire("PLAYER_LEVEL_UP", 12)
    sees(game, "#1 · Lv 14 · A")
end)

test("the window follows a quest that brought no experience", function()
    local game = play(notes(3, 10))
    game.world.questLog = { "Durotar", 1, 2 }
    resume(game, "", 10):advance(2)
    sees(game, "2/40 log")
    game.world.questLog = { "Durotar", 2 }
    game:fire("QUEST_TURNED_IN", 1, 0, 0)
    sees(game, "1/40 log")
end)

test("steps that are too early wait, and the card names the level", function()
    local game = play { 'cat="note",sec="A",txt="Now.",lvl=27', 'cat="note",sec="A",txt="Later.",lvl=28',
        'cat="train",sec="A",txt="Train level 26 skills.",lvl=26' }
    resume(game, "", 25)
    sees(game, "Now.")
    sees(game, "Later.", true)
    game:click("Skip")
    sees(game, "Level to 26 — next 2 guide steps unlock at Lv 26 (grind locally, run a dungeon, or check "
        .. "Later queue).\nStay & grind ~7500 XP (99% left) in your current zone to limit travel time.")
    game:click("Undo")
    sees(game, "Now.")
end)

test("whoever is there with a quest does it as soon as that can be done", function()
    local game = play {
        'cat="objectives",sec="A",txt="Hunt boars.",lvl=14,min=10,qids={788},locs={{n="Den",z="Durotar"}}',
        'cat="turn-in",sec="A",txt="Turn in Teeth to X.",lvl=14,min=10,qids={788},locs={{n="X",z="Durotar"}}',
    }
    game.world.zone, game.world.player.level = "Durotar", 10
    game:login(16001)
    sees(game, "Level to 12")
    game.world.questLog = { 788 }
    game.world.quests[788] = { title = "Teeth", objectives = { { text = "0/8" } } }
    game:fire("QUEST_ACCEPTED", 788)
    game:advance(1)
    sees(game, "#1 · Lv 14 · A")
end)

test("what the guide skipped by itself comes back, what the player skipped does not", function()
    local game = play({
        'cat="note",sec="A",txt="By itself.",lvl=22',
        'cat="note",sec="A",txt="By hand.",lvl=22',
        'cat="train",sec="A",txt="Train level 20 skills.",lvl=22',
        'cat="note",sec="A",txt="The rest.",lvl=22',
    }, warriorGuide '[20]={p="skip-visit",tr={},sk={}}')
    resume(game, 's1 = "skipped", s2 = "skipped"', 21, ", manualSkips = { s2 = true }")
    same("s2 skipped, s3 skipped", statuses(game))
    game:advance(5)
    same("s2 skipped, s3 skipped", statuses(game))
end)

test("whoever leaves a quest out is not asked to do it, unless it is taken after all", function()
    local game = play {
        'cat="accept",sec="A",txt="Accept Teeth from X.",lvl=10,qids={788}',
        'cat="objectives",sec="A",txt="Hunt boars.",lvl=10,qids={788}',
        'cat="turn-in",sec="A",txt="Turn in Teeth to X.",lvl=10,qids={788}',
        'cat="note",sec="A",txt="A note.",lvl=10',
    }
    game:login(16001)
    game:click("Skip")
    sees(game, "#4 · Lv 10 · A")
    game:advance(60)
    game.world.questLog, game.world.quests[788] = { 788 }, { title = "Teeth" }
    game:fire("QUEST_ACCEPTED", 788)
    sees(game, "#2 · Lv 10 · A")
    game.world.questLog = {}
    game:fire("QUEST_REMOVED", 788)
    game:advance(2)
    sees(game, "#4 · Lv 10 · A")
end)

test("a quest that is taken after all needs the steps that were done for others meanwhile", function()
    local game = play {
        'cat="accept",sec="A",txt="Accept Teeth from X.",lvl=10,qids={1}',
        'cat="accept",sec="A",txt="Accept Claws from X.",lvl=10,qids={2}',
        'cat="objectives",sec="A",txt="Hunt boars.",lvl=10,qids={1,2}',
        'cat="turn-in",sec="A",txt="Turn in Teeth and Claws to X.",lvl=10,qids={1,2}',
        'cat="note",sec="A",txt="A note.",lvl=10',
    }
    local world = game.world
    game:login(16001):advance(3)
    game:click("Skip")
    world.completedQuests[2] = true
    game:fire("QUEST_TURNED_IN", 2, 100, 0)
    game:advance(1)
    sees(game, "#5 · Lv 10 · A")
    world.questLog, world.quests[1] = { 1 }, { title = "Teeth", objectives = { { text = "Boars: 0/1" } } }
    game:fire("QUEST_ACCEPTED", 1)
    game:advance(1)
    sees(game, "#3 · Lv 10 · A")
    world.quests[1].complete = true
    game:fire("QUEST_LOG_UPDATE")
    game:advance(1)
    sees(game, "#4 · Lv 10 · A")
end)

test("whoever has an errand from somebody else is led on with it", function()
    local game = play {
        'cat="accept",sec="A",txt="Accept Call of Fire from Xanis.",lvl=10,qids={1523}',
        'cat="turn-in",sec="A",txt="Turn in Call of Fire to Kranal.",lvl=10,qids={1523}',
        'cat="note",sec="A",txt="A note.",lvl=10',
    }
    game.world.questLog, game.world.quests[2984] = { 2984 }, { title = "Call of Fire" }
    game:login(16001)
    sees(game, "#2 · Lv 10 · A")
    game.world.questLog, game.world.quests[2984] = {}, nil
    game.world.completedQuests[2984] = true
    game:fire("QUEST_TURNED_IN", 2984, 100, 0)
    game:advance(2)
    sees(game, "#3 · Lv 10 · A")
end)

test("whoever was not given a quest is not sent to those that follow it", function()
    local game = play({
        'cat="accept",sec="A",txt="Accept Teeth from X.",lvl=10,qids={1}',
        'cat="turn-in",sec="A",txt="Turn in Teeth to X.",lvl=10,qids={1}',
        'cat="accept",sec="B",txt="Accept Claws and Tails from X.",lvl=10,qids={2,5}',
        'cat="accept",sec="C",txt="Accept Horns from X.",lvl=10,qids={3}',
        'cat="accept",sec="C",txt="Accept Hides from X.",lvl=10,qids={4}',
    }, nil, nil, "[2]={{1}},[3]={{2,9},{1}},[4]={{1,5}}")
    game:login(16001):advance(3)
    game:click("Skip")
    sees(game, "#3 · Lv 10 · B")
    game.world.questLog, game.world.quests[5] = { 5 }, { title = "Tails" }
    game:fire("QUEST_ACCEPTED", 5)
    sees(game, "#5 · Lv 10 · C")
    game.world.questLog, game.world.quests[1] = { 1, 5 }, { title = "Teeth" }
    game:fire("QUEST_ACCEPTED", 1)
    same("s1 skipped", statuses(game))
    sees(game, "#2 · Lv 10 · A")
    game.world.questLog, game.world.quests[1], game.world.completedQuests[1] = { 5 }, nil, true
    game:fire("QUEST_TURNED_IN", 1, 100, 0)
    game:advance(1)
    sees(game, "#3 · Lv 10 · B") -- Claws are offered now
end)

test("what follows a quest that the route knows nothing of waits until that one is done", function()
    local game = play({
        'cat="accept",sec="A",txt="Accept Teeth from X.",lvl=10,qids={1}',
        'cat="accept",sec="A",txt="Accept Hides from X.",lvl=10,qids={2}',
    }, nil, nil, "[2]={{1,5}}")
    local world = game.world
    world.questLog, world.quests[5] = { 5 }, { title = "Tails" }
    game:login(16001):advance(3)
    game:click("Skip")
    sees(game, "#2 · Lv 10 · A", true)
    world.questLog, world.quests[5], world.completedQuests[5] = {}, nil, true
    game:fire("QUEST_TURNED_IN", 5, 100, 0)
    game:advance(1)
    sees(game, "#2 · Lv 10 · A")
end)

test("before its entrance a dungeon is skipped as a whole, and inside a quest alone", function()
    local path, steps = ',path="cave",conds={"Optional dungeon"},lvl=10,sec="A"', {}
    for number, step in ipairs {
        'cat="accept",txt="Accept One.",qids={1}', 'cat="accept",txt="Accept Two.",qids={2}',
        'cat="travel",txt="Gather a group and travel into the Cave.",badge="Form a group"',
        'cat="objectives",txt="Do One.",qids={1}', 'cat="objectives",txt="Do Two.",qids={2}',
        'cat="travel",txt="Return to the Cave.",badge="Form a group"',
        'cat="objectives",txt="Do Three.",qids={3}', 'cat="turn-in",txt="Turn in Three.",qids={3}',
        'cat="travel",txt="Head back.",locs={{n="X",z="Ashenvale"}}',
        'cat="turn-in",txt="Turn in Two.",qids={2}',
    } do steps[number] = step .. path end
    steps[11] = 'cat="accept",txt="Accept Follower.",qids={4},lvl=10,sec="A"'
    steps[12] = 'cat="note",txt="The rest.",lvl=10,sec="A"'
    local game = play(steps, nil, '{id="cave",kind="dungeon",title="Cave"}', "[4]={{1}}")
    resume(game, 's1 = "deferred"', 10)
    game:click("Skip")
    sees(game, "#12 · ")
    game:click("Undo")
    sees(game, "#2 · ")

    local world = game.world
    world.questLog = { 1, 2 }
    for id = 1, 2 do
        world.quests[id] = { title = "Quest " .. id, objectives = { { text = "Deeds: 0/1" } } }
    end
    resume(game, 's3 = "done"', 10)
    sees(game, "#4 · ")
    game:click("Skip")
    sees(game, "#5 · ")
    world.quests[2].complete = true
    game:fire("QUEST_LOG_UPDATE")
    game:advance(1)
    sees(game, "#6 · ")
    game:click("Skip")
    sees(game, "#9 · ")
end)

test("whoever skips the work of a quest is not asked to turn it in, unless it is done after all", function()
    local game = play({
        'cat="accept",sec="A",txt="Accept Spiders from X.",lvl=10,qids={1}',
        'cat="objectives",sec="A",txt="Hunt the queen.",lvl=10,conds={"Elite"},qids={1}',
        'cat="turn-in",sec="A",txt="Turn in Spiders to X.",lvl=10,qids={1}',
        'cat="accept",sec="A",txt="Accept Webs from X.",lvl=10,qids={2}',
        'cat="note",sec="A",txt="A note.",lvl=10',
    }, nil, nil, "[2]={{1}}")
    local world = game.world
    world.questLog, world.quests[1] = { 1 }, { title = "Spiders", objectives = { { text = "Queen: 0/1" } } }
    game:login(16001):advance(3)
    sees(game, "#2 · Lv 10 · A")
    game:click("Skip")
    sees(game, "#5 · Lv 10 · A")
    sees(game, "Left out, and can be abandoned: Spiders")
    world.quests[1].objectives[1].text = "Queen: 1/1"
    game:fire("QUEST_LOG_UPDATE")
    game:advance(1)
    sees(game, "#3 · Lv 10 · A")
    sees(game, "can be abandoned", true)
end)

test("who skips a part of a quest still does the others, and the bags tell which are done", function()
    local game = play { 'cat="accept",sec="A",txt="Accept Fire from X.",lvl=10,qids={1}',
        'cat="objectives",sec="A",txt="Get the tar.",lvl=10,qids={1},parts={{q=1,item=5,n=2}}',
        'cat="objectives",sec="A",txt="Get the pouch.",lvl=10,qids={1},parts={{q=1,item=6,n=1}}',
        'cat="turn-in",sec="A",txt="Turn in Fire to X.",lvl=10,qids={1}',
        'cat="accept",sec="A",txt="Accept Water from Y.",lvl=10,qids={2}' }
    game.world.quests[1] = { title = "Fire", objectives = { { text = "Tar: 0/2" } } }
    game.world.questLog = { 1 }
    game:login(16001)
    sees(game, "#2 · Lv 10")
    game:click "Skip"
    sees(game, "#3 · Lv 10")
    sees(game, "can be abandoned", true)
    game:click "Skip"
    sees(game, "#5 · Lv 10")
    sees(game, "can be abandoned: Fire")
    game:click "Undo"
    game:click "Undo"
    game:click "OBJECTIVES #3" -- the next row
    same("s1 done, s2 skipped", statuses(game))
    game.world.itemCounts[6] = 1
    game:fire("BAG_UPDATE_DELAYED")
    game:advance(1)
    same("s1 done, s2 skipped, s3 done", statuses(game))
    sees(game, "#5 · Lv 10") -- the turn-in waits
    local saved = game:logout().TallowickCompanionDB.characters[game:characterKey()]
    same({ ["5"] = 0, ["6"] = 1 }, saved.quests.active["1"].items)
end)

test("a postponed step of a quest that is left out stays postponed", function()
    local game = play {
        'cat="accept",sec="A",txt="Accept Teeth from X.",lvl=10,qids={788}',
        'cat="objectives",sec="A",txt="Hunt boars.",lvl=10,objs={{q="Teeth",qid=788,act="complete"}}',
    }
    resume(game, 's1 = "skipped", s2 = "deferred"', 10, ", manualSkips = { s1 = true }")
    same("s1 skipped, s2 deferred", statuses(game))
end)

test("an abandoned quest is offered again where it is taken, and elsewhere left out", function()
    for zone, number in pairs { Durotar = "#1", Ashenvale = "#3" } do
        local game = play {
            'cat="accept",sec="A",txt="Accept Teeth from X.",lvl=10,qids={1},locs={{n="X",z="Durotar"}}',
            'cat="turn-in",sec="A",txt="Turn in Teeth to X.",lvl=10,qids={1},locs={{n="X",z="Durotar"}}',
            'cat="note",sec="A",txt="A note.",lvl=10',
        }
        game.world.questLog, game.world.quests[1] = { 1 }, { title = "Teeth", complete = true }
        game:login(16001):advance(3)
        sees(game, "#2 · Lv 10 · A")
        game.world.questLog, game.world.zone = {}, zone
        game:fire("QUEST_REMOVED", 1)
        game:advance(1)
        sees(game, number .. " · Lv 10 · A")
    end
end)

test("whoever comes late begins with a quest of their level, and goes on from there", function()
    local accept = 'cat="accept",sec="A",txt="Accept Quest %d from X.",lvl=%d,qids={%d},locs={{n="X",z="%s"}}'
    local game = play {
        'cat="travel",sec="A",txt="Learn the flight path.",lvl=10,ess=true',
        accept:format(1, 30, 1, "Durotar") .. ",entry=true",
        accept:format(2, 35, 2, "Ashenvale") .. ",entry=true",
        accept:format(3, 36, 3, "Durotar") .. ",entry=true",
        accept:format(4, 37, 4, "Durotar"),
    }
    game.world.player.level = 35
    game:login(16001):advance(3)
    sees(game, "#4 · Lv 36 · A")
    same("s1 done, s2 skipped, s3 skipped", statuses(game))
    game.world.player.level, game.world.zone = 36, "Ashenvale"
    game:fire("PLAYER_LEVEL_UP", 36)
    game:logout()
    game:login():advance(3)
    same("s1 done, s2 skipped, s3 skipped", statuses(game))
end)

test("who has played without the guide begins with what there is to do in the same land", function()
    local step = 'cat="%s",sec="%s",txt="%s Quest %d.",lvl=%d,qids={%d},locs={{n="X",z="%s"}}'
    local steps = { step:format("accept", "A", "Accept", 1, 34, 1, "Durotar"),
        step:format("accept", "A", "Accept", 2, 34, 2, "Durotar"),
        step:format("accept", "B", "Accept", 3, 35, 3, "Ashenvale"),
        step:format("objectives", "C", "Do", 4, 35, 4, "Durotar") }
    for number = 5, 40 do
        steps[number] = step:format("turn-in", "D", "Turn in", number, 36, number, "Desolace")
    end
    steps[41] = step:format("accept", "E", "Accept", 41, 36, 41, "Alterac Mountains") .. ",entry=true"
    local game = play(steps, nil, nil, "[2]={{1}}")
    local world = game.world
    for number = 5, 40 do world.completedQuests[number] = true end
    world.questLog, world.quests[4] = { 4 }, { title = "Quest 4", objectives = { { text = "Deeds: 0/1" } } }
    world.player.level = 36
    game:login(16001):advance(3)
    sees(game, "Accept Quest 1.")
    same({ "skipped" }, { thrall(game).guide.progress.s3 })
    game:logout()
    game:login():advance(3)
    sees(game, "Accept Quest 1.")
end)

test("what is taken back stays open at any level, until its quest is done", function()
    local game = play {
        'cat="accept",sec="A",txt="Accept Old from X.",lvl=10,qids={1}',
        'cat="accept",sec="B",txt="Accept New from X.",lvl=20,qids={2}',
    }
    resume(game, 'begun = "done"', 12)
    same("begun done, s1 skipped", statuses(game))
    game:click("Undo")
    for level = 13, 15 do
        game.world.player.level = level
        game:fire("PLAYER_LEVEL_UP", level)
        game:logout()
        game:login():advance(3)
        same("begun done", statuses(game), level)
    end
    game.world.completedQuests[1] = true
    game:fire("QUEST_TURNED_IN", 1)
    same("begun done, s1 done", statuses(game))
end)

test("the hearthstone is asked for where it leads to the step's town", function()
    local step = 'cat="travel",sec="A",lvl=10,txt="Use your hearthstone: it takes you straight back.",'
        .. 'locs={{n="The Undercity",z="Undercity",x=67.7,y=37.9}}'
    for bound, text in pairs { Undercity = "Use your hearthstone", Brill = "Make your way to The" } do
        local game = play { step }
        game.world.bindLocation = bound
        game:login(16001)
        sees(game, text)
    end
end)

test("a note about a quest does not come and go while the character has its level", function()
    local steps = notes(29, 10)
    steps[1] = 'cat="note",sec="A",txt="Mind the boars.",lvl=10,qids={5}'
    steps[28] = 'cat="accept",sec="A",txt="Accept Teeth from X.",lvl=10,qids={788}'
    steps[29] = 'cat="accept",sec="A",txt="Accept Claws from X.",lvl=10,qids={789}'
    local game = play(steps)
    game.world.completedQuests = { [788] = true, [789] = true }
    resume(game, "", 10)
    local updatedAt = thrall(game).guide.updatedAt
    game:advance(60)
    game.world.questLog, game.world.quests[6] = { 6 }, { title = "Other" }
    game:fire("QUEST_LOG_UPDATE")
    game:advance(1)
    same(updatedAt, thrall(game).guide.updatedAt)
end)

test("a row skips ahead in one action that can be undone", function()
    local game = resume(play(notes(6, 10)), "", 10)
    game:click("NOTE #4")
    same("s1 skipped, s2 skipped, s3 skipped", statuses(game))
    game:fire("QUEST_LOG_UPDATE")
    game:advance(1)
    same("s1 skipped, s2 skipped, s3 skipped", statuses(game))
    game:click("Undo")
    same("", statuses(game))
end)

-- The first quest is elsewhere, and no journey leads there. The last step may come before it.
test("whoever has left the route first does what it has here, if that can be done", function()
    local here, far = ',locs={{n="Y",z="Durotar"}}', ',locs={{n="Y",z="Ashenvale"}}'
    local turnIn, work = 'cat="turn-in",txt="Turn in Near.",qids={2}', 'cat="objectives",txt="Hunt.",qids={2}'
    local accept = 'cat="accept",txt="Accept Near.",qids={2}'
    local begun = { title = "Near", objectives = { { text = "Boar slain: 3/8" } } }
    local complete = { title = "Near", complete = true }
    local otherTurnIn = 'cat="turn-in",txt="Turn in Other.",qids={3}'
    local journey = 'cat="travel",txt="Fly to Astranaar."' .. far
    for number, case in ipairs {
        { turnIn .. far, complete, false }, { turnIn .. here, complete, true },
        { turnIn .. here, begun, false }, { turnIn .. here, { title = "Near" }, true },
        { work .. here, begun, true }, { work .. far, begun, false }, { work .. here, nil, false },
        { accept .. here, nil, true }, { accept .. far, nil, false }, { accept .. here, nil, false, journey },
        { accept .. here, nil, true, otherTurnIn }, { accept .. here, nil, false, otherTurnIn, "[2]={{3}}" },
        { 'cat="train",txt="Train level 10 skills."' .. here, nil, true },
        { 'cat="train",txt="Train level 11 skills."' .. here, nil, false },
    } do
        local steps = notes(9, 10)
        steps[1] = 'cat="accept",sec="A",txt="Accept Far from X.",lvl=10,qids={1}' .. far
        steps[5] = case[4] and 'sec="A",lvl=10,' .. case[4] or steps[5]
        steps[9] = 'sec="A",lvl=10,' .. case[1]
        local game = play(steps, nil, nil, case[5])
        game.world.questLog, game.world.quests[2] = { case[2] and 2 }, case[2]
        resume(game, 'begun = "done"', 10)
        same(case[3] and "#9" or "#1", game:seen():match "#%d+", number)
    end
end)

test("before the route leads away, quests are done that were taken earlier than it says", function()
    local here, far = ',locs={{n="Y",z="Durotar"}}', ',locs={{n="Y",z="Ashenvale"}}'
    local turnIn = 'cat="turn-in",txt="Turn in Near.",qids={2}' .. here
    local accept = 'cat="accept",txt="Accept Near.",qids={2}' .. here
    local journey = 'cat="travel",txt="Fly."' .. far
    for steps, number in pairs {
        [{ 'cat="accept",txt="Accept Other.",qids={1}' .. here, journey, accept, turnIn }] = "#1",
        [{ journey, 'cat="accept",txt="Accept Far.",qids={1}' .. far, accept, turnIn }] = "#4",
        [{ accept, journey, 'cat="accept",txt="Accept Far.",qids={1}' .. far, turnIn }] = "#2",
    } do
        for index, step in ipairs(steps) do steps[index] = 'sec="A",lvl=10,' .. step end
        local game = play(steps)
        game.world.questLog, game.world.quests[2] = { 2 }, { title = "Near", complete = true }
        resume(game, 'begun = "done"', 10)
        same(number, game:seen():match "#%d+")
    end
end)

test("with a full quest log, the quests in it come first: those here, and then those elsewhere", function()
    local function at(zone) return (',sec="A",lvl=10,locs={{n="Y",z="%s"}}'):format(zone) end
    for number, case in ipairs {
        { size = 3, zone = "Durotar", next = "#1" }, { size = 2, zone = "Durotar", next = "#5" },
        { size = 2, zone = "Feralas", next = "#2" }, { size = 2, zone = "Ashenvale", next = "#3" },
    } do
        local game = play {
            'cat="accept",txt="Accept New.",qids={1}' .. at "Durotar",
            'cat="travel",txt="Fly to Astranaar."' .. at "Ashenvale",
            'cat="turn-in",txt="Turn in Far.",qids={2}' .. at "Ashenvale",
            'cat="travel",txt="Fly to Orgrimmar."' .. at "Durotar",
            'cat="turn-in",txt="Turn in Near.",qids={3}' .. at "Durotar",
        }
        append(game, "TallowickGuideData.questLogSize = " .. case.size)
        game.world.questLog, game.world.zone = { 2, 3 }, case.zone
        for id = 2, 3 do game.world.quests[id] = { title = "Quest " .. id, complete = true } end
        resume(game, 'begun = "done"', 10)
        same(case.next, game:seen():match "#%d+", number)
    end
end)

test("the player is asked to make room in the quest log before the journey to a new quest", function()
    for size, number in ipairs { "#2", "#1" } do
        local game = play {
            'cat="travel",sec="A",txt="Fly to Astranaar.",lvl=10,locs={{n="Astranaar",z="Ashenvale"}}',
            'cat="accept",sec="A",txt="Accept New from X.",lvl=10,qids={1},locs={{n="X",z="Ashenvale"}}',
            'cat="accept",sec="A",txt="Accept High from X.",lvl=20,qids={3}',
        }
        append(game, "TallowickGuideData.questLogSize = " .. size)
        game.world.questLog, game.world.quests[2] = { 2 }, { title = "Errand" }
        resume(game, 'begun = "done"', 10)
        same(number, game:seen():match "#%d+")
        sees(game, "No room in your quest log", size == 2)
    end
end)

test("no lesson is worth a journey of its own", function()
    for zone, number in pairs { Orgrimmar = "#1", Feralas = "#2" } do
        local game = play {
            'cat="train",sec="A",txt="Train level 10 skills.",lvl=10,locs={{n="Orgrimmar",z="Orgrimmar"}}',
            'cat="travel",sec="B",txt="Fly to Tanaris.",lvl=10,locs={{n="Gadgetzan",z="Tanaris"}}',
        }
        game.world.zone = zone
        resume(game, 'begun = "done"', 10)
        sees(game, number .. " · Lv 10")
    end
end)

test("only a quest that follows another one waits for its turn-in", function()
    for chains, number in pairs { ["[2]={{1}}"] = "#3", [""] = "#2" } do
        local game = play({
            'cat="turn-in",sec="A",txt="Turn in Teeth to X.",lvl=10,qids={1}',
            'cat="accept",sec="A",txt="Accept Claws from X.",lvl=10,qids={2},locs={{n="X",z="Durotar"}}',
            'cat="note",sec="A",txt="A note.",lvl=10',
        }, nil, nil, chains)
        resume(game, 's1 = "skipped"', 10, ", manualSkips = { s1 = true }")
        sees(game, number .. " · Lv 10 · A")
    end
end)

test("who arrives has done the step that led there, although an earlier one is open", function()
    local game = play {
        'cat="turn-in",sec="A",txt="Turn in Far to X.",lvl=10,qids={1},locs={{n="X",z="Ashenvale"}}',
        'cat="travel",sec="A",txt="Travel to Tirisfal Glades.",lvl=10,locs={{n="Tower",z="Durotar"}}',
        'cat="accept",sec="A",txt="Accept Near from Y.",lvl=10,qids={2},locs={{n="Y",z="Tirisfal Glades"}}',
    }
    resume(game, "", 10)
    sees(game, "#2 · Lv 10 · A")
    game.world.zone = "Tirisfal Glades"
    game:fire("ZONE_CHANGED_NEW_AREA")
    same("s2 done", statuses(game))
    sees(game, "#3 · Lv 10 · A")
end)

test("a dungeon that was put off comes back at the end, until the player is inside", function()
    local game = play {
        'cat="travel",sec="A",txt="Travel into Ragefire Chasm.",lvl=10,path="rfc",badge="Form a group"',
        'cat="note",sec="A",txt="Look around.",lvl=10,path="rfc"',
    }
    resume(game, "", 10)
    engine(game).setGuideStepManual(thrall(game), "s1", "deferred")
    sees(game, "Travel into Ragefire Chasm.")
    game.world.zone = "Ragefire Chasm"
    game:fire("ZONE_CHANGED_NEW_AREA")
    sees(game, "Look around.")
end)

test("the player chooses race, route and spec", function()
    local game = play(valley, warriorGuide '[10]={p="essential",tr={"Rend","Charge"},sk={"Taunt"}}')
    resume(game, "", 10)
    sees(game, "Spec:", true)
    game:click("Route")
    game:click("Prot (Shield)")
    same("prot", thrall(game).guide.settings.spec)
    game:click("Troll")
    game:click("Mulgore")
    same({ race = "troll", class = "warrior", start = "tauren", spec = "prot" }, thrall(game).guide.settings)
    game:click("Build")
    sees(game, "Arms (Two-hander)\nLv 10 Talent: Arms — Deflection (5/5)\nLv 10 Train: Rend, Charge\n"
        .. "Lv 10 Skip: Taunt")
    game:click("Route")
    game:click("Auto: ON")
    game.world.questLog = { 788 }
    game:fire("QUEST_ACCEPTED", 788)
    same("", statuses(game))
    game:click("Auto: OFF")
    same("s1 done", statuses(game))

    game = play(valley)
    game.world.player.classFile, game.world.player.raceFile = "HUNTER", "Murloc"
    game.world.player.race = "Murloc"
    resume(game, "", 10)
    sees(game, "Choose Route")
    sees(game, "Spec:", true)
    game:click("Tauren")
    same({ race = "tauren", class = "hunter", start = "tauren", spec = "bm" }, thrall(game).guide.settings)
end)

test("another character's guide is its own", function()
    local game = play(valley)
    remember(game, "hud = { shown = true }", [[
        ["Everlook - Jaina"] = { name = "Jaina", class = "MAGE", raceKey = "troll", level = 20, lastSeen = 5,
            quests = { completedCsv = "788", active = { ["790"] = { complete = true } } } },]])
    game:login(16001)
    game:click("Chars (2)")
    game:click("Jaina Lv 20 Mage")
    sees(game, "Jaina (Alt) · Lv 20 Troll Mage · 1/40 log")
    game:click("Sync")
    same({ s1 = "done", s2 = "done", s3 = "done", s5 = "skipped" },
        game.env.TallowickCompanionDB.characters["Everlook - Jaina"].guide.progress)
    same("", statuses(game))
    same(say .. "Synced Level 20 (1 completed quest detected) — caught up 4 steps (flight paths, class "
        .. "quests & active log quests preserved; click Undo to restore).", game.printed[1])
end)

test("the way to a step and its quests can be tracked", function()
    -- WoW Forever tracks quests by itself, and an add-on would only break that.
    for interface, expected in pairs { [11509] = { "", 788 }, [16001] = { " [Map Pin Set]", 5 } } do
        local game = play {
            'cat="travel",sec="A",txt="Go.",lvl=10,locs={{n="Den",z="Durotar",x=53.0,y=44.0}}',
            'cat="note",sec="A",txt="Track.",lvl=10,track={{q={{id=788,n="Teeth"},{id=1,n="Other"}}}}',
        }
        game.world.questLog, game.world.watchedQuests = { 5, 788 }, { 5 }
        game:login(interface)
        sees(game, "5.0 · Den — Durotar (53.0, 44.0)")
        local marked
        rawset(game.env, "TomTom", { AddWaypoint = function(_, map, x, y, options)
            marked = { map, x, y, options.title }
        end })
        game:click("Pin")
        same({ 1411, 0.53, 0.44, "Den (Durotar)" }, marked)
        game:click("Pin")
        local marking = say .. "Den — Durotar (|cFF5CAEF553.0, 44.0|r)" .. expected[1]
        local hint = expected[1] ~= "" and say .. "If a quest item refuses to work now, type /reload." or nil
        same({ marking, hint or marking, hint and marking }, game.printed)
        game.world.x, game.world.y = 0.525, 0.44
        game:fire("ZONE_CHANGED")
        same("s1 done, s2 done", statuses(game))
        same({ expected[2] }, game.world.watchedQuests)
    end
end)

test("a pin for another zone lies on the map of that zone", function()
    local game = play {
        'cat="accept",sec="A",txt="Accept Far.",lvl=10,qids={1},locs={{n="X",z="The Barrens",x=52.0,y=30.0}}',
    }
    game.world.maps[1413] = { name = "The Barrens" }
    game:login(16001)
    game:click("Pin")
    same({ uiMapID = 1413, x = 0.52, y = 0.3 }, game.world.waypoint)
end)

test("the parts of a quest are noticed in every language", function()
    local part = 'cat="objectives",sec="A",txt="Get one.",lvl=10,qids={1},'
        .. 'objs={{q="Both",act="partial",qid=1,req={"%s"}}}'
    for locale, lines in pairs { enUS = { "Fire Tar", "Reagent Pouch" }, ruRU = { "Смола", "Мешочек" } } do
        local game = play { part:format "Get the Fire Tar", part:format "Get the Reagent Pouch" }
        local quest = { title = "Both",
            objectives = { { text = lines[1] .. ": 1/1" }, { text = lines[2] .. ": 0/1" } } }
        game.locale, game.world.questLog, game.world.quests[1] = locale, { 1 }, quest
        game:login(16001)
        same("s1 done", statuses(game), locale)
        quest.objectives[2].text = lines[2] .. ": 1/1"
        game:fire("QUEST_LOG_UPDATE")
        game:advance(1)
        same("s1 done, s2 done", statuses(game), locale)
    end
end)

test("a pin lies on the right map in every language, or nowhere", function()
    for locale, barrens in pairs { deDE = "Brachland", koKR = "불모의 땅", ruRU = "Степи" } do
        for zone, map in pairs { ["The Barrens"] = 1413, ["Zephras Isle"] = false } do
            local game = play {
                ('cat="accept",sec="A",txt="Accept X.",lvl=10,qids={1},locs={{n="X",z="%s",x=52.0,y=30.0}}')
                    :format(zone),
            }
            game.locale, game.world.maps[1413] = locale, { name = barrens }
            game:login(16001)
            game:click("Pin")
            same(map, game.world.waypoint and game.world.waypoint.uiMapID or false, locale .. " " .. zone)
        end
    end
end)

test("who lands in a town has arrived, whatever the game calls it", function()
    for locale, zone in pairs { enUS = "The Barrens", deDE = "Brachland" } do
        local game = play {
            'cat="travel",sec="A",txt="Take the boat and travel to Ratchet.",lvl=10,locs={{n="Dock",z="X"}}',
            'cat="travel",sec="A",txt="Ride on.",lvl=10,locs={{n="Ratchet",z="The Barrens",x=62.0,y=38.0}}',
        }
        game.locale, game.world.maps[1413] = locale, { name = zone }
        game:login(16001)
        local world = game.world
        world.zone, world.subZone, world.map, world.x, world.y = zone, "Ratschet", 1413, 0.6, 0.38
        game:fire("ZONE_CHANGED_NEW_AREA")
        same("s1 done", (statuses(game):match "s1 done"), locale)
    end
end)

test("a pin finds its zone from a map without a parent, and the player's own before its namesake", function()
    for own, map in pairs { [1411] = 1411, [2521] = 1410 } do
        local game = play {
            'cat="accept",sec="A",txt="Accept X.",lvl=10,qids={1},locs={{n="X",z="Durotar",x=52.0,y=30.0}}',
        }
        game.world.maps = { [1411] = { name = "Durotar" }, [1410] = { name = "Durotar" },
            [2521] = { name = "Zephras Isle", parent = 0 } }
        game.world.map = own
        game:login(16001)
        game:click("Pin")
        same(map, game.world.waypoint.uiMapID, own)
    end
end)

test("the card tells all about a step", function()
    local game = play({
        'cat="objectives",sec="Valley",txt="Go hunting.",lvl=10,path="camp",conds={"Solo","By day"},'
            .. 'vars={{txt="Hunt trolls.",aud={races={"troll"}}},{txt="Hunt boars.",aud={races={"orc"}}}},'
            .. 'qids={788,789},objs={{q="Cutting Teeth",act="complete",qid=788,req={"Kill 8 Boars"}},'
            .. '{q="Scorpids",act="partial",qid=789,req={"Take 3 tails"}}},inc="Loot apples.",'
            .. 'pnote="Pull two.",details={"Boars respawn fast."}',
        'cat="train",sec="Valley",txt="Train level 10 skills.",lvl=10',
    }, warriorGuide '[10]={p="essential",tr={"Rend","Charge"},sk={"Taunt"},tip="Rend first."}',
        '{id="camp",kind="alternative",title="The Camp"}')
    game.world.questLog = { 788 }
    game.world.quests[788] = { title = "Cutting Teeth", objectives = { { text = "Boar slain: 3/8" } } }
    resume(game, "", 10)
    sees(game, "#1 · Lv 10 · The Camp")
    sees(game, "[Solo · By day] Hunt boars.")
    sees(game, "COMPLETE — Cutting Teeth:\n  • Boar slain: 3/8\nPARTIAL — Scorpids:\n  • Take 3 tails\n"
        .. "! Quest not currently in your quest log\n• Boars respawn fast.\nAlong the way: Loot apples.\n"
        .. "Tip: Pull two.")
    game:click("Skip")
    sees(game, "MUST TRAIN (Arms Lv 10): Rend, Charge\nSkip (Save Gold): Taunt\nBuild Tip: Rend first.\n"
        .. "Lv 10 Talent: Arms — Deflection (5/5)\nHearthstone set to: Razor Hill")
end)

test("the card leads to the place where something is still missing", function()
    local game = play {
        'cat="objectives",sec="A",txt="Hunt.",lvl=10,qids={1},locs={'
            .. '{n="Boars",z="Durotar",x=40.0,y=40.0,parts={{q=1,line=1}}},'
            .. '{n="Trolls",z="Durotar",x=60.0,y=60.0,parts={{q=1,line=2},{q=1,item=5,n=2}}}}',
    }
    local objectives = { { text = "Boar slain: 0/1" }, { text = "Troll slain: 0/1" }, { text = "Tusk: 0/2" } }
    game.world.questLog, game.world.quests[1] = { 1 }, { title = "Hunt", objectives = objectives }
    game:login(16001)
    local function leadsTo(place, boars, trolls, tusks)
        objectives[1].text, objectives[2].text = "Boar slain: " .. boars, "Troll slain: " .. trolls
        game.world.itemCounts[5] = tusks
        game:fire("BAG_UPDATE_DELAYED")
        game:advance(1)
        sees(game, place .. " — Durotar")
    end
    leadsTo("Boars", "0/1", "0/1", 0)
    leadsTo("Trolls", "1/1", "0/1", 2)
    leadsTo("Trolls", "1/1", "1/1", 1)
    leadsTo("Boars", "0/1", "1/1", 2)
end)

test("the tracker button watches the step's quests", function()
    local told = "Updated quest tracker (1 active quest watched)."
    for interface, remedy in pairs { [11509] = false,
        [16001] = "If a quest item refuses to work now, type /reload." } do
        local game = play { 'cat="note",sec="A",txt="Track.",lvl=10,track={{q={{id=788,n="Teeth"}}}}' }
        remember(game, "hud = { shown = true, autoSync = false }")
        game.world.questLog = { 788 }
        game:login(interface)
        game:click("Sync Quest Tracker")
        same({ 788 }, game.world.watchedQuests)
        same({ say .. told, remedy and say .. remedy or nil }, game.printed)
        same("s1 done", statuses(game))
        game:reload()
    end
end)

test("without a guide the window says where to get one", function()
    local game = Game.new()
    game:login(16001)
    same(false, thrall(game).guide.hud.shown)
    game:type("/tc guide")
    sees(game, "Sync in Tallowick app")
    sees(game, "Open Tallowick on your desktop and click 'Install / Upgrade Companion'")
    game:type("/tc catchup")
    game:click("×")
    same(false, thrall(game).guide.hud.shown)
end)

test("the window opens by itself for a new character of the forever client", function()
    local game = guideFiles.install(Game.new(), valley)
    game:login(16001)
    sees(game, "Accept Cutting Teeth from Gornek.")
    game:click("–")
    sees(game, "Accept Cutting Teeth from Gornek.", true)
    same(true, thrall(game).guide.hud.collapsed)
    for _ = 1, 2 do
        game:type("/twguide")
        sees(game, "Accept Cutting Teeth from Gornek.")
    end
    game:type("/tc reset")
    sees(game, "Accept Cutting Teeth from Gornek.")
    same(say .. "HUD position reset.", game.printed[1])
    game:type("/tc disable guide")
    sees(game, "Accept Cutting Teeth from Gornek.", true)
end)

test("a guide for the other side is no guide", function()
    local game = append(guideFiles.install(Game.new(), valley), forHorde)
    game.world.player.race, game.world.player.raceFile = "Human", "Human"
    game:login(16001)
    same("", game:seen():match "Guide" or "")
    game:type("/tc guide")
    sees(game, "This guide is for the Horde.")
    sees(game, "Tauren", true)
end)

test("nobody is led into the cities of the other side, or through another game", function()
    local settings = 'settings = { race = "%s", class = "warrior", start = "tauren", spec = "arms" }'
    for _, case in ipairs {
        { 16001, "Skyborne", "Alliance", settings:format "skyborne", "This guide is for the Horde." },
        { 16001, "Skyborne", "Horde", "", "Accept Cutting Teeth" },
        { 16001, "Human", "Alliance", settings:format "orc", "This guide is for the Horde." },
        { 20506, "Draenei", "Alliance", "", "This guide does not know your race." },
        { 20506, "Orc", "Horde", "", "Accept Cutting Teeth" },
        { 11509, "Orc", "Horde", "", "Accept Cutting Teeth" },
    } do
        local interface, race, faction, guide, text = unpack(case)
        local game = remember(guideFiles.install(Game.new(), valley), "hud = { shown = true }, " .. guide)
        append(game, forHorde)
        local player = game.world.player
        player.race, player.raceFile, player.faction = race, race, faction
        game:login(interface)
        sees(game, text)
        if text:find "^This" then
            game:click "Route"
            sees(game, "Durotar", true)
        end
    end
    local game = append(play(valley), "TallowickGuideData.isForOtherGame = true"):login(120107)
    sees(game, "This guide is for another World of Warcraft.")
end)

test("in a leveling pack a click means the step that is shown, and goals lie at any level", function()
    local steps = { 'cat="note",sec="A",txt="Mind the bats.",path="cave"',
        'cat="accept",sec="A",txt="Accept Bats from X.",path="cave",lvl=58,qids={71}',
        'cat="objectives",sec="A",txt="Grind until you reach level 62."',
        'cat="turn-in",sec="A",txt="Turn in Bats to X.",qids={71}' }
    local game = remember(guideFiles.install(Game.new(), steps), "hud = { shown = true }")
    local file = "TallowickCompanion_Guide/TallowickGuideData.lua"
    game.files[file] = game.files[file]:gsub("forever%-session%-1", "mine")
    game.world.player.level = 61
    game:login(20506)
    sees(game, "Mind the bats.")
    game:click "Skip"
    sees(game, "Accept Bats from X.")
    game:click "Skip"
    same("s1 skipped, s2 skipped", statuses(game))
    sees(game, "Grind until")
    game.world.player.level = 62
    game:fire("PLAYER_LEVEL_UP", 62)
    sees(game, "Grind until", true)
    game.world.player.level = 63
    game:fire("PLAYER_LEVEL_UP", 63)
    game:click "Undo"
    sees(game, "Accept Bats from X.")
end)

test("where Outland begins the guide of the old world ends", function()
    for interface, text in pairs { [20506] = "Outland begins", [11509] = "Accept New" } do
        local game = play { 'cat="accept",sec="A",txt="Accept New from X.",lvl=58,qids={1}' }
        game.world.player.level = 58
        game:login(interface)
        sees(game, text)
    end
end)

test("a human on a guide for the Alliance begins at home", function()
    local steps = { unpack(valley) }
    steps[#steps + 1] = 'cat="note",sec="A",txt="For dwarves.",lvl=9,aud={races={"dwarf"}}'
    local game = remember(guideFiles.install(Game.new(), steps), "hud = { shown = true }, settings = "
        .. '{ race = "human", class = "warrior", start = "durotar", spec = "arms" }')
    game.world.player.race, game.world.player.raceFile = "Human", "Human"
    game:login(16001)
    same("elwynn", thrall(game).guide.settings.start)
    game:click("Route")
    sees(game, "Auto: ON")
    sees(game, "Mulgore", true)

    game = guideFiles.install(Game.new(), steps)
    game.world.player.race, game.world.player.raceFile = "Skyborne", "Skyborne"
    game.world.player.faction = "Alliance"
    game:login(16001)
    same("elwynn", thrall(game).guide.settings.start)
end)

------------------------------------------------------------------------------------------------------------
-- What must never happen

test("a failing game function never reaches the player", function()
    local functions = {
        [11509] = { "GetQuestLogTitle", "GetNumQuestLogEntries", "GetQuestsCompleted", "GetQuestLogIndexByID",
            "GetQuestLogLeaderBoard", "GetRealZoneText", "GetBindLocation", "InCombatLockdown",
            "AddQuestWatch" },
        [120107] = { "C_QuestLog.GetInfo", "C_QuestLog.GetQuestObjectives",
            "C_QuestLog.IsQuestFlaggedCompleted", "C_QuestLog.GetTitleForQuestID",
            "C_QuestLog.AddQuestWatch", "C_Map.GetBestMapForUnit", "C_Map.GetPlayerMapPosition",
            "C_Map.SetUserWaypoint", "UnitLevel", "UnitXP" },
    }
    for interface, paths in pairs(functions) do
        for _, path in ipairs(paths) do
            local game = play {
                'cat="note",sec="A",txt="Track.",lvl=10,track={{q={{id=788,n="Cutting Teeth"}}}}',
                'cat="travel",sec="A",txt="Go.",lvl=10,locs={{n="Den",z="Durotar",x=53.0,y=44.0}}',
                'cat="turn-in",sec="A",txt="Turn in Cutting Teeth to Gornek.",lvl=10,qids={788}',
            }
            game.world.questLog, game.world.quests[788] = { 788 }, { title = "Cutting Teeth" }
            game:login(interface)
            game:fail(path)
            game:fire("QUEST_ACCEPTED", 788)
            game:fire("ZONE_CHANGED")
            game:type("/tc catchup")
            game:click("Pin")
            game:fire("QUEST_TURNED_IN", 788)
            game:advance(3)
            same("done", thrall(game).guide.progress.s3, path)
        end
    end
end)

test("a character whose name the game does not know yet is left alone", function()
    local game = play(valley)
    game.world.player.name = "Unknown"
    game:login(16001)
    for _, event in ipairs { "QUEST_TURNED_IN", "QUEST_ACCEPTED", "ZONE_CHANGED", "PLAYER_LEVEL_UP" } do
        game:fire(event, 788)
    end
    game:advance(3)
    game:type("/tc catchup")
    game.world.player.name = "Thrall"
    same(nil, thrall(game).guide.progress)
end)

test("an event costs the same on a guide ten times as long", function()
    local accept = 'cat="accept",sec="A",txt="Accept Quest %d from X.",lvl=%d,qids={%d}'
    local turnIn = 'cat="turn-in",sec="A",txt="Turn in Quest %d to X.",lvl=%d,qids={%d}'
    local function costs(length)
        local steps = {}
        for number = 1, length do
            local quest, level = math.ceil(number / 2), number <= 300 and 10 or 20
            steps[number] = (number % 2 == 1 and accept or turnIn):format(quest, level, quest)
        end
        local game = play(steps)
        local world, quest = game.world, 0
        game:login(11509):advance(6)
        local function cost(action) return { game:cost(action) } end
        return {
            QUEST_LOG_UPDATE = cost(function() game:fire("QUEST_LOG_UPDATE") game:advance(0.3) end),
            ZONE_CHANGED = cost(function() game:fire("ZONE_CHANGED") end),
            QUEST_ACCEPTED = cost(function()
                quest = quest + 1
                world.questLog, world.quests[quest] = { quest }, { title = "Quest " .. quest }
                game:fire("QUEST_ACCEPTED", 1, quest)
            end),
        }
    end
    local short, long = costs(300), costs(3000)
    for event, cost in pairs(long) do
        local calls, bytes = unpack(short[event])
        assert(cost[1] <= calls * 1.05, event .. " calls " .. cost[1] .. " functions, not " .. calls)
        -- A small table may grow by chance in one of them. The steps of the long guide would need far more
        -- memory.
        assert(cost[2] <= bytes * 1.2 + 5000, event .. " takes " .. cost[2] .. " bytes, not " .. bytes)
    end
end)

test("while its window is hidden the guide prints and tracks nothing", function()
    for _, isShown in ipairs { false, true } do
        local game = play {
            'cat="accept",sec="A",txt="Accept Old from X.",lvl=10,qids={1}',
            'cat="note",sec="A",txt="Track.",lvl=30,track={{q={{id=788,n="Teeth"}}}}',
            'cat="accept",sec="B",txt="Accept New from X.",lvl=30,qids={2}',
        }
        remember(game, ("hud = { shown = %s }"):format(tostring(isShown)))
        game.world.player.level = 30
        game.world.questLog, game.world.watchedQuests = { 5, 788 }, { 5 }
        game:login(11509):advance(5)
        same({ isShown, isShown and 788 or 5 }, { game.printed[1] ~= nil, game.world.watchedQuests[1] })
        same("s1 skipped, s2 done", statuses(game))
    end
end)

test("a click on a step leads to that step", function()
    local steps = { 'cat="note",sec="A",txt="Begin.",lvl=10' }
    for quest = 1, 3 do
        steps[#steps + 1] = ('cat="accept",sec="A",txt="Accept Q%d from X.",lvl=10,qids={%d}')
            :format(quest, quest)
        steps[#steps + 1] = ('cat="turnin",sec="A",txt="Turn in Q%d to X.",lvl=10,qids={%d},locs={{n="X",'
            .. 'z="Durotar",x=50.0,y=40.0}}'):format(quest, quest)
    end
    for row = 1, 4 do
        local game = play(steps)
        game:login(16001):advance(3)
        local button = engine(game).window.upcoming.rows[row]
        local wanted = button.tip:match("#%d+")
        button:Click()
        sees(game, wanted .. " · Lv 10 · A")
        game:click("Undo")
        same("", statuses(game))
    end
end)

test("an undo keeps only what was changed, also where an older companion kept all", function()
    local game = play { 'cat="note",sec="A",txt="One.",lvl=10', 'cat="note",sec="A",txt="Two.",lvl=10',
        'cat="note",sec="A",txt="Three.",lvl=10' }
    remember(game, [[hud = { shown = true }, progress = { s1 = "done", s2 = "done" },
        history = { {}, { s1 = "done" } }]])
    game:login(16001):advance(3)
    game:click("Skip")
    same({ { was = { s1 = false } }, { was = { s2 = false } }, { was = { s3 = false } } },
        thrall(game).guide.history)
    game:click("Undo")
    game:click("Undo")
    same("s1 done", statuses(game))
end)
