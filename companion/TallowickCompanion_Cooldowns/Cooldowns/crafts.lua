-- Crafts with a cooldown of hours or days, from data/game/crafts.tsv.
local _, tracker = ...
local core = TallowickCompanionCore
if not core then return end

-- The cooldown of the Salt Shaker belongs to the item, not to a spell.
local ITEMS = { [19566] = 15846 }

-- The crafts of this client. If the client's version is not known, all crafts are used.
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
