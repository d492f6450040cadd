// How dangerous somebody is. The game counts from 0 for nobody special.

const looks = ["", "elite", "rare", "boss", "rare"] as const;
const lookOf = (rank: number) => looks[rank] ?? "boss";
const words = { elite: "Elite", rare: "Rare", boss: "Boss" };

export function RankChip({ rank }: { rank: number }) {
  const look = lookOf(rank);
  return look ? <span class={`tw-codex-chip ${look}`}>{words[look]}</span> : null;
}

/** What such a person is on a map. */
export function pinCategory(rank: number): string {
  const look = lookOf(rank);
  return look === "boss" || look === "rare" ? look : "npc";
}
