import { expect, test } from "vitest";
import { desktopApi } from "../src/bridge/desktop";
import type { DeepLinkInstall } from "../src/bridge/records";
import { FakeCore } from "./fake-core";
import { settled } from "./interface";

test("an install link that arrives in several ways installs once; a sign-in link never does", async () => {
  const core = new FakeCore();
  Object.assign(core.answers, {
    "plugin:deep-link|get_current": () => [
      "curseforge://install?addonId=7",
      "tallowick://auth/callback?code=1",
    ],
    handle_auth_deeplink_url: ({ url }: { url: string }) =>
      url.includes("callback") ? { loggedIn: true } : null,
    parse_deeplink_url: ({ url }: { url: string }) =>
      url.includes("broken") ? Promise.reject("no") : { addonId: url.split("=")[1], fileId: null },
  });
  window.__TALLOWICK_SHELL__ = core;
  const installed: DeepLinkInstall[] = [];
  const unsubscribe = desktopApi.subscribeDeeplinks((link) => installed.push(link));
  core.emit("deep-link-install", { addonId: "7", fileId: null });
  core.emit("deep-link://new-url", ["curseforge://broken", "curseforge://install?addonId=8"]);
  await settled();
  unsubscribe();
  core.emit("deep-link-install", { addonId: "9", fileId: null });
  expect(installed.map(({ addonId }) => addonId)).toEqual(["7", "8"]);
});

test("a method sends every argument, the absent ones as null", async () => {
  const core = new FakeCore();
  core.answers.get_addon_changelog = () => null;
  window.__TALLOWICK_SHELL__ = core;
  const [client] = core.clients;
  await desktopApi.getAddonChangelog(client!, "git_hub", "a/b");
  expect(core.calls.map(({ args }) => args)).toEqual([
    { client, provider: "git_hub", externalId: "a/b", fileId: null },
  ]);
});
