-- In older games, much gear is described in sentences for which the client has no general text. But each
-- sentence is on some well-known item. So the client's text for that item is the sentence in the player's
-- language.
local core = TallowickCompanionCore
local ask = core.ask

-- The item, the numbers in its sentence, and the sentence in English.
local EXAMPLES = {
    { 7719, { 1 }, "Improves your chance to get a critical strike by %s%." },
    { 13142, { 1 }, "Improves your chance to hit by %s%." },
    { 12752, { 2 }, "Improves your chance to get a critical strike with spells by %s%." },
    { 19374, { 1 }, "Improves your chance to hit with spells by %s%." },
    { 13253, { 26 }, "Increases damage and healing done by magical spells and effects by up to %s." },
    { 19312, { 53 }, "Increases healing done by spells and effects by up to %s." },
    { 19312, { 53, 18 }, "Increases healing done by up to %s and damage done by up to %s for all magical "
        .. "spells and effects." },
    { 14112, { 26 }, "Increases damage done by Shadow spells and effects by up to %s." },
    { 13141, { 3 }, "Restores %s mana per 5 sec." },
    { 16963, { 11 }, "Increased Defense +%s." },
    { 13966, { 1 }, "Increases your chance to dodge an attack by %s%." },
}
local LAST_EXPANSION = 2 -- later games have general texts for all of this
local MOST_TRIES = 10

local exampleTip

local function openItem(id)
    if C_TooltipInfo and C_TooltipInfo.GetItemByID then return ask(C_TooltipInfo.GetItemByID, id) end
    exampleTip = exampleTip or core.newScanTip("TallowickExampleScanTip")
    return exampleTip:fill("SetHyperlink", "item:" .. id)
end

-- The lines of an item's tooltip that describe its effects. Nil until the client has loaded the item.
local function effectsOf(id)
    local effects, tooltip = {}, core.getItemInfo(id) and openItem(id)
    for index = 2, tooltip and core.tooltipLength(tooltip) or 0 do
        local line = core.tooltipLine(tooltip, index)
        local trigger = core.readLine(line, "ITEM_SPELL_TRIGGER_ONEQUIP")
        if trigger then effects[#effects + 1] = line:sub(#trigger + 1):match("^%s*(.*)$") end
    end
    return effects
end

local hasSentences = tonumber(core.getGame().expansion) <= LAST_EXPANSION
local examples = not core.isEnglish and hasSentences and EXAMPLES or {}
local tries = 0
local learnLater

-- If the client does not know an item, asking for it makes the client load it from its server.
local function learn()
    local unknown = {}
    for _, example in ipairs(examples) do
        local id, numbers, english = unpack(example)
        local effects = effectsOf(id)
        if effects[1] then
            core.learnGearText(effects, numbers, english)
        else
            unknown[#unknown + 1] = example
            ask(C_Item and C_Item.RequestLoadItemDataByID, id)
        end
    end
    examples, tries = unknown, tries + 1
    if examples[1] and tries < MOST_TRIES then learnLater(1) end
end

learnLater = core.postpone(learn)

function core.learnSentences()
    if examples[1] then learnLater(0.5) end
end
