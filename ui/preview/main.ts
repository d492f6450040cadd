// Shows the interface in a browser, without the program: `npm run dev`, then /preview/ with these in the address:
// addons=300, clients=0, error=1, signedIn=1. page=widgets shows what the pages are drawn with.
import { FakeCore } from "../tests/fake-core";
import { furnish } from "./world";

const wishes = new URLSearchParams(location.search);
const core = new FakeCore();
window.__TALLOWICK_SHELL__ = core;
furnish(core, wishes);

if (wishes.get("page") === "widgets") (await import("./widgets")).show(core);
else await import("../src/boot");
