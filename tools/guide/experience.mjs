// The experience that is needed from each level to the next, for the levels 1 to 59.
const steps = [
  400, 900, 1400, 2100, 2800, 3600, 4500, 5400, 6500, 7600, 8800, 10100, 11400, 12900, 14400, 16000, 17700,
  19400, 21300, 23200, 25200, 27300, 29400, 31700, 34000, 36400, 38900, 41400, 44300, 47400, 50800, 54500,
  58600, 62800, 67100, 71600, 76100, 80800, 85700, 90700, 95800, 101000, 106300, 111800, 117500, 123200,
  129100, 135100, 141200, 147500, 153900, 160400, 167100, 173900, 180800, 187900, 195000, 202300, 209800,
];

// levelStart[n] is the total experience at the moment when a character reaches level n.
export const levelStart = steps.reduce((sums, step) => [...sums, sums.at(-1) + step], [0, 0]);

// The total experience at which a character surely has reached the level. It has a small reserve, because luck in
// fights must not decide that.
export const safeStart = (level) =>
  level > 1 ? levelStart[level] + (levelStart[level + 1] - levelStart[level]) * 0.05 : 0;

export function levelAt(experience) {
  let level = 1;
  while (level < 60 && experience >= levelStart[level + 1]) level++;
  return level;
}

// The level as a fraction, such as 12.4.
export function exactLevel(experience) {
  const level = levelAt(experience);
  return level === 60
    ? 60
    : level + (experience - levelStart[level]) / (levelStart[level + 1] - levelStart[level]);
}

// A quest gives less experience if the character is more than five levels above it.
export function questExperience(quest, level) {
  const over = level - quest.level - 5;
  return over <= 0 ? quest.xp : Math.round(quest.xp * [0.8, 0.6, 0.4, 0.2][over - 1] || quest.xp * 0.1);
}

// The experience for an enemy. It is 0 for enemies far below the character's level.
export function killExperience(enemy, level) {
  const below = level - enemy;
  const grey = level < 6 ? 99 : level < 40 ? 5 + Math.floor(level / 10) : 1 + Math.floor(level / 5);
  if (below >= grey) return 0;
  const span = 5 + Math.min(12, Math.floor(level / 5));
  return (45 + 5 * level) * (below > 0 ? Math.max(0, 1 - below / span) : 1 + Math.min(4, -below) * 0.05);
}
