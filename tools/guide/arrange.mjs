// Puts the visits of one leg into the order that saves the most walking: begins with the nearest next visit, then moves
// pieces of the tour about and keeps what helps, with less and less patience for what does not.
//
// A visit has `spot` (its index in `seconds`), `gain` (experience it gives), `least` (experience a character should
// have by then), `load` (quests it adds to the log), `urgent` (how much it matters to have it behind one) and `seen` (a
// bit for each walker that makes it). Walkers are the kinds of players that share the leg; the first one stands for all
// and weighs most. `pairs` are [earlier, later] visits.
const missing = 3000; // seconds of detour that are worth a missing level
const crowded = 60; // seconds of detour that each quest is worth for which the log has no room
const hair = 1e-3; // seconds by which two sums of the same parts may differ

export function arrange(visits, pairs, seconds, walkers, { experience, perLevel, log, rounds, chance }) {
  const count = visits.length;
  if (count < 2) return visits.map((_, i) => i);
  const places = seconds.length;
  const table = Float64Array.from(seconds.flat());
  const spot = Int32Array.from(visits, (visit) => visit.spot);
  const seen = Int32Array.from(visits, (visit) => visit.seen);
  const gain = Float64Array.from(visits, (visit) => visit.gain);
  const least = Float64Array.from(visits, (visit) => visit.least);
  const urgent = Float64Array.from(visits, (visit) => visit.urgent);
  const load = Int32Array.from(visits, (visit) => visit.load);
  const earlier = visits.map(() => []);
  const later = visits.map(() => []);
  for (const [before, after] of pairs) (later[before].push(after), earlier[after].push(before));

  const order = nearestFirst(count, earlier, spot, table, places, least, gain, experience);
  const position = new Int32Array(count); // of each visit in `order`
  const coming = new Int32Array(count + 1); // the walkers who make one of the visits from there on
  // What the tour has come to in front of each visit, and the same for a trial.
  const sums = new Float64Array(count + 1);
  const haves = new Float64Array(count + 1).fill(experience);
  const helds = new Int32Array(count + 1).fill(log.held);
  const [trialSums, trialHaves, trialHelds] = [sums.slice(), haves.slice(), helds.slice()];
  const trial = order.slice(); // the tour with a piece moved, or as it is
  const last = new Int32Array(walkers); // where each walker stands

  // Puts the walkers where they are in front of a visit.
  const standBefore = (first) => {
    last.fill(0);
    let missed = (1 << walkers) - 1;
    for (let i = first - 1; i >= 0 && missed; i--) {
      const visit = order[i];
      for (let bits = seen[visit] & missed; bits; bits &= bits - 1)
        last[31 - Math.clz32(bits & -bits)] = spot[visit];
      missed &= ~seen[visit];
    }
  };

  // The cost of the trial, which differs from the tour from `first` to `end`. Once everybody is back on the tour's way
  // behind that, the rest costs the same: so the sum may end early, when it is more than `patience` allows.
  const cost = (first, end, patience) => {
    standBefore(first);
    let sum = sums[first];
    let have = haves[first];
    let held = helds[first];
    let back = end;
    for (let astray = coming[end]; astray; back++) astray &= ~seen[order[back]];
    const same = sums[back] + hair;
    let most = same;
    for (let i = first; i < count; i++) {
      const visit = trial[i];
      const here = spot[visit];
      if (sum > most && i <= back) {
        most = same + patience();
        if (sum > most) return Infinity;
      }
      for (let bits = seen[visit]; bits; bits &= bits - 1) {
        const walker = 31 - Math.clz32(bits & -bits);
        if (last[walker] !== here) {
          sum += (table[last[walker] * places + here] + 2) * (walker ? 1 : 6);
          last[walker] = here;
        }
      }
      if (have < least[visit]) sum += 60 + ((least[visit] - have) / perLevel) * missing;
      have += gain[visit];
      held += load[visit];
      if (held > log.room) sum += (held - log.room) * crowded;
      sum += i * 0.05 * urgent[visit];
      trialSums[i + 1] = sum;
      trialHaves[i + 1] = have;
      trialHelds[i + 1] = held;
    }
    return sum;
  };

  // Makes the trial, which differs from `first` on, the tour.
  const keep = (first) => {
    order.set(trial);
    sums.set(trialSums.subarray(first + 1), first + 1);
    haves.set(trialHaves.subarray(first + 1), first + 1);
    helds.set(trialHelds.subarray(first + 1), first + 1);
    for (let i = count - 1; i >= 0; i--) {
      position[order[i]] = i;
      coming[i] = coming[i + 1] | seen[order[i]];
    }
  };

  // Whether moving a piece of the tour puts a visit in front of one that it has to follow.
  const breaksPair = (from, length, to, flip) => {
    const others = to > from ? later : earlier;
    const first = to > from ? from + length : to;
    const end = to > from ? to + length : from;
    for (let i = from; i < from + length; i++) {
      for (const other of others[order[i]])
        if (position[other] >= first && position[other] < end) return true;
      if (flip) for (const other of later[order[i]]) if (position[other] < from + length) return true;
    }
    return false;
  };

  const move = (from, length, to, flip) => {
    if (to > from) trial.copyWithin(from, from + length, to + length);
    else trial.copyWithin(to + length, to, from);
    for (let i = 0; i < length; i++) trial[to + i] = order[flip ? from + length - 1 - i : from + i];
  };

  let current = cost(0, count, () => Infinity);
  keep(0);
  let best = order.slice();
  let bestCost = current;
  for (let round = 0; round < rounds; round++) {
    const length = 1 + Math.floor(chance.next() ** 2 * Math.min(12, count - 1));
    const from = Math.floor(chance.next() * (count - length + 1));
    const to = Math.floor(chance.next() * (count - length + 1));
    if (from === to) continue;
    const flip = length > 1 && chance.next() < 0.2;
    if (breaksPair(from, length, to, flip)) {
      chance.next(); // like any other move that is refused
      continue;
    }
    const heat = 400 * (1 - round / rounds) ** 2 + 0.5;
    let luck = null;
    const isLucky = (more) => (luck ??= chance.next()) < Math.exp(-more / heat);
    const patience = () => -Math.log((luck ??= chance.next())) * heat;
    const first = Math.min(from, to);
    const end = Math.max(from, to) + length;
    move(from, length, to, flip);
    const now = cost(first, end, patience);
    if (now >= current && !isLucky(now - current)) {
      for (let i = first; i < end; i++) trial[i] = order[i];
      continue;
    }
    keep(first);
    current = now;
    if (now < bestCost - 1e-6) ((best = order.slice()), (bestCost = now));
  }
  return [...best];
}

function nearestFirst(count, earlier, spot, table, places, least, gain, experience) {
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

// Random numbers that are the same on every run, so that the data only changes when the rules do.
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
