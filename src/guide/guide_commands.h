#pragma once

#include "character_guide.h"
#include "cooldowns.h"
#include "guide_state.h"
#include "http.h"
#include "store.h"

// The page's commands for the leveling guide. Every function takes the store's lock itself.
namespace tallowick {

WrittenJson<GuideDataset> get_leveling_guide_dataset(GuideStore& guide, const ChosenClient& client);
GuideStateJson get_guide_state(
    GuideStore& guide, const ChosenClient& client, const std::optional<std::string>& catchUpCharacterId);

// Returns nothing if the page already has the newest state, which `number` tells. The page asks every four
// seconds while the game runs, so that has to cost little.
WrittenJson<std::optional<GuideStatePayload>> get_guide_news(
    GuideStore& guide, const ChosenClient& client, std::uint32_t number);

// The active guide for a character. Without a character, everything but the steps.
WrittenJson<CharacterGuide> get_character_guide(
    GuideStore& guide, const ChosenClient& client, const std::optional<std::string>& characterId);

// Downloads today's official guide, also for the game's clients. If a pack is active, it stays active.
WrittenJson<GuideDataset> refresh_leveling_guide(
    const AppStore& store, GuideStore& guide, HttpClient& http, const ChosenClient& client);

// Characters
GuideStateJson add_guide_character(GuideStore& guide, const ChosenClient& client, const std::string& name);
GuideStateJson rename_guide_character(
    GuideStore& guide, const ChosenClient& client, const std::string& characterId, const std::string& name);
GuideStateJson select_guide_character(
    GuideStore& guide, const ChosenClient& client, const std::string& characterId);
GuideStateJson delete_guide_character(
    GuideStore& guide, const ChosenClient& client, const std::string& characterId);
GuideStateJson update_guide_route_settings(GuideStore& guide, const ChosenClient& client,
    const std::string& characterId, GuideRouteSettings settings);

// The profession cooldowns of all characters except those that the player removed. Throws a Failure if the
// disk with the add-ons is not connected.
TradeskillCooldowns read_tradeskill_cooldowns(
    const AppStore& store, GuideStore& guide, const WowClient& client);

// Progress
GuideStateJson set_guide_step_status(GuideStore& guide, const ChosenClient& client,
    const std::string& characterId, const std::string& stepId, const std::optional<std::string>& status);
GuideStateJson set_guide_active_step(
    GuideStore& guide, const ChosenClient& client, const std::string& characterId, const std::string& stepId);
GuideStateJson set_guide_step_note(GuideStore& guide, const ChosenClient& client,
    const std::string& characterId, const std::string& stepId, const std::string& note);
GuideStateJson undo_guide_progress(
    GuideStore& guide, const ChosenClient& client, const std::string& characterId);
GuideStateJson redo_guide_progress(
    GuideStore& guide, const ChosenClient& client, const std::string& characterId);
GuideStateJson catch_up_guide_by_level(GuideStore& guide, const ChosenClient& client,
    const std::string& characterId, const std::optional<std::uint32_t>& overrideLevel);

// Backups of all characters, as a text that the player keeps
std::string export_guide_backup(const AppStore& store, GuideStore& guide);
GuideStateJson import_guide_backup(
    const AppStore& store, GuideStore& guide, const ChosenClient& client, const std::string& rawJson);

}  // namespace tallowick
