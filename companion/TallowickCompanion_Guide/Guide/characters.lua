-- The bar with the character's name, and the drawer with all characters.
local _, guide = ...
local core = TallowickCompanionCore
local lower, specPlanOf, capitalize = guide.lower, guide.specPlanOf, guide.capitalize
local classColour = guide.classColour
local colours, widgets, window = guide.colours, guide.widgets, guide.window
local GOLD, GREEN, GREY = colours.GOLD, colours.GREEN, colours.GREY
local INNER_WIDTH = widgets.INNER_WIDTH

local function questLogSize()
    local told = core.ask(C_QuestLog and C_QuestLog.GetMaxNumQuestsCanAccept)
    return core.numberOr(told, 0) > 0 and told or tonumber(core.getGame().questLog)
end

local function describeCharacter(record)
    local settings, parts = record.guide.settings, {}
    if record.level then parts[1] = "Lv " .. record.level end
    if guide.isRouteReady(settings) then
        local plan = specPlanOf(record)
        parts[#parts + 1] = capitalize(settings.race)
        parts[#parts + 1] = plan and plan.short
        parts[#parts + 1] = capitalize(settings.class)
    elseif record.class and record.class ~= "UNKNOWN" then
        parts[#parts + 1] = record.class
    end
    local logged = 0
    for _ in pairs(record.quests.active or {}) do logged = logged + 1 end
    return ("%s%s|r%s %s· %s%s|r"):format(classColour(record), record.name,
        record == guide.me and "" or " " .. GOLD .. "(Alt)|r", GREY, table.concat(parts, " "),
        logged > 0 and (" · %d/%d log"):format(logged, questLogSize()) or "")
end

-- Every character that has a name: first the one that is being played, then the others by the time when they
-- were last played.
function guide.getTrackedCharactersList()
    local characters = {}
    for _, record in pairs(core.ensureDB().characters) do
        if record.name and record.name ~= "" and record.name ~= "Unknown" then
            characters[#characters + 1] = core.ensureRecordTables(record)
        end
    end
    table.sort(characters, function(one, other)
        if one == guide.me or other == guide.me then return one == guide.me and other ~= guide.me end
        local seen, otherSeen = one.lastSeen or 0, other.lastSeen or 0
        if seen ~= otherSeen then return seen > otherSeen end
        return one.name:lower() < other.name:lower()
    end)
    return characters
end

function window.createCharacterBar()
    local bar = widgets.newBox("Frame", window.body, "panel", INNER_WIDTH, 22)
    bar.switch = widgets.newButton(bar, 74, "", "neutral", window.toggleDrawer("characters"))
    bar.switch:SetPoint("RIGHT", -2, 0)
    bar.text = widgets.newText(bar, "GameFontHighlightSmall")
    bar.text:SetPoint("LEFT", 6, 0)
    bar.text:SetPoint("RIGHT", bar.switch, "LEFT", -4, 0)
    bar.text:SetWordWrap(false)
    return bar
end

function window.createCharacterDrawer()
    local drawer = widgets.newBox("Frame", window.body, "panel", INNER_WIDTH, 0)
    drawer.buttons = {}
    for index = 1, 6 do
        drawer.buttons[index] = widgets.newLine(drawer, INNER_WIDTH - 8, "neutral", function()
            local record = window.characters[index]
            window.character, window.openDrawer = record ~= guide.me and record or nil, nil
            guide.refreshGuideHUD()
        end)
        drawer.buttons[index]:SetPoint("TOPLEFT", 4, -4 - (index - 1) * 21)
    end
    return drawer
end

function window.showCharacters(record)
    local drawer, characters = window.drawers.characters, window.characters
    window.characterBar:Show()
    window.characterBar.text:SetText(describeCharacter(record))
    window.characterBar.switch.label:SetText(("Chars (%d)"):format(math.max(1, #characters)))
    drawer:SetShown(window.openDrawer == "characters")
    if not drawer:IsShown() then return end
    for index, button in ipairs(drawer.buttons) do
        local character = characters[index]
        button:SetShown(character ~= nil)
        if character then
            local level = character.level and "Lv " .. character.level .. " " or ""
            button.label:SetText(("%s%s|r %s%s%s|r%s"):format(classColour(character), character.name, GREY,
                level, capitalize(lower(character.class)),
                character == guide.me and " " .. GREEN .. "(Active)|r" or ""))
            widgets.setTone(button, character == record and "gold" or "neutral")
        end
    end
    drawer:SetHeight(8 + 21 * math.min(#characters, #drawer.buttons))
end
