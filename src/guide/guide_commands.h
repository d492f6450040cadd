#pragma once

#include "guide_store.h"
#include "http.h"

// What the page asks of the leveling guide. Every function takes the store's lock for itself.
namespace tallowick {

JsonText get_leveling_guide_dataset(GuideStore& guide);
JsonText get_guide_state(GuideStore& guide, const std::optional<WowClient>& client,
    const std::optional<std::string>& catchUpCharacterId);

// Downloads the official guide of today. With a pack active, the pack stays.
JsonText refresh_leveling_guide(GuideStore& guide, HttpClient& http, const std::optional<WowClient>& client);

// Characters
JsonText add_guide_character(
    GuideStore& guide, const std::optional<WowClient>& client, const std::string& name);
JsonText rename_guide_character(GuideStore& guide, const std::optional<WowClient>& client,
    const std::string& characterId, const std::string& name);
JsonText select_guide_character(
    GuideStore& guide, const std::optional<WowClient>& client, const std::string& characterId);
JsonText delete_guide_character(
    GuideStore& guide, const std::optional<WowClient>& client, const std::string& characterId);
JsonText update_guide_route_settings(GuideStore& guide, const std::optional<WowClient>& client,
    const std::string& characterId, GuideRouteSettings settings);

// Progress
JsonText set_guide_step_status(GuideStore& guide, const std::optional<WowClient>& client,
    const std::string& characterId, const std::string& stepId, const std::optional<std::string>& status);
JsonText set_guide_active_step(GuideStore& guide, const std::optional<WowClient>& client,
    const std::string& characterId, const std::string& stepId);
JsonText set_guide_step_note(GuideStore& guide, const std::optional<WowClient>& client,
    const std::string& characterId, const std::string& stepId, const std::string& note);
JsonText undo_guide_progress(
    GuideStore& guide, const std::optional<WowClient>& client, const std::string& characterId);
JsonText redo_guide_progress(
    GuideStore& guide, const std::optional<WowClient>& client, const std::string& characterId);
JsonText catch_up_guide_by_level(GuideStore& guide, const std::optional<WowClient>& client,
    const std::string& characterId, const std::optional<std::uint32_t>& overrideLevel);

// Backups of all characters, as a text that the player keeps
std::string export_guide_backup(GuideStore& guide);
JsonText import_guide_backup(
    GuideStore& guide, const std::optional<WowClient>& client, const std::string& rawJson);

}  // namespace tallowick
