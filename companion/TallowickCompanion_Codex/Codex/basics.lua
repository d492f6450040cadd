-- The Codex Collector. It records what the player sees in the game into TallowickCompanionDB.codex: items,
-- quests, creatures, objects, spells, recipes and zone maps. If something cannot be read at once, it is read
-- later in small steps. In combat, no tooltips are read.
--
-- The files share their functions through the add-on's private table `collector`. At its top, each file
-- copies what it needs from earlier files, and at its end it handles its events. Functions of later files are
-- called as `collector.name()`.
local _, collector = ...
local core = TallowickCompanionCore
if not core then return end

local numberOr, floor = core.numberOr, math.floor

-- The function for each event of the game, and the events that some clients do not allow.
collector.events, collector.openEvents = {}, {}

-- Whether an action may run again. It can only run once in this number of seconds.
local lastRuns = {}
function collector.isDue(name, seconds)
    local now = GetTime()
    if lastRuns[name] and now - lastRuns[name] < seconds then return false end
    lastRuns[name] = now
    return true
end

function collector.allowAgain(name) lastRuns[name] = nil end

-- The first `limit` bytes of a text. If a character would be cut in the middle, it is left out.
function collector.cut(text, limit)
    if #text <= limit then return text end
    while limit > 0 and text:byte(limit + 1) >= 0x80 and text:byte(limit + 1) < 0xC0 do limit = limit - 1 end
    return text:sub(1, limit)
end

function collector.tickUp(counters, key, default)
    counters[key] = numberOr(counters[key], default or 0) + 1
end

-- Sets a field if it is missing, empty or 0.
function collector.fill(record, field, value)
    if record[field] == nil or record[field] == "" or record[field] == 0 then record[field] = value end
end

-- Sets an entry. Returns whether it has changed.
function collector.setEntry(entries, key, value)
    key = tostring(key)
    if entries[key] == value then return false end
    entries[key] = value
    return true
end

-- The number of letters in a text. In many languages, a letter has two or three bytes.
function collector.lettersOf(text) return (select(2, text:gsub("[^\128-\191]", ""))) end

function collector.isFilled(text) return type(text) == "string" and text ~= "" end

-- An amount of 0 is not stored.
function collector.amount(value, default)
    value = numberOr(value, 0)
    return value > 0 and floor(value) or default
end
