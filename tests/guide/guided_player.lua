-- A player who does what the companion's window says, with the guide's file in a folder:
--     local player = Player.new(folder, "Orc", "WARRIOR", "Durotar")
--     local number, step = player:card()
--     local isDone = player:follow(step)
package.path = "tests/companion/?.lua;" .. package.path
local Game = require "game"

local Player = {}
Player.__index = Player

-- What must be done before a quest: any quest of one list, and all of another.
local anyBefore, allBefore = {}, {}
for line in io.lines "tools/guide/quests.tsv" do
    local id = tonumber(line:match "^%d+") or 0
    anyBefore[id], allBefore[id] = line:match "any:([%d,]+)", line:match "all:([%d,]+)"
end

local function readGuide(folder)
    local file = assert(io.open(folder .. "/TallowickGuideData.lua", "rb"))
    local text = file:read "*a"
    file:close()
    return text
end

-- The zones that the guide names, by their names in lower case.
local function findZones(guideData)
    local zones = {}
    for zone in guideData:gmatch 'z="([^"]+)"' do zones[zone:lower()] = zone end
    return zones
end

-- The quests of a route that ask for more than a way, with their objectives.
local function findWork(guide, route, settings)
    local work = {}
    for _, step in ipairs(route) do
        for _, id in ipairs(step.cat == "objectives" and guide.getStepRequiredQuests(step, settings) or {}) do
            work[id] = { { text = "Deeds: 0/1" } }
        end
    end
    return work
end

function Player.new(folder, race, class, zone)
    local game = Game.new()
    local world, character, guideData = game.world, game.world.player, readGuide(folder)
    game.files["TallowickCompanion_Guide/TallowickGuideData.lua"] = guideData
    game.disabledAddons.TallowickCompanion_Codex = true
    character.race, character.raceFile, character.class, character.classFile = race, race, class, class
    character.level = 1
    world.zone, world.subZone, world.bindLocation = zone, "", ""
    game:login(16001)
    local guide = game.loaded.TallowickCompanion_Guide.private
    local record = game.env.TallowickCompanionDB.characters[game:characterKey()]
    local settings = record.guide.settings
    local route = guide.getApplicableSteps(settings)
    return setmetatable({ game = game, guide = guide, record = record, settings = settings, route = route,
        zones = findZones(guideData), work = findWork(guide, route, settings) }, Player)
end

-- The number and the step of the card; neither when the window shows a message.
function Player:card()
    local number = tonumber(self.game:seen():match "#(%d+) · ")
    return number, self.route[number]
end

function Player:reachLevel(level)
    if level <= self.game.world.player.level then return end
    self.game.world.player.level = level
    self.game:fire("PLAYER_LEVEL_UP", level)
end

function Player:goTo(zone, subZone, x, y)
    local world = self.game.world
    world.zone, world.subZone, world.x, world.y = zone, subZone, (x or 50) / 100, (y or 50) / 100
    self.game:fire("ZONE_CHANGED_NEW_AREA")
end

-- How many quests of a list are done, and how many are not.
local function count(world, list)
    local done, open = 0, 0
    for id in (list or ""):gmatch "%d+" do
        if world.completedQuests[tonumber(id)] then done = done + 1 else open = open + 1 end
    end
    return done, open
end

local function isOffered(world, id)
    local _, missing = count(world, allBefore[id])
    return missing == 0 and (not anyBefore[id] or count(world, anyBefore[id]) > 0)
end

-- What players do with a quest of a step; each tells whether the quest let them.
local deeds = {}

function deeds:accept(id, title)
    local world = self.game.world
    if world.quests[id] or not isOffered(world, id) then return false end
    world.quests[id] = { title = title or "Quest " .. id, objectives = self.work[id] }
    table.insert(world.questLog, id)
    self.game:fire("QUEST_ACCEPTED", id)
    return true
end

function deeds:objectives(id)
    local quest = self.game.world.quests[id]
    if not quest then return false end
    quest.complete = true
    self.game:fire("QUEST_LOG_UPDATE")
    return true
end

deeds["turn-in"] = function(self, id)
    local world = self.game.world
    for index, logged in ipairs(world.questLog) do
        if logged == id and (world.quests[id].complete or not self.work[id]) then
            table.remove(world.questLog, index)
            world.completedQuests[id] = true
            self.game:fire("QUEST_TURNED_IN", id, 100, 0)
            return true
        end
    end
    return false
end

local visits = { train = { "TRAINER_SHOW", "TRAINER_CLOSED" },
    supplies = { "MERCHANT_SHOW", "MERCHANT_CLOSED" } }

-- Talks to whom the step leads to, when that is no matter of quests.
function Player:visit(step)
    for _, event in ipairs(visits[step.cat] or {}) do self.game:fire(event) end
    if step.txt:find("flight path", 1, true) then self.game:fire("TAXIMAP_OPENED") end
    local inn = step.txt:match "hearthstone to ([^.,;]+)"
    if inn then
        self.game.world.bindLocation = inn
        self.game:fire("HEARTHSTONE_BOUND")
    end
end

-- Does what a step says; tells whether its quests let the player.
function Player:follow(step)
    local guide, settings = self.guide, self.settings
    if step.txt:find("^Fly to") then self.game:fire("TAXIMAP_OPENED") end
    for _, place in ipairs(step.locs or {}) do
        if guide.matchesAudience(place.aud, settings) then self:goTo(place.z, place.n, place.x, place.y) end
    end
    local destination = step.cat == "travel" and guide.getTravelDestination(step)
    if destination then
        local zone = self.zones[destination] or self.zones["the " .. destination] or self.game.world.zone
        self:goTo(zone, destination)
    end
    self:visit(step)

    local quests, areDone = guide.getStepRequiredQuests(step, settings), true
    for _, id in ipairs(deeds[step.cat] and quests or {}) do
        local title = not quests[2] and guide.extractStepQuestTitle(step)
        areDone = deeds[step.cat](self, id, title) and areDone
    end
    self.game:advance(1)
    return areDone
end

return Player
