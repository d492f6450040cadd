// One process on a local port plays all outside services. Each of them has a path with its name, and can be told to
// misbehave:
//
//     const outside = await startServices();
//     outside.misbehave({ service: "curseforge", path: "/v1/mods/search", with: "stall" });
//     ... start the program with outside.environment, look at outside.requests ...
//     await outside.end();
//
// Other programs can do the same with POST, GET and DELETE of /control.
//
// The process is also the program's proxy. So requests for any other address come here as well and are refused, and no
// test can reach the real services.

import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";

import { Reply } from "./reply.mjs";
import { services } from "./services.mjs";

/**
 * What a service can do instead of answering, by the name in `with`. `answer` is what it would have sent. Any service
 * can also be slow (`delay` in milliseconds), refuse (`status`), or never get the whole request (`isCutOff`).
 */
const misbehaviours = {
  stall: () => {},
  refuse: ({ socket }) => socket.destroy(),
  /** Starts a list that never ends. */
  endless({ response }) {
    const more = () => {
      while (!response.destroyed && response.write("1,".repeat(1 << 15)));
    };
    response.on("drain", more).write("[");
    more();
  },
  /** Sends four blanks a second, without end. */
  drip({ response }) {
    const drops = setInterval(() => response.write(" "), 250);
    response.on("close", () => clearInterval(drops));
  },
  nonsense: ({ response }) => response.end("<html><body>Please sign in to this network</body></html>"),
  cut({ response, socket, answer }) {
    const body = bytesOf(answer);
    response.writeHead(answer.status, { ...answer.headers, "Content-Length": body.length + 1 });
    response.write(body.subarray(0, body.length / 2), () => socket.destroy());
  },
};

/**
 * These hosts are only refused. The page looks for pictures there before it asks our server, and hosts below "example"
 * do not exist.
 */
const mayBeAsked = /^(render\.worldofwarcraft\.com|wow\.zamimg\.com|.*\.example):443$/;

function bytesOf({ body }) {
  return Buffer.isBuffer(body) ? body : Buffer.from(typeof body === "string" ? body : JSON.stringify(body));
}

/**
 * Turns a route such as "GET /v1/mods/:id" and its handler into something that can be compared with a request. ":rest*"
 * at the end matches the rest of the path.
 */
function compile([pattern, handle]) {
  const [method, path] = pattern.split(" ");
  const text = path
    .replaceAll(".", "\\.")
    .replace(/:(\w+)(\*?)/g, (_, name, rest) => `(?<${name}>${rest ? ".+" : "[^/]+"})`);
  return { method, path: new RegExp(`^${text}$`), handle };
}

function typeOf(answer) {
  if (Buffer.isBuffer(answer)) return "application/octet-stream";
  return typeof answer === "string" ? "text/html" : "application/json";
}

function toReply(answer) {
  if (answer instanceof Reply) return answer;
  if (answer === undefined)
    return new Reply(404, { error: "Not found" }, { "Content-Type": "application/json" });
  return new Reply(200, answer, { "Content-Type": typeOf(answer) });
}

async function bodyOf(request) {
  const pieces = [];
  for await (const piece of request) pieces.push(piece);
  return Buffer.concat(pieces);
}

export async function startServices({ port = 0 } = {}) {
  const routes = Object.fromEntries(
    Object.entries(services).map(([name, table]) => [name, Object.entries(table).map(compile)]),
  );
  const requests = [];
  const orders = [];
  const waiting = new Set();

  /**
   * Some services have many hosts in one domain. Below "localhost", the program finds all of them, but Node.js does
   * not.
   */
  function address(service, path = "", server = "") {
    const isDomain = ["curseforge_files", "warcraft_logs"].includes(service);
    const domain = isDomain ? `${server && `${server}.`}localhost` : "127.0.0.1";
    return `http://${domain}:${web.address().port}/${service}${path}`;
  }
  const misbehave = (order) => void orders.push({ times: Infinity, path: "/", ...order });
  const forgive = () => void (orders.length = 0);

  async function answer(request) {
    for (const { method, path, handle } of routes[request.service] ?? []) {
      const match = method === request.method && path.exec(request.path);
      if (!match) continue;
      const params = Object.fromEntries(
        Object.entries(match.groups ?? {}).map(([name, text]) => [name, decodeURIComponent(text)]),
      );
      return toReply(await handle({ ...request, params, address }));
    }
    return toReply(undefined);
  }

  /** The address at which tests in other processes control the stand-ins. */
  const control = {
    POST: (body) => misbehave(JSON.parse(body)),
    DELETE: () => (forgive(), void (requests.length = 0)),
    GET: () =>
      requests.map(({ body, ...request }) => ({
        ...request,
        query: Object.fromEntries(request.query),
        body: body.toString(),
      })),
  };

  const strays = new Set();
  const refuse = ({ url }, socket) => {
    if (!mayBeAsked.test(url)) strays.add(url);
    // The program at the other end may be killed, and an error without a listener would end this process.
    socket.on("error", () => {});
    socket.end("HTTP/1.1 403 No stand-in\r\n\r\n", () => socket.destroy());
  };

  const web = createServer(async (incoming, response) => {
    if (!incoming.url.startsWith("/")) return refuse(incoming, incoming.socket);
    const body = await bodyOf(incoming).catch(() => null);
    if (body === null) return; // the program has closed the connection
    const { pathname, searchParams } = new URL(incoming.url, "http://any");
    const [, service, rest = ""] = /^\/([^/]*)(.*)$/.exec(pathname);
    if (service === "control") return response.end(JSON.stringify(control[incoming.method](body) ?? null));

    const request = {
      service,
      method: incoming.method,
      path: rest,
      query: searchParams,
      headers: incoming.headers,
      body,
    };
    requests.push(request);
    const order = orders.find(
      (order) => order.times > 0 && order.service === service && rest.startsWith(order.path),
    );
    if (order) order.times -= 1;
    if (order?.isCutOff) return;
    const reply = await answer(request).catch((error) => new Reply(500, String(error.stack)));
    if (order?.delay) await new Promise((resolve) => waiting.add(setTimeout(resolve, order.delay)));
    if (order?.with) return misbehaviours[order.with]({ response, socket: incoming.socket, answer: reply });
    const bytes = bytesOf(reply);
    response.writeHead(order?.status ?? reply.status, { ...reply.headers, "Content-Length": bytes.length });
    response.end(bytes);
  });
  web.on("connect", refuse);
  await new Promise((resolve) => web.listen(port, "127.0.0.1", resolve));

  const folder = mkdtempSync(join(tmpdir(), "tallowick-services-"));
  const file = join(folder, "services.json");
  writeFileSync(
    file,
    JSON.stringify(Object.fromEntries(Object.keys(services).map((name) => [name, address(name)])), null, 2),
  );

  async function end() {
    for (const timer of waiting) clearTimeout(timer);
    const closed = new Promise((resolve) => web.close(resolve));
    web.closeAllConnections();
    await closed;
    rmSync(folder, { recursive: true });
    if (strays.size > 0)
      throw new Error(
        `The program asked ${[...strays].join(", ")}, which no stand-in plays. Those are named in services.mjs.`,
      );
  }
  const proxy = `http://127.0.0.1:${web.address().port}`;
  const environment = {
    TALLOWICK_SERVICES: file,
    http_proxy: proxy,
    https_proxy: proxy,
    no_proxy: "localhost,127.0.0.1",
  };
  return { port: web.address().port, file, environment, address, requests, misbehave, forgive, end };
}
