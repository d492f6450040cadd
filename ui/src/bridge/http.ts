import { least } from "./least";
import { invoke, isDesktop, kindOf } from "./shell";
import { readStoredJson } from "./storage";

/** The service's address if the settings have no other one. It has the web site and the API. */
export const serviceOrigin = "https://server.tallowick.example";

let chosenOrigin = "";

/** Sets the server from the settings. If the text is empty, the page chooses the server itself. */
export function setServer(address: string | null): void {
  chosenOrigin = (address ?? "").trim().replace(/\/+$/, "");
}

export const chosenServer = (): string => chosenOrigin;

const isWebPage = (): boolean => !isDesktop() && /^https?:$/.test(location.protocol);

export const apiBase = (): string => chosenOrigin || (isWebPage() ? "" : serviceOrigin);

// --- The session of a web page. In the window the core holds the session and adds it by itself. ---

export interface WebAuthSession {
  /** "cookie" if the session is in a browser's cookie, which no script can read. */
  token: string;
  user: { battletag: string };
}

const sessionKey = "tallowick_web_auth_v1";

export function webSession(): WebAuthSession | null {
  if (isDesktop()) return null;
  const session = readStoredJson(sessionKey) as WebAuthSession | null;
  return session?.token && session.user?.battletag ? session : null;
}

export function storeWebSession(session: WebAuthSession | null): void {
  try {
    if (session) localStorage.setItem(sessionKey, JSON.stringify(session));
    else localStorage.removeItem(sessionKey);
  } catch {
    // If the browser stores nothing else, the cookie alone keeps the player signed in.
  }
}

function webAuthHeaders(): Record<string, string> {
  const token = webSession()?.token;
  return token && token !== "cookie" ? { Authorization: `Bearer ${token}` } : {};
}

// --- Requests ---

/** The message if an answer cannot be read or drawn. */
export const nonsense = "The server's answer makes no sense.";

const unreachable = "Could not connect right now. Check your internet connection and try again.";

/** How long the page waits for the server: as long as the core. */
const patienceMs = 15_000;

export function request(address: string, options: RequestInit = {}): Promise<Response> {
  const headers = { Accept: "application/json", ...webAuthHeaders(), ...options.headers };
  const signal = AbortSignal.timeout(patienceMs);
  return fetch(address, { credentials: "same-origin", signal, ...options, headers }).catch(() => {
    throw Object.assign(new Error(unreachable), { kind: "offline" });
  });
}

/**
 * Returns the answer's JSON. If the request failed, throws the server's own message, or else `problem` with the status.
 */
export async function jsonOf<Answer>(response: Response, failure = "HTTP {status}"): Promise<Answer> {
  if (response.ok) return (await response.json()) as Answer;
  const problem = await response.json().catch(() => null);
  const told = (problem as { error?: unknown } | null)?.error;
  const why = typeof told === "string" ? told : failure.replace("{status}", `${response.status}`);
  throw Object.assign(new Error(why), response.status === 404 && { kind: "missing" });
}

const inFlight = new Map<string, Promise<unknown>>();

function getOverHttp<Answer>(path: string): Promise<Answer> {
  const running = inFlight.get(path);
  if (running) return running as Promise<Answer>;
  const started = request(apiBase() + path)
    .then((response) => jsonOf<Answer>(response))
    .finally(() => inFlight.delete(path));
  inFlight.set(path, started);
  return started;
}

/**
 * Reads public data. The core can reach servers that the page may not ask. Without the core, the page tries it alone.
 */
const isPublic = (path: string): boolean => /^\/api\/v1\/(db|armory|config|realms|market)\b/.test(path);

/**
 * The service leaves out what it does not have, or sends null. Both become "left out" here, so that default values
 * work, and fields that every page needs are filled in. Lists of numbers keep their nulls, because a number's place in
 * the list has a meaning.
 */
function tidy<Value>(value: Value, holder = ""): Value {
  if (typeof value !== "object" || value === null) return value;
  if (Array.isArray(value)) {
    const rows = value.filter((row) => row !== null);
    const areNumbers = rows.some((row) => typeof row === "number");
    if (rows.length < value.length && !areNumbers) value.splice(0, value.length, ...rows);
    value.forEach((row) => tidy(row, holder));
    return value;
  }
  for (const [key, member] of Object.entries(value)) {
    if (member === null) delete value[key as keyof Value];
    else tidy(member, key);
  }
  const record = value as Record<string, unknown>;
  for (const [key, nothing] of Object.entries(least.get(holder) ?? {})) record[key] ??= nothing;
  return value;
}

/**
 * Reads from the service. In the window this goes through the core, which has the session. `kind` names the answer, if
 * fields of it must be filled in.
 */
export async function getJson<Answer>(path: string, kind?: string): Promise<Answer> {
  const answer = await readJson<Answer | null>(path);
  if (answer === null) throw new Error(nonsense);
  return tidy(answer, kind);
}

async function readJson<Answer>(path: string): Promise<Answer> {
  const relay = (command: string) => invoke<Answer>(command, { relPathAndQuery: path });
  if (!isDesktop()) return getOverHttp<Answer>(path);
  if (!isPublic(path)) return relay("logs_fetch_json");
  return relay("codex_fetch_json").catch((reason) =>
    getOverHttp<Answer>(path).catch((failure) => {
      // If the page cannot reach any server itself, the core's message is more useful.
      throw kindOf(failure) === "offline" ? reason : failure;
    }),
  );
}

/** Whether the server can be reached. */
export const isOnline = (): Promise<boolean> =>
  getJson("/api/v1/auth/config").then(
    () => true,
    (failure) => kindOf(failure) !== "offline",
  );

type Method = "POST" | "DELETE";

export async function sendOverHttp<Answer>(
  method: Method,
  path: string,
  body: unknown,
  failure?: string,
): Promise<Answer> {
  const headers = { "Content-Type": "application/json" };
  const content = body === null ? {} : { body: JSON.stringify(body), headers };
  return jsonOf<Answer>(await request(apiBase() + path, { method, ...content }), failure);
}

/** Changes something on the server. If the window is closed meanwhile, the program still completes it. */
export const send = async <Answer>(method: Method, path: string, body: unknown = null): Promise<Answer> =>
  tidy(
    isDesktop()
      ? await invoke<Answer>("server_api_request", { method, relPathAndQuery: path, body })
      : await sendOverHttp<Answer>(method, path, body),
  );
