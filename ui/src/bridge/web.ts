import type { BuildSummary, CharacterSummary } from "./armory";
import type {
  AreaSummary,
  CodexComment,
  CodexEdge,
  CodexSearchResult,
  FactionSummary,
  MapFloor,
  SpawnZone,
  ZonePin,
  ZoneSummary,
} from "./codex";
import { flavorSlug } from "./flavors";
import {
  apiBase,
  chosenServer,
  getJson,
  jsonOf,
  request,
  send,
  sendOverHttp,
  serviceOrigin,
  storeWebSession,
  webSession,
  type WebAuthSession,
} from "./http";
import { invoke, isDesktop } from "./shell";

// --- Addresses ---

type Value = string | number | boolean | null | undefined;

/** Adds a query to a path. Values that are missing or blank are left out. */
export function withQuery(path: string, query: Record<string, Value>): string {
  const given = Object.entries(query)
    .map(([key, value]) => [key, typeof value === "string" ? value.trim() : value] as const)
    .filter(([, value]) => value !== undefined && value !== null && value !== "");
  const text = given.map(([key, value]) => `${key}=${encodeURIComponent(`${value}`)}`).join("&");
  return text ? `${path}?${text}` : path;
}

/** The service sends a list either alone or inside an object, under a name. */
type Listed<Row> = Row[] | Record<string, Row[] | undefined>;
function listOf<Row>(given: Listed<Row>, name: string): Row[] {
  const rows = Array.isArray(given) ? given : given[name];
  return Array.isArray(rows) ? rows : [];
}
export const getList = async <Row>(path: string, name: string): Promise<Row[]> =>
  listOf(await getJson<Listed<Row>>(path, name), name);

const segment = (text: string): string => encodeURIComponent(text.trim());
const positive = (value: number | undefined): number | undefined => (value && value > 0 ? value : undefined);
const anyFlavor = "forever";

const kindSegments: Record<string, string> = {
  spell: "spells",
  quest: "quests",
  npc: "npcs",
  object: "objects",
  area: "areas",
  zone: "areas",
};

const codexKindSegment = (kind: string): string =>
  kindSegments[kind.trim().toLowerCase().replace(/s$/, "")] ?? "items";

export function codexWebPath(flavor: string, entity?: { kind: string; id: number } | null): string {
  const codex = `/${flavorSlug(flavor)}/codex`;
  return entity && entity.id > 0 ? `${codex}/${codexKindSegment(entity.kind)}/${entity.id}` : codex;
}

/** The address of a page on the web site, for a browser. */
export const siteAddress = (path: string): string =>
  (chosenServer() || (isDesktop() ? serviceOrigin : location.origin)) + path;

export function displayNameFromBattletag(battletag: string): string {
  const name = battletag.trim();
  return name === "[deleted]" ? name : name.split("#")[0]!.trim() || "Adventurer";
}

const invisible = /[\u0000-\u001f\u007f-\u009f\u200b-\u200f\u202a-\u202e\u2066-\u2069\ufeff]/g;

/**
 * Returns the address if it is a path on our own site, else the fallback. After a sign-in, the browser must not be sent
 * to other sites.
 */
