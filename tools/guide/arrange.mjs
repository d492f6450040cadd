// Puts the visits of one leg into the order that saves the most walking: begins with the nearest next visit, then moves
// pieces of the tour about and keeps what helps, with less and less patience for what does not.
//
// A visit has `spot` (its index in `seconds`), `gain` (experience it gives), `least` (experience a character should
// have by then), `load` (quests it adds to the log), `urgent` (how much it matters to have it behind one) and `seen` (a
// bit for each walker that makes it). Walkers are the kinds of players that share the leg; the first one stands for all
// and weighs most. `pairs` are [earlier, later] visits.
const missing = 3000; // a missing level counts as much as a detour of so many seconds
const crowded = 60; // each quest that does not fit into the log counts as much as a detour of so many seconds
const hair = 1e-3; // sums of the same parts may differ by so many seconds, because of rounding

export function arrange(visits, pairs, seconds, walkers, { experience, perLevel, log, rounds, chance }) {
  if (visits.length < 2) return visits.map((_, i) => i);
  const tour = new Tour(visits, pairs, seconds, walkers, { experience, perLevel, log });
  let best = tour.order.slice();
  let bestCost = tour.length;
  for (let round = 0; round < rounds; round++) {
    const heat = 400 * (1 - round / rounds) ** 2 + 0.5;
    if (!tour.tryMove(chance, heat) || tour.length >= bestCost - 1e-6) continue;
    best = tour.order.slice();
    bestCost = tour.length;
  }
  return [...best];
}

// The best order so far, and a trial order that differs from it by one moved piece.
class Tour {
  constructor(visits, pairs, seconds, walkers, { experience, perLevel, log }) {
    const count = visits.length;
    Object.assign(this, { count, walkers, perLevel, room: log.room, places: seconds.length });
    this.table = Float64Array.from(seconds.flat());
    this.spot = Int32Array.from(visits, (visit) => visit.spot);
    this.seen = Int32Array.from(visits, (visit) => visit.seen);
    this.gain = Float64Array.from(visits, (visit) => visit.gain);
    this.least = Float64Array.from(visits, (visit) => visit.least);
    this.urgent = Float64Array.from(visits, (visit) => visit.urgent);
    this.load = Int32Array.from(visits, (visit) => visit.load);
    this.earlier = visits.map(() => []);
    this.later = visits.map(() => []);
    for (const [before, after] of pairs) (this.later[before].push(after), this.earlier[after].push(before));

    this.order = nearestFirst(this, experience);
    this.position = new Int32Array(count); // of each visit in `order`
    this.coming = new Int32Array(count + 1); // the walkers who make one of the visits from this place on
    // For each place in the order: the cost, the experience and the number of open quests before that visit. The same
    // for the trial.
    this.sums = new Float64Array(count + 1);
    this.haves = new Float64Array(count + 1).fill(experience);
    this.helds = new Int32Array(count + 1).fill(log.held);
    this.trial = this.order.slice();
    this.trialSums = this.sums.slice();
    this.trialHaves = this.haves.slice();
    this.trialHelds = this.helds.slice();
    this.last = new Int32Array(walkers); // the spot where each walker stands
    this.length = this.cost(0, count, () => Infinity);
    this.keep(0);
  }

  // Moves a piece of the tour to another place. The move is kept if the tour gets shorter, and sometimes by chance if
  // it does not. Returns whether it was kept.
  tryMove(chance, heat) {
    const length = 1 + Math.floor(chance.next() ** 2 * Math.min(12, this.count - 1));
    const from = Math.floor(chance.next() * (this.count - length + 1));
    const to = Math.floor(chance.next() * (this.count - length + 1));
    if (from === to) return false;
    const flip = length > 1 && chance.next() < 0.2;
    if (this.breaksPair(from, length, to, flip)) {
      chance.next(); // every refused move takes one random number, so that this one must, too
      return false;
    }
    let luck = null;
    const isLucky = (more) => (luck ??= chance.next()) < Math.exp(-more / heat);
    const patience = () => -Math.log((luck ??= chance.next())) * heat;
    const first = Math.min(from, to);
    const end = Math.max(from, to) + length;
    this.move(from, length, to, flip);
    const now = this.cost(first, end, patience);
    if (now >= this.length && !isLucky(now - this.length)) {
      this.trial.set(this.order.subarray(first, end), first);
      return false;
    }
    this.keep(first);
    this.length = now;
    return true;
  }

  // Whether the move would put a visit before one that has to come earlier.
  breaksPair(from, length, to, flip) {
    const { order, position, earlier, later } = this;
    const others = to > from ? later : earlier;
    const first = to > from ? from + length : to;
    const end = to > from ? to + length : from;
    for (let i = from; i < from + length; i++) {
      for (const other of others[order[i]])
        if (position[other] >= first && position[other] < end) return true;
      if (flip) for (const other of later[order[i]]) if (position[other] < from + length) return true;
    }
    return false;
  }

