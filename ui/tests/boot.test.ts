import { beforeEach, expect, test, vi } from "vitest";

vi.mock("../src/app-entry", () => ({ mountTallowick: (element: HTMLElement) => element.append("embedded") }));

const calls: string[] = [];
let element: HTMLElement;

async function bootWith(answer: () => Promise<unknown>) {
  window.__TALLOWICK_SHELL__ = {
    invoke: (name) => (calls.push(name), name === "get_active_ota_ui" ? answer() : Promise.reject("no")),
    listen: () => () => {},
  };
  const { boot } = await import("../src/boot");
  await boot(element);
}

beforeEach(() => {
  calls.length = 0;
  delete window.__TALLOWICK_MOUNT__;
  document.head.innerHTML = '<link rel="stylesheet" href="data:text/css,">';
  element = document.createElement("div");
  URL.createObjectURL = () => "data:text/javascript,throw new Error('broken')";
  URL.revokeObjectURL = vi.fn();
});

test("without a downloaded interface the embedded one mounts", async () => {
  await bootWith(async () => null);
  expect(element.textContent).toBe("embedded");
  expect(document.querySelectorAll("link")).toHaveLength(1);
});

test("a downloaded interface that throws is removed and the embedded one mounts", async () => {
  const message = vi.spyOn(console, "error").mockImplementation(() => {});
  await bootWith(async () => ({ version: "9.9.9", js: "throw 1", css: "body{}" }));
  expect(element.textContent).toBe("embedded");
  expect(calls).toEqual(["get_active_ota_ui", "clear_ota_ui"]);
  expect(message).toHaveBeenCalledOnce();
  expect(URL.revokeObjectURL).toHaveBeenCalledOnce();
  expect(document.querySelector("style[data-tw-ota='9.9.9']")?.textContent).toBe("body{}");
});
