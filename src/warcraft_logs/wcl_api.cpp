/*
 * A query passes from ask_wcl, which first looks for a stored answer, through ask to
 * send_signed_in and send, which add the token and choose the host. The session of the connection
 * holds what outlives a call: tokens, stored answers and the points of the hour. An answer first
 * updates the points and is then split into data and errors, with the data left as JSON text for
 * the caller. Status 429 ends in WclBusy or WclPointsSpent, refused credentials in WclRejection,
 * and other failures in a plain Failure.
 */
#include "wcl_api.h"

#include <limits>

#include "clock.h"
#include "digest.h"
#include "failure.h"
#include "fill.h"
#include "flavors.h"
#include "game_facts.h"
#include "loose_values.h"
#include "service_answer.h"
#include "services.h"
#include "url.h"

namespace tallowick {

struct WclToken {
    Perhaps<std::string> access_token, error, error_description;
    Perhaps<std::uint64_t> expires_in;
};
constexpr auto describe(Type<WclToken>) {
    return record(field<&WclToken::access_token>,
        field<&WclToken::error>,
        field<&WclToken::error_description>,
        field<&WclToken::expires_in>);
}

// Serves as the body of a question and, without the added points, as part of the key under which
// its answer is stored.
struct WclRequest {
    std::string query;
    JsonValue::Object variables;
};
constexpr auto describe(Type<WclRequest>) {
    return record(field<&WclRequest::query>, field<&WclRequest::variables>);
}

struct WclError {
    Perhaps<std::string> message;
};
constexpr auto describe(Type<WclError>) { return record(field<&WclError::message>); }

// The members bear the names of the fields that write_question asks for, and no other key is
// given. A renamed member would no longer receive its value.
struct RateLimit {
    Perhaps<std::uint32_t> limitPerHour, pointsResetIn, databaseLimitPerHour;
    Perhaps<double> pointsSpentThisHour, databasePointsSpentThisHour;
};
constexpr auto describe(Type<RateLimit>) {
    return record(field<&RateLimit::limitPerHour>,
        field<&RateLimit::pointsResetIn>,
        field<&RateLimit::databaseLimitPerHour>,
        field<&RateLimit::pointsSpentThisHour>,
        field<&RateLimit::databasePointsSpentThisHour>);
}

struct RateLimitData {
    Perhaps<RateLimit> rateLimitData;
};
constexpr auto describe(Type<RateLimitData>) { return record(field<&RateLimitData::rateLimitData>); }

// The nesting follows the answer: "data" contains "rateLimitData", which contains the numbers.
struct RateLimitAnswer {
    Perhaps<RateLimitData> data;
};
constexpr auto describe(Type<RateLimitAnswer>) { return record(field<&RateLimitAnswer::data>); }

namespace {

// Used if the sign-in answer does not tell when the token expires.
constexpr std::uint64_t lifetimeSecs = 86400;

// If a part is missing in an answer, it is usually private, but it may also be there at the next try.
constexpr std::uint64_t partsLastSecs = 5 * 60;

// API clients made before 29 September 2026 have one of these limits for an hour. For them, the site also
// counts the ranking points, but never refuses anything.
constexpr std::uint32_t olderLimits[] = {3600, 18000};
// Compared with whole error messages, so it must match the service's text exactly.
constexpr std::string_view rankingPointsSpent = "no database points remaining";

// The keyword is the name in page addresses, while queries go to `api`. They differ for "sod",
// whose data come from the API of "vanilla".
struct Site {
    std::string_view keyword;
    std::string_view api;  // the site whose API has the data
    Flavor flavor;
    std::string_view otherApi = {};  // asked if the site has no API
};
// The entry "www" must stay, because find_site falls back to it. The order counts for
// flavor_of_wcl_expansion, which returns the first match.
constexpr Site sites[] = {
    {"www", "www", Flavor::retail},
    {"classic", "classic", Flavor::classic},
    {"vanilla", "vanilla", Flavor::classic_era},
    {"fresh", "fresh", Flavor::classic_anniversary},
    {"sod", "vanilla", Flavor::classic_era},
    {"forever", "forever", Flavor::forever, "classic"},
};

// An unknown keyword gives the entry "www". The second call finds it in the table, so the
// recursion ends there.
const Site& find_site(std::string_view keyword) {
    for (const auto& site : sites) {
        if (site.keyword == keyword) return site;
    }
    return find_site("www");
}

// Since find_site also answers for unknown names, comparing the keyword shows whether the name was
// really found. "Fresh" becomes "fresh" and is used. "ru" or no name gets "www", which differs, so
// the flavor decides.
const Site& choose_site(Flavor flavor, const std::optional<std::string>& keyword) {
    const auto named = ascii_lower(keyword.value_or(""));
    const auto& site = find_site(named);
    return site.keyword == named ? site : find_site(traits_of(flavor).warcraftLogsSite);
}

// Puts the keyword and a dot right after "://", so "classic" becomes the first part of the host.
// The service's address must therefore contain a scheme.
std::string address_of(std::string_view keyword) {
    const std::string scheme = "://", &domain = service_address(Service::warcraft_logs);
    const auto host = domain.find(scheme) + scheme.size();
    return domain.substr(0, host) + std::string(keyword) + '.' + domain.substr(host);
}

std::string endpoint_of(std::string_view api) { return address_of(api) + "/api/v2/client"; }

// Every query also asks for the points, because the site does not tell them when it refuses a query. They
// come last, so that they contain what the query itself costs.
std::string write_question(
    std::string query, const JsonValue::Object& variables, bool withRankingPoints = false) {
    // The last "}" closes the outermost selection, so "query { }" gets the new fields between its
    // braces. The operation must be the last thing in the text: after a fragment, the fields would
    // land in that fragment.
    query.insert(query.rfind('}'),
        fill(" rateLimitData { limitPerHour pointsSpentThisHour pointsResetIn {}} ",
            withRankingPoints ? "databaseLimitPerHour databasePointsSpentThisHour " : ""));
    return write_json(WclRequest{std::move(query), variables});
}

// Without the limit or the time of the reset, the session keeps what it knew before. Points that
// are not told as spent count as 0.
void learn_points(WclSession& session, std::string_view answer) {
    const auto data = read_loosely<RateLimitAnswer>(answer).data.value_or(RateLimitData{});
    const auto limit = data.rateLimitData.value_or(RateLimit{});
    if (!limit.limitPerHour || !limit.pointsResetIn) return;
    const bool isOlder = std::ranges::find(olderLimits, *limit.limitPerHour) != std::end(olderLimits);
    // The site tells the seconds that remain, but the session needs a fixed time. A reset in 600
    // seconds is stored as ten minutes from now.
    session.learn({.points = *limit.limitPerHour,
        .spent = limit.pointsSpentThisHour.value_or(0),
        .end = unix_time_secs() + *limit.pointsResetIn,
        .rankingPoints = isOlder ? Perhaps<std::uint32_t>() : limit.databaseLimitPerHour,
        .spentOnRankings = limit.databasePointsSpentThisHour.value_or(0)});
}

// The parts of a GraphQL answer. It has data or errors, or both if a part of the data is missing.
struct Parts {
    // The unparsed JSON text. It is empty if the key is missing, but contains "null" if the
    // service sent a null, and ask treats these two differently.
    std::optional<std::string> data;
    std::vector<std::string> errors;
};

Parts take_apart(std::string_view body) {
    Parts parts;
    JsonReader reader(body);
    // Valid JSON that is not an object gives empty parts. Then ask reports the HTTP status or an
    // empty payload instead of invalid JSON.
    if (!reader.begin_object()) {
        reader.skip();
        reader.finish();
        return parts;
    }
    std::string_view key;
    while (reader.next_key(key)) {
        if (key == "data") {
            parts.data = reader.raw();
        } else if (key == "errors") {
            // An error without a message still gets an entry, because ask decides by the number of
            // entries whether the query failed.
            for (const auto& error : read_loosely<Entries<WclError>>(reader.raw()))
                parts.errors.push_back(error.message.value_or("GraphQL error"));
        } else {
            reader.skip();
        }
    }
    reader.finish();
    return parts;
}

// Tries the second API only after status 404 and only if the site names one: a question for
// "forever" then goes to "classic" with the same token. Any other status is returned as it is.
HttpResponse send(const WclConnection& connection, const std::string& token, const std::string& question) {
    const std::string failed = "Warcraft Logs API request failed: {}";
    const auto send_to = [&](std::string_view api) {
        return take_answer({.unreachable = failed, .invalid = failed}, [&] {
            return connection.http.send({.method = "POST",
                .url = endpoint_of(api),
                .headers = {{"Authorization", "Bearer " + token}, {"Content-Type", "application/json"}},
                .body = question});
        });
    };
    const auto& site = choose_site(connection.flavor, connection.site);
    auto response = send_to(site.api);
    return response.status == 404 && !site.otherApi.empty() ? send_to(site.otherApi) : response;
}

HttpResponse send_signed_in(const WclConnection& connection, const std::string& question) {
    const auto token = fetch_wcl_access_token(connection);
    auto response = send(connection, token, question);
    if (response.status != 401) return response;
    // The token must be forgotten before the next sign-in, or the same one would be found again.
    // There is only one more try, and a second 401 goes back to the caller.
    connection.session.tokens.forget(token);
    return send(connection, fetch_wcl_access_token(connection), question);
}

// Warcraft Logs also refuses queries when points are left. So it is asked once more, only for the points.
// While they are spent, it refuses that, too.
[[noreturn]] void throw_refusal(const WclConnection& connection) {
    constexpr double mostForAQuery = 50;  // if so few points are left, the query may have been too expensive
    const auto answer = send_signed_in(connection, write_question("query { }", {}));
    // The points must be learned before the hour is read, so that the decision below rests on the
    // newest numbers.
    learn_points(connection.session, answer.body);
    const auto now = unix_time_secs();
    const auto hour = connection.session.hour(now);
    const auto left = hour ? hour->points - hour->spent : 0;
    // With 3600 points and 3560 spent, 40 are left, which counts as spent. Adding 59 before the
    // division rounds the minutes up: 61 seconds give 2 minutes, and 60 give 1.
    if (hour && left <= mostForAQuery)
        throw WclPointsSpent(
            fill("Your {} Warcraft Logs points of this hour are spent. They return in {} min.",
                hour->points,
                (hour->end - now + 59) / 60));
    // Here more than 50 points are left and the small question was accepted, so the points do not
    // explain the refusal.
    if (hour && answer.ok())
        throw WclBusy(
            fill("Warcraft Logs accepts no more requests at the moment, although {} of your {} points "
                 "are left. Try again in a minute.",
                std::uint32_t(left),
                hour->points));
    // Either nothing is known about the hour, or the small question failed too although the known
    // numbers show enough points.
    throw WclBusy(
        "Warcraft Logs accepts no more requests at the moment. Perhaps your points of this hour are "
        "spent. They return within an hour.");
}

WclAnswer ask(const WclConnection& connection, const std::string& query, const JsonValue::Object& variables) {
    // A reference into the session, so a change below also holds for later queries. The copy in
    // the next line remembers what this question contained.
    auto& tellsRankingPoints = connection.session.tellsRankingPoints;
    const bool withRankingPoints = tellsRankingPoints;
    const auto response = send_signed_in(connection, write_question(query, variables, withRankingPoints));
    // This does not return, so the code below never sees a refusal because of too many requests.
    if (response.status == 429) throw_refusal(connection);
    learn_points(connection.session, response.body);
    const auto status = status_text(response.status);
    Parts parts;
    try {
        parts = take_apart(response.body);
    } catch (const JsonError& error) {
        throw Failure("Invalid JSON from Warcraft Logs API (HTTP " + status + "): " + error.what());
    }
    auto& [data, errors] = parts;
    // A site that does not know the ranking fields rejects the whole query. The session then stops
    // asking for them and the query is sent again. That second run has withRankingPoints unset and
    // cannot come here, so it happens once.
    if (withRankingPoints && !data && !errors.empty() && contains(errors.front(), "databaseLimitPerHour")) {
        tellsRankingPoints = false;
        return ask(connection, query, variables);
    }
    WclAnswer answer;
    if (!errors.empty()) answer.error = "Warcraft Logs API error: " + errors.front();
    answer.lacksRankings = std::ranges::find(errors, rankingPointsSpent) != errors.end();
    // Errors are only fatal without data. If a part arrived, the answer carries both the data and
    // the first error, and the caller decides.
    if (!errors.empty() && (!data || data == "null")) throw Failure(answer.error);
    // The status is only reported if the service gave no message of its own, which would say more.
    if (errors.empty() && !response.ok()) throw Failure("Warcraft Logs API returned HTTP " + status);
    if (!data) throw Failure("Warcraft Logs API returned an empty data payload.");
    answer.data = *std::move(data);
    return answer;
}

// A query with the site to which it goes. Answers are stored under this text.
std::string key_of(
    const WclConnection& connection, const std::string& query, const JsonValue::Object& variables) {
    // The endpoint keeps equal queries to different sites apart, while "sod" and "vanilla" share
    // their answers. The fields for the points are not in the key, so it stays the same when
    // tellsRankingPoints changes.
    return wcl_api_endpoint(connection.flavor, connection.site) + write_json(WclRequest{query, variables});
}

}  // namespace

std::string wcl_domain() {
    return parse_url(service_address(Service::warcraft_logs)).value_or(Url{}).host.value_or("");
}

std::string wcl_api_endpoint(Flavor flavor, const std::optional<std::string>& site) {
    return endpoint_of(choose_site(flavor, site).api);
}

// Uses the keyword, not the API: for "sod", pages are on its own host, although wcl_api_endpoint
// leads to "vanilla".
std::string wcl_site_base(Flavor flavor, const std::optional<std::string>& site) {
    return address_of(choose_site(flavor, site).keyword);
}

Flavor wcl_flavor(Flavor flavor, const std::optional<std::string>& site) {
    return choose_site(flavor, site).flavor;
}

// Each flavor in the table of sites must have a game, because the optional is read without a
// check.
Game wcl_game(Flavor flavor, const std::optional<std::string>& site) {
    return *traits_of(wcl_flavor(flavor, site)).game;
}

// Numbers below 1000 are treated as 0, so 6 looks for a game whose logsExpansion is 0, while 1002
// must match exactly.
std::optional<Flavor> flavor_of_wcl_expansion(std::uint32_t expansion) {
    constexpr std::uint32_t firstOfClassic = 1000;
    const auto wanted = expansion < firstOfClassic ? 0 : expansion;
    for (const auto& site : sites) {
        if (facts_of(wcl_game(site.flavor)).logsExpansion == wanted) return site.flavor;
    }
    return std::nullopt;
}

std::string fetch_wcl_access_token(const WclConnection& connection) {
    const std::string id(trim(connection.credentials.clientId)),
        secret(trim(connection.credentials.clientSecret));
    if (id.empty() || secret.empty())
        throw Failure(
            "Warcraft Logs API credentials are not configured yet. Click (?) for the 30-second setup guide.");
    const auto now = unix_time_secs();
    const auto site = choose_site(connection.flavor, connection.site).api;
    auto& tokens = connection.session.tokens;
    // Tokens are kept by API and client id, so "sod" and "vanilla" share one sign-in.
    if (auto token = tokens.find(site, id, now)) return *std::move(token);

    const ServiceWording wording = {
        .unreachable = "Could not reach Warcraft Logs OAuth server: {}",
        .invalid = "Invalid OAuth response from Warcraft Logs: {}",
    };
    const auto response = take_answer(wording, [&] {
        return connection.http.send({.method = "POST",
            .url = address_of(site) + "/oauth/token",
            .headers = {{"Authorization", "Basic " + to_base64(id + ':' + secret)},
                {"Content-Type", "application/x-www-form-urlencoded"}},
            .body = "grant_type=client_credentials"});
    });
    // If the service is busy, that does not mean that the credentials are wrong.
    if (response.status == 429 || response.status >= 500)
        throw worded(wording.unreachable, "HTTP " + status_text(response.status));
    // First any JSON is accepted. If it is not an object, it has no fields.
    const auto answer = read_answer<Perhaps<WclToken>>(wording, response).value_or(WclToken{});
    if (!response.ok()) {
        // The most telling text wins: the description, then the error's code, then a fixed phrase.
        const auto error = answer.error.value_or("Invalid client credentials");
        throw WclRejection("Warcraft Logs rejected your API credentials (" +
                           answer.error_description.value_or(error) +
                           "). Make sure Public Client was left unchecked.");
    }
    if (!answer.access_token) throw Failure("Warcraft Logs OAuth response did not include an access_token.");

    const auto lifetime = answer.expires_in.value_or(lifetimeSecs);
    // A huge lifetime would make the sum wrap around to a time in the past, so it is cut to what
    // still fits. Since `now` was read before the request, the token ends a little early rather
    // than late.
    const auto longest = std::numeric_limits<std::uint64_t>::max() - now;
    tokens.keep({std::string(site), id, *answer.access_token, now + std::min(lifetime, longest)});
    return *answer.access_token;
}

std::uint64_t half_an_hour_if_complete(const WclAnswer& answer) {
    return answer.error.empty() ? halfAnHour : 0;
}

WclAnswer ask_wcl(const WclConnection& connection, const std::string& query,
    const JsonValue::Object& variables, const WclLifetime& lifetime) {
    const auto key = key_of(connection, query, variables);
    // Only the data are stored. An answer from the store does not tell which errors came with it
    // the first time.
    if (auto known = connection.session.answer_to(key, unix_time_secs())) return {*std::move(known)};
    auto answer = ask(connection, query, variables);
    // Without a lifetime function, nothing is stored.
    const auto seconds = lifetime ? lifetime(answer) : 0;
    if (seconds != 0) connection.session.keep(key, answer.data, unix_time_secs(), seconds);
    return answer;
}

std::optional<WclAnswer> ask_wcl_if_cheap(const WclConnection& connection, std::uint32_t rankingPoints,
    const std::string& query, const JsonValue::Object& variables, const WclLifetime& lifetime) {
    const auto key = key_of(connection, query, variables);
    const auto now = unix_time_secs();
    // A stored answer costs no points, so it is used even if none can be spared.
    if (!connection.session.answer_to(key, now) && !connection.session.can_spare(rankingPoints, now))
        return std::nullopt;
    return ask_wcl(connection, query, variables, lifetime);
}

std::string wcl_graphql_details(
    const WclConnection& connection, const std::string& query, const JsonValue::Object& variables) {
    // Answers without rankings are not stored, other incomplete ones for 5 minutes, and complete
    // ones for 30.
    const auto lifetime = [](const WclAnswer& answer) {
        return answer.lacksRankings ? 0 : answer.error.empty() ? halfAnHour : partsLastSecs;
    };
    try {
        // WclBusy is itself a Failure, so it must be caught first. Otherwise a refusal would look
        // like missing details. Rejected credentials do become "null" here.
        return ask_wcl(connection, query, variables, lifetime).data;
    } catch (const WclBusy&) {
        throw;
    } catch (const Failure&) {
        return "null";
    }
}

std::string words_for_missing(std::string_view what, const WclSession& session) {
    const auto now = unix_time_secs();
    // If nothing is known about the hour, a whole one is assumed, which gives 60 minutes below.
    const auto hour = session.hour(now).value_or(WclHour{.end = now + 3600});
    // The cast cuts fractions, so less than one point counts as spent.
    const auto left = std::uint32_t(hour.rankingPointsLeft());
    const auto points =
        hour.rankingPoints ? fill("{} ranking points", *hour.rankingPoints) : std::string("ranking points");
    // `what` must not be empty, because substr(1) would throw. With 500 of 2000 points left, the
    // reason reads "the last 500 of your 2000 ranking points of this hour are kept for kills and
    // parses".
    return fill("{} are missing, because {} of this hour are {}. {} return in {} min.",
        upper(what.substr(0, 1)) + std::string(what.substr(1)),
        left == 0 ? "your " + points : fill("the last {} of your {}", left, points),
        left == 0 ? "spent" : "kept for kills and parses",
        left == 0 ? "They" : "All",
        (hour.end - now + 59) / 60);
}

}  // namespace tallowick
