#pragma once

#include "leveling_pack.h"
#include "route.h"

// How a guide leads those who follow it. The steps of the official guide, and of what players have made of
// it, are well known: a new rule for them belongs to OfficialGuidance. Any other pack is followed in its
// author's order. Only `guidance_of` decides between the two, and `kindOfJourney` in the companion, which
// knows the same rules.
namespace tallowick {

class Guidance {
public:
    virtual ~Guidance() = default;

    // Whether the steps are followed one after another, and serve races and classes that no guide knows.
    virtual bool is_in_order() const = 0;
    // Fills in what the rules need.
    virtual void prepare(ActiveGuide& guide) const = 0;

    // Whether characters of a side, "horde" or "alliance", can follow the guide.
    virtual bool is_for_side(const ActiveGuide& guide, std::string_view side) const = 0;
    // The steps for a character. None where the guide cannot lead it.
    virtual GuideRoute find_route(
        const ActiveGuide& guide, const std::optional<GuideRouteSettings>& settings) const = 0;
    // Makes the texts of such steps fit the place where the character is.
    virtual void adapt_texts(std::vector<GuideStep>& steps, const ActiveGuide& guide,
        const GuideRouteSettings& settings, const GuideCompanionLive& live) const = 0;

    // Marks what the game tells of a character, more eagerly to catch up. Gives how many steps it marked.
    virtual std::size_t sync(GuideCharacterRecord& character, const GuideCompanionLive& live,
        const ActiveGuide& guide, bool catchUp) const = 0;
    // The same for what a character of the level has outgrown. `live` is nullptr when the game does not know
    // it.
    virtual std::size_t skip_outgrown(GuideCharacterRecord& character, std::uint32_t level,
        const GuideCompanionLive* live, const ActiveGuide& guide) const = 0;
    // The open steps that go with one that the player skips.
    virtual GuideRoute find_skipped_with(
        const GuideStep& step, const GuideCharacterRecord& character, const ActiveGuide& guide) const = 0;

    // What a character leaves out, and what it can do next. `told` holds the marks that the game last had.
    using Outlook = std::pair<GuideLeftOut, GuideUpNext>;
    virtual Outlook look_ahead(
        const GuideCharacterRecord& character, const StepStatuses& told, const ActiveGuide& guide) const = 0;
};

const Guidance& official_guidance();
const Guidance& pack_guidance();

// Much is known of the official guide and of those that were made from it: the level and the place of every
// step, what needs what, and where each race begins. Any other leveling pack is followed in its author's
// order. Here alone is decided between them, so that no rule for the one can harm those who follow the other.
inline const Guidance& guidance_of(const ActiveGuide& guide) {
    return guide.dataset.id == officialGuide ? official_guidance() : pack_guidance();
}

}  // namespace tallowick
