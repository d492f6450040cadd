-- The lines on the card below the step's text.
local _, guide = ...
local core = TallowickCompanionCore
local ask = core.ask
local NONE, isId, requirementsOf, readStep = guide.NONE, guide.isId, guide.requirementsOf, guide.readStep
local findTitle, isTaken, specPlanOf = guide.findTitle, guide.isTaken, guide.specPlanOf
local colours = guide.colours
local GOLD, GREEN, BLUE, VIOLET = colours.GOLD, colours.GREEN, colours.BLUE, colours.VIOLET
local GREY, PALE, LIGHT, AMBER = colours.GREY, colours.PALE, colours.LIGHT, colours.AMBER
local CHECK = colours.CHECK

local function addTraining(lines, record, trainLevel)
    local plan, class, spec = specPlanOf(record)
    if not plan or not trainLevel then return end
    local training = guide.getSpecTrainingForLevel(class, spec, trainLevel)
    local who = (plan.short or "Spec") .. " Lv " .. trainLevel
    if training and training.p == "skip-visit" then
        lines[#lines + 1] = AMBER .. who .. ": SKIP TRAINER VISIT — save mount gold!|r"
    elseif training then
        local urgency = training.p == "essential" and GREEN .. "MUST TRAIN" or BLUE .. "TRAIN IF IN TOWN"
        lines[#lines + 1] = urgency .. " (" .. who .. "):|r " .. table.concat(training.tr or {}, ", ")
        if training.sk and training.sk[1] then
            lines[#lines + 1] = GREY .. "Skip (Save Gold): " .. table.concat(training.sk, ", ") .. "|r"
        end
        if training.tip then lines[#lines + 1] = GOLD .. "Build Tip: " .. training.tip .. "|r" end
    end
    local talent = guide.getSpecTalentForLevel(class, spec, trainLevel)
    if talent then
        lines[#lines + 1] = VIOLET .. ("Lv %d Talent:|r %s — %s (%s)")
            :format(trainLevel, talent.tree, talent.t, talent.pts)
    end
end

local function addObjectiveLines(lines, quest, indent)
    for _, line in ipairs(quest.lines) do
        lines[#lines + 1] = indent .. (line.done and GREEN .. CHECK or LIGHT .. "• ") .. line.text .. "|r"
    end
end

local function objectiveHeader(objective)
    local quest = objective.q or ""
    if objective.act == "progress" then return GREY .. "Along the way (" .. quest .. "):|r" end
    if objective.act == "partial" then return AMBER .. "PARTIAL — " .. quest .. ":|r" end
    return GOLD .. (objective.act or "OBJECTIVE"):upper() .. " — " .. quest .. ":|r"
end

-- Adds the objectives of the step's quests, with the counts from the quest log. Returns the quests that were
-- shown.
local function addObjectives(lines, step, settings, isMine)
    local shown = {}
    for _, objective in ipairs(step.objs or NONE) do
        if guide.matchesAudience(objective.aud, settings) then
            lines[#lines + 1] = objectiveHeader(objective)
            local quest = isMine and guide.live.active[objective.qid or 0]
            if isMine and not isId(objective.qid) then
                quest = findTitle(guide.live.byTitle, guide.normalizeQuestTitle(objective.q))
            end
            if quest and quest.lines[1] then
                addObjectiveLines(lines, quest, "  ")
                shown[quest] = true
            else
                for _, text in ipairs(requirementsOf(objective)) do
                    lines[#lines + 1] = "  " .. PALE .. "• " .. text .. "|r"
                end
            end
        end
    end
    return shown
end

local function addRequiredQuests(lines, step, required, shown)
    local category = readStep(step).category
    for _, id in ipairs(required) do
        local quest = guide.findLogged(guide.live, id)
        local isMissing = not isTaken(guide.live, id) and (category == "turn-in" or category == "objectives")
        if isMissing then
            lines[#lines + 1] = AMBER .. "! Quest not currently in your quest log|r"
        elseif quest and not shown[quest] then
            addObjectiveLines(lines, quest, "")
            if quest.complete and not quest.lines[1] then
                lines[#lines + 1] = GREEN .. CHECK .. "Quest complete in log — ready to turn in|r"
            end
        end
    end
end

local SHORTCUTS = {
    { class = "druid", category = "train", level = 10,
        text = "Shortcut: Cast Teleport: Moonglade for your Druid trainer & flight path." },
    { class = "mage", category = "travel", level = 20,
        text = "Shortcut: Use Teleport to reach your capital trainer faster." },
    { class = "shaman", category = "travel", level = 30,
        text = "Shortcut: Astral Recall returns you to your Hearth inn." },
}

local function addShortcuts(lines, category, record)
    for _, shortcut in ipairs(SHORTCUTS) do
        if shortcut.class == (record.guide.settings or NONE).class and shortcut.category == category
            and (record.level or 0) >= shortcut.level then
            lines[#lines + 1] = GREEN .. shortcut.text .. "|r"
        end
    end
    if category == "train" and record.bindLocation and record.bindLocation ~= "" then
        lines[#lines + 1] = GREY .. "Hearthstone set to: " .. record.bindLocation .. "|r"
    end
end

-- Tells how much experience is missing for the next level, and advises to earn it here. In towns there are no
-- enemies, so the advice is left out.
function guide.describeExperience(record, wanted)
    local most, now = core.numberOr(ask(UnitXPMax, "player"), 0), core.numberOr(ask(UnitXP, "player"), 0)
    if record ~= guide.me or not record.level or most <= 0 then return "" end
    local left = math.max(0, most - now)
    local percent = math.floor(left * 100 / most + 0.5)
    if wanted == record.level + 1 and not ask(IsResting) then
        return GREY .. ("Stay & grind ~%d XP (%d%% left) in your current zone to limit travel time.")
            :format(left, percent) .. "|r"
    end
    return GREY .. ("~%d XP (%d%%) remaining to Lv %d.|r"):format(left, percent, record.level + 1)
end

-- Quests that the player took and no longer wants still fill the quest log.
local function addAbandonable(lines, journey)
    local names = journey:questsToAbandon()
    if not names[1] then return end
    lines[#lines + 1] = GREY .. "Left out, and can be abandoned: " .. table.concat(names, ", ") .. "|r"
end

-- All lines on the card below the step's text.
function guide.describeStep(journey, position, record)
    local step, settings = journey.steps[position], journey.route.settings
    local reading, lines = readStep(step), {}
    local isLesson = reading.category == "train" and journey:explainsLesson(reading.trainLevel)
    if isLesson then addTraining(lines, record, reading.trainLevel) end
    local shown = addObjectives(lines, step, settings, record == guide.me)
    if record == guide.me then addRequiredQuests(lines, step, journey:currentQuests(position), shown) end
    if record == guide.me and not journey:hasRoom(position) then
        lines[#lines + 1] = AMBER .. "! No room in your quest log: turn in or abandon a quest first|r"
    end
    for _, detail in ipairs(step.details or NONE) do lines[#lines + 1] = PALE .. "• " .. detail .. "|r" end
    if step.inc then lines[#lines + 1] = GREY .. "Along the way: " .. step.inc .. "|r" end
    if step.pnote then lines[#lines + 1] = GOLD .. "Tip: " .. step.pnote .. "|r" end
    if record == guide.me then
        if reading.reachLevel then
            lines[#lines + 1] = guide.describeExperience(record, reading.reachLevel)
        end
        addShortcuts(lines, reading.category, record)
        addAbandonable(lines, journey)
    end
    return table.concat(lines, "\n")
end
