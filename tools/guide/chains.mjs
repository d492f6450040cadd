#!/usr/bin/env node
// Writes data/guide/quest_chains.json: what must be done before a quest is offered, as lists of which one quest each is
// enough. Whoever leaves a quest out is not sent to those behind it.
import { writeFileSync } from "node:fs";

import { quests } from "./quests.mjs";

const before = ({ any, all }) => [...(any.length ? [any] : []), ...all.map((id) => [id])];
const rows = [...quests.values()]
  .filter((quest) => before(quest).length > 0)
  .map((quest) => `  "${quest.id}": ${JSON.stringify(before(quest))}`);
writeFileSync(new URL("../../data/guide/quest_chains.json", import.meta.url), `{\n${rows.join(",\n")}\n}\n`);
