import { createServer } from "node:http";

export interface EngineRequest {
  method: string;
  path: string;
  headers: Record<string, unknown>;
  body: string;
}

export interface EngineAnswer {
  status?: number;
  json?: unknown;
  /** In place of `json`, as it is. */
  text?: string;
  headers?: Record<string, string>;
  /** What the answer waits for. */
  after?: Promise<unknown>;
  /** Its end never comes. */
  isEndless?: boolean;
}

/** For what is to happen while an answer is on its way: `until` holds it back, so that no clock says what comes first. */
export function held() {
  let release = () => {};
  const until = new Promise<void>((resolve) => {
    release = resolve;
  });
  return { until, release };
}

/** "drop" breaks the connection, "hang" never answers, "halt" has only begun to. */
export type Answering = (request: EngineRequest) => EngineAnswer | "drop" | "hang" | "halt";

/** The task boards say whose answer it is. */
export const CREWLINE_HEADERS = {
  "x-crewline-workspace-id": "workspace-1",
  "x-crewline-principal-kind": "impersonated_user",
  "x-crewline-source": "qor-bff",
  "x-crewline-schema-version": "crewline.v1",
  "x-crewline-as-of": "2026-03-10T09:00:00.000Z",
};

/**
 * A real server, so that time-outs and broken connections are real. The pages read the engine's address once: start it,
 * set `qorEngineUrl`, then import them.
 */
export async function startFakeEngine() {
  const requests: EngineRequest[] = [];
  let answering: Answering = () => ({});

  const server = createServer(async (incoming, outgoing) => {
    const decoder = new TextDecoder();
    let body = "";
    for await (const chunk of incoming) body += decoder.decode(chunk, { stream: true });
    const request = { method: incoming.method ?? "", path: incoming.url ?? "", headers: incoming.headers, body };
    // Pages look after a silent line by themselves, also when the test that broke it has ended.
    if (request.method !== "HEAD") requests.push(request);
    const answer = answering(request);
    if (answer === "hang") return;
    if (answer === "halt") {
      outgoing.write("{");
      return;
    }
    if (answer === "drop") return void incoming.socket.destroy();
    const { status = 200, json = {}, text = JSON.stringify(json), headers, after, isEndless } = answer;
    await after;
    const context = request.path.startsWith("/api/crewline") ? CREWLINE_HEADERS : undefined;
    outgoing.writeHead(status, { "content-type": "application/json", connection: "close", ...context, ...headers });
    if (isEndless) outgoing.write(text);
    else outgoing.end(status === 204 ? undefined : text);
  });
  await new Promise<void>((listening) => server.listen(0, "127.0.0.1", listening));
  const address = server.address();
  if (address === null || typeof address === "string") throw new Error("The engine has no port");

  return {
    url: `http://127.0.0.1:${address.port}`,
    requests,
    /** From now on; forgets the requests so far. */
    answer(next: Answering | EngineAnswer[]) {
      requests.length = 0;
      answering = Array.isArray(next) ? () => next[Math.min(requests.length, next.length) - 1] ?? {} : next;
    },
    stop() {
      server.closeAllConnections();
      server.close();
    },
  };
}
