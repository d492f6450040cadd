-- Plays the same evening on every client and in four languages.
local Game = require "game"
local textsOf = require "game.texts"

local languages = { "enUS", "deDE", "koKR", "ruRU" }

-- The game's names for things, in English and in the other languages.
local words = {
    ["Beast"] = { "Wildtier", "야수", "Животное" },
    ["Humanoid"] = { "Humanoid", "인간형", "Гуманоид" },
    ["Durotar"] = { "Durotar", "듀로타", "Дуротар" },
    ["Mottled Boar"] = { "Gefleckter Eber", "얼룩무늬 멧돼지", "Пестрый вепрь" },
    ["Grimtak"] = { "Grimtak", "그림타크", "Гримтак" },
    ["Butcher"] = { "Metzger", "도살자", "Торговец мясом и другими припасами" },
    ["Level 11 Humanoid"] = { "Stufe 11 Humanoid", "11 레벨 인간형", "Гуманоид 11-го уровня" },
    ["Scorpid"] = { "Skorpid", "전갈", "Скорпид" },
    ["Not specified"] = { "Nicht spezifiziert", "기타", "Не указано" },
    ["Level 8 Beast"] = { "Stufe 8 Wildtier", "8 레벨 야수", "Животное 8-го уровня" },
    ["Boar Meat"] = { "Eberfleisch", "멧돼지 고기", "Мясо вепря" },
    ["Reagent"] = { "Reagenz", "재료", "Реагент" },
    ["Malachite"] = { "Malachit", "공작석", "Малахит" },
    ["Gem"] = { "Edelstein", "보석", "Самоцвет" },
    ["Staff"] = { "Stab", "지팡이", "Посох" },
    ["+22 Intellect"] = { "+22 Intelligenz", "지능 +22", "+22 к интеллекту" },
    ["Battle Shout"] = { "Schlachtruf", "전투의 외침", "Боевой крик" },
    ["Restores 30 Mana."] = { "Stellt 30 Mana wieder her.", "마나 30을 회복합니다.", "Восполняет 30 ед. маны." },
    ["Fireball"] = { "Feuerball", "화염구", "Огненный шар" },
    ["Warrior"] = { "Krieger", "전사", "Воин" },
    ["Mining"] = { "Bergbau", "채광", "Горное дело" },
    ["Fishing"] = { "Angeln", "낚시", "Рыбная ловля" },
    ["Professions"] = { "Berufe", "전문기술", "Профессии" },
    ["Herbalism"] = { "Kräuterkunde", "약초채집", "Травничество" },
    ["Weapon Skills"] = { "Waffenfertigkeiten", "무기", "Оружейные навыки" },
    ["Staves"] = { "Stäbe", "지팡이류", "Посохи" },
    ["Defense"] = { "Verteidigung", "방어", "Защита" },
    ["Arms"] = { "Waffen", "무기", "Оружие" },
}

local english = textsOf { locale = "enUS" }

local function guid(kind, id) return ("%s-0-3783-1-43-%d-0000000001"):format(kind, id) end

-- Writes and reads the texts of a language. `back` maps them to English.
local function newTongue(language)
    local own, back = textsOf { locale = languages[language] }, {}
    local tongue = { back = back }
    function tongue.say(word)
        local text = language == 1 and word or words[word][language - 1]
        back[text] = word
        return text
    end
    function tongue.line(name, value, rest)
        local text = own[name]:format(value):gsub("|4.-:(.-);", "%1") .. (rest or "")
        back[text] = english[name]:format(value) .. (rest or "")
        return text
    end
    -- Texts are recorded whole, beside one another, and before the numbers of a place.
    local function inEnglish(text)
        if type(text) ~= "string" then return text end
        local left, right = text:match("^(.-)   (.+)$")
        if left then return inEnglish(left) .. "   " .. inEnglish(right) end
        local zone, cell = text:match("^(.-)(:%d+:%d+)$")
        return zone and back[zone] .. cell or back[text] or text
    end
    -- The records, translated into English and without times.
    function tongue.translate(content)
        if type(content) ~= "table" then return inEnglish(content) end
        local translated = {}
        for key, value in pairs(content) do
            if key ~= "ts" then translated[inEnglish(key)] = tongue.translate(value) end
        end
        return translated
    end
    return tongue
end

