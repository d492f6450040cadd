import { expect, test, vi } from "vitest";
import { freshStores } from "./interface";

test("an error leaves with the next action, page or client, and news that it hid does not come back", async () => {
  const { clients, core, page, toast } = await freshStores();
  const fail = () => toast.attempt(() => Promise.reject("No such file."), "Questie");
  const moves = {
    "another page": () => page.goTo("search"),
    "another client": () => clients.select(core.clients[1]!.id),
    "another action": () => toast.attempt(async () => {}),
  };
  for (const [move, turn] of Object.entries(moves)) {
    toast.showInfo("Removed OmniCC");
    await fail();
    expect(toast.text.value).toBe("Questie: No such file.");
    await turn();
    expect(toast.text.value, move).toBe("");
  }
  toast.showInfo("Removed OmniCC");
  page.goTo("installed");
  expect(toast.text.value).toBe("Removed OmniCC");
});

test("what comes almost at once is told together, and what comes later alone", async () => {
  const { toast } = await freshStores();
  vi.useFakeTimers();
  for (const news of ["Signed in", "Sent 3 scans", "Sent 3 scans"]) toast.showInfo(news);
  vi.advanceTimersByTime(5500); // a single line is gone by then
  expect(toast.lines.value).toEqual(["Signed in", "Sent 3 scans"]);
  toast.showInfo("Removed OmniCC");
  expect(toast.lines.value).toEqual(["Removed OmniCC"]);

  // Where something can still be done about it, it stays.
  const link = { label: "Resume", open: () => {} };
  toast.showInfo("Stopped Live Logging", link);
  vi.advanceTimersByTime(10_000);
  toast.showInfo("Synced 22 steps");
  expect([toast.lines.value.slice(-2), toast.link.value]).toEqual([
    ["Stopped Live Logging", "Synced 22 steps"],
    link,
  ]);
  vi.advanceTimersByTime(20_000);
  toast.showInfo("Removed OmniCC");
  expect([toast.lines.value, toast.link.value]).toEqual([["Removed OmniCC"], null]);
  vi.useRealTimers();
});
