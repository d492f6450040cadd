/*
 * Keeps the log that was opened last in memory, so that single fights can be handed out without
 * reading the file again. `keep` stores it unpacked and starts a background thread, and `pack`
 * later swaps in a version with gzipped fights. The lock guards just the pointer: stored logs are
 * constant and shared, so a reader can finish with the old one after a swap.
 */
#include "opened_log.h"

#include <chrono>
#include <thread>

#include "failure.h"
#include "flavors.h"
#include "gzip.h"
#include "large_pages.h"
#include "system.h"

namespace tallowick {

CombatLogPreview OpenedLog::preview(const WowClient& client, const std::string& logPath,
    const std::optional<std::string>& title, std::optional<bool> overviewOnly) {
    auto preview = preview_combat_log(traits_of(client.flavor).game, logPath, title);
    preview.overview.flavor = text_of(client.flavor);
    if (!overviewOnly.value_or(false)) return preview;
    const auto kept = keep(std::move(preview));
    return {kept->preview.sourcePath, kept->preview.overview, {}, kept->preview.names};
}

WrittenJson<FightDetail> OpenedLog::fight(const std::string& logPath, std::uint32_t fightId) {
    auto log = kept(logPath);
    if (!log) log = keep(preview_combat_log({}, logPath, {}));
    const auto& [preview, packedFights] = *log;
    // Fight 3 is at place 2. An id of 0 wraps around to the highest number, fails both checks
    // below and ends in the Failure.
    const auto at = std::size_t{fightId} - 1;
    if (at < packedFights.size()) return {*from_gzip(packedFights[at], SIZE_MAX)};
    if (at < preview.fights.size()) return {write_json(preview.fights[at])};
    throw Failure("The combat log no longer holds this fight.");
}

EventPage OpenedLog::events(const std::string& logPath, const EventQuery& query) {
    // A log that is not kept is not read again for this; the query then gets empty places.
    const auto log = kept(logPath);
    return query_local_combat_log_events(logPath, query, log ? log->preview.places : LogPlaces());
}

OpenedLog::Kept OpenedLog::kept(const std::string& logPath) {
    const std::lock_guard guard(lock_);
    return kept_ && kept_->preview.sourcePath == logPath ? kept_ : nullptr;
}

OpenedLog::Kept OpenedLog::keep(CombatLogPreview preview) {
    const auto log = std::make_shared<const Log>(Log{std::move(preview), {}});
    {
        const std::lock_guard guard(lock_);
        kept_ = log;
    }
    // The weak pointer lets a log that is replaced during the wait be freed at once.
    std::thread(&OpenedLog::pack, this, std::weak_ptr(log)).detach();
    return log;
}

// Starts after a moment and with low priority, because the page is drawing the first fight now. By then the
// player may have opened another log.
void OpenedLog::pack(std::weak_ptr<const Log> log) {
    yield_to_other_programs();
    std::this_thread::sleep_for(std::chrono::seconds(1));
    // Declared before `whole`, so its destructor runs after this thread has let go of the unpacked
    // log.
    const ReturnsFreeMemory afterwards;
    const auto whole = log.lock();
    if (!whole) return;
    const auto packed = std::make_shared<Log>();
    // Just what later calls need is carried over: the path for `kept` and the places for `events`.
    packed->preview.sourcePath = whole->preview.sourcePath;
    packed->preview.places = whole->preview.places;
    constexpr int fastest = 1;
    for (const auto& fight : whole->preview.fights)
        packed->packedFights.push_back(to_gzip(write_json(fight), fastest));
    const std::lock_guard guard(lock_);
    // If another log was stored during packing, the result is dropped, or it would replace the
    // newer one.
    if (kept_ == whole) kept_ = packed;
}

}  // namespace tallowick
