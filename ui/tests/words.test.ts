import { expect, test, vi } from "vitest";
import {
  bareVersion,
  countLabel,
  displayVersion,
  formatBytes,
  formatDay,
  formatDownloads,
  gameVersions,
  relativeAge,
  sentences,
  withVersion,
  withoutMarks,
} from "../src/format";
import * as toast from "../src/state/toast";
import { later } from "./interface";
import { byWords, finder } from "../src/words";

test("a failure is told in its own words", () => {
  const cases = [
    ["", "Something went wrong. Please try again."],
    [undefined, "Something went wrong. Please try again."],
    ["Battle.net sign-in timed out.", "Battle.net sign-in timed out."],
    [
      new Error("Could not save /media/stick/list.json: Permission denied"),
      "Could not save /media/stick/list.json: Permission denied",
    ],
    ["error: Addon is not tracked yet", "Addon is not tracked yet"],
  ];
  for (const [problem, sentence] of cases) expect(toast.friendlyError(problem)).toBe(sentence);
  expect(sentences("Updated 2 addons", "", "Plater failed: Disk full.", "No snapshot")).toBe(
    "Updated 2 addons. Plater failed: Disk full. No snapshot",
  );
});

test("numbers, sizes, versions and ages", () => {
  const daysAgo = (days: number) => relativeAge(`ms:${Date.now() - days * 86_400_000 - 1000}`);
  expect([countLabel(1, "addon"), countLabel(3, "addon")]).toEqual(["1 addon", "3 addons"]);
  expect([0, 950, 1000, 1_234_567].map(formatDownloads)).toEqual(["", "950", "1.0K", "1.2M"]);
  expect([12, 2048, 1_572_864].map(formatBytes)).toEqual(["12 B", "2 KB", "1.5 MB"]);
  expect([displayVersion(" v1.ZIP "), displayVersion(null)]).toEqual(["v1", ""]);
  expect(["120105, 11509", "1.15.9", null].map(gameVersions)).toEqual([["12.1.5", "1.15.9"], ["1.15.9"], []]);
  const versions = ["5.21.2.zip", "WeakAuras 5.21.2", "weakauras-5.21.2", "WeakAuras", null];
  expect(versions.map((version) => withVersion("WeakAuras", version))).toEqual([
    ...Array(3).fill("WeakAuras (5.21.2)"),
    ...Array(2).fill("WeakAuras"),
  ]);
  const named = ["BigWigs-v401.3.zip", "BigWigs Bossmods #12", "DBM-Core 12.0", "2.0-BigWigs", "BigWigs"];
  expect(named.map((version) => bareVersion(version, ["BigWigs Bossmods", "BigWigs", "DBM-Core"]))).toEqual([
    "v401.3",
    "#12",
    "12.0",
    "2.0-BigWigs",
    "",
  ]);
  const details = ["#Details.20260721.172", "Details.20260721.172", "Details-Details.20260721.172.zip"];
  for (const version of details) expect(bareVersion(version, ["Details"])).toBe("20260721.172");
  // And this does not take many seconds.
  expect(bareVersion("-".repeat(200_000), ["BigWigs"])).toBe("-".repeat(200_000));
  expect([0, 1, 29, 60, 800].map(daysAgo)).toEqual(["Today", "1d ago", "29d ago", "2mo ago", "2y ago"]);
  expect(relativeAge("whenever")).toBe("");
  // The day is written in the language of the machine.
  for (const part of ["31", "2026"]) expect(formatDay("2026-12-31")).toContain(part);
  expect([formatDay("lately"), formatDay(0)]).toEqual(["lately", ""]);
  const lines = ["## 5.21.2", "- **Fixed** `x` in [Details](https://x.y/z)", "a - b"];
  expect(lines.map(withoutMarks)).toEqual(["5.21.2", "Fixed x in Details", "a - b"]);
});

test("a long job tells how far it is until it ends, also after other news came and went", async () => {
  vi.useFakeTimers();
  const { promise, answer } = later<void>();
  const job = toast.telling(async (tell) => {
    tell("Cloning addons… 1/8 done");
    await promise;
    toast.showInfo("Cloned 8 addons");
  });
  toast.showInfo("Pinned Questie");
  expect(toast.text.value).toBe("Pinned Questie");
  vi.advanceTimersByTime(60_000);
  expect(toast.text.value).toBe("Cloning addons… 1/8 done");
  answer();
  await job;
  expect(toast.text.value).toBe("Cloned 8 addons");
  vi.advanceTimersByTime(60_000);
  expect(toast.text.value).toBe("");
  vi.useRealTimers();
});

test("words are found and put in order as a reader of their language expects", () => {
  const cases: [wanted: string, text: string, isFound: boolean][] = [
    ["емкость", "Ёмкость для зелий", true],
    [" grosse ", "Größe", true],
    ["한국", "한국어", true],
    ["界面", "汉化补丁", false],
    ["", "", true],
  ];
  for (const [wanted, text, isFound] of cases) expect(finder(wanted)(text), wanted).toBe(isFound);
  expect(["Zed", "Émile", "Ärger", "adler", "Eule"].sort(byWords)).toEqual([
    "adler",
    "Ärger",
    "Émile",
    "Eule",
    "Zed",
  ]);
});
