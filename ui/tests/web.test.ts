import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { flavorSlug, normalizeFlavor } from "../src/bridge/flavors";
import { setServer } from "../src/bridge/http";
import { codexWebPath, sanitizeReturnPath, webApi } from "../src/bridge/web";
import { FakeCore } from "./fake-core";

const answer = (body: unknown, status = 200) => new Response(JSON.stringify(body), { status });
const server = vi.fn<(address: string, options?: RequestInit) => Promise<Response>>();
let core: FakeCore;

beforeEach(() => {
  server.mockReset().mockImplementation(async () => answer("from the server"));
  vi.stubGlobal("fetch", server);
  setServer(" https://mine.example/ ");
  core = new FakeCore();
  window.__TALLOWICK_SHELL__ = core;
});
afterEach(() => setServer(null));

test("the core reads for the window; what anybody may read the page can ask for itself", async () => {
  core.answers.codex_fetch_json = () => Promise.reject("Failed reaching Tallowick Cloud");
  core.answers.logs_fetch_json = () => Promise.reject("Sign in first");
  expect(await webApi.getCodexItem(7)).toBe("from the server");
  expect(server.mock.calls.map(([address]) => address)).toEqual([
    "https://mine.example/api/v1/db/item/7?flavor=forever",
  ]);
  await expect(webApi.getLogReportOverview("ab")).rejects.toBe("Sign in first");
  expect(server).toHaveBeenCalledOnce();
});

test("equal requests at one time are one request, and a refusal tells what the server said", async () => {
  await Promise.all([webApi.listRealms("retail"), webApi.listRealms("retail")]);
  expect(server).toHaveBeenCalledOnce();
  server.mockResolvedValueOnce(answer({ error: "Too many." }, 429));
  await expect(webApi.listRealms("retail")).rejects.toThrow("Too many.");
  server.mockResolvedValueOnce(answer("?", 500));
  await expect(webApi.listRealms("retail")).rejects.toThrow("HTTP 500");
});

test("queries hold what was given and nothing else", async () => {
  const asked: string[] = [];
  core.answers.codex_fetch_json = core.answers.logs_fetch_json = ({ relPathAndQuery }) => {
    asked.push(relPathAndQuery);
    return {};
  };
  const cases = [
    [() => webApi.searchCodex({ q: " a&b ", slot: 20 }), "/api/v1/db/search?q=a%26b&flavor=forever"],
    [
      () => webApi.searchCodex({ slot: 19, includeUnverified: false }),
      "/api/v1/db/search?flavor=forever&slot=19&includeUnverified=false",
    ],
    [() => webApi.listMyGuilds(), "/api/v1/guilds"],
    [() => webApi.listLogReports({ scope: "public", mine: false }), "/api/v1/logs/reports"],
    [
      () => webApi.getLogRawEvents({ code: "x", fightId: 0, eventType: "all", offset: 0 }),
      "/api/v1/logs/reports/x/events?offset=0",
    ],
  ] as const;
  for (const [ask] of cases) await ask();
  expect(asked).toEqual(cases.map(([, path]) => path));
});

test("flavors have many names, and an unknown one is WoW Forever", () => {
  expect(["mop-classic", " RETAIL_BETA ", "tbc", "", "x"].map(normalizeFlavor)).toEqual([
    "classic",
    "retail",
    "classic_anniversary",
    "forever",
    "forever",
  ]);
  expect(flavorSlug("vanilla")).toBe("classic");
  expect(codexWebPath("classic", { kind: "Spells", id: 4 })).toBe("/mop/codex/spells/4");
  expect(webApi.getWebReportUrl("ab", 3, "tbc")).toBe("https://mine.example/tbc/logs/report/ab/3");
});

test("a sign-in leads back to a plain path of our own only", () => {
  expect(sanitizeReturnPath("/codex?x=1\u200b")).toBe("/codex?x=1");
  for (const path of ["//evil.example", "/a\\b", "/<a>", "/'", "codex", `/${"a".repeat(512)}`, null, ""]) {
    expect(sanitizeReturnPath(path, "/home")).toBe("/home");
  }
});
