import assert from "node:assert/strict";
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";

import { auctionatorFile, auctioneerFile } from "../services/auction_addons.mjs";
import { clientAt, startProgram } from "./program.mjs";
import { signIn } from "./sign_in.mjs";

test("the market joins the scans of both auction add-ons with the server's prices, and uploads each scan once", async () => {
  const program = await startProgram();
  const path = join(program.home, "_classic_era_");
  const saved = join(path, "WTF/Account/PLAYER#1/SavedVariables");
  mkdirSync(saved, { recursive: true });
  writeFileSync(join(saved, "Auctionator.lua"), auctionatorFile(["Sylvanas Horde"]));
  writeFileSync(join(saved, "Auc-Stat-Simple.lua"), auctioneerFile("Sylvanas", "Horde"));
  const client = clientAt(path, "classic_era");

  const snapshot = await program.call("read_market_snapshot", { client });
  assert.deepEqual([snapshot.source, snapshot.activeRealm], ["hybrid", "Sylvanas-Horde"]);
  assert.ok(snapshot.items.length > 50 && snapshot.items.every(({ history }) => history.length >= 20));
  assert.equal(snapshot.cooldownProfits.length, 8);
  const dips = await program.call("search_all_market_items", {
    client,
    query: "",
    signalFilter: "buy",
    limit: 5,
  });
  assert.ok(dips.items.every(({ signal }) => signal === "buy"));
  const chart = await program.call("get_item_candles", { client, itemId: 13468, days: 14 });
  assert.deepEqual([chart.source, chart.candles.length], ["community", 14]);
  assert.deepEqual(await program.call("resolve_market_item_names", { itemIds: [19019, 1] }), {
    19019: "Thunderfury, Blessed Blade of the Windseeker",
  });
  await assert.rejects(
    program.call("resolve_market_item", { input: "1" }),
    /Item #1 not found \(HTTP 404 Not Found\)/,
  );

  // If the codex of WoW Forever does not know an item, the item has its name from Classic Era.
  program.outside.misbehave({ service: "server", path: "/api/v1/db/item/19019", status: 404 });
  const forever = clientAt(join(program.home, "_forever_"), "forever");
  const sword = await program.call("resolve_market_item", { input: "19019", client: forever });
  assert.equal(sword.name, "Thunderfury, Blessed Blade of the Windseeker");

  await signIn(program);
  const sent = () => program.outside.requests.filter((request) => request.path === "/api/v1/upload").length;
  const first = await program.call("check_market_auto_sync", { client });
  assert.deepEqual([first.uploadedRealms, sent()], [["Sylvanas-Horde"], 1]);
  assert.deepEqual(program.events.at(-1), { event: "market-auto-uploaded", payload: first });
  const second = await program.call("check_market_auto_sync", { client });
  assert.deepEqual([second.uploaded, sent()], [false, 1]);
  await program.end();
});
