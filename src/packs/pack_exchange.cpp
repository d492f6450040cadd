#include "pack_exchange.h"

#include <algorithm>

#include "app_config.h"
#include "leveling_packs.h"
#include "pack_codes.h"
#include "pack_commands.h"
#include "server.h"
#include "session.h"
#include "share_codes.h"
#include "text.h"

namespace tallowick {
namespace {

struct PackPublishBody {
    std::string description, faction, flavor;
    std::optional<std::string> id;  // the id of the pack on the server that is replaced
    std::string kind, name;
    JsonValue payload;
    std::string tagline;
    std::vector<std::string> tags;
    std::string version;
};

constexpr auto describe(Type<PackPublishBody>) {
    return record(field<&PackPublishBody::description>,
        field<&PackPublishBody::faction>,
        field<&PackPublishBody::flavor>,
        field<&PackPublishBody::id>,
        field<&PackPublishBody::kind>,
        field<&PackPublishBody::name>,
        field<&PackPublishBody::payload>,
        field<&PackPublishBody::tagline>,
        field<&PackPublishBody::tags>,
        field<&PackPublishBody::version>);
}

template <class Content>
JsonValue payload_of(const Content& content) {
    return read_json<JsonValue>(write_json(content));
}

CommunityPackSummary publish(
    const AppStore& store, HttpClient& http, const std::string& what, const PackPublishBody& body) {
    const ServiceWording wording{"Failed uploading " + what + " pack: {}",
        "Tallowick Cloud refused the " + what + " pack (HTTP {})",
        "Invalid upload response: {}"};
    const auto answer = ask_server(store,
        http,
        wording,
        "/api/v1/packs",
        {.method = "POST", .headers = {{"Content-Type", "application/json"}}, .body = write_json(body)});
    return read_answer<CommunityPackSummary>(wording, answer);
}

std::uint64_t not_negative(std::int64_t number) { return std::max<std::int64_t>(number, 0); }

void link(CustomAddonPack& pack, const CommunityPackSummary& published) {
    pack.serverId = published.id;
    pack.author = published.authorName;
    pack.version = published.version;
    pack.tags = published.tags;
    pack.downloads = not_negative(published.downloads);
    pack.updatedAt = not_negative(published.updatedAt);
}

// Whether the player has published this pack. The server does not always tell that in the pack's own data, so
// the list of the player's packs is loaded.
bool is_own(const AppStore& store, HttpClient& http, const std::string& serverId) {
    if (!session_token(store)) return false;
    const auto mine =
        search_community_packs(store, http, {.kind = "leveling", .sort = "recent", .mineOnly = true}).packs;
    return std::ranges::find(mine, serverId, &CommunityPackSummary::id) != mine.end();
}

// If the server cannot tell who owns a downloaded pack, it counts as somebody else's.
PackOrigin origin_of(const AppStore& store, HttpClient& http, const CommunityPackSummary& published) {
    try {
        const bool isOwn = published.isOwner || is_own(store, http, published.id);
        return isOwn ? PackOrigin::ownOnServer : PackOrigin::server;
    } catch (const Failure&) {
        return PackOrigin::server;
    }
}

LevelingPackMeta described_by(const CommunityPackSummary& published, LevelingPackMeta meta) {
    meta.name = published.name;
    meta.tagline = published.tagline;
    meta.description = published.description;
    meta.flavor = published.flavor;
    meta.faction = published.faction;
    meta.version = published.version;
    meta.tags = published.tags;
    meta.author = published.authorName;
    meta.serverId = published.id;
    meta.publishedAt = not_negative(published.updatedAt);
    return meta;
}

// The game for which a pack on the server is made. If the text is unknown, `forever` is assumed.
Flavor parse_pack_flavor(std::string_view text) {
    const auto wanted = ascii_lower(trim(text));
    const auto texts = describe(Type<Flavor>{}).texts;
    const auto found = std::ranges::find(texts, wanted);
    const auto flavor = found == texts.end() ? Flavor::unknown : Flavor(found - texts.begin());
    return flavor == Flavor::unknown ? Flavor::forever : flavor;
}

}  // namespace

CommunityPackSummary publish_addon_pack_to_server(
    AppStore& store, HttpClient& http, const AddonPackToPublish& pack) {
    require_pack_session(store);
    if (pack.addons.empty()) throw Failure("Select at least 1 addon to publish.");
    const auto published = publish(store,
        http,
        "addon",
        {.description = pack.description,
            .faction = "all",
            .flavor = std::string(text_of(pack.flavor)),
            .id = pack.serverPackId,
            .kind = "addon",
            .name = pack.name,
            .payload = payload_of(ExportedAddonPack{.version = 1,
                .flavor = pack.flavor,
                .name = pack.name,
                .tagline = pack.tagline,
                .addons = pack.addons}),
            .tagline = pack.tagline,
            .tags = pack.tags,
            .version = pack.version});
    if (!pack.localPackId) return published;
    try {
        store.update_config([&](AppConfig& config) {
            const auto local = std::ranges::find(config.customPacks, *pack.localPackId, &CustomAddonPack::id);
            if (local != config.customPacks.end()) link(*local, published);
        });
    } catch (const Failure&) {
        // The pack was published, even if that could not be stored here.
    }
    return published;
}

CustomAddonPack pull_community_addon_pack(
    AppStore& store, HttpClient& http, const std::string& serverPackId) {
    const auto [published, payload] = fetch_community_pack(store, http, serverPackId, false);
    if (published.kind != "addon") throw Failure("That community pack is not an Addon Pack.");
    CustomAddonPack pack{
        .name = published.name, .tagline = published.tagline, .flavor = parse_pack_flavor(published.flavor)};
    try {
        pack.addons = read_json<ExportedAddonPack>(payload).addons;
    } catch (const JsonError& error) {
        throw Failure("Invalid addon pack payload: " + std::string(error.what()));
    }
    if (pack.addons.empty()) throw Failure("Downloaded addon pack contains no addons.");
    link(pack, published);

    store.update_config([&](AppConfig& config) {
        auto& packs = config.customPacks;
        auto linked = std::ranges::find(packs, pack.serverId, &CustomAddonPack::serverId);
        if (linked != packs.end()) {
            pack.id = linked->id;
        } else {
            pack.id = "community-" + published.id;
            // If the player downloads a pack and then publishes it as their own, it keeps this id.
            while (std::ranges::find(packs, pack.id, &CustomAddonPack::id) != packs.end())
                pack.id += "-again";
            linked = packs.emplace(packs.begin());
        }
        *linked = pack;
    });
    return pack;
}

CommunityPackSummary publish_leveling_pack_to_server(
    const AppStore& store, HttpClient& http, GuideStore& guide, const LevelingPackToPublish& pack) {
    require_pack_session(store);
    auto file = build_leveling_pack_file(guide, pack.localPackId);
    auto& meta = file.pack;
    meta.name = trim(pack.name);
    meta.tagline = trim(pack.tagline);
    meta.description = trim(pack.description);
    meta.flavor = trim(pack.flavor);
    meta.faction = trim(pack.faction);
    meta.version = trim(pack.version);
    meta.tags = pack.tags;
    meta.author.clear();  // the server knows the player's name from the session
    file.dataset.title = meta.name;
    // If the server no longer has the pack, or it belongs to somebody else, a new pack is published.
    const bool isRenewal =
        pack.localPackId != builtInPack && meta.serverId && is_own(store, http, *meta.serverId);
    const auto published = publish(store,
        http,
        "leveling",
        {.description = meta.description,
            .faction = meta.faction,
            .flavor = meta.flavor,
            .id = isRenewal ? meta.serverId : std::nullopt,
            .kind = "leveling",
            .name = meta.name,
            .payload = payload_of(file),
            .tagline = meta.tagline,
            .tags = meta.tags,
            .version = meta.version});
    try {
        update_local_pack_meta(guide, pack.localPackId, described_by(published, {}));
    } catch (const Failure&) {
        // The pack was published, even if that could not be stored here.
    }
    return published;
}

LevelingPackSummary pull_community_leveling_pack(const AppStore& store, HttpClient& http, GuideStore& guide,
    const ChosenClient& client, const std::string& serverPackId, bool activate) {
    const auto [published, payload] = fetch_community_pack(store, http, serverPackId, false);
    if (published.kind != "leveling") throw Failure("That community pack is not a Leveling Pack.");
    auto file = parse_leveling_pack_input(write_json(payload));
    file.pack = described_by(published, file.pack);
    const auto origin = origin_of(store, http, published);
    return store_leveling_pack(guide, client, std::move(file), activate, origin);
}

}  // namespace tallowick
