import { useEffect, useRef } from "preact/hooks";
import * as installed from "../../state/addons/installed";
import * as curseforge from "../../state/curseforge";
import { openInBrowser } from "../../state/machine";
import * as overlays from "../../state/overlays";
import * as settings from "../../state/settings";
import { Modal } from "../../widgets/modal";

export const OpenConsole = () => (
  <button onClick={() => openInBrowser(curseforge.consolePage)}>Open CurseForge Console</button>
);

/** If a key was refused, it is selected, so that pasting a new one replaces it. */
export function KeyInput({ placeholder }: { placeholder: string }) {
  const input = useRef<HTMLInputElement>(null);
  const hasJustBegun = useRef(false);
  const isRefused = curseforge.key.value === "refused";
  const select = () => isRefused && input.current!.select();
  useEffect(() => {
    if (document.activeElement === input.current) select();
  }, [isRefused]);
  const begin = () => {
    hasJustBegun.current = true;
    select();
  };
  // The click that moves the focus into the field also sets the cursor, which would end the selection. So the text is
  // selected again.
  const click = () => {
    if (hasJustBegun.current) select();
    hasJustBegun.current = false;
  };
  return (
    <input
      ref={input}
      type="password"
      autocomplete="off"
      spellcheck={false}
      placeholder={placeholder}
      value={settings.textOf("curseforgeApiKey")}
      onInput={(event) => settings.type("curseforgeApiKey", event.currentTarget.value)}
      onFocus={begin}
      onClick={click}
      onBlur={settings.saveTexts}
    />
  );
}

function reason(): string {
  if (curseforge.key.value === "refused") {
    if (curseforge.isUploadToken(settings.textOf("curseforgeApiKey")))
      return "This is the token with which authors upload their addons. The key for Tallowick begins with $2a$10$ and is at another place: the button below leads there.";
    return "It may have been copied in part, or replaced by a newer one. Until it works, no addon from CurseForge can be checked or installed.";
  }
  const rows = installed.rows.value;
  const count = rows.filter(({ provider }) => provider === "curse_forge").length;
  // Without a key, only those are recognised that have CurseForge's number in their folders.
  const about =
    count > 0 && count < rows.length
      ? `At least ${count} of your ${rows.length} addons ${count === 1 ? "comes" : "come"}`
      : "Most addons come";
  return `${about} from CurseForge, which answers only to those with an API key. Yours is free, and it takes a minute. The other catalogues work without one.`;
}

const BusyNotice = () => (
  <section class="card key-notice" aria-label="CurseForge">
    <h2>CurseForge is busy</h2>
    <p>
      It has had too many questions for the moment. Your API key is fine, and Tallowick asks again by itself
      in a few minutes.
    </p>
  </section>
);

/** Shown above the lists while CurseForge does not answer this player, with the way to get a key. */
export function KeyNotice() {
  if (curseforge.isBusy.value) return <BusyNotice />;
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
            Paste it: <KeyInput placeholder="CurseForge API key" />
          </label>
          {curseforge.key.loading.value && <span class="meta">Trying it…</span>}
        </li>
      </ol>
    </section>
  );
}

/** Stands in place of a button that installs from CurseForge, as long as it answers only to those with a key. */
export const AddKeyButton = () => <button onClick={() => overlays.open("curseforgeKey")}>Add API Key</button>;

/** Closes as soon as the key works. */
export function KeyModal() {
  const isClosed = curseforge.isClosed.value;
  useEffect(() => void (isClosed || overlays.close("curseforgeKey")), [isClosed]);
  return (
    <Modal overlay="curseforgeKey" class="share-modal" title="CurseForge key">
      <KeyNotice />
    </Modal>
  );
}
