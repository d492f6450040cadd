-- The drawers with the route and with the character's build.
local _, guide = ...
local core = TallowickCompanionCore
local lower, NONE, RACE_CLASSES = guide.lower, guide.NONE, guide.RACE_CLASSES
local HORDE_HOMES, HORDE_STARTS, ALLIANCE_RACES = guide.HORDE_HOMES, guide.HORDE_STARTS, guide.ALLIANCE_RACES
local markChanged, specPlanOf = guide.markChanged, guide.specPlanOf
local colours, widgets, window = guide.colours, guide.widgets, guide.window
local GOLD, GREEN, VIOLET, GREY = colours.GOLD, colours.GREEN, colours.VIOLET, colours.GREY
local AMBER = colours.AMBER
local MARGIN, INNER_WIDTH = widgets.MARGIN, widgets.INNER_WIDTH

-- Saves a new choice. If it is for the character that is being played, its quests are compared with the new
-- route.
local function routeChanged(record)
    record.guide.settingsAt = math.max(time(), (record.guide.settingsAt or 0) + 1)
    markChanged(record)
    if record == guide.me then guide.scanQuestsAndSyncGuide() else guide.refreshGuideHUD() end
end

-- Default settings for a character: its own race and class, if the guide knows both.
local function newSettings(record, start)
    local class = core.textOr(record.class, "warrior"):lower()
    local race = record.raceKey or class == "paladin" and "undead" or "orc"
    if not RACE_CLASSES[race] or not RACE_CLASSES[race][class] then race, class = "orc", "warrior" end
    return { race = race, class = class, start = start or race == "tauren" and "tauren" or "durotar",
        spec = guide.normalizeSpecForClass(class) }
end

local function chooseRace(race)
    local record = guide.getShownCharacter()
    local settings, class = record.guide.settings or {}, lower(record.class)
    if not RACE_CLASSES[race][class] then class = next(RACE_CLASSES[race]) end
    local start = HORDE_STARTS[settings.start] and settings.start or HORDE_HOMES[race] or "durotar"
    record.guide.settings = { race = race, class = class, start = start,
        spec = guide.normalizeSpecForClass(class, settings.spec) }
    routeChanged(record)
end

local function chooseStart(start)
    local record = guide.getShownCharacter()
    guide.inferRouteSettingsIfNeeded(record)
    record.guide.settings = record.guide.settings or newSettings(record, start)
    record.guide.settings.start = start
    window.openDrawer = nil
    routeChanged(record)
end

local function chooseSpec(spec)
    local record = guide.getShownCharacter()
    record.guide.settings = record.guide.settings or newSettings(record)
    record.guide.settings.spec = spec
    routeChanged(record)
end

local function toggleAutoSync()
    guide.me.guide.hud.autoSync = not guide.me.guide.hud.autoSync
    if guide.me.guide.hud.autoSync then guide.scanQuestsAndSyncGuide() else guide.refreshGuideHUD() end
end

local RACE_CHOICES = { { label = "Tauren", value = "tauren" }, { label = "Orc", value = "orc" },
    { label = "Troll", value = "troll" }, { label = "Undead", value = "undead" },
    { label = "Skyborne", value = "skyborne" } }

local START_CHOICES = { { label = "Mulgore", value = "tauren" }, { label = "Durotar", value = "durotar" } }

-- Only these classes can level with several specs.
local SPEC_CHOICES = {
    warrior = { { label = "Arms (2H)", value = "arms" }, { label = "Prot (Shield)", value = "prot" } },
    paladin = { { label = "Ret (2H)", value = "ret" }, { label = "Prot (Shield)", value = "prot" } },
}

local function createSpecRow(parent)
    local row = CreateFrame("Frame", nil, parent)
    row:SetSize(INNER_WIDTH - 2 * MARGIN, 18)
    local label = widgets.newText(row, "GameFontDisableSmall", 54, "Spec:")
    row.buttons = widgets.newChoices(row, 100, chooseSpec, SPEC_CHOICES.warrior)
    widgets.layRow(0, 0, { label, unpack(row.buttons) })
    return row
end

local function showSpecRow(row, record)
    local _, class, spec = specPlanOf(record)
    local choices = SPEC_CHOICES[lower(class)]
    row:SetShown(choices ~= nil)
    for index, choice in ipairs(choices or NONE) do
        row.buttons[index].label:SetText(choice.label)
        row.buttons[index].value = choice.value
    end
    widgets.showChosen(row.buttons, guide.normalizeSpecForClass(class, spec))
end

