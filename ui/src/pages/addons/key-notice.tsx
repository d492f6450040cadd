import * as installed from "../../state/addons/installed";
import * as curseforge from "../../state/curseforge";
import { openInBrowser } from "../../state/machine";
import * as settings from "../../state/settings";

export const OpenConsole = () => (
  <button onClick={() => openInBrowser(curseforge.consolePage)}>Open CurseForge Console</button>
);

function reason(): string {
  if (curseforge.key.value === "refused") {
    return "It may have been copied in part, or replaced by a newer one. Until it works, no addon from CurseForge can be checked or installed.";
  }
  const rows = installed.rows.value;
  const count = rows.filter(({ provider }) => provider === "curse_forge").length;
  const about =
    count > 0
      ? `${count} of your ${rows.length} addons ${count === 1 ? "comes" : "come"}`
      : "Most addons come";
  return `${about} from CurseForge, which answers only to those with an API key. Yours is free, and it takes a minute. The other catalogues work without one.`;
}

/** Stands above the lists while CurseForge is closed to the player, and shows the way in. */
export function KeyNotice() {
  if (!curseforge.isClosed.value) return null;
  const isRefused = curseforge.key.value === "refused";
  return (
    <section class="card key-notice" aria-label="CurseForge key">
      <h2>{isRefused ? "CurseForge refuses your API key" : "CurseForge needs an API key"}</h2>
      <p>{reason()}</p>
      <ol>
        <li>
          Sign in there: <OpenConsole />
        </li>
        <li>
          Copy your key under <b>API Keys</b>.
        </li>
        <li>
          <label>
            Paste it:{" "}
            <input
              type="password"
              autocomplete="off"
              spellcheck={false}
              placeholder="CurseForge API key"
              value={settings.textOf("curseforgeApiKey")}
              onInput={(event) => settings.type("curseforgeApiKey", event.currentTarget.value)}
            />
          </label>
          {curseforge.key.loading.value && <span class="meta">Trying it…</span>}
        </li>
      </ol>
    </section>
  );
}
