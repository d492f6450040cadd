/*
 * Loads the leveling guide, adapts it to a client's game and keeps one finished guide per game in
 * `guides_`. `active` looks there first; on a miss, `load_active` reads the saved pack id,
 * `load_guide` builds the guide, and `enter` adapts and stores it. `enter` also compares the steps
 * with the stored list of known steps and passes new ones on to the characters' saved progress
 * before it updates that list. Callers share the stored guides as pointers to const, so a guide is
 * changed only before it is stored.
 */
#include "guide_store.h"

#include "client_guide.h"
#include "digest.h"
#include "failure.h"
#include "guidance.h"
#include "known_steps.h"
#include "pack_marks.h"
#include "text.h"

namespace tallowick {
namespace {

std::optional<Game> game_of(const ChosenClient& client) {
    return client ? traits_of(client->flavor).game : std::nullopt;
}

}  // namespace

ActiveGuide make_active(OfficialGuide guide) {
    return {.packId = std::string(builtInPack),
        .packName = std::string(builtInPackName),
        .source = std::move(guide.source),
        .flavor = "forever",
        .dataset = std::move(guide.dataset)};
}

GuideStore::GuideStore(fs::path folder, std::string (*reportedVersion)())
    : folder(folder), reportedVersion(reportedVersion), progress(folder), packs(folder / "leveling_packs") {}

ActiveGuide GuideStore::load_guide(std::string_view packId) {
    if (packId.empty() || packId == builtInPack) return make_active(load_builtin_guide_dataset(folder));
    auto file = packs.read(packId);
    ActiveGuide guide{.packId = std::string(packId),
        .packName = file.pack.name,
        .source = "pack:" + std::string(packId),
        .flavor = file.pack.flavor,
        .faction = ascii_lower(trim(file.pack.faction)),
        .dataset = std::move(file.dataset)};
    guide.likeness = likeness_of(guide.dataset.steps);
    guide.copies = packs.find_copies(guide, packs_with_marks(progress.read()));
    prepare(guide);
    return guide;
}

// The guides of other games come from the former pack, so all are dropped. They are made again
// from the saved `activePackId`, which is not written here.
void GuideStore::activate(ActiveGuide guide, const ChosenClient& client) {
    guides_.clear();
    enter(std::move(guide), client);
}

GuideStore::Guide GuideStore::enter(ActiveGuide guide, const ChosenClient& client) {
    const auto game = game_of(client);
    guide = adapt_to_game(std::move(guide), game);
    guide.fingerprint = fnv1a_hex(write_json(guide.dataset));
    KnownStepsFile known(folder, guide.packId, game);
    auto steps = list_steps(guide.dataset.steps, known.steps());
    for (const auto& step : steps) {
        if (step.isNew && !is_in_order(guide)) guide.newSteps.insert(step.id);
    }
    auto& entered = guides_[game];
    entered = std::make_shared<const ActiveGuide>(std::move(guide));
    // The list is replaced only once the characters have the new steps. If saving them fails, the
    // old list stays, so the next `enter` finds the same steps new again.
    if (steps != known.steps() && pass_new_steps_for_all(*entered, client)) known.replace(std::move(steps));
    return entered;
}

// Characters whose game belongs to another client wait until it is read. Returns false if the marks could not
// be saved. Then it is tried again the next time.
bool GuideStore::pass_new_steps_for_all(const ActiveGuide& guide, const ChosenClient& client) {
    if (guide.newSteps.empty()) return true;
    const auto seen = client ? companions.read_companion_guide_live(*client)
                             : std::make_shared<const std::vector<CompanionGuideCharacter>>();
    bool isBehind = false;
    const bool isSaved = progress.note([&](GuidePersistedState& state) {
        for (auto& character : state.characters) {
            const bool playsHere = !character.flavor || traits_of(*character.flavor).game == game_of(client);
            const bool isElsewhere = client && character.charKey && character.clientId != client->id;
            if (playsHere && !isElsewhere)
                isBehind |= pass_new_steps(character, find_seen(seen, character), guide);
        }
        return isBehind;
    });
    // A false result from `note` counts as a failure only if a character had to change.
    return isSaved || !isBehind;
}

// The pack that was active last. If it can no longer be read, all characters go back to the official guide.
ActiveGuide GuideStore::load_active() {
    const auto packId = progress.read().activePackId.value_or("");
    try {
        auto guide = load_guide(packId);
        // A pack without steps is treated like an unreadable one.
        if (!guide.dataset.steps.empty()) return guide;
    } catch (const Failure&) {
    }
    progress.note([](GuidePersistedState& state) {
        change_pack(state, std::string(builtInPack));
        return true;
    });
    // This is outside the `try`, so a failure of the built-in guide reaches the caller.
    return load_guide(builtInPack);
}

GuideStore::Guide GuideStore::active(const ChosenClient& client) {
    const auto made = guides_.find(game_of(client));
    return made == guides_.end() ? enter(load_active(), client) : made->second;
}

std::string GuideStore::active_pack() {
    // `activate` empties the map before it enters a pack, so the first entry can name it. With an
    // empty map the guide is loaded in full, because an unreadable pack changes the answer.
    return guides_.empty() ? load_active().packId : guides_.begin()->second->packId;
}

}  // namespace tallowick
