-- A stand-in for the game client. It loads the add-ons of `companion/` as the game does and plays events,
-- timers and frames on one fake clock:
--
--     local game = Game.new()
--     game.world.player.name = "Thrall"      -- what the game functions answer, see game/world.lua
--     game:login(11509)
--     game:fire("PLAYER_LEVEL_UP", 21)
--     game:advance(2)
--     local saved = game:logout().TallowickCompanionDB
--
-- The functions that add-ons call are in `game/`, one file a subject. An error that reaches the player
-- fails the test, and so does one that an add-on hides in a protected call although the game did not cause
-- it. An action that the game blocks because of an add-on is no error, but fails the test as well.
local saved = require "game.saved"
local World = require "game.world"

local Game = {}
Game.__index = Game

Game.subjects = { "language", "texts", "addons", "frames", "tooltips", "units", "character", "items",
    "spells", "quests", "windows", "professions", "factions", "group", "maps" }

-- The rows of a table in game/. Its second column contains the letters of the clients for which a row holds.
local function readTable(name)
    local rows = {}
    for line in io.lines((package.path:match("^[^;?]*")) .. "game/" .. name) do
        local key, clients, note = line:match("^(%S+)\t(%u+)\t?(%l*)$")
        if key then rows[key] = { clients = clients, note = note } end
    end
    return rows
end

-- The functions and events that each client has for add-ons. If something is not in the lists, using it is an
-- error. Players can switch off deprecated functions.
local functions, events = readTable "functions.tsv", readTable "events.tsv"

-- Whether a client has each row of a table: true or false, by the rows' names.
local function pickFor(letter, rows)
    local offers = {}
    for name, row in pairs(rows) do offers[name] = row.clients:find(letter) ~= nil end
    return offers
end

-- How many quests a character can have, and words for further differences between the clients.
local function client(letter, version, questLog, words)
    local new = { letter = letter, version = version, questLog = questLog,
        offers = pickFor(letter, functions), events = pickFor(letter, events) }
    for word in words:gmatch("%a+") do new[word] = true end
    return new
end

Game.clients = {
    [11509] = client("E", "1.15.9", 20, "atan2"),
    [16001] = client("F", "1.60.1", 40, "secrets twoNames"),
    [20506] = client("A", "2.5.6", 25, "atan2"),
    [50504] = client("M", "5.5.4", 25, "atan2 oneTalentTree"),
    [120107] = client("R", "12.1.7", 35, "secrets"),
}

-- The only global variables that the add-ons may set.
local ownGlobals = { TallowickCompanionDB = true, TallowickCompanionCore = true, TallowickCodexQueue = true,
    TallowickCodexLedger = true,
    TallowickGuideData = true, TallowickDesktopSync = true }

-- The folder with the add-on's sources, or with the files that the build has made of them.
local addonsFolder = os.getenv "COMPANION" or "companion/"
local frameTime = 0.05

local games = {}

