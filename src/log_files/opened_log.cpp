#include "opened_log.h"

#include <algorithm>

#include "failure.h"

namespace tallowick {

CombatLogPreview OpenedLog::preview(const WowClient& client, const std::string& logPath,
    const std::optional<std::string>& title, std::optional<bool> overviewOnly) {
    auto preview = preview_combat_log(text_of(client.flavor), logPath, title);
    if (!overviewOnly.value_or(false)) return preview;
    const auto kept = keep(std::move(preview));
    return {kept->sourcePath, kept->overview, {}, kept->names};
}

WrittenJson<FightDetail> OpenedLog::fight(const std::string& logPath, std::uint32_t fightId) {
    auto log = [this] {
        const std::lock_guard guard(lock_);
        return kept_;
    }();
    if (!log || log->sourcePath != logPath) log = keep(preview_combat_log("", logPath, {}));

    const auto id = [](const FightDetail& fight) { return fight.summary.fightId; };
    const auto fight = std::ranges::find(log->fights, fightId, id);
    if (fight == log->fights.end()) throw Failure("The combat log no longer holds this fight.");
    return {write_json(*fight)};
}

OpenedLog::Kept OpenedLog::keep(CombatLogPreview preview) {
    const auto kept = std::make_shared<const CombatLogPreview>(std::move(preview));
    const std::lock_guard guard(lock_);
    return kept_ = kept;
}

}  // namespace tallowick
