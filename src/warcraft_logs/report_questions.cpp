#include "report_questions.h"

#include <algorithm>
#include <cmath>
#include <future>
#include <iterator>
#include <utility>

#include "failure.h"
#include "fill.h"

namespace tallowick {
namespace {

using report_answers::Event;
using report_answers::List;
using report_answers::Tables;
using Pulls = std::span<const BossPull>;

// The site refuses queries that are too complex.
constexpr std::size_t tablesPerQuery = 5, listsPerQuery = 35;
constexpr auto together = std::launch::async;

WclAnswer ask_of_player(const Subject& subject, const std::string& question) {
    return ask_wcl(subject.connection,
        fill("query($code: String!, $pid: Int!) { reportData { report(code: $code) { {} } } }", question),
        {{"code", {subject.code}}, {"pid", {std::uint64_t(subject.player.id)}}});
}

// While a raid is going on, its report changes every minute.
WclAnswer ask_of_raid(const Subject& subject, const std::string& question) {
    return ask_wcl(subject.connection,
        fill("query($code: String!) { reportData { report(code: $code) { {} } } }", question),
        {{"code", {subject.code}}},
        subject.report.isOver ? half_an_hour_if_complete : WclLifetime());
}
using Ask = WclAnswer (*)(const Subject& subject, const std::string& question);

// Reads what the query asked of the report, by the names that it gave. Throws a Failure if the site tells
// nothing of it.
template <class Part>
std::map<std::string, Perhaps<Part>> read_parts(const Subject& subject, const WclAnswer& answer) {
    using PartsOfReport = std::map<std::string, Perhaps<Part>>;
    auto parts = report_answers::read_reports<PartsOfReport>(answer.data)["report"].value_or(PartsOfReport());
    const bool hasAny = std::ranges::any_of(parts, [](const auto& part) { return part.second.has_value(); });
    if (answer.error.empty()) return parts;
    if (!hasAny) throw Failure(answer.error);
    subject.lacksParts = true;
    return parts;
}

std::vector<Pulls> in_batches(Pulls pulls, std::size_t most) {
    std::vector<Pulls> batches;
    for (; !pulls.empty(); pulls = pulls.subspan(batches.back().size()))
        batches.push_back(pulls.first(std::min(most, pulls.size())));
    return batches;
}

template <class Write>
std::string ask_about(Pulls pulls, Write write) {
    std::vector<std::string> questions;
    for (const auto& pull : pulls) questions.push_back(write(pull));
    return join(questions, "\n");
}

// Adds a page to the earlier ones, and returns the start of the next one.
template <class Content>
std::optional<std::uint64_t> add_page(List<Content>& all, List<Content>& page) {
    const auto next = page.nextPageTimestamp;
    // The next page also starts with the events of this moment, so they are removed here.
    if (next)
        std::erase_if(page.data, [&](const auto& event) { return event.timestamp.value_or(0) >= *next; });
    std::ranges::move(page.data, std::back_inserter(all.data));
    return next ? std::optional(static_cast<std::uint64_t>(*next)) : std::nullopt;
}

// The site sends up to ten thousand events in a page. A page ends with its fight, so there is a field for
// each pull. Without the end of the time, further pages are empty.
template <class Content>
List<Content> fetch_list(const Subject& subject, Ask ask, Pulls pulls, const std::string& kind) {
    std::map<std::uint32_t, std::uint64_t> starts;  // of the next pages, by pull
    for (const auto& pull : pulls) starts[pull.id] = static_cast<std::uint64_t>(pull.start);
    List<Content> all;
    while (!starts.empty()) {
        const auto question = ask_about(pulls, [&](const BossPull& pull) {
            const auto start = starts.find(pull.id);
            if (start == starts.end()) return std::string();
            return fill(
                "f{pull}: events(fightIDs: [{pull}], {kind}, startTime: {start}, endTime: {end}, limit: "
                "10000) "
                "{ data nextPageTimestamp }",
                pull.id,
                kind,
                start->second,
                static_cast<std::uint64_t>(std::ceil(pull.end)));
        });
        auto pages = read_parts<List<Content>>(subject, ask(subject, question));
        for (const auto& [pull, start] : std::exchange(starts, {})) {
            auto& page = pages[fill("f{}", pull)];
            const auto next = page ? add_page(all, *page) : std::nullopt;
            if (next && *next > start) starts[pull] = *next;
        }
    }
    return all;
}

// The lists of all pulls as one. Its batches are fetched at the same time.
template <class Content>
std::future<List<Content>> start_list(const Subject& subject, Ask ask, Pulls pulls, const std::string& kind) {
    return std::async(together, [&subject, ask, pulls, kind] {
        std::vector<std::future<List<Content>>> lists;
        for (const auto batch : in_batches(pulls, listsPerQuery))
            lists.push_back(
                std::async(together, [&, batch] { return fetch_list<Content>(subject, ask, batch, kind); }));
        List<Content> all;
        for (auto& list : lists) std::ranges::move(list.get().data, std::back_inserter(all.data));
        return all;
    });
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

}  // namespace

bool is_healing(const Subject& subject, const BossPull& pull) {
    const auto question = ask_for_raid_table(pull, false) + '\n' + ask_for_raid_table(pull, true);
    std::uint64_t healing = 0, damage = 0;
    for (const auto& [name, table] :
        read_parts<report_answers::Table>(subject, ask_of_raid(subject, question))) {
        if (!table || !table->data) continue;
        for (const auto& row : table->data->entries) {
            if (row.id == subject.player.id)
                (name.ends_with(output_of(true)) ? healing : damage) = row.total.value_or(0);
        }
    }
    return healing > damage;
}

PlayerEvents fetch_events(const Subject& subject, const std::vector<BossPull>& pulls) {
    auto deaths = start_list<Event>(subject, ask_of_raid, subject.report.pulls, "dataType: Deaths");
    auto casts = start_list<Event>(subject, ask_of_player, pulls, "dataType: Casts, sourceID: $pid");
    auto damage = start_list<Event>(subject, ask_of_player, pulls, "dataType: DamageDone, sourceID: $pid");
    // There is no advice about single buffs in the other games.
    const bool needsBuffs = Raider{subject.player, subject.game}.isOfLevel60();
    auto buffs = start_list<Event>(
        subject, ask_of_player, needsBuffs ? Pulls(pulls) : Pulls(), "dataType: Buffs, targetID: $pid");
    auto combatants = start_list<report_answers::Combatant>(
        subject, ask_of_player, pulls, "dataType: CombatantInfo, sourceID: $pid");
    return PlayerEvents({.ci = combatants.get(),
        .deaths = deaths.get(),
        .casts = casts.get(),
        .dmg = damage.get(),
        .buffs = buffs.get()});
}

report_answers::Tables fetch_tables(const Subject& subject, const std::vector<BossPull>& pulls) {
    std::vector<std::future<Tables>> answers;
    const auto ask = [&](Ask whom, std::string question) {
        answers.push_back(std::async(together, [&subject, whom, question = std::move(question)] {
            return read_parts<report_answers::Table>(subject, whom(subject, question));
        }));
    };
    for (const auto batch : in_batches(pulls, tablesPerQuery))
        ask(ask_of_player, ask_about(batch, ask_for_own_tables));
    // The fights are always grouped in the same way. So the stored answers can also be used for the next
    // player.
    for (const auto batch : in_batches(subject.report.pulls, tablesPerQuery)) {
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
