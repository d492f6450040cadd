-- Frames, textures and texts: small objects. Methods that are not here do nothing.
local Widget = {}

local function ignore() end
local meta = { __index = function(_, name)
    if Widget[name] then return Widget[name] end
    -- Methods begin with a capital letter. Any other name is a field that the add-on has not set.
    if type(name) == "string" and name:match("^%u%l") then return ignore end
end }

function Widget.new(game, kind, name, parent)
    local widget = { game = game, kind = kind, name = name, parent = parent, shown = true, enabled = true,
        events = {}, scripts = {}, points = {}, children = {}, width = 0, height = 0, text = "", alpha = 1 }
    return setmetatable(widget, meta)
end

function Widget:IsMouseOver() return self.game.hovered == self end
function Widget:GetName() return self.name end
function Widget:GetParent() return self.parent end
function Widget:GetObjectType() return self.kind end

local COMBAT_LOG = { COMBAT_LOG_EVENT = true, COMBAT_LOG_EVENT_UNFILTERED = true }

function Widget:RegisterEvent(event)
    if self.game.client.secrets and COMBAT_LOG[event] then return self.game:block(event) end
    if not self.game:hasEvent(event) then self.game:refuse("unknown event " .. event) end
    self.events[event] = true
end
function Widget:RegisterUnitEvent(event) self:RegisterEvent(event) end
function Widget:UnregisterEvent(event) self.events[event] = nil end
function Widget:UnregisterAllEvents() self.events = {} end
function Widget:IsEventRegistered(event) return self.events[event] == true end

function Widget:SetScript(name, handler) self.scripts[name] = handler and { handler } or nil end
function Widget:GetScript(name) return self.scripts[name] and self.scripts[name][1] end
function Widget:HookScript(name, handler)
    local handlers = self.scripts[name] or {}
    self.scripts[name] = handlers
    handlers[#handlers + 1] = handler
end

function Widget:SetShown(shown)
    shown = shown and true or false
    if self.shown == shown then return end
    self.shown = shown
    self.game:script(self, shown and "OnShow" or "OnHide")
end
function Widget:Show() self:SetShown(true) end
function Widget:Hide() self:SetShown(false) end
function Widget:IsShown() return self.shown end
function Widget:IsVisible() return self.shown and (self.parent == nil or self.parent:IsVisible()) end
function Widget:Enable() self.enabled = true end
function Widget:Disable() self.enabled = false end
function Widget:SetEnabled(enabled) self.enabled = enabled and true or false end
function Widget:IsEnabled() return self.enabled end
function Widget:Click(button)
    if self.enabled then self.game:script(self, "OnClick", button or "LeftButton") end
end

-- Besides letters, the game's font only has these characters. It shows a box for all others.
local signs = {}
for sign in ("– — ‘ ’ “ ” • …"):gmatch("%S+") do signs[sign] = true end
local asianLetters = { koKR = "^[\234-\237]", zhCN = "^[\228-\233]" }

function Widget:SetText(text)
    self.text = text == nil and "" or tostring(text)
    local own = asianLetters[self.game.locale]
    for letter in self.text:gmatch("[\224-\244][\128-\191]+") do
        if not (own and letter:find(own)) and not signs[letter] then
            error("the game's font has no " .. letter .. ": " .. self.text, 2)
        end
    end
end
function Widget:SetFormattedText(...) self:SetText(string.format(...)) end
function Widget:GetText() return self.text end
function Widget:SetTexture(texture) self.texture = texture end
function Widget:GetTexture() return self.texture end
function Widget:SetVertexColor(red, green, blue, alpha)
    for _, part in ipairs { red, green, blue } do assert(part >= 0 and part <= 1) end
    self.colour = { red, green, assert(blue, "a colour has three parts"), alpha or 1 }
end
function Widget:SetAlpha(alpha) self.alpha = alpha end
function Widget:GetAlpha() return self.alpha end

function Widget:SetWidth(width) self.width = width end
function Widget:SetHeight(height) self.height = height end
function Widget:SetSize(width, height) self.width, self.height = width, height end
function Widget:GetWidth() return self.width end
function Widget:GetHeight() return self.height end
function Widget:GetSize() return self.width, self.height end
-- Texts are as wide as 6 points a character and break into lines of 12 points.
function Widget:GetStringWidth() return 6 * #self.text:gsub("|c%x%x%x%x%x%x%x%x", ""):gsub("|r", "") end
function Widget:GetStringHeight()
    local lines = 0
    for line in (self.text .. "\n"):gmatch("(.-)\n") do
        lines = lines + math.max(1, self.width > 0 and math.ceil(6 * #line / self.width) or 1)
    end
    return 12 * lines
end
function Widget:GetEffectiveScale() return 1 end
function Widget:GetScale() return 1 end
function Widget:GetCenter() return 960, 540 end
function Widget:GetFrameLevel() return 1 end

function Widget:SetPoint(point, anchor, relativePoint, x, y)
    if type(anchor) == "number" then
        anchor, relativePoint, x, y = self.parent, point, anchor, relativePoint
    end
    self.points[#self.points + 1] = { point, anchor, relativePoint or point, x or 0, y or 0 }
end
function Widget:ClearAllPoints() self.points = {} end
function Widget:GetNumPoints() return #self.points end
function Widget:GetPoint(index)
    local point = self.points[index or 1]
    if point then return unpack(point, 1, 5) end
end

local function child(kind)
    return function(self, name)
        local widget = Widget.new(self.game, kind, name, self)
        self.children[#self.children + 1] = widget
        if name then rawset(self.game.env, name, widget) end
        return widget
    end
end
Widget.CreateTexture = child("Texture")
Widget.CreateFontString = child("FontString")

return Widget