function window.createRouteDrawer()
    local drawer = widgets.newBox("Frame", window.body, "panel", INNER_WIDTH, 76)
    local heading = "|cFFD4A853Route Setup|r (1–6 Race; 6–60 Route & Leveling Spec)"
    core.addText(drawer, "GameFontHighlightSmall", heading):SetPoint("TOPLEFT", MARGIN, -6)
    drawer.races = widgets.newChoices(drawer, 58, chooseRace, RACE_CHOICES)
    widgets.layRow(MARGIN, 24, drawer.races)

    local label = widgets.newText(drawer, "GameFontDisableSmall", 54, "6+ Route:")
    drawer.starts = widgets.newChoices(drawer, 70, chooseStart, START_CHOICES)
    drawer.autoSync = widgets.newButton(drawer, 70, "", "neutral", toggleAutoSync)
    widgets.addTooltip(drawer.autoSync, "Automatic Quest Sync", "When ON, turning in quests, accepting "
        .. "quests, leveling up, or training automatically aligns and advances the guide.")
    widgets.layRow(MARGIN, 48, { label, drawer.starts[1], drawer.starts[2], drawer.autoSync })
    drawer.hordeChoices = { label, unpack(drawer.races) }
    for _, button in ipairs(drawer.starts) do table.insert(drawer.hordeChoices, button) end
    drawer.specs = createSpecRow(drawer)
    drawer.specs:SetPoint("TOPLEFT", MARGIN, -72)
    return drawer
end

-- If the guide is not for the character, there is no route to choose.
function window.showRouteDrawer(record, isReady, isStranger)
    local drawer, settings = window.drawers.route, record.guide.settings or {}
    drawer:SetShown(not isStranger and (window.openDrawer == "route" or not isReady))
    if not drawer:IsShown() then return end
    for _, choice in ipairs(drawer.hordeChoices) do
        local isPlayed = choice.value ~= "skyborne" or core.isForeverClient()
        choice:SetShown(isPlayed and not ALLIANCE_RACES[settings.race])
    end
    widgets.showChosen(drawer.races, settings.race)
    widgets.showChosen(drawer.starts, settings.start)
    showSpecRow(drawer.specs, record)
    drawer:SetHeight(drawer.specs:IsShown() and 100 or 76)
    local isOn = guide.me.guide.hud.autoSync ~= false
    drawer.autoSync.label:SetText(isOn and "Auto: ON" or "Auto: OFF")
    widgets.setTone(drawer.autoSync, isOn and "green" or "neutral")
end

local function describeBuild(record)
    local plan, class, spec = specPlanOf(record)
    local level = record.level or 1
    local lines = { GOLD .. plan.name .. "|r " .. GREY .. "(" .. (plan.role or "") .. ")|r" }
    local talent = guide.getSpecTalentForLevel(class, spec, math.max(10, level))
    if talent then
        local prefix = level < 10 and "Lv 10 First Talent" or "Lv " .. math.min(level, 60) .. " Talent"
        lines[2] = VIOLET .. ("%s:|r %s — |cFFFFFFFF%s (%s)|r")
            :format(prefix, talent.tree, talent.t, talent.pts)
    end
    -- Trainers teach something new at every even level.
    local trainLevel = math.max(2, math.min(60, level + level % 2))
    local training = guide.getSpecTrainingForLevel(class, spec, trainLevel)
    if not training then return table.concat(lines, "\n") end
    if training.p == "skip-visit" then
        lines[#lines + 1] = AMBER
            .. ("Lv %d Skills: SKIP TRAINER VISIT (Save Mount Gold!)|r"):format(trainLevel)
    elseif training.tr and training.tr[1] then
        lines[#lines + 1] = GREEN .. ("Lv %d Train:|r "):format(trainLevel) .. table.concat(training.tr, ", ")
    end
    if training.sk and training.sk[1] then
        lines[#lines + 1] = GREY .. ("Lv %d Skip:|r "):format(trainLevel) .. table.concat(training.sk, ", ")
    end
    return table.concat(lines, "\n")
end

function window.createBuildDrawer()
    local drawer = widgets.newBox("Frame", window.body, "panel", INNER_WIDTH, 0)
    drawer.text = widgets.newText(drawer, "GameFontHighlightSmall", INNER_WIDTH - 2 * MARGIN)
    drawer.specs = createSpecRow(drawer)
    return drawer
end

function window.showBuildDrawer(record)
    local drawer = window.drawers.build
    drawer:SetShown(window.openDrawer == "build" and specPlanOf(record) ~= nil)
    if not drawer:IsShown() then return end
    drawer.text:SetText(describeBuild(record))
    showSpecRow(drawer.specs, record)
    drawer:SetHeight(widgets.layColumn(MARGIN, { drawer.text, drawer.specs }))
end
