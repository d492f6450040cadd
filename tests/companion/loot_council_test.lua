local Game = require "game"

-- A raid in which a player from another realm has the leader's name. The player has the given rights.
local function play(rights, interface)
    local game = Game.new()
    local world = game.world
    world.items[18832] = { name = "Brutality Blade", quality = 4 }
    world.items[17063] = { name = "Band of Accuria", quality = 4 }
    world.items[4306] = { name = "Silk Cloth", quality = 1 }
    world.units.target = { name = "Ragnaros" }
    if rights then
        world.raid = true
        world.group = { { name = "Thrall", [rights] = true }, { name = "Jaina", leader = rights ~= "leader" },
            { name = "Jaina", realm = "Firemaw" }, { name = "Rexxar", realm = "Area 52" } }
    end
    game:login(interface)
    -- The player starts the council and closes its window.
    if rights then
        game:type("/twlc")
        game:type("/twlc")
    end
    return game
end

-- Clicks a button of the council, after the player has looked at the window.
local function decide(game, label)
    game:advance(1)
    game:click(label)
end

local function receive(game, text, sender) game:fire("CHAT_MSG_ADDON", "TWLC1", text, "RAID", sender) end

test("loot opens sessions one after the other, and the raid hears of each when its turn comes", function()
    local game = play("leader")
    game.world.loot = { { item = 18832 }, { item = 4306 }, { item = 17063 } }
    game:fire("LOOT_OPENED")
    same({ "TWLC1 RAID S|18832|Brutality Blade|Ragnaros" }, game.sent)
    receive(game, "S|18832|Brutality Blade|Ragnaros", "Thrall-Everlook")
    receive(game, "V|18832|Rexxar|MAJOR|two-hander", "Rexxar-Area52")
    receive(game, "V|18832|Jaina|BIS|", "Rexxar-Area52")
    receive(game, "V|17063|Jaina|BIS|", "Jaina-Everlook")
    receive(game, "V|18832||TRANSMOG|", "Jaina-Everlook")
    local window = game.env.TallowickLootCouncilFrame
    local function row(index)
        local shown = window.rows[index]
        return shown:IsShown() and { shown.name:GetText(), shown.response:GetText(), shown.note:GetText() }
    end
    same({ { "Rexxar", "Major", "two-hander" }, { "Jaina", "Pass", "" }, false }, { row(1), row(2), row(3) })

    decide(game, "Award")
    same({ "TWLC1 RAID A|18832|Brutality Blade|Rexxar|MAJOR", "TWLC1 RAID S|17063|Band of Accuria|Ragnaros" },
        { game.sent[2], game.sent[3] })
    same("Band of Accuria", window.title:GetText())
    same({ {
        itemId = 18832, itemName = "Brutality Blade", bossName = "Ragnaros", awardedTo = "Rexxar",
        response = "MAJOR", note = "two-hander", awardedBy = "Thrall", realm = "Everlook", ts = game:time(),
        ledger = "",
    } }, game:logout().TallowickCompanionDB.lootCouncil.awards)
end)

