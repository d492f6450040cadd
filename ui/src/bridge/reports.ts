// The answers of the server's log service that are not records of the core.
import type { FightSummary, LogReport } from "./records";

export type Visibility = "public" | "guild" | "private";

/** Who can see a report. */
export interface Sharing {
  visibility: Visibility;
  guildId: number | null;
}

const reach: Visibility[] = ["private", "guild", "public"];
export const isWider = (one: Visibility, other: Visibility) => reach.indexOf(one) > reach.indexOf(other);
/** Whether the same people can see both. Without an id, it is the player's first guild, which is not known yet. */
export const isSameSharing = (one: Sharing, other: Sharing): boolean =>
  one.visibility === other.visibility &&
  (one.visibility !== "guild" || one.guildId === other.guildId || !one.guildId || !other.guildId);
/** Returns the wished sharing, but the earlier one if the wish would show the report to more people. */
export const narrowed = (before: Sharing, wished: Sharing): Sharing =>
  isWider(wished.visibility, before.visibility) ? before : wished;

/** A report on the server. The preview of a local log has no values for the fields that only the server knows. */
export interface SharedReport extends LogReport {
  visibility?: Visibility;
  guildId?: number | null;
  guildName?: string | null;
}

/** An entry in the server's list of reports, without its fights. */
export interface ReportRow {
  code: string;
  title: string;
  zoneName: string;
  realm: string;
  visibility: Visibility;
  guildName?: string | null;
  bossKills: number;
  wipes: number;
  playerCount: number;
  durationMs: number;
  createdAt: number;
  hasRawLog: boolean;
  rawGzBytes?: number;
}

export interface GuildEntry {
  id: number;
  name: string;
  realm: string;
}

export interface LogUploadResult {
  code: string;
  overview: SharedReport;
  merged?: boolean;
  deduplicated?: boolean;
  newFightsAdded?: number;
  duplicateFightsSkipped?: number;
  archivedLocalPath?: string | null;
  rotatedActiveLog?: boolean;
}

export interface SpeedRuns {
  fastestRuns: { rank: number; code: string; title: string; zoneName: string; durationMs: number }[];
  fastestBossKills: {
    rank: number;
    reportCode: string;
    fightId: number;
    bossName: string;
    raidDps: number;
    durationMs: number;
  }[];
}

export interface Ranking {
  rank: number;
  parsePct: number;
  charName: string;
  realm: string;
  className: string;
  specName: string;
  durationMs: number;
  dps: number;
  hps: number;
  reportCode: string;
  fightId: number;
}

export interface Rankings {
  encounters: { encounterId: number; bossName: string; zoneName: string; sampleKills: number }[];
  activeEncounterId: number;
  rankings: Ranking[];
}

export interface BossParse {
  encounterId: number;
  bossName: string;
  zoneName: string;
  bestParsePct: number;
  bestDps: number;
  bestHps: number;
  kills: number;
  fastestMs: number;
  bestReportCode: string;
  bestFightId: number;
}

export interface CharacterParses {
  name: string;
  realm: string;
  className: string;
  specName: string;
  bestAvgParse?: number;
  medianParse?: number;
  totalKills?: number;
  bosses?: BossParse[];
}

/** After a pause of this length, a new evening begins, in the same log or in a new one. */
export const nightSeconds = 6 * 3600;

/** The fights of each evening. The game may write the logs of several evenings into one file. */
export function eveningsOf(fights: readonly FightSummary[]): FightSummary[][] {
  const evenings: FightSummary[][] = [];
  let end = 0;
  for (const fight of fights) {
    const isLate = fight.startOffsetMs - end > nightSeconds * 1000;
    if (evenings.length === 0 || isLate) evenings.push([]);
    evenings.at(-1)!.push(fight);
    end = fight.startOffsetMs + fight.durationMs;
  }
  return evenings;
}

/**
 * The fight that is shown first: the wished one, else the first boss kill of the last evening, else its first boss
 * fight, else its first fight.
 */
export function fightOf(fights: readonly FightSummary[], wished: number | null): FightSummary | undefined {
  const evening = eveningsOf(fights).at(-1) ?? [];
  return (
    fights.find(({ fightId }) => fightId === wished) ??
    evening.find(({ isBoss, kill }) => isBoss && kill) ??
    evening.find(({ isBoss }) => isBoss) ??
    evening[0]
  );
}
