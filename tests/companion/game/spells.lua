-- Spells and the player's book. world.spells[id] = { name, rank, icon, tooltip }; world.spellBook lists
-- ids, and { flyout = id } for a button that opens several spells. A name finds only what the player knows.
return function(game, world)
    local function find(spell)
        if world.spells[spell] then return spell, world.spells[spell] end
        for _, id in ipairs(world.spellBook) do
            if world.spells[id] and world.spells[id].name == spell then return id, world.spells[id] end
        end
    end
    local function isKnown(id)
        for _, known in ipairs(world.spellBook) do
            if known == id then return true end
        end
        return false
    end
    local function cooldown(id)
        local found = world.spellCooldowns[id] or {}
        return found.start or 0, found.duration or 0, 1
    end

    local function subtext(spell) return (select(2, find(spell)) or {}).rank end
    return {
        C_Spell = {
            GetSpellInfo = function(spell)
                local id, found = find(spell)
                return found and { name = found.name, iconID = found.icon, spellID = id }
            end,
            GetSpellName = function(spell) return (select(2, find(spell)) or {}).name end,
            GetSpellSubtext = subtext,
            GetSpellCooldown = function(id)
                local start, duration = cooldown(id)
                local function tell(value)
                    return game:tell(value)
                end
                return { startTime = tell(start), duration = tell(duration), isEnabled = tell(true) }
            end,
        },
        C_DateAndTime = {
            GetSecondsUntilDailyReset = function() return (world.dailyReset - game.uptime) % 86400 end,
        },
        C_SpellBook = {
            IsSpellKnown = isKnown,
            IsSpellInSpellBook = isKnown,
            GetNumSpellBookSkillLines = function() return 1 end,
            GetSpellBookSkillLineInfo = function()
                return { itemIndexOffset = 0, numSpellBookItems = #world.spellBook }
            end,
            GetSpellBookItemInfo = function(slot)
                local id = world.spellBook[slot]
                if type(id) == "table" then return { actionID = id.flyout } end
                return { spellID = id, subName = world.spells[id].rank, name = world.spells[id].name }
            end,
        },
        GetSpellInfo = function(spell)
            local id, found = find(spell)
            if found then return found.name, nil, found.icon, 0, 0, 0, id end
        end,
        GetSpellTexture = function(spell) return (select(2, find(spell)) or {}).icon end,
        GetSpellSubtext = subtext,
        GetSpellCooldown = cooldown,
        GetNumSpellTabs = function() return 1 end,
        GetSpellTabInfo = function() return "General", 136830, 0, #world.spellBook end,
        GetSpellBookItemInfo = function(slot)
            local id = world.spellBook[slot]
            if type(id) == "table" then return "FLYOUT", id.flyout end
            return "SPELL", id
        end,
    }
end
