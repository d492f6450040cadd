import { expect, test } from "vitest";
import { freshStores, settled } from "./interface";

test("a change is saved on what the core holds by then, so that other writers lose nothing", async () => {
  const { core, config } = await freshStores();
  core.config.customPaths = ["/added/by/the/core"];
  await Promise.all([
    config.changeConfig({ closeToTray: false }),
    config.changeConfig({ marketRegion: "eu" }),
  ]);
  expect(core.config).toMatchObject({
    customPaths: ["/added/by/the/core"],
    closeToTray: false,
    marketRegion: "eu",
  });
  expect(config.config.value).toEqual(core.config);
});

test("a change shows at once and is taken back when it cannot be saved", async () => {
  const { core, config } = await freshStores();
  core.answers.change_config = () => Promise.reject("Failed to write config: disk full");
  const save = config.changeConfig({ closeToTray: false });
  expect(config.config.value?.closeToTray).toBe(false);
  await expect(save).rejects.toBe("Failed to write config: disk full");
  expect(config.config.value?.closeToTray).toBe(true);
});

test("settings save without the core's update tick, and say so only when they are saved", async () => {
  const { core, settings, toast } = await freshStores();
  core.config.backgroundCheckMinutes = 30;
  expect(await settings.patchConfig({ autoBackupWtf: true })).toBe(true);
  expect(core.config).toMatchObject({ autoBackupWtf: true, backgroundCheckMinutes: 0 });
  expect(settings.saving.value).toBe("saved");

  core.answers.change_config = () => Promise.reject("Failed to write config: os error 13");
  expect(await settings.patchConfig({ autoBackupWtf: false })).toBe(false);
  expect(settings.saving.value).toBe("idle");
  expect(toast.error.value).toBe("Failed to write config: os error 13");
});

test("a typed text is trimmed and saved once; clearing it saves null and checks the key again", async () => {
  const { core, settings } = await freshStores();
  settings.type("curseforgeApiKey", " abc");
  settings.type("curseforgeApiKey", " abc ");
  await settings.saveTexts();
  await settings.saveTexts();
  expect(core.called("change_config")).toHaveLength(1);
  expect(core.config.curseforgeApiKey).toBe("abc");
  expect(core.called("get_api_key_status")).toHaveLength(1);

  settings.type("curseforgeApiKey", "  ");
  await settings.saveTexts();
  expect(core.config.curseforgeApiKey).toBeNull();
});

test("a new key is told to work, also when the add-ons' own check of CurseForge comes in between", async () => {
  const { core, settings, toast } = await freshStores();
  const { checkKey } = await import("../src/state/curseforge");
  const answers: ((state: string) => void)[] = [];
  core.answers.check_curseforge_key = () => new Promise((answer) => answers.push(answer));
  await settings.patchConfig({ curseforgeApiKey: "abc" });
  void checkKey();
  for (const answer of answers) {
    answer("accepted");
    await settled();
  }
  expect([answers.length, toast.text.value]).toEqual([2, "Connected to CurseForge!"]);
});

test("a text that cannot be saved stays in its field, also when the player leaves it meanwhile", async () => {
  const { core, settings } = await freshStores();
  core.answers.change_config = () => settled().then(() => Promise.reject("no"));
  settings.type("wclClientId", "abc");
  const paused = settings.saveTexts();
  await Promise.all([paused, settled().then(settings.saveTexts)]);
  expect(settings.textOf("wclClientId")).toBe("abc");
});

test("what was typed a moment before the page goes away is still sent", async () => {
  const { core, settings } = await freshStores();
  settings.type("marketServerUrl", "https://other.example");
  settings.saveTextsBeforeUnload();
  expect(core.called("change_config")[0]?.changes.marketServerUrl).toBe("https://other.example");
  await settled();
});
