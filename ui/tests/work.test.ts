import { signal } from "@preact/signals";
import { expect, test, vi } from "vitest";
import { later, settled } from "./interface";

test("what is asked for while a deed runs is done afterwards, or at once when the window closes", async () => {
  vi.resetModules();
  const { during, doAllBeforeUnload, mustNotBeInterrupted } = await import("../src/state/work");
  const mark = signal("");
  const done: string[] = [];
  const deeds = ["delete", "undo", "save", "copy"].map((name) => {
    const { promise, answer } = later<null>();
    const deed = during(mark, name, () => (done.push(name), promise));
    return { deed, end: () => answer(null), fail: () => answer(Promise.reject(name) as never) };
  });
  expect([mark.value, done]).toEqual(["delete", ["delete"]]);
  deeds[0]!.fail();
  await expect(deeds[0]!.deed).rejects.toBe("delete");
  await settled();
  expect([mark.value, done]).toEqual(["undo", ["delete", "undo"]]);
  doAllBeforeUnload();
  await settled();
  expect(done).toEqual(["delete", "undo", "save", "copy"]);
  expect(mustNotBeInterrupted.value).toBe(true);
  deeds.forEach(({ end }) => end());
  await settled();
  expect(mustNotBeInterrupted.value).toBe(false);
});
