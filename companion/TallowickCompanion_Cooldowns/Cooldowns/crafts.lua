-- The crafts that can be made only once in hours or days, from data/game/crafts.tsv.
local _, tracker = ...
local core = TallowickCompanionCore
if not core then return end

-- The Salt Shaker's cooldown is that of an item.
local ITEMS = { [19566] = 15846 }

-- The crafts of this client; one that does not tell its version gets all.
function tracker.pickForClient()
    local letter = core.getClientTocVersion() > 0 and core.getGame().letter or ""
    local crafts = {}
    for _, row in ipairs(core.readTable(tracker["crafts.tsv"])) do
        if row.games:find(letter, 1, true) then
            local spell = tonumber(row.spellId)
            crafts[#crafts + 1] = { spell = spell, item = ITEMS[spell], name = row.name,
                profession = row.profession, group = row.shared ~= "" and row.shared or nil }
        end
    end
    return crafts
end
