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

  await signIn(program);
  const sent = () => program.outside.requests.filter((request) => request.path === "/api/v1/upload").length;
  const first = await program.call("check_market_auto_sync", { client });
  assert.deepEqual([first.uploadedRealms, sent()], [["Sylvanas-Horde"], 1]);
  assert.deepEqual(program.events.at(-1), { event: "market-auto-uploaded", payload: first });
  const second = await program.call("check_market_auto_sync", { client });
  assert.deepEqual([second.uploaded, sent()], [false, 1]);
  await program.end();
});

test("each game has its own names of items, and an item without a name is only asked for once", async () => {
  const program = await startProgram();
  const asked = () => program.outside.requests.filter(({ service }) => service === "item_tooltips").length;
  const namesIn = (flavor, ...itemIds) => program.call("resolve_market_item_names", { itemIds, flavor });
  const [copper, elixir, unnamed] = [2770, 9206, 279962];
  const elixirs = {
    retail: "Elixir of Giants",
    classic: "Elixir of Giants",
    classic_anniversary: "Elixir of Giants",
    classic_era: "Elixir of Giants",
    forever: "Elixir of Greater Strength",
  };
  for (const [flavor, name] of Object.entries(elixirs)) {
    const names = { [copper]: "Copper Ore", [elixir]: name };
    assert.deepEqual(await namesIn(flavor, copper, elixir, unnamed), names, flavor);
    const before = asked();
    assert.deepEqual(await namesIn(flavor, copper, elixir, unnamed), names, flavor);
    assert.equal(asked(), before);
  }
  const forever = clientAt(join(program.home, "_forever_"), "forever");
  const retail = clientAt(join(program.home, "_retail_"));
  const resolve = (input, client = forever) => program.call("resolve_market_item", { input, client });
  assert.equal((await resolve("https://www.wowhead.com/forever/item=2771")).name, "Tin Ore");
  await assert.rejects(resolve("1"), /Item #1 not found \(HTTP 404 Not Found\)/);
  await assert.rejects(resolve("279963"), /Item #279963 not found in WoW Forever database/);

  // If there was no real answer, lists ask again later. What the player himself asks for is asked at once.
  const troubles = [
    [{ with: "refuse" }, 765, "Silverleaf"],
    [{ with: "nonsense" }, 785, "Mageroyal"],
    [{ status: 503 }, 2447, "Peacebloom"],
    [{ status: 429 }, 2449, "Earthroot"],
  ];
  for (const [trouble, herb, name] of troubles) {
    program.outside.misbehave({ service: "item_tooltips", ...trouble });
    assert.deepEqual(await namesIn("retail", herb), {});
    const before = asked();
    assert.deepEqual(await namesIn("retail", herb), {});
    assert.equal(asked(), before);
    program.outside.forgive();
    assert.equal((await resolve(`${herb}`, retail)).name, name);
  }
  assert.deepEqual(await namesIn("retail", 2450), { 2450: "Briarthorn" });
  await program.end();
});
