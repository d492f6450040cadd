-- Ids of things that could not be read yet. They are tried again in small steps, outside of combat.
local _, collector = ...
local core = TallowickCompanionCore
local ask, isInCombat = core.ask, core.isInCombat
local min = math.min
local itemIdOf, questIdOf, openScanTip = collector.itemIdOf, collector.questIdOf, collector.openScanTip
local isItemComplete, recordCodexItem = collector.isItemComplete, collector.recordCodexItem
local hasFrameBudget, isQuestComplete = collector.hasFrameBudget, collector.isQuestComplete
local recordCompletedQuestById, find = collector.recordCompletedQuestById, collector.find
local events = collector.events

local MAX_BACKSCAN_QUEUE = 25000
local BACKSCAN_TICK_SEC = 0.5
local BACKSCAN_ITEM_BUDGET, BACKSCAN_QUEST_BUDGET = 20, 10
local MAX_ATTEMPTS = 3
local ERRAND_STEP = 500

local function newQueue(queue)
    queue.first, queue.last = 1, 0
    queue.ids, queue.queued, queue.attempts, queue.retries = {}, {}, {}, {}
    return queue
end

local itemQueue = newQueue {
    kind = "items", budget = BACKSCAN_ITEM_BUDGET, retryDelay = 2.5, isComplete = isItemComplete,
    record = function(id) return select(2, recordCodexItem(id)) end,
    link = "item:", request = function(id) ask(C_Item and C_Item.RequestLoadItemDataByID, id) end,
}
local questQueue = newQueue {
    kind = "quests", budget = BACKSCAN_QUEST_BUDGET, retryDelay = 3.0, isComplete = isQuestComplete,
    record = recordCompletedQuestById,
    link = "quest:", request = function(id) ask(C_QuestLog and C_QuestLog.RequestLoadQuestByID, id) end,
}
collector.itemQueue, collector.questQueue = itemQueue, questQueue

-- Long lists of ids, such as auctions and completed quests, are read by coroutines that pause after every
-- step.
local errands = {}
collector.errands = errands
local ticker

local function runErrands()
    for name, errand in pairs(errands) do
        errand.left = ERRAND_STEP
        coroutine.resume(errand.thread)
        if coroutine.status(errand.thread) == "dead" then errands[name] = nil end
    end
end

-- Calls offer(id) for each id that `read` finds. The first step runs at once, the others in the background.
function collector.startErrand(name, offer, read)
    local errand = { left = ERRAND_STEP }
    errand.thread = coroutine.create(function()
        read(function(id)
            offer(id)
            errand.left = errand.left - 1
            if errand.left <= 0 then coroutine.yield() end
        end)
    end)
    coroutine.resume(errand.thread)
    errands[name] = coroutine.status(errand.thread) ~= "dead" and errand or nil
    collector.startTicker()
end

function collector.pendingCount(queue) return queue.last - queue.first + 1 end

-- If the store is full, each new record would remove an old one, which would then be read again in the next
-- session.
local function hasRoom(queue, id)
    local pending = collector.pendingCount(queue)
    local isKept = pending < collector.roomFor(queue.kind) or find(queue.kind, id) ~= nil
    return isKept and pending < MAX_BACKSCAN_QUEUE
end

local function enqueue(queue, id)
    if not id or queue.queued[id] or (queue.attempts[id] or 0) >= MAX_ATTEMPTS then return end
    if queue.isComplete(id) or not hasRoom(queue, id) then return end
    queue.last = queue.last + 1
    queue.ids[queue.last] = id
    queue.queued[id] = true
    collector.startTicker()
end

function collector.enqueueItemForBackscan(item) enqueue(itemQueue, itemIdOf(item)) end
function collector.enqueueQuestForBackscan(id) enqueue(questQueue, questIdOf(id)) end

local function hasWork(queue) return collector.pendingCount(queue) > 0 or next(queue.retries) ~= nil end

local function queueDueRetries(queue, now)
    for id, due in pairs(queue.retries) do
        if due <= now then
            queue.retries[id] = nil
            enqueue(queue, id)
        end
    end
end

local function workQueue(queue, now)
    queueDueRetries(queue, now)
    for _ = 1, min(queue.budget, collector.pendingCount(queue)) do
        local id = queue.ids[queue.first]
        queue.ids[queue.first], queue.queued[id] = nil, nil
        queue.first = queue.first + 1
        local ok, isRead = pcall(queue.record, id)
        if not (ok and isRead) then
            queue.attempts[id] = (queue.attempts[id] or 0) + 1
            if queue.attempts[id] < MAX_ATTEMPTS then
                -- If a client does not have an item's data, asking for the tooltip makes it load them.
                queue.request(id)
                openScanTip("SetHyperlink", queue.link .. id)
                queue.retries[id] = now + queue.retryDelay
            end
        end
    end
    if collector.pendingCount(queue) == 0 then queue.first, queue.last = 1, 0 end
end

local function processBackscanTick()
    if not core.isModuleActive("codex") or isInCombat() then return end
    local now = GetTime()
    runErrands()
    workQueue(itemQueue, now)
    workQueue(questQueue, now)
    if hasWork(itemQueue) or hasWork(questQueue) or next(errands) then return end
    ticker:Cancel()
    ticker = nil
end

function collector.startTicker()
    if ticker or not (hasWork(itemQueue) or hasWork(questQueue) or next(errands)) then return end
    ticker = C_Timer.NewTicker(BACKSCAN_TICK_SEC, function() pcall(processBackscanTick) end)
end

-- The client has loaded the requested data.
local function dataLoaded(queue, id, success)
    if not id or not success or isInCombat() or queue.isComplete(id) then return end
    if hasFrameBudget() and queue.record(id) then return end
    if (queue.attempts[id] or 0) >= MAX_ATTEMPTS then return end
    queue.retries[id] = GetTime() + 1.5
    collector.startTicker()
end

function events.ITEM_DATA_LOAD_RESULT(id, success) dataLoaded(itemQueue, itemIdOf(id), success) end
function events.QUEST_DATA_LOAD_RESULT(id, success) dataLoaded(questQueue, questIdOf(id), success) end
