// The host of the leveling guide has what the program carries itself, unless a test has edited it.
import { readFileSync } from "node:fs";

export const host = { edit: (guide) => guide };

export default {
  "GET /guide/guide.json": () =>
    host.edit(
      JSON.parse(readFileSync(new URL("../../data/guide/forever_guide.json", import.meta.url), "utf8")),
    ),
};
