-- Writes saved variables like the game does. There are two forms: older clients indent the text and write the
-- numbers of list entries, newer ones do neither.
local saved = {}

local escapes = { ["\\"] = "\\\\", ["\""] = "\\\"", ["\n"] = "\\n", ["\r"] = "\\r", ["\0"] = "\\000" }

-- Returns nil for values that cannot be saved.
local function scalar(value)
    local kind = type(value)
    if kind == "string" then return '"' .. value:gsub('[\\"\n\r%z]', escapes) .. '"' end
    if kind == "boolean" then return tostring(value) end
    if kind ~= "number" or value ~= value or math.abs(value) == math.huge then return nil end
    for digits = 14, 17 do
        local text = ("%." .. digits .. "g"):format(value)
        if tonumber(text) == value then return text end
    end
end

local function writeTable(out, content, path, indent, plain)
    local inner = plain and "" or indent .. "\t"
    local function put(key, value, comment)
        out[#out + 1] = inner .. key
        if type(value) == "table" then
            writeTable(out, value, path .. key, inner, plain)
        else
            out[#out + 1] = scalar(value) or error("cannot be saved: " .. path .. key)
        end
        out[#out + 1] = "," .. comment .. "\r\n"
    end

    out[#out + 1] = "{\r\n"
    local length = 0
    while content[length + 1] ~= nil do length = length + 1 end
    for index = 1, length do put("", content[index], plain and "" or " -- [" .. index .. "]") end
    for key, value in pairs(content) do
        if type(key) ~= "number" then
            put("[" .. scalar(key) .. "] = ", value, "")
        elseif key < 1 or key > length or key % 1 ~= 0 then
            -- For missing entries in a list, the game writes nil, and readers stop there.
            error("a list with holes would be saved: " .. path)
        end
    end
    out[#out + 1] = (plain and "" or indent) .. "}"
end

-- The text of the saved variables file with the globals `names` of `env`.
function saved.write(env, names, plain)
    local out = { "\r\n" }
    for _, name in ipairs(names) do
        local value = rawget(env, name)
        out[#out + 1] = name .. " = "
        if type(value) == "table" then
            writeTable(out, value, name, "", plain)
        else
            out[#out + 1] = value == nil and "nil" or scalar(value)
        end
        out[#out + 1] = "\r\n"
    end
    return table.concat(out)
end

return saved
