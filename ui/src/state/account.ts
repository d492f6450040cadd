import { computed, signal } from "@preact/signals";
import { desktopApi } from "../bridge/desktop";
import { getJson } from "../bridge/http";
import type { AccountAuthStatus, BnetLoginStart } from "../bridge/records";
import { siteAddress } from "../bridge/web";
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

/** The domain of our own server until it exists. */
const placeholder = "tallowick.example";
/**
 * Whether there is a Tallowick Cloud. Without one, nothing offers to sign in. The core may know another address than the
 * page, but only says so after a while. Whoever is signed in need not wait for that: no button may move under his pointer.
 */
export const hasCloud = computed(() => {
  const address = status.value?.serverUrl || config.value?.marketServerUrl || siteAddress("");
  return loggedIn.value || !address.includes(placeholder);
});

/** Set while a sign-in waits for the player in the browser. */
export const pendingLogin = signal<BnetLoginStart | null>(null);
/** Whether the sign-in started in the account dialog. If so, closing the dialog cancels it. */
let endsWithDialog = false;
export const starting = signal(false);
/** The error of the last sign-in, shown beside the button for signing in. */
export const problem = signal("");

let followUp: (() => void) | undefined;

export const readStatus = (verify: boolean) => status.ask(() => desktopApi.getTallowickAuthStatus(verify));

/** Opens the account dialog. `followUp` runs once, after the next sign-in. */
export function openAccountModal(next?: () => void): void {
  followUp = next ?? followUp;
  problem.value = "";
  overlays.open("account", () => {
    followUp = undefined; // the player closed the dialog without signing in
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

/** Asks the core again and again, until the sign-in ends or another one replaces it. */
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

/** The sign-in may be reported twice, by the answer to a question and by the core's event. The player is told once. */
export function signedIn(news: AccountAuthStatus): void {
  const isSamePlayer = loggedIn.value && status.value?.user?.id === news.user?.id;
  const isNews = !isSamePlayer || pendingLogin.value !== null;
  status.set(news);
  pendingLogin.value = null;
  if (!isNews) return;
  if (isSamePlayer) void checkProfileAccess(); // the player has to sign in again to allow this
  const next = followUp;
  followUp = undefined;
  if (overlays.isOpen("account")) overlays.close("account");
  reloadConfig().catch(() => {});
  showInfo(`Signed in as ${battletag.value}.`);
  next?.();
}

/** The server has ended the session. If the player signed out, there is no message. */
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

/** The permission is given while signing in. So the player signs in again, without the dialog. */
export async function requestProfileAccess(): Promise<void> {
  if (starting.value) return;
  pendingLogin.value = null; // the player may have closed the browser's page of an earlier try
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
