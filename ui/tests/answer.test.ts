import { expect, test } from "vitest";
import { answer } from "../src/state/answer";
import { later } from "./interface";

test("only the latest question counts, whichever answer comes last and however it ends", async () => {
  const [early, late, failing] = [later<string>(), later<string>(), later<unknown>()];
  const name = answer("");
  const first = name.ask(() => early.promise);
  const second = name.ask(() => late.promise);
  late.answer("new");
  expect(await second).toBe(true);
  early.answer("old");
  expect(await first).toBe(false);
  expect([name.value, name.loading.value]).toEqual(["new", false]);

  const third = name.ask(() => failing.promise as Promise<string>);
  name.set("told");
  failing.answer(Promise.reject("Too late to matter."));
  expect(await third).toBe(false);
  expect([name.value, name.problem.value]).toEqual(["told", ""]);
});

test("a failure leaves what was known, and goes when it is asked again", async () => {
  const name = answer("");
  name.set("known");
  await name.ask(() => Promise.reject("No permission."));
  expect([name.value, name.isKnown.value, name.loading.value]).toEqual(["known", true, false]);
  expect(name.problem.value).toContain("permission");
  void name.ask(() => new Promise(() => {}));
  expect([name.problem.value, name.loading.value]).toEqual(["", true]);
  name.forget();
  expect([name.value, name.isKnown.value, name.loading.value]).toEqual(["", false, false]);
});
