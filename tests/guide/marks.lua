-- A game with two characters who follow a leveling pack of notes. Each line of the input is a time and what
-- the player does then. The answers are the marks of both characters before and after it.
--     lua5.1 tests/guide/marks.lua <guide folder> <saved variables> <interface>
package.path = "tests/companion/?.lua;" .. package.path
local files = require "files"
local Game = require "game"

local folder, saved, interface = unpack(arg)
local players = {
    Thrall = { guid = "Player-70-00000001", name = "Thrall" },
    Jaina = { guid = "Player-70-00000002", name = "Jaina" },
}
-- Later characters, who got the name of deleted ones.
for number = 2, 4 do
    players["Thrall" .. number] = { guid = "Player-70-0000001" .. number, name = "Thrall" }
end
local game = Game.new()
game.disabledAddons.TallowickCompanion_Codex = true
local guide

-- /reload and the login load what the desktop has written until then.
local function loadFiles()
    for _, name in ipairs { "TallowickGuideData.lua", "TallowickGuideSync.lua" } do
        game.files["TallowickCompanion_Guide/" .. name] = assert(files.read(folder .. "/" .. name))
    end
end

local function save() files.write(saved, game.savedVariables.TallowickCompanion) end

local function show()
    guide = game.loaded.TallowickCompanion_Guide.private
    if not guide.isShown() then guide.toggleHUD(true) end
end

local deeds = {}

function deeds.login(name)
    game.savedVariables.TallowickCompanion = files.read(saved)
    for key, value in pairs(players[name]) do game.world.player[key] = value end
    loadFiles()
    game:login(tonumber(interface))
    show()
end

function deeds.logout()
    game:logout()
    save()
end

function deeds.reload()
    game.isReloading = true
    game:logout()
    save()
    loadFiles()
    game:login()
    game.isReloading = false
    show()
end

-- Turns to the other character in the window, or back.
function deeds.look(name)
    game:click "Chars"
    game:click(name)
end

function deeds.skip()
    if guide.window.pending[1] then game:click "Skip" end
end

function deeds.undo() game:click "Undo" end

-- Does the step on the card, or the one after so many others.
function deeds.done(index)
    local record = guide.getShownCharacter()
    local position = guide.window.pending[tonumber(index)]
    if position then
        guide.setGuideStepManual(record, guide.getJourney(record).steps[position].id, "done")
    end
end

function deeds.jump(index)
    if guide.window.pending[tonumber(index) + 1] then guide.jumpTo(tonumber(index) + 1) end
end

local function marks()
    local list = {}
    local database = game.env and game.env.TallowickCompanionDB or { characters = {} }
    for _, record in pairs(database.characters) do
        for id, status in pairs(record.guide.progress) do
            list[#list + 1] = ("%s %s %s"):format(record.name, id, status)
        end
    end
    return table.concat(list, ",")
end

for line in io.lines() do
    local now, deed, word = line:match "^(%d+) (%a+) ?(%w*)"
    game.startedAt = tonumber(now) - game.uptime
    local before = marks()
    deeds[deed](word)
    print(before .. "\t" .. marks())
    io.stdout:flush()
end
