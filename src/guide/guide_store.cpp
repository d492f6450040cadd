#include "guide_store.h"

#include "client_guide.h"
#include "failure.h"
#include "guidance.h"
#include "known_steps.h"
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
    : folder(folder),
      reportedVersion(reportedVersion),
      progress(folder / "guide_progress.json"),
      packs(folder / "leveling_packs") {}

ActiveGuide GuideStore::load_guide(std::string_view packId) const {
    if (packId.empty() || packId == builtInPack) return make_active(load_builtin_guide_dataset(folder));
    auto file = packs.read(packId);
    if (file.dataset.classGuides.empty()) file.dataset.classGuides = load_bundled_class_guides();
    ActiveGuide guide{.packId = std::string(packId),
        .packName = file.pack.name,
        .source = "pack:" + std::string(packId),
        .flavor = file.pack.flavor,
        .faction = ascii_lower(trim(file.pack.faction)),
        .dataset = std::move(file.dataset)};
    guidance_of(guide).prepare(guide);
    return guide;
}

void GuideStore::activate(ActiveGuide guide, const ChosenClient& client) {
    guides_.clear();
    enter(std::move(guide), client);
}

GuideStore::Guide GuideStore::enter(ActiveGuide guide, const ChosenClient& client) {
    const auto game = game_of(client);
    auto& entered = guides_[game];
    entered = std::make_shared<const ActiveGuide>(adapt_to_game(std::move(guide), game));
    note_steps(*entered, game);
    return entered;
}

// guide_steps.json holds the steps that each guide had when its characters were last brought up to date.
void GuideStore::note_steps(const ActiveGuide& guide, std::optional<Game> game) {
    const auto file = folder / "guide_steps.json";
    auto known = try_read_json<std::map<std::string, KnownSteps>>(read_file(file).value_or(""))
                     .value_or(std::map<std::string, KnownSteps>());
    const auto name = guide.packId + (game ? " " + std::string(text_of(*game)) : "");
    const auto former = known[known.contains(name) ? name : guide.packId];
    auto today = list_steps(guide.dataset.steps);
    if (former == today) return;

    bool isBehind = false;
    const bool isKnown = !guidance_of(guide).is_in_order();
    const bool isSaved = progress.note([&](GuidePersistedState& state) {
        for (auto& character : state.characters) {
            const bool playsHere = !character.flavor || traits_of(*character.flavor).game == game;
            if (isKnown && playsHere) isBehind |= pass_new_steps(character, guide.dataset, former);
        }
        return isBehind;
    });
    if (isBehind && !isSaved) return;  // it is done again the next time
    known[name] = std::move(today);
    replace_file(file, write_json(known));
}

// The pack that was active last. The official guide stands in for one that is gone.
ActiveGuide GuideStore::load_active() {
    const auto packId = progress.read().activePackId.value_or("");
    try {
        auto guide = load_guide(packId);
        if (!guide.dataset.steps.empty()) return guide;
    } catch (const Failure&) {
    }
    return load_guide(builtInPack);
}

GuideStore::Guide GuideStore::active(const ChosenClient& client) {
    const auto made = guides_.find(game_of(client));
    return made == guides_.end() ? enter(load_active(), client) : made->second;
}

std::string GuideStore::active_pack() {
    return guides_.empty() ? load_active().packId : guides_.begin()->second->packId;
}

}  // namespace tallowick