export function sanitizeReturnPath(value: unknown, fallback = "/"): string {
  if (typeof value !== "string") return fallback;
  const path = value.replace(invisible, "").trim();
  const isOurs = path.length <= 512 && /^\/(?!\/)[^\\<>"']*$/.test(path);
  return isOurs ? path : fallback;
}

// --- What can be read ---

interface CodexQuery {
  q?: string;
  kind?: string;
  flavor?: string;
  zone?: string;
  slot?: number;
  limit?: number;
  includeUnverified?: boolean;
}

interface LogReportsQuery {
  flavor?: string;
  zone?: string;
  q?: string;
  mine?: boolean;
  scope?: string;
  guildId?: number;
  limit?: number;
}

interface RawEventsQuery {
  code: string;
  fightId?: number;
  eventType?: string;
  actor?: string;
  q?: string;
  offset?: number;
  limit?: number;
}

interface RankingsQuery {
  flavor?: string;
  encounterId?: number;
  className?: string;
  specName?: string;
  metric?: string;
}

const codexEntity =
  (kind: string) =>
  <Answer>(id: number, flavor = anyFlavor): Promise<Answer> =>
    getJson(withQuery(`/api/v1/db/${kind}/${id}`, { flavor }), kind);

const codex = {
  listCodexZones: (flavor = anyFlavor) =>
    getList<ZoneSummary>(withQuery("/api/v1/db/zones", { flavor }), "zones"),
  getCodexZoneOverview: <Answer>(name: string, flavor = anyFlavor) =>
    getJson<Answer>(withQuery("/api/v1/db/zone", { flavor, name })),
  searchCodex: <Row = CodexSearchResult>({
    q,
    kind,
    flavor = anyFlavor,
    zone,
    slot = 0,
    limit,
    includeUnverified,
  }: CodexQuery) =>
    getList<Row>(
      withQuery("/api/v1/db/search", {
        q,
        kind,
        flavor,
        zone,
        slot: slot >= 1 && slot <= 19 ? slot : undefined,
        limit,
        includeUnverified,
      }),
      "results",
    ),
  getCodexItem: codexEntity("item"),
  getCodexQuest: codexEntity("quest"),
  getCodexNpc: codexEntity("npc"),
  getCodexObject: codexEntity("object"),
  getCodexArea: codexEntity("area"),
  getCodexSpell: codexEntity("spell"),
  listCodexAreas: ({ flavor = anyFlavor, q, limit }: CodexQuery) =>
    getList<AreaSummary>(withQuery("/api/v1/db/areas", { flavor, q, limit }), "areas"),
  listCodexComments: (entity: { flavor: string; kind: string; id: number }) =>
    getList<CodexComment>(withQuery("/api/v1/db/comments", entity), "comments"),
  /** The game's number for the zone. It is the same in every language. */
  listMapFloors: (zone: string, ui_map_id?: number) =>
    getList<MapFloor>(withQuery("/api/v1/db/zone-map/floors", { zone, ui_map_id }), "floors"),
  /** The creatures on a zone's map. */
  listMapPins: (zone: string) => getList<ZonePin>(withQuery("/api/v1/db/zone-map/pins", { zone }), "pins"),
  getCodexConfig: <Answer>(flavor: string) => getJson<Answer>(withQuery("/api/v1/config/codex", { flavor })),
  /** The relations of an entry to others. */
  listCodexEdges: (kind: string, id: number, flavor: string) =>
    getList<CodexEdge>(withQuery(`/api/v1/db/edges/${segment(kind)}/${id}`, { flavor, limit: 150 }), "edges"),
  /** The zones and places where an entry was seen. */
  listCodexSpawns: (kind: string, id: number, flavor: string) =>
    getList<SpawnZone>(withQuery(`/api/v1/db/spawns/${segment(kind)}/${id}`, { flavor }), "zones"),
  listCodexFactions: ({ flavor, q, limit }: CodexQuery) =>
    getList<FactionSummary>(withQuery("/api/v1/db/factions", { flavor, q, limit }), "factions"),
  /** Always asks the service itself, even if the settings name another server: only the service has the guides. */
  async listGuidesForEntity<Guide>(query: {
    flavor: string;
    kind: string;
    id: number;
  }): Promise<{ guides: Guide[] }> {
    const path = withQuery("/api/v1/db/guides-for", query);
    return request(serviceOrigin + path)
      .then((response) => jsonOf<{ guides: Guide[] }>(response))
      .catch(() => ({ guides: [] }));
  },
};

interface ArmoryQuery {
  flavor?: string;
  q?: string;
  className?: string;
  scope?: string;
  limit?: number;
}

const armory = {
  listArmoryCharacters: ({ flavor, q, className, limit }: ArmoryQuery) =>
    getList<CharacterSummary>(
      withQuery("/api/v1/armory/characters", { flavor, q, class: className, limit }),
      "characters",
    ),
  getArmoryCharacter: <Answer>(realm: string, name: string, flavor?: string) =>
    getJson<Answer>(
      withQuery(`/api/v1/armory/character/${segment(realm)}/${segment(name)}`, { flavor }),
      "character",
    ),
  listArmoryBuilds: ({ flavor, className, scope, q, limit }: ArmoryQuery) =>
    getList<BuildSummary>(
      withQuery("/api/v1/armory/builds", { flavor, class: className, scope, q, limit }),
      "builds",
    ),
  getArmoryBuild: <Answer>(code: string) => getJson<Answer>(`/api/v1/armory/builds/${segment(code)}`),
  getMyArmoryCharacters: <Answer>() => getJson<Answer>("/api/v1/armory/my-characters"),
  async saveArmoryBuild<Answer>(build: unknown): Promise<Answer> {
    const path = "/api/v1/armory/builds";
    const directly = () => sendOverHttp<Answer>("POST", path, build, "Failed saving build (HTTP {status})");
    if (!isDesktop()) return directly();
    // In the window the page has no session of its own, so the core's error is the useful one.
    return send<Answer>("POST", path, build).catch((reason) =>
      directly().catch(() => {
        throw reason;
      }),
    );
  },
};

interface MarketQuery {
  flavor: string;
  region: string;
  ruleset: string;
  realm: string;
  days?: number;
  limit?: number;
  q?: string;
}

const market = {
  listRealms: <Realm>(flavor?: string) => getList<Realm>(withQuery("/api/v1/realms", { flavor }), "realms"),
  getRealmMarket: <Item>({ flavor, region, ruleset, realm, days = 30, limit, q }: MarketQuery) =>
    getList<Item>(
      withQuery("/api/v1/market", { flavor, region, ruleset, realm, days, limit: positive(limit), q }),
      "items",
    ),
  listMyGuilds: <Guild>(): Promise<Guild[]> => getList<Guild>("/api/v1/guilds", "guilds").catch(() => []),
};

const reportPath = (code: string): string => `/api/v1/logs/reports/${segment(code)}`;

const logs = {
  listLogReports: <Report>({ flavor, zone, q, mine, scope, guildId, limit }: LogReportsQuery) =>
    getList<Report>(
      withQuery("/api/v1/logs/reports", {
        flavor,
        zone,
        q,
        mine: mine || undefined,
        scope: scope === "public" ? undefined : scope,
        guildId,
        limit,
      }),
      "reports",
    ),
  getLogReportOverview: <Answer>(code: string) => getJson<Answer>(reportPath(code), "report"),
  getLogFightDetail: <Answer>(code: string, fightId: number) =>
    getJson<Answer>(`${reportPath(code)}/fights/${fightId}`, "fight"),
  getLogRawEvents: <Answer>({ code, fightId, eventType, actor, q, offset, limit }: RawEventsQuery) =>
    getJson<Answer>(
      withQuery(`${reportPath(code)}/events`, {
        fightId: positive(fightId),
        eventType: eventType === "all" ? undefined : eventType,
        actor,
        q,
        offset,
        limit,
      }),
      "eventPage",
    ),
  getLogRankings: <Answer>({ flavor = anyFlavor, encounterId, className, specName, metric }: RankingsQuery) =>
    getJson<Answer>(withQuery("/api/v1/logs/rankings", { flavor, encounterId, className, specName, metric })),
  getCharacterLogsProfile: <Answer>({
    flavor = anyFlavor,
    realm,
    name,
  }: {
    flavor?: string;
    realm?: string;
    name: string;
  }) => getJson<Answer>(withQuery("/api/v1/logs/character", { flavor, realm, name })),
  updateLogReportVisibility: <Answer>(change: { code: string; visibility: string; guildId?: number }) =>
    send<Answer>("POST", `${reportPath(change.code)}/visibility`, {
      visibility: change.visibility,
      guildId: change.guildId ?? null,
    }),
  deleteLogReport: <Answer>(code: string): Promise<Answer> =>
    isDesktop()
      ? invoke<Answer>("logs_delete_report", { code })
      : sendOverHttp<Answer>("DELETE", reportPath(code), null, "Delete failed (HTTP {status})"),
  getRawLogDownloadUrl: (code: string): string => `${apiBase()}${reportPath(code)}/raw`,
  getWebReportUrl(code: string, fightId?: number, flavor?: string): string {
    const ofFlavor = flavor ? `/${flavorSlug(flavor)}` : "";
    return siteAddress(`${ofFlavor}/logs/report/${code}${fightId ? `/${fightId}` : ""}`);
  },
};

const comments = {
  postCodexComment: <Answer>(comment: object) => send<Answer>("POST", "/api/v1/db/comments", comment),
  editCodexComment: <Answer>(id: number, body: string) =>
    send<Answer>("POST", `/api/v1/db/comments/${id}/edit`, { body }),
  voteCodexComment: <Answer>(id: number, vote: number) =>
    send<Answer>("POST", `/api/v1/db/comments/${id}/vote`, { vote }),
  deleteCodexComment: <Answer>(id: number) => send<Answer>("DELETE", `/api/v1/db/comments/${id}`),
};

// --- The session of a web page ---

interface RawLogUpload {
  file: File;
  flavor?: string;
  realm?: string;
  title?: string;
  uploader?: string;
  visibility?: string;
  guildId?: number;
  reportCode?: string;
  autoMerge?: boolean;
}

async function gzipped(file: File): Promise<{ body: BodyInit; headers: Record<string, string> }> {
  const headers = { "Content-Encoding": "gzip" };
  if (/\.gz$/i.test(file.name)) return { body: file, headers };
  try {
    const body = await new Response(file.stream().pipeThrough(new CompressionStream("gzip"))).blob();
    return { body, headers };
  } catch {
    return { body: file, headers: {} };
  }
}

const session = {
  async verifyWebAuthSession(): Promise<WebAuthSession | null> {
    const stored = webSession();
    const response = await request(`${apiBase()}/api/v1/auth/me`).catch(() => null);
    if (response?.status === 401) storeWebSession(null);
    if (response?.status === 401) return null;
    if (!response?.ok) return stored;
    const verified = {
      token: stored?.token ?? "cookie",
      user: (await response.json()) as WebAuthSession["user"],
    };
    storeWebSession(verified);
    return verified;
  },
  getWebBnetSignInUrl(returnPath = "/"): string {
    const origin = chosenServer() || (isDesktop() ? serviceOrigin : "");
    return `${origin}/api/v1/auth/bnet/authorize?return_to=${encodeURIComponent(sanitizeReturnPath(returnPath))}`;
  },
  async uploadRawBrowserCombatLog<Answer>(upload: RawLogUpload): Promise<Answer> {
    if (!(webSession() ?? (await session.verifyWebAuthSession()))?.user) {
      throw new Error("Sign in with Battle.net first to upload combat logs.");
    }
    const { file, flavor = anyFlavor, ...rest } = upload;
    const path = withQuery("/api/v1/logs/upload-raw", { flavor, ...rest });
    const response = await request(apiBase() + path, { method: "POST", ...(await gzipped(file)) });
    return jsonOf<Answer>(response, "Upload failed (HTTP {status})");
  },
};

/** The interface's only way to the Tallowick server. */
export const webApi = { ...codex, ...armory, ...market, ...logs, ...comments, ...session };
