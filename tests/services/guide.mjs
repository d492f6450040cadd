// Like the real host, this sends the same leveling guide that the program contains, unless a test has changed it.
import { readFileSync } from "node:fs";

export const host = { edit: (guide) => guide };

export default {
  "GET /guide/guide.json": () =>
    host.edit(
      JSON.parse(readFileSync(new URL("../../data/guide/forever_guide.json", import.meta.url), "utf8")),
    ),
};
