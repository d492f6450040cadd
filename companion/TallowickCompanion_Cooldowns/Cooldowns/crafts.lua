-- The crafts that can be made only once in hours or days, as data/game/crafts.tsv has them: the clients by
-- their letters, the spell, its English name, the profession, and the cooldown that several of them share.
local _, tracker = ...
local core = TallowickCompanionCore
if not core then return end

local CRAFTS = {
    { "EF", 17187, "Transmute: Arcanite", "Alchemy", "Transmute" },
    { "EAM", 11480, "Transmute: Mithril to Truesilver", "Alchemy", "Transmute" },
    { "EAM", 11479, "Transmute: Iron to Gold", "Alchemy", "Transmute" },
    { "EAFM", 17559, "Transmute: Air to Fire", "Alchemy", "Transmute" },
    { "EAFM", 17560, "Transmute: Fire to Earth", "Alchemy", "Transmute" },
    { "EAFM", 17561, "Transmute: Earth to Water", "Alchemy", "Transmute" },
    { "EAFM", 17562, "Transmute: Water to Air", "Alchemy", "Transmute" },
    { "EAFM", 17563, "Transmute: Undeath to Water", "Alchemy", "Transmute" },
    { "EAFM", 17564, "Transmute: Water to Undeath", "Alchemy", "Transmute" },
    { "EAFM", 17565, "Transmute: Life to Earth", "Alchemy", "Transmute" },
    { "EAFM", 17566, "Transmute: Earth to Life", "Alchemy", "Transmute" },
    { "E", 25146, "Transmute: Elemental Fire", "Alchemy", "Transmute" },
    { "EF", 18560, "Mooncloth", "Tailoring" },
    { "EF", 22430, "Refined Scale of Onyxia", "Alchemy" },
    { "EAF", 19566, "Salt Shaker", "Leatherworking" },
    { "AM", 28566, "Transmute: Primal Air to Fire", "Alchemy", "Transmute" },
    { "AM", 28567, "Transmute: Primal Earth to Water", "Alchemy", "Transmute" },
    { "AM", 28568, "Transmute: Primal Fire to Earth", "Alchemy", "Transmute" },
    { "AM", 28569, "Transmute: Primal Water to Air", "Alchemy", "Transmute" },
    { "AM", 28580, "Transmute: Primal Shadow to Water", "Alchemy", "Transmute" },
    { "AM", 28581, "Transmute: Primal Water to Shadow", "Alchemy", "Transmute" },
    { "AM", 28582, "Transmute: Primal Mana to Fire", "Alchemy", "Transmute" },
    { "AM", 28583, "Transmute: Primal Fire to Mana", "Alchemy", "Transmute" },
    { "AM", 28584, "Transmute: Primal Life to Earth", "Alchemy", "Transmute" },
    { "AM", 28585, "Transmute: Primal Earth to Life", "Alchemy", "Transmute" },
    { "A", 29688, "Transmute: Primal Might", "Alchemy", "Transmute" },
    { "A", 32765, "Transmute: Earthstorm Diamond", "Alchemy", "Transmute" },
    { "A", 32766, "Transmute: Skyfire Diamond", "Alchemy", "Transmute" },
    { "A", 26751, "Primal Mooncloth", "Tailoring" },
    { "A", 31373, "Spellcloth", "Tailoring" },
    { "A", 36686, "Shadowcloth", "Tailoring" },
    { "AM", 28027, "Prismatic Sphere", "Enchanting", "Sphere" },
    { "AM", 28028, "Void Sphere", "Enchanting", "Sphere" },
    { "AM", 47280, "Brilliant Glass", "Jewelcrafting" },
    { "F", 1317279, "Transmute: Legionite", "Alchemy", "Transmute" },
    { "F", 11479, "Transmute: Iron to Gold", "Alchemy" },
    { "F", 11480, "Transmute: Mithril to Truesilver", "Alchemy" },
    { "M", 114780, "Transmute: Living Steel", "Alchemy", "Transmute" },
    { "M", 138646, "Lightning Steel Ingot", "Blacksmithing" },
    { "M", 143255, "Balanced Trillium Ingot", "Blacksmithing" },
    { "M", 125557, "Imperial Silk", "Tailoring" },
    { "M", 143011, "Celestial Cloth", "Tailoring" },
    { "M", 140040, "Magnificence of Leather", "Leatherworking", "Magnificence" },
    { "M", 140041, "Magnificence of Scales", "Leatherworking", "Magnificence" },
    { "M", 142976, "Hardened Magnificent Hide", "Leatherworking" },
    { "M", 139176, "Jard's Peculiar Energy Source", "Engineering" },
    { "M", 112996, "Scroll of Wisdom", "Inscription" },
    { "M", 116499, "Sha Crystal", "Enchanting" },
    { "M", 140050, "Serpent's Heart", "Jewelcrafting" },
    { "M", 131593, "River's Heart", "Jewelcrafting", "Gem research" },
    { "M", 131686, "Primordial Ruby", "Jewelcrafting", "Gem research" },
    { "M", 131688, "Wild Jade", "Jewelcrafting", "Gem research" },
    { "M", 131690, "Vermilion Onyx", "Jewelcrafting", "Gem research" },
    { "M", 131691, "Imperial Amethyst", "Jewelcrafting", "Gem research" },
    { "M", 131695, "Sun's Radiance", "Jewelcrafting", "Gem research" },
    { "M", 53771, "Transmute: Eternal Life to Shadow", "Alchemy", "Transmute" },
    { "M", 53773, "Transmute: Eternal Life to Fire", "Alchemy", "Transmute" },
    { "M", 53774, "Transmute: Eternal Fire to Water", "Alchemy", "Transmute" },
    { "M", 53775, "Transmute: Eternal Fire to Life", "Alchemy", "Transmute" },
    { "M", 53776, "Transmute: Eternal Air to Water", "Alchemy", "Transmute" },
    { "M", 53777, "Transmute: Eternal Air to Earth", "Alchemy", "Transmute" },
    { "M", 53779, "Transmute: Eternal Shadow to Earth", "Alchemy", "Transmute" },
    { "M", 53780, "Transmute: Eternal Shadow to Life", "Alchemy", "Transmute" },
    { "M", 53781, "Transmute: Eternal Earth to Air", "Alchemy", "Transmute" },
    { "M", 53782, "Transmute: Eternal Earth to Shadow", "Alchemy", "Transmute" },
    { "M", 53783, "Transmute: Eternal Water to Air", "Alchemy", "Transmute" },
    { "M", 53784, "Transmute: Eternal Water to Fire", "Alchemy", "Transmute" },
    { "M", 54020, "Transmute: Eternal Might", "Alchemy", "Transmute" },
    { "M", 66658, "Transmute: Ametrine", "Alchemy", "Transmute" },
    { "M", 66659, "Transmute: Cardinal Ruby", "Alchemy", "Transmute" },
    { "M", 66660, "Transmute: King's Amber", "Alchemy", "Transmute" },
    { "M", 66662, "Transmute: Dreadstone", "Alchemy", "Transmute" },
    { "M", 66663, "Transmute: Majestic Zircon", "Alchemy", "Transmute" },
    { "M", 66664, "Transmute: Eye of Zul", "Alchemy", "Transmute" },
    { "M", 78866, "Transmute: Living Elements", "Alchemy", "Transmute" },
    { "M", 80244, "Transmute: Pyrium Bar", "Alchemy", "Transmute" },
    { "M", 73478, "Fire Prism", "Jewelcrafting" },
    { "M", 56005, "Glacial Bag", "Tailoring" },
    { "M", 60893, "Northrend Alchemy Research", "Alchemy" },
    { "M", 61177, "Northrend Inscription Research", "Inscription" },
    { "M", 61288, "Minor Inscription Research", "Inscription" },
    { "M", 75141, "Dream of Skywall", "Tailoring" },
    { "M", 75142, "Dream of Deepholm", "Tailoring" },
    { "M", 75144, "Dream of Hyjal", "Tailoring" },
    { "M", 75145, "Dream of Ragnaros", "Tailoring" },
    { "M", 75146, "Dream of Azshara", "Tailoring" },
    { "M", 86654, "Forged Documents", "Inscription", "Forged documents" },
    { "M", 89244, "Forged Documents", "Inscription", "Forged documents" },
    { "R", 1227926, "Arcanoweave Bolt", "Tailoring" },
    { "R", 1228060, "Sunfire Silk Bolt", "Tailoring" },
    { "R", 1230856, "Wondrous Synergist", "Alchemy" },
    { "R", 1230887, "Transmute: Mote of Wild Magic", "Alchemy", "Transmute" },
    { "R", 1230888, "Transmute: Mote of Pure Void", "Alchemy", "Transmute" },
    { "R", 1230889, "Transmute: Mote of Primal Energy", "Alchemy", "Transmute" },
    { "R", 1230890, "Transmute: Mote of Light", "Alchemy", "Transmute" },
    { "R", 1230891, "Box of Rocks", "Alchemy", "Bouquet" },
    { "R", 1230892, "Bouquet of Herbs", "Alchemy", "Bouquet" },
    { "R", 1230893, "School of Gems", "Alchemy", "Bouquet" },
}

-- The Salt Shaker's cooldown is that of an item.
local ITEMS = { [19566] = 15846 }

local LETTERS = { retail = "R", classic = "M", classic_anniversary = "A", classic_era = "E", forever = "F" }

-- The crafts of this client; one that does not tell its version gets all.
function tracker.pickForClient()
    local version, crafts = core.getClientTocVersion(), {}
    local letter = LETTERS[core.getFlavor()]
    for _, row in ipairs(CRAFTS) do
        local clients, spell, name, profession, group = unpack(row)
        if version == 0 or clients:find(letter, 1, true) then
            crafts[#crafts + 1] = { spell = spell, item = ITEMS[spell], name = name, profession = profession,
                group = group }
        end
    end
    return crafts
end
