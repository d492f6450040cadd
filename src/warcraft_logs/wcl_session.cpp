/*
 * Keeps in memory what has been learned from Warcraft Logs: sign-in tokens, the hour's points,
 * raiders seen in reports and packed answers. Callers pass in the current time, and tokens, hours
 * and answers that have run out by then count as absent. The session and its token cache have
 * separate locks, which their methods take themselves. ask_once only shares running requests;
 * answer_to finds an answer only after keep has stored it.
 */
#include "wcl_session.h"

#include <algorithm>
#include <chrono>
#include <thread>

#include "gzip.h"

namespace tallowick {
namespace {

// A token that expires at 1000 is found until 879; from 880 on, find returns nothing.
constexpr std::uint64_t marginSecs = 120;
constexpr std::uint32_t reservedForRaid = 110;

}  // namespace

std::optional<std::string> WclTokenCache::find(
    std::string_view site, std::string_view clientId, std::uint64_t now) const {
    const std::lock_guard guard(lock_);
    const auto token = std::ranges::find(tokens_, site, &WclCachedToken::site);
    if (token == tokens_.end() || token->clientId != clientId || token->expiry <= now + marginSecs)
        return std::nullopt;
    return token->accessToken;
}

void WclTokenCache::keep(WclCachedToken token) {
    const std::lock_guard guard(lock_);
    // find looks only at the first token of a site, so an older one must not stay in front.
    std::erase_if(tokens_, [&](const WclCachedToken& other) { return other.site == token.site; });
    tokens_.push_back(std::move(token));
}

void WclTokenCache::forget(std::string_view accessToken) {
    const std::lock_guard guard(lock_);
    std::erase_if(tokens_, [&](const WclCachedToken& token) { return token.accessToken == accessToken; });
}

void WclTokenCache::clear() {
    const std::lock_guard guard(lock_);
    tokens_.clear();
}

void WclSession::learn(const WclHour& hour) {
    const std::lock_guard guard(lock_);
    hour_ = hour;
}

std::optional<WclHour> WclSession::hour(std::uint64_t now) const {
    const std::lock_guard guard(lock_);
    return hour_ && hour_->end > now ? hour_ : std::nullopt;
}

bool WclSession::can_spare(std::uint32_t rankingPoints, std::uint64_t now) const {
    const auto known = hour(now);
    // Unknown points hold nothing back. With a limit of 500 and 300 spent, 200 are left, so at
    // most 90 can be spared beside the reserve.
    return !known || !known->rankingPoints ||
           known->rankingPointsLeft() >= double(rankingPoints) + reservedForRaid;
}

void WclSession::meet(std::uint32_t zone, WclRaiders raiders) {
    const std::lock_guard guard(lock_);
    // merge takes over only the characters that the new report lacks, so newer details win.
    raiders.merge(raiders_[zone]);
    raiders_[zone] = std::move(raiders);
}

std::optional<WclRaider> WclSession::met(std::uint32_t zone, std::uint64_t character) const {
    const std::lock_guard guard(lock_);
    const auto there = raiders_.find(zone);
    if (there == raiders_.end()) return std::nullopt;
    const auto raider = there->second.find(character);
    return raider == there->second.end() ? std::nullopt : std::optional(raider->second);
}

std::optional<std::string> WclSession::answer_to(const std::string& question, std::uint64_t now) const {
    const std::lock_guard guard(lock_);
    const auto known = answers_.find(question);
    if (known == answers_.end() || known->second.end <= now) return std::nullopt;
    return from_gzip(known->second.packed, SIZE_MAX);
}

void WclSession::keep(
    const std::string& question, std::string_view answer, std::uint64_t now, std::uint64_t seconds) {
    auto packed = to_gzip(answer, 1);
    const std::lock_guard guard(lock_);
    // answer_to only skips expired answers, so they are removed here.
    std::erase_if(answers_, [&](const auto& kept) { return kept.second.end <= now; });
    answers_.insert_or_assign(question, Answer{now + seconds, std::move(packed)});
}

std::shared_future<WclAnswer> WclSession::ask_once(
    const std::string& question, std::function<WclAnswer()> ask) {
    const std::lock_guard guard(lock_);
    // Finished requests are dropped first, so a repeated question is asked afresh.
    std::erase_if(underWay_, [](const auto& asked) {
        return asked.second.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
    });
    auto& answer = underWay_[question];
    if (answer.valid()) return answer;
    // If the call throws, the future passes the exception on to those who wait. The thread is
    // detached, so whatever the function refers to must outlive it.
    std::packaged_task<WclAnswer()> task(std::move(ask));
    answer = task.get_future().share();
    std::thread(std::move(task)).detach();
    return answer;
}

void WclSession::clear() {
    tokens.clear();
    const std::lock_guard guard(lock_);
    hour_.reset();
    answers_.clear();
}

}  // namespace tallowick
