import { render, type JSX } from "preact";
import { act } from "preact/test-utils";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { addon, FakeCore } from "./fake-core";
import { freshStores, later, settled } from "./interface";

// Texts and choices of players stay until they are saved or sent.

const place = document.body.appendChild(document.createElement("div"));
const user = { id: 1, bnetSub: "", battletag: "Chromie#1", createdAt: 0 };

beforeEach(() => {
  vi.stubGlobal("fetch", () => Promise.reject(new TypeError("no network")));
  vi.stubGlobal("matchMedia", () => ({ matches: false }));
});
afterEach(() => render(null, place));

const open = (page: JSX.Element | null) =>
  act(async () => {
    render(page, place);
    await settled();
  });
const find = <Found extends HTMLElement>(selector: string, text = "") =>
  [...place.querySelectorAll<Found>(selector)].find((one) => one.textContent!.includes(text));
const click = async (text: string) => {
  await act(() => find("button", text)!.click());
  await act(settled);
};
const write = (selector: string, text: string) =>
  act(async () => {
    const field = find<HTMLTextAreaElement>(selector)!;
    field.value = text;
    field.dispatchEvent(new Event("input", { bubbles: true }));
  });
const press = (selector: string, key: string) =>
  act(async () => void find(selector)!.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true })));

test("what is written outlasts its page and the program, and a late answer takes only what it was sent with", async () => {
  await freshStores();
  const note = async () => {
    const { draftIn } = await import("../src/state/drafts");
    return draftIn("note", { title: "Untitled", text: "" });
  };
  const restart = () => void vi.resetModules();
  const draft = await note();
  draft.write({ title: "Friday", text: "Bring potions" });
  draft.write({ title: "Untitled" });
  restart();
  const restarted = await note();
  expect(restarted.fields).toEqual({ title: "Untitled", text: "Bring potions" });

  const isThere = later<boolean>();
  const deliver = vi.fn(() => isThere.promise);
  const sent = restarted.send(deliver);
  expect(await (await note()).send(deliver), "it is on its way").toBe(false);
  restarted.write({ title: "Sunday" });
  isThere.answer(true);
  expect([await sent, deliver.mock.calls]).toEqual([true, [[{ title: "Untitled", text: "Bring potions" }]]]);
  expect(restarted.fields).toEqual({ title: "Sunday", text: "" });
  expect(await restarted.send(async () => false)).toBe(false);
  expect([restarted.isWritten, restarted.isSending]).toEqual([true, false]);
  restarted.discard();
  restart();
  expect((await note()).isWritten).toBe(false);
});

test("only what the storage has no room for keeps an update waiting", async () => {
  await freshStores();
  const { draftIn } = await import("../src/state/drafts");
  const { hasUnsaved } = await import("../src/state/work");
  const draft = draftIn("aura", { text: "" });
  draft.write({ text: "!WA:2!" });
  expect(hasUnsaved()).toBe(false);
  draft.write({ text: "x".repeat(12_000_000) });
  expect(hasUnsaved()).toBe(true);
  draft.discard();
  expect(hasUnsaved()).toBe(false);
});

test("a reply and a change of one's own comment wait for who clicks the wrong button or looks elsewhere", async () => {
  const core = new FakeCore();
  const own = { id: 3, parentId: null, authorUserId: 1, authorName: "Chromie", body: "Near the well." };
  core.answers.codex_fetch_json = () => ({ comments: [{ ...own, createdAt: 1, updatedAt: 1 }] });
  core.answers.get_installed_patch = () => "";
  const { account, overlays } = await freshStores(core);
  account.status.set({ loggedIn: true, user } as never);
  const { CodexComments } = await import("../src/pages/codex/comments");
  const comments = <CodexComments kind="item" id={5} name="Ravager" />;
  const lookElsewhere = async () => {
    await open(null);
    await open(comments);
  };

  await open(comments);
  await click("Reply");
  const reply = "[aria-label='Reply to Chromie']";
  await click("Reply");
  expect(find(reply)).toBeUndefined();
  await click("Reply");
  await write(reply, "And at night?");
  await click("Reply");
  expect(find(reply), "the button closes what it opened").toBeUndefined();
  await click("Reply");
  await press(reply, "Escape");
  await lookElsewhere();
  expect(find<HTMLTextAreaElement>(reply)?.value).toBe("And at night?");
  await click("Cancel");
  expect(find(reply)).toBeUndefined();

  await click("Edit");
  const change = ".codex-comment textarea";
  await write(change, "Near the well, at night.");
  await press(change, "Escape");
  await lookElsewhere();
  expect(find<HTMLTextAreaElement>(change)?.value).toBe("Near the well, at night.");

  await click("Cancel");
  await click("Edit");
  own.body = "Near the well, until patch 2.";
  await lookElsewhere();
  expect(find("article")!.textContent, "an edit without a change hides nothing").toContain("until patch 2");
  await click("Delete");
  expect([overlays.isOpen("question"), core.called("server_api_request")]).toEqual([true, []]);
});

