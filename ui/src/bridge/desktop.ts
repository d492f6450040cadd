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
  onCodexUploaded: event("codex-auto-uploaded"),
  /** The payload tells whether the game runs. */
  onBackgroundUpdateTick: event("background-update-tick"),
  /** A file could not be read as a whole; the sentence names where it is kept. */
  onFileKept: event("file-kept"),
  onMarketAutoUploaded: event("market-auto-uploaded"),
  subscribeTallowickAuth: event("tallowick-auth-updated"),
};

async function pick(options: object): Promise<string | null> {
  const chosen = await invoke("plugin:dialog|open", { options: { multiple: false, ...options } });
  return typeof chosen === "string" ? chosen : null;
}

const dialogs = {
  pickFolder: () => pick({ directory: true }),
  /** What is in the file that the player chooses; null if none is chosen. */
  readJsonFile: () =>
    invoke<string | null>("plugin:dialog|read", { filter: { name: "JSON", extensions: ["json"] } }),
  /** Says whether the player has kept the text, under this name or another one. */
  saveTextFile: (name: string, text: string) => invoke<boolean>("plugin:dialog|save", { name, text }),
  pickZipFile: () => pick({ filters: [{ name: "WoW Addon ZIP", extensions: ["zip"] }] }),
};

async function mayNotify(): Promise<boolean> {
  if (await invoke<boolean>("plugin:notification|is_permission_granted")) return true;
  return (await invoke("plugin:notification|request_permission")) === "granted";
}

/** Shows a notification if the user lets us; never fails. */
async function sendDesktopNotification(title: string, body: string): Promise<void> {
  try {
    if (await mayNotify()) await invoke("plugin:notification|notify", { title, body });
  } catch {
    // A notification is a courtesy: what it tells is on the screen as well.
  }
}

const sameLinkWithinMs = 5000;

/** Tells of each install link once. The system may hand over one link in several ways at the same moment. */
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
        // The other links are good all the same.
      }
    }
  };

  invoke<string[] | null>("plugin:deep-link|get_current").then(handle, () => {});
  const subscriptions = [listen("deep-link://new-url", handle), listen("deep-link-install", installOnce)];
  return () => subscriptions.forEach((unsubscribe) => unsubscribe());
}

/** The one way from the interface to the program: its commands, its events and what the window can do. */
export const desktopApi = {
  ...commands,
  ...events,
  ...dialogs,
  sendDesktopNotification,
  subscribeDeeplinks,
  openExternal: (url: string) => invoke<null>("plugin:opener|open_url", { url }),
  restart: () => invoke<null>("plugin:process|restart"),
};
