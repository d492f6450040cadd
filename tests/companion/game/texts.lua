-- The game's own texts, as clients of four languages have them.
local order = { enUS = 1, deDE = 2, koKR = 3, ruRU = 4 }
local texts = {
    UNKNOWNOBJECT = { "Unknown", "Unbekannt", "무엇인가", "Неизвестно" },
    RETRIEVING_ITEM_INFO = { "Retrieving item information", "Frage Gegenstandsinformationen ab",
        "아이템 정보 검색", "Получение сведений о предмете" },
    RETRIEVING_DATA = { "Retrieving data", "Rufe Daten ab", "데이터 전송 중", "Получение данных" },
    ERR_NEWTAXIPATH = { "New flight path discovered!", "Neuer Flugpunkt entdeckt!",
        "새로운 비행 경로를 발견했습니다!", "Открыт новый маршрут!" },
    CORPSE_TOOLTIP = { "Corpse of %s", "Leichnam von %s", "%s의 시체", "Труп |3-1(%s)" },
    UNITNAME_TITLE_PET = { "%s's Pet", "Begleiter von %s", "%s의 소환수", "Питомец |3-1(%s)" },
    UNITNAME_TITLE_COMPANION = { "%s's Companion", "Gefährte von %s", "%s의 애완동물", "Спутник |3-1(%s)" },
    UNITNAME_SUMMON_TITLE4 = { "%s's Totem", "Totem von %s", "%s의 토템", "Тотем |3-1(%s)" },
    UNITNAME_SUMMON_TITLE35 = { "%s's Assistant", "Assistent von %s", "%s의 조수", "Помощник |3-1(%s)" },
    UNITNAME_SUMMON_TITLE27 = { "%s", "%s", "%s", "%s" },
    ITEM_CREATED_BY = { "|cff00ff00<Made by %s>|r", "|cff00ff00<Hergestellt von %s>|r",
        "|cff00ff00<제작자: %s>|r", "|cff00ff00<Изготовитель: %s>|r" },
    ITEM_COOLDOWN_TIME = { "Cooldown remaining: %s", "Verbleibende Abklingzeit: %s", "재사용 대기시간: %s",
        "Времени до восстановления: %s" },
    ITEM_SPELL_KNOWN = { "Already known", "Bereits bekannt", "이미 배움", "Уже известно" },
    TOOLTIP_UNIT_LEVEL = { "Level %s", "Stufe %s", "%s 레벨", "%s-й уровень" },
    ENCHANTED_TOOLTIP_LINE = { "Enchanted: %s", "Verzaubert: %s", "마법부여: %s", "Чары: %s" },
    ARMOR_TEMPLATE = { "%s Armor", "%s Rüstung", "방어도 %s", "Броня: %s" },
    DPS_TEMPLATE = { "(%s damage per second)", "(%s Schaden pro Sekunde)", "(초당 공격력 %s)",
        "(%s ед. урона в секунду)" },
    ITEM_MOD_STAMINA = { "%c%s Stamina", "%c%s Ausdauer", "체력 %c%s", "%c%s к выносливости" },
    ITEM_MOD_STAMINA_SHORT = { "Stamina", "Ausdauer", "체력", "к выносливости" },
    ITEM_MOD_INTELLECT = { "%c%s Intellect", "%c%s Intelligenz", "지능 %c%s", "%c%s к интеллекту" },
    ITEM_MOD_HASTE_RATING_SHORT = { "Haste", "Tempo", "가속", "к скорости" },
    ITEM_MOD_CRIT_RATING_SHORT = { "Critical Strike", "Kritischer Trefferwert", "치명타 및 극대화",
        "к критическому удару" },
    ITEM_MOD_HIT_SPELL_RATING = { "Improves spell hit by %s.", "Erhöht den Zaubertrefferwert um %s.",
        "주문 적중이 %s만큼 증가합니다.", "Меткость заклинаний +%s." },
    EMPTY_SOCKET_RED = { "Red Socket", "Roter Sockel", "붉은색 보석 홈", "красное гнездо" },
    ITEM_MOD_SPELL_POWER = { "Increases spell power by %s.", "Erhöht die Zaubermacht um %s.",
        "주문력이 %s만큼 증가합니다.", "Повышает силу заклинаний на %s." },
    ITEM_SPELL_TRIGGER_ONEQUIP = { "Equip:", "Anlegen:", "착용 효과:", "Если на персонаже:" },
    MANA_COST = { "%s Mana", "%s Mana", "마나 %s", "%s ед. маны" },
    RAGE_COST = { "%s Rage", "%s Wut", "분노 %s", "%s ед. ярости" },
    SPELL_RANGE = { "%s yd range", "%s Meter Reichweite", "유효 거리 %s미터",
        "Дальность действия: %s м" },
    SPELL_CAST_TIME_SEC = { "%.2g sec cast", "Wirken in %.2g Sek.", "시전 시간 %.2g초",
        "Применение: %.2g сек." },
    SPELL_CAST_TIME_INSTANT = { "Instant", "Spontan", "즉시 시전", "Мгновенное действие" },
    SPELL_RECAST_TIME_HOURS = { "%.2g hour cooldown", "%.2g |4Stunde:Stunden; Abklingzeit",
        "재사용 대기시간 %.2g시간", "Восстановление: %.2g ч." },
}

return function(game)
    local own = { GetLocale = function() return game.locale end }
    for name, translations in pairs(texts) do own[name] = translations[order[game.locale]] end
    return own
end
