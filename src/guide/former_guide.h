#pragma once

#include <unordered_map>

#include "guide_progress.h"
#include "route.h"

// A newer guide may name its steps otherwise and have others than the former one. Characters go on where they
// were.
namespace tallowick {

// What a step was called and for whom, and what it was about: that tells it from others whatever its name is.
struct FormerStep {
    std::string id, category;
    std::vector<std::uint32_t> quests;
    std::optional<GuideAudience> audience;
};

constexpr auto describe(Type<FormerStep>) {
    return record(field<&FormerStep::id>,
        field<&FormerStep::category>(or_default | left_out),
        field<&FormerStep::quests>(or_default | left_out),
        field<&FormerStep::audience>(left_out));
}

using FormerSteps = std::vector<FormerStep>;  // in the guide's order

FormerSteps list_steps(const std::vector<GuideStep>& steps);

// Those of the official guide before the program kept them.
const FormerSteps& first_official_steps();

// Tells a guide from one whose steps have other names.
std::string edition_of(const std::vector<GuideStep>& steps);

// The former guide as one character followed it.
class FormerGuide {
public:
    // The steps have to outlive it. Without settings it is everybody's.
    FormerGuide(const FormerSteps& steps, const std::optional<GuideRouteSettings>& settings = std::nullopt);

    // What it called a step; nothing when it had none such.
    std::vector<std::string> names_of(const GuideStep& step) const;

    // The same progress on a route of today. What is new and lies behind the character counts as passed; what
    // was left open stays open.
    StepStatuses carry_over(const StepStatuses& progress, const GuideRoute& route) const;

private:
    std::optional<std::size_t> place_of(const GuideStep& step) const;
    std::size_t find_front(const StepStatuses& progress) const;
    bool has_come_to(std::size_t place, const StepStatuses& progress) const;
    std::size_t find_next(const GuideRoute& route, std::size_t front, const StepStatuses& progress) const;

    std::vector<const FormerStep*> steps_;
    std::unordered_map<std::string_view, std::size_t> places_;  // by the name
    std::unordered_map<std::string, std::size_t> deeds_;        // by what is done with a quest
};

// Takes a character's progress over to the steps of today.
StepStatuses carry_over(const StepStatuses& progress, const std::optional<GuideRouteSettings>& settings,
    const FormerSteps& former, const std::vector<GuideStep>& steps);

}  // namespace tallowick
