/*
 * Carries out what players do with leveling packs: list, activate, delete, export, import and
 * change them. The public functions take the store's lock, directly or through the one they call,
 * and the helpers above them rely on it being held. Activating, deleting the active pack and
 * storing one that is or becomes active all go through switch_active_leveling_pack, which checks
 * the new guide, saves the progress and only then exchanges the guide. The client may be missing,
 * in which case the official guide is described as the one for WoW Forever.
 */
#include "pack_commands.h"

#include "build_settings.h"
#include "client_guide.h"
#include "clock.h"
#include "failure.h"
#include "flavors.h"
#include "guide_files.h"
#include "guide_state.h"
#include "official_guide.h"
#include "pack_codes.h"
#include "pack_flavors.h"
#include "pack_marks.h"
#include "step_progress.h"
#include "text.h"

namespace tallowick {
namespace {

// Players of older games use an adapted version of the official guide.
std::shared_ptr<const ActiveGuide> official_guide_in(GuideStore& guide, const WowClient& client) {
    // If the official guide is active, the store can supply it for this client. Otherwise another
    // pack is active, and the official guide is loaded and adapted just for this call, without
    // changing the active one.
    if (guide.active_pack() == builtInPack) return guide.active(client);
    auto official = make_active(load_builtin_guide_dataset(guide.folder));
    return std::make_shared<const ActiveGuide>(
        adapt_to_game(std::move(official), traits_of(client.flavor).game));
}

LevelingPackSummary describe_official_guide() {
    LevelingPackSummary summary;
    summary.name = builtInPackName;
    summary.tagline = "The way of the Horde through WoW Forever, step by step, with a plan for every class.";
    summary.description =
        "Official built-in Tallowick WoW Forever 1–60 Horde leveling guide and gold-optimized "
        "class/spec skill & talent plan.";
    summary.tags = {"forever", "horde", "1-60", "hyjal", "gold-saver"};
    return summary;
}

LevelingPackSummary describe_official_guide_in_older_games() {
    LevelingPackSummary summary;
    summary.name = "Official Horde 1–60";
    summary.tagline = "The way of the Horde, step by step, with a plan for every class.";
    summary.description =
        "Official built-in Tallowick 1–60 Horde leveling guide and gold-optimized class/spec plan.";
    summary.tags = {"horde", "1-60", "gold-saver"};
    return summary;
}

// Measuring is enough for WoW Forever. In older games the adapted guide may have another number of
// steps, so there it has to be built and its steps counted.
LevelingPackSummary summarize_official_guide(GuideStore& guide, const ChosenClient& client) {
    auto size = measure_builtin_guide(guide.folder);
    auto summary = describe_official_guide();
    if (client && traits_of(client->flavor).game != Game::forever) {
        const auto official = official_guide_in(guide, *client);
        size.steps = official->dataset.steps.size();
        if (!official->madeFor) summary = describe_official_guide_in_older_games();
    }
    summary.id = builtInPack;
    summary.flavor = "forever";
    summary.faction = "horde";
    summary.version = programVersion;
    summary.author = "Tallowick";
    summary.stepCount = size.steps;
    summary.chapterCount = size.chapters;
    summary.isBuiltin = true;
    summary.isActive = guide.active_pack() == builtInPack;
    return summary;
}

// The functions below are called while the store's lock is held.

LevelingPackList list_packs(GuideStore& guide, const ChosenClient& client) {
    // The official guide is put first, before the packs from the store.
    LevelingPackList list{guide.active_pack(), {summarize_official_guide(guide, client)}};
    for (auto& pack : guide.packs.list()) {
        // Set anew for each pack, so that only the official guide passes as built in and only the
        // active pack as active.
        pack.isBuiltin = false;
        pack.isActive = pack.id == list.activePackId;
        list.packs.push_back(std::move(pack));
    }
    return list;
}

// Takes the guide as it is for WoW Forever, not adapted to the player's game. The fork has an id
// of its own, so that it can be brought back as a separate pack beside the official one.
LevelingPackFile fork_official_guide(const GuideStore& guide) {
    LevelingPackFile file;
    file.pack.id = "my-forever-1-60-pack";
    file.pack.name = std::string(builtInPackName) + " (Custom Fork)";
    file.pack.tagline = "Customized WoW Forever 1–60 leveling route & class build pack.";
    file.pack.description =
        "Exported from Tallowick's Official WoW Forever 1–60 pack — edit steps, chapters, paths, or "
        "classGuides and import or publish!";
    file.pack.tags = {"forever", "horde", "1-60"};
    file.pack.updatedAt = unix_time_secs();
    file.dataset = load_builtin_guide_dataset(guide.folder).dataset;
    return file;
}

// Refuses a pack with which the rules fail for the selected character, before anything has changed.
void refuse_if_unfit(const ActiveGuide& guide, const GuidePersistedState& state) {
    // Only the settings of the character are taken over, not its progress. If no character was
    // selected last, the default settings are tried.
    GuideFollower follower;
    for (const auto& character : state.characters) {
        if (character.id == state.lastCharacterId) follower.settings = character.settings;
    }
    guide.rules.look_ahead(guide, follower);
}

// Every character has its own progress for each pack. It is saved before the active guide changes, with what
// the game has done in it until now.
void switch_active_leveling_pack(GuideStore& guide, const ChosenClient& client, std::string_view packId) {
    // Loading and checking come first because both may throw, and until then neither the progress
    // nor the active guide has been touched.
    auto next = guide.load_guide(packId);
    refuse_if_unfit(next, guide.progress.read());
    try {
        // Called for what it records, not for its result: it has to run while the former guide is
        // still active, or the latest marks would be missing from that pack.
        build_guide_state(guide, client);
    } catch (const Failure&) {
        // The rules may fail with the former guide. All the more the player must be able to leave it.
    }
    guide.progress.update([&](GuidePersistedState& state) {
        // Has to be determined before change_pack sets the new pack. It is true when the active
        // pack is activated once more, for example after store_leveling_pack has replaced its
        // content. Marks of steps that the new content no longer has are then dropped for all
        // characters.
        const bool isRenewed = state.activePackId == next.packId && next.packId != builtInPack;
        change_pack(state, next.packId);
        if (isRenewed) {
            for (auto& character : state.characters) forget_missing_steps(character, next.dataset.steps);
        }
        return true;
    });
    // `next` is given away here, so everything that needs its id or its steps has to come before.
    // The companion files follow last, since they are written for the guide that is now active.
    guide.activate(std::move(next), client);
    update_companion_guide_files(guide, client);
}

}  // namespace

LevelingPackList list_leveling_packs(GuideStore& guide, const ChosenClient& client) {
    const std::lock_guard guard(guide.lock);
    return list_packs(guide, client);
}

LevelingPackList activate_leveling_pack(
    GuideStore& guide, const ChosenClient& client, const std::string& packId) {
    const std::lock_guard guard(guide.lock);
    switch_active_leveling_pack(guide, client, trim(packId));
    return list_packs(guide, client);
}

LevelingPackList delete_local_leveling_pack(
    GuideStore& guide, const ChosenClient& client, const std::string& packId) {
    const auto id = trim(packId);
    if (id == builtInPack) throw Failure("The official built-in leveling pack cannot be deleted.");
    const std::lock_guard guard(guide.lock);
    // The official guide takes over before the pack is removed, so the active pack is never one
    // that is gone. If the switch fails, the pack stays.
    if (guide.active_pack() == id) switch_active_leveling_pack(guide, client, builtInPack);
    guide.packs.remove(id);
    return list_packs(guide, client);
}

// No id, an empty one or one of blanks alone means the active pack. The official guide is given
// out as a fork, not under its own id.
LevelingPackFile build_leveling_pack_file(GuideStore& guide, const std::optional<std::string>& packId) {
    const std::lock_guard guard(guide.lock);
    // Kept in a variable because trim returns a view into it.
    const auto given = packId.value_or("");
    const auto id = trim(given).empty() ? guide.active_pack() : std::string(trim(given));
    if (id == builtInPack) return fork_official_guide(guide);
    auto file = guide.packs.read(id);
    // These belong to the player's own copy and are not passed on with the pack.
    file.pack.files.clear();
    file.pack.isUnpublished.reset();
    return file;
}

std::string export_leveling_pack_json(GuideStore& guide, const std::optional<std::string>& packId) {
    // Takes no lock here, because build_leveling_pack_file does so itself.
    return write_pretty_json(build_leveling_pack_file(guide, packId));
}

std::string encode_leveling_pack_share_code(GuideStore& guide, const std::optional<std::string>& packId) {
    return encode_pack_share_code(build_leveling_pack_file(guide, packId));
}

LevelingPackSummary import_leveling_pack_input(
    GuideStore& guide, const ChosenClient& client, const std::string& rawInput, bool activate) {
    // Determined from the raw input, since the parsed pack no longer shows in which form it came.
    // Parsing is finished before the lock is taken, so a faulty input changes nothing.
    const auto origin = is_share_code(rawInput) ? PackOrigin::shareCode : PackOrigin::file;
    return store_leveling_pack(guide, client, parse_leveling_pack_input(rawInput), activate, origin);
}

LevelingPackSummary store_leveling_pack(
    GuideStore& guide, const ChosenClient& client, LevelingPackFile file, bool activate, PackOrigin origin) {
    const auto flavor = pack_flavor_of(client ? std::optional(client->flavor) : std::nullopt);
    const std::lock_guard guard(guide.lock);
    auto summary = guide.packs.store(file, origin, flavor, packs_with_marks(guide.progress.read()));
    // A pack that is already active is switched to again even without `activate`; otherwise the
    // program would go on with its former content. The pack is in the store by then, so a Failure
    // from the switch does not take it out again.
    summary.isActive = activate || guide.active_pack() == summary.id;
    if (summary.isActive) switch_active_leveling_pack(guide, client, summary.id);
    return summary;
}

void update_local_pack_meta(GuideStore& guide, const std::string& packId, const LevelingPackMeta& meta) {
    if (packId == builtInPack) return;
    const std::lock_guard guard(guide.lock);
    guide.packs.change_meta(packId, meta);
    // The active guide was loaded with the former metadata, so it has to be read again.
    if (guide.active_pack() == packId) guide.reload();
}

// Makes packs purely local again, with their content untouched. Several may have the same server
// id, so the search goes on after the first.
void unlink_local_packs(GuideStore& guide, const std::string& serverId) {
    const std::lock_guard guard(guide.lock);
    for (const auto& pack : guide.packs.list()) {
        if (pack.serverId != serverId) continue;
        // The whole metadata is read and written back, so that the fields not reset here are kept.
        auto meta = guide.packs.read(pack.id).pack;
        meta.serverId.reset();
        meta.publishedAt.reset();
        meta.isUnpublished.reset();
        guide.packs.change_meta(pack.id, meta);
    }
}

}  // namespace tallowick
