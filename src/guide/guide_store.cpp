#include "guide_store.h"

#include "failure.h"
#include "normalize_dataset.h"
#include "official_guide.h"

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
            std::move(official.dataset)};
    }
    auto file = packs.read(packId);
    if (file.dataset.classGuides.empty()) file.dataset.classGuides = load_bundled_class_guides();
    return {std::string(packId),
        file.pack.name,
        "pack:" + std::string(packId),
        normalize_dataset_steps(std::move(file.dataset))};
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
