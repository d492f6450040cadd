import { computed, effect, signal } from "@preact/signals";
import { getJson } from "../../bridge/http";
import type { CharacterParses, Rankings, SpeedRuns } from "../../bridge/reports";
import { kindOf } from "../../bridge/shell";
import { webApi, withQuery } from "../../bridge/web";
import { answer } from "../answer";
import { classesFor, findClass } from "../armory/gear";
import { flavor } from "./route";

export type Metric = "dps" | "hps";

export const speedRuns = answer<SpeedRuns | null>(null);
export const loadSpeedRuns = () =>
  speedRuns.ask(() => getJson<SpeedRuns>(withQuery("/api/v1/logs/speedruns", { flavor: flavor.value })));

/** The boss for the rankings. Null lets the service choose one. */
export const encounterId = signal<number | null>(null);
export const chosenClass = signal("");
/** If the game does not have a class, the rankings ignore the class. */
export const className = computed(() => findClass(chosenClass.value, classesFor(flavor.value))?.name ?? "");
export const metric = signal<Metric>("dps");
export const rankings = answer<Rankings | null>(null);

export const loadRankings = () =>
  rankings.ask(() =>
    webApi.getLogRankings<Rankings>({
      flavor: flavor.value,
      encounterId: encounterId.value ?? undefined,
      className: className.value,
      metric: metric.value,
    }),
  );

/** Clears the rankings of the former game, so that they do not stay if the new ones cannot be loaded. */
effect(() => {
  void flavor.value;
  speedRuns.forget();
  rankings.forget();
});

/** Null if the server has no character with this name. */
export const profile = answer<CharacterParses | null>(null);

export async function loadProfile(name: string, realm: string): Promise<void> {
  if (!name.trim()) return;
  await profile.ask(() =>
    webApi
      .getCharacterLogsProfile<CharacterParses>({ flavor: flavor.value, realm, name })
      .catch((failure) => {
        if (kindOf(failure) === "missing") return null;
        throw failure;
      }),
  );
}
