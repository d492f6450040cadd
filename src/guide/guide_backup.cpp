/*
 * Writes all characters of the guide to JSON and merges such a text into the present state.
 * Reading and restoring are separate: read_guide_backup checks the frame and hands on the raw
 * list, then restore_guide_backup finds a client and a known character for each entry and changes
 * the state. Inside an entry, a field that is missing or of the wrong type does not stop the
 * import. A character that is found again keeps its id and gets the marks and notes; otherwise one
 * is appended. The histories are written but not read back.
 */
#include "guide_backup.h"

#include <algorithm>

#include "failure.h"
#include "guide_characters.h"
#include "guide_steps.h"
#include "playable.h"
#include "route.h"
#include "step_progress.h"

namespace tallowick {
namespace {

// Written to each backup and compared on reading, so raising it makes read_guide_backup refuse the
// texts made before.
constexpr std::uint64_t backupVersion = 1;

// The backup's fields in ascending order of their keys, and the fields that it leaves out.
struct BackupSettings {
    std::string class_, race, spec, start;
};
constexpr auto describe(Type<BackupSettings>) {
    return record(field<&BackupSettings::class_>,
        field<&BackupSettings::race>,
        field<&BackupSettings::spec>,
        field<&BackupSettings::start>);
}

struct BackupCharacter {
    std::optional<std::string> charKey;
    std::optional<Flavor> flavor;
    std::vector<ProgressSnapshot> history;
    std::string id, name;
    StepStatuses progress;
    std::optional<std::string> realm;
    std::vector<ProgressSnapshot> redoHistory;
    std::optional<BackupSettings> settings;
    StepNotes stepNotes;
};
constexpr auto describe(Type<BackupCharacter>) {
    return record(field<&BackupCharacter::charKey>(left_out),
        field<&BackupCharacter::flavor>(left_out),
        field<&BackupCharacter::history>,
        field<&BackupCharacter::id>,
        field<&BackupCharacter::name>,
        field<&BackupCharacter::progress>,
        field<&BackupCharacter::realm>(left_out),
        field<&BackupCharacter::redoHistory>,
        field<&BackupCharacter::settings>,
        field<&BackupCharacter::stepNotes>);
}

struct GuideBackup {
    std::vector<BackupCharacter> characters;
    std::string guideId{officialGuide};
    std::optional<std::string> lastCharacterId;
    std::uint64_t version = backupVersion;
};
constexpr auto describe(Type<GuideBackup>) {
    return record(field<&GuideBackup::characters>,
        field<&GuideBackup::guideId>,
        field<&GuideBackup::lastCharacterId>,
        field<&GuideBackup::version>);
}

// All statuses as they were before each change, the newest last.
std::vector<ProgressSnapshot> whole_history(
    GuideCharacterRecord replayed, bool (&step)(GuideCharacterRecord&)) {
    // replayed is a copy, so stepping it to the end leaves the caller's character as it is.
    std::vector<ProgressSnapshot> snapshots;
    while (step(replayed)) snapshots.emplace_back(replayed.progress);
    // Undoing from C over B to A collects B, A; turned round, the list is A, B. Redoing from A
    // collects B, C and gives C, B, so the next redo stands last.
    std::ranges::reverse(snapshots);
    return snapshots;
}

std::optional<BackupSettings> backup_settings(const std::optional<GuideRouteSettings>& settings) {
    // A spec alone does not make a route: settings with nothing else are stored as none.
    if (!settings || (settings->race.empty() && settings->class_.empty() && settings->start.empty()))
        return std::nullopt;
    const auto spec = normalize_spec_key(settings->class_, settings->spec);
    return BackupSettings{settings->class_, settings->race, std::string(spec), settings->start};
}

// The name, with a number at its end if another character of the client already has it.
std::string free_name(
    const GuidePersistedState& state, std::string_view name, const std::optional<std::string>& clientId) {
    constexpr std::size_t longest = 48;
    const auto taken = [&](const std::string& candidate) {
        return std::ranges::any_of(state.characters, [&](const auto& it) {
            // Two clients only count as different if both are known. A character without a client
            // blocks its name on every client.
            const bool playsElsewhere = clientId && it.clientId && it.clientId != clientId;
            return !playsElsewhere && equal_ignoring_case(it.name, candidate);
        });
    };
    std::string candidate(name);
    for (int number = 1; taken(candidate); ++number) {
        const auto suffix = " (imported " + std::to_string(number) + ")";
        // The original name is shortened anew each time, so suffixes do not pile up. " (imported
        // 1)" has 13 characters, which leaves 35 of the name within the 48; from number 10 on it
        // is 34.
        candidate = std::string(first_characters(name, longest - suffix.size())) + suffix;
    }
    return candidate;
}

std::optional<GuideRouteSettings> read_settings(const JsonValue& settings) {
    if (!settings.object() && !settings.list()) return std::nullopt;
    try {
        return read_json<GuideRouteSettings>(settings);
    } catch (const JsonError&) {
        // Settings that cannot be read leave the character without a route, while its marks and
        // notes are still restored.
        return std::nullopt;
    }
}

template <class Take>
void for_each_text(const JsonValue& character, std::string_view key, Take take) {
    const auto* member = character.find(key);
    if (!member || !member->object()) return;
    for (const auto& [name, value] : *member->object()) {
        // Values that are not text are passed over, and the members after them are still taken.
        if (value.text()) take(name, *value.text());
    }
}

std::string text_in(const JsonValue& saved, std::string_view key) {
    const auto* given = saved.find(key);
    // Missing, blank and non-text values all become an empty string, so callers have one case to
    // test.
    return given && given->text() ? std::string(trim(*given->text())) : std::string();
}

// The client on which a restored character plays: the selected one, unless the backup names another game.
std::optional<WowClient> find_client(
    const JsonValue& saved, const std::optional<WowClient>& selected, const std::vector<WowClient>& clients) {
    const auto flavor = text_in(saved, "flavor");
    if (flavor.empty() || (selected && text_of(selected->flavor) == flavor)) return selected;
    // The selected client was preferred above, so this search only decides when it has another
    // flavor or none is selected. If no client fits, the character is restored without one.
    const auto own = std::ranges::find(clients, flavor, [](const auto& it) { return text_of(it.flavor); });
    return own == clients.end() ? std::nullopt : std::optional(*own);
}

// Backups of the first version only have the name, which several characters may share.
GuideCharacterRecord* find_known(
    GuidePersistedState& state, const JsonValue& saved, const std::optional<WowClient>& client) {
    const auto name = text_in(saved, "name"), charKey = text_in(saved, "charKey");
    const auto isIt = [&](const GuideCharacterRecord& it) {
        // Only characters with a key, on the client in question, can be known. Without a client
        // nothing matches.
        const bool playsHere = it.charKey && client && it.clientId == client->id;
        return playsHere && (charKey.empty() ? equal_ignoring_case(it.name, name) : it.charKey == charKey);
    };
    // Two characters that share the name both match, and nothing tells which is meant, so the
    // entry is then added as a new character.
    if (std::ranges::count_if(state.characters, isIt) != 1) return nullptr;
    return &*std::ranges::find_if(state.characters, isIt);
}

GuideCharacterRecord& add_restored(
    GuidePersistedState& state, const JsonValue& saved, const std::optional<WowClient>& client) {
    const auto clientId = client ? std::optional(client->id) : std::nullopt;
    auto& character = append_character(state, free_name(state, text_in(saved, "name"), clientId));
    character.clientId = clientId;
    // With its key and realm, the game's data can be matched to this character again.
    if (const auto charKey = text_in(saved, "charKey"); !charKey.empty()) character.charKey = charKey;
    if (const auto realm = text_in(saved, "realm"); !realm.empty()) character.realm = realm;
    return character;
}

void restore_character(
    GuidePersistedState& state, const JsonValue& saved, const std::optional<WowClient>& client) {
    if (text_in(saved, "name").empty()) return;
    auto* known = find_known(state, saved, client);
    auto& character = known ? *known : add_restored(state, saved, client);
    const auto former = character.progress;
    const auto* settings = saved.find("settings");
    // A complete route of a known character wins over the one in the backup.
    if (settings && !route_settings_complete(character.settings))
        character.settings = read_settings(*settings);
    for_each_text(saved, "progress", [&](const auto& step, const auto& status) {
        // Marks in the backup replace those for the same step. Steps that it does not name keep
        // theirs, and unknown statuses are dropped.
        if (is_among(stepStatuses, status)) character.progress[step] = status;
    });
    remember_change(character, former);
    // A character that was just added had no marks before the import, so there is no earlier
    // progress worth going back to.
    if (!known) forget_history(character);
    touch(character);
    for_each_text(saved, "stepNotes", [&](const auto& step, const auto& note) {
        const auto text = first_characters(trim(note), longestNote);
        if (!text.empty()) character.stepNotes[step] = text;
    });
    select_character(state, character.clientId, character.id);
}

}  // namespace

std::string build_guide_backup(const GuidePersistedState& state) {
    GuideBackup backup;
    backup.lastCharacterId = state.lastCharacterId;
    for (const auto& it : state.characters) {
        backup.characters.push_back({.charKey = it.charKey,
            .flavor = it.flavor,
            .history = whole_history(it, undo_character_progress),
            .id = it.id,
            .name = it.name,
            .progress = it.progress,
            .realm = it.realm,
            .redoHistory = whole_history(it, redo_character_progress),
            .settings = backup_settings(it.settings),
            .stepNotes = it.stepNotes});
    }
    return write_pretty_json(backup);
}

JsonValue::List read_guide_backup(std::string_view text, const std::string& host) {
    JsonValue backup;
    try {
        backup = read_json<JsonValue>(text);
    } catch (const JsonError& error) {
        throw Failure("Invalid backup JSON: " + std::string(error.what()));
    }
    const auto* characters = backup.find("characters");
    if (!characters || !characters->list()) throw Failure("Not a valid " + host + "/guide backup file.");
    const auto* version = backup.find("version");
    const auto* guideId = backup.find("guideId");
    // Both members have to be there; a backup of another guide is refused even if its list could
    // be read.
    const bool fits = version && *version == JsonValue{backupVersion} && guideId && guideId->text() &&
                      *guideId->text() == officialGuide;
    if (!fits) throw Failure("Unsupported guide backup version or guideId.");
    return *characters->list();
}

void restore_guide_backup(GuidePersistedState& state, const JsonValue::List& characters,
    const std::optional<WowClient>& selected, const std::vector<WowClient>& clients) {
    // Known characters take no new place, so they are subtracted. With a limit of 100, 95 present
    // and 10 in the backup, 4 known ones give 101 and the import stops before anything is changed;
    // 5 known ones give 100 and it goes on.
    const auto known = std::ranges::count_if(characters, [&](const JsonValue& saved) {
        return find_known(state, saved, find_client(saved, selected, clients)) != nullptr;
    });
    if (state.characters.size() + characters.size() - known > mostCharacters)
        throw Failure("Import would exceed the 100-character limit.");
    for (const auto& character : characters)
        restore_character(state, character, find_client(character, selected, clients));
}

}  // namespace tallowick
