-- Plays one character to level 60 who does what the companion's window says, in a manner of their own, and
-- tells where that leads and what went wrong. journeys.mjs starts it.
--     lua5.1 tests/guide/journey.lua <folder> <race> <class> <zone> <start> <manner> [level]
-- Manners can be joined: "outdoors+modest".
package.path = "tests/guide/?.lua;" .. package.path
local Player = require "guided_player"

local folder, race, class, zone, start, manner, level = unpack(arg)
local facts, tables = dofile(folder .. "/facts.lua"), require "quest_facts"

local function say(...) print(table.concat({ ... }, "\t")) end

local player

local OWN_QUEST = 900000 -- greater than the id of any quest
-- The levels that are gained in dungeons, by the level before.
local DUNGEON_EVENINGS = { [15] = 3, [23] = 2, [31] = 3, [39] = 2, [47] = 3, [55] = 2 }

local function isElite(step)
    for _, condition in ipairs(step.conds or {}) do
        if condition == "Elite" then return true end
    end
end

-- What players with each manner leave out, and what they do after a step.
local manners = {
    window = {},  -- does everything that the card says
    order = {},   -- always does the first step in the window
    modest = { leavesOut = isElite }, -- never takes an elite quest
    -- Takes elite quests but does not do them, as the card advises, and abandons those that it names.
    alone = {
        leavesOut = function(step) return step.cat == "objectives" and isElite(step) end,
        tidiesUp = true,
    },
    fickle = {    -- abandons every twelfth quest at once
        taken = 0,
        after = function(self, step, quests)
            if step.cat ~= "accept" then return end
            self.taken = self.taken + 1
            if self.taken % 12 == 0 then player:abandon(quests[1]) end
        end,
    },
    later = { postpones = true }, -- puts off every ninth quest step until the end
    outdoors = { leavesOut = function(step) return step.path ~= nil end }, -- does no dungeon
    behind = { isBehind = true }, -- two levels below the level of the steps
    ahead = { isAhead = true },   -- repeatedly gains two levels at another place
    dungeons = { delves = true }, -- gains two or three levels in dungeons now and then
    eager = { isEager = true },   -- takes every quest of the guide on sight
    busy = { ownQuests = 8 },     -- has quests in the log that the guide does not know
    late = { isLate = true }, -- begins at this level and in this zone, after playing without the guide
    updated = {}, -- gets a new guide on the way, in which many steps have other ids
    german = { locale = "deDE" }, russian = { locale = "ruRU" }, korean = { locale = "koKR" },
}
local ways, omissions = {}, {}
for word in manner:gmatch "[^+]+" do
    for key, value in pairs(assert(manners[word], "no such manner")) do ways[key] = value end
    omissions[#omissions + 1] = manners[word].leavesOut
end

local function isLeftOut(step)
    for _, leavesOut in ipairs(omissions) do
        if leavesOut(step) then return true end
    end
end

player = Player.new { folder = folder, race = race, class = class, zone = zone, start = start,
    level = tonumber(level) or 1, locale = ways.locale, hasPlayed = ways.isLate, interface = facts.interface }
local game, world = player.game, player.game.world
for own = 1, ways.ownQuests or 0 do player:take(OWN_QUEST + own, "Errand " .. own) end

-- The towns to which travel steps lead.
local towns = {}
for _, step in ipairs(player.route) do
    for _, town in ipairs(step.cat == "travel" and step.locs or {}) do
        local name = player.guide.getTravelDestination(step)
        if town.x and name and town.n:lower():find(name, 1, true) then towns[#towns + 1] = town end
    end
end

local function subZoneAt(place, x, y)
    for _, town in ipairs(towns) do
        if town.z == place and (town.x - x) ^ 2 + (town.y - y) ^ 2 < 16 then return town.n end
    end
    return ""
end

local experience = facts.levelStart[world.player.level]
-- The highest level for a player who must stay behind, by the present step.
local limit = 60
local function earn(amount)
    experience = experience + amount
    local reached = world.player.level
    while reached < limit and experience >= facts.levelStart[reached + 1] do reached = reached + 1 end
    player:reachLevel(reached)
end

local function earnFrom(rewards, quest)
    if rewards[quest] then earn(rewards[quest][world.player.level]) end
end

-- On the way through a zone, everybody has to fight some enemies.
local function crossTo(place, x, y)
    local fights = place == player.zone and world.x and facts.across[place]
    if not fights then return end
    local distance = ((x / 100 - world.x) ^ 2 + ((y / 100 - world.y) * 2 / 3) ^ 2) ^ 0.5
    earn(distance * fights * facts.fight[world.player.level])
end

-- Takes the quests that somebody near the player offers.
local SIGHT = 5
local function takeOnSight()
    local place, x, y = player.zone, (world.x or 0) * 100, (world.y or 0) * 100
    for _, step in ipairs(player.route) do
        local giver = step.cat == "accept" and step.locs and step.locs[1]
        local isSeen = giver and giver.x and giver.z == place
            and (giver.x - x) ^ 2 + (giver.y - y) ^ 2 < SIGHT ^ 2
        for _, id in ipairs(isSeen and step.qids or {}) do
            player:accept(id, not step.qids[2] and player.guide.extractStepQuestTitle(step))
        end
    end
end

-- The game only reports a new place at its border, some steps before the end of the way. Dungeons have no
-- coordinates. Only the first place of a step counts for the way, because the others are around it.
local isCounted = false
function player:goTo(place, name, x, y)
    local subZone = x and subZoneAt(place, x, y) or name:lower()
    local isOther = place ~= self.zone or self:translate(subZone):lower() ~= world.subZone:lower()
    if x and not isCounted then
        isCounted = true
        say("to", place, x, y, world.player.level)
        crossTo(place, x, y)
    end
    self:arrive(place, subZone)
    world.x, world.y = x and (x - 3) / 100, y and y / 100
    if isOther then game:fire("ZONE_CHANGED_NEW_AREA") end
    if x then world.x, world.y = x / 100, y / 100 end
end

function player.miss(_, place, x, y)
    say("not there", place.n, place.z, place.x, place.y, ("%.1f"):format(x), ("%.1f"):format(y))
end

local function fight(goal)
    experience = math.max(experience, facts.levelStart[math.min(60, goal)])
    player:reachLevel(math.min(60, goal))
end

local function nextStep()
    local card = player:card()
    if not card or manner ~= "order" then return card end
    for number in game:seen():gmatch "\n[%u ]+ #(%d+) " do card = math.min(card, tonumber(number)) end
    return card
end

-- The time for each part of a quest is only added once.
local worked = {}
local function takeRewards(step, quests, completed)
    for _, quest in ipairs(quests) do
        say("quest", quest)
        if step.cat == "objectives" and not worked[quest] then
            worked[quest] = true
            earnFrom(facts.work, quest)
        end
        if step.cat == "turn-in" and not completed[quest] then earnFrom(facts.handIn, quest) end
    end
end

local refused, stayed = 0, 0
local function settle(step, isDone, done, levelBefore)
    local journey = player.guide.getJourney(player.record)
    local isOver = player.guide.getStepStatus(player.record.guide.progress, step)
        or journey:isPutOff(journey.route.positions[step.id]) -- the rest of it waits
        or not isDone and done[1] and player.route[player:card()] ~= step -- the rest of it comes later
    if isOver then return end
    if not isDone then
        refused = refused + 1
        say("refused", step.id, world.player.level, step.txt)
    elseif step.cat ~= "note" and (step.cat ~= "travel" or world.player.level == levelBefore) then
        -- If the player reaches a new level on the way, there may be another card.
        stayed = stayed + 1
        say("stayed", step.id, world.player.level, step.txt)
    end
    player.guide.setGuideStepManual(player.record, step.id, isDone and "done" or "skipped")
end

-- Lessons must come often enough, and from a trainer in the player's zone. Paladins only have trainers in one
-- zone.
local longestPause = class == "PALADIN" and 15 or 12
local lastLesson = world.player.level
local function expectLesson(step)
    local reached = world.player.level
    if reached - lastLesson > longestPause then say("untrained", lastLesson, reached) end
    lastLesson = reached
    local guide, record = player.guide, player.record
    local isFar = step and guide.isLessonElsewhere(step)
        and not guide.getJourney(record):findTrainerHere(step, record)
    if isFar then say("sent to a trainer", reached, player.zone, step.txt) end
end

local function follow(step)
    if step.cat == "train" and not step.badge then expectLesson(step) end
    limit = ways.isBehind and math.max(1, (step.lvl or 1) - 2) or 60
    local goal = tonumber(step.txt:match "reach level (%d+)")
    if goal then fight(goal) end
    local completed = {}
    for quest in pairs(world.completedQuests) do completed[quest] = true end
    isCounted = false
    local levelBefore = world.player.level
    local isDone, done = player:follow(step)
    if step.txt:find "flight path" then say("flight", step.locs[1].z, step.locs[1].x, step.locs[1].y) end
    local quests = player.guide.getStepRequiredQuests(step, player.settings)
    takeRewards(step, isDone and quests or done, completed)
    settle(step, isDone, done, levelBefore)
    if ways.isEager then takeOnSight() end
    if ways.isAhead and world.player.level % 12 == 0 then fight(world.player.level + 2) end
    local delved = ways.delves and DUNGEON_EVENINGS[world.player.level]
    if delved then fight(world.player.level + delved) end
    if isDone and ways.after then ways:after(step, quests) end
end

-- Whether quests in the log are for the player's level and can be done here alone.
local function hasWorkHere()
    for _, step in ipairs(player.route) do
        local isDeed = step.cat == "objectives" and not step.path and not isElite(step)
        local isOpen = isDeed and player.guide.isHere(step)
        for _, id in ipairs(isOpen and step.qids or {}) do
            isOpen = isOpen and world.quests[id] and tables.quests[id].at <= world.player.level + 1
        end
        if isOpen and step.qids then return true end
    end
end

-- A player who starts the guide later must get a quest for their level at once. The guide must not send them
-- from inn to inn, or away from quests that they can do.
local function lookAround()
    local first = player.route[player:card()]
    if first and not player.guide.isHere(first) and hasWorkHere() then
        say("sent away", world.player.level, player.zone, first.txt)
    end
    local homes, cards = 0, {}
    for _ = 1, 4 do
        local step = player.route[player:card()]
        if not step then break end
        cards[#cards + 1] = step.txt
        if step.txt:find("hearthstone", 1, true) then homes = homes + 1 end
        local isQuest = step.cat == "accept" or step.cat == "objectives"
        if isQuest and math.abs(step.lvl - world.player.level) <= 5 and homes <= 1 then return end
        player:follow(step)
        if player.route[player:card()] == step then game:click "Skip" end
    end
    say("lost", table.concat(cards, " "))
end

-- Makes a guide as an older program wrote it: steps without quests have other ids, and some of the others as
-- well. The desktop tells the game which of today's steps are new.
local renamed = {}
local function age(guideData)
    local count = 0
    guideData = guideData:gsub('edition = "%x+"', 'edition = "old"')
    return (guideData:gsub('id="(s1%-[^"]+)"', function(id)
        count = count + 1
        local isQuest = id:find "%-[aot]%d+$"
        renamed[id] = not isQuest or count % 10 == 0 or nil
        return renamed[id] and ('id="old-%s"'):format(id)
    end))
end

local function tellWhatIsNew(guideData)
    return (guideData:gsub('id="(s1%-[^"]+)"', function(id)
        return renamed[id] and ('id="%s",new=true'):format(id)
    end))
end

local guideData = player.guideData
-- A player who starts the guide later already knows the flight masters of earlier zones.
for _, step in ipairs(ways.isLate and player.route or {}) do
    local isBehind = player.record.guide.progress[step.id] == "done"
    local master = isBehind and step.txt:find "flight path" and step.locs[1]
    if master then say("flight", master.z, master.x, master.y) end
end
if ways.isLate then lookAround() end
if manner == "updated" then player:enter(age(guideData)) end

local function update()
    manner = "window"
    local before = player:card()
    game:logout()
    player:enter(tellWhatIsNew(guideData))
    local after = player:card()
    if before and after and math.abs(after - before) > 3 then
        say("astray", before, after, player.route[after].txt)
    end
end

-- The window lists quests in the log that are no longer useful.
local function tidyUp()
    local named = game:seen():match "can be abandoned: ([^\n]+)"
    for id, quest in pairs(named and world.quests or {}) do
        if named:find(quest.title, 1, true) then player:abandon(id) end
    end
end

-- "Do Later" is a button on the page.
local cards, postponed = 0, {}
local function postpone(step)
    cards = cards + 1
    local isNew = step.qids and not step.path and not postponed[step.id]
    if not ways.postpones or cards % 9 ~= 0 or not isNew then return false end
    postponed[step.id] = true
    player.guide.setGuideStepManual(player.record, step.id, "deferred")
    player.guide.checkActiveStepWorldAutoProgress()
    return true
end

local shown, fullest, clicks = {}, 0, 0
for _ = 1, 3 * #player.route do
    local seen = game:seen()
    if seen:find("Route 100% Complete!", 1, true) or seen:find("Outland begins", 1, true) then break end
    local step = player.route[nextStep()]
    if not step then
        local goal = assert(tonumber(seen:match "Level to (%d+)"), seen)
        local needed = facts.levelStart
        say("idle", (needed[goal] - experience) / (needed[goal] - needed[goal - 1]))
        fight(goal)
    elseif isLeftOut(step) then
        clicks = clicks + 1
        game:click "Skip"
        if ways.tidiesUp then tidyUp() end
    elseif not postpone(step) then
        shown[step.id] = true
        -- A player whose level is too high for the steps may have chosen another inn.
        local isElsewhere = not ways.isAhead and seen:find("Your hearthstone would take you", 1, true)
        if isElsewhere then say("far from home", step.id) end
        follow(step)
    end
    fullest = math.max(fullest, #world.questLog)
    if manner == "updated" and world.player.level >= 27 then update() end
end

expectLesson()
game:check()

local skipped, flights = 0, 0
for _, step in ipairs(player.route) do
    local status = player.guide.getStepStatus(player.record.guide.progress, step)
    if status ~= "done" then skipped = skipped + 1 end
    if step.txt:find "flight path" and not shown[step.id] then flights = flights + 1 end
end
say("end", world.player.level, skipped, flights, refused, stayed, fullest, clicks)
