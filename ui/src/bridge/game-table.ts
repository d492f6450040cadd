import { type Game, gameOf } from "./flavors";

const letters: Record<Game, string> = {
  retail: "R",
  classic: "M",
  classic_anniversary: "A",
  classic_era: "E",
  forever: "F",
};

/**
 * What is known about the games, from a table in `data/game`, imported with "?raw". Each row says for which games it
 * holds, and nobody reads one without saying for which client.
 */
export function tableByGame<Row>(
  file: string,
  read: (cell: (column: string) => string) => Row,
): (flavor: string | null | undefined) => readonly Row[] {
  const [head, ...lines] = file.trimEnd().split(/\r?\n/);
  const columns = head!.split("\t");
  const rows = lines.map((line) => {
    const cells = line.split("\t");
    const cell = (column: string) => {
      const place = columns.indexOf(column);
      if (place < 0) throw new Error(`no column ${column}`);
      return cells[place] ?? "";
    };
    return { clients: cell("clients"), row: read(cell) };
  });
  const of = (letter: string) => rows.filter(({ clients }) => clients.includes(letter)).map(({ row }) => row);
  const kept = new Map(Object.entries(letters).map(([game, letter]) => [game, of(letter)]));
  return (flavor) => kept.get(gameOf(flavor) ?? "") ?? [];
}
