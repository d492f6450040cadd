-- Records every crafting cooldown of an hour or more for the present character, and when it ends.
local _, tracker = ...
local core = TallowickCompanionCore
if not core then return end

local ask, textOr, numberOr, isSecret = core.ask, core.textOr, core.numberOr, core.isSecretValue
local floor, max = math.floor, math.max

local MIN_SECONDS, MAX_SECONDS = core.MIN_COOLDOWN_SECONDS, core.MAX_COOLDOWN_SECONDS
local GLOBAL_COOLDOWN_SECONDS = 10
local DAY_SECONDS = 86400

-- The crafts of this client. They are always recorded, even without a running cooldown. Other crafts are only
-- recorded if their cooldown is an hour or more.
local known, knownSpells, knownNames

local function readCrafts()
    if known then return end
    known, knownSpells = tracker.pickForClient(), {}
    for _, craft in ipairs(known) do
        if not craft.item then knownSpells[craft.spell] = true end
    end
end

-- Whether a recipe is one of the known crafts. Compares its name with the client's names for their spells.
local function isKnownRecipe(name)
    if not knownNames then
        knownNames = {}
        for _, craft in ipairs(known) do
            if not craft.item then knownNames[core.getSpellName(craft.spell) or craft.name] = true end
        end
    end
    return knownNames[name] == true
end

-- The rest of a cooldown. The game counts milliseconds with 32 bits and then starts again at 0, so the start
-- of the cooldown may seem to be in the future.
local function remainingTime(start, duration, enabled)
    if enabled == 0 or enabled == false then return 0 end
    if not core.isSafeNumber(start) or not core.isSafeNumber(duration) then return 0 end
    if start == 0 or duration < MIN_SECONDS or duration > MAX_SECONDS then return 0 end
    local uptime, wrap = GetTime(), core.UINT32_WRAP_SECONDS
    -- If there is no cooldown, some clients return the clock's highest value as its start.
    if math.abs(start - 4294967.295) <= 0.05 and math.abs(uptime - start) > 5 then return 0 end
    local remaining = start + floor((uptime + 5 - start) / wrap) * wrap + duration - uptime
    if remaining <= 0 or remaining > duration + 5 or remaining > MAX_SECONDS then return 0 end
    return remaining
end

-- In Mists, cooldowns of a day end at the same hour for everybody in the region, whenever the craft was made.
-- The game may still report a full day.
local function isDailyCraft(duration) return duration == DAY_SECONDS and core.getGame().game == "mists" end

local function untilReset(remaining)
    local reset = numberOr(ask(C_DateAndTime and C_DateAndTime.GetSecondsUntilDailyReset), 0)
    return reset > 0 and remaining <= DAY_SECONDS and math.min(remaining, reset) or remaining
end

local function entryKey(label) return "cd:" .. label:lower() end

-- Stores the name of a known craft in the client's language. Earlier records may have another name, or the
-- English one from before the client had loaded its own.
local function renameCraft(cooldowns, craft, label)
    for key, entry in pairs(cooldowns) do
        if (entry.craft or entry.name) == craft and entry.name ~= label then
            cooldowns[key] = nil
            cooldowns[entryKey(label)] = entry
            return
        end
    end
end

-- Records a cooldown. "Ready" is only believed if it cannot mean that the game has not loaded the data yet.
local function recordCooldown(cooldowns, now, label, profession, remaining, duration, isAuthoritative)
    remaining = max(0, numberOr(remaining, 0))
    if remaining > MAX_SECONDS then return end
    local key = entryKey(label)
    local tracked = cooldowns[key]
    local readyAt = floor(now + remaining)
    if remaining == 0 then
        local stored = core.sanitizeReadyAt(tracked and tracked.readyAt, now)
        if stored > 0 and (stored <= now or not isAuthoritative) then readyAt = stored end
    end

    if type(duration) == "number" and duration >= remaining and duration <= MAX_SECONDS then
        duration = floor(duration)
    else
        duration = tracked and type(tracked.duration) == "number" and tracked.duration or floor(remaining)
    end
    cooldowns[key] = {
        name = label,
        profession = profession or tracked and tracked.profession or "Trade Skill",
        readyAt = readyAt,
        duration = duration > 0 and duration or nil,
        recordedAt = now,
        group = tracked and tracked.group,
        craft = tracked and tracked.craft,
    }
    return cooldowns[key]
