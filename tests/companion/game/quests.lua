-- The quest log. Older clients list titles, newer ones give records; both know the completed quests.
return function(_, world, client)
    local function quest(id) return world.quests[id] or {} end
    local function indexOf(id)
        for index, entry in ipairs(world.questLog) do
            if entry == id then return index end
        end
    end
    local function remove(list, value)
        for index = #list, 1, -1 do
            if list[index] == value then table.remove(list, index) end
        end
    end
    local function count()
        local quests = 0
        for _, entry in ipairs(world.questLog) do
            if type(entry) == "number" then quests = quests + 1 end
        end
        return #world.questLog, quests
    end
    local function objectiveCount(index) return #(quest(world.questLog[index]).objectives or {}) end

    local log = {
        IsQuestFlaggedCompleted = function(id) return world.completedQuests[id] == true end,
        IsOnQuest = function(id) return indexOf(id) ~= nil end,
        IsComplete = function(id) return quest(id).complete == true end,
        GetTitleForQuestID = function(id) return quest(id).title end,
        GetQuestDifficultyLevel = function(id) return quest(id).level or 0 end,
        RequestLoadQuestByID = function(id) world.requestedQuest = id end,
        GetAllCompletedQuestIDs = function()
            local ids = {}
            for id in pairs(world.completedQuests) do ids[#ids + 1] = id end
            table.sort(ids)
            return ids
        end,
        GetQuestObjectives = function(id)
            local objectives = {}
            for _, objective in ipairs(quest(id).objectives or {}) do
                objectives[#objectives + 1] = { text = objective.text, finished = objective.finished == true,
                    type = "monster", numFulfilled = 0, numRequired = 1 }
            end
            return objectives
        end,
        GetNumQuestWatches = function() return #world.watchedQuests end,
        GetQuestIDForQuestWatchIndex = function(index) return world.watchedQuests[index] end,
        AddQuestWatch = function(id) table.insert(world.watchedQuests, id) return true end,
        RemoveQuestWatch = function(id) remove(world.watchedQuests, id) return true end,
    }
    local api = {
        C_QuestLog = log,
        GetQuestLogRewardXP = function(id) return quest(id).xp or 0 end,
        GetQuestLogRewardMoney = function(id) return quest(id).money or 0 end,
        GetNumQuestLeaderBoards = objectiveCount,
        GetQuestLogLeaderBoard = function(number, index)
            local objective = (quest(world.questLog[index]).objectives or {})[number]
            if objective then return objective.text, "monster", objective.finished == true end
        end,
    }

    if client.questLogTitles then
        api.GetNumQuestLogEntries = count
        api.GetQuestLogIndexByID = function(id) return indexOf(id) or 0 end
        api.GetQuestLogTitle = function(index)
            local entry = world.questLog[index]
            if type(entry) == "string" then return entry, 0, nil, true, false, nil, 0, 0 end
            local found = quest(entry)
            if not entry then return nil end
            return found.title, found.level, nil, false, false, found.complete and 1, 1, entry
        end
        api.GetQuestsCompleted = function() return world.completedQuests end
        api.GetNumQuestWatches = log.GetNumQuestWatches
        api.GetQuestIndexForWatch = function(number) return indexOf(world.watchedQuests[number]) end
        api.AddQuestWatch = function(index) table.insert(world.watchedQuests, world.questLog[index]) end
        api.RemoveQuestWatch = function(index) remove(world.watchedQuests, world.questLog[index]) end
        log.GetNumQuestWatches, log.GetQuestIDForQuestWatchIndex = nil, nil
        log.AddQuestWatch, log.RemoveQuestWatch = nil, nil
        return api
    end

    log.GetNumQuestLogEntries = count
    log.GetLogIndexForQuestID = indexOf
    log.GetInfo = function(index)
        local entry = world.questLog[index]
        if type(entry) == "string" then return { title = entry, isHeader = true, questID = 0, level = 0 } end
        local found = quest(entry)
        if not entry then return nil end
        return { title = found.title, isHeader = false, questID = entry, level = found.level or 0 }
    end
    return api
end
