-- The Codex Collector. It records what the player's client shows of the game world, into
-- TallowickCompanionDB.codex: items, quests, creatures, objects, spells, recipes and zone maps. What cannot
-- be read at once is read later in small steps, and nothing is read from tooltips in combat.
--
-- The sources share their functions through the add-on's private table `collector`. Each begins with what it
-- uses of those before it, and ends with the events that it handles. Functions of later sources are called as
-- `collector.name()`.
local _, collector = ...
local core = TallowickCompanionCore
if not core then return end

local numberOr, floor = core.numberOr, math.floor

-- What each event of the game does, and those that restricted clients forbid.
collector.events, collector.openEvents = {}, {}

-- Tells whether an action may run again: at most once in so many seconds.
local lastRuns = {}
function collector.isDue(name, seconds)
    local now = GetTime()
    if lastRuns[name] and now - lastRuns[name] < seconds then return false end
    lastRuns[name] = now
    return true
end

function collector.allowAgain(name) lastRuns[name] = nil end

-- The first `limit` bytes of a text, without a broken character at the end.
function collector.cut(text, limit)
    if #text <= limit then return text end
    while limit > 0 and text:byte(limit + 1) >= 0x80 and text:byte(limit + 1) < 0xC0 do limit = limit - 1 end
    return text:sub(1, limit)
end

function collector.tickUp(counters, key, default)
    counters[key] = numberOr(counters[key], default or 0) + 1
end

-- Sets a field that is still empty, absent or 0.
function collector.fill(record, field, value)
    if record[field] == nil or record[field] == "" or record[field] == 0 then record[field] = value end
end

-- Sets an entry; tells whether it differs from before.
function collector.setEntry(entries, key, value)
    key = tostring(key)
    if entries[key] == value then return false end
    entries[key] = value
    return true
end

-- How many letters a text has: many languages need two or three bytes for one.
function collector.lettersOf(text) return (select(2, text:gsub("[^\128-\191]", ""))) end

function collector.isFilled(text) return type(text) == "string" and text ~= "" end

-- Amounts count only when there are any.
function collector.amount(value, default)
    value = numberOr(value, 0)
    return value > 0 and floor(value) or default
end
