#include "guide_backup.h"

#include <algorithm>

#include "failure.h"
#include "guide_characters.h"
#include "guide_steps.h"
#include "playable.h"
#include "step_progress.h"

namespace tallowick {
namespace {

constexpr std::uint64_t backupVersion = 1;

// The backup's fields in ascending order of their keys, and all that it leaves out.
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
    std::vector<ProgressSnapshot> history;
    std::string id, name;
    StepStatuses progress;
    std::vector<ProgressSnapshot> redoHistory;
    std::optional<BackupSettings> settings;
    StepNotes stepNotes;
};
constexpr auto describe(Type<BackupCharacter>) {
    return record(field<&BackupCharacter::history>,
        field<&BackupCharacter::id>,
        field<&BackupCharacter::name>,
        field<&BackupCharacter::progress>,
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

std::optional<BackupSettings> backup_settings(const std::optional<GuideRouteSettings>& settings) {
    if (!settings || (settings->race.empty() && settings->class_.empty() && settings->start.empty()))
        return std::nullopt;
    const auto spec = normalize_spec_key(settings->class_, settings->spec);
    return BackupSettings{settings->class_, settings->race, std::string(spec), settings->start};
}

// The name, or the name with a number behind it when another character has it.
std::string free_name(const GuidePersistedState& state, std::string_view name) {
    constexpr std::size_t longest = 48;
    const auto taken = [&](const std::string& candidate) {
        return std::ranges::any_of(
            state.characters, [&](const auto& it) { return equal_ignoring_case(it.name, candidate); });
    };
    std::string candidate(name);
    for (int number = 1; taken(candidate); ++number) {
        const auto suffix = " (imported " + std::to_string(number) + ")";
        candidate = std::string(first_characters(name, longest - suffix.size())) + suffix;
    }
    return candidate;
}

std::optional<GuideRouteSettings> read_settings(const JsonValue& settings) {
    if (!settings.object() && !settings.list()) return std::nullopt;
    try {
        return read_json<GuideRouteSettings>(settings);
    } catch (const JsonError&) {
        return std::nullopt;
    }
}

template <class Take>
void for_each_text(const JsonValue& character, std::string_view key, Take take) {
    const auto* member = character.find(key);
    if (!member || !member->object()) return;
    for (const auto& [name, value] : *member->object()) {
        if (value.text()) take(name, *value.text());
    }
}

void restore_character(
    GuidePersistedState& state, const JsonValue& saved, const std::optional<std::string>& clientId) {
    const auto* given = saved.find("name");
    const auto name = given && given->text() ? trim(*given->text()) : "";
    if (name.empty()) return;

    auto& character = append_character(state, free_name(state, name));
    character.clientId = clientId;
    touch(character);
    if (const auto* settings = saved.find("settings")) character.settings = read_settings(*settings);
    for_each_text(saved, "progress", [&](const auto& step, const auto& status) {
        if (is_among(stepStatuses, status)) character.progress[step] = status;
    });
    for_each_text(saved, "stepNotes", [&](const auto& step, const auto& note) {
        const auto text = first_characters(trim(note), longestNote);
        if (!text.empty()) character.stepNotes[step] = text;
    });
    select_character(state, clientId, character.id);
}

}  // namespace

std::string build_guide_backup(const GuidePersistedState& state) {
    GuideBackup backup;
    backup.lastCharacterId = state.lastCharacterId;
    for (const auto& it : state.characters) {
        backup.characters.push_back({.history = whole_history(it.progress, it.undo),
            .id = it.id,
            .name = it.name,
            .progress = it.progress,
            .redoHistory = whole_history(it.progress, it.redo),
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
    const bool fits = version && *version == JsonValue{backupVersion} && guideId && guideId->text() &&
                      *guideId->text() == officialGuide;
    if (!fits) throw Failure("Unsupported guide backup version or guideId.");
    return *characters->list();
}

void restore_guide_backup(GuidePersistedState& state, const JsonValue::List& characters,
    const std::optional<std::string>& clientId) {
    if (state.characters.size() + characters.size() > mostCharacters)
        throw Failure("Import would exceed the 100-character limit.");
    for (const auto& character : characters) restore_character(state, character, clientId);
}

}  // namespace tallowick
