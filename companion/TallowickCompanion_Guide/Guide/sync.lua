-- Updates a journey with what happened in the game.
local _, guide = ...
local core = TallowickCompanionCore
local say, plural, guideData, questsOf = guide.say, guide.plural, guide.guideData, guide.questsOf
local Journey, markChanged, getJourney = guide.Journey, guide.markChanged, guide.getJourney

function Journey:follow(record, plan, isConcluded)
    for position, status in pairs(plan) do self:set(position, status, isConcluded) end
    if next(plan) then markChanged(record) end
end

function guide.applyLevelCatchUp(record, level)
    local journey = getJourney(record)
    if not journey then return 0 end
    local plan, count = journey:planLevelCatchUp(level or record.level or 1)
    journey:follow(record, plan)
    return count
end

-- Marks the steps that the character's quests, level and hearthstone prove, then those that must be over
-- because of these, and last those that it has outgrown. Returns how many steps were marked.
function Journey:learn(record, catchUp)
    local isFirst = guide.isNewcomer(record.guide)
    local hasChanged = self.level ~= record.level or self.bindLocation ~= record.bindLocation
    if hasChanged then
        self.level, self.bindLocation = record.level, record.bindLocation
        self:touchAll(self.route.personal)
    end
    if self.waiting == 0 and not hasChanged and not catchUp then return 0 end

    local level = record.level or 1
    local changed = self:judgeTouched(record)
    guide.readPlace()
    changed = changed + self:goOn(record, level, catchUp, isFirst)
    if changed > 0 then markChanged(record) end
    return changed
end

function guide.applyLiveQuestInference(record, catchUp)
    guide.inferRouteSettingsIfNeeded(record)
    local journey = getJourney(record)
    return journey and journey:learn(record, catchUp) or 0
end

-- Moves the journey to the place where the character is. Only if that changes something can it be undone.
function guide.triggerManualLevelCatchUp()
    local record = guide.getShownCharacter()
    if not record or not guideData() then return end
    local changed = guide.changeWithUndo(record, function()
        local synced = record == guide.me and guide.scanQuestsAndSyncGuide(true) or 0
        return synced + guide.applyLevelCatchUp(record)
    end) or 0
    if changed == 0 then table.remove(record.guide.history) end

    local completed = #questsOf(record).completed.ids
    local where = core.textOr(record.zone) and " in " .. record.zone or ""
    local found = ("Synced Level %d%s (%d completed quest%s detected) — ")
        :format(record.level or 1, where, completed, plural(completed))
    if changed > 0 then
        say("%scaught up %d step%s (flight paths, class quests & active log quests preserved; "
            .. "click Undo to restore).", found, changed, plural(changed))
    else
        say("%syour route is already caught up!", found)
    end
    if record == guide.me then guide.advanceJourney(record) end
    guide.refreshGuideHUD()
end
