import { beforeEach, expect, test, vi } from "vitest";

vi.mock("../src/app-entry", () => ({ mountTallowick: (element: HTMLElement) => element.append("embedded") }));

const calls: string[] = [];
const reload = vi.fn();
vi.stubGlobal("location", { reload });
let element: HTMLElement;

async function bootWith(answers: Record<string, unknown>) {
  window.__TALLOWICK_SHELL__ = {
    invoke: async (name) => {
      calls.push(name);
      if (!(name in answers)) throw "no";
      return answers[name];
    },
    listen: () => () => {},
  };
  const { boot } = await import("../src/boot");
  await boot(element);
}

beforeEach(() => {
  calls.length = 0;
  reload.mockClear();
  delete window.__TALLOWICK_MOUNT__;
  document.head.innerHTML = '<link rel="stylesheet" href="data:text/css,">';
  element = document.createElement("div");
  Object.defineProperty(element, "innerText", { get: () => element.textContent }); // jsdom does not calculate a layout
  URL.revokeObjectURL = vi.fn();
});

const downloaded = (js: string) => {
  URL.createObjectURL = () => `data:text/javascript,${js}`;
  return { version: "9.9.9", js, css: "body{}" };
};

test("without a downloaded interface the embedded one mounts, and says that it has drawn", async () => {
  await bootWith({ get_active_ota_ui: null, page_has_drawn: null });
  expect(element.textContent).toBe("embedded");
  expect(document.querySelectorAll("link")).toHaveLength(1);
  expect(calls).toEqual(["get_active_ota_ui", "page_has_drawn"]);
});

test("a downloaded interface that throws or draws nothing is removed, and the page begins anew", async () => {
  const message = vi.spyOn(console, "error").mockImplementation(() => {});
  vi.spyOn(globalThis, "setTimeout").mockImplementation(
    (soon) => queueMicrotask(soon as () => void) as never,
  );
  for (const js of ["throw 1", "window.__TALLOWICK_MOUNT__=()=>{}"]) {
    await bootWith({ get_active_ota_ui: downloaded(js), clear_ota_ui: null });
    expect(calls.splice(0)).toEqual(["get_active_ota_ui", "clear_ota_ui"]);
  }
  vi.mocked(setTimeout).mockRestore();
  expect(reload).toHaveBeenCalledTimes(2);
  expect(message).toHaveBeenCalledTimes(2);
  expect(URL.revokeObjectURL).toHaveBeenCalledTimes(2);
});

test("where it cannot be removed the embedded one takes over, without its styles", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  await bootWith({ get_active_ota_ui: downloaded("throw 2"), page_has_drawn: null });
  expect(element.textContent).toBe("embedded");
  expect(document.querySelector("style")).toBeNull();
});
