// Shows the interface in a browser, without the program: `npm run dev`, then /preview/ with these in the address:
// addons=300, clients=0, page=search, run=1 (a running batch), error=1, signedIn=1.
import { FakeCore } from "../tests/fake-core";
import { furnish } from "./world";

const wishes = new URLSearchParams(location.search);
const core = new FakeCore();
window.__TALLOWICK_SHELL__ = core;
furnish(core, wishes);

await import("../src/boot");
