#pragma once

#include "guide_store.h"
#include "http.h"

// What the page asks of the leveling guide. Every function takes the store's lock for itself.
namespace tallowick {

WrittenJson<GuideDataset> get_leveling_guide_dataset(GuideStore& guide);
WrittenJson<GuideStatePayload> get_guide_state(GuideStore& guide, const std::optional<WowClient>& client,
    const std::optional<std::string>& catchUpCharacterId);

// Downloads the official guide of today. With a pack active, the pack stays.
WrittenJson<GuideDataset> refresh_leveling_guide(
    GuideStore& guide, HttpClient& http, const std::optional<WowClient>& client);

// Characters
WrittenJson<GuideStatePayload> add_guide_character(
    GuideStore& guide, const std::optional<WowClient>& client, const std::string& name);
WrittenJson<GuideStatePayload> rename_guide_character(GuideStore& guide,
    const std::optional<WowClient>& client, const std::string& characterId, const std::string& name);
WrittenJson<GuideStatePayload> select_guide_character(
    GuideStore& guide, const std::optional<WowClient>& client, const std::string& characterId);
WrittenJson<GuideStatePayload> delete_guide_character(
    GuideStore& guide, const std::optional<WowClient>& client, const std::string& characterId);
WrittenJson<GuideStatePayload> update_guide_route_settings(GuideStore& guide,
    const std::optional<WowClient>& client, const std::string& characterId, GuideRouteSettings settings);

// Progress
WrittenJson<GuideStatePayload> set_guide_step_status(GuideStore& guide,
    const std::optional<WowClient>& client, const std::string& characterId, const std::string& stepId,
    const std::optional<std::string>& status);
WrittenJson<GuideStatePayload> set_guide_active_step(GuideStore& guide,
    const std::optional<WowClient>& client, const std::string& characterId, const std::string& stepId);
WrittenJson<GuideStatePayload> set_guide_step_note(GuideStore& guide, const std::optional<WowClient>& client,
    const std::string& characterId, const std::string& stepId, const std::string& note);
WrittenJson<GuideStatePayload> undo_guide_progress(
    GuideStore& guide, const std::optional<WowClient>& client, const std::string& characterId);
WrittenJson<GuideStatePayload> redo_guide_progress(
    GuideStore& guide, const std::optional<WowClient>& client, const std::string& characterId);
WrittenJson<GuideStatePayload> catch_up_guide_by_level(GuideStore& guide,
    const std::optional<WowClient>& client, const std::string& characterId,
    const std::optional<std::uint32_t>& overrideLevel);

// Backups of all characters, as a text that the player keeps
std::string export_guide_backup(GuideStore& guide);
WrittenJson<GuideStatePayload> import_guide_backup(
    GuideStore& guide, const std::optional<WowClient>& client, const std::string& rawJson);

}  // namespace tallowick
