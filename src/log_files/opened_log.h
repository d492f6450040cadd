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

// The combat log that the player has opened. The fights of a raid night take 24 MB as JSON, but the page
// shows only one at a time. So they stay here until the page asks for them, and are soon packed to a tenth of
// their size. This object lives as long as the program, because packing goes on in the background.
class OpenedLog {
public:
    // Returns everything about a log. With `overviewOnly`, the fights are stored here and left out of the
    // result.
    CombatLogPreview preview(const WowClient& client, const std::string& logPath,
        const std::optional<std::string>& title, std::optional<bool> overviewOnly);

    // If another log was opened since, reads this one again.
    WrittenJson<FightDetail> fight(const std::string& logPath, std::uint32_t fightId);

    EventPage events(const std::string& logPath, const EventQuery& query);

private:
    // The fights are in one of these two lists. A fight's place is its id minus 1.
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
