-- The screen, new frames and timers.
local Widget = require "game.widgets"

return function(game)
    local function create(kind, name, parent, template)
        local frame = Widget.new(game, kind, name, parent)
        frame.template = template
        if parent then parent.children[#parent.children + 1] = frame end
        game.frames[#game.frames + 1] = frame
        if name and game.env then rawset(game.env, name, frame) end
        return frame
    end

    local function schedule(seconds, callback, every, times)
        local timer = { at = game.uptime + seconds, callback = callback, every = every, left = times }
        function timer:Cancel() self.cancelled = true end
        function timer:IsCancelled() return self.cancelled == true end
        game.timers[#game.timers + 1] = timer
        return timer
    end

    local screen = create("Frame", "UIParent")
    screen:SetSize(1920, 1080)
    local minimap = create("Frame", "Minimap", screen)
    minimap:SetSize(140, 140)
    local tooltip = create("GameTooltip", "GameTooltip", screen)
    tooltip.shown = false
    return {
        CreateFrame = create,
        UIParent = screen,
        WorldFrame = create("Frame", "WorldFrame"),
        Minimap = minimap,
        GameTooltip = tooltip,
        UISpecialFrames = {},
        C_Timer = {
            After = function(seconds, callback) schedule(seconds, function() callback() end) end,
            NewTicker = function(seconds, callback, times)
                return schedule(seconds, callback, seconds, times)
            end,
        },
        GetCursorPosition = function() return unpack(game.cursor or { 960, 540 }) end,
        IsShiftKeyDown = function() return game.shiftHeld == true end,
    }
end
