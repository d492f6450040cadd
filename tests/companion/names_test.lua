-- The linter knows the names of the game. This knows those that the guide's sources give each other, in the
-- game and in the program.
local files = require "files"

local function readSources(folder, names)
    local sources = {}
    for _, name in ipairs(names) do sources[name] = assert(files.read(folder .. name)) end
    return sources
end

local function words(text)
    local list = {}
    for word in text:gmatch "%S+" do list[#list + 1] = word end
    return list
end

-- Adds the names that a source gives others: members of the private table, and functions of journeys.
local function addGiven(given, text)
    for line in text:gmatch "[^\n]+" do
        local assigned = line:match "^(.-)%s=%s" or ""
        for name in assigned:gmatch "guide%.([%w_]+)" do given[name] = true end
        for name in line:gmatch "function [%w_.]*[.:]([%w_]+)" do given[name] = true end
        for name in line:gmatch "^Journey%.([%w_]+) =" do given[name] = true end
    end
end

local USES = { "[^%w_.]guide%.([%w_]+)", "[^%w_.]self:([%w_]+)", "[^%w_.]journey:([%w_]+)" }

local function findMissing(given, sources)
    local missing = {}
    for source, text in pairs(sources) do
        for _, pattern in ipairs(USES) do
            for name in text:gmatch(pattern) do
                if not given[name] then missing[#missing + 1] = source .. ": " .. name end
            end
        end
    end
    table.sort(missing)
    return table.concat(missing, ", ")
end

test("the sources of the guide only use names that one of them has", function()
    local folder = "companion/TallowickCompanion_Guide/Guide/"
    local sources = readSources(folder, words(files.read(folder .. "order.txt")))
    local answers = readSources("src/guide/rules/", words "game.lua follower.lua answers.lua new_steps.lua")
    local given = {}
    for _, text in pairs(sources) do addGiven(given, text) end
    same("", findMissing(given, sources))
    for _, text in pairs(answers) do addGiven(given, text) end
    same("", findMissing(given, answers))
end)
