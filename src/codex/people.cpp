#include "people.h"

#include <algorithm>
#include <utility>

#include "news.h"
#include "sightings.h"
#include "text.h"

namespace tallowick {
namespace {

using Names = std::vector<std::string>;

// The characters' names as other players write them, from keys such as "<realm> - <name>". In WoW Forever
// they have two names.
Names names_in(const std::vector<std::string_view>& keys) {
    constexpr std::string_view between = " - ";
    Names names;
    for (const auto key : keys) {
        const auto end = key.find(between);
        const auto name = end == key.npos ? "" : trim(key.substr(end + between.size()));
        if (name.empty()) continue;
        names.emplace_back(name);
        names.emplace_back(name.substr(0, name.find(' ')));
    }
    std::ranges::sort(names, std::greater(), &std::string::size);
    return names;
}

// All characters of a flavor that are in the ledger.
Names known_names(const CodexSyncLedger& ledger, const std::string& flavor) {
    std::vector<std::string_view> keys;
    const auto characters = ledger.characterTimes.find(flavor);
    if (characters == ledger.characterTimes.end()) return {};
    for (const auto& [key, time] : characters->second) keys.push_back(key);
    return names_in(keys);
}

// Whether this byte starts a Latin or Cyrillic letter. Asian letters may come directly before or after a
// name.
bool begins_letter(char c) {
    const auto byte = static_cast<unsigned char>(c);
    return is_ascii_letter_or_digit(c) || (byte >= 0xC3 && byte < 0xE0);
}

bool follows_letter(std::string_view text, std::size_t at) {
    if (at == 0) return false;
    do --at;
    while (at > 0 && (static_cast<unsigned char>(text[at]) & 0xC0) == 0x80);
    return begins_letter(text[at]);
}

bool is_cyrillic(std::string_view name) { return name.front() == '\xD0' || name.front() == '\xD1'; }

// In Russian, the end of a name changes with its role in the sentence: "Джайна, Джайну, Джайной", "Тралл,
// Тралла, Траллом".
bool is_ending(std::string_view letters) {
    constexpr std::string_view endings[] = {
        "", "а", "я", "й", "ь", "ы", "и", "е", "у", "ю", "ой", "ою", "ей", "ею", "ом", "ем"};
    return std::ranges::find(endings, letters) != std::end(endings);
}

// The name without its last letter, which may change. Very short names keep it, because the rest would also
// match other words.
std::string_view stem_of(std::string_view name) {
    constexpr std::size_t letter = 2;
    const bool changes =
        is_cyrillic(name) && name.size() > 2 * letter && is_ending(name.substr(name.size() - letter));
    return changes ? name.substr(0, name.size() - letter) : name;
}

// If a name with this stem begins here, returns its end. Returns the same place if it is only a part of
// another word. Asian texts have no blanks between words.
std::size_t end_of_name(std::string_view text, std::size_t at, std::string_view stem) {
    const auto behind = at + stem.size();
    if (static_cast<unsigned char>(stem.front()) >= 0xE0) return behind;
    if (follows_letter(text, at)) return at;
    auto end = behind;
    while (end < text.size() && begins_letter(text[end])) end += is_ascii_letter_or_digit(text[end]) ? 1 : 2;
    const bool isName = is_cyrillic(stem) ? is_ending(text.substr(behind, end - behind)) : end == behind;
    return isName ? end : at;
}

void replace_name(std::string& text, std::string_view name) {
    constexpr std::string_view placeholder = "<name>";
    const auto stem = stem_of(name);
    for (auto at = text.find(stem); at != text.npos; at = text.find(stem, at)) {
        const auto end = end_of_name(text, at, stem);
        if (end > at) text.replace(at, end - at, placeholder);
        at += end > at ? placeholder.size() : stem.size();
    }
}

void replace_names(OutgoingIngestQuest& quest, const Names& names) {
    for (auto* text : {&quest.objectives, &quest.description}) {
        for (const auto& name : *text ? names : Names()) replace_name(**text, name);
    }
}

// Whether a subtitle names an owner, such as "Thrall's Pet". Newer companions know these texts in every
// language and leave them out themselves.
bool names_owner(std::string_view subtitle) {
    constexpr std::string_view belongings[] = {"Pet",
        "Guardian",
        "Minion",
        "Companion",
        "Totem",
        "Creation",
        "Construct",
        "Runeblade",
        "Opponent",
        "Vehicle",
        "Mount",
        "Lightwell",
        "Gateway",
        "Statue",
        "Spirit",
        "Squire",
        "War Banner"};
    return std::ranges::any_of(belongings,
        [&](std::string_view belonging) { return subtitle.ends_with("'s " + std::string(belonging)); });
}

// Older companions recorded everything on which the player cast a spell as an object. A real object with this
// name also has a record with its number.
void leave_out_targets(SpooledFlavorBatch& batch, bool haveTwoNames) {
    std::set<std::string_view> opened;
    for (const auto& [key, object] : batch.objects) {
        if (!is_known_by_name(object.id)) opened.insert(object.name);
    }
    std::erase_if(batch.objects, [&](const auto& entry) {
        const OutgoingIngestObject& object = entry.second;
        const auto words = split_words(object.name).size();
        const bool mayBePerson = words == 1 || (words == 2 && haveTwoNames);
        return is_known_by_name(object.id) && mayBePerson && object.openDelta == 0 &&
               !opened.contains(object.name);
    });
}

void leave_out_people(SpooledFlavorBatch& batch, const std::string& flavor) {
    constexpr std::int64_t imageOfMage = 31216;  // contains the mage's own name
    std::erase_if(batch.npcs, [&](const auto& entry) { return entry.second.id == imageOfMage; });
    for (auto& [key, npc] : batch.npcs) {
        if (names_owner(npc.subName.value_or(""))) npc.subName.reset();
    }
    leave_out_targets(batch, flavor == "forever");
}

// Lines in brackets describe this single item, for example who made it.
void leave_out_makers(OutgoingArmoryCharacter& character) {
    for (auto& item : character.equipment) {
        const auto lines = read_json<std::vector<std::string>>(write_json(item.tooltipLines));
        std::vector<std::string_view> kept;
        std::ranges::copy_if(lines, std::back_inserter(kept), [](const std::string& line) {
            return !line.starts_with('<') || !line.ends_with('>');
        });
        if (kept.size() < lines.size()) item.tooltipLines = TextList(kept);
    }
}

}  // namespace

void leave_out_readers(const LuaTable& database, std::vector<OutgoingIngestQuest>& quests) {
    const auto& codex = database.table("codex");
    const auto since = codex.number("textsSince");
    std::vector<std::string_view> keys;
    for (const auto& character : database.table("characters")) keys.push_back(character.key());
    const auto names = names_in(keys);
    std::set<std::int64_t> older;
    for (const auto& entry : codex.table("quests")) {
        if (!since || static_cast<double>(change_time(entry.table())) < *since) older.insert(entry_id(entry));
    }
    for (auto& quest : quests) {
        if (older.contains(quest.id)) replace_names(quest, names);
    }
}

void mend_older_spool(CodexLocalSpool& spool, const CodexSyncLedger& ledger) {
    if (std::exchange(spool.isWithoutReaders, true)) return;
    for (auto* batches : {&spool.sent, &spool.flavors}) {
        for (auto& [flavor, batch] : *batches) {
            const auto names = known_names(ledger, flavor);
            for (auto& [key, quest] : batch.quests) replace_names(quest, names);
            leave_out_people(batch, flavor);
        }
    }
}

void leave_out_people(CodexLocalSpool& spool) {
    for (auto& [flavor, batch] : spool.flavors) leave_out_people(batch, flavor);
    for (auto& [flavor, characters] : spool.armoryByFlavor) {
        for (auto& [key, character] : characters) leave_out_makers(character);
    }
}

}  // namespace tallowick
