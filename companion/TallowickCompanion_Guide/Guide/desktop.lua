-- Takes over what the player changed on the desktop.
local _, guide = ...
local core = TallowickCompanionCore
local lower, guideData = guide.lower, guide.guideData

-- The desktop's entry for a character. Its key is the character's key, or only the name if the desktop does
-- not know the realm. Such an entry is for the character that is being played, which has a `name` here.
local function findDesktopEntry(key, name)
    local characters = type(TallowickDesktopSync) == "table" and TallowickDesktopSync.characters
    if type(characters) ~= "table" then return nil end
    if characters[key] or not name then return characters[key] end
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

local function readNotes(given)
    local notes = {}
    for id, note in pairs(given) do notes[id] = core.textOr(note) end
    return notes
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

-- The step that the player has chosen, as the newer side tells it. It is no longer chosen if it was marked
-- later on the other side.
local function joinChoice(own, entry, isNewer, formerMark)
    if isNewer then own.chosen, formerMark = core.textOr(entry.chosen), entry.progress[entry.chosen] end
    if own.chosen and own.progress[own.chosen] ~= formerMark then own.chosen = nil end
end

-- The later choice of the route wins. If the player never chose, or an older desktop does not know when, the
-- newer side does.
local function joinSettings(own, entry, isNewer)
    local mine = own.settingsAt or 0
    local theirs = core.numberOr(entry.settingsAt, mine)
    local isLater = theirs > mine or theirs == mine and isNewer
    if isLater and type(entry.settings) == "table" then
        own.settings, own.settingsAt = readSettings(entry.settings), theirs
    end
end

-- Joins the marks and the settings, and takes over everything else if the desktop's record is newer.
local function takeOver(own, entry)
    local writtenAt = core.numberOr(entry.updatedAt, 0)
    local isNewer = writtenAt > (own.updatedAt or 0)
    local formerMark = own.chosen and own.progress[own.chosen]
    if type(entry.progress) == "table" then
        guide.joinMarks(own, entry, writtenAt)
        joinChoice(own, entry, isNewer, formerMark)
    end
    joinSettings(own, entry, isNewer)
    if isNewer then own.edition = guideData() and guideData().edition end
    -- Only desktops change notes. The game may come from another computer, whose desktop has newer ones.
    local lastSync = own.lastDesktopSyncAt or 0
    if writtenAt > lastSync and type(entry.stepNotes) == "table" then
        own.stepNotes = readNotes(entry.stepNotes)
    end
    own.lastDesktopSyncAt = math.max(writtenAt, lastSync)
    guide.setUpdated(own, math.max(writtenAt, own.updatedAt or 0))
end

local function merge(key, name, record)
    local entry, own = findDesktopEntry(key, name), record.guide
    guide.changePack(own)
    if (own.updatedAt or 0) > time() + 86400 then guide.forgetUpdated(own) end
    if entry and not isOfFormer(entry, record) and entry.updatedAt ~= own.lastDesktopSyncAt then
        takeOver(own, entry)
    end
    noteEdition(own)
end

local merged = {}

-- Each record of the desktop is only taken over once. The window also shows the player's other characters, so
-- these are joined as well.
function guide.mergeDesktopSyncIfNewer(key, name, record)
    if merged[key] then return end
    for otherKey, other in pairs(core.ensureDB().characters) do
        if otherKey ~= key and not merged[otherKey] and type(other) == "table" then
            merged[otherKey] = true
            merge(otherKey, nil, core.ensureRecordTables(other))
        end
    end
    merged[key] = true
    merge(key, name, record)
end
