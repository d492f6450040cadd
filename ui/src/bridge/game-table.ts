import { games, type Game } from "./records";

/**
 * Facts about the games, from a table in `data/game` that is imported with "?raw". Each row says for which games it
 * holds, so nobody can read a row without naming a game. A client of an unknown kind has no rows.
 */
export function tableByGame<Row>(
  file: string,
  read: (cell: (column: string) => string) => Row,
): (game: Game | undefined) => readonly Row[] {
  const [head, ...lines] = file.trimEnd().split(/\r?\n/);
  const columns = head!.split("\t");
  const rows = lines.map((line) => {
    const cells = line.split("\t");
    const cell = (column: string) => {
      const index = columns.indexOf(column);
      if (index < 0) throw new Error(`no column ${column}`);
      return cells[index] ?? "";
    };
    return { letters: cell("games"), row: read(cell) };
  });
  const of = ({ letter }: { letter: string }) =>
    rows.filter(({ letters }) => letters.includes(letter)).map(({ row }) => row);
  const kept = new Map(Object.entries(games).map(([game, facts]) => [game, of(facts)]));
  return (game) => kept.get(game ?? "") ?? [];
}