local function fill(world, say, line)
    local beast, humanoid = say "Beast", say "Humanoid"
    world.zone = say "Durotar"
    world.units.target = { name = say "Mottled Boar", level = 8, guid = guid("Creature", 3098),
        creatureType = beast, creatureTypeId = 1, tooltip = { say "Level 8 Beast" }, dead = true }
    world.units.npc = { name = say "Grimtak", level = 11, guid = guid("Creature", 3881),
        creatureType = humanoid, creatureTypeId = 7, tooltip = { say "Butcher", say "Level 11 Humanoid" } }
    world.units.nameplate1 = { name = say "Scorpid", level = 3, guid = guid("Creature", 3124),
        creatureType = say "Not specified", creatureTypeId = 10 }

    world.items[769] = { name = say "Boar Meat", icon = 1, tooltip = { say "Reagent" } }
    world.items[774] = { name = say "Malachite", icon = 2, tooltip = { say "Gem" } }
    world.items[873] = { name = say "Staff", icon = 3, tooltip = {
        { left = line("ITEM_SPELL_TRIGGER_ONEQUIP", nil, " +5"), red = 0, green = 1, blue = 0 },
        { left = say "+22 Intellect", red = 0, green = 1, blue = 0 } } }
    world.equipment[16] = world.link(873, 1904)
    world.loot = { { item = 769, from = { world.units.target.guid } } }

    world.spells[6673] = { name = say "Battle Shout", icon = 4, tooltip = {
        { left = line("RAGE_COST", 10), right = line("SPELL_RANGE", 20) },
        { left = line "SPELL_CAST_TIME_INSTANT", right = line("SPELL_RECAST_TIME_HOURS", 2) } } }
    world.spells[133] = { name = say "Fireball", icon = 5, tooltip = {
        { left = line("MANA_COST", 30), right = line("SPELL_RANGE", 35) },
        line("SPELL_CAST_TIME_SEC", 1.5), say "Restores 30 Mana." } }
    world.spellBook = { 133 }
    world.player.class = say "Warrior"
    world.trainer = { { name = world.spells[6673].name, cost = 100, spell = 6673 } }

    local mining, fishing = say "Mining", say "Fishing"
    world.professionNames = { [186] = mining, [356] = fishing }
    world.player.skills = {
        { name = say "Professions", header = true, folded = true },
        { name = mining, rank = 70, max = 75, main = true },
        { name = say "Herbalism", rank = 3, max = 75, main = true },
        { name = fishing, rank = 5, max = 75 },
        { name = say "Weapon Skills", header = true },
        { name = say "Staves", rank = 50, max = 50 },
        { name = say "Defense", rank = 49, max = 50 },
    }
    world.player.professions = { 2, 3, nil, 4 }
    world.player.talents = { { name = say "Arms", icon = 6, points = 2, { "Deflection", 1, 1, 2, 2, 5 } } }
end

local function hover(game, unit)
    local tooltip, world = game.env.GameTooltip, game.world
    world.units.mouseover = world.units[unit]
    tooltip:ClearLines()
    tooltip:AddLine(world.units[unit].name)
    for _, text in ipairs(world.units[unit].tooltip) do tooltip:AddLine(text) end
    game:fire("UPDATE_MOUSEOVER_UNIT")
    game:advance(16)
end

local function play(interface, language)
    local game, tongue = Game.new(), newTongue(language)
    game.locale = languages[language]
    game.hasDeprecated = language == 1
    fill(game.world, tongue.say, tongue.line)
    game:login(interface):advance(5)
    hover(game, "target")
    hover(game, "npc")
    game:fire("LOOT_READY")
    game:fire("NAME_PLATE_UNIT_ADDED", "nameplate1")
    game:fire("TRAINER_SHOW")
    game.world.greeting = { available = { 6365 } }
    game:fire("QUEST_GREETING")
    game:fire("CHAT_MSG_GUILD", "|cff1eff00|Hitem:774::::|h[?]|h|r")
    game.world.combatLogEntry = { 0, "SPELL_DAMAGE", false, guid("Creature", 3124),
        game.world.units.nameplate1.name, 0, 0, "", "", 0, 0, 133 }
    if game:hasEvent("COMBAT_LOG_EVENT_UNFILTERED") then game:fire("COMBAT_LOG_EVENT_UNFILTERED") end
    game:advance(20)
    local saved = game:logout().TallowickCompanionDB
    same(true, game.world.player.skills[1].folded)
    same("Beast", saved.codex.npcs["3098"].ctype)
    local armory = saved.characters[game:characterKey()].armory
    local codex = tongue.translate(pick(saved.codex, "items npcs objects spells quests"))
    return codex, tongue.translate(pick(armory, "equipment professions talents"))