test("a drop that the game has not loaded yet is voted on, too", function()
    local game = play("leader")
    local items = game.world.items
    items[4306].unknown, items[17063].unknown, items[18832].unknown = true, true, true
    items[18832].icon = 135361
    local from = { "Creature-0-1-409-1-11502-0000000001" }
    game.world.loot = { { item = 4306, unread = true, from = from },
        { item = 17063, unread = true, from = from }, { item = 18832, from = from } }
    game:fire("LOOT_OPENED")
    game:fire("LOOT_OPENED")
    same({ "TWLC1 RAID S|18832|Brutality Blade|Ragnaros" }, game.sent)
    same({ 4306, 17063 }, game.world.requestedItems)
    same(135361, game.env.TallowickLootCouncilFrame.icon:GetTexture())
    for _, id in ipairs(game.world.requestedItems) do
        items[id].unknown = nil
        game:fire("ITEM_DATA_LOAD_RESULT", id, true)
        game:fire("ITEM_DATA_LOAD_RESULT", id, true)
    end
    game:fire("LOOT_OPENED")
    receive(game, "V|18832|Rexxar|MAJOR|", "Rexxar-Area52")
    decide(game, "Award")
    same(true, game.printed[#game.printed]:find("Awarded Brutality Blade to", 1, true) ~= nil)
    same("TWLC1 RAID S|17063|Band of Accuria|Ragnaros", game.sent[3])
    receive(game, "V|17063|Rexxar|MAJOR|", "Rexxar-Area52")
    decide(game, "Award")
    same(4, #game.sent, "each drop is voted on once, and cloth never")
end)

test("loot opens the council only where its leader has called it", function()
    local function isOpenedByLoot(game)
        game.world.loot = { { item = 18832 } }
        game:fire("LOOT_OPENED")
        local window = game.env.TallowickLootCouncilFrame
        return window ~= nil and window:IsShown()
    end
    local alone, raid = play(), play("leader")
    same(false, isOpenedByLoot(alone))
    alone:type("/twlc")
    alone:type("/twlc")
    same(false, isOpenedByLoot(alone))
    same(true, isOpenedByLoot(raid))
    raid:reload()
    same(true, isOpenedByLoot(raid))
    raid:logout()
    raid:login():advance(11)
    same(true, isOpenedByLoot(raid), "the leader was disconnected")
    raid:logout()
    local group = raid.world.group
    raid.world.group = {}
    raid:login():advance(11)
    raid.world.group = group
    same(false, isOpenedByLoot(raid), "this is another evening's group")
    raid:type("/twlc")
    raid.env.TallowickLootCouncilFrame:Hide()
    raid:fire("GROUP_LEFT", 1, "Party-1")
    same(false, isOpenedByLoot(raid))
    same({ "TallowickLootCouncilFrame" }, raid.env.UISpecialFrames)
    raid:type("/tc disable lootcouncil")
    raid:type("/twlc")
    same(false, raid.env.TallowickLootCouncilFrame:IsShown())
end)

test("nobody votes on badges or currencies, and no raider is taken for the boss", function()
    local game = play("leader", 20506)
    game.world.items[29434] = { name = "Badge of Justice", quality = 4 }
    game.world.units.target = game.world.group[4]
    game.world.group[4].isPlayer = true
    local from = { "Creature-0-3783-1-43-11502-0000000001" }
    local charms = "|cffa335ee|Hcurrency:697:0|h[Elder Charm of Good Fortune]|h|r"
    game.world.loot = { { item = 29434 }, { link = charms, unread = true, from = from }, { item = 18832 } }
    game:fire("LOOT_OPENED")
    same({ "TWLC1 RAID S|18832|Brutality Blade|" }, game.sent)
end)

test("only what creatures and chests drop starts a vote", function()
    local game = play("leader", 20506)
    game.world.items[22450] = { name = "Void Crystal", quality = 4 }
    for kind, isDrop in pairs { Creature = true, Vehicle = true, GameObject = true, Item = false } do
        game.world.loot = { { item = 22450, from = { kind .. "-0-3783-1-43-11502-0000000001" } } }
        game.sent = {}
        game:fire("LOOT_OPENED")
        same(isDrop and 1 or 0, #game.sent, kind)
        if isDrop then decide(game, "No Winner") end
    end
end)

test("a loot window that opens again brings nothing twice", function()
    local game = play("leader", 20506)
    local from = { "Creature-0-3783-1-43-11502-0000000001" }
    local blade = { item = 18832, from = from }
    for _, slots in ipairs { { { from = from }, blade, blade }, { blade, blade }, { blade } } do
        game.world.loot = slots
        game:fire("LOOT_OPENED")
    end
    for _ = 1, 2 do
        decide(game, "BiS")
        decide(game, "Award")
    end
    same("Tallowick Loot Council", game.env.TallowickLootCouncilFrame.title:GetText())
end)

test("two leaders who have both opened loot take turns", function()
    local game = play("assistant")
    receive(game, "S|18832|Brutality Blade|Ragnaros", "Jaina-Everlook")
    game.world.loot = { { item = 18832 }, { item = 17063 } }
    game:fire("LOOT_OPENED")
    receive(game, "A|18832|Brutality Blade|Rexxar|BIS", "Jaina-Everlook")
    receive(game, "S|4306|Silk Cloth|", "Jaina-Everlook")
    game:advance(3)
    same({}, game.sent)
    receive(game, "A|4306|Silk Cloth|Rexxar|BIS", "Jaina-Everlook")
    game:advance(3)
    same({ "TWLC1 RAID S|17063|Band of Accuria|Ragnaros" }, game.sent)

    game = play("leader")
    game.world.group[2].assistant = true
    game.world.loot = { { item = 18832 }, { item = 18832 } }
    game:fire("LOOT_OPENED")
    receive(game, "S|18832|Brutality Blade|Ragnaros", "Jaina-Everlook")
    receive(game, "A|18832|Brutality Blade|Rexxar|BIS", "Jaina-Everlook")
    same("Brutality Blade", game.env.TallowickLootCouncilFrame.title:GetText())
end)

-- A raid in which all members have the companion and get each other's messages. They vote on the Brutality
-- Blade. The first player is the leader, the second an assistant.
local function gather(members, interface)
    local raid = {}
    for index, own in ipairs(members) do
        local game = play(nil, interface)
        game.world.player.name, game.world.realm, game.world.raid = own.name, own.realm, true
        for place, other in ipairs(members) do
            local realm = other.realm ~= own.realm and other.realm or nil
            game.world.group[place] = { name = other.name, realm = realm, leader = place == 1,
                assistant = place == 2 }
        end
        game:reload()
        raid[index] = game
    end
    -- Lets time pass, so that everybody receives the messages.
    function raid.talk(seconds)
        for _, game in ipairs(raid) do game:advance(seconds or 0) end
        for index, speaker in ipairs(raid) do
            local said = speaker.sent
            speaker.sent = {}
            local name = members[index].name .. "-" .. members[index].realm
            for _, text in ipairs(said) do
                for _, game in ipairs(raid) do receive(game, text:match("TWLC1 RAID (.*)"), name) end
            end
        end
    end
    raid[1]:type("/twlc add " .. raid[1].world.link(18832))
    raid.talk()
    return raid
end

-- What a player sees of the council: the item, then who wants it and how much. A star means that this player
-- may award it.
local function council(game)
    local window, seen = game.env.TallowickLootCouncilFrame, {}
    for _, row in ipairs(window.rows) do
        if row:IsShown() then
            seen[#seen + 1] = row.name:GetText() .. " " .. row.response:GetText()
                .. (row.award:IsShown() and "*" or "")
        end
    end
    return window.title:GetText() .. ": " .. table.concat(seen, ", ")
end

local everlook = { { name = "Thrall", realm = "Everlook" }, { name = "Jaina", realm = "Everlook" },
    { name = "Jaina", realm = "Firemaw" }, { name = "Rexxar", realm = "Firemaw" } }

test("namesakes of two realms have a vote each", function()
    local raid = gather(everlook)
    decide(raid[3], "OS")
    raid.talk()
    same("Brutality Blade: Jaina-Firemaw OS*", council(raid[1]))
    decide(raid[2], "BiS")
    raid.talk()
    same("Brutality Blade: Jaina BiS*, Jaina-Firemaw OS*", council(raid[1]))
    same("Brutality Blade: Jaina-Everlook BiS, Jaina OS", council(raid[3]))
end)

test("the window closes behind the last item, unless the player has opened it", function()
    local raid = gather(everlook)
    raid[3]:type("/twlc")
    raid[3]:type("/twlc")
    decide(raid[1], "BiS")
    decide(raid[1], "Award")
    raid.talk()
    raid.talk(3)
    local shown = {}
    for index, game in ipairs(raid) do shown[index] = game.env.TallowickLootCouncilFrame:IsShown() end
    same({ false, false, true, false }, shown)
end)

test("a vote or an item that comes in just before a click is not decided by it", function()
    local raid = gather(everlook)
    local leader = raid[1]
    leader:type("/twlc add " .. leader.world.link(17063))
    decide(raid[4], "OS")
    raid.talk(1)
    decide(raid[2], "BiS")
    raid.talk()
    leader:click("Award") -- meant for the vote that was here before
    same("Brutality Blade: Jaina BiS*, Rexxar OS*", council(leader))
    decide(leader, "No Winner")
    leader:click("No Winner") -- a double click
    leader:click("BiS") -- meant for the blade
    same("Band of Accuria: ", council(leader))
    same(nil, leader:logout().TallowickCompanionDB.lootCouncil.awards)
end)

test("an item that nobody of the council gets is closed, and the next one comes", function()
    local raid = gather(everlook)
    raid[1]:type("/twlc add " .. raid[1].world.link(17063))
    decide(raid[3], "Pass")
    raid.talk()
    same(false, pcall(raid[3].click, raid[3], "No Winner"), "only the leaders end a vote")
    decide(raid[1], "No Winner")
    same("TWLC1 RAID A|18832|Brutality Blade||", raid[1].sent[1])
    raid.talk()
    for _, game in ipairs(raid) do same("Band of Accuria: ", council(game)) end
    decide(raid[2], "No Winner")
    raid.talk()
    raid.talk(3)
    for _, game in ipairs(raid) do
        same("Tallowick Loot Council: ", council(game))
        local saved = game:logout().TallowickCompanionDB.lootCouncil
        same(nil, saved and saved.awards)
    end
end)

test("each raider reads the item's name in his own language", function()
    local raid = gather(everlook)
    local own = { "Swift Ring", "Flinker Ring", "Anneau rapide", "Anillo veloz" }
    for index, game in ipairs(raid) do
        game.world.items[12059] = { name = own[index], suffixes = { [1180] = " " .. index,
            [1181] = (" of the Bear"):rep(19) } }
        game.world.items[19019] = { name = own[index], unknown = index == 2 or nil }
        game.world.items[18832] = nil
    end
    local function sees(...)
        for index, name in ipairs { ... } do same(name .. ": ", council(raid[index])) end
    end
    sees("Brutality Blade", "Brutality Blade", "Brutality Blade", "Brutality Blade")
    decide(raid[1], "No Winner")
    raid[1]:type("/twlc add |cff0070dd|Hitem:12059:0:0:0:0:0:1180:0|h[Swift Ring 1]|h|r")
    raid.talk()
    sees("Swift Ring 1", "Flinker Ring 2", "Anneau rapide 3", "Anillo veloz 4")
    decide(raid[1], "No Winner")
    raid[1]:type("/twlc add |cff0070dd|Hitem:12059:0:0:0:0:0:1181:0|h[?]|h|r") -- a name that leaves no room
    raid.talk()
    same("Flinker Ring: ", council(raid[2]))
    decide(raid[1], "No Winner")
    raid[1]:type("/twlc add " .. raid[1].world.link(19019))
    raid.talk()
    sees("Swift Ring", "Swift Ring", "Anneau rapide", "Anillo veloz")
    raid[2].world.items[19019].unknown = nil
    raid[2]:fire("ITEM_DATA_LOAD_RESULT", 19019, true)
    sees("Swift Ring", "Flinker Ring", "Anneau rapide", "Anillo veloz")
end)

test("an item that another leader's interrupts comes back with its votes", function()
    local raid = gather(everlook)
    decide(raid[4], "BiS")
    raid.talk()
    raid[2]:reload() -- now this player does not know about the blade
    raid[2]:type("/twlc add " .. raid[2].world.link(17063))
    raid.talk()
    same("Band of Accuria: ", council(raid[1]))
    decide(raid[2], "Major")
    decide(raid[2], "Award")
    raid.talk()
    raid.talk(3)
    same("Brutality Blade: Rexxar BiS*", council(raid[1]))
    same("Brutality Blade: ", council(raid[4]))
end)

test("only whoever leads now awards, and the council ends with the group", function()
    local raid = gather(everlook)
    decide(raid[4], "BiS")
    raid.talk()
    for _, game in ipairs(raid) do
        game.world.group[1].leader, game.world.group[4].leader = false, true
        game:fire("GROUP_ROSTER_UPDATE")
    end
    same("Brutality Blade: Rexxar BiS", council(raid[1]))
    same("Brutality Blade: Rexxar BiS*", council(raid[4]))
    raid[4].world.group = {}
    raid[4]:fire("GROUP_LEFT", 1, "Party-1")
    same("Tallowick Loot Council: ", council(raid[4]))
end)

test("what the game refuses to send now is sent later", function()
    local raid = gather(everlook, 120107)
    for _, game in ipairs(raid) do game.world.instance = "raid" end
    raid[4].world.bossFight = true
    decide(raid[4], "BiS")
    raid.talk(5)
    raid[4].world.bossFight = false
    raid.talk(1)
    same("Brutality Blade: Rexxar BiS*", council(raid[1]))
end)

test("members follow the leader and nobody else", function()
    local game = play("member")
    game.world.loot = { { item = 18832 } }
    game:fire("LOOT_OPENED")
    same(false, game.env.TallowickLootCouncilFrame:IsShown())
    receive(game, "S|17063|Band of Accuria|", "Jaina-Firemaw")
    same(false, game.env.TallowickLootCouncilFrame:IsShown())
    receive(game, "S|17063|Band of Accuria|", "Jaina-Everlook")
    decide(game, "BiS")
    same({ "TWLC1 RAID V|17063|Thrall|BIS|" }, game.sent)
    local window = game.env.TallowickLootCouncilFrame
    same({ "Thrall", false }, { window.rows[1].name:GetText(), window.rows[1].award:IsShown() })
    receive(game, "A|17063|Band of Accuria|Thrall|BIS", "Jaina-Firemaw")
    same("Band of Accuria", window.title:GetText())
    receive(game, "A|17063|Band of Accuria|Thrall|BIS", "Jaina-Everlook")
    same("Tallowick Loot Council", window.title:GetText())
end)

test("in WoW Forever both names tell who speaks", function()
    local game = Game.new()
    local world = game.world
    world.items[18832] = { name = "Brutality Blade", quality = 4 }
    world.raid = true
    world.group = { { name = "Thrall", secondName = "Storm", leader = true },
        { name = "Alda", secondName = "Ash" }, { name = "Alda", secondName = "Birch" } }
    game:login(16001)
    game:type("/twlc add " .. world.link(18832))
    receive(game, "V|18832|Alda Birch|BIS|", "Alda Birch")
    receive(game, "V|18832|Alda Ash|OS|", "Alda-Ash")
    receive(game, "V|18832|Thrall Storm|PASS|", "Thrall Storm")
    local rows = game.env.TallowickLootCouncilFrame.rows
    same({ "Alda Birch", "Alda Ash", false },
        { rows[1].name:GetText(), rows[2].name:GetText(), rows[3]:IsShown() })
    decide(game, "Award")
    local award = game:logout().TallowickCompanionDB.lootCouncil.awards[1]
    same({ awardedTo = "Alda Birch", awardedBy = "Thrall Storm", realm = "PvP" },
        pick(award, "awardedTo awardedBy realm"))
end)

test("only the group is heard, and nothing it sends does harm", function()
    local game = play("leader")
    local group = game.world.group
    group[2].assistant = true
    game:type("/twlc add " .. game.world.link(18832))
    receive(game, "V|18832||BIS|", "Stranger-Everlook")
    receive(game, "V|18832||OS|Hi |TInterface\\Icons\\Temp:900|t", "Jaina-Everlook")
    for _, itemId in ipairs { "nan", "1e3", "99999999999" } do
        receive(game, "S|" .. itemId .. "|Free Gold|", "Jaina-Everlook")
    end
    local window = game.env.TallowickLootCouncilFrame
    same({ "Brutality Blade", "Jaina", "Hi TInterface\\Icons\\Temp:900t", false }, { window.title:GetText(),
        window.rows[1].name:GetText(), window.rows[1].note:GetText(), window.rows[2]:IsShown() })
    for index = 1, 10 do
        group[#group + 1] = { name = ("Voter%c"):format(64 + index) }
        game.world.units["raid" .. #group] = group[#group]
        receive(game, "V|18832||BIS|", group[#group].name .. "-Everlook")
    end
    same("VoterH", window.rows[8].name:GetText())
end)

test("items of one id are told apart by what they are of", function()
    local game = play()
    game.world.items[12059] = { name = "Swift Ring", suffixes = { [1180] = " of the Bear" } }
    game:type("/twlc add |cff0070dd|Hitem:12059:0:0:0:0:0:1180:0|h[Swift Ring of the Bear]|h|r")
    same("Swift Ring of the Bear", game.env.TallowickLootCouncilFrame.title:GetText())
end)

test("alone, the player tries it out without a message", function()
    local game = play()
    game:type("/twlc")
    decide(game, "BiS") -- there is no item yet
    game:type("/twlc add " .. game.world.link(18832, nil, "Brutality Blade"))
    decide(game, "OS")
    decide(game, "Award")
    same({}, game.sent)
    game:type("/twlc history")
    same({
        "|cFFD4A853Tallowick LC:|r Awarded " .. game.world.link(18832, nil, "Brutality Blade")
            .. " to |cFFFFFFFFThrall|r (OS).",
        "|cFFD4A853Tallowick LC:|r 1 saved award(s) ready for Desktop sync.",
    }, game.printed)
end)

test("500 awards are kept", function()
    local game = play()
    for index = 1, 501 do
        game:type("/twlc add " .. game.world.link(index))
        decide(game, "BiS")
        decide(game, "Award")
    end
    local awards = game:logout().TallowickCompanionDB.lootCouncil.awards
    same({ 500, 2, 501 }, { #awards, awards[1].itemId, awards[500].itemId })
end)
