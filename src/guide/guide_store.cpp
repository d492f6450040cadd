#include "guide_store.h"

#include "failure.h"
#include "former_guide.h"
#include "normalize_dataset.h"
#include "official_guide.h"
#include "step_progress.h"

namespace tallowick {

GuideStore::GuideStore(fs::path folder, std::string (*reportedVersion)())
    : folder(folder),
      reportedVersion(reportedVersion),
      progress(folder / "guide_progress.json"),
      packs(folder / "leveling_packs") {}

ActiveGuide GuideStore::load_guide(std::string_view packId) const {
    if (packId.empty() || packId == builtInPack) {
        auto official = load_builtin_guide_dataset(folder);
        return {std::string(builtInPack),
            std::string(builtInPackName),
            std::move(official.source),
            "forever",
            std::move(official.dataset)};
    }
    auto file = packs.read(packId);
    if (file.dataset.classGuides.empty()) file.dataset.classGuides = load_bundled_class_guides();
    return {std::string(packId),
        file.pack.name,
        "pack:" + std::string(packId),
        file.pack.flavor,
        normalize_dataset_steps(std::move(file.dataset))};
}

void GuideStore::activate(ActiveGuide guide) {
    active_ = std::make_shared<const ActiveGuide>(std::move(guide));
    carry_progress_over();
}

// guide_steps.json holds what the steps of each guide were when its progress was made.
void GuideStore::carry_progress_over() {
    const auto file = folder / "guide_steps.json";
    using KnownSteps = std::map<std::string, FormerSteps>;  // by pack
    auto known = try_read_json<KnownSteps>(read_file(file).value_or("")).value_or(KnownSteps());
    auto& former = known[active_->packId];
    const auto& steps = active_->dataset.steps;
    auto today = list_steps(steps);
    if (write_json(former) == write_json(today)) return;

    if (former.empty() && active_->packId == builtInPack) former = first_official_steps();
    if (!former.empty() && !progress.read().characters.empty()) {
        const bool isSaved = progress.note([&](GuidePersistedState& state) {
            for (auto& character : state.characters) {
                character.progress = carry_over(character.progress, character.settings, former, steps);
                forget_history(character);
            }
            return true;
        });
        if (!isSaved) return;  // it is done again the next time
    }
    former = std::move(today);
    replace_file(file, write_json(known));
}

std::shared_ptr<const ActiveGuide> GuideStore::active() {
    if (active_) return active_;
    const auto packId = progress.read().activePackId.value_or("");
    try {
        auto guide = load_guide(packId);
        if (!guide.dataset.steps.empty()) activate(std::move(guide));
    } catch (const Failure&) {  // the pack is gone, so the official guide serves
    }
    if (!active_) activate(load_guide(builtInPack));
    return active_;
}

}  // namespace tallowick
