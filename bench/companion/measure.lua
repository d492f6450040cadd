-- Prints what an action costs in a game: its time, the functions that it calls and the memory that it
-- takes.
return function(game, name, action)
    local start = os.clock()
    action()
    local milliseconds = (os.clock() - start) * 1000
    local calls, bytes = game:cost(action)
    print(("%-44s %7.2f ms %6d calls %7.1f KB"):format(name, milliseconds, calls, bytes / 1024))
end
