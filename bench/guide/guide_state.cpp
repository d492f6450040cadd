// Measures what the leveling guide costs while the game runs: ten characters, a guide of 3,000 steps, and a
// companion's file of 100 MB.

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

// The time of the fastest round, without the time that `prepare` takes.
void report(
    const char* name, const std::function<void()>& work, const std::function<void()>& prepare = [] {}) {
    using Milliseconds = std::chrono::duration<double, std::milli>;
    // Longer than a round can plausibly take, so the first round replaces it.
    Milliseconds best(1e9);
    for (int round = 0; round != 15; ++round) {
        prepare();
        const auto start = std::chrono::steady_clock::now();
        work();
        best = std::min<Milliseconds>(best, std::chrono::steady_clock::now() - start);
    }
    std::printf("  %-46s %7.2f ms\n", name, best.count());
}

// The official guide, repeated until it is long enough.
GuideDataset long_guide(GuideDataset guide) {
    // A copy, because adding to guide.steps while walking through it would invalidate the
    // iterators. The guide needs at least one step, or the outer loop would never end.
    const auto once = guide.steps;
    for (int turn = 1; guide.steps.size() < steps; ++turn) {
        for (auto step : once) {
            // Keeps the ids unique: the first repetition of "s1-a788" becomes "s1-a788-1". The
            // first pass keeps its ids, so main() can still name a step by the original one.
            step.id += "-" + std::to_string(turn);
            if (guide.steps.size() < steps) guide.steps.push_back(std::move(step));
        }
    }
    return guide;
}

std::string saved_variables(std::size_t size, int level) {
    std::string text = "\nTallowickCompanionDB = {\n[\"codex\"] = {\n[\"items\"] = {\n";
    const std::string item =
        "] = {\n[\"name\"] = \"Blade of the Bear\",\n[\"ilvl\"] = 60,\n[\"lines\"] = {\n\"+9 "
        "Strength\",\n},\n},\n";
    // The size counts only up to the end of the items, and the characters come on top. With a size
    // of 0 there are no items at all, as the text is already longer.
    for (int id = 1; text.size() < size; ++id) text += "[" + std::to_string(id) + item;
    text += "},\n},\n[\"characters\"] = {\n";
    for (int i = 0; i != characters; ++i) {
        text +=
            "[\"Everlook - Hero" + std::string(i + 1, 'a') +
            "\"] = {\n[\"class\"] = \"WARRIOR\",\n[\"raceKey\"] = \"orc\",\n[\"realm\"] = \"Everlook\",\n" +
            "[\"level\"] = " + std::to_string(level) + ",\n[\"quests\"] = {\n[\"completedCsv\"] = \"";
        // Each character has 1,301 finished quests: 700 to 1999, then 1, which closes the list
        // without a comma at its end.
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
    report("filling in what the steps leave out", [&] { normalize_dataset_steps(official); });
    report("loading the official guide", [&] { load_builtin_guide_dataset(folder.path()); });
    report("counting its steps for the list of packs", [&] { measure_builtin_guide(folder.path()); });

    LevelingPackFile pack;
    pack.pack.id = "long";
    pack.dataset = official;
    store_leveling_pack(guide, client, pack, true, PackOrigin::file);
    const auto text = saved_variables(100'000'000, 20);
    const auto save = [&] { replace_file(saved, text); };
    const auto ask = [&] { get_guide_state(guide, client, std::nullopt); };
    // The file must exist before the first state is asked for. These two calls keep the work of
    // the first reading out of the next measurement.
    save(), ask(), ask();
    report("asking for the state, nothing new", ask);
    // Writes the same text again before each round, outside the measured time.
    report("asking for it after the game saved", ask, save);
    int note = 0;
    const auto hero = guide.progress.read().characters[0].id;
    // The number goes up each round, so each note differs from the one before and is a real
    // change.
    report("a change by the player",
        [&] { set_guide_step_note(guide, client, hero, "s1-a788", std::to_string(++note)); });

    // The official guide, as most players have it. The page asks for the first state when it opens.
    replace_file(saved, saved_variables(0, 30));
    // A second folder for the store, while the client and its saved file stay in the first one.
    const TemporaryFolder home;
    // Optional, so that start() can destroy the store and build a new one on the same folder. What
    // earlier rounds left in that folder stays there.
    std::optional<GuideStore> own;
    const auto start = [&] {
        own.reset();
        own.emplace(home.path(), [] { return std::string("0.107.5"); });
    };
    const auto look = [&] { get_guide_state(*own, client, std::nullopt); };
    // One start before the measurement, so that no measured round begins with an empty folder. The
    // lines below also need its progress, as value() throws without a last character.
    start(), look();
    report("the first state after the start", look, start);
    const auto player = own->progress.read().lastCharacterId.value();
    const auto route = read_json<CharacterGuide>(get_character_guide(*own, client, player).json).steps;
    set_guide_active_step(*own, client, player, route[600].id);
    std::string next;
    // Before each round, outside the measured time, the second function looks up the next open
    // step. The click marks it as done, so the following round gets another one.
    report(
        "a click on the page, 600 steps into the guide",
        [&] { set_guide_step_status(*own, client, player, next, "done"); },
        [&] {
            const auto state = get_guide_state(*own, client, std::nullopt).json;
            next = read_json<GuideStatePayload>(state).upNext.steps.front();
        });
}
