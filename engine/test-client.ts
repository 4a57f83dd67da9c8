import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setImmediate as nextTurn } from "node:timers/promises";
import { setFlagsFromString } from "node:v8";
import { runInNewContext } from "node:vm";
import { onTestFinished } from "vitest";
import { WebSocket } from "ws";
import type { Frame } from "./channels/channel-hub";
import { Store } from "./core/store";
import { type EngineOptions, type RunningEngine, startEngine } from "./index";

const password = "correct horse";
const person = (name: string, role?: "admin") => ({
  name,
  role,
  password,
  email: `${name.toLowerCase()}@test.example`,
});

/** A folder that is gone after the test. */
export function temporaryFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), "tamberlyn-engine-"));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  return folder;
}

/** A real engine with Ada (administrator), Bo and Cy, who share the channel "lab", and Dee, who is outside. */
export async function openEngine(options: Partial<EngineOptions> = {}): Promise<RunningEngine> {
  const members = ["ada@test.example", "bo@test.example", "cy@test.example"];
  const engine = await startEngine({
    dataDir: options.dataDir ?? temporaryFolder(),
    isEmpty: true,
    quiet: true,
    agentSpeed: 1000,
    extra: {
      people: [person("Ada", "admin"), person("Bo"), person("Cy"), person("Dee")],
      channels: [
        { name: "lab", members },
        { name: "vault", members, isPrivate: true },
      ],
    },
    ...options,
  });
  let isOpen = true;
  const close = async () => {
    if (!isOpen) return;
    isOpen = false;
    await engine.close();
  };
  onTestFinished(close);
  return { ...engine, close };
}

/**
 * One with the sample workspace, where the agents are. Its clock is slow, so that the night watch that begins with the
 * workspace comes between no test and what it counts.
 */
export const openSample = (options: Partial<EngineOptions> = {}): Promise<RunningEngine> =>
  openEngine({ isEmpty: false, extra: {}, clockAhead: -10 * 60_000, ...options });

/** In bytes, once the garbage is cleared away. */
export async function memoryInUse(): Promise<number> {
  setFlagsFromString("--expose-gc");
  await nextTurn();
  runInNewContext("gc")();
  const { heapUsed, arrayBuffers } = process.memoryUsage();
  return heapUsed + arrayBuffers;
}

/** Lets all that waits for leave run out while the engine is away. */
export function expireApprovals(dataDir: string): void {
  const store = new Store(join(dataDir, "engine.db"));
  store.run("UPDATE records SET data = json_set(data, '$.expires_at', '2020') WHERE kind = 'approval'");
  store.close();
}

export interface Answer {
  status: number;
  headers: Headers;
  // biome-ignore lint/suspicious/noExplicitAny: tests look into answers of every family.
  body: any;
}

export interface EventAnswer {
  status: number;
  headers: Headers;
  events: Frame[];
  /** What was no event, such as a refusal. */
  text: string;
}

export const userMessage = (id: string, text: string) => ({ id, role: "user", parts: [{ type: "text", text }] });

/** The words of a streamed reply. */
export const wordsOf = ({ events }: EventAnswer): string =>
  events.map((event) => (event.type === "text-delta" ? event.delta : "")).join("");

export class TestClient {
  constructor(
    readonly url: string,
    readonly token: string | null = null,
  ) {}

  async send(method: string, path: string, body?: unknown, headers: Record<string, string> = {}): Promise<Answer> {
    const response = await fetch(this.url + path, {
      method,
      redirect: "manual",
      headers: {
        // An engine that a test has kept busy for seconds closes its idle connections just as they are used again.
        Connection: "close",
        ...(this.token && { Authorization: `Bearer ${this.token}` }),
        ...(body !== undefined && { "Content-Type": "application/json" }),
        ...headers,
      },
      body: typeof body === "string" ? body : body === undefined ? undefined : JSON.stringify(body),
    });
    const text = await response.text();
    const isJson = response.headers.get("content-type")?.includes("json");
    return { status: response.status, headers: response.headers, body: isJson ? JSON.parse(text) : text };
  }

