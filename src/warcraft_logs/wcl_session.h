#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>

namespace tallowick {

struct WclCachedToken {
    std::string clientId;
    std::string accessToken;
    std::uint64_t expiry = 0;  // in seconds since 1970
};

// The token of the last sign-in.
class WclTokenCache {
public:
    // Nothing when it belongs to another client or ends within two minutes.
    std::optional<std::string> find(std::string_view clientId, std::uint64_t now) const;
    void keep(WclCachedToken token);
    void forget(std::string_view accessToken);
    void clear();

private:
    mutable std::mutex lock_;
    std::optional<WclCachedToken> token_;
};

// The points that the player's client may spend in an hour.
struct WclHour {
    std::uint32_t points = 0;
    std::uint64_t end = 0;  // when they return, in seconds since 1970
};

// What the program keeps of Warcraft Logs while it runs.
class WclSession {
public:
    WclTokenCache tokens;

    void learn(const WclHour& hour);
    std::optional<WclHour> hour(std::uint64_t now) const;  // that is not over

    // Each answer costs points. One that is the same for all players of a raid serves again for a while.
    std::optional<std::string> answer_to(const std::string& question, std::uint64_t now) const;
    void keep(const std::string& question, std::string_view answer, std::uint64_t now, std::uint64_t seconds);

    void clear();  // for another client

private:
    struct Answer {
        std::uint64_t end;
        std::string packed;  // to a tenth: they have megabytes
    };

    mutable std::mutex lock_;
    std::optional<WclHour> hour_;
    std::map<std::string, Answer> answers_;
};

}  // namespace tallowick