end

test("an evening brings the same records in every language, and on all clients that allow it", function()
    local openCodex, openArmory
    for interface, client in pairs(Game.clients) do
        local codex, armory = play(interface, 1)
        for language = 2, #languages do
            local otherCodex, otherArmory = play(interface, language)
            same(codex, otherCodex, interface .. " " .. languages[language])
            same(armory, otherArmory, interface .. " " .. languages[language])
        end
        if not client.secrets then
            openCodex, openArmory = openCodex or codex, openArmory or armory
            same(openCodex, codex, interface)
            same(pick(openArmory, "equipment professions"), pick(armory, "equipment professions"), interface)
        end
    end
    same({ cost = "10 Rage", range = "20 yd range", cast = "Instant", cd = "2 hour cooldown" },
        pick(openCodex.spells["6673"], "cost range cast cd"))
    same({ cost = "30 Mana", range = "35 yd range", cast = "1.5 sec cast", cd = "" },
        pick(openCodex.spells["133"], "cost range cast cd"))
    same({ ["6365"] = 1 }, openCodex.npcs["3881"].startsQuests)
    same({ "Butcher", nil }, { openCodex.npcs["3881"].sub, openCodex.npcs["3098"].sub })
    same("Warrior", openCodex.spells["133"].cls)
    same({ ["133"] = 1 }, openCodex.npcs["3124"].casts)
    same("Malachite", openCodex.items["774"].name)
    same({ { name = "Mining", rank = 70, maxRank = 75 }, { name = "Herbalism", rank = 3, maxRank = 75 },
        { name = "Fishing", rank = 5, maxRank = 75 } }, openArmory.professions)
    same("+22 Intellect", openArmory.equipment[1].enchantText)
end)

