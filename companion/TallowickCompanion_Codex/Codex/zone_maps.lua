-- Records the maps of the zones with their pictures.
local _, collector = ...
local core = TallowickCompanionCore
local ask, textOr, numberOr = core.ask, core.textOr, core.numberOr
local min = math.min
local amount, find, store = collector.amount, collector.find, collector.store

function collector.scanCurrentZoneMapArt()
    if not C_Map or not C_Map.GetMapArtLayers or not C_Map.GetMapArtLayerTextures then return end
    local id = numberOr(ask(C_Map.GetBestMapForUnit, "player"), 0)
    if id <= 0 then return end
    local info = ask(C_Map.GetMapInfo, id)
    local zone = textOr(info and info.name) or textOr(ask(GetRealZoneText))
    -- The desktop uses these names to recognise the zones in all records. They are different in each
    -- language.
    local known = find("zoneMaps", id)
    if known and known.zone == zone and type(known.tiles) == "table" and known.tiles[1] then return end
    local layers, textures = ask(C_Map.GetMapArtLayers, id), ask(C_Map.GetMapArtLayerTextures, id, 1)
    local layer = layers and layers[1]
    if not zone or not layer or not textures or #textures == 0 then return end

    local tiles = {}
    for index = 1, min(64, #textures) do tiles[index] = amount(textures[index], 0) end
    store("zoneMaps", id, {
        id = id, zone = zone, lw = amount(layer.layerWidth, 1002), lh = amount(layer.layerHeight, 668),
        tw = amount(layer.tileWidth, 256), th = amount(layer.tileHeight, 256), tiles = tiles,
    })
end
