// Shows the interface in a browser, without the program: `npm run dev`, then /preview/ with these in the address:
// addons=300, clients=0, error=1, signedIn=1, page=settings. page=widgets shows what the pages are drawn with.
import type { PageId } from "../src/state/page";
import { FakeCore } from "../tests/fake-core";
import { furnish } from "./world";

const wishes = new URLSearchParams(location.search);
const core = new FakeCore();
window.__TALLOWICK_SHELL__ = core;
furnish(core, wishes);

const page = wishes.get("page");
if (page === "widgets") {
  (await import("./widgets")).show(core);
} else {
  if (page) (await import("../src/state/page")).goTo(page as PageId);
  await import("../src/boot");
}
