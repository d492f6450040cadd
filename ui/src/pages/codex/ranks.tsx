// How dangerous a creature is, by the game's numbers. 0 is a normal one.

const looks = ["", "elite", "rare", "boss", "rare"] as const;
const lookOf = (rank: number) => looks[rank] ?? "boss";
const words = { elite: "Elite", rare: "Rare", boss: "Boss" };

export function RankChip({ rank }: { rank: number }) {
  const look = lookOf(rank);
  return look ? <span class={`tw-codex-chip ${look}`}>{words[look]}</span> : null;
}

/** The kind of pin for such a creature on a map. */
export function pinCategory(rank: number): string {
  const look = lookOf(rank);
  return look === "boss" || look === "rare" ? look : "npc";
}
