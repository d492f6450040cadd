import { computed, signal } from "@preact/signals";
import { desktopApi } from "../../bridge/desktop";
import type { WclReportAnalysis } from "../../bridge/records";
import { answer } from "../answer";
import { selected } from "../clients";
import { reloadConfig } from "../config";
import { findCharacters } from "./characters";
import { checkConnection } from "./connection";

type PullFilter = "all" | "kills" | "wipes";

export const input = signal("");
export const playerName = signal("");
export const analysis = answer<WclReportAnalysis | null>(null);
export const pullFilter = signal<PullFilter>("all");
export const expandedPull = signal<number | null>(null);

export const shownPulls = computed(() =>
  (analysis.value?.pulls ?? []).filter(
    ({ kill }) => pullFilter.value === "all" || kill === (pullFilter.value === "kills"),
  ),
);

/** Analyses the given report, or else the one in the text field. */
export async function analyzeReport(given = input.value, player: string | null = playerName.value || null) {
  const report = given.trim();
  const client = selected.value;
  if (!client) return;
  const typed = [input.value, playerName.value];
  const codeBefore = analysis.value?.code;
  const isAnswered = await analysis.ask(async () => {
    if (!report) throw "Paste a Warcraft Logs report URL or 16-character report code.";
    return await desktopApi.analyzeWclReport(client, report, player);
  });
  if (report) void checkConnection(); // the analysis has used some of the hourly points
  if (!isAnswered) return;
  const { code, selectedPlayer, pulls, linkedFightId } = analysis.value!;
  // If the player has typed something new since, it is for the next report and stays.
  if (input.value === typed[0]) input.value = report;
  if (playerName.value === typed[1]) playerName.value = selectedPlayer.name;
  // Whoever looks at another player of the same raid sees the same pull.
  const openBefore = code === codeBefore && pulls.find(({ fightId }) => fightId === expandedPull.value);
  const opened = openBefore || pulls.find(({ kill }) => kill) || pulls[0];
  expandedPull.value = linkedFightId ?? opened?.fightId ?? null;
  if (linkedFightId) pullFilter.value = "all"; // otherwise the pull of the link may be hidden
  await reloadConfig(); // the core has stored the report and the character that it recognised
  await findCharacters(client);
}

export function togglePull(id: number): void {
  expandedPull.value = expandedPull.value === id ? null : id;
}
