-- The card with the step to do now, and the rows with the next steps.
local _, guide = ...
local core = TallowickCompanionCore
local guideData, NONE, plural, say = guide.guideData, guide.NONE, guide.plural, guide.say
local getJourney = guide.getJourney
local markChanged, setManually, distanceTo = guide.markChanged, guide.setManually, guide.distanceTo
local readPlace, styleOf, splitColour = guide.readPlace, guide.styleOf, guide.splitColour
local colours, widgets, window = guide.colours, guide.widgets, guide.window
local GOLD, GREEN, GREY = colours.GOLD, colours.GREEN, colours.GREY
local MARGIN, INNER_WIDTH = widgets.MARGIN, widgets.INNER_WIDTH

local function titleOfPath(id)
    for _, path in ipairs(guideData().paths or NONE) do
        if path.id == id then return path.title end
    end
end

function guide.formatLiveDirection(location)
    local text = (location.n or "Location") .. " — " .. (location.z or "")
    if location.x and location.y then text = text .. (" (%.1f, %.1f)"):format(location.x, location.y) end
    local distance = distanceTo(location)
    if not distance then return text end
    if distance < 1.2 then return GREEN .. "Here|r · " .. text end
    return GOLD .. ("%.1f"):format(distance) .. "|r · " .. text
end

local ELSEWHERE = " Choose one for %s in Tallowick, under Leveling Packs."

-- The text for a character that the guide cannot lead, or not any further.
function guide.describeFarewell(record)
    if guideData().isForOtherGame then
        return "This guide is for another World of Warcraft." .. ELSEWHERE:format("this one")
    end
    if guide.isStranger(record) then
        if not record.raceKey then return "This guide does not know your race." .. ELSEWHERE:format("it") end
        local side = guide.sideOf(record.raceKey, nil, record.faction)
        return ("This guide is for the %s."):format(side == "alliance" and "Horde" or "Alliance")
            .. ELSEWHERE:format("your side")
    end
    if not guide.kindOfJourney():endsAt(record.level or 0) then return nil end
    return "Outland begins: the Dark Portal is in the Blasted Lands. This guide ends here."
end

-- The text if no step on the route is possible at this level.
function guide.describeEnding(journey, record)
    local locked, lowest = journey:countLocked(record.level)
    if locked == 0 then
        return GREEN .. "Route 100% Complete!|r Congratulations on finishing the guide."
    end
    return GOLD .. ("Level to %d|r — next %d guide step%s unlock at Lv %d (grind locally, run a dungeon, "
        .. "or check Later queue).%s"):format(lowest, locked, plural(locked), lowest,
        "\n" .. guide.describeExperience(record, lowest))
end

function guide.skipStep()
    local record = guide.getShownCharacter()
    local journey = getJourney(record)
    guide.changeWithUndo(record, function()
        for _, position in ipairs(journey:findSkippedWith(window.pending[1])) do
            setManually(record, journey.steps[position].id, "skipped")
        end
    end)
    markChanged(record)
    -- The player may already be at the place to which the next step leads.
    if record ~= guide.me or guide.checkActiveStepWorldAutoProgress() == 0 then guide.refreshGuideHUD() end
end

-- Skips the steps before one that the player chose in the window, and shows the chosen one, even if another
-- would be better.
function guide.jumpTo(index)
    local record = guide.getShownCharacter()
    local journey, pending = getJourney(record), window.pending
    local function setAt(place, status) setManually(record, journey.steps[pending[place]].id, status) end
    guide.changeWithUndo(record, function()
        for before = 1, index - 1 do setAt(before, "skipped") end
        -- Skipping the earlier steps may also close the chosen one, or make it wait. Then those that it needs
        -- are opened again.
        local chosen = pending[index]
        for before = index - 1, 1, -1 do
            if journey.statuses[chosen] or journey:isPutOff(chosen) then setAt(before) end
        end
    end)
    journey.own.chosen = journey.steps[pending[index]].id
    markChanged(record)
    guide.refreshGuideHUD()
end

function guide.trackActiveStep()
    local record = guide.getShownCharacter()
    local step = getJourney(record).steps[window.pending[1]]
    local watched = guide.applyStepQuestTracker(step, record.guide.settings)
    say("Updated quest tracker (%d active quest%s watched).", watched, plural(watched))
    guide.tellOfReload()
    guide.setGuideStepManual(record, step.id, "done")
end

function window.createCard()
    local card = widgets.newBox("Frame", window.body, "panel", INNER_WIDTH, 0)
    local width = INNER_WIDTH - 2 * MARGIN
    card.heading = CreateFrame("Frame", nil, card)
    card.heading:SetSize(width, 16)
    card.pill = widgets.newBox("Frame", card.heading, "panel", 80, 16)
    card.pill:SetPoint("LEFT")
    card.pill.label = widgets.newText(card.pill, "GameFontNormalSmall")
    card.pill.label:SetPoint("CENTER")
    card.section = widgets.newText(card.heading, "GameFontDisableSmall", width - 86)
    card.section:SetPoint("LEFT", 86, 0)
    card.section:SetWordWrap(false)
    card.text = widgets.newText(card, "GameFontHighlight", width)
    card.details = widgets.newText(card, "GameFontHighlightSmall", width)

    local function setWaypoint() guide.setInGameWaypoint(window.location) end
    card.place = widgets.newLine(card, width - 36, "neutral", setWaypoint)
    card.pin = widgets.newButton(card.place, 32, "Pin", "indigo", setWaypoint)
    card.pin:SetPoint("LEFT", card.place, "RIGHT", 4, 0)

    card.tracker = widgets.newButton(card, width, "Sync Quest Tracker", "indigo", guide.trackActiveStep)
    card.actions = CreateFrame("Frame", nil, card)
    card.actions:SetSize(width, 18)
    card.undo = widgets.newButton(card.actions, 70, "Undo", "neutral", function()
        guide.undoGuideStepManual(guide.getShownCharacter())
    end)
    card.undo:SetPoint("LEFT")
    widgets.addTooltip(card.undo, "Undo", "Restore your previous step action.")
    card.skip = widgets.newButton(card.actions, 70, "Skip", "gold", function() guide.skipStep() end)
    card.skip:SetPoint("RIGHT")
    widgets.addTooltip(card.skip, "Skip Step",
        "Skip this step for this character (stays skipped; Undo restores).")
    return card
