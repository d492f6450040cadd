#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>

#include "combatant.h"
#include "games.h"
#include "pull.h"

namespace tallowick {

// What the lines of a log tell about everybody in it, both during pulls and between them.
class Knowledge {
public:
    Knowledge(std::optional<Game> game, std::string_view realm)
        : names(std::make_shared<LogNames>(game)), realm_(names->store.keep(realm)) {}

    // The two units of an event, if it has them.
    std::optional<UnitEvent> read(LogEvent& event, const EventName& name);

    // Updates the list of the players' buffs. The open pull must get the event first.
    void follow_buff(const UnitEvent& event);

    // Notes who casts spells between the fights, where no activity is counted.
    void follow_cast(const UnitEvent& event);

    // Adds the results for an earlier part of the log, which was read separately.
    void take_over(const Knowledge& part);

    // Games that write their version into the log also write the name of each boss when its fight starts.
    bool names_bosses() const;
    std::string_view realm() const { return realm_; }  // of the first player who has one
    std::string_view zone() const { return zone_; }    // that was entered last

    std::shared_ptr<LogNames> names;
    std::uint64_t lines = 0;

private:
    UnitEvent meet(LogEvent& event, const EventName& name, const UnitBlock& block);
    const UnitMention& find_unit(std::string_view guidAndName);
    UnitInfo& info_of(Unit& player);
    void learn_owner(LogFields& fields, std::size_t state, Unit& source, Unit& target);
    void learn_more(UnitInfo& player, const UnitInfo& later);
    void learn_from(const Combatant& combatant, std::int64_t time);
    void note_buff(Unit& player, const BuffNews& buff);

    std::string_view realm_;
    std::string_view zone_;
    std::uint32_t project_ = 0;  // the game's number for the kind of client
    RowNumbers buffs_;           // the number of a player's buff in the list, by player and spell
};

}  // namespace tallowick
