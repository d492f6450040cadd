-- A player who does what the companion's window says, with the guide's files in a folder:
--     local player = Player.new { folder = folder, race = "Orc", class = "WARRIOR", zone = "Durotar" }
--     local number, step = player:card()
--     local isDone = player:follow(step)
package.path = "tests/companion/?.lua;" .. package.path
local files = require "files"
local Game = require "game"
local isOffered = require("quest_facts").isOffered
local parted = require "parted_quests"
local findRealPlace = require "real_places"

local Player = {}
Player.__index = Player

-- The zones in the guide, by their names in lower case.
local function findZones(guideData)
    local zones = {}
    for zone in guideData:gmatch 'z="([^"]+)"' do zones[zone:lower()] = zone end
    return zones
end

-- The quests of a route that have a real task, with their objectives.
local function findWork(guide, route, settings)
    local work = {}
    for _, step in ipairs(route) do
        for _, id in ipairs(step.cat == "objectives" and guide.getStepRequiredQuests(step, settings) or {}) do
            work[id] = { { text = "Deeds: 0/1" } }
        end
    end
    return work
end

-- The places of the towns to which travel steps lead, by their names in the texts.
local function findTowns(guide, route)
    local towns = {}
    for _, step in ipairs(route) do
        for _, town in ipairs(step.cat == "travel" and step.locs or {}) do
            if town.x then towns[guide.dropArticle(town.n:lower())] = town end
        end
    end
    return towns
end

-- `who` names a folder, race, class and zone, and perhaps the level, the start of the route, the language and
-- the client by its interface number.
-- `who.hasPlayed` gives the character a past without the guide.
function Player.new(who)
    local game = Game.new()
    game.locale = who.locale or game.locale
    local world, character = game.world, game.world.player
    game.disabledAddons.TallowickCompanion_Codex = true
    character.race, character.raceFile = who.race, who.race
    character.class, character.classFile = who.class, who.class
    character.level = who.level or 1
    world.bindLocation = ""
    if who.hasPlayed then require "past_life"(world, who) end
    local player = setmetatable({ game = game, zone = who.zone, folder = who.folder,
        interface = who.interface or 16001 }, Player)
    player:enter()
    if who.start then player:chooseStart(who.start) end
    return player
end

function Player:playsForever() return self.interface == 16001 end

-- Logs in with the guide's present files or with another guide. The progress stays.
function Player:enter(guideData)
    local game = self.game
    guideData = guideData or files.read(self.folder .. "/TallowickGuideData.lua")
    self.guideData = guideData
    game.files["TallowickCompanion_Guide/TallowickGuideData.lua"] = guideData
    game.files["TallowickCompanion_Guide/TallowickGuideSync.lua"] =
        files.read(self.folder .. "/TallowickGuideSync.lua")
    self:spreadMaps(guideData)
    self:arrive(self.zone, "")
    game:login(self.interface)
    self.guide = game.loaded.TallowickCompanion_Guide.private
    self.record = game.env.TallowickCompanionDB.characters[game:characterKey()]
    -- The window only opens by itself in WoW Forever.
    if not self.record.guide.hud.shown then self.guide.toggleHUD(true) end
    self.zones = findZones(guideData)
    self:readRoute()
end

-- In other languages than English, places have other names than in the guide. The ids of their maps are the
-- same.
function Player:translate(place)
    return self.game.locale == "enUS" and place or place ~= "" and "Ü" .. place:reverse():lower() or ""
end

function Player:spreadMaps(guideData)
    self.maps = {}
    for zone, map in guideData:match "\n  zones = (%b{})":gmatch '%["([^"]+)"%]=(%d+)' do
        self.maps[zone] = tonumber(map)
        self.game.world.maps[self.maps[zone]] = { name = self:translate(zone) }
    end
end

-- Zones without a map are dungeons, except for the isle of the Skyborne.
function Player:arrive(zone, subZone)
    local world = self.game.world
    self.zone = zone
    world.zone, world.subZone, world.map = self:translate(zone), self:translate(subZone), self.maps[zone] or 1
    world.instance = not self.maps[zone] and zone ~= "Zephras Isle" and "party" or nil
end

function Player:readRoute()
    self.settings = self.record.guide.settings
    self.route = self.guide.getApplicableSteps(self.settings)
    self.work = findWork(self.guide, self.route, self.settings)
    self.towns = findTowns(self.guide, self.route)
end

function Player:chooseStart(start)
    self.record.guide.settings.start = start
    self.guide.scanQuestsAndSyncGuide(true)
    self.guide.refreshGuideHUD()
    self:readRoute()
end

-- The number of the step on the card, and the step itself. Both are nil if the window shows a message.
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
    self:arrive(zone, subZone)
    world.x, world.y = (x or 50) / 100, (y or 50) / 100
    self.game:fire("ZONE_CHANGED_NEW_AREA")
end

function Player:writeLog(id)
    parted.writeLog(self.game.world, id, function(text) return self:translate(text) end)
end

-- Does a part of a quest. The game only tells of a quest if its lines in the log have changed.
function Player:workOn(id, deed)
    if not parted.work(self.game.world, id, deed) then return false end
    local function lines()
        local texts = {}
        for number, line in ipairs(self.game.world.quests[id].objectives) do
            texts[number] = line.text .. tostring(line.finished)
        end
        return table.concat(texts, ";")
    end
    local before = lines()
    self:writeLog(id)
    self.game:fire("BAG_UPDATE_DELAYED")
    if lines() ~= before then self.game:fire("QUEST_LOG_UPDATE") end
    return true