  get = (path: string) => this.send("GET", path);
  post = (path: string, body: unknown = {}, headers?: Record<string, string>) => this.send("POST", path, body, headers);
  put = (path: string, body: unknown = {}) => this.send("PUT", path, body);

  /** What agents wait to be allowed, for an administrator. */
  pendingApprovals = async () => (await this.get("/api/admin/approvals?status=pending")).body.approvals;
  approve = (id: unknown, body?: object) => this.post(`/api/admin/approvals/${id}/approve`, body);

  /** Reads a stream of events until `isLast` holds for one, then closes it; or to its end. */
  async events(path: string, init: RequestInit = {}, isLast = (_event: Frame) => false): Promise<EventAnswer> {
    const response = await fetch(this.url + path, {
      ...init,
      headers: { Authorization: `Bearer ${this.token}`, "Content-Type": "application/json", ...init.headers },
    });
    const { status, headers } = response;
    const events: Frame[] = [];
    let text = "";
    for await (const bytes of response.body ?? []) {
      text += Buffer.from(bytes).toString();
      if (!headers.get("content-type")?.startsWith("text/event-stream")) continue;
      const blocks = text.split("\n\n");
      text = blocks.pop() ?? "";
      for (const block of blocks) if (block.startsWith("data: {")) events.push(JSON.parse(block.slice(6)));
      // Leaving the loop closes the connection.
      if (events.some(isLast)) break;
    }
    return { status, headers, events, text };
  }

  /** One turn with an agent: a text, or the whole body. */
  chat(
    slug: string,
    message: string | object,
    { key, until }: { key?: string; until?: (event: Frame) => boolean } = {},
  ): Promise<EventAnswer> {
    const id = `m${++this.said}`;
    const body = typeof message === "string" ? { id: "page", messages: [userMessage(id, message)] } : message;
    const headers = { ...(key && { "X-Client-Request-Id": key }) };
    return this.events(`/api/chat/${slug}`, { method: "POST", body: JSON.stringify(body), headers }, until);
  }
  private said = 0;

  async socket(slug: string, since?: number): Promise<TestSocket> {
    const { body } = await this.post(`/api/channels/${slug}/ws-ticket`);
    const query = since === undefined ? "" : `&since=${since}`;
    const socket = new TestSocket(
      `${this.url.replace("http", "ws")}/api/channels/${slug}/ws?ticket=${body.ticket}${query}`,
    );
    await socket.next("connected");
    return socket;
  }
}

/** Signs in as the first person whose name begins so. */
export async function signIn({ url, people }: RunningEngine, name: string): Promise<TestClient> {
  const account = people.find((other) => other.name.startsWith(name));
  const { body } = await new TestClient(url).post("/api/auth/login", account);
  return new TestClient(url, body.token);
}

/** Keeps every frame that came, and waits for those that will. */
export class TestSocket {
  readonly frames: Frame[] = [];
  readonly closed: Promise<number>;
  private readonly socket: WebSocket;
  private wake = () => {};
  private seen = 0;

  constructor(address: string) {
    this.socket = new WebSocket(address);
    this.socket.on("message", (data) => {
      this.frames.push(JSON.parse(String(data)));
      this.wake();
    });
    this.closed = new Promise((resolve) => this.socket.on("close", resolve));
    this.socket.on("error", () => this.wake());
  }

  send(frame: object): void {
    this.socket.send(JSON.stringify(frame));
  }

  /** The next frame of this type, after the last one that was waited for. */
  async next(type: string): Promise<Frame> {
    for (;;) {
      const index = this.frames.findIndex((frame, at) => at >= this.seen && frame.type === type);
      const found = this.frames[index];
      if (found) {
        this.seen = index + 1;
        return found;
      }
      await new Promise<void>((resolve) => {
        this.wake = resolve;
      });
    }
  }

  numbered(): Frame[] {
    return this.frames.filter(({ type, streamSeq }) => streamSeq !== undefined && type !== "connected");
  }

  /** From now on it hears nothing, not even that it is sent away. */
  stopReading(): void {
    this.socket.pause();
  }

  close(): void {
    this.socket.close();
  }
}
