import { commands, type CoreEvents, type DeepLinkInstall } from "./records";
import { invoke, listen } from "./shell";

type Unsubscribe = () => void;

const event =
  <Name extends keyof CoreEvents>(name: Name) =>
  (callback: (payload: CoreEvents[Name]) => void): Unsubscribe =>
    listen(name, callback);

const events = {
  onTrayCheckUpdates: event("tray-check-updates"),
  onAddonProgress: event("addon-progress"),
  onAddonSearchProgress: event("addon-search-progress"),
  onBackupsSent: event("wtf-backups-sent"),
  onCodexUploaded: event("codex-auto-uploaded"),
  /** The event's payload tells whether the game is running. */
  onBackgroundUpdateTick: event("background-update-tick"),
  /** A file was damaged. The payload is a sentence for the player that says where the file was kept. */
  onFileKept: event("file-kept"),
  /** Something failed after the window had been closed. The payload is a sentence for the player. */
  onNotDone: event("not-done"),
  onMarketAutoUploaded: event("market-auto-uploaded"),
  subscribeTallowickAuth: event("tallowick-auth-updated"),
};

async function pick(options: object): Promise<string | null> {
  const chosen = await invoke("plugin:dialog|open", { options: { multiple: false, ...options } });
  return typeof chosen === "string" ? chosen : null;
}

const dialogs = {
  pickFolder: () => pick({ directory: true }),
  /** The content of the file that the player chooses, or null if the player chooses none. */
  readJsonFile: () =>
    invoke<string | null>("plugin:dialog|read", { filter: { name: "JSON", extensions: ["json"] } }),
  /** Lets the player save a text. Returns whether it was saved; the player may have changed the file's name. */
  saveTextFile: (name: string, text: string) => invoke<boolean>("plugin:dialog|save", { name, text }),
  pickZipFile: () => pick({ filters: [{ name: "WoW Addon ZIP", extensions: ["zip"] }] }),
};

async function mayNotify(): Promise<boolean> {
  if (await invoke<boolean>("plugin:notification|is_permission_granted")) return true;
  return (await invoke("plugin:notification|request_permission")) === "granted";
}

/** Shows a notification if the player allows that. Never fails. */
async function sendDesktopNotification(title: string, body: string): Promise<void> {
  try {
    if (await mayNotify()) await invoke("plugin:notification|notify", { title, body });
  } catch {
    // A failure does not matter, because the page shows the same news.
  }
}

const sameLinkWithinMs = 5000;

/** Reports each install link once. The system may send the same link in several ways at the same moment. */
function subscribeDeeplinks(install: (link: DeepLinkInstall) => void): Unsubscribe {
  const seen = new Map<string, number>();
  const installOnce = (link: DeepLinkInstall) => {
    const name = `${link.addonId}:${link.fileId ?? ""}`;
    const isRepeated = Date.now() - (seen.get(name) ?? -Infinity) < sameLinkWithinMs;
    seen.set(name, Date.now());
    if (!isRepeated) install(link);
  };
  const handle = async (urls: string[] | null) => {
    for (const url of urls ?? []) {
      try {
        if (await commands.handleAuthDeeplinkUrl(url).catch(() => null)) continue;
        const link = await commands.parseDeeplinkUrl(url);
        if (link) installOnce(link);
      } catch {
        // One bad link must not stop the others.
      }
    }
  };

  invoke<string[] | null>("plugin:deep-link|get_current").then(handle, () => {});
  const subscriptions = [listen("deep-link://new-url", handle), listen("deep-link-install", installOnce)];
  return () => subscriptions.forEach((unsubscribe) => unsubscribe());
}

/** The interface's only way to the program: its commands, its events and the functions of the window. */
export const desktopApi = {
  ...commands,
  ...events,
  ...dialogs,
  sendDesktopNotification,
  subscribeDeeplinks,
  openExternal: (url: string) => invoke<null>("plugin:opener|open_url", { url }),
  restart: () => invoke<null>("plugin:process|restart"),
};
