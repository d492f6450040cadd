-- The quest log, as titles and as records.
return function(game, world, client)
    -- The quest log is empty until the player has entered the world.
    local function log() return world.isLogLoading and {} or world.questLog end
    local function quest(id) return world.quests[id] or {} end
    local function indexOf(id)
        for index, entry in ipairs(log()) do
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
        for _, entry in ipairs(log()) do
            if type(entry) == "number" then quests = quests + 1 end
        end
        return #log(), quests
    end
    local function objectiveCount(index) return #(quest(log()[index]).objectives or {}) end
    local function watchCount() return #world.watchedQuests end

    local calls = {
        IsQuestFlaggedCompleted = function(id) return world.completedQuests[id] == true end,
        IsOnQuest = function(id) return indexOf(id) ~= nil end,
        IsComplete = function(id) return quest(id).complete == true end,
        GetTitleForQuestID = function(id) return quest(id).title end,
        GetQuestInfo = function(id) return quest(id).title end,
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
        GetMaxNumQuestsCanAccept = function() return client.questLog end,
        GetNumQuestLogEntries = count,
        GetLogIndexForQuestID = indexOf,
        GetInfo = function(index)
            local entry = log()[index]
            if type(entry) == "string" then
                return { title = entry, isHeader = true, questID = 0, level = 0 }
            end
            local found = quest(entry)
            if not entry then return nil end
            return { title = found.title, isHeader = false, questID = entry, level = found.level or 0 }
        end,
        GetNumQuestWatches = watchCount,
        GetQuestIDForQuestWatchIndex = function(index) return world.watchedQuests[index] end,
        AddQuestWatch = function(id)
            game.isTrackerTouched = true
            table.insert(world.watchedQuests, id)
            return true
        end,
        RemoveQuestWatch = function(id)
            game.isTrackerTouched = true
            remove(world.watchedQuests, id)
            return true
        end,
    }
    return {
        C_QuestLog = calls,
        GetQuestLogRewardXP = function(id) return quest(id).xp or 0 end,
        GetQuestLogRewardMoney = function(id) return quest(id).money or 0 end,
        GetNumQuestLeaderBoards = objectiveCount,
        GetQuestLogLeaderBoard = function(number, index)
            local objective = (quest(log()[index]).objectives or {})[number]
            if objective then return objective.text, "monster", objective.finished == true end
        end,

        GetNumQuestLogEntries = count,
        GetQuestLogIndexByID = function(id) return indexOf(id) or 0 end,
        GetQuestLogTitle = function(index)
            local entry = log()[index]
            if type(entry) == "string" then return entry, 0, nil, true, false, nil, 0, 0 end
            local found = quest(entry)
            if not entry then return nil end
            return found.title, found.level, nil, false, false, found.complete and 1, 1, entry
        end,
        GetQuestsCompleted = function() return world.completedQuests end,
        IsQuestComplete = function(id) return quest(id).complete == true end,
        GetNumQuestWatches = watchCount,
        GetQuestIndexForWatch = function(number) return indexOf(world.watchedQuests[number]) end,
        AddQuestWatch = function(index) table.insert(world.watchedQuests, world.questLog[index]) end,
        RemoveQuestWatch = function(index) remove(world.watchedQuests, world.questLog[index]) end,
    }
end