end

------------------------------------------------------------------------------------------------------------
-- Known cooldowns

local castSpells = {}

local function isSpellKnown(id)
    local book = C_SpellBook or {}
    return ask(book.IsSpellKnown, id) == true or ask(book.IsSpellInSpellBook, id) == true
        or ask(IsSpellKnown, id) == true or ask(IsPlayerSpell, id) == true
end

local function spellCooldown(id)
    if not C_Spell or not C_Spell.GetSpellCooldown then return ask(GetSpellCooldown, id) end
    local info = ask(C_Spell.GetSpellCooldown, id)
    if info then return info.startTime, info.duration, info.isEnabled end
end

local function itemCooldown(id)
    local cooldown = C_Container and C_Container.GetItemCooldown or C_Item and C_Item.GetItemCooldown
    return ask(cooldown or GetItemCooldown, id)
end

-- Nil if the game does not tell it.
local function countItem(id)
    local includeBank = true
    return numberOr(ask(C_Item and C_Item.GetItemCount or GetItemCount, id, includeBank))
end

local function scanCraft(cooldowns, now, craft)
    local id, item, name = craft.spell, craft.item, craft.name
    local label = item and textOr((core.getItemInfo(item))) or not item and core.getSpellName(id) or name
    renameCraft(cooldowns, name, label)
    local start, duration, enabled
    if item then
        local count = countItem(item)
        if not count then return end
        if count == 0 or core.lacksProfession(craft.profession) then
            cooldowns[entryKey(label)] = nil -- it was sold, for example
            return
        end
        start, duration, enabled = itemCooldown(item)
    else
        if not castSpells[id] and not cooldowns[entryKey(label)] and not isSpellKnown(id) then return end
        start, duration, enabled = spellCooldown(id)
    end
    -- In combat, the newest clients may hide the cooldown. Then the earlier data are kept.
    if isSecret(start) or isSecret(duration) or isSecret(enabled) then return end
    local remaining = remainingTime(start, duration, enabled)
    if isDailyCraft(duration) then remaining = untilReset(remaining) end
    local isReadyItem = item and start == 0 and duration == 0 and enabled ~= 0 and enabled ~= false
    local entry = recordCooldown(cooldowns, now, label, craft.profession, remaining,
        remaining > 0 and duration or 0, isReadyItem)
    if not entry then return end
    -- The desktop assumes that every "Transmute: …" shares one cooldown. Those that do not must say so.
    entry.group = craft.group or name:find(": ", 1, true) and "" or nil
    -- The desktop needs the English names of crafts.
    entry.craft = label ~= name and name or nil
end

local function scanKnown()
    local record, now = core.ensureCharacterRecord()
    if not record then return nil end
    readCrafts()
    for _, craft in ipairs(known) do scanCraft(record.cooldowns, now, craft) end
    return record.cooldowns, now
end

------------------------------------------------------------------------------------------------------------
-- The open profession window

local function scanRecipe(cooldowns, now, label, profession, cooldown, isDaily, charges, maxCharges)
    local isWanted = cooldowns[entryKey(label)] ~= nil or isKnownRecipe(label)
    cooldown = numberOr(cooldown, 0)
    local hasCharges = numberOr(maxCharges, 0) > 1
    local isRunning = cooldown > GLOBAL_COOLDOWN_SECONDS and cooldown <= MAX_SECONDS
        and (not hasCharges or numberOr(charges, 0) == 0)
    if isRunning and (cooldown >= MIN_SECONDS or isDaily == true or isWanted) then
        local duration = isDaily == true and max(cooldown, DAY_SECONDS) or cooldown
        if isDaily == true then cooldown = untilReset(cooldown) end
        recordCooldown(cooldowns, now, label, profession, cooldown, duration, false)
    elseif isWanted and (hasCharges or cooldown <= 0) then
        recordCooldown(cooldowns, now, label, profession, 0, 0, true)
    end
