-- Runs the tests of the add-on: lua5.1 tests/companion/run.lua [part of a file's or test's name]
-- A test file calls test("what it shows", function() ... end) and compares with same(expected, actual).
local folder = arg[0]:match("^(.*/)") or "./"
package.path = folder .. "?.lua;" .. package.path
local Game = require "game"

local filter = arg[1] or ""
local passed, failed = 0, 0
local file

function test(name, story)
    if not (file .. " " .. name):find(filter, 1, true) then return end
    local ok, problem = xpcall(story, function(problem)
        if type(problem) == "table" then problem = problem.game or tostring(problem) end
        return debug.traceback(problem, 2)
    end)
    local unhidden, hidden = pcall(Game.endTest)
    if ok and unhidden then
        passed = passed + 1
    else
        failed = failed + 1
        print(("FAILED %s: %s\n%s\n"):format(file, name, not ok and problem or hidden))
    end
end

local function show(value, depth)
    if type(value) == "string" then return ("%q"):format(value) end
    if type(value) ~= "table" then return tostring(value) end
    if (depth or 0) > 4 then return "{...}" end
    local keys, pieces = {}, {}
    for key in pairs(value) do keys[#keys + 1] = key end
    table.sort(keys, function(a, b) return tostring(a) < tostring(b) end)
    for index, key in ipairs(keys) do
        pieces[index] = tostring(key) .. " = " .. show(value[key], (depth or 0) + 1)
    end
    return "{ " .. table.concat(pieces, ", ") .. " }"
end

-- Compares two values by their content. If they differ, the message shows both.
function same(expected, actual, about)
    local one, other = show(expected), show(actual)
    if one ~= other then
        error(("%sexpected %s\n     got %s"):format(about and about .. ": " or "", one, other), 2)
    end
end

-- The fields of a record whose names are in `names`, to compare with same().
function pick(record, names)
    local fields = {}
    for name in names:gmatch("%S+") do fields[name] = record[name] end
    return fields
end

local listing = assert(io.popen("ls '" .. folder .. "'"))
for name in listing:lines() do
    if name:match("_test%.lua$") then
        file = name
        dofile(folder .. name)
    end
end
listing:close()
print(("%d passed, %d failed"):format(passed, failed))
os.exit(failed == 0 and 0 or 1)
