#pragma once

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <functional>
#include <future>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace tallowick {

struct WclCachedToken {
    std::string site;
    std::string clientId;
    std::string accessToken;
    std::uint64_t expiry = 0;  // in seconds since 1970
};

// The tokens of the last sign-ins, one for each site.
class WclTokenCache {
public:
    // Returns nothing if the token belongs to another API client or ends within two minutes.
    std::optional<std::string> find(
        std::string_view site, std::string_view clientId, std::uint64_t now) const;
    void keep(WclCachedToken token);
    void forget(std::string_view accessToken);
    void clear();

private:
    mutable std::mutex lock_;
    std::vector<WclCachedToken> tokens_;
};

// The points that the player's API client can use in an hour.
struct WclHour {
    std::uint32_t points = 0;
    double spent = 0;
    std::uint64_t end = 0;  // when the points are reset, in seconds since 1970
    // How many of them can be used for rankings. Nothing if there is no such limit.
    std::optional<std::uint32_t> rankingPoints = {};
    double spentOnRankings = 0;

    double rankingPointsLeft() const { return std::max(rankingPoints.value_or(0) - spentOnRankings, 0.0); }
};

// A character that was seen in a report: the kind of raid, and whether it healed.
struct WclRaider {
    std::optional<std::uint32_t> difficulty, size;
    bool heals = false;
};

// The characters of a report by their numbers.
using WclRaiders = std::map<std::uint64_t, WclRaider>;

// The data of an answer, as JSON text. If a part of it is missing, there is an error, too.
struct WclAnswer {
    std::string data;
    std::string error;
    bool lacksRankings = false;  // because this hour's ranking points are spent
};

// The data about Warcraft Logs that are kept while the program is running.
class WclSession {
public:
    WclTokenCache tokens;

    // The site calls its limit for rankings a beta. If it no longer knows the fields, nobody asks for them.
    std::atomic<bool> tellsRankingPoints = true;

    void learn(const WclHour& hour);
    std::optional<WclHour> hour(std::uint64_t now) const;  // nothing if the last known hour is over

    // Whether additional details may cost this many ranking points. Enough must be left for a report and the
    // results of ten of its raiders.
    bool can_spare(std::uint32_t rankingPoints, std::uint64_t now) const;

    // The raiders of the reports that were looked at. Zones have the same numbers on all sites.
    void meet(std::uint32_t zone, WclRaiders raiders);
    std::optional<WclRaider> met(std::uint32_t zone, std::uint64_t character) const;

    // Each answer costs points. So it is stored and used again for a while.
    std::optional<std::string> answer_to(const std::string& question, std::uint64_t now) const;
    void keep(const std::string& question, std::string_view answer, std::uint64_t now, std::uint64_t seconds);

    // Calls `ask` on a thread of its own, unless it is still running for the same question. Then all who ask
    // get the same answer.
    std::shared_future<WclAnswer> ask_once(const std::string& question, std::function<WclAnswer()> ask);

    void clear();  // called if the player uses another API client

private:
    struct Answer {
        std::uint64_t end;
        std::string packed;  // packed to a tenth of their size, because answers have several megabytes
    };

    mutable std::mutex lock_;
    std::optional<WclHour> hour_;
    std::map<std::string, Answer> answers_;
    std::map<std::uint32_t, WclRaiders> raiders_;
    std::map<std::string, std::shared_future<WclAnswer>> underWay_;
};

}  // namespace tallowick
