#include "step_progress.h"

#include <algorithm>

namespace tallowick {
namespace {

constexpr std::size_t longestHistory = 100;

std::string_view own_status(const StepStatuses& progress, const std::string& stepId) {
    const auto own = progress.find(stepId);
    return own == progress.end() ? std::string_view() : own->second;
}

std::string_view combined_status(const StepStatuses& progress, const std::vector<std::string>& sources) {
    std::string_view combined = sources.empty() ? "" : "done";
    for (const auto& source : sources) {
        const auto status = own_status(progress, source);
        if (status.empty()) return {};
        if (status == "deferred") combined = status;
        if (status != "done" && combined != "deferred") combined = "skipped";
    }
    return combined;
}

void reopen_step(StepStatuses& progress, const GuideStep& step) {
    progress.erase(step.id);
    for (const auto& source : each(step.completionFrom)) progress.erase(source);
}

void remember(std::vector<ProgressSnapshot>& history, const StepStatuses& progress) {
    history.emplace_back(progress);
    if (history.size() > longestHistory) history.erase(history.begin());
}

bool move_through_history(
    GuideCharacterRecord& character, std::vector<ProgressSnapshot>& from, std::vector<ProgressSnapshot>& to) {
    if (from.empty()) return false;
    remember(to, character.progress);
    character.progress = from.back().statuses();
    from.pop_back();
    return true;
}

}  // namespace

std::string_view effective_step_status(const StepStatuses& progress, const GuideStep& step) {
    if (const auto own = progress.find(step.id); own != progress.end()) return own->second;
    if (step.questTracking && step.orderBefore) {
        const auto status = own_status(progress, *step.orderBefore);
        if (status == "done" || status == "skipped") return status;
    }
    return combined_status(progress, each(step.completionFrom));
}

void push_progress_history(GuideCharacterRecord& character) {
    push_progress_history(character, character.progress);
}

void push_progress_history(GuideCharacterRecord& character, const StepStatuses& former) {
    character.redoHistory.clear();
    remember(character.history, former);
}

bool apply_step_status(
    GuideCharacterRecord& character, const GuideStep& step, const std::optional<std::string>& status) {
    if (effective_step_status(character.progress, step) == status.value_or("")) return false;
    push_progress_history(character);
    if (status) {
        character.progress[step.id] = *status;
    } else {
        reopen_step(character.progress, step);
    }
    return true;
}

bool apply_active_step(GuideCharacterRecord& character, const GuideRoute& route, std::size_t active) {
    auto progress = character.progress;
    for (std::size_t i = 0; i != active; ++i) {
        const auto status = effective_step_status(character.progress, *route[i]);
        if (status.empty()) progress[route[i]->id] = "done";
        if (status == "deferred") progress[route[i]->id] = status;
    }
    for (auto i = active; i != route.size(); ++i) reopen_step(progress, *route[i]);
    if (progress == character.progress) return false;
    push_progress_history(character);
    character.progress = std::move(progress);
    return true;
}

bool undo_character_progress(GuideCharacterRecord& character) {
    return move_through_history(character, character.history, character.redoHistory);
}

bool redo_character_progress(GuideCharacterRecord& character) {
    return move_through_history(character, character.redoHistory, character.history);
}

}  // namespace tallowick
