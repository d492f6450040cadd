-- Reads and writes whole files. read() returns nil if there is no such file.
local files = {}

function files.read(path)
    local file = io.open(path, "rb")
    if not file then return nil end
    local text = file:read "*a"
    file:close()
    return text
end

function files.write(path, text)
    local file = assert(io.open(path, "wb"))
    file:write(text)
    file:close()
end

return files
