-- What tooltips say. Newer clients give their lines as data; older ones only show them in a tooltip frame,
-- whose texts are global regions.
local Widget = require "game.widgets"

local function regions(tip, index)
    local left = tip.game.env[tip.name .. "TextLeft" .. index]
    if left then return left, tip.game.env[tip.name .. "TextRight" .. index] end
    return tip:CreateFontString(tip.name .. "TextLeft" .. index),
        tip:CreateFontString(tip.name .. "TextRight" .. index)
end

function Widget:ClearLines()
    for index = 1, self.lineCount or 0 do
        local left, right = regions(self, index)
        left:SetText("")
        right:Hide()
    end
    self.lineCount = 0
end

function Widget:AddLine(text, red, green, blue)
    self.lineCount = (self.lineCount or 0) + 1
    if not self.name then return end
    local left, right = regions(self, self.lineCount)
    left:SetText(text)
    left.colour = { red or 1, green or 1, blue or 1 }
    right:Hide()
end

function Widget:AddDoubleLine(text, rightText, red, green, blue)
    self:AddLine(text, red, green, blue)
    local _, right = regions(self, self.lineCount)
    right:SetText(rightText)
    right:Show()
end

function Widget:SetOwner(owner) self.owner = owner end
function Widget:GetOwner() return self.owner end

function Widget:NumLines() return self.lineCount or 0 end
function Widget:GetTextColor() return unpack(self.colour or { 1, 1, 1 }) end

local function showLines(tip, lines)
    tip:ClearLines()
    for _, line in ipairs(lines or {}) do
        if type(line) == "string" then
            tip:AddLine(line)
        elseif line.right then
            tip:AddDoubleLine(line.left, line.right, line.red, line.green, line.blue)
        else
            tip:AddLine(line.left, line.red, line.green, line.blue)
        end
    end
end

return function(game, world, client)
    -- Items, quests and spells keep their lines below the name in `tooltip`: texts, in which "$z" is the
    -- player's home, or { left, right, red, green, blue }. The game adds when an item can be used again, and
    -- that the player knows what it teaches.
    local function linesOf(link)
        local kind, id = tostring(link):match("(%l+):(%d+)")
        id = tonumber(id)
        local holder = ({ item = world.items, quest = world.quests, spell = world.spells })[kind]
        local subject = holder and holder[id]
        if not subject or subject.unknown then return nil end
        local lines = { subject.name or subject.title }
        for _, line in ipairs(subject.tooltip or {}) do
            lines[#lines + 1] = type(line) == "string" and line:gsub("%$z", world.bindLocation) or line
        end
        if subject.isKnown then lines[#lines + 1] = game.env.ITEM_SPELL_KNOWN end
        if kind == "item" and world.itemCooldowns[id] then
            lines[#lines + 1] = game.env.ITEM_COOLDOWN_TIME:format("58 min")
        end
        return lines
    end

    -- On clients without tooltip data, only the window itself tells what it shows.
    local hasData = client.offers["C_TooltipInfo.GetHyperlink"]
    function Widget:SetHyperlink(link)
        self.link = link
        showLines(self, linesOf(link))
        if not hasData and link:find("item:", 1, true) then game:script(self, "OnTooltipSetItem") end
    end
    function Widget:SetTrainerService(index)
        local spell = world.trainer[index].spell
        if spell then self:SetHyperlink("spell:" .. spell) end
    end
    function Widget:GetItem()
        if self.link and self.link:find("item:", 1, true) then return linesOf(self.link)[1], self.link end
    end
    function Widget:GetSpell()
        local id = self.link and self.link:match("spell:(%d+)")
        if id then return linesOf(self.link)[1], tonumber(id) end
    end
    function Widget:SetItemByID(id) showLines(self, linesOf("item:" .. id)) end
    function Widget:SetSpellByID(id) showLines(self, linesOf("spell:" .. id)) end
    function Widget:SetInventoryItem(token, slot)
        showLines(self, token == "player" and world.equipment[slot] and linesOf(world.equipment[slot]))
    end

    local function data(link)
        local lines = {}
        for index, line in ipairs(linesOf(link) or {}) do
            if type(line) == "string" then line = { left = line } end
            lines[index] = { leftText = line.left, rightText = line.right,
                leftColor = { r = line.red or 1, g = line.green or 1, b = line.blue or 1 } }
        end
        return lines[1] and { id = tonumber(link:match("%l:(%d+)")), lines = lines }
    end
    return {
        C_TooltipInfo = {
            GetHyperlink = data,
            GetItemByID = function(id) return data("item:" .. id) end,
            GetSpellByID = function(id) return data("spell:" .. id) end,
            GetInventoryItem = function(_, slot)
                return world.equipment[slot] and data(world.equipment[slot])
            end,
            GetTrainerService = function(index)
                return world.trainer[index].spell and data("spell:" .. world.trainer[index].spell)
            end,
        },
        -- The function also exists without tooltip data, but then returns nothing.
        TooltipDataProcessor = {
            AddTooltipPostCall = function(_, callback) game.tooltipPostCall = hasData and callback end,
        },
    }
end
