// Puts the visits of one leg into the order that saves the most walking: begins with the nearest next visit, then moves
// pieces of the tour about and keeps what helps, with less and less patience for what does not.
//
// A visit has `spot` (its index in `seconds`), `gain` (experience it gives), `least` (experience a character should
// have by then), `load` (quests it adds to the log) and `seen` (a bit for each walker that makes it). Walkers are the kinds of players that share the leg;
// the first one stands for all and weighs most. `pairs` are [earlier, later] visits.
const missing = 3000; // seconds of detour that are worth a missing level
const crowded = 60; // seconds of detour that each quest is worth for which the log has no room

export function arrange(visits, pairs, seconds, walkers, { experience, perLevel, log, rounds, random }) {
  const count = visits.length;
  if (count < 2) return visits.map((_, i) => i);
  const places = seconds.length;
  const table = Float64Array.from(seconds.flat());
  const spot = Int32Array.from(visits, (visit) => visit.spot);
  const seen = Int32Array.from(visits, (visit) => visit.seen);
  const gain = Float64Array.from(visits, (visit) => visit.gain);
  const least = Float64Array.from(visits, (visit) => visit.least);
  const urgent = Float64Array.from(visits, (visit) => visit.urgent ?? 1);
  const load = Int32Array.from(visits, (visit) => visit.load);
  const before = Int32Array.from(pairs, (pair) => pair[0]);
  const after = Int32Array.from(pairs, (pair) => pair[1]);
  const position = new Int32Array(count);
  const last = new Int32Array(walkers);

  const cost = (order) => {
    last.fill(0);
    let sum = 0;
    let have = experience;
    let held = log.held;
    for (let i = 0; i < count; i++) {
      const visit = order[i];
      const here = spot[visit];
      position[visit] = i;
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
    }
    for (let i = 0; i < before.length; i++)
      if (position[before[i]] > position[after[i]]) sum += 1e6 + 100 * (position[before[i]] - position[after[i]]);
    return sum;
  };

  let order = nearestFirst(count, pairs, spot, table, places, least, gain, experience);
  let current = cost(order);
  let best = order.slice();
  let bestCost = current;
  const trial = new Int32Array(count);
  for (let round = 0; round < rounds; round++) {
    const heat = 400 * (1 - round / rounds) ** 2 + 0.5;
    const length = 1 + Math.floor(random() ** 2 * Math.min(12, count - 1));
    const from = Math.floor(random() * (count - length + 1));
    const to = Math.floor(random() * (count - length + 1));
    if (from === to) continue;
    const flip = length > 1 && random() < 0.2;
    let write = 0;
    let read = 0;
    const piece = () => {
      for (let i = 0; i < length; i++) trial[write++] = order[flip ? from + length - 1 - i : from + i];
    };
    while (write < count) {
      if (write === to) {
        piece();
        continue;
      }
      if (read === from) read += length;
      trial[write++] = order[read++];
    }
    const now = cost(trial);
    if (now < current || random() < Math.exp((current - now) / heat)) {
      order.set(trial);
      current = now;
      if (now < bestCost - 1e-6) ((best = order.slice()), (bestCost = now));
    }
  }
  return [...best];
}

function nearestFirst(count, pairs, spot, table, places, least, gain, experience) {
  const waits = Array.from({ length: count }, () => []);
  for (const [earlier, later] of pairs) waits[later].push(earlier);
  const done = new Uint8Array(count);
  const order = new Int32Array(count);
  let here = 0;
  let have = experience;
  for (let i = 0; i < count; i++) {
    let best = -1;
    let bestCost = Infinity;
    for (let visit = 0; visit < count; visit++) {
      if (done[visit] || waits[visit].some((one) => !done[one])) continue;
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

// The same numbers on every run, so that the data only changes when the rules do.
export function randomNumbers(seed) {
  return () => {
    seed = (seed + 0x6d2b79f5) | 0;
    let mix = Math.imul(seed ^ (seed >>> 15), 1 | seed);
    mix = (mix + Math.imul(mix ^ (mix >>> 7), 61 | mix)) ^ mix;
    return ((mix ^ (mix >>> 14)) >>> 0) / 4294967296;
  };
}
