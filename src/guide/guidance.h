#pragma once

#include "leveling_pack.h"
#include "route.h"

// The rules by which a guide leads a character. There are two kinds of guides. The steps of the official
// guide, and of packs that players made from it, are well known: a new rule for them belongs to
// OfficialGuidance. Any other pack is followed in its author's order. Only `guidance_of` decides which kind a
// guide is. In the companion, which has the same rules, `kindOfJourney` does.
namespace tallowick {

class Guidance {
public:
    virtual ~Guidance() = default;

    // Whether everybody follows the steps in the same order. Such guides also work for races and classes that
    // the official guide does not know.
    virtual bool is_in_order() const = 0;
    // Adds the data that the other functions need to a guide that was just loaded.
    virtual void prepare(ActiveGuide& guide) const = 0;

    // Whether characters of a side, "horde" or "alliance", can follow the guide.
    virtual bool is_for_side(const ActiveGuide& guide, std::string_view side) const = 0;
    // The character's steps in order. Empty if the guide cannot lead this character.
    virtual GuideRoute find_route(
        const ActiveGuide& guide, const std::optional<GuideRouteSettings>& settings) const = 0;
    // Changes the steps' texts so that they are right for the place where the character is.
    virtual void adapt_texts(std::vector<GuideStep>& steps, const ActiveGuide& guide,
        const GuideRouteSettings& settings, const GuideCompanionLive& live) const = 0;

    // Marks the steps that the game's data prove for a character; with `catchUp` it marks more of them.
    // Returns how many it marked.
    virtual std::size_t sync(GuideCharacterRecord& character, const GuideCompanionLive& live,
        const ActiveGuide& guide, bool catchUp) const = 0;
    // Marks the steps that are too easy for a character of this level, and returns how many. `live` is
    // nullptr if the game does not know the character.
    virtual std::size_t skip_outgrown(GuideCharacterRecord& character, std::uint32_t level,
        const GuideCompanionLive* live, const ActiveGuide& guide) const = 0;
    // The open steps that are skipped together with `step`.
    virtual GuideRoute find_skipped_with(
        const GuideStep& step, const GuideCharacterRecord& character, const ActiveGuide& guide) const = 0;
    // The steps that are reopened together with these, and the steps themselves.
    virtual GuideRoute find_reopened_with(
        const GuideRoute& steps, const GuideCharacterRecord& character, const ActiveGuide& guide) const = 0;

    // The steps that a character leaves out, and those that it can do next. `told` holds the marks that the
    // game knew last.
    using Outlook = std::pair<GuideLeftOut, GuideUpNext>;
    virtual Outlook look_ahead(
        const GuideCharacterRecord& character, const StepStatuses& told, const ActiveGuide& guide) const = 0;
};

const Guidance& official_guidance();
const Guidance& pack_guidance();

// There are two kinds of guides. The official guide and packs made from it have data for every step: its
// level, its place, which quest needs which, and where each race starts. Any other pack is followed in its
// author's order. Only this function decides which kind a guide is, so that a rule for one kind cannot break
// the other.
inline const Guidance& guidance_of(const ActiveGuide& guide) {
    return guide.dataset.id == officialGuide ? official_guidance() : pack_guidance();
}

}  // namespace tallowick
