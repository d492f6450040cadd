#include "report_questions.h"

#include <algorithm>
#include <future>
#include <iterator>
#include <utility>

#include "fill.h"

namespace tallowick {
namespace {

using report_answers::Tables;
using EventList = Perhaps<report_answers::List<report_answers::Event>>;

constexpr std::size_t pullsPerQuestion = 5;
constexpr auto together = std::launch::async;

std::string numbers_of(const std::vector<BossPull>& pulls) {
    std::vector<std::string> numbers;
    for (const auto& pull : pulls) numbers.push_back(std::to_string(pull.id));
    return join(numbers, ",");
}

std::string ask_of_player(const Subject& subject, const std::string& question) {
    return wcl_graphql_request(subject.connection,
        fill("query($code: String!, $pid: Int!) { reportData { report(code: $code) { {} } } }", question),
        {{"code", {subject.code}}, {"pid", {std::uint64_t(subject.player.id)}}});
}

// While a raid is going on, its report changes every minute.
std::string ask_of_raid(const Subject& subject, const std::string& question) {
    const auto query = fill("query($code: String!) { reportData { report(code: $code) { {} } } }", question);
    const JsonValue::Object variables{{"code", {subject.code}}};
    return subject.report.isOver ? wcl_lasting_answer(subject.connection, query, variables)
                                 : wcl_graphql_request(subject.connection, query, variables);
}

template <class Content>
Content read_report(const std::string& json) {
    return std::move(report_answers::read_reports<Content>(json)["report"]).value_or(Content());
}

struct EventQuestion {
    std::string_view name, kind;
    std::uint64_t start = 0;
};

// Adds a page to the earlier ones, and returns the start of the next one.
std::optional<std::uint64_t> add_page(EventList& all, EventList& page) {
    if (!all) all.emplace();
    if (!page) return std::nullopt;
    const auto next = page->nextPageTimestamp;
    // The next page also starts with the events of this moment, so they are removed here.
    if (next)
        std::erase_if(page->data, [&](const auto& event) { return event.timestamp.value_or(0) >= *next; });
    std::ranges::move(page->data, std::back_inserter(all->data));
    return next ? std::optional(static_cast<std::uint64_t>(*next)) : std::nullopt;
}

// The site sends up to ten thousand events of a kind in one answer.
template <class Ask>
std::map<std::string, EventList> fetch_all_pages(
    const Subject& subject, Ask ask, const std::string& pulls, std::vector<EventQuestion> open) {
    std::map<std::string, EventList> lists;
    while (!open.empty()) {
        std::vector<std::string> questions;
        for (const auto& [name, kind, start] : open) {
            questions.push_back(
                fill("{}: events(fightIDs: [{}], {}, startTime: {}, limit: 10000) { data nextPageTimestamp }",
                    name,
                    pulls,
                    kind,
                    start));
        }
        auto pages = read_report<std::map<std::string, EventList>>(ask(subject, join(questions, "\n")));
        for (auto& question : std::exchange(open, {})) {
            const std::string name(question.name);
            const auto next = add_page(lists[name], pages[name]);
            if (next && *next > question.start) open.push_back({question.name, question.kind, *next});
        }
    }
    return lists;
}

std::string ask_for_raid_table(const BossPull& pull, bool ofHealing) {
    return fill(
        "f{fight}_{output}: table(fightIDs: [{fight}], dataType: {output})", pull.id, output_of(ofHealing));
}

std::string ask_for_own_tables(const BossPull& pull) {
    return fill(R"(
                f{fight}_pdmg: table(fightIDs: [{fight}], dataType: {output}, sourceID: $pid)
                f{fight}_pcasts: table(fightIDs: [{fight}], dataType: Casts, sourceID: $pid)
                f{fight}_pbuffs: table(fightIDs: [{fight}], dataType: Buffs, sourceID: $pid)
                )",
        pull.id,
        output_of(pull.isHealing()));
}

using Pulls = std::span<const BossPull>;

std::vector<Pulls> in_batches(Pulls pulls) {
    std::vector<Pulls> batches;
    for (; !pulls.empty(); pulls = pulls.subspan(batches.back().size()))
        batches.push_back(pulls.first(std::min(pullsPerQuestion, pulls.size())));
    return batches;
}

template <class Ask>
std::string ask_about(Pulls pulls, Ask ask) {
    std::vector<std::string> questions;
    for (const auto& pull : pulls) questions.push_back(ask(pull));
    return join(questions, "\n");
}

}  // namespace

PlayerEvents fetch_events(const Subject& subject, const std::vector<BossPull>& pulls) {
    const auto own = numbers_of(pulls);
    auto ofRaid = std::async(together, [&] {
        return fetch_all_pages(
            subject, ask_of_raid, numbers_of(subject.report.pulls), {{"deaths", "dataType: Deaths"}});
    });
    auto ofPlayer = std::async(together, [&] {
        return fetch_all_pages(subject,
            ask_of_player,
            own,
            {{"casts", "dataType: Casts, sourceID: $pid"},
                {"dmg", "dataType: DamageDone, sourceID: $pid"},
                {"buffs", "dataType: Buffs, targetID: $pid"}});
    });
    auto events = read_report<report_answers::PlayerEvents>(ask_of_player(subject,
        fill("ci: events(fightIDs: [{}], dataType: CombatantInfo, sourceID: $pid, limit: 10000) { data }",
            own)));
    events.deaths = ofRaid.get()["deaths"];
    auto lists = ofPlayer.get();
    events.casts = std::move(lists["casts"]);
    events.dmg = std::move(lists["dmg"]);
    events.buffs = std::move(lists["buffs"]);
    return PlayerEvents(std::move(events));
}

report_answers::Tables fetch_tables(const Subject& subject, const std::vector<BossPull>& pulls) {
    std::vector<std::future<Tables>> answers;
    const auto ask = [&](auto whom, std::string question) {
        answers.push_back(std::async(together, [&subject, whom, question = std::move(question)] {
            return read_report<Tables>(whom(subject, question));
        }));
    };
    for (const auto batch : in_batches(pulls)) ask(ask_of_player, ask_about(batch, ask_for_own_tables));
    // The fights are always grouped in the same way. So the stored answers can also be used for the next
    // player.
    for (const auto batch : in_batches(subject.report.pulls)) {
        for (const bool ofHealing : {false, true}) {
            const bool isWanted = std::ranges::any_of(pulls, [&](const BossPull& own) {
                return own.isHealing() == ofHealing &&
                       std::ranges::find(batch, own.id, &BossPull::id) != batch.end();
            });
            const auto ask_for_table = [&](const auto& pull) { return ask_for_raid_table(pull, ofHealing); };
            if (isWanted) ask(ask_of_raid, ask_about(batch, ask_for_table));
        }
    }
    Tables tables;
    for (auto& answer : answers) tables.merge(answer.get());
    return tables;
}

}  // namespace tallowick
