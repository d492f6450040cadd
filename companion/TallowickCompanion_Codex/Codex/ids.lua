-- Finds the ids of items, quests, creatures and objects in links and GUIDs.
local _, collector = ...
local core = TallowickCompanionCore
local textOr = core.textOr
local floor = math.floor

local MAX_ID = 5000000

local function validId(id)
    id = id and floor(id)
    return id and id >= 1 and id < MAX_ID and id or nil
end

function collector.itemIdOf(item)
    if core.isSafeNumber(item) then return validId(item) end
    if not core.isSafeString(item) then return nil end
    return validId(tonumber(item:match("item:(%d+)") or item:match("^%d+$") or item:match("^g:(%d+)")
        or item:match("^(%d+):")))
end

function collector.questIdOf(id) return core.isSafeNumber(id) and validId(id) or nil end

local entityKinds = { Creature = "npcs", Vehicle = "npcs", GameObject = "objects" }

-- The kind of thing that a GUID identifies, "npcs" or "objects", and its id.
function collector.entityOf(guid)
    if not core.isSafeString(guid) then return nil end
    local kind, id = guid:match("^(%a+)%-%d+%-%d+%-%d+%-%d+%-(%d+)%-")
    id = tonumber(id)
    if id and id > 0 and entityKinds[kind] then return entityKinds[kind], id end
end

-- The id in a link of the first kind; if there is none, of the second kind.
function collector.linkId(link, kind, otherKind)
    link = textOr(link, "")
    return tonumber(link:match(kind .. ":(%d+)") or link:match(otherKind .. ":(%d+)"))
end
