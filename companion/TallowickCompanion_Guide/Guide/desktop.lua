-- Takes over what the player changed on the desktop.
local _, guide = ...
local core = TallowickCompanionCore
local lower, guideData, STATUSES, NONE = guide.lower, guide.guideData, guide.STATUSES, guide.NONE

-- The desktop's entry for a character. Its key is the character's key, or only the name if the desktop does
-- not know the realm.
local function findDesktopEntry(key, name)
    local characters = type(TallowickDesktopSync) == "table" and TallowickDesktopSync.characters
    if type(characters) ~= "table" then return nil end
    if characters[key] then return characters[key] end
    for entryKey, entry in pairs(characters) do
        local isBareName = not entryKey:find(" - ", 1, true)
        if isBareName and (entryKey:lower() == name:lower() or lower(entry.name) == name:lower()) then
            return entry
        end
    end
end

local function readSettings(given)
    local settings = {}
    for _, key in ipairs { "race", "class", "start", "spec" } do
        settings[key] = tostring(given[key] or "")
    end
    if settings.class ~= "" then
        settings.spec = guide.normalizeSpecForClass(settings.class, settings.spec)
    end
    return settings
end

local function takeEntries(entries, accepts)
    local taken = {}
    for id, value in pairs(entries) do
        if accepts(value) then taken[id] = value end
    end
    return taken
end

-- Steps that were skipped on the desktop were skipped by the player, not by the guide.
local function noteDesktopSkips(own, old)
    local manual = core.ensureTable(own, "manualSkips")
    for id, status in pairs(own.progress) do
        if status == "skipped" and old[id] ~= "skipped" then manual[id] = true end
    end
end

-- Marks and notes belong to the leveling pack in which they were made. If the desktop has written another
-- pack, the old ones are removed here: the desktop keeps them, and sends those of the new pack.
local function dropMarksOfOtherPack(own)
    local data = guideData()
    if not data or not data.pack then return end
    if own.pack and own.pack ~= data.pack then
        own.progress, own.history, own.manualSkips, own.keptOpen, own.chosen = {}, {}, nil, nil, nil
        own.stepNotes, own.updatedAt, own.lastDesktopSyncAt = {}, 0, nil
    end
    own.pack = data.pack
end

-- Marks are stored by step id. A newer guide may have more steps, so the journey then passes those that are
-- behind the character.
local function noteEdition(own)
    local data = guideData()
    if not data or own.edition == data.edition then return end
    own.isFromFormer, own.edition = next(own.progress) ~= nil, data.edition
end

-- Whether the desktop's entry belongs to a deleted character with the same name.
local function isOfFormer(entry, record)
    if entry.guid then return entry.guid ~= record.guid end
    return core.numberOr(entry.updatedAt, 0) <= (record.since or 0)
end

local merged = {}

-- The newer record replaces the older one. Each record of the desktop is only taken over once.
function guide.mergeDesktopSyncIfNewer(key, name, record)
    if merged[key] then return end
    merged[key] = true
    local entry, own = findDesktopEntry(key, name), record.guide
    if entry and isOfFormer(entry, record) then entry = nil end
    dropMarksOfOtherPack(own)
    local writtenAt = entry and type(entry.updatedAt) == "number" and entry.updatedAt or 0
    local tomorrow = time() + 86400
    if (own.updatedAt or 0) > tomorrow then own.updatedAt = 0 end -- a wrong clock wrote a time in the future
    -- The desktop already has this record.
    if writtenAt == own.updatedAt then own.lastDesktopSyncAt = writtenAt end
    if writtenAt <= (own.updatedAt or 0) or writtenAt == own.lastDesktopSyncAt then
        return noteEdition(own)
    end

    if type(entry.settings) == "table" then own.settings = readSettings(entry.settings) end
    if type(entry.progress) == "table" then
        local old = own.progress
        own.progress = takeEntries(entry.progress, function(status) return STATUSES[status] end)
        noteDesktopSkips(own, old)
        own.keptOpen = takeEntries(entry.keptOpen or NONE, function(isOpen) return isOpen == true end)
        own.chosen = core.textOr(entry.chosen)
    end
    if type(entry.stepNotes) == "table" then
        own.stepNotes = takeEntries(entry.stepNotes, core.textOr)
    end
    own.updatedAt, own.lastDesktopSyncAt = writtenAt, writtenAt
    own.edition = guideData() and guideData().edition
end
