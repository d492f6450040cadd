-- Plays an evening among strangers and writes the companion's saved variables:
--     lua5.1 tests/companion/strangers_session.lua <file> <interface number of the client> <language>
-- Only loot awards may have the names Zugrim, Moonbeth, Aggralan and Elaruna: others read all the rest.
package.path = "tests/companion/?.lua;" .. package.path
local files = require "files"
local Game = require "game"
local names = { "Zugrim", "Moonbeth", "Aggralan", "Elaruna" }

local target, interface = arg[1], tonumber(arg[2])
local game = Game.new()
local world = game.world
game.locale = arg[3]
game.startedAt = os.time() - game.uptime - 3600

local function guid(kind, id) return ("%s-0-4459-1-61-%d-0000000007"):format(kind, id) end
local function player(name, number)
    return { name = name, guid = ("Player-70-%08X"):format(number), isPlayer = true, level = 30 }
end
local zugrim, moonbeth, aggralan = player("Zugrim", 1), player("Moonbeth", 2), player("Aggralan", 3)

world.items[774] = { name = "Malachite", icon = 1, tooltip = { "Gem" } }
world.items[873] = { name = "Staff", icon = 3, tooltip = { "Two-Hand" } }
world.equipment[16] = world.link(873)
world.player.name = "Elaruna"
world.player.skills = { { name = "Tailoring", rank = 300, max = 300, main = true } }
world.group = { world.player, aggralan }
game:login(interface)
local env = game.env

-- Another player made the staff.
table.insert(world.items[873].tooltip, env.ITEM_CREATED_BY:format("Zugrim"))

-- The forms that the client makes from a name in its texts.
local function about(text, name) return (env[text]:gsub("|3%-1%(%%s%)", name .. "а"):gsub("%%s", name)) end

local function point(unit, ...)
    world.units.mouseover = unit
    local tooltip = env.GameTooltip
    tooltip:Hide()
    tooltip:SetOwner(env.UIParent)
    tooltip:ClearLines()
    for _, line in ipairs { ... } do tooltip:AddLine(line) end
    tooltip:Show()
    game:fire("UPDATE_MOUSEOVER_UNIT")
    game:advance(16)
    world.units.mouseover = nil
end

local function loot(id)
    world.loot = { { item = 774, from = { guid("GameObject", id) } } }
    game:fire("LOOT_READY")
    game:fire("LOOT_OPENED")
    game:fire("LOOT_CLOSED")
end

-- Buffs, bandages and a duel, for players who are not the target or come from another realm.
for _, name in ipairs { "Zugrim", "Moonbeth-Area52", "Aggralan", "Elaruna" } do
    for _, spell in ipairs { 1243, 10838, 7266 } do
        game:fire("UNIT_SPELLCAST_SENT", "player", name, "Cast-1", spell)
    end
end

-- Pets, totems and mirror images. Some clients do not tell who owns them.
for number, owner in ipairs { zugrim, false } do
    local function summon(name, id)
        return { name = name, level = 30, owner = owner or nil, guid = guid("Creature", id) }
    end
    point(summon("Crawler", 7000 + number), "Crawler", about("UNITNAME_TITLE_COMPANION", "Zugrim"))
    point(summon("Searing Totem", 7010 + number), "Searing Totem", about("UNITNAME_SUMMON_TITLE4", "Zugrim"))
    if owner then point(summon("Zugrim", 31216), "Zugrim", about("UNITNAME_TITLE_PET", "Zugrim")) end
end
if game:hasEvent "COMBAT_LOG_EVENT_UNFILTERED" then
    local image = guid("Creature", 31216)
    world.combatLogEntry = { 0, "SPELL_DAMAGE", false, image, "Zugrim", 0x1148, 0, "", "", 0, 0, 133 }
    game:fire("COMBAT_LOG_EVENT_UNFILTERED")
    world.combatLogEntry = { 0, "UNIT_DIED", false, "", "", 0, 0, image, "Zugrim", 0x1148, 0 }
    game:fire("COMBAT_LOG_EVENT_UNFILTERED")
end

-- A corpse beside a chest, and a player on the minimap.
point(nil, about("CORPSE_TOOLTIP", "Moonbeth"))
loot(2843)
game.hovered = env.Minimap
point(nil, "Moonbeth")
loot(2844)

-- A quest that another player shares, and one whose text addresses its reader.
world.units.questnpc, world.units.target = zugrim, moonbeth
world.questDialog = { id = 788, title = "Cutting Teeth", objectives = "Come back alive, Elaruna.",
    text = "Well met, Elaruna! The orc chieftain waits, young warrior." }
game:fire("QUEST_DETAIL")
game:fire("QUEST_ACCEPTED", 788)
game:fire("PLAYER_TARGET_CHANGED")
game:fire("INSPECT_READY", zugrim.guid)

-- Links in the chat; one of them is for a profession.
game:fire("CHAT_MSG_CHANNEL", "Moonbeth: WTS " .. world.link(774), "Moonbeth-Area52")
world.profession = { name = "Tailoring", rank = 75, linkedBy = "Zugrim",
    recipes = { { name = "Belt", spell = 3 } } }
game:fire("TRADE_SKILL_SHOW")
game:advance(20)
local saved = game:logout().TallowickCompanionDB
Game.endTest()

local function search(content, path)
    if type(content) == "table" then
        for key, value in pairs(content) do
            search(key, path)
            search(value, path .. "." .. tostring(key))
        end
    elseif type(content) == "string" then
        for _, name in ipairs(names) do
            assert(not content:find(name, 1, true), ("%s: %s says %s"):format(interface, path, content))
        end
    end
end
search(saved.codex, "codex")
local text = saved.codex.quests["788"].desc
assert(text == "Well met, <name>! The orc chieftain waits, young <class>.", text)
search(saved.characters[game:characterKey()].armory.equipment, "equipment")

files.write(target, game.savedVariables.TallowickCompanion)
