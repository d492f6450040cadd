-- Stands in for the game and for the companion's core, so that the guide's rules run in the program. The game
-- has these functions, too, but here they only know what the program was told of a character.
local _, guide = ...
local core = { HISTORY_LIMIT = 100 }
TallowickCompanionCore = core

-- Zones have their English names here.
function GetLocale() return "enUS" end

-- The program notes the time of changes itself.
function time() return 0 end

function core.ask(action, ...)
    if action then return action(...) end
end

function core.textOr(value, default) return type(value) == "string" and value ~= "" and value or default end
function core.numberOr(value, default) return type(value) == "number" and value or default end

function core.ensureTable(holder, key)
    holder[key] = holder[key] or {}
    return holder[key]
end

function core.completedQuestsOf(record) return record.completed end

function core.getPlayerMapCoords() return guide.me and guide.me.zone end
