import { expect, test } from "vitest";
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
