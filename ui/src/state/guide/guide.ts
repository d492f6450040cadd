import { computed, signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type {
  CharacterGuide,
  GuideCharacterRecord,
  GuideClassPlan,
  GuideSpecPlan,
  GuideStatePayload,
  LevelingPackList,
  WowClient,
} from "../../bridge/records";
import { countLabel, formatNumber } from "../../format";
import { answer } from "../answer";
import { perClient, selected } from "../clients";
import { installCompanion } from "../companion";
import { attempt, showInfo } from "../toast";
import { keepUnchanged } from "../unchanged";
import { during } from "../work";
import { normalizeSpec } from "./playable";

const pollEveryMs = 4000;

/** The guide for the character that is shown. */
export const dataset = answer<CharacterGuide | null>(null);
export const packs = answer<LevelingPackList | null>(null);
export const state = perClient<GuideStatePayload | null>(null);

export const activePack = computed(() => {
  const { activePackId, packs: all } = packs.value ?? { packs: [] };
  return all.find(({ id }) => id === activePackId) ?? all.find(({ isActive }) => isActive) ?? all[0] ?? null;
});
export const isOfficial = computed(() => activePack.value?.isBuiltin ?? true);
export const faction = computed(() => activePack.value?.faction.toLowerCase() || "horde");

const selectedIn = ({ characters, lastCharacterId }: GuideStatePayload) =>
  characters.find(({ id }) => id === lastCharacterId) ?? characters[0] ?? null;

export const characters = computed(() => state.value?.characters ?? []);
export const character = computed(() => state.value && selectedIn(state.value));
export const settings = computed(() => character.value?.settings ?? null);
/** The game's last data about the character. */
export const live = computed(() => (character.value?.live?.lastSeen ? character.value.live : null));

/** The class that the player chose for the character, else the one from the game. */
export function classOf({ settings, live }: GuideCharacterRecord): string {
  const seen = live?.classFile ?? "";
  return settings?.class || (seen === "UNKNOWN" ? "" : seen.toLowerCase());
}

const classPlanOf = (playedClass: string): GuideClassPlan | null =>
  dataset.value?.classGuides.find((plan) => plan.class.toLowerCase() === playedClass) ?? null;

export function specPlanOf(character: GuideCharacterRecord): GuideSpecPlan | null {
  const playedClass = classOf(character);
  const specs = classPlanOf(playedClass)?.specs ?? [];
  const spec = normalizeSpec(playedClass, character.settings?.spec);
  return specs.find(({ id }) => id === spec) ?? specs[0] ?? null;
}

export const classKey = computed(() => (character.value ? classOf(character.value) : ""));
export const classPlan = computed(() => classPlanOf(classKey.value));
export const specPlan = computed(() => character.value && specPlanOf(character.value));

// --- Asking the core ---

type Ask = (client: WowClient) => Promise<GuideStatePayload>;

const nobody = { clientId: "", how: "" };

/** What the shown guide depends on: the client, the character and its settings. */
let follower = nobody;

/** Loads the guide again if its steps may have changed because of another character, race, place or level. */
async function readGuide(client: WowClient, known: GuideStatePayload): Promise<void> {
  const { id = null, settings, live } = selectedIn(known) ?? {};
  const seen = [live?.raceKey, live?.bindLocation, live?.zone, live?.level];
  const how = JSON.stringify([id, settings, seen, known.activePackId]);
  if (follower.clientId === client.id && follower.how === how) return;
  follower = { clientId: client.id, how };
  await dataset.ask(() => desktopApi.getCharacterGuide(client, id));
  if (dataset.problem.value) follower = nobody;
}

/** Loads the state for a client. Only the newest question counts, so that a regular check cannot undo a click. */
async function askFor(client: WowClient, ask: Ask, expected?: GuideStatePayload): Promise<GuideStatePayload> {
  const known = state.of(client);
  const before = known.value;
  let outcome: { fresh: GuideStatePayload } | { refusal: unknown };
  const counts = await known.ask(async (show) => {
    if (expected) show(expected);
    try {
      const fresh = keepUnchanged(known.value, await ask(client));
      await readGuide(client, fresh); // the guide and the state must be shown together
      outcome = { fresh };
      return fresh;
    } catch (refusal) {
      outcome = { refusal };
      show(before);
      throw refusal;
    }
  });
  if ("refusal" in outcome!) throw outcome.refusal;
  // The core joins the messages about several characters into one text.
  const notes = counts ? (outcome!.fresh.syncNote?.split(" · ") ?? []) : [];
  if (notes.length > 1)
    showInfo(`Synced the steps of ${countLabel(notes.length, "character")} from WoW quest progress`);
  else notes.forEach((note) => showInfo(note));
  return outcome!.fresh;
}

/**
 * Sends a change that the player made. The page shows the `expected` state at once, and the old one again if the core
 * refuses. `told` is the message for success, unless the core returns its own.
 */
export const changeGuide = (ask: Ask, told = "", expected?: GuideStatePayload): Promise<boolean> =>
  attempt(async () => {
    if (!selected.value) return;
    const { syncNote } = await askFor(selected.value, ask, expected);
    if (told && !syncNote) showInfo(told);
  });

/** Sends a change that the player made to the guide of the character that is shown. */
export async function changeCharacter(
  ask: (client: WowClient, characterId: string) => Promise<GuideStatePayload>,
  told = "",
): Promise<boolean> {
  const id = character.value?.id;
  return id !== undefined && changeGuide((client) => ask(client, id), told);
}

export const loadPacks = () => packs.ask(() => desktopApi.listLevelingPacks(selected.value));

/** Loads everything that the page shows. */
export const load = (isOtherGuide = false): Promise<boolean> =>
  attempt(async () => {
    const client = selected.value;
    if (!client) return;
    const isOtherClient = client.id !== follower.clientId;
    if (isOtherClient) dataset.forget();
    if (isOtherClient || isOtherGuide) follower = nobody;
    const [read] = await Promise.all([
      askFor(client, (client) => desktopApi.getGuideState(client)),
      loadPacks(),
    ]);
    rememberSeen(read);
  });

// --- Following the game ---

/** For each character: the time of the game's last data, as far as the page knows. */
let seen = new Map<string, number>();

function rememberSeen({ characters }: GuideStatePayload): void {
  seen = new Map(characters.map(({ id, live }) => [id, live?.lastSeen ?? 0]));
}

/**
 * The character that the player has started to play since the last check. A character that the page did not know yet is
 * not selected.
 */
function findPlaying({ characters }: GuideStatePayload): string | undefined {
  const lastSeen = (id: string) => characters.find((one) => one.id === id)?.live?.lastSeen ?? 0;
  const played = [...seen].filter(([id, before]) => before > 0 && lastSeen(id) > before).map(([id]) => id);
  return played.sort((one, other) => lastSeen(other) - lastSeen(one))[0];
}

export async function poll(): Promise<void> {
  const client = selected.value;
  const known = state.value;
  if (!client || document.hidden || state.loading.value || !known) return;
  try {
    const news = await desktopApi.getGuideNews(client, known.number);
    if (state.of(client).value !== known || client.id !== selected.value?.id) return;
    // The answer to a click may already have brought this state.
    const read = news ? await askFor(client, async () => news) : known;
    const playing = findPlaying(read);
    rememberSeen(read);
    if (!playing || playing === read.lastCharacterId) return;
    rememberSeen(await askFor(client, (client) => desktopApi.selectGuideCharacter(client, playing)));
  } catch {
    // After a failure, the next regular check tries it again.
  }
}

/** Checks the game's data regularly while the page is open. Returns a function that stops it. */
export function followGame(): () => void {
  const timer = setInterval(poll, pollEveryMs);
  addEventListener("focus", poll);
  return () => {
    clearInterval(timer);
    removeEventListener("focus", poll);
  };
}

// --- The buttons at the top ---

export const syncing = signal(false);
export const refreshing = signal(false);

const readWithCatchUp = (client: WowClient) => desktopApi.getGuideState(client, character.value?.id ?? null);

export const syncCompanion = () =>
  during(syncing, true, () =>
    changeGuide(readWithCatchUp, "Synced with Tallowick Companion SavedVariables & updated WoW sync file."),
  );

export const updateGuide = () =>
  during(refreshing, true, () =>
    attempt(async () => {
      const { steps } = await desktopApi.refreshLevelingGuide(selected.value);
      follower = nobody;
      const told = `Updated leveling guide (${formatNumber(steps.length)} steps).`;
      await changeGuide((client) => desktopApi.getGuideState(client), told);
    }),
  );

/** installCompanion() has already shown the error. */
export async function installInGameGuide(): Promise<void> {
  await installCompanion();
  if (!selected.value) return;
  const read = await askFor(selected.value, readWithCatchUp).catch(() => null);
  if (!read?.companionGuideReady) return;
  showInfo("Installed Tallowick Companion with In-Game Leveling Guide HUD! Type /reload or /twguide in WoW.");
}