end

-- Takes a quest, if the log has room for it.
function Player:take(id, title)
    local world = self.game.world
    if #world.questLog >= self.game.client.questLog then return false end
    world.quests[id] = { title = title or "Quest " .. id, objectives = self.work[id] }
    table.insert(world.questLog, id)
    if parted.quests[id] then self:writeLog(id) end
    self.game:fire("QUEST_ACCEPTED", id)
    return true
end

function Player:accept(id, title)
    if isOffered(self.game.world, id, not self:playsForever()) then return self:take(id, title) end
    return self.game.world.quests[id] ~= nil
end

-- What players do with a quest. Each function returns whether the quest allowed it.
local deeds = { accept = Player.accept }

function deeds:objectives(id)
    local quest = self.game.world.quests[id]
    if not quest then return self.game.world.completedQuests[id] == true end
    if parted.quests[id] then return self:workOn(id, parted.quests[id][self.zone]) end
    quest.complete = true
    self.game:fire("QUEST_LOG_UPDATE")
    return true
end

function Player:forget(id)
    local world = self.game.world
    for index, logged in ipairs(world.questLog) do
        if logged == id then table.remove(world.questLog, index) end
    end
    world.quests[id] = nil
end

deeds["turn-in"] = function(self, id)
    local world = self.game.world
    -- The character may have the same quest from another person.
    for _, twin in ipairs(self.game.env.TallowickGuideData.questTwins[id] or {}) do
        id = world.quests[twin] and twin or id
    end
    local quest, last = world.quests[id], parted.quests[id] and parted.quests[id].atEnd
    if quest and last then self:workOn(id, last) end
    if not quest then return world.completedQuests[id] == true end
    if not quest.complete and self.work[id] then return false end
    self:forget(id)
    world.completedQuests[id] = true
    self.game:fire("QUEST_TURNED_IN", id, 100, 0)
    return true
end

function Player:abandon(id)
    self:forget(id)
    self.game:fire("QUEST_REMOVED", id)
    self.game:advance(1)
end

local visits = { train = { "TRAINER_SHOW", "TRAINER_CLOSED" },
    supplies = { "MERCHANT_SHOW", "MERCHANT_CLOSED" } }

-- Talks to the person to whom the step leads, if it is not about a quest.
function Player:visit(step)
    self.game.world.teachesCraft = step.badge == "First Aid"
    for _, event in ipairs(visits[step.cat] or {}) do self.game:fire(event) end
    if step.txt:find("flight path", 1, true) then self.game:fire("TAXIMAP_OPENED") end
    local inn = step.txt:match "hearthstone to ([^.,;]+)"
    if inn then
        self.game.world.bindLocation = self:translate(self.guide.dropArticle(inn))
        self.game:fire("HEARTHSTONE_BOUND")
    end
end

-- Walks to a place of a step. Who stands elsewhere than the guide says is looked for, and found.
function Player:walkTo(place)
    local x, y, isElsewhere = place.x, place.y, false
    if x and place.p ~= "Objective location" then
        x, y, isElsewhere = findRealPlace(place.n, place.z, self:playsForever(), x, y)
    end
    self:goTo(place.z, place.n, x, y)
    if isElsewhere then self:miss(place, x, y) end
end

function Player.miss(_, place, x, y)
    error(("%s is at %.1f, %.1f in %s, not at %.1f, %.1f"):format(place.n, x, y, place.z, place.x, place.y))
end

-- Does what a step says. Returns whether all of its quests allowed it, and those that did.
function Player:follow(step)
    local guide, settings = self.guide, self.settings
    if step.txt:find("^Fly to") then self.game:fire("TAXIMAP_OPENED") end
    local trainer = guide.getJourney(self.record):findTrainerHere(step, self.record)
    for _, place in ipairs(trainer and { trainer } or step.locs or {}) do
        if guide.matchesAudience(place.aud, settings) then self:walkTo(place) end
    end
    local destination = step.cat == "travel" and guide.getTravelDestination(step)
    if destination then
        local zone = self.zones[destination] or self.zones["the " .. destination]
        local dungeon = step.badge == "Form a group" and step.locs[1].n
        local town = not zone and self.towns[destination]
        if town then
            self:walkTo(town)
        else
            self:goTo(zone or dungeon or self.zone, destination)
        end
    end
    self:visit(step)

    local journey, areDone, done = guide.getJourney(self.record), true, {}
    local position = journey.route.positions[step.id]
    local quests = journey:currentQuests(position)
    if not quests[1] then quests = journey.route.quests[position] end -- the card asks for one after all
    for _, id in ipairs(deeds[step.cat] and quests or {}) do
        local title = not quests[2] and guide.extractStepQuestTitle(step)
        local isDone = deeds[step.cat](self, id, title)
        areDone, done[#done + 1] = areDone and isDone, isDone and id or nil
    end
    self.game:advance(1)
    return areDone, done
end

-- Does what the card says, at the level that the step is for. Returns the step and whether it could be done.
function Player:followCard()
    local _, step = self:card()
    if not step then return self:reachLevel(self.game.world.player.level + 1) end
    self:reachLevel(tonumber(step.txt:match "reach level (%d+)") or step.lvl or 1)
    local isDone = self:follow(step)
    local _, next = self:card()
    if next == step then self.guide.setGuideStepManual(self.record, step.id, "done") end
    return step, isDone
end

return Player
