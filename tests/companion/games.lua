-- For each of these interface numbers, prints the client and the game that the companion recognises.
package.path = "tests/companion/?.lua;" .. package.path
local core = require("game").new():login().env.TallowickCompanionCore
for _, number in ipairs(arg) do
    local game = core.gameOfVersion(tonumber(number))
    print(game.client .. " " .. game.game)
end
