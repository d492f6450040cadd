-- When the marks of steps were last changed. The player marks steps here and on the desktop, often both
-- within one evening, and for each step the later change wins. The desktop has the same rules.
local _, guide = ...
local NONE = guide.NONE

-- Removing a mark is a change, too. `others` is the time for all steps that have no entry in `steps`.
local function newTimes(time) return { others = time or 0, steps = {} } end

local function timeOf(times, id) return times.steps[id] or times.others end

-- An older companion changes marks, and `updatedAt` with them, but not their times. Then `at` is another one,
-- and the record counts as one without times.
local function readTimes(own)
    local times = own.markTimes
    return type(times) == "table" and times.at == own.updatedAt and times or nil
end

local function lastOf(times)
    local last = times.others
    for _, time in pairs(times.steps) do last = math.max(last, time) end
    return last
end

-- The new time is always later than the old one, even if the clock was set back. What the guide only
-- concludes gets the earliest such time, so that it never replaces what the player has done on the desktop
-- since.
function guide.noteChangedMark(own, id, isConcluded)
    own.markTimes = own.markTimes or newTimes(own.updatedAt)
    own.markTimes.steps[id] = math.max(isConcluded and 0 or time(), timeOf(own.markTimes, id) + 1)
end

-- A record without `settingsAt` is one of an older companion, which may have other settings since.
function guide.setUpdated(own, now)
    own.markTimes = own.markTimes or newTimes(own.updatedAt)
    own.settingsAt = own.settingsAt or 0
    own.updatedAt, own.markTimes.at = now, now
end

-- Called if a wrong clock has written a time in the future.
function guide.forgetUpdated(own)
    local times = readTimes(own)
    own.updatedAt, own.lastDesktopSyncAt = 0, 0
    if times then times.at = 0 end
end

function guide.markChanged(record) guide.setUpdated(record.guide, time()) end

-- Each step gets the later time of both sides.
local function joinTimes(some, others)
    local joined = newTimes(math.max(some.others, others.others))
    for _, times in ipairs { some, others } do
        for id, time in pairs(times.steps) do
            if time > timeOf(joined, id) then joined.steps[id] = time end
        end
    end
    return joined
end

-- Both sides may change a mark in the same second. Then they must agree on one of them.
local RANKS = { done = 3, skipped = 2, deferred = 1 }

-- Tells for each step whether the desktop has changed its mark later. If one side has no times because an
-- older version wrote it, the newer side wins in all steps.
local function compareTimes(own, entry, writtenAt)
    local here, there = readTimes(own), entry.markTimes
    if not here or not there then
        local isNewer = (there and lastOf(there) or writtenAt) > (here and lastOf(here) or own.updatedAt or 0)
        own.markTimes = isNewer and (there or newTimes(writtenAt)) or here or newTimes(own.updatedAt)
        return function() return isNewer end
    end
    own.markTimes = joinTimes(here, there)
    return function(id, mark, other)
        local mine, theirs = timeOf(here, id), timeOf(there, id)
        return theirs > mine or theirs == mine and (RANKS[other] or 0) > (RANKS[mark] or 0)
    end
end

-- Steps that were skipped on the desktop were skipped by the player, not by the guide.
local function takeMark(own, id, status, isKeptOpen)
    if own.progress[id] ~= status then
        own.progress[id] = status
        own.manualSkips = own.manualSkips or {}
        own.manualSkips[id] = status == "skipped" or nil
    end
    guide.keptOpenOf(own)[id] = isKeptOpen == true or nil
end

-- Takes over the marks that were changed later on the desktop.
function guide.joinMarks(own, entry, writtenAt)
    local isLater = compareTimes(own, entry, writtenAt)
    local progress, keptOpen, steps = entry.progress or NONE, entry.keptOpen or NONE, {}
    for _, list in ipairs { own.progress, progress, guide.keptOpenOf(own), keptOpen } do
        for id in pairs(list) do steps[id] = true end
    end
    for id in pairs(steps) do
        local other = guide.STATUSES[progress[id]] and progress[id] or nil
        if isLater(id, own.progress[id], other) then takeMark(own, id, other, keptOpen[id]) end
    end
end
