-- The leveling guide in the game. The desktop writes two files beside this one: the guide
-- (TallowickGuideData) and the route, progress and notes of every character (TallowickDesktopSync). What the
-- player does here is stored in the character's record, which the desktop reads.
--
-- The desktop runs all sources before `style.lua`, too: its page has the same rules. There, a source only has
-- the game's functions in src/guide/rules/game.lua.
--
-- The files are loaded in this order: reading steps, the route, a character's journey on it, the quests, the
-- rules that advance the journey, and last the window and the game's events. They share functions through the
-- add-on's private table `guide`. At its top, a file copies what it needs from earlier files. Functions of
-- later files are read from `guide` when they are called.
local _, guide = ...
local core = TallowickCompanionCore
if not core then return end

function guide.set(words)
    local members = {}
    for word in words:gmatch("%S+") do members[word] = true end
    return members
end

-- Used in place of a list that a step does not have.
guide.NONE = {}

function guide.lower(text) return type(text) == "string" and text:lower() or "" end

function guide.isId(value) return type(value) == "number" and value > 0 end

function guide.plural(count) return count == 1 and "" or "s" end

function guide.say(text, ...) print("|cFFD4A853Tallowick Guide:|r " .. text:format(...)) end

function guide.isActive() return core.isModuleActive("guide") end

-- The guide that the desktop wrote; nil if there is none yet.
function guide.guideData()
    local data = TallowickGuideData
    if type(data) == "table" and type(data.steps) == "table" and data.steps[1] then return data end
end

function guide.contains(list, value)
    for index = 1, #list do
        if list[index] == value then return true end
    end
    return false
end
