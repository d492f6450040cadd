-- What the desktop changed.
local _, guide = ...
local core = TallowickCompanionCore
local lower, guideData, STATUSES, NONE = guide.lower, guide.guideData, guide.STATUSES, guide.NONE

-- The desktop's entry of a character: under its key, or under its bare name when the desktop knows no
-- realm.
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

-- What was skipped on the desktop was skipped by the player.
local function noteDesktopSkips(own, old)
    local manual = core.ensureTable(own, "manualSkips")
    for id, status in pairs(own.progress) do
        if status == "skipped" and old[id] ~= "skipped" then manual[id] = true end
    end
end

-- Marks and notes belong to the leveling pack in which they were made. When the desktop has written another
-- pack, it keeps them, and tells those of the new pack.
local function dropMarksOfOtherPack(own)
    local data = guideData()
    if not data or not data.pack then return end
    if own.pack and own.pack ~= data.pack then
        own.progress, own.history, own.manualSkips, own.keptOpen, own.chosen = {}, {}, nil, nil, nil
        own.stepNotes, own.updatedAt, own.lastDesktopSyncAt = {}, 0, nil
    end
    own.pack = data.pack
end

-- Marks go by the steps' names. A newer guide may have more steps: the journey passes those that lie behind
-- the character.
local function noteEdition(own)
    local data = guideData()
    if not data or own.edition == data.edition then return end
    own.isFromFormer, own.edition = next(own.progress) ~= nil, data.edition
end

-- Whether the desktop's entry is of a deleted character that had the same name.
local function isOfFormer(entry, record)
    if entry.guid then return entry.guid ~= record.guid end
    return core.numberOr(entry.updatedAt, 0) <= (record.since or 0)
end

local merged = {}

-- The record of the newer side replaces the other one. Each record of the desktop is taken over once only.
function guide.mergeDesktopSyncIfNewer(key, name, record)
    if merged[key] then return end
    merged[key] = true
    local entry, own = findDesktopEntry(key, name), record.guide
    if entry and isOfFormer(entry, record) then entry = nil end
    dropMarksOfOtherPack(own)
    local writtenAt = entry and type(entry.updatedAt) == "number" and entry.updatedAt or 0
    local tomorrow = time() + 86400
    if (own.updatedAt or 0) > tomorrow then own.updatedAt = 0 end -- a clock was wrong: nothing would be newer
    if writtenAt == own.updatedAt then own.lastDesktopSyncAt = writtenAt end -- it has what is known here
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