end

-- For newer clients. Returns whether the window could be read.
local function scanModernWindow(cooldowns, now)
    local profession, recipes = core.getOpenProfession()
    if not profession or not C_TradeSkillUI.GetRecipeCooldown then return false end
    for _, id in ipairs(recipes) do
        local name = core.getLearnedRecipe(id)
        if name then
            scanRecipe(cooldowns, now, name, profession, ask(C_TradeSkillUI.GetRecipeCooldown, id))
        end
    end
    return true
end

local function scanClassicWindow(cooldowns, now)
    local count, profession = numberOr(ask(GetNumTradeSkills), 0), core.getListedProfession(GetTradeSkillLine)
    if count == 0 or not profession then return end
    for index = 1, count do
        local name, kind = ask(GetTradeSkillInfo, index)
        if textOr(name) and kind ~= "header" and kind ~= "subheader" then
            local tracked = cooldowns[entryKey(name)]
            scanRecipe(cooldowns, now, name, profession, ask(GetTradeSkillCooldown, index),
                isDailyCraft(tracked and tracked.duration))
        end
    end
end

local function scan()
    local cooldowns, now = scanKnown()
    if not core.isOwnProfession() then return end
    if cooldowns and not scanModernWindow(cooldowns, now) then scanClassicWindow(cooldowns, now) end
end

------------------------------------------------------------------------------------------------------------
-- Events

local function isIdle() return core.isModuleActive("cooldowns") and not ask(InCombatLockdown) end

local professionWindows = { "ProfessionsFrame", "TradeSkillFrame", "CraftFrame", "SkilletFrame", "ATSWFrame" }

local function isProfessionWindowShown()
    for _, name in ipairs(professionWindows) do
        local window = _G[name]
        if window and ask(window.IsShown, window) then return true end
    end
    return false
end

local function scanInBackground()
    if isIdle() then pcall(isProfessionWindowShown() and scan or scanKnown) end
end

local scheduleScan = core.postpone(scanInBackground)

local function scanKnownLater()
    if isIdle() then pcall(scanKnown) end
end

local function enterWorld()
    scanKnown()
    C_Timer.After(2.0, scanKnownLater)
end

local function spellCast(unit, _, id)
    if not core.isSafeString(unit) or unit ~= "player" then return end
    readCrafts()
    if core.isSafeNumber(id) and knownSpells[id] then castSpells[id] = true end
    if not isIdle() then return end
    scheduleScan(0.4)
    C_Timer.After(1.5, scanInBackground)
end

local function cooldownChanged() scheduleScan(0.5) end

-- The window is filled some time after it opens. So after each event it is read twice more, unless another
-- event comes first.
local series = 0

local function windowChanged()
    series = series + 1
    local mine = series
    local function scanAgain()
        if mine == series and core.isModuleActive("cooldowns") then pcall(scan) end
    end
    scan()
    C_Timer.After(0.35, scanAgain)
    C_Timer.After(1.2, scanAgain)
end

local events = {
    PLAYER_LOGIN = enterWorld, PLAYER_ENTERING_WORLD = enterWorld,
    UNIT_SPELLCAST_SUCCEEDED = spellCast,
    SPELL_UPDATE_COOLDOWN = cooldownChanged, BAG_UPDATE_COOLDOWN = cooldownChanged,
    TRADE_SKILL_SHOW = windowChanged, CRAFT_SHOW = windowChanged,
    TRADE_SKILL_UPDATE = windowChanged, TRADE_SKILL_LIST_UPDATE = windowChanged, CRAFT_UPDATE = windowChanged,
}

core.registerModule("cooldowns", { scan = scan, scanKnown = scanKnown, onEnable = scanKnown })

core.listen(events, function(event, ...)
    if core.isModuleActive("cooldowns") then events[event](...) end
end)