end

function window.createUpcoming()
    local upcoming = CreateFrame("Frame", nil, window.body)
    upcoming.rows = {}
    for index = 1, 4 do
        local row = widgets.newLine(upcoming, INNER_WIDTH, "panel", function() guide.jumpTo(index + 1) end)
        row:SetHeight(24)
        row:SetPoint("TOPLEFT", 0, -(index - 1) * 27)
        widgets.addTooltip(row, "",
            "Click to skip ahead to this step. Click Undo on the active card to restore.")
        upcoming.rows[index] = row
    end
    return upcoming
end

-- Whether the quest log and the bags show that nothing is left to do at a place.
local function isFinished(location, quests)
    for _, part in ipairs(location.parts or NONE) do
        local quest = guide.findLogged(quests, part.q)
        if quest and not quest.complete and not guide.isGiven(part, quest) then return false end
    end
    return location.parts ~= nil
end

-- The place to go to: the first one that is essential or has coordinates, else the last one in the list. A
-- place where nothing is left to do only counts if there is no other.
local function findLocation(step, settings, quests)
    local found, finished
    for _, location in ipairs(step.locs or NONE) do
        local isOurs = guide.matchesAudience(location.aud, settings)
        if isOurs and isFinished(location, quests) then
            finished = finished or location
        elseif isOurs then
            found = location
            if location.ess or location.x then break end
        end
    end
    return found or finished
end

local function layCard()
    local card = window.card
    card:SetHeight(widgets.layColumn(MARGIN,
        { card.heading, card.text, card.details, card.place, card.tracker, card.actions }))
end

-- Shows a text on the card, if there is no step. The player can still undo the last change.
function window.showMessage(text, record)
    local card = window.card
    window.location = nil
    card:Show()
    widgets.setTone(card, "panel")
    for _, element in ipairs { card.heading, card.details, card.place, card.tracker, card.skip } do
        element:Hide()
    end
    card.text:SetText(text)
    card.actions:SetShown(record ~= nil and record.guide.history[1] ~= nil)
    layCard()
end

function window.showCard(journey, record, position)
    local card, step, settings = window.card, journey.steps[position], journey.route.settings
    local style = styleOf(step)
    local red, green, blue = splitColour(style.colour)
    for _, line in ipairs(card.border) do core.setSolidTex(line, red, green, blue) end
    core.setSolidTex(card.pill.background, red, green, blue, 0.25)
    card.pill.label:SetText("|c" .. style.colour .. style.label .. "|r")
    card.section:SetText(("#%d · %s%s"):format(position, step.lvl and "Lv " .. step.lvl .. " · " or "",
        step.path and titleOfPath(step.path) or step.sec or ""))

    local conditions = step.conds and step.conds[1]
        and GOLD .. "[" .. table.concat(step.conds, " · ") .. "]|r " or ""
    card.text:SetText(conditions .. journey:describeDeed(step, record))
    local details = guide.describeStep(journey, position, record)
    card.details:SetText(details)
    window.location = journey:findTrainerHere(step, record) or findLocation(step, settings, journey.quests)

    card:Show()
    card.heading:Show()
    card.details:SetShown(details ~= "")
    card.place:SetShown(window.location ~= nil)
    guide.refreshDirection()
    card.tracker:SetShown(step.track ~= nil)
    card.actions:Show()
    card.skip:Show()
    card.skip.tip = journey:skipsVisit(position) and "Skip This Dungeon" or "Skip Step"
    card.undo:SetAlpha(record.guide.history[1] and 1 or 0.45)
    layCard()
end

function window.showUpcoming(journey, record)
    local upcoming, count = window.upcoming, math.min(#window.pending - 1, 4)
    upcoming:SetShown(count > 0)
    upcoming:SetSize(INNER_WIDTH, math.max(1, count * 27 - 3))
    for index, row in ipairs(upcoming.rows) do
        local position = window.pending[index + 1]
        row:SetShown(position ~= nil)
        if position then
            local step = journey.steps[position]
            local style = styleOf(step)
            row.label:SetText(("|c%s%s|r %s#%d|r %s"):format(style.colour, style.label, GREY, position,
                journey:describeDeed(step, record)))
            row.tip = "Jump to Step #" .. position
        end
    end
end

-- Updates only the direction to the step's place, for events that change nothing else.
function guide.refreshDirection()
    if not window.frame or not window.frame:IsShown() or not window.location then return end
    readPlace()
    window.card.place.label:SetText(guide.formatLiveDirection(window.location))
end
