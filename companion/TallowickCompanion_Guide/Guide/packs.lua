-- Marks and notes belong to the leveling pack in which they were made. If the desktop has written another
-- pack, those of the former one are kept in the character's record: the new one may come from another
-- computer, which does not know them.
local _, guide = ...
local core = TallowickCompanionCore

local PARTS = { "pack", "likeness", "edition", "progress", "markTimes", "updatedAt", "lastDesktopSyncAt",
    "stepNotes", "history", "manualSkips", "keptOpen", "chosen" }

-- The words of a likeness as a set, and their number.
local function readWords(text)
    local words, count = {}, 0
    for word in core.textOr(text, ""):gmatch "%x+" do words[word], count = true, count + 1 end
    return words, count
end

-- Whether both can be the same pack. Its author may have changed some steps since, and strangers' packs often
-- have the same id. If the pack has another id on another computer, the desktop joins the marks.
local function isSamePack(one, other)
    if one.pack ~= other.pack then return false end
    local words, count = readWords(one.likeness)
    local known, others = readWords(other.likeness)
    local shared = 0
    for word in pairs(words) do
        if known[word] then shared = shared + 1 end
    end
    return 3 * shared >= math.min(count, others)
end

-- Moves what belongs to a pack from one table to another.
local function move(from, to)
    for _, part in ipairs(PARTS) do to[part], from[part] = from[part], nil end
end

-- Puts the marks of the former pack aside, and takes those of the present one back if there are any.
function guide.changePack(own)
    local data = guide.guideData()
    if not data or not data.pack then return end
    if own.pack and not isSamePack(own, data) then
        local others, former = own.otherPacks or {}, {}
        move(own, former)
        for index, other in ipairs(others) do
            if isSamePack(other, data) then
                move(table.remove(others, index), own)
                break
            end
        end
        if next(former.progress) or next(former.stepNotes) then others[#others + 1] = former end
        own.otherPacks = others[1] and others or nil
        for _, part in ipairs { "progress", "stepNotes", "history" } do own[part] = own[part] or {} end
        own.updatedAt = own.updatedAt or 0
    end
    own.pack, own.likeness = data.pack, data.likeness
end
