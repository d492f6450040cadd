-- The rows of a tab-separated table in tools/guide, each with its cells by the names of the columns.
return function(name)
    local columns, rows = nil, {}
    for line in io.lines("tools/guide/" .. name) do
        local cells, row = {}, {}
        for cell in (line .. "\t"):gmatch "([^\t]*)\t" do cells[#cells + 1] = cell end
        for index, column in ipairs(columns or {}) do row[column] = cells[index] or "" end
        if columns then rows[#rows + 1] = row end
        columns = columns or cells
    end
    return rows
end
