import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { FakeCore } from "./fake-core";
import { freshStores, later } from "./interface";

const login = {
  authorizeUrl: "https://login",
  pollToken: "t",
  callbackUrl: "http://127.0.0.1/",
  expiresIn: 600,
};
const auth = { loggedIn: true, user: { id: 1, battletag: "Chromie#1" } };

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

async function signingIn(poll: object) {
  const core = new FakeCore();
  Object.assign(core.answers, {
    start_bnet_oauth_login: () => login,
    poll_bnet_oauth_login: () => poll,
    cancel_bnet_oauth_login: () => null,
    "plugin:opener|open_url": () => null,
  });
  const stores = await freshStores(core);
  const followUp = vi.fn();
  stores.account.openAccountModal(followUp);
  await vi.advanceTimersByTimeAsync(10);
  return { ...stores, followUp };
}

test("a sign-in that expires says so in its dialog, and the next one still runs what was to follow", async () => {
  const poll: Record<string, unknown> = { status: "expired", auth: null, error: null };
  const { account, overlays, followUp, toast } = await signingIn(poll);
  await vi.advanceTimersByTimeAsync(1500);
  expect(account.problem.value).toBe("Battle.net sign-in timed out. Please try again.");
  expect(toast.error.value).toBe("");

  Object.assign(poll, { status: "complete", auth });
  await account.startLogin();
  await vi.advanceTimersByTimeAsync(1500);
  expect(overlays.isOpen("account")).toBe(false);
  expect(followUp).toHaveBeenCalledOnce();
  expect(toast.info.value).toBe("Signed in as Chromie#1.");
});

test("the end of a session is told once, and not to whoever signed out", async () => {
  const { account, toast } = await freshStores();
  const ended = { ...auth, loggedIn: false, user: null } as never;
  account.signedOut(ended);
  expect(toast.error.value).toBe("");
  account.status.set(auth as never);
  account.signedOut(ended);
  expect([account.loggedIn.value, toast.error.value]).toEqual([
    false,
    expect.stringContaining("Sign in again"),
  ]);
});

test("closing the dialog with Escape cancels the sign-in and ends the asking", async () => {
  const { core, overlays } = await signingIn({ status: "pending" });
  overlays.closeTopmost();
  await vi.advanceTimersByTimeAsync(6000);
  expect(core.called("cancel_bnet_oauth_login")).toHaveLength(1);
  expect(core.called("poll_bnet_oauth_login")).toHaveLength(0);
});

test("a look at the account lets the player go on in the browser with what was begun elsewhere", async () => {
  const poll: Record<string, unknown> = { status: "complete", auth };
  const { core, account, overlays } = await signingIn(poll);
  core.answers.get_tallowick_auth_status = () => auth;
  const scope = { hasBnetProfileScope: false };
  core.answers.codex_fetch_json = () => scope;
  await vi.advanceTimersByTimeAsync(1500);
  poll.status = "pending";
  await account.requestProfileAccess();
  account.openAccountModal();
  overlays.close("account");
  expect(core.called("cancel_bnet_oauth_login")).toHaveLength(0);
  Object.assign(scope, { hasBnetProfileScope: true });
  poll.status = "complete";
  await vi.advanceTimersByTimeAsync(3000);
  expect([account.pendingLogin.value, account.lacksProfileAccess.value]).toEqual([null, false]);
});

test("a dialog that was closed before the server answered opens no browser", async () => {
  const { core, account, overlays } = await signingIn({ status: "pending" });
  overlays.close("account");
  const slow = later<typeof login>();
  core.answers.start_bnet_oauth_login = () => slow.promise;
  core.calls.length = 0;
  account.openAccountModal();
  overlays.close("account");
  slow.answer(login);
  await vi.advanceTimersByTimeAsync(6000);
  expect(core.calls.map(({ name }) => name)).toEqual(["start_bnet_oauth_login", "cancel_bnet_oauth_login"]);
});

test("news of a sign-in outlives an older question for the status", async () => {
  const { core, account } = await signingIn({ status: "pending" });
  const slow = later<object>();
  core.answers.get_tallowick_auth_status = () => slow.promise;
  const asked = account.readStatus(true);
  account.signedIn(auth as never);
  slow.answer({ loggedIn: false, user: null });
  await asked;
  expect(account.loggedIn.value).toBe(true);
});

test("a sign-in that arrives twice is told once", async () => {
  const { account, followUp } = await signingIn({ status: "pending" });
  account.signedIn(auth as never);
  account.signedIn(auth as never);
  expect(followUp).toHaveBeenCalledOnce();
});

test("who has not allowed Battle.net to tell of the characters is asked for it, outside of the dialog", async () => {
  const { core, account, overlays } = await signingIn({ status: "complete", auth });
  const scope = { hasBnetProfileScope: false };
  core.answers.codex_fetch_json = () => scope;
  await vi.advanceTimersByTimeAsync(1500);
  await account.checkProfileAccess();
  expect(account.lacksProfileAccess.value).toBe(true);

  scope.hasBnetProfileScope = true;
  await account.requestProfileAccess();
  expect(core.called("plugin:opener|open_url")).toHaveLength(2);
  expect(overlays.isOpen("account")).toBe(false);
  await vi.advanceTimersByTimeAsync(1500);
  expect(account.lacksProfileAccess.value).toBe(false);
});
