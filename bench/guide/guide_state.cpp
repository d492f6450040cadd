// What the leveling guide costs beside a running game: ten characters, a guide of 3,000 steps, and a companion's file of
// 100 MB.

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <functional>

#include "guide_commands.h"
#include "normalize_dataset.h"
#include "official_guide.h"
#include "pack_commands.h"
#include "text.h"

using namespace tallowick;

namespace {

constexpr int characters = 10;
constexpr std::size_t steps = 3000;

void report(const char* name, const std::function<void()>& work, int rounds = 15) {
    double best = 1e9;
    for (int round = 0; round != rounds; ++round) {
        const auto start = std::chrono::steady_clock::now();
        work();
        best = std::min(
            best, std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
    }
    std::printf("  %-52s %8.2f ms\n", name, best);
}

// The official guide, repeated until it is long enough.
GuideDataset long_guide(GuideDataset guide) {
    const auto once = guide.steps;
    for (int turn = 1; guide.steps.size() < steps; ++turn) {
        for (auto step : once) {
            step.id += "-" + std::to_string(turn);
            if (guide.steps.size() < steps) guide.steps.push_back(std::move(step));
        }
    }
    return guide;
}

std::string saved_variables(int level) {
    std::string text = "\nTallowickCompanionDB = {\n[\"codex\"] = {\n[\"items\"] = {\n";
    const std::string item =
        "] = {\n[\"name\"] = \"Blade of the Bear\",\n[\"ilvl\"] = 60,\n[\"lines\"] = {\n\"+9 Strength\",\n},\n},\n";
    for (int id = 1; text.size() < 100'000'000; ++id) text += "[" + std::to_string(id) + item;
    text += "},\n},\n[\"characters\"] = {\n";
    for (int i = 0; i != characters; ++i) {
        text += "[\"Everlook - Hero" + std::string(i + 1, 'a') +
                "\"] = {\n[\"class\"] = \"WARRIOR\",\n[\"raceKey\"] = \"orc\",\n[\"realm\"] = \"Everlook\",\n" +
                "[\"level\"] = " + std::to_string(level) + ",\n[\"quests\"] = {\n[\"completedCsv\"] = \"";
        for (int quest = 700; quest != 2000; ++quest) text += std::to_string(quest) + ",";
        text += "1\",\n},\n},\n";
    }
    return text + "},\n}\n";
}

}  // namespace

int main() {
    const TemporaryFolder folder;
    const auto client = [&] {
        WowClient client;
        client.path = folder.path() / "_forever_";
        client.id = client.addonsPath = folder.path() / "_forever_/Interface/AddOns";
        return std::optional(client);
    }();
    const auto saved = fs::path(client->path) / "WTF/Account/ONE/SavedVariables/TallowickCompanion.lua";
    fs::create_directories(saved.parent_path());

    GuideStore guide(folder.path(), [] { return std::string("0.107.5"); });
    const auto official = long_guide(load_builtin_guide_dataset(folder.path()).dataset);
    report("filling in what 3,000 steps leave out, over 58 routes", [&] { normalize_dataset_steps(official); });
    report("loading the official guide", [&] { load_builtin_guide_dataset(folder.path()); });
    report("counting its steps for the list of packs", [&] { measure_builtin_guide(folder.path()); });
    LevelingPackFile pack;
    pack.pack.id = "long";
    pack.dataset = official;
    store_leveling_pack(guide, client, pack, true);

    const auto ask = [&] { get_guide_state(guide, client, std::nullopt); };
    int level = 20;
    replace_file(saved, saved_variables(level));
    ask(), ask();
    report("asking for the state, nothing new", ask, 200);
    report("marking a step", [&] {
        const bool done = guide.progress.read().characters[0].progress.contains("s1-9999");
        (void)done;
        set_guide_step_note(guide, client, guide.progress.read().characters[0].id, "a", std::to_string(++level));
    });
    const auto text = saved_variables(level);
    double best = 1e9;
    for (int round = 0; round != 5; ++round) {
        replace_file(saved, text);
        const auto start = std::chrono::steady_clock::now();
        ask();
        best = std::min(best, std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
    }
    std::printf("  %-52s %8.2f ms\n", "asking after the game saved", best);
}
