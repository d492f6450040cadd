-- Prints the client and the game that the companion takes each of these interface numbers for.
package.path = "tests/companion/?.lua;" .. package.path
local core = require("game").new():login().env.TallowickCompanionCore
for _, number in ipairs(arg) do
    local game = core.gameOfVersion(tonumber(number))
    print(game.client .. " " .. game.game)
end