test("a macro that is about to be shared waits for who looks at something else", async () => {
  const { account, core } = await freshStores();
  account.status.set({ loggedIn: true, user } as never);
  const { CharacterExtras } = await import("../src/pages/armory/extras");
  const extras = <CharacterExtras flavor="retail" realm="sylvanas" name="Thokk" className="Warrior" />;
  await open(extras);
  await click("UI & Macros");
  await click("+ Share String");
  await write("textarea", "/cast Charge");
  await click("Boss Parses");
  await open(null);
  await open(extras);
  await click("UI & Macros");
  expect(find<HTMLTextAreaElement>("textarea")?.value).toBe("/cast Charge");
  await click("Cancel");
  await click("+ Share String");
  expect(find<HTMLTextAreaElement>("textarea")?.value).toBe("");

  const arrived = later<object>();
  core.answers.server_api_request = ({ method }) => (method === "POST" ? arrived.promise : { strings: [] });
  await write("textarea", "/cast Charge");
  await write("[aria-label=Title]", "Charge");
  await click("Publish String");
  await open(null);
  await open(extras);
  await click("UI & Macros");
  await click("Publish String");
  expect(core.called("server_api_request").filter(({ method }) => method === "POST")).toHaveLength(1);
  await act(async () => arrived.answer({ id: 1 }));
  await act(settled);
  expect(find("textarea"), "it is published").toBeUndefined();
});

test("each game has its own items side by side", async () => {
  const { core, clients } = await freshStores();
  const { compared, toggleCompared } = await import("../src/state/codex/compare");
  const item = (id: number, flavor: string) => ({ id, flavor }) as Parameters<typeof toggleCompared>[0];
  for (const id of [1, 2, 3, 4]) toggleCompared(item(id, "retail"));
  clients.select(core.clients[1]!.id);
  expect(compared.value).toEqual([]);
  toggleCompared(item(1, "classic_era"));
  clients.select(core.clients[0]!.id);
  expect(compared.value.map(({ id }) => id)).toEqual([2, 3, 4]);
});

test("what is being written ends with a button, not with a click beside the dialog", async () => {
  const core = new FakeCore();
  core.addons[core.clients[0]!.id] = [addon("Questie")];
  const { overlays } = await freshStores(core);
  const creating = await import("../src/state/packs/creating");
  const { CreatePackModal } = await import("../src/pages/packs/dialogs");
  creating.openCreate();
  await open(<CreatePackModal />);
  const beside = () =>
    act(
      async () => void find(".modal-backdrop")!.dispatchEvent(new MouseEvent("mousedown", { bubbles: true })),
    );
  await beside();
  expect(overlays.isOpen("createPack")).toBe(true);
});

test("gear that is read slowly goes to nobody who has chosen something else meanwhile", async () => {
  const core = new FakeCore();
  const slow = later<unknown>();
  const result = (id: number, tooltipLines: string[]) => ({
    kind: "item", id, name: `Helm ${id}`, quality: 3, level: 60, reqLevel: 0, icon: "", subtitle: "Plate",
    equipLoc: "INVTYPE_HEAD", matchedLine: "", tooltipLines,
  }); // prettier-ignore
  core.answers.codex_fetch_json = ({ relPathAndQuery }) =>
    relPathAndQuery.includes("search")
      ? { results: [result(1, []), result(2, ["+9 Strength"])] }
      : slow.promise;
  const { overlays } = await freshStores(core);
  const planner = await import("../src/state/armory/planner");
  const { GearPicker } = await import("../src/pages/armory/picker");
  planner.pickFor(1);
  await open(<GearPicker />);
  await write("[aria-label='Search Head items']", "helm");
  await vi.waitFor(() => expect(find(".armory-item-row", "Helm 1")).toBeDefined());
  const equip = (name: string) =>
    act(async () => find(".armory-item-row", name)!.querySelector<HTMLElement>("button.primary")!.click());
  await equip("Helm 1");
  await equip("Helm 2");
  expect(planner.wornIn(1)?.name).toBe("Helm 2");
  await open(null);
  planner.pickFor(1);
  slow.answer({ id: 1, name: "Helm 1", tooltipLines: ["+1 Spirit"] });
  await act(settled);
  expect([planner.wornIn(1)?.name, overlays.isOpen("gearPicker")]).toEqual(["Helm 2", true]);
});

test("an enchant that is typed for gear waits for who looks at the item first, until it is there", async () => {
  await freshStores();
  const planner = await import("../src/state/armory/planner");
  const { GearPicker } = await import("../src/pages/armory/picker");
  const field = "[aria-label=Enchant]";
  planner.equip({ slot: 9, name: "Bracers", enchantText: "+7 Stamina", tooltipLines: [] } as never);
  planner.pickFor(9);
  await open(<GearPicker />);
  await write(field, "+9 Stamina");
  await open(null);
  await open(<GearPicker />);
  expect(find<HTMLInputElement>(field)?.value).toBe("+9 Stamina");
  await click("Save Enchant");
  planner.enchant(9, "+9 Strength");
  await open(null);
  await open(<GearPicker />);
  expect(find<HTMLInputElement>(field)?.value).toBe("+9 Strength");
});
