-- Plays one character evening by evening, each time with the files that the desktop has written meanwhile,
-- and saves what the game would. The lines of the input are in turn an empty one, at which the player logs
-- in, and the number of cards to follow before they log out, with the word for what becomes of the evening.
-- Each is answered with the step on the card then, the marks, and the steps that were on the card.
--     lua5.1 tests/guide/evenings.lua <guide folder> <saved variables> <interface> <race> <class> <zone>
package.path = "tests/guide/?.lua;" .. package.path
local Player = require "guided_player"
local files = require "files"

local folder, saved, interface, race, class, zone = unpack(arg)
local player

-- An evening begins ten minutes after the last one. So the game's marks are always newer than the desktop's.
local began = os.time()
local function beginEvening()
    began = began + 600
    player.game.startedAt = began - player.game.uptime
end

local function tell(shown)
    local _, step = player:card()
    local marks = {}
    for id, status in pairs(player.record.guide.progress) do marks[#marks + 1] = id .. " " .. status end
    table.sort(marks)
    print((step and step.id or "") .. "\t" .. table.concat(marks, ",") .. "\t" .. table.concat(shown, ","))
    io.stdout:flush()
end

-- What the game's files tell after the evening.
local fates = {}

function fates.kept(game) game:logout() end

function fates.lost() end

-- The guide's module was off, so only the rest of the companion has seen the evening.
function fates.unguided(game)
    game.disabledAddons.TallowickCompanion_Guide = true
    game:login()
    game:logout()
    game.disabledAddons.TallowickCompanion_Guide = nil
end

for _ in io.lines() do
    if player then
        beginEvening()
        player:enter()
    else
        player = Player.new { folder = folder, race = race, class = class, zone = zone,
            interface = tonumber(interface) }
        beginEvening()
    end
    tell {}
    local cards, fate = io.read():match "(%d+) (%a+)"
    local shown = {}
    for _ = 1, tonumber(cards) do
        local step = player:followCard()
        shown[#shown + 1] = step and step.id
    end
    player.game:check()
    fates[fate](player.game)
    files.write(saved, player.game.savedVariables.TallowickCompanion or "")
    tell(shown)
end
