import { readFileSync } from "node:fs";

// A tab-separated table with a header line, as a list of records of texts.
export function readTable(name) {
  const [head, ...lines] = readFileSync(new URL(name, import.meta.url), "utf8")
    .trimEnd()
    .split("\n");
  const keys = head.split("\t");
  return lines.map((line) => Object.fromEntries(line.split("\t").map((cell, i) => [keys[i], cell])));
}