  move(from, length, to, flip) {
    const { trial, order } = this;
    if (to > from) trial.copyWithin(from, from + length, to + length);
    else trial.copyWithin(to + length, to, from);
    for (let i = 0; i < length; i++) trial[to + i] = order[flip ? from + length - 1 - i : from + i];
  }

  // Sets each walker to the spot where it stands before this visit.
  standBefore(first) {
    const { order, seen, spot, last } = this;
    last.fill(0);
    let missed = (1 << this.walkers) - 1;
    for (let i = first - 1; i >= 0 && missed; i--) {
      const visit = order[i];
      for (let bits = seen[visit] & missed; bits; bits &= bits - 1)
        last[31 - Math.clz32(bits & -bits)] = spot[visit];
      missed &= ~seen[visit];
    }
  }

  // Moves every walker of a visit to its spot and adds the time to the sum. The first walker stands for most players,
  // so its time counts more.
  walk(visit, sum) {
    const { last, table, places } = this;
    const here = this.spot[visit];
    for (let bits = this.seen[visit]; bits; bits &= bits - 1) {
      const walker = 31 - Math.clz32(bits & -bits);
      if (last[walker] === here) continue;
      sum += (table[last[walker] * places + here] + 2) * (walker ? 1 : 6);
      last[walker] = here;
    }
    return sum;
  }

  // After a changed piece, the walkers come back to spots that were already on their way. Returns the place from which
  // the costs are the same as before the change.
  meetAgain(end) {
    let back = end;
    for (let astray = this.coming[end]; astray; back++) astray &= ~this.seen[this.order[back]];
    return back;
  }

  // The cost of the trial, which differs from the tour between `first` and `end`. Stops early if the cost is higher
  // than `patience` allows.
  cost(first, end, patience) {
    const { trial, gain, least, load, urgent, trialSums, trialHaves, trialHelds, room } = this;
    this.standBefore(first);
    const back = this.meetAgain(end);
    const same = this.sums[back] + hair;
    let most = same;
    let sum = this.sums[first];
    let have = this.haves[first];
    let held = this.helds[first];
    for (let i = first; i < this.count; i++) {
      const visit = trial[i];
      if (sum > most && i <= back) {
        most = same + patience();
        if (sum > most) return Infinity;
      }
      sum = this.walk(visit, sum);
      if (have < least[visit]) sum += 60 + ((least[visit] - have) / this.perLevel) * missing;
      have += gain[visit];
      held += load[visit];
      if (held > room) sum += (held - room) * crowded;
      sum += i * 0.05 * urgent[visit];
      trialSums[i + 1] = sum;
      trialHaves[i + 1] = have;
      trialHelds[i + 1] = held;
    }
    return sum;
  }

  // Makes the trial the new tour. They differ from the place `first` on.
  keep(first) {
    const { order, seen, position, coming } = this;
    order.set(this.trial);
    this.sums.set(this.trialSums.subarray(first + 1), first + 1);
    this.haves.set(this.trialHaves.subarray(first + 1), first + 1);
    this.helds.set(this.trialHelds.subarray(first + 1), first + 1);
    for (let i = this.count - 1; i >= 0; i--) {
      position[order[i]] = i;
      coming[i] = coming[i + 1] | seen[order[i]];
    }
  }
}

function nearestFirst({ count, earlier, spot, table, places, least, gain }, experience) {
  const done = new Uint8Array(count);
  const order = new Int32Array(count);
  let here = 0;
  let have = experience;
  for (let i = 0; i < count; i++) {
    let best = -1;
    let bestCost = Infinity;
    for (let visit = 0; visit < count; visit++) {
      if (done[visit] || earlier[visit].some((one) => !done[one])) continue;
      const price = table[here * places + spot[visit]] + (have < least[visit] ? 2000 : 0);
      if (price < bestCost) ((best = visit), (bestCost = price));
    }
    done[best] = 1;
    order[i] = best;
    here = spot[best];
    have += gain[best];
  }
  return order;
}

// Random numbers that are the same in every run. So the data change only if the rules do.
export class Chance {
  constructor(seed) {
    this.seed = seed;
  }

  next() {
    const seed = (this.seed = (this.seed + 0x6d2b79f5) | 0);
    let mix = Math.imul(seed ^ (seed >>> 15), 1 | seed);
    mix = (mix + Math.imul(mix ^ (mix >>> 7), 61 | mix)) ^ mix;
    return ((mix ^ (mix >>> 14)) >>> 0) / 4294967296;
  }
}
