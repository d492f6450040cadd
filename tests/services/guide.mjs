// The host of the leveling guide has what the program carries itself.
import { readFileSync } from "node:fs";

export default {
  "GET /guide/guide.json": () =>
    JSON.parse(readFileSync(new URL("../../data/guide/forever_guide.json", import.meta.url), "utf8")),
};
