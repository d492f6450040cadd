-- The leveling guide in the game. The desktop writes the guide (TallowickGuideData) and every character's
-- route, progress and notes (TallowickDesktopSync) beside this file; what the player does here goes into the
-- character's record, where the desktop reads it back.
--
-- The sources run from what decides to what acts: reading steps, the route, a character's journey on it, the
-- quests, the rules that advance the journey, and last the window and the game's events. What one has for the
-- others stands in the add-on's private table `guide`. A source takes by name, at its top, what it needs of
-- those before it; what later ones have it asks `guide` for when the game runs.
local _, guide = ...
local core = TallowickCompanionCore
if not core then return end

function guide.set(words)
    local members = {}
    for word in words:gmatch("%S+") do members[word] = true end
    return members
end

-- Stands for a list that a step lacks.
guide.NONE = {}

function guide.lower(text) return type(text) == "string" and text:lower() or "" end

function guide.isId(value) return type(value) == "number" and value > 0 end

function guide.plural(count) return count == 1 and "" or "s" end

function guide.say(text, ...) print("|cFFD4A853Tallowick Guide:|r " .. text:format(...)) end

function guide.isActive() return core.isModuleActive("guide") end

-- The guide that the desktop wrote; nothing while it has written none.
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
