import { render, type JSX } from "preact";
import { act } from "preact/test-utils";
import { afterEach, expect, test, vi } from "vitest";
import { FakeCore } from "./fake-core";
import { freshStores } from "./interface";

const typingPauseMs = 140;
const place = document.body.appendChild(document.createElement("div"));
afterEach(() => {
  render(null, place);
  vi.useRealTimers();
});

async function open(answer: () => unknown) {
  const core = new FakeCore();
  core.answers.codex_fetch_json = answer;
  vi.stubGlobal("fetch", () => Promise.reject(new TypeError("no network")));
  await freshStores(core);
  const codex = await import("../src/state/codex/search");
  const armory = await import("../src/state/armory/hub");
  const { SearchPane } = await import("../src/pages/codex/results");
  const { EntityPane } = await import("../src/pages/codex/entity");
  const { Hub } = await import("../src/pages/armory/hub");
  vi.useFakeTimers();
  return { codex, armory, SearchPane, EntityPane, Hub };
}

async function textOf(page: JSX.Element): Promise<string> {
  await act(() => render(page, place));
  await act(async () => void (await vi.advanceTimersByTimeAsync(typingPauseMs)));
  return place.textContent!;
}

test("who looks for something while the server is away is not told that there is none", async () => {
  let isAway = false;
  const { codex, armory, SearchPane, Hub } = await open(() => {
    if (isAway) throw "The server is away";
    return { results: [{ kind: "npc", id: 1, name: "Herod", subtitle: "", faction: "" }] };
  });
  codex.query.value = "herod";
  expect(await textOf(<SearchPane />)).toContain("Showing 1 match");
  isAway = true;
  codex.query.value = "ragnaros";
  expect(await textOf(<SearchPane />), "nor given what was found before").toBe("The server is awayTry again");
  for (const kind of ["area", "faction"] as const) {
    codex.chooseKind(kind);
    expect(await textOf(<SearchPane />), kind).toBe("The server is away");
  }
  armory.query.value = "torgrimm";
  expect(await textOf(<Hub />)).toMatch(/The server is away$/);
});

test("an entry that makes no sense is told, and leaves the way back", async () => {
  let answer: unknown = null;
  const { EntityPane } = await open(() => answer);
  const text = () => textOf(<EntityPane key={`${answer}`} entity={{ kind: "npc", id: 1 }} />);
  expect(await text()).toMatch(/^← Back to Results.*The server's answer makes no sense\.Back to Search$/);
  answer = { id: 1, name: "Herod", zoneName: null, startsQuests: "none" };
  expect(await text(), "the rest is there").toMatch(/Herod.*Community Notes.*makes no sense\.$/);
});

test("a search whose answer makes no sense can be asked again", async () => {
  let subtitle: unknown = 7;
  const { codex, SearchPane } = await open(() => ({
    results: [{ kind: "npc", id: 1, name: "Herod", subtitle, zone: "Tirisfal Glades" }],
  }));
  codex.query.value = "herod";
  expect(await textOf(<SearchPane />)).toBe("The server's answer makes no sense.Try again");
  subtitle = "Boss";
  place.querySelector("button")!.click();
  expect(await textOf(<SearchPane />)).toContain("Showing 1 match");
});

test("a zone that has no name keeps its page, and so do those who live there", async () => {
  const zone = {
    id: 1,
    name: null,
    npcs: [{ id: 2, name: null, minLevel: 5, maxLevel: 5 }],
    pins: [{ x: 1, y: 2 }],
  };
  const { EntityPane } = await open(() => zone);
  const text = await textOf(<EntityPane entity={{ kind: "area", id: 1 }} />);
  expect(text).toMatch(/Unnamed.*NPCs & Bosses \(1\).*Unnamed/);
  expect(place.innerHTML).not.toMatch(/makes no sense|undefined|NaN/);
});
