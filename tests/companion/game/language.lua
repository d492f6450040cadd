-- The version of Lua that add-ons can use: without files, processes and `require`, but with the game's own
-- additions.
local kept = { "assert", "error", "getmetatable", "ipairs", "loadstring", "next", "pairs", "rawequal",
    "rawget", "rawset", "select", "setmetatable", "tonumber", "tostring", "unpack", "collectgarbage" }

local function copy(library)
    local new = {}
    for name, value in pairs(library) do new[name] = value end
    return new
end

return function(game, _, client)
    local env = { math = copy(math), string = copy(string), table = copy(table), coroutine = copy(coroutine) }
    for _, name in ipairs(kept) do env[name] = _G[name] end
    if not client.atan2 then env.math.atan2 = nil end

    -- A protected call may catch errors from the game. If it catches an error of the add-on itself, that
    -- counts as a fault.
    local function finish(ok, ...)
        if ok then return true, ... end
        local problem = ...
        if type(problem) == "table" and problem.game then return false, problem.game end
        game.faults[#game.faults + 1] = tostring(problem)
        return false, problem
    end
    function env.pcall(action, ...) return finish(pcall(action, ...)) end
    function env.xpcall(action, handler, ...)
        local arguments, count = { ... }, select("#", ...)
        return finish(xpcall(function() return action(unpack(arguments, 1, count)) end, handler))
    end
    function env.securecall(action, ...) return select(2, env.pcall(action, ...)) end

    -- The type of a hidden value can still be read.
    function env.type(value) return game:isSecret(value) and game.secrets[value] or type(value) end
    function env.issecretvalue(value) return game:isSecret(value) end
    function env.canaccessvalue(value) return not game:isSecret(value) end
    function env.issecrettable() return false end

    -- An error in a coroutine ends it without a message.
    function env.coroutine.resume(thread, ...)
        local results = { coroutine.resume(thread, ...) }
        if not results[1] then game.faults[#game.faults + 1] = tostring(results[2]) end
        return unpack(results)
    end

    function env.time() return game:time() end
    function env.date(format, at) return os.date(format, at or game:time()) end
    function env.GetTime() return game.uptime end
    function env.debugprofilestop() return game.uptime * 1000 end

    function env.wipe(content)
        for key in pairs(content) do content[key] = nil end
        return content
    end
    function env.strtrim(text) return (text:match("^%s*(.-)%s*$")) end
    function env.strsplit(separators, text, limit)
        local pieces, from = {}, 1
        while not limit or #pieces < limit - 1 do
            local at = text:find("[" .. separators:gsub("%W", "%%%0") .. "]", from)
            if not at then break end
            pieces[#pieces + 1] = text:sub(from, at - 1)
            from = at + 1
        end
        pieces[#pieces + 1] = text:sub(from)
        return unpack(pieces)
    end
    env.table.wipe = env.wipe
    env.tinsert, env.tremove, env.sort = table.insert, table.remove, table.sort
    env.floor, env.ceil, env.min, env.max, env.abs = math.floor, math.ceil, math.min, math.max, math.abs
    env.strlower, env.strupper, env.strlen, env.strsub = string.lower, string.upper, string.len, string.sub
    env.strfind, env.strmatch, env.gsub, env.format = string.find, string.match, string.gsub, string.format

    function env.print(...)
        local words = {}
        for index = 1, select("#", ...) do words[index] = tostring((select(index, ...))) end
        game.printed[#game.printed + 1] = table.concat(words, " ")
    end
    env.DEFAULT_CHAT_FRAME = { AddMessage = function(_, text) env.print(text) end }
    env.SlashCmdList = {}
    return env
end
