#include "people.h"

#include <algorithm>

#include "sightings.h"
#include "text.h"

namespace tallowick {
namespace {

using Names = std::vector<std::string>;

// The characters of a flavor as others address them; in WoW Forever they have two names.
Names own_names(const CodexSyncLedger& ledger, const std::string& flavor) {
    constexpr std::string_view between = " - ";
    Names names;
    const auto characters = ledger.characterTimes.find(flavor);
    if (characters == ledger.characterTimes.end()) return names;
    for (const auto& [key, time] : characters->second) {
        const auto end = key.find(between);
        const auto name = end == key.npos ? "" : trim(std::string_view(key).substr(end + between.size()));
        if (name.empty()) continue;
        names.emplace_back(name);
        names.emplace_back(name.substr(0, name.find(' ')));
    }
    std::ranges::sort(names, std::greater(), &std::string::size);
    return names;
}

bool is_letter(char c) { return is_ascii_letter_or_digit(c) || static_cast<unsigned char>(c) >= 0x80; }

bool is_cyrillic(std::string_view name) { return name.front() == '\xD0' || name.front() == '\xD1'; }

// How Cyrillic names bend: "Джайна, Джайну, Джайной", "Тралл, Тралла, Траллом".
bool is_ending(std::string_view letters) {
    constexpr std::string_view endings[] = {
        "", "а", "я", "й", "ь", "ы", "и", "е", "у", "ю", "ой", "ою", "ей", "ею", "ом", "ем"};
    return std::ranges::find(endings, letters) != std::end(endings);
}

// A name without the letter that changes; the shortest names would be too common without it.
std::string_view stem_of(std::string_view name) {
    constexpr std::size_t letter = 2;
    const bool changes =
        is_cyrillic(name) && name.size() > 2 * letter && is_ending(name.substr(name.size() - letter));
    return changes ? name.substr(0, name.size() - letter) : name;
}

// Where a name ends whose stem begins there; the same place when it is only a part of another word. Asian
// texts have no blanks between their words.
std::size_t end_of_name(std::string_view text, std::size_t at, std::string_view stem) {
    const auto behind = at + stem.size();
    if (static_cast<unsigned char>(stem.front()) >= 0xE0) return behind;
    if (at > 0 && is_letter(text[at - 1])) return at;
    auto end = behind;
    while (end < text.size() && is_letter(text[end])) ++end;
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

void replace_names(std::optional<std::string>& text, const Names& names) {
    if (!text) return;
    for (const auto& name : names) replace_name(*text, name);
}

// "Thrall's Pet": the companion itself knows these texts in every language, and leaves them out.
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

// Older companions took whatever the player cast a spell on for an object. Where something of that name was
// really opened, there is a record with its number, too.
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

void leave_out_people(SpooledFlavorBatch& batch, const std::string& flavor, const Names& ownNames) {
    for (auto& [key, quest] : batch.quests) {
        replace_names(quest.objectives, ownNames);
        replace_names(quest.description, ownNames);
    }
    constexpr std::int64_t imageOfMage = 31216;  // has the mage's own name
    std::erase_if(batch.npcs, [&](const auto& entry) { return entry.second.id == imageOfMage; });
    for (auto& [key, npc] : batch.npcs) {
        if (names_owner(npc.subName.value_or(""))) npc.subName.reset();
    }
    leave_out_targets(batch, flavor == "forever");
}

// Lines in brackets are about this one piece: who has made it or given it away.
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

void leave_out_people(CodexLocalSpool& spool, const CodexSyncLedger& ledger) {
    for (auto* batches : {&spool.sent, &spool.flavors}) {
        for (auto& [flavor, batch] : *batches) leave_out_people(batch, flavor, own_names(ledger, flavor));
    }
    for (auto& [flavor, characters] : spool.armoryByFlavor) {
        for (auto& [key, character] : characters) leave_out_makers(character);
    }
}

}  // namespace tallowick
