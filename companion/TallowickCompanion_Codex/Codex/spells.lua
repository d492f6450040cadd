-- Records spells, with their cost and range.
local _, collector = ...
local core = TallowickCompanionCore
local ask, textOr, numberOr = core.ask, core.textOr, core.numberOr
local min = math.min
local isLineOf = core.isLineOf
local isFilled, find, store = collector.isFilled, collector.find, collector.store
local openTooltip, readLines = collector.openTooltip, collector.readLines

function collector.spellInfo(spell)
    if C_Spell and C_Spell.GetSpellInfo then
        local info = ask(C_Spell.GetSpellInfo, spell)
        if not info then return nil end
        local id = info.spellID
        return textOr(info.name), textOr(ask(C_Spell.GetSpellSubtext, id)), info.iconID, id
    end
    local name, rank, icon, _, _, _, id = ask(GetSpellInfo, spell)
    return textOr(name), textOr(rank), icon, id
end

local COSTS = { "MANA_COST", "MANA_COST_PER_TIME", "RAGE_COST", "ENERGY_COST" }
local RANGES = { "SPELL_RANGE" }
local CAST_TIMES = { "SPELL_CAST_TIME_SEC", "SPELL_CAST_TIME_MIN", "SPELL_CAST_TIME_INSTANT",
    "SPELL_CAST_TIME_INSTANT_NO_MANA", "SPELL_CAST_CHANNELED" }
local COOLDOWNS = { "SPELL_RECAST_TIME_SEC", "SPELL_RECAST_TIME_MIN", "SPELL_RECAST_TIME_HOURS",
    "SPELL_RECAST_TIME_DAYS" }

-- The cost, range, cast time and cooldown are in the first lines below the name, in no fixed order.
local function readSpellFacts(record, tooltip)
    for index = 2, tooltip and min(4, core.tooltipLength(tooltip)) or 0 do
        local left, right = core.tooltipLine(tooltip, index)
        for _, text in ipairs { left, right } do
            if isLineOf(text, COSTS) then record.cost = text end
            if isLineOf(text, RANGES) then record.range = text end
            if isLineOf(text, CAST_TIMES) then record.cast = text end
            if isLineOf(text, COOLDOWNS) then record.cd = text end
        end
    end
end

function collector.recordCodexSpellById(id, className, rankHint)
    id = numberOr(id, 0)
    if id <= 0 then return end
    local previous = find("spells", id) or {}
    if type(previous.lines) == "table" and previous.lines[1] and isFilled(previous.icon) then return end
    local name, rank, icon = collector.spellInfo(id)
    if not name then return end
    icon = icon or ask(GetSpellTexture, id)

    local record = {
        id = id, name = name, rank = rank or textOr(rankHint, ""), icon = icon and tostring(icon) or "",
        cls = textOr(className, ""), cost = "", range = "", cast = "", cd = "",
    }
    local tooltip = openTooltip("GetSpellByID", id, "spell:" .. id)
    readSpellFacts(record, tooltip)
    record.lines = readLines(tooltip, 14, id) or previous.lines
    store("spells", id, record)
end
