import { computed, signal } from "@preact/signals";
import { desktopApi } from "../bridge/desktop";
import { getJson } from "../bridge/http";
import type { AccountAuthStatus, BnetLoginStart } from "../bridge/records";
import { answer } from "./answer";
import { config, reloadConfig } from "./config";
import { openInBrowser } from "./machine";
import * as overlays from "./overlays";
import { attempt, friendlyError, showError, showInfo } from "./toast";
import { during } from "./work";

const pollEveryMs = 1500;

export const status = answer<AccountAuthStatus | null>(null);
/** Until the server has answered, the session in the settings tells who is signed in. */
const user = computed(() => (status.value ? status.value.user : config.value?.authSession?.user));
export const loggedIn = computed(() => status.value?.loggedIn ?? user.value !== undefined);
export const userId = computed(() => (loggedIn.value ? user.value?.id : undefined));
export const battletag = computed(() => user.value?.battletag || "Account");

/** The sign-in that waits for the browser. */
export const pendingLogin = signal<BnetLoginStart | null>(null);
/** The sign-in was begun in the account dialog: closing that cancels it. */
let endsWithDialog = false;
export const starting = signal(false);
/** What went wrong with the sign-in, shown where it is offered. */
export const problem = signal("");

let followUp: (() => void) | undefined;

export const readStatus = (verify: boolean) => status.ask(() => desktopApi.getTallowickAuthStatus(verify));

/** Opens the account dialog. The follow-up runs once, after the next sign-in. */
export function openAccountModal(next?: () => void): void {
  followUp = next ?? followUp;
  problem.value = "";
  overlays.open("account", () => {
    followUp = undefined; // closed without signing in
    if (pendingLogin.value && endsWithDialog) void cancelLogin();
  });
  if (loggedIn.value) void readStatus(false);
  else void startLogin();
}

export const startLogin = (isOfDialog = true): Promise<void> =>
  during(starting, true, async () => {
    if (pendingLogin.value) return;
    problem.value = "";
    try {
      const login = await desktopApi.startBnetOauthLogin();
      if (isOfDialog && !overlays.isOpen("account")) return await cancelLogin();
      endsWithDialog = isOfDialog;
      pendingLogin.value = login;
      poll(login);
      await desktopApi.openExternal(login.authorizeUrl);
    } catch (failure) {
      problem.value = friendlyError(failure);
    }
  });

/** Asks until the sign-in ends or another one takes its place. */
function poll(login: BnetLoginStart): void {
  const isCurrent = () => pendingLogin.value === login;
  const giveUp = (reason: string) => {
    pendingLogin.value = null;
    problem.value = reason;
  };
  const ask = async () => {
    if (!isCurrent()) return;
    try {
      const { status: state, auth, error } = await desktopApi.pollBnetOauthLogin(login.pollToken);
      if (!isCurrent()) return;
      if (state === "complete" && auth) return signedIn(auth);
      if (state === "expired" || state === "error") {
        return giveUp(error ? friendlyError(error) : "Battle.net sign-in timed out. Please try again.");
      }
      setTimeout(ask, pollEveryMs);
    } catch (failure) {
      if (isCurrent()) giveUp(friendlyError(failure));
    }
  };
  setTimeout(ask, pollEveryMs);
}

export async function cancelLogin(): Promise<void> {
  pendingLogin.value = null;
  await desktopApi.cancelBnetOauthLogin().catch(() => {});
}

/** The answer of a poll and the core's own event may both bring the news; it is told once. */
export function signedIn(news: AccountAuthStatus): void {
  const isSamePlayer = loggedIn.value && status.value?.user?.id === news.user?.id;
  const isNews = !isSamePlayer || pendingLogin.value !== null;
  status.set(news);
  pendingLogin.value = null;
  if (!isNews) return;
  if (isSamePlayer) void checkProfileAccess(); // to allow that, a player signs in again
  const next = followUp;
  followUp = undefined;
  if (overlays.isOpen("account")) overlays.close("account");
  reloadConfig().catch(() => {});
  showInfo(`Signed in with Battle.net as ${battletag.value}`);
  next?.();
}

/** The server no longer knows the session. A player who has signed out does not hear of it. */
export function signedOut(news: AccountAuthStatus): void {
  const isNews = loggedIn.value;
  status.set(news);
  if (isNews)
    showError("Your Battle.net sign-in has ended. Sign in again to go on with cloud backups and uploads.");
}

// --- The account's characters, which Battle.net tells of once the player has allowed it ---

const mayReadCharacters = answer(true);
export const bannerDismissed = signal(false);
export const lacksProfileAccess = computed(
  () => loggedIn.value && !mayReadCharacters.value && !bannerDismissed.value,
);

export async function checkProfileAccess(): Promise<void> {
  mayReadCharacters.forget();
  if (!loggedIn.value) {
    bannerDismissed.value = false;
    return;
  }
  await mayReadCharacters.ask(async () => {
    const told = await getJson<{ hasBnetProfileScope?: boolean }>("/api/v1/armory/my-characters");
    return told.hasBnetProfileScope ?? true;
  });
}

/** The permission is part of signing in, so the player does that anew, without the dialog. */
export async function requestProfileAccess(): Promise<void> {
  if (starting.value) return;
  pendingLogin.value = null; // the browser's page of an earlier try may be closed
  problem.value = "";
  await startLogin(false);
  if (problem.value) showError(problem.value);
}

export const signOut = () =>
  attempt(async () => {
    status.set(await desktopApi.logoutTallowickAccount());
    pendingLogin.value = null;
    await reloadConfig().catch(() => {});
    showInfo("Signed out of Battle.net account");
  });

export async function openWebApp(): Promise<void> {
  const address = await desktopApi.getAuthenticatedWebUrl("/").catch(() => status.value?.serverUrl);
  if (address) openInBrowser(address);
}
