-- Reads the tooltips of items, spells and quests, except in combat.
local _, collector = ...
local core = TallowickCompanionCore
local ask, textOr, isInCombat = core.ask, core.textOr, core.isInCombat
local min = math.min
local client = collector.client

local scanTip

function collector.openScanTip(method, subject)
    if client.restricted or isInCombat() then return nil end
    scanTip = scanTip or core.newScanTip("TallowickCodexScanTip")
    return scanTip:fill(method, subject)
end

-- Uses the client's tooltip data. If there are none, uses the hidden tooltip, if the client allows that.
function collector.openTooltip(dataCall, subject, link)
    if not C_TooltipInfo or not C_TooltipInfo[dataCall] then
        return collector.openScanTip("SetHyperlink", link)
    end
    return not isInCombat() and ask(C_TooltipInfo[dataCall], subject) or nil
end

-- The tooltips of the Hearthstone, of its spell and of Astral Recall contain the reader's home town.
local HOMEWARD = { [6948] = true, [8690] = true, [556] = true }

-- The lines from the second one up to `last` that are not empty; nil if there are none. Also returns whether
-- the client has loaded the tooltip: some only consist of the name.
function collector.readLines(tooltip, last, id)
    local lines, home = {}, HOMEWARD[id] and textOr(ask(GetBindLocation))
    local length = tooltip and core.tooltipLength(tooltip) or 0
    local isLoaded = length > 0 and not core.isLoadingText((core.tooltipLine(tooltip, 1)))
    for index = 2, min(last, length) do
        local left, right = core.tooltipLine(tooltip, index)
        if core.isLoadingText(left) then
            isLoaded = false
        elseif left ~= "" and not core.isOwnLine(left) then
            if home then left = left:gsub(home:gsub("%p", "%%%0"), "<home>") end
            lines[#lines + 1] = core.joinLine(core.gearLine(left), right)
        end
    end
    return lines[1] and lines or nil, isLoaded
end

function collector.readQuestTooltip(id)
    local link = "quest:" .. id
    local tooltip = collector.openTooltip("GetHyperlink", link, link)
    if not tooltip then return nil end
    local title = core.tooltipLine(tooltip, 1)
    if title == "" or core.isLoadingText(title) or title:lower():match("^retrieving") then title = nil end
    local lines = collector.readLines(tooltip, 18)
    return title, lines and table.concat(lines, "\n")
end
