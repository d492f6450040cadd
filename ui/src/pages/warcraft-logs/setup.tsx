import type { ComponentChildren } from "preact";
import { apiClientsPage, callbackAddress } from "../../bridge/warcraft-logs";
import { openInBrowser } from "../../state/machine";
import * as connection from "../../state/warcraft-logs/connection";
import { Field } from "../../widgets/field";
import { Section } from "../../widgets/views";

/** The address that the registration requires, with a button for copying it. */
export const CallbackBox = () => (
  <span class="wcl-copy">
    <code>{callbackAddress}</code>
    <button onClick={connection.copyCallback}>{connection.copied.value ? "Copied" : "Copy"}</button>
  </span>
);

export const OpenClientsPage = () => (
  <button onClick={() => openInBrowser(apiClientsPage)}>Open WCL API Clients</button>
);

interface CredentialsProps {
  idLabel?: ComponentChildren;
  idPlaceholder: string;
  /** The text of the button that saves. */
  action: string;
  children?: ComponentChildren;
}

export function Credentials({ idLabel = "Client ID", idPlaceholder, action, children }: CredentialsProps) {
  const isSaving = connection.saving.value;
  const submit = (event: Event) => {
    event.preventDefault();
    void connection.saveCredentials();
  };
  const input = (key: "wclClientId" | "wclClientSecret", placeholder: string) => (
    <input
      {...(key === "wclClientSecret" ? { type: "password" as const } : { type: "text" as const })}
      class="tw-input"
      autocomplete="off"
      spellcheck={false}
      placeholder={placeholder}
      value={connection.textOf(key)}
      onInput={(event) => connection.type(key, event.currentTarget.value)}
    />
  );
  return (
    <form class="wcl-credentials" onSubmit={submit}>
      <Field label={idLabel}>{input("wclClientId", idPlaceholder)}</Field>
      <Field label="Client Secret">{input("wclClientSecret", "Paste Client Secret")}</Field>
      <div class="logs-line">
        <button class="primary" disabled={isSaving}>
          {isSaving ? "Verifying..." : action}
        </button>
        {children}
      </div>
    </form>
  );
}

const Step = ({
  number,
  title,
  children,
}: {
  number: number;
  title: string;
  children: ComponentChildren;
}) => (
  <section class="wcl-step">
    <header>
      <span class="pill gold">Step {number}</span>
      <h3>{title}</h3>
    </header>
    {children}
  </section>
);

/** Explains the setup, which is needed once, to players who do not know what an API client is. */
export const SetupCard = () => (
  <Section title="Connect Warcraft Logs in 30 Seconds">
    <p class="logs-note">
      Tallowick queries Warcraft Logs’ official v2 GraphQL API directly from your machine—giving you an hourly
      quota of your own, boss-by-boss 90%+ DPS targets, and live Top-10 benchmark comparisons.
    </p>
    {connection.problem.value && (
      <p class="error-banner" role="alert">
        {connection.problem.value}
      </p>
    )}
    <div class="wcl-steps">
      <Step number={1} title="Create a Free WCL API Client">
        <ol>
          <li>
            Open the Warcraft Logs API clients page. It asks you to sign in; a free account is enough.
            <div class="wcl-row">
              <OpenClientsPage />
            </div>
          </li>
          <li>
            Click <b>Create Client</b> and name it <code>Tallowick</code>.
          </li>
          <li>
            Paste this as the redirect URL:
            <div class="wcl-row">
              <CallbackBox />
            </div>
          </li>
          <li>
            Leave <b>Public Client</b> unchecked, so that Warcraft Logs issues both a Client ID and a Client
            Secret, then create it.
          </li>
        </ol>
      </Step>
      <Step number={2} title="Paste Client ID & Secret">
        <p>Warcraft Logs shows the secret only once. It stays on this computer, encrypted.</p>
        <Credentials idPlaceholder="e.g. a1b2c3d4-e5f6-..." action="Verify & Connect" />
      </Step>
      <Step number={3} title="Log Raids & Get Coached">
        <ul class="wcl-checks">
          <li>
            Turn on <b>System → Network → Advanced Combat Logging</b> in the game and type{" "}
            <code>/combatlog</code> in raids.
          </li>
          <li>
            Paste any raid report link, even one uploaded by a guildmate, for a pull-by-pull diagnosis. It
            also links your character.
          </li>
          <li>Jump from missing consumables to the Market page’s auction prices in one click.</li>
        </ul>
        <button onClick={() => connection.openHelp("logging")}>Read Full Logging & Claim Guide</button>
      </Step>
    </div>
  </Section>
);
