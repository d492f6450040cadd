import { expect, test } from "vitest";
import { countLabel, displayVersion, formatBytes, formatDownloads, relativeAge } from "../src/format";
import { friendlyError } from "../src/state/toast";

test("failures become sentences that help", () => {
  const cases = [
    ["", "Something went wrong. Please try again."],
    [undefined, "Something went wrong. Please try again."],
    [
      "Error: os error 32 (sharing violation)",
      "A file is currently locked by World of Warcraft. Try again after closing WoW.",
    ],
    [new Error("Permission denied"), "Tallowick doesn't have permission to write to that WoW folder."],
    ["Failed: DNS error", "Could not connect right now. Check your internet connection and try again."],
    ["error: Addon is not tracked yet", "Addon is not tracked yet"],
  ];
  for (const [problem, sentence] of cases) expect(friendlyError(problem)).toBe(sentence);
});

test("numbers, sizes, versions and ages", () => {
  const daysAgo = (days: number) => relativeAge(`ms:${Date.now() - days * 86_400_000 - 1000}`);
  expect([countLabel(1, "addon"), countLabel(3, "addon")]).toEqual(["1 addon", "3 addons"]);
  expect([0, 950, 1000, 1_234_567].map(formatDownloads)).toEqual(["", "950", "1.0K", "1.2M"]);
  expect([12, 2048, 1_572_864].map(formatBytes)).toEqual(["12 B", "2 KB", "1.5 MB"]);
  expect([displayVersion(" v1.ZIP "), displayVersion(null)]).toEqual(["v1", ""]);
  expect([0, 1, 29, 60, 800].map(daysAgo)).toEqual(["Today", "1d ago", "29d ago", "2mo ago", "2y ago"]);
  expect(relativeAge("whenever")).toBe("");
});
