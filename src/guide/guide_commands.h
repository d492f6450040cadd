#pragma once

#include "character_guide.h"
#include "cooldowns.h"
#include "guide_state.h"
#include "http.h"
#include "store.h"

// What the page asks of the leveling guide. Every function takes the store's lock for itself.
namespace tallowick {

WrittenJson<GuideDataset> get_leveling_guide_dataset(GuideStore& guide, const ChosenClient& client);
GuideStateJson get_guide_state(
    GuideStore& guide, const ChosenClient& client, const std::optional<std::string>& catchUpCharacterId);

// The state when it is another one than that of this number, which the page has; else nothing. The page asks
// so every four seconds beside a running game.
WrittenJson<std::optional<GuideStatePayload>> get_guide_news(
    GuideStore& guide, const ChosenClient& client, std::uint32_t number);

// The active guide as a character follows it; without one, all but the steps.
WrittenJson<CharacterGuide> get_character_guide(
    GuideStore& guide, const ChosenClient& client, const std::optional<std::string>& characterId);

// Downloads the official guide of today, also for the game's clients. With a pack active, the pack stays.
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

// The profession cooldowns of all characters but those that the player has removed. Throws a Failure where
// the add-ons' disk is away.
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
std::string export_guide_backup(GuideStore& guide);
GuideStateJson import_guide_backup(
    const AppStore& store, GuideStore& guide, const ChosenClient& client, const std::string& rawJson);

}  // namespace tallowick
