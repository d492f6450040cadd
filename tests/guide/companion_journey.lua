-- Plays characters from level 1 to 60 who do nothing but what the companion's window tells them, with the
-- guide's file in a folder. Prints where that leads them astray, a line each.
--     lua5.1 tests/guide/companion_journey.lua <folder>
package.path = "tests/guide/?.lua;" .. package.path
local Player = require "guided_player"

local function play(race, class, zone)
    local player = Player.new(arg[1], race, class, zone)
    -- Whoever walks in circles does not arrive.
    for _ = 1, 2 * #player.route do
        local seen = player.game:seen()
        if seen:find("Route 100% Complete!", 1, true) then return end
        local number, step = player:card()
        player:reachLevel(not step and tonumber(seen:match "Level to (%d+)")
            or tonumber(step.txt:match "reach level (%d+)") or step.lvl - 1)
        -- A new level may bring another step.
        if step and player:card() == number then
            local isDone = player:follow(step)
            local isStill = player:card() == number
            if not isDone or isStill and step.cat ~= "note" then print(race, step.id, step.txt) end
            if isStill then player.game:click "Skip" end
        end
    end
    print(race, "does not arrive")
end

play("Orc", "WARRIOR", "Durotar")
play("Tauren", "DRUID", "Mulgore")
