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
  vi.advanceTimersByTime(5500); // a message with a single line would be gone by now
  expect(toast.lines.value).toEqual(["Signed in", "Sent 3 scans"]);
  toast.showInfo("Removed OmniCC");
  expect(toast.lines.value).toEqual(["Removed OmniCC"]);

  vi.useRealTimers();
});

test("what can be undone can be undone for its time, whatever else is told and done", async () => {
  const { clients, core, toast } = await freshStores();
  vi.useFakeTimers();
  const undone: string[] = [];
  const remove = (name: string) =>
    toast.showInfo(`Removed ${name}`, { label: "Undo", open: () => undone.push(name) });
  const offered = () => toast.offers.value.map(({ text }) => text);
  remove("OmniCC");
  vi.advanceTimersByTime(10_000);
  remove("Questie");
  remove("OmniCC"); // a message about another client
  toast.showError("No such file.");
  toast.showInfo("Synced 22 steps");
  clients.select(core.clients[1]!.id);
  toast.dismiss();
  vi.advanceTimersByTime(19_000);
  expect(offered()).toEqual(["Removed OmniCC", "Removed Questie"]);
  toast.accept(toast.offers.value[1]!);
  expect([undone, offered()]).toEqual([["Questie"], ["Removed OmniCC"]]);
  vi.advanceTimersByTime(1000);
  expect(offered()).toEqual([]);

  remove("Bartender4");
  document.body.innerHTML = '<div class="toast"><button></button></div>';
  document.querySelector("button")!.focus();
  vi.advanceTimersByTime(60_000);
  expect(offered(), "the keyboard is at the button").toEqual(["Removed Bartender4"]);
  const palette = await import("../src/state/palette");
  palette.togglePalette();
  expect(palette.matches.value[0]!.label).toBe("Undo: Removed Bartender4");
  palette.run();
  expect([undone.at(-1), offered()]).toEqual(["Bartender4", []]);
  document.body.replaceChildren();

  const undo = vi.fn(() => toast.attempt(() => Promise.reject("The disk is away.")));
  toast.showInfo("Removed Details", { label: "Undo", open: undo });
  vi.advanceTimersByTime(19_000);
  await toast.accept(toast.offers.value[0]!);
  vi.advanceTimersByTime(19_000);
  expect(offered(), "it failed and can be tried again").toEqual(["Removed Details"]);
  vi.useRealTimers();
});

test("a listener hears the progress of a long job now and then, and its result at once", async () => {
  const { core, toast } = await freshStores();
  vi.useFakeTimers();
  await toast.telling(async (tell) => {
    for (let done = 0; done < 30; done++) {
      tell(`${done}/30 done`);
      vi.advanceTimersByTime(500);
    }
    toast.showInfo("Updated 30 addons");
  });
  const spoken = core.calls.filter(({ name }) => name === "announce").map(({ args }) => args.text);
  expect(spoken).toEqual(["0/30 done", "20/30 done", "Updated 30 addons"]);

  vi.useRealTimers();
});
