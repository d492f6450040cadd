-- Records items with their tooltips.
local _, collector = ...
local core = TallowickCompanionCore
local textOr, numberOr = core.textOr, core.numberOr
local isFilled, find, store = collector.isFilled, collector.find, collector.store
local itemIdOf, readLines, openTooltip = collector.itemIdOf, collector.readLines, collector.openTooltip

-- Older companions could only damage the lines of gear. So only gear is read again.
local function hasLines(record)
    return type(record.lines) == "table" and not (isFilled(record.equipLoc) and collector.isOutdated(record))
end

function collector.isItemComplete(id)
    if collector.completeItems[id] then return true end
    local record = find("items", id)
    collector.completeItems[id] = record and isFilled(record.name) and isFilled(record.icon)
        and hasLines(record) or nil
    return collector.completeItems[id] == true
end

-- Records an item, given by id or link. Returns its id, and whether its tooltip is known now.
function collector.recordCodexItem(item)
    local id = itemIdOf(item)
    if not id then return nil, false end
    if collector.isItemComplete(id) then return id, true end
    local name, _, quality, level, required, kind, subKind, _, equipLoc, icon, sell, class, subclass =
        core.getItemInfo(id)
    if not textOr(name) then return id, false end

    local _, instantKind, instantSubKind, instantEquipLoc, instantIcon, instantClass, instantSubclass =
        core.getItemInfoInstant(id)
    local previous = find("items", id) or {}
    icon = icon or instantIcon
    local lines, isLoaded = readLines(openTooltip("GetItemByID", id, "item:" .. id), 24, id)
    if previous.lines and not lines then return id, false end
    lines = lines or isLoaded and {} or nil
    local record = {
        id = id, name = name,
        quality = numberOr(quality, previous.quality or 1),
        ilvl = numberOr(level, previous.ilvl or 0),
        rlvl = numberOr(required, previous.rlvl or 0),
        type = textOr(kind) or textOr(instantKind, ""),
        subType = textOr(subKind) or textOr(instantSubKind, ""),
        equipLoc = textOr(equipLoc) or textOr(instantEquipLoc, ""),
        icon = icon and tostring(icon) or previous.icon or "",
        sell = numberOr(sell, previous.sell or 0),
        cls = numberOr(class) or numberOr(instantClass, 0),
        sub = numberOr(subclass) or numberOr(instantSubclass, 0),
        lines = lines,
    }
    store("items", id, record)
    return id, lines ~= nil
end

-- In each frame, only so many items are recorded at once. The back-scan records the others.
local FRAME_ITEM_BUDGET = 48
local frameTime, frameItems = 0, 0

function collector.hasFrameBudget()
    local now = GetTime()
    if now ~= frameTime then frameTime, frameItems = now, 0 end
    frameItems = frameItems + 1
    return frameItems <= FRAME_ITEM_BUDGET
end

-- Records an item now or later. Returns its id.
function collector.collectItem(item)
    local id = itemIdOf(item)
    if not id or collector.isItemComplete(id) then return id end
    if not collector.hasFrameBudget() or not select(2, collector.recordCodexItem(id)) then
        collector.enqueueItemForBackscan(id)
    end
    return id
end
