#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "clients.h"
#include "combat_log.h"
#include "json.h"

namespace tallowick {

// The combat log that the player reads. The fights of a raid night are 24 MB of JSON, and one is looked at:
// they wait here until the page asks for them, soon packed to a tenth of their size. It lives as long as the
// program: the packing goes on behind the page's back.
class OpenedLog {
public:
    // Everything about the log, or all but its fights, which then are kept.
    CombatLogPreview preview(const WowClient& client, const std::string& logPath,
        const std::optional<std::string>& title, std::optional<bool> overviewOnly);

    // Reads the log again when another one was opened since.
    WrittenJson<FightDetail> fight(const std::string& logPath, std::uint32_t fightId);

    EventPage events(const std::string& logPath, const EventQuery& query);

private:
    // The fights are in one of the two, at the place of their id less 1.
    struct Log {
        CombatLogPreview preview;
        std::vector<std::string> packedFights;
    };
    using Kept = std::shared_ptr<const Log>;

    Kept kept(const std::string& logPath);
    Kept keep(CombatLogPreview preview);
    void pack(std::weak_ptr<const Log> log);

    std::mutex lock_;
    Kept kept_;
};

}  // namespace tallowick