test("what gear gives is recorded in English, so that everybody's gear can be compared", function()
    local cases = {
        deDE = { ["+15 Ausdauer"] = "+15 Stamina", ["Ausdauer +9"] = "Stamina +9",
            ["151 Rüstung"] = "151 Armor",
            ["+1.234 Intelligenz"] = "+1234 Intellect",
            ["+1.163 Kritischer Trefferwert"] = "+1163 Critical Strike",
            ["+409 Tempo (Umgeschmiedet aus Trefferwert)"] = "+409 Haste", ["Roter Sockel"] = "Red Socket",
            ["Einzigartig"] = "Unique", ["Klassen: Jäger, Todesritter"] = "Classes: Hunter, Death Knight",
            ["Klassen: Barde"] = "Klassen: Barde",
            ["Verzaubert: +12 Intelligenz"] = "Enchanted: +12 Intellect",
            ["Anlegen: Erhöht den Zaubertrefferwert um 12."] = "Equip: Improves spell hit by 12.",
            ["(41,5 Schaden pro Sekunde)"] = "(41.5 damage per second)",
            ["Anlegen: Erhöht die Zaubermacht um 23."] = "Equip: Increases spell power by 23." },
        koKR = { ["체력 +15"] = "+15 Stamina", ["가속 +57"] = "Haste +57", ["방어도 151"] = "151 Armor",
            ["(초당 공격력 41.5)"] = "(41.5 damage per second)",
            ["착용 효과: 주문력이 23만큼 증가합니다."] = "Equip: Increases spell power by 23." },
        ruRU = { ["+1\194\160234 к интеллекту"] = "+1234 Intellect", ["+57 к скорости"] = "+57 Haste",
            ["Броня: 151"] = "151 Armor", ["Блокирование: 40"] = "40 Block",
            ["Если на персонаже: Повышает силу заклинаний на 23."] = "Equip: Increases spell power by 23." },
        esES = { ["+7 Aguante"] = "+7 Stamina", ["40 bloqueo"] = "40 Block" },
        zhCN = { ["+7 耐力"] = "+7 Stamina", ["40格挡"] = "40 Block" },
        enUS = { ["+1,234 Stamina"] = "+1,234 Stamina", ["40 Block"] = "40 Block",
            ["Equip: Improves hit rating by 18."] = "Equip: Improves hit rating by 18." },
    }
    for locale, lines in pairs(cases) do
        lines["Anlegen: Singt."] = "Anlegen: Singt."
        local game, recorded = Game.new(), {}
        game.locale = locale
        game.world.items[873] = { name = "Staff", icon = 3, tooltip = {} }
        for line, inEnglish in pairs(lines) do
            table.insert(game.world.items[873].tooltip, line)
            recorded[#recorded + 1] = inEnglish
        end
        game.world.equipment[16] = game.world.link(873)
        game:login():advance(5)
        local saved = game:logout().TallowickCompanionDB
        same(recorded, saved.characters[game:characterKey()].armory.equipment[1].lines, locale)
        same(recorded, saved.codex.items["873"].lines, locale)
    end
end)

-- The client has no general texts for most effects of older gear.
test("sentences are learned from well-known items that have them", function()
    for interface, healing in pairs { [11509] = "Erhöht Heilung um bis zu 53.",
        [20506] = "Erhöht Heilung um bis zu 53 und Schaden um bis zu 18." } do
        local game = Game.new()
        game.locale = "deDE"
        local items = game.world.items
        items[7719] = { name = "Helm",
            tooltip = { "+13 Ausdauer", "Anlegen: Kritische Treffer um 1% öfter." } }
        items[13142] = { name = "Gurt", tooltip = { "Anlegen: Trifft um 1% öfter." }, unknown = true }
        items[19374] = { name = "Armschienen",
            tooltip = { "Anlegen: Zauber wirken um bis zu 21.", "Anlegen: Zauber treffen um 1% öfter." } }
        items[19312] = { name = "Kranz",
            tooltip = { "Anlegen: " .. healing, "Anlegen: Stellt alle 5 Sek. 3 Mana her." } }
        -- Both sentences could be the one about spells, so neither is used.
        items[13253] = { name = "Hände",
            tooltip = { "Anlegen: Zauber wirken um bis zu 26.", "Anlegen: Schläge wirken um bis zu 26." } }
        items[13141] = { name = "Zahn", tooltip = { "Anlegen: Stellt alle 5 Sek. 3 Mana her." } }
        items[873] = { name = "Stab", icon = 3, tooltip = { "Anlegen: Kritische Treffer um 2% öfter.",
            "Anlegen: Trifft um 1,5% öfter.", "Anlegen: Zauber treffen um 3% öfter.",
            "Anlegen: " .. healing:gsub("53", "106"):gsub("18", "36"),
            "Anlegen: Stellt alle 5 Sek. 11 Mana her.", "Anlegen: Zauber wirken um bis zu 9." } }
        game.world.equipment[16] = game.world.link(873)
        game:login(interface):advance(1)
        items[13142].unknown = nil
        game:advance(4)
        local inEnglish = { "Equip: Improves your chance to get a critical strike by 2%.",
            "Equip: Improves your chance to hit by 1.5%.",
            "Equip: Improves your chance to hit with spells by 3%.",
            interface == 11509 and "Equip: Increases healing done by spells and effects by up to 106."
                or "Equip: Increases healing done by up to 106 and damage done by up to 36 for all magical "
                .. "spells and effects.",
            "Equip: Restores 11 mana per 5 sec.", "Anlegen: Zauber wirken um bis zu 9." }
        local saved = game:logout().TallowickCompanionDB
        same(inEnglish, saved.characters[game:characterKey()].armory.equipment[1].lines, interface)
        same(inEnglish, saved.codex.items["873"].lines, interface)
    end
end)

test("what a tooltip says to its reader alone is told to nobody else", function()
    for interface in pairs(Game.clients) do
        for _, locale in ipairs(languages) do
            local game, what = Game.new(), interface .. " " .. locale
            local world = game.world
            game.locale = locale
            world.items[6948] = { name = "Hearthstone", icon = 1, tooltip = { "Use: Returns you to $z." } }
            world.items[11811] = { name = "Smoking Heart", icon = 2, tooltip = { "Trinket" } }
            world.items[2553] = { name = "Recipe", icon = 3, tooltip = { "Sold in $z." }, isKnown = true }
            world.itemCooldowns = { [6948] = {}, [11811] = {} }
            world.equipment[13], world.bags[0] = world.link(11811), { 6948, 2553 }
            game:login(interface):advance(5)
            local saved = game:logout().TallowickCompanionDB
            same({ "Trinket" }, saved.characters[game:characterKey()].armory.equipment[1].lines, what)
            local items = saved.codex.items
            same({ { "Use: Returns you to <home>." }, { "Trinket" }, { "Sold in Razor Hill." } },
                { items["6948"].lines, items["11811"].lines, items["2553"].lines }, what)
        end
    end
end)
