/*
 * Adds up one fight, event by event: damage, healing, casts, buffs, deaths and positions.
 * open_pull starts a pull and add_event then takes its events in order, sets each one's offset
 * from the start and passes it to the function for its kind. These functions find or create the
 * player's entry and its rows through numbers kept in the pull or the unit, so nothing has to be
 * searched by name. The later judgement of deaths needs what earlier events left behind: the
 * recent blows and heals, and the player's last action.
 */
#include "pull.h"

#include <algorithm>

#include "consumables.h"

namespace tallowick {
namespace {

// With the buckets counted from 0, a replay has at most 180 frames.
constexpr std::uint64_t lastSampledBucket = 179;
constexpr std::size_t recapSize = 14;
constexpr std::int64_t recapMs = 12'000;
constexpr std::size_t mostMechanics = 120;
constexpr std::uint32_t feignDeath = 5384;
constexpr std::uint32_t divineIntervention = 19752;  // the caster dies of this spell
constexpr std::int64_t castAndDeathMs = 1'000;       // the events are at most so far apart, in either order
constexpr std::int64_t usualGapMs = 4'000;
constexpr std::int64_t reactionMs = 500;                 // from the end of a channel to the next spell
constexpr std::int64_t longestFightMs = 24 * 3'600'000;  // every second of a fight is stored
constexpr std::int64_t longestCastMs = 10'000;
constexpr std::int64_t longestBuffMs = 2 * 3'600'000;  // for the consumables that raiders use before a fight

// The kinds of entries in a pull's lists. An entry also belongs to a unit and to a spell or time.
enum class RowOf : std::uint64_t { death, damage, pet_damage, healing, taken, buff, consumable };

// The number of the entry's row, counted from 1, or 0 if it has none yet.
std::uint32_t& row_number(Pull& pull, RowOf kind, const Unit& unit, std::uint32_t detail = 0) {
    // The parts share one key: the kind from bit 60, the unit's number from bit 32 and the detail
    // below. So spell 1459 as a buff of unit 3 is 5 << 60 | 3 << 32 | 1459. A unit number of 2^28
    // or more would run into the kind.
    return pull.rows[static_cast<std::uint64_t>(kind) << 60 | std::uint64_t{unit.number} << 32 | detail];
}

// The same for a player in the list of players, or for an enemy in the list of targets. The unit itself keeps
// the number, and forgets it when it appears in another pull.
std::uint32_t& renewed_row_number(const Pull& pull, Unit& unit) {
    // The first line identifies the pull, so two pulls must not start on the same line. As a unit
    // has only one such number, it must not be in both lists of a pull.
    const auto first_line = pull.fight.summary.rawStartLine;
    if (std::exchange(unit.firstLineOfPull, first_line) != first_line) unit.row = 0;
    return unit.row;
}

// Returns the row with this number. If there is none yet, it is added.
template <class Row, class Make>
Row& row_at(std::uint32_t& number, std::vector<Row>& rows, Make make) {
    // Row 1 is at index 0, which leaves 0 free for "none yet". The reference returned is only
    // valid until the next row is added to the same list, because the vector may move its rows.
    if (number == 0) {
        rows.push_back(make());
        number = static_cast<std::uint32_t>(rows.size());
    }
    return rows[number - 1];
}

BuffState& buff_state(Pull& pull, PlayerTotals& player, std::uint32_t spellId) {
    return row_at(row_number(pull, RowOf::buff, *player.unit, spellId), player.buffs, [&] {
        return BuffState{spellId};
    });
}

// A player starts the pull with the buffs from before it.
PlayerTotals& player_entry(Pull& pull, Unit& unit) {
    return row_at(renewed_row_number(pull, unit), pull.players, [&] {
        // The buffs are added to this local entry before it is in the list. That works because
        // their row numbers are indexes into the entry's own list, which moves with it.
        PlayerTotals player{&unit, unit.number};
        for (const auto& [spellId, seenMs, lost, isOwn] : unit.buffs) {
            const bool mayHaveEnded = milliseconds_between(seenMs, pull.startMs) > longestBuffMs;
            if (lost || mayHaveEnded) continue;
            auto& buff = buff_state(pull, player, spellId);
            // The null stands for an unknown caster. It keeps the buff counted as present until
            // add_buff learns who cast it or sees it removed.
            buff.casters.push_back(nullptr);
            buff.isOwn = isOwn;
        }
        return player;
    });
}

AbilityRow& ability_row(std::uint32_t& number, std::vector<AbilityRow>& rows, const Spell& spell) {
    return row_at(number, rows, [&] { return AbilityRow{.spellId = spell.id, .name = spell.name}; });
}

void add_to_timeline(std::vector<std::uint64_t>& timeline, std::int64_t offset, std::uint64_t amount) {
    const auto bucket = offset / bucketMs;
    // Offsets are never negative here, as add_event raises them to 0. Amounts after the last
    // bucket are left out of the timeline, but still count in the totals.
    if (bucket >= mostBuckets) return;
    if (timeline.size() <= bucket) timeline.resize(bucket + 1);
    timeline[bucket] += amount;
}

// A unit that is attacked, is healed or acts must be there and alive.
void note_presence(PlayerTotals& player, std::int64_t offset) {
    if (!player.firstSeen) player.firstSeen = offset;
}

// Marks every second that the span touches, with both ends: from 2,900 to 5,100 ms, these are the
// seconds 2 to 5. `fromMs` must not be after `toMs`.
void note_active(PlayerTotals& player, std::int64_t fromMs, std::int64_t toMs) {
    if (toMs > longestFightMs) return;
    auto& active = player.summary.conduct.activeSeconds;
    const auto last = static_cast<std::size_t>(toMs / 1'000);
    if (last >= active.size()) active.resize(last + 1);
    std::fill(active.begin() + fromMs / 1'000, active.begin() + last + 1, true);
}

// Counts how often the player used spells that point to the same class or role. Spells that tell
// nothing are skipped.
void note_sign(PlayerTotals& player, const Spell& spell) {
    if (spell.tells == nullptr) return;
    const auto sign = std::ranges::find(player.signs, spell.tells, &Sign::of);
    if (sign != player.signs.end())
        sign->uses += 1;
    else
        player.signs.push_back({spell.tells, 1});
}

// There was no pause between two actions if the time between them is not longer than the swing of a slow
// weapon, or than the spell's cast or channel.
void note_deed(PlayerTotals& player, std::int64_t offset, const Spell& spell, bool isCasting = false) {
    note_presence(player, offset);
    note_sign(player, spell);
    auto allowedMs = usualGapMs;
    // After a spell with a channel of 8,000 ms, the next action may come up to 8,500 ms later
    // without a pause.
    if (player.begun) allowedMs = std::max(allowedMs, player.begun->channelMs + reactionMs);
    // The same spell after its cast start is the end of that cast. If it starts at 20,000 and ends
    // at 26,000 ms, the seconds 20 to 26 are active. With another spell, the gap of 6,000 ms would
    // be a pause and only second 26 would count.
    if (player.isCasting && player.begun == &spell) allowedMs = longestCastMs;
    const bool paused = !player.lastDeed || offset - *player.lastDeed > allowedMs;
    // After a pause, only the second of the action itself is marked. In a damaged log the offset
    // can be before the last action, so the smaller one is the start.
    note_active(player, paused ? offset : std::min(*player.lastDeed, offset), offset);
    // These are set last, because the lines above still need the previous action. `lastDeed` and
    // `begun` are set together, and has_just_cast relies on that.
    player.lastDeed = offset;
    player.begun = &spell;
    player.isCasting = isCasting;
}

// Pets and curses go on without their player. So they only count as the player's activity for a short time
// after an action of the player.
void note_work(PlayerTotals& player, const UnitEvent& event, const Spell& spell) {
    if (!event.by_pet() && !event.name.goesOn) return note_deed(player, event.offset, spell);
    if (!event.by_pet() && !event.name.isThorns) note_sign(player, spell);
    // Only the second of the event is marked and `lastDeed` stays as it is, so a long curse cannot
    // keep its player active. Before the first action, the 4,000 ms count from the start of the
    // pull.
    if (event.offset - player.lastDeed.value_or(0) <= usualGapMs)
        note_active(player, event.offset, event.offset);
}

void remember(PlayerTotals& player, const DeathEvent& event) {
    if (player.recap.size() < recapSize) return player.recap.push_back(event);
    // Once the list is full, it is a ring: the new event replaces the oldest, and the index moves
    // on to the next oldest. Readers have to start at `oldestRecap` to get the events in order.
    player.recap[player.oldestRecap] = event;
    player.oldestRecap = (player.oldestRecap + 1) % recapSize;
}

// The spell of an event. Attacks without a spell count as spell 1.
Spell& used_spell(UnitEvent& event, LogNames& names, std::string_view unnamed) {
    if (event.name.swing) return names.melee;
    if (event.fields.has(event.base + 1)) return names.spells[event.fields.pair(event.base)];
    // The name is missing, as in a line that was cut off. An id of 133 becomes "133,Attack" if
    // `unnamed` is "Attack", and a missing id becomes 0.
    const auto id = parse_int_field(event.fields.find(event.base));
    return names.spells[std::to_string(id).append(",").append(unnamed)];
}

// If a line was cut off, it may end inside the unit state, before its amount.
bool lacks_amount(UnitEvent& event, std::size_t index) {
    // If the index is still that of the first field, no unit state was recognized. A GUID there is
    // the beginning of such a state, and reading it as an amount would count a blow of 0.
    return index == event.suffix() && looks_like_guid(event.fields[index]);
}

std::string_view row_name(Spell& spell, bool by_pet, LogNames& names) {
    if (!by_pet) return spell.name;
    // The text is stored with the names because rows only hold a view of it. It is made once for
    // each spell.
    if (spell.petName.empty()) spell.petName = names.store.keep("Pet: " + std::string(spell.name));
    return spell.petName;
}

bool is_magic(const UnitEvent& event) { return !event.name.swing && event.fields[event.base + 2] != "0x1"; }

AbilityRow& damage_row(
    Pull& pull, PlayerTotals& player, const UnitEvent& event, Spell& spell, LogNames& names) {
    const bool by_pet = event.by_pet();
    // The row belongs to the owner, not to the pet, so two pets of one player share a row for the
    // same spell. The player's own use of that spell has a separate row in the same list.
    auto& at = row_number(pull, by_pet ? RowOf::pet_damage : RowOf::damage, *event.owner, spell.id);
    return row_at(at, player.summary.damageAbilities, [&] {
        return AbilityRow{.spellId = spell.id,
            .name = row_name(spell, by_pet, names),
            .isPet = by_pet,
            .isMagic = is_magic(event)};
    });
}

// Damage without a source is shown as damage from the environment.
std::string_view source_name(const UnitEvent& event) {
    return event.source.named ? event.source.name : "Environment";
}

bool flag(UnitEvent& event, std::size_t index) {
    return parse_flag_field(event.fields.find(index)).value_or(false);
}

// The one position that a frame has for a unit. Usually it has the same index as in the frame before.
ReplayActorSample& sample_in(ReplayFrame& frame, Unit& unit) {
    auto& samples = frame.samples;
    auto& at = unit.sampleIndex;
    if (at >= samples.size() || samples[at].unit != unit.number) {
        // If the unit is not in the frame, the search gives the old size, which is the index of
        // the sample added next. The caller must fill in that sample at once, since its unit
        // number is not set here.
        at = std::ranges::find(samples, unit.number, &ReplayActorSample::unit) - samples.begin();
        if (at == samples.size()) samples.emplace_back();
    }
    return samples[at];
}

// The position of a unit. With advanced logging, the unit state before an amount belongs to one of the
// event's two units.
void sample_position(Pull& pull, UnitEvent& event, std::size_t start, std::size_t amountIndex) {
    const auto bucket = event.offset / bucketMs;
    if (bucket > lastSampledBucket) return;
    const auto state = read_advanced_unit_state(event.fields, start, amountIndex);
    if (!state) return;
    // The first map other than 0 becomes the map of the pull. Positions on other maps are left
    // out, as their coordinates would not fit together.
    if (pull.uiMapId == 0) pull.uiMapId = state->uiMapId;
    if (pull.uiMapId != state->uiMapId) return;

    const auto guid = event.fields[start];
    const bool isSource = guid == event.source.guid;
    if (guid.empty() || (!isSource && guid != event.target.guid)) return;
    const auto& mention = isSource ? event.source : event.target;
    if (mention.name.empty()) return;

    ReplayActorSample sample{.actorName = mention.name,
        .role = "dps",
        .hpPct = state->hpPct,
        .x = state->x,
        .y = state->y,
        .unit = mention.unit->number};
    sample.isBoss = isSource ? event.by_creature() : event.on_hostile();
    // The level is the last field of the unit state, right before the amount. This needs an
    // `amountIndex` greater than `start`, so add_damage only calls this function then.
    if (sample.isBoss && mention.unit->level == 0)
        mention.unit->level = parse_int_field(event.fields[amountIndex - 1]);

    auto& frames = pull.fight.replayFrames;
    // Buckets without an event get empty frames, so a frame's index is always its bucket. The new
    // frame reserves as much room as the last one used.
    if (frames.size() <= bucket) {
        const auto expected = frames.empty() ? 0 : frames.back().samples.size();
        frames.resize(bucket + 1);
        frames.back().samples.reserve(expected);
    }
    // A later event in the same bucket replaces the unit's sample, so a frame shows the last known
    // position.
    sample_in(frames[bucket], *mention.unit) = sample;
}

struct Blow {
    Spell& spell;
    std::uint64_t amount;
    std::uint64_t overkill;
    bool crit;
    bool glancing;
    bool crushing;
};

void deal(Pull& pull, const UnitEvent& event, const Blow& blow, LogNames& names) {
    // The overkill is limited to the amount, because the difference of unsigned numbers would wrap
    // around. An amount of 500 with an overkill of 200 counts as 300; with an overkill of 700 it
    // counts as 0.
    const auto effective = blow.amount - std::min(blow.overkill, blow.amount);
    auto& player = player_entry(pull, *event.owner);
    player.summary.damageDone += effective;
    note_work(player, event, blow.spell);
    add_to_timeline(pull.timelineDamage, event.offset, effective);

    auto& row = damage_row(pull, player, event, blow.spell, names);
    row.total += effective;
    // A blow counts as a hit even if all of it was overkill.
    row.hits += 1;
    row.crits += blow.crit;
    row.glancing += blow.glancing;
    row.maxHit = std::max(row.maxHit, effective);

    Unit& target = *event.target.unit;
    const auto makeTarget = [&] { return TargetTotals{&target, event.target.name}; };
    row_at(renewed_row_number(pull, target), pull.targets, makeTarget).damage += effective;
}

void suffer(Pull& pull, const UnitEvent& event, const Blow& blow) {
    Unit& victim = *event.target.unit;
    auto& player = player_entry(pull, victim);
    // Unlike damage dealt, damage taken contains the overkill.
    player.summary.damageTaken += blow.amount;
    // Counts the melee swings of creatures at the player. add_miss adds those that did not hit, so
    // the sum is all swings the player faced.
    player.blowsFaced += event.name.swing && event.by_creature();
    note_presence(player, event.offset);

    auto& at = row_number(pull, RowOf::taken, victim, blow.spell.id);
    auto& row = ability_row(at, player.summary.damageTakenAbilities, blow.spell);
    row.total += blow.amount;
    row.hits += 1;
    row.crits += blow.crit;
    row.crushing += blow.crushing;
    row.maxHit = std::max(row.maxHit, blow.amount);
    remember(player,
        {.offsetMs = event.offset,
            .kind = "dmg",
            .sourceName = source_name(event),
            .abilityName = blow.spell.name,
            .spellId = blow.spell.id,
            .amount = blow.amount,
            .overkill = blow.overkill,
            .crit = blow.crit,
            .crushing = blow.crushing,
            .isMagic = is_magic(event),
            .byPlayer = event.owner != nullptr && event.owner != &victim});
}

void add_damage(Pull& pull, UnitEvent& event, LogNames& names) {
    const auto start = event.suffix(), index = find_amount_index(event.fields, start);
    // The position is taken before the checks below, so it is also stored for damage that is not
    // counted, such as that between creatures.
    if (index > start) sample_position(pull, event, start, index);
    if (lacks_amount(event, index)) return;

    // Damage by a player or pet to an enemy is only counted for the one who dealt it. Damage to a
    // player is counted as taken, even if another player did it.
    const bool dealt = event.owner && event.on_hostile();
    if (!dealt && !event.on_player()) return;
    const auto overkill = find_overkill_index(event.fields, index);
    const Blow blow{
        .spell = used_spell(event, names, "Attack"),
        .amount = parse_amount_field(event.fields.find(index)),
        .overkill = parse_amount_field(event.fields.find(overkill)),
        .crit = flag(event, overkill + 5),
        .glancing = flag(event, overkill + 6),
        .crushing = flag(event, overkill + 7),
    };
    if (dealt)
        deal(pull, event, blow, names);
    else
        suffer(pull, event, blow);
}

// Damage from a fall or from lava. No enemy did it, but the player may have died of it. Its kind is in the
// field where other events have the amount.
void add_environment(Pull& pull, UnitEvent& event, LogNames& names) {
    if (!event.on_player()) return;
    const auto kind = find_amount_index(event.fields, event.base), amount = kind + 1;
    // Only the list of recent events gets this damage, so that a death can name its cause. It is
    // not added to the damage taken.
    remember(player_entry(pull, *event.target.unit),
        {.offsetMs = event.offset,
            .kind = "dmg",
            .sourceName = source_name(event),
            .abilityName = names.spells["0," + std::string(event.fields[kind])].name,
            .amount = parse_amount_field(event.fields.find(amount)),
            .overkill = parse_amount_field(event.fields.find(find_overkill_index(event.fields, amount))),
            .isMagic = true});
}

void add_miss(Pull& pull, UnitEvent& event, LogNames& names) {
    // A creature's swing that a player avoids adds no damage, but it is part of the swings faced.
    if (event.name.swing && event.by_creature() && event.on_player()) {
        auto& player = player_entry(pull, *event.target.unit);
        player.blowsFaced += 1;
        return note_presence(player, event.offset);
    }
    if (!event.owner || !event.on_hostile()) return;
    Spell& spell = used_spell(event, names, "Attack");
    const auto how = event.fields.find(event.suffix());
    auto& player = player_entry(pull, *event.owner);
    auto& row = damage_row(pull, player, event, spell, names);
    auto& count = how == "DODGE" ? row.dodges : how == "PARRY" ? row.parries : row.misses;
    count += 1;
    // `stopped` is a part of `misses`: the attacks that failed for another reason than a plain
    // miss. "IMMUNE" raises both, "MISS" only `misses`, and "DODGE" neither.
    row.stopped += &count == &row.misses && how != "MISS";
    note_work(player, event, spell);
    // The field after the kind of miss tells whether the off hand was used. Spells and pets say
    // nothing about the player's weapons.
    const bool byOffHand = event.name.swing && !event.by_pet() && flag(event, event.suffix() + 1);
    player.summary.conduct.dualWields |= byOffHand;
}

void add_heal(Pull& pull, UnitEvent& event, LogNames& names) {
    const auto index = find_amount_index(event.fields, event.suffix());
    if (lacks_amount(event, index)) return;
    Spell& spell = used_spell(event, names, "Heal");
    const auto amount = parse_amount_field(event.fields.find(index));
    const auto rest = find_overheal_index(event.fields, index);
    const auto overheal = parse_amount_field(event.fields.find(rest));
    const auto absorbed = parse_amount_field(event.fields.find(rest + 1));
    const bool crit = flag(event, rest + 2);
    // Absorbed healing is not part of the amount and is added. A heal of 1,000 with 300 too much
    // and 50 absorbed counts as 750, while the raw healing is 1,000.
    const auto effective = amount - std::min(overheal, amount) + absorbed;

    if (event.owner) {
        auto& player = player_entry(pull, *event.owner);
        player.summary.rawHealing += amount;
        player.summary.healingDone += effective;
        note_work(player, event, spell);
        add_to_timeline(pull.timelineHealing, event.offset, effective);

        auto& at = row_number(pull, RowOf::healing, *event.owner, spell.id);
        auto& row = ability_row(at, player.summary.healingAbilities, spell);
        row.total += effective;
        row.overheal += overheal;
        row.hits += 1;
        row.crits += crit;
        row.maxHit = std::max(row.maxHit, effective);
    }
    if (event.on_player() && effective != 0) {
        // This call may add a player and move the others, so the healer's entry must not be used
        // after it. A heal that did nothing does not get here and is no sign of presence.
        auto& healed = player_entry(pull, *event.target.unit);
        note_presence(healed, event.offset);
        remember(healed,
            {.offsetMs = event.offset,
                .kind = "heal",
                .sourceName = source_name(event),
                .abilityName = spell.name,
                .spellId = spell.id,
                .amount = effective,
                .crit = crit});
    }
}

void add_cast_start(Pull& pull, UnitEvent& event, LogNames& names) {
    if (!event.owner || event.by_pet()) return;
    // The start only counts as activity, not as a cast. With `true`, note_deed allows a longer gap
    // until the same spell ends.
    note_deed(player_entry(pull, *event.owner), event.offset, used_spell(event, names, ""), true);
}

// Some spells kill their caster, and the death may be written before the spell. Older clients write a death
// if a hunter only pretends to die.
void judge_death(Pull& pull, PlayerTotals& player, const Spell& spell, std::int64_t offset) {
    if (spell.id != feignDeath && spell.id != divineIntervention) return;
    const auto is_recent = [&](const DeathRecord& death) {
        // A death at 61,200 ms is recent for a spell at 61,900 ms, as 700 is less than 1,000.
        return death.unit == player.number && offset - death.offsetMs < castAndDeathMs;
    };
    auto& deaths = pull.fight.deaths;
    if (spell.id == feignDeath)
        player.summary.deaths -= static_cast<std::uint32_t>(std::erase_if(deaths, is_recent));
    for (auto& death : deaths) death.isHopeless |= is_recent(death);
}

void add_cast(Pull& pull, UnitEvent& event, LogNames& names) {
    if (!event.owner || event.by_pet()) return;
    Spell& spell = used_spell(event, names, "");
    auto& player = player_entry(pull, *event.owner);
    player.summary.casts += 1;
    note_deed(player, event.offset, spell);
    player.summary.conduct.savedItself |= spell.use.savesLives;
    // This handles a death that was written before its spell. For the other order,
    // add_player_death looks at the last action that note_deed has stored.
    judge_death(pull, player, spell, event.offset);
    if (!spell.use.swallowed) return;
    // A consumable is listed once for each player, however often it is used. The key is the number
    // of the spell's text, not its id, so one id with two names gives two rows.
    row_at(row_number(pull, RowOf::consumable, *event.owner, spell.number), player.consumables, [&] {
        return UsedConsumable{name_of_consumable(names.game, spell.id, spell.name), spell.id};
    });
}

void add_mechanic(Pull& pull, UnitEvent& event, LogNames& names) {
    if (!event.owner) return;
    const bool interrupt = event.name.kind == EventKind::interrupt;
    auto& player = player_entry(pull, *event.owner).summary;
    (interrupt ? player.interrupts : player.dispels) += 1;
    // The player's counters above go on after this limit; only the list stops growing.
    if (pull.fight.mechanics.size() == mostMechanics) return;
    pull.fight.mechanics.push_back({
        .offsetMs = event.offset,
        .kind = interrupt ? "interrupt" : "dispel",
        .actorName = name_of(*event.owner),
        .targetName = event.target.name,
        .extraSpellName = names.store.keep(event.fields.find(event.base + 4).value_or("Spell")),
        .unit = event.owner->number,
    });
}

// Searches from the newest event back. The pointer is into the list it was given and is valid as
// long as that list does not change.
const DeathEvent* last_damage_event(const std::vector<DeathEvent>& recap) {
    const auto blow =
        std::find_if(recap.rbegin(), recap.rend(), [](const auto& event) { return event.kind == "dmg"; });
    return blow == recap.rend() ? nullptr : &*blow;
}

bool has_just_cast(const PlayerTotals& player, std::uint32_t spellId, std::int64_t offset) {
    // `begun` is the spell of the player's last action of any kind, so another action in between
    // hides the spell.
    return player.begun && player.begun->id == spellId && offset - *player.lastDeed < castAndDeathMs;
}

// Newer clients mark players who only pretend to be dead or are unconscious.
bool only_feigned(const PlayerTotals& player, UnitEvent& event) {
    // If the field exists, it decides alone. The guess from the last spell is only for logs
    // without it.
    if (event.fields.has(event.base)) return event.fields[event.base] == "1";
    return has_just_cast(player, feignDeath, event.offset);
}

void add_player_death(Pull& pull, UnitEvent& event) {
    auto& player = player_entry(pull, *event.target.unit);
    if (only_feigned(player, event)) return;

    player.summary.deaths += 1;
    DeathRecord death{
        .playerName = name_of(*event.target.unit),
        .offsetMs = event.offset,
        .killingSource = "Environment",
        .killingAbility = "Fatal Damage",
        .unit = event.target.unit->number,
    };
    // Reads the ring from the oldest event to the newest. With 14 events and the oldest at 3, the
    // order is 3 to 13, then 0 to 2. For a death at 50,000 ms, events from 38,000 ms on are kept.
    // An empty list skips the loop, so there is no division by 0.
    for (std::size_t i = 0; i != player.recap.size(); ++i) {
        const auto& met = player.recap[(player.oldestRecap + i) % player.recap.size()];
        if (death.offsetMs - met.offsetMs <= recapMs) death.events.push_back(met);
    }
    if (const auto* blow = last_damage_event(death.events)) {
        death.killingSource = blow->sourceName;
        death.killingAbility = blow->abilityName;
        death.killingAmount = blow->amount;
        death.killedByMagic = blow->isMagic;
        // True if the kept events contain a single blow, so that nobody had time to react.
        death.killedAtOnce = std::ranges::count(death.events, "dmg", &DeathEvent::kind) == 1;
    }
    // A charmed player is killed by the others, and cannot use a potion.
    death.isHopeless = has_just_cast(player, divineIntervention, event.offset) ||
                       std::ranges::any_of(death.events, &DeathEvent::byPlayer);
    pull.fight.deaths.push_back(std::move(death));
}

void add_hostile_death(Pull& pull, const UnitEvent& event) {
    // Here the number is no row but a mark for has_died. UNIT_DIED and PARTY_KILL may both report
    // the same death, and setting the mark twice changes nothing.
    row_number(pull, RowOf::death, *event.target.unit) = 1;
    pull.hostileDied = true;
    pull.lastCombatMs = event.time;
}

void add_buff(Pull& pull, const UnitEvent& event, const Spell& spell) {
    auto& buff = buff_state(pull, player_entry(pull, *event.target.unit), spell.id);
    const auto* caster = event.source.unit;
    auto& casters = buff.casters;
    if (event.name.kind != EventKind::aura_removed) {
        buff.applications += 1;
        buff.isOwn = caster == event.target.unit;
        // The time must be set before a caster is added, as an empty list means that the buff was
        // not there. A refresh or a second caster keeps the earlier start.
        if (casters.empty()) buff.since = event.offset;
        // If another player refreshes the buff, no caster is added: it may have replaced a buff that a player
        // can only have once.
        const bool isAnother =
            event.name.text == "SPELL_AURA_APPLIED" && std::ranges::find(casters, caster) == casters.end();
        // Now a caster is known, so the unknown one from before the pull is dropped. Otherwise the
        // buff would seem to remain after its removal.
        if (isAnother) std::erase(casters, nullptr);
        if (isAnother || casters.empty()) casters.push_back(caster);
        return;
    }
    // A buff that is removed must have been there, even if its application was before the pull.
    buff.applications = std::max(buff.applications, 1u);
    const auto own = std::ranges::find(casters, caster);
    // If the caster is not in the list, the oldest entry goes instead. While others remain, the
    // buff counts as present.
    if (!casters.empty()) casters.erase(own == casters.end() ? casters.begin() : own);
    if (!casters.empty()) return;
    // If an aura is removed but was never applied, the player had it since its last removal, or from the
    // start.
    buff.uptime += std::max<std::int64_t>(event.offset - buff.since, 0);
    buff.since = event.offset;
}

}  // namespace

std::string_view name_of(const Unit& player) {
    return player.info && !player.info->name.empty() ? player.info->name : "Player";
}

Spell* find_buff(UnitEvent& event, LogNames& names) {
    const bool isAura = event.name.kind == EventKind::aura || event.name.kind == EventKind::aura_removed;
    if (!isAura || !event.on_player()) return nullptr;
    Spell& spell = used_spell(event, names, "Aura");
    // An aura without a kind counts as a buff. The id must not be 0, since that is what a missing
    // or unreadable id becomes.
    const bool isBuff = spell.id != 0 && event.fields.find(event.suffix()).value_or("BUFF") == "BUFF";
    return isBuff ? &spell : nullptr;
}

Pull open_pull(std::int64_t time, std::uint64_t line, std::uint32_t encounterId, std::string_view name,
    bool isEncounter) {
    Pull pull{.startMs = time, .lastCombatMs = time, .isEncounter = isEncounter};
    pull.fight.summary.encounterId = encounterId;
    pull.fight.summary.name = name;
    // This line also tells the pull apart from others when units check whether their row number is
    // still valid.
    pull.fight.summary.rawStartLine = line;
    pull.fight.summary.rawEndLine = line;
    return pull;
}

void add_event(Pull& pull, UnitEvent& event, LogNames& names) {
    // Each event moves the end of the pull, even one whose kind is ignored below.
    pull.fight.summary.rawEndLine = event.line;
    // All functions below need the offset. An event with a time before the start counts as 0, so
    // no index made from it can be negative.
    event.offset = std::max<std::int64_t>(milliseconds_between(pull.startMs, event.time), 0);
    switch (event.name.kind) {
        case EventKind::damage:
            return add_damage(pull, event, names);
        case EventKind::environment:
            return add_environment(pull, event, names);
        case EventKind::miss:
            return add_miss(pull, event, names);
        case EventKind::heal:
            return add_heal(pull, event, names);
        case EventKind::cast_start:
            return add_cast_start(pull, event, names);
        case EventKind::cast:
            return add_cast(pull, event, names);
        case EventKind::interrupt:
        case EventKind::dispel:
            return add_mechanic(pull, event, names);
        case EventKind::aura:
        case EventKind::aura_removed:
            if (event.buff) add_buff(pull, event, *event.buff);
            return;
        case EventKind::unit_died:
            // Only a unit that is no player goes on to the check for enemies.
            if (event.on_player()) return add_player_death(pull, event);
            [[fallthrough]];
        case EventKind::party_kill:
            if (event.on_hostile()) add_hostile_death(pull, event);
            return;
        default:
            return;
    }
}

// Looking up the mark adds an empty entry if there is none, which is why the pull cannot be const.
bool has_died(Pull& pull, const Unit& hostile) { return row_number(pull, RowOf::death, hostile) != 0; }

}  // namespace tallowick
