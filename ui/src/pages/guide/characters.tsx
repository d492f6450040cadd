import { useSignal, type Signal } from "@preact/signals";
import { useLayoutEffect, useRef } from "preact/hooks";
import type { GuideCharacterRecord } from "../../bridge/records";
import { relativeTime } from "../../format";
import { draftIn } from "../../state/drafts";
import * as characters from "../../state/guide/characters";
import * as guide from "../../state/guide/guide";
import { isRouteSettingsValid } from "../../state/guide/playable";
import { isPanelOpen, isStranger } from "../../state/guide/settings";
import { raceLabel, startLabel } from "../../state/guide/steps";
import { classColor } from "../../widgets/game/colors";
import { typedInto } from "../../widgets/field";
import { Menu, MenuAction } from "../../widgets/menu";
import { LiveStrip } from "./live-strip";

/** The open form below the list of characters. */
type Form = "add" | "rename" | null;

/** The player's characters, with buttons for adding, renaming and removing them. */
export function CharacterBar() {
  const form = useSignal<Form>(null);
  return (
    <section class="guide-characters">
      {guide.characters.value.length > 0 && <Pills />}
      <div class="guide-characters-line">
        {guide.characters.value.length > 0 ? <LiveStrip /> : <NoCharacters />}
        <Tools form={form} />
      </div>
      {form.value && <NameForm key={form.value} form={form} />}
    </section>
  );
}

const NoCharacters = () => (
  <p class="guide-note">
    {guide.state.value?.companionInstalled
      ? "Log into WoW on any character (and /reload or log out) so Tallowick Companion populates your characters here."
      : "Install Tallowick Companion above to auto-populate your WoW characters and progress."}
  </p>
);

function describe(character: GuideCharacterRecord): string {
  const { live, settings } = character;
  const level = live && live.level > 0 ? `Lv ${live.level}` : "";
  const words = [
    level,
    raceLabel(settings?.race ?? ""),
    guide.specPlanOf(character)?.shortName,
    raceLabel(guide.classOf(character)),
  ];
  return words.filter(Boolean).join(" ");
}

function tooltipOf({ name, live }: GuideCharacterRecord): string {
  if (!live) return `${name} (Manual / Imported)`;
  const realm = live.realm && ` (${live.realm})`;
  return `${name}${realm} — Last synced ${relativeTime(live.lastSeen) || "never"}${live.zone ? ` in ${live.zone}` : ""}`;
}

const realmOf = ({ realm, live }: GuideCharacterRecord): string => live?.realm || realm || "";

function Pills() {
  const all = guide.characters.value;
  const tracked = all.filter(({ live }) => live && live.lastSeen > 0);
  const newest = Math.max(...tracked.map(({ live }) => live!.lastSeen));
  const hasRealms = new Set(all.map(realmOf).filter(Boolean)).size > 1;
  return (
    <>
      <div
        class="guide-pills"
        role="group"
        aria-label={tracked.length > 0 ? `Tracked Characters (${tracked.length})` : "Character Select"}
      >
        {all.map((character) => (
          <button
            key={character.id}
            class={`guide-pill ${character === guide.character.value ? "active" : ""}`}
            aria-pressed={character === guide.character.value}
            title={tooltipOf(character)}
            onClick={() => characters.select(character)}
          >
            <b style={{ color: classColor(character.live?.classFile || guide.classOf(character)) }}>
              {character.name}
            </b>
            <small>
              {describe(character)}
              {hasRealms && realmOf(character) && ` • ${realmOf(character)}`}
              {!character.live && " • Manual"}
            </small>
            {character.live?.lastSeen === newest && (
              <span class="guide-online" title="Most recently active in WoW">
                ●
              </span>
            )}
          </button>
        ))}
      </div>
      <select
        class="guide-character-select"
        aria-label="Character"
        value={guide.character.value?.id}
        onChange={({ currentTarget }) => {
          const chosen = all.find(({ id }) => id === currentTarget.value);
          if (chosen) void characters.select(chosen);
        }}
      >
        {all.map((character) => (
          <option key={character.id} value={character.id}>
            {character.name} — {describe(character) || "Setup needed"}
          </option>
        ))}
      </select>
    </>
  );
}

function routeLabel(): string {
  const settings = guide.settings.value;
  if (!isRouteSettingsValid(settings)) return "Configure Route";
  const words = [raceLabel(settings.race), guide.specPlan.value?.shortName, raceLabel(settings.class)];
  return `${words.filter(Boolean).join(" ")} · ${startLabel(settings.start)}`;
}

function Tools({ form }: { form: Signal<Form> }) {
  const { character } = guide;
  const toggle = (wanted: Form) => (form.value = form.value === wanted ? null : wanted);
  return (
    <div class="guide-tools">
      {character.value && !isStranger.value && (
        <button
          class={isPanelOpen.value ? "guide-toggle active" : "guide-toggle"}
          aria-expanded={isPanelOpen.value}
          onClick={() => (isPanelOpen.value = !isPanelOpen.value)}
        >
          {routeLabel()} ▾
        </button>
      )}
      <button title="Manually add an offline planning character" onClick={() => toggle("add")}>
        + Character
      </button>
      <Menu name="guideCharacters" title="More about characters" class="icon-btn" button="⋯">
        {character.value && !character.value.live && (
          <MenuAction onClick={() => toggle("rename")}>Rename</MenuAction>
        )}
        {character.value && (
          <MenuAction onClick={() => characters.askToDelete(character.value!)}>
            Delete character progress
          </MenuAction>
        )}
        <MenuAction onClick={characters.importBackup}>Import JSON</MenuAction>
        {character.value && <MenuAction onClick={characters.exportBackup}>Export JSON</MenuAction>}
      </Menu>
    </div>
  );
}

function NameForm({ form }: { form: Signal<Form> }) {
  const isNew = form.value === "add";
  const { id = "", name: before = "" } = (!isNew && guide.character.value) || {};
  const draft = draftIn(`character ${id}`, { name: before });
  const { name } = draft.fields;
  const field = useRef<HTMLInputElement>(null);
  useLayoutEffect(() => field.current!.focus(), []);
  const submit = async (event: Event) => {
    event.preventDefault();
    const save = isNew ? characters.add : characters.rename;
    if (name.trim() && (await draft.send(() => save(name.trim())))) form.value = null;
  };
  const cancel = () => {
    draft.discard();
    form.value = null;
  };
  return (
    <form class="guide-name-form" onSubmit={submit}>
      <input
        ref={field}
        type="text"
        aria-label="Character name"
        maxLength={48}
        placeholder="e.g. Maerwyn"
        {...typedInto(draft, "name")}
      />
      <button class="primary" disabled={draft.isSending || !name.trim()}>
        {isNew ? "Add Character" : "Save Name"}
      </button>
      <button type="button" onClick={cancel}>
        Cancel
      </button>
    </form>
  );
}
