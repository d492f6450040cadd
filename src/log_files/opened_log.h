#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "clients.h"
#include "combat_log.h"
#include "json.h"

namespace tallowick {

// The combat log that the player reads. The fights of a raid night are 24 MB of JSON, and one is looked at:
// they wait here until the page asks for them.
class OpenedLog {
public:
    // Everything about the log, or all but its fights, which then are kept.
    CombatLogPreview preview(const WowClient& client, const std::string& logPath,
        const std::optional<std::string>& title, std::optional<bool> overviewOnly);

    // Reads the log again when another one was opened since.
    WrittenJson<FightDetail> fight(const std::string& logPath, std::uint32_t fightId);

private:
    using Kept = std::shared_ptr<const CombatLogPreview>;
    Kept keep(CombatLogPreview preview);

    std::mutex lock_;
    Kept kept_;
};

}  // namespace tallowick