function Game.new()
    local game = setmetatable({
        world = World.new(),
        files = {},          -- "<folder>/<file>" = text: replaces a file on the disk or adds one
        savedVariables = {}, -- add-on = the text of its saved variables file
        disabledAddons = {}, -- add-on = true, the state of the game's add-on list
        locale = "enUS",     -- see game/texts.lua
        hasDeprecated = true,
        printed = {},        -- the lines in the chat window
        sent = {},           -- the messages that add-ons have sent
        faults = {},         -- errors of the add-ons that a protected call has hidden
        blocked = {},        -- what the game has refused because of an add-on
        uptime = 5000, startedAt = 1767225600,
    }, Game)
    games[#games + 1] = game
    return game
end

-- Fails if the game has found any error. Before that, the player uses a quest item.
function Game:check()
    if self.client then self:useQuestItem() end
    if self.faults[1] then error("hidden by a protected call: " .. self.faults[1], 0) end
    if self.blocked[1] then error("blocked because of an add-on: " .. self.blocked[1], 0) end
end

-- Checks all games of the finished test.
function Game.endTest()
    local finished = games
    games = {}
    for _, game in ipairs(finished) do game:check() end
end

-- Refuses an action because of an add-on. The player reads a message that blames the add-on, which gets no
-- error.
function Game:block(action) self.blocked[#self.blocked + 1] = action end

-- Clicks an item in the game's quest tracker. On clients with the newer tracker, that is blocked after an
-- add-on has changed the list of watched quests, until the interface is loaded again.
function Game:useQuestItem()
    if self.isTrackerTouched then self:block("using a quest item") end
end

-- The key of the present character's record in the saved variables.
function Game:characterKey()
    local player = self.world.player
    if self.client.twoNames then return "PvP - " .. player.name .. " " .. player.secondName end
    return self.world.realm .. " - " .. player.name
end

function Game:time() return math.floor(self.startedAt + self.uptime) end

-- Loads every enabled add-on into a new environment and enters the game's world.
function Game:login(interface)
    self.interface = interface or self.interface or 11509
    self.client = assert(Game.clients[self.interface], "no such client")
    self.timers, self.frames, self.loaded = {}, {}, {}
    self.isTrackerTouched = false
    self.env = self:environment()
    self.world.isLogLoading = true
    for _, name in ipairs(self:addonNames()) do
        if not self.disabledAddons[name] then self:loadAddon(name) end
    end
    self:fire("PLAYER_LOGIN")
    self:fire("PLAYER_ENTERING_WORLD", not self.isReloading, self.isReloading == true)
    self.world.isLogLoading = nil
    self:fire("QUEST_LOG_UPDATE")
    return self
end

-- Logs out. Returns the saved variables of all add-ons, read from the text that was written.
function Game:logout()
    self.isClosing = not self.isReloading
    self:fire("PLAYER_LOGOUT")
    self.isClosing = false
    local all = {}
    for name, addon in pairs(self.loaded) do
        if addon.variables[1] then
            self.savedVariables[name] = saved.write(self.env, addon.variables, self.client.secrets)
            local chunk = assert(loadstring(self.savedVariables[name], name))
            setfenv(chunk, all)()
        end
    end
    return all
end

-- Loads the interface again, as /reload does.
function Game:reload()
    self.isReloading = true
    self:logout()
    self:login()
    self.isReloading = false
end

-- Sends an event to all frames, in the order in which they were made.
function Game:fire(event, ...)
    if not self:hasEvent(event) then error("this client has no " .. event, 2) end
    for _, frame in ipairs(self.frames) do
        if frame.events[event] then self:script(frame, "OnEvent", event, ...) end
    end
end

function Game:hasEvent(event) return event == "ADDON_LOADED" or self.client.events[event] == true end

-- Lets time pass. Calls timers that are due, and updates every visible frame 20 times a second.
function Game:advance(seconds)
    local target = self.uptime + seconds
    while self.uptime < target - 1e-6 do
        local elapsed = math.min(frameTime, target - self.uptime)
        self.uptime = self.uptime + elapsed
        self:runTimers()
        for _, frame in ipairs(self.frames) do
            if frame.scripts.OnUpdate and frame:IsVisible() then self:script(frame, "OnUpdate", elapsed) end
        end
    end
end

function Game:runTimers()
    local due, waiting = {}, {}
    for _, timer in ipairs(self.timers) do
        local list = timer.at <= self.uptime + 1e-6 and due or waiting
        list[#list + 1] = timer
    end
    self.timers = waiting
    for _, timer in ipairs(due) do
        if not timer.cancelled then
            timer.callback(timer)
            timer.left = timer.left and timer.left - 1
            if timer.every and timer.left ~= 0 and not timer.cancelled then
                timer.at = timer.at + timer.every
                self.timers[#self.timers + 1] = timer
            end
        end
    end
end

function Game:script(frame, name, ...)
    for _, handler in ipairs(frame.scripts[name] or {}) do handler(frame, ...) end
end

-- Types a slash command such as "/tc guide".
function Game:type(line)
    local command, rest = line:match("^(/%S+)%s*(.*)$")
    for name, handler in pairs(self.env.SlashCmdList) do
        local number = 1
        while rawget(self.env, "SLASH_" .. name .. number) do
            if self.env["SLASH_" .. name .. number] == command:lower() then return handler(rest, {}) end
            number = number + 1
        end
    end
    error("no such command: " .. command)
end

local function plain(text) return (text:gsub("|c%x%x%x%x%x%x%x%x", ""):gsub("|r", "")) end

-- All texts that the player sees now, without their colours, one in each line.
function Game:seen()
    local texts = {}
    for _, frame in ipairs(self.frames) do
        for _, child in ipairs(frame.children) do
            if child.kind == "FontString" and child.text ~= "" and child:IsVisible() then
                texts[#texts + 1] = plain(child.text)
            end
        end
    end
    return table.concat(texts, "\n")
end

-- Clicks the visible button whose label begins with this text.
function Game:click(label)
    for _, frame in ipairs(self.frames) do
        for _, child in ipairs(frame.kind == "Button" and frame:IsVisible() and frame.children or {}) do
            if child.kind == "FontString" and plain(child.text):find(label, 1, true) == 1 then
                return frame:Click()
            end
        end
    end
    error("no such button: " .. label, 2)
end

-- Makes a game function fail from now on, for example game:fail("C_Map.GetBestMapForUnit").
function Game:fail(path)
    local holder, name = self.env, path
    local space, member = path:match("^(.-)%.(.+)$")
    if space then holder, name = self.env[space], member end
    assert(rawget(holder, name), "no such game function: " .. path)
    rawset(holder, name, function() self:refuse(path .. " fails") end)
end

-- Throws an error of the game itself. Add-ons must be able to handle it.
function Game:refuse(why) error({ game = why }, 0) end

-- A value that the client hides. Add-ons may pass it on and ask for its type. Everything else is an error.
function Game:secret(value)
    local hidden = newproxy(true)
    local meta = getmetatable(hidden)
    local function refuse() error("an add-on used a secret value", 2) end
    for _, operation in ipairs { "add", "sub", "mul", "div", "mod", "pow", "unm", "concat", "len", "lt", "le",
        "index", "newindex", "call", "tostring" } do
        meta["__" .. operation] = refuse
    end
    self.secrets = self.secrets or setmetatable({}, { __mode = "k" })
    self.secrets[hidden] = type(value)
    return hidden
end

-- Whether the client locks add-ons out at the moment: in a boss fight, a keystone run or a battle between
-- players, and there also between two fights.
function Game:isLocked()
    local world = self.world
    local isBattle = world.instance == "pvp" or world.instance == "arena"
    return self.client.secrets == true and (world.bossFight or world.keystone or isBattle)
end

-- The value, or a secret one if the client hides it now. Any fight is enough for that.
function Game:tell(value)
    local isHidden = value ~= nil and (self:isLocked() or self.client.secrets and self.world.combat)
    return isHidden and self:secret(value) or value
end

function Game:isSecret(value) return self.secrets ~= nil and self.secrets[value] ~= nil end

-- Whether the function at this level of the stack belongs to an add-on.
local function isAddonCode(level)
    local info = debug.getinfo(level + 1, "S")
    return info ~= nil and info.source:find("@" .. addonsFolder, 1, true) == 1
end

-- Counts the functions that the add-ons call and the memory that an action needs, including the game's
-- answers.
function Game:cost(action)
    local calls = 0
    collectgarbage()
    collectgarbage("stop")
    local before = collectgarbage("count")
    action()
    local bytes = (collectgarbage("count") - before) * 1024
    collectgarbage("restart")
    debug.sethook(function()
        if isAddonCode(2) or isAddonCode(3) then calls = calls + 1 end
    end, "c")
    action()
    debug.sethook()
    return calls, bytes
end

-- Returns nil if it is in no list.
function Game:isOffered(name)
    local isDeprecated = functions[name] and functions[name].note == "deprecated"
    return self.client.offers[name] and (self.hasDeprecated or not isDeprecated)
end

-- A game function, or a table of functions, if this client has it. Names that the game adds to Lua itself
-- begin with a lower-case letter.
function Game:offered(name, value)
    if type(value) == "function" then
        assert(functions[name] or name:match("^%l"), name .. " is missing in functions.tsv")
        return self:isOffered(name) ~= false and value or nil
    end
    if not name:match("^C_") then return value end
    local members = {}
    for member, action in pairs(value) do members[member] = self:offered(name .. "." .. member, action) end
    return next(members) and members
end

function Game:environment()
    local env = {}
    env._G = env
    for _, subject in ipairs(Game.subjects) do
        for name, value in pairs(require("game." .. subject)(self, self.world, self.client)) do
            env[name] = self:offered(name, value)
        end
    end
    for name in pairs(functions) do
        local space, member = name:match("^(.*)%.(.*)$")
        local offered = env[space or name]
        local isThere = offered and (not space or offered[member])
        assert(isThere or not self:isOffered(name), "the stand-in has no " .. name)
    end
    return setmetatable(env, { __newindex = function(_, name, value)
        if not ownGlobals[name] and not tostring(name):match("^SLASH_TALLOWICK") then
            error("an add-on sets the global " .. tostring(name), 2)
        end
        rawset(env, name, value)
    end })
end

function Game:addonNames()
    local names = {}
    local listing = assert(io.popen("ls '" .. addonsFolder .. "'"))
    for name in listing:lines() do names[#names + 1] = name end
    listing:close()
    return names
end

function Game:readFile(path)
    if self.files[path] then return self.files[path] end
    local file = io.open(addonsFolder .. path, "rb")
    if not file then return nil end
    local text = file:read("*a")
    file:close()
    return text
end

-- The directives of a `.toc` file by name, and its files in the order in which they are loaded.
function Game:readContents(name)
    local text = self:readFile(name .. "/" .. name .. ".toc")
    if not text then return nil end
    local directives, files = {}, {}
    for line in text:gmatch("[^\r\n]+") do
        local key, value = line:match("^## ([^:]+):%s*(.-)%s*$")
        if key then
            directives[key] = value
        elseif not line:match("^%s*#") and line:match("%S") then
            files[#files + 1] = line:match("^%s*(.-)%s*$")
        end
    end
    return directives, files
end

-- Runs the text of a file in the game. As in the game, a missing file is no error.
function Game:run(text, name, ...)
    if text then setfenv(assert(loadstring(text, name)), self.env)(...) end
end

-- If a source uses something of its add-on's table, that must already be there.
local inOrder = { __index = function(_, name) error("nothing before this has " .. tostring(name), 2) end }

-- Runs a file of an add-on. If the build makes the file from several sources, these are run instead, so that
-- errors name the right one. Tables among them become texts in the add-on's own table, as in the build.
function Game:runFile(path, name, private)
    local folder = path:gsub("%.lua$", "/")
    for source in (self:readFile(folder .. "order.txt") or ""):gmatch("%S+") do
        if source:match("%.tsv$") then
            private[source] = assert(io.open("data/game/" .. source)):read("*a")
        else
            local text = assert(self:readFile(folder .. source))
            self:run(text, "@" .. addonsFolder .. folder .. source, name, private)
        end
    end
    self:run(self:readFile(path), "@" .. addonsFolder .. path, name, private)
end

local function words(text)
    local list = {}
    for word in (text or ""):gmatch("[^,%s]+") do list[#list + 1] = word end
    return list
end

-- An add-on is out of date unless it names a number of the client's own game that is not lower than the
-- client's.
function Game:isCurrent(interfaces)
    local function gameOf(interface) return math.floor(interface / 10000) end
    for _, interface in ipairs(words(interfaces)) do
        interface = tonumber(interface)
        if gameOf(interface) == gameOf(self.interface) and interface >= self.interface then return true end
    end
    return false
end

-- The game first runs an add-on's files, then its saved variables, and then sends the event.
function Game:loadAddon(name)
    if self.loaded[name] then return true end
    local directives, files = self:readContents(name)
    if not directives then return false end
    -- The installer writes the core's interface versions into the `.toc` files of all modules.
    local interfaces = self:readContents("TallowickCompanion").Interface
    assert(self:isCurrent(interfaces), name .. " is out of date for " .. self.interface)
    for _, dependency in ipairs(words(directives.Dependencies)) do
        if self.disabledAddons[dependency] or not self:loadAddon(dependency) then return false end
    end

    local private = setmetatable({}, inOrder)
    self.loaded[name] = { variables = words(directives.SavedVariables), private = private }
    for _, file in ipairs(files) do self:runFile(name .. "/" .. file, name, private) end
    setmetatable(private, nil)
    self:run(self.savedVariables[name], name)
    self:fire("ADDON_LOADED", name)
    return true
end

return Game
