/*
 * Runs the built launcher as a child process against a local https engine and checks its requests,
 * its output, its exit code and what it leaves on disk. The build is made once for all tests,
 * while every test has an engine and a folder of its own, which is also the harness's home and
 * temp folder. A test fills the queue of turns or replaces the answer function, starts the harness
 * and waits for its exit. An empty queue is answered with 403, which makes the harness leave with
 * code 4.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:https";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { readCertificate } from "../../engine/core/certificate";
import { buildHarness } from "../../scripts/build.mjs";
import { standInEnvironment } from "../../scripts/claude-stand-in/environment.mjs";

interface Asked {
  path: string;
  bearer: string | undefined;
  body: Record<string, unknown>;
}

type Answer = { status?: number; body?: unknown };

/** An https engine whose answers are a test's own. What it does not answer is 404. */
async function startTestEngine(answer: (asked: Asked) => Answer | undefined | Promise<Answer | undefined>) {
  const folder = mkdtempSync(join(tmpdir(), "harness-engine-"));
  const certificate = readCertificate(folder);
  const certificateFile = join(folder, "certificate.pem");
  // The child is given this path in NODE_EXTRA_CA_CERTS; without it, its fetch would not accept
  // the certificate.
  writeFileSync(certificateFile, certificate.cert);
  const received: Asked[] = [];
  const server = createServer(certificate, async (request, response) => {
    const body = await text(request);
    const asked = {
      path: request.url ?? "",
      bearer: request.headers.authorization,
      body: body ? JSON.parse(body) : {},
    };
    // Recorded before the answer is worked out, so requests that end as 404 are seen as well.
    received.push(asked);
    // An answer without a status is a 200 and one without a body sends an empty object; only
    // undefined turns into 404.
    const { status = 200, body: said = {} } = (await answer(asked)) ?? { status: 404 };
    response.writeHead(status, { "content-type": "application/json" }).end(status === 204 ? "" : JSON.stringify(said));
  });
  // Port 0 lets the system pick a free one, which is read back from the address afterwards.
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const { port } = server.address() as AddressInfo;
  return {
    url: `https://127.0.0.1:${port}`,
    folder,
    certificateFile,
    received,
    close() {
      // Connections kept alive by a client would otherwise hold the server open after close.
      server.closeAllConnections();
      server.close();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}

/** The built program against an https engine; only Claude Code is a program of ours. */
type Engine = Awaited<ReturnType<typeof startTestEngine>>;
/**
 * Serves only as the folder that holds the build; no test sends it requests.
 */
let programs: Engine;
let engine: Engine;
let harness: ChildProcess | undefined;
let output = "";
let turns: Record<string, unknown>[];
let answer: (asked: Asked) => { status?: number; body?: unknown } | undefined;

const CREDENTIAL = "credential-of-this-launch";
/**
 * The id is the last but one part of the path: ".../turns/t1/complete" gives "t1".
 */
const results = () =>
  engine.received
    .filter(({ path }) => path.endsWith("/complete"))
    .map(({ path, body }) => [path.split("/").at(-2), body]);

beforeAll(async () => {
  programs = await startTestEngine(() => undefined);
  await buildHarness(join(programs.folder, "dist"));
});
afterAll(() => programs.close());

beforeEach(async () => {
  turns = [];
  output = "";
  // An empty queue is how a test ends its harness.
  answer = ({ path }) => {
    // The missing relay leaves a turn without tools, and the empty 200 accepts its completion.
    if (!path.endsWith("/turns/next")) return path.endsWith("/relay") ? { status: 404 } : {};
    const turn = turns.shift();
    return turn ? { body: { turn } } : { status: 403 };
  };
  // Wrapped in a function so that an answer replaced later in a test is the one used.
  engine = await startTestEngine((asked) => answer(asked));
});
afterEach(() => {
  // SIGKILL cannot be handled, so a harness that a failed test left waiting ends too.
  harness?.kill("SIGKILL");
  engine.close();
});

/**
 * Resolves with the exit code, or with the signal's name when a signal ended the program. The
 * environment is built from scratch, with PATH alone taken over, so the settings of whoever runs
 * the tests do not reach the harness.
 */
function start(...args: string[]): Promise<number | string | null> {
  const child = spawn(process.execPath, [join(programs.folder, "dist/launch-agent.js"), ...args], {
    env: {
      PATH: process.env.PATH,
      HOME: engine.folder,
      TMPDIR: engine.folder,
      ...standInEnvironment(join(engine.folder, "claude")),
      NODE_EXTRA_CA_CERTS: engine.certificateFile,
      QOR_ENGINE_URL: engine.url,
      QOR_AGENT_ID: "porter",
      QOR_AGENT_IDENTITY_CREDENTIAL: CREDENTIAL,
    },
  });
  for (const stream of [child.stdout, child.stderr]) stream.on("data", (piece) => (output += piece));
  harness = child;
  return new Promise((resolve) => child.on("exit", (code, signal) => resolve(code ?? signal)));
}

describe("an agent that is hosted here", () => {
  it("answers its turns one after another, and each thread goes on where it left off", async () => {
    const where = { channel_id: "c1", parent_id: "m1" };
    // The first two share a channel and a parent and so form one thread; the third differs in its
    // parent. The last three have no channel and so no conversation.
    turns = [
      { id: "t1", prompt: "Hello", ...where },
      { id: "t2", prompt: "And again", ...where },
      { id: "t3", prompt: "Elsewhere", ...where, parent_id: "m2" },
      { id: "t4", prompt: "say I work in\nsay  /x/.qor-desktop/host/porter/workspace/a and that is all" },
      { id: "t5", prompt: "flood 300000" },
      { id: "t6", prompt: "say broken\ndie 3" },
    ];
    expect(await start("--host", "--sessions")).toBe(4);
    expect(results().slice(0, 4)).toEqual([
      ["t1", { content: "You wrote: Hello" }],
      ["t2", { content: "(1 earlier) You wrote: And again" }],
      ["t3", { content: "You wrote: Elsewhere" }],
      ["t4", { content: "I work in <workspace>/a and that is all" }],
    ]);
    // The flood is far above the limit, so exactly 15,500 characters stay, followed by the note on
    // a line of its own.
    expect(results()[4]?.[1]).toEqual({ content: expect.stringMatching(/^[\w. ]{15500}\n…\(truncated\)$/) });
    expect(results()[5]?.[1]).toEqual({ failed: "local Claude runtime exited 3: broken" });
    expect(engine.received.every(({ bearer }) => bearer === `Bearer ${CREDENTIAL}`)).toBe(true);
    const state = join(engine.folder, ".qor-desktop/host/porter");
    // Two threads are remembered: m1 with two turns and m2 with one. The turns without a channel
    // leave no entry.
    expect(JSON.parse(readFileSync(join(state, "sessions.json"), "utf8")).sessions).toMatchObject([
      { turns: 2 },
      { turns: 1 },
    ]);
    expect(output).toContain("engine refused this instance (terminated_or_revoked) — exiting");
    // Without sessions, nothing of the earlier ones stays.
    expect(await start("--host")).toBe(4);
    expect(existsSync(join(state, "sessions.json"))).toBe(false);
    expect(output).toContain("removed 2 leftover session transcript(s)");
  });

  it("starts a conversation anew that Claude Code has forgotten", async () => {
    turns = [{ id: "t1", prompt: "One", channel_id: "c" }];
    await start("--host", "--sessions");
    const projects = join(engine.folder, "claude/projects");
    // Only the transcripts go. The harness's own record stays, so the second start still tries to
    // resume.
    for (const project of readdirSync(projects)) rmSync(join(projects, project), { recursive: true });
    turns = [{ id: "t2", prompt: "Two", channel_id: "c" }];
    await start("--host", "--sessions");
    // The engine outlives both starts, so the second turn's result stands at index 1. Its text
    // lacks "(1 earlier)", which shows that the conversation began anew.
    expect(results()[1]).toEqual(["t2", { content: "You wrote: Two" }]);
    expect(output).toContain("resume found no session - starting a fresh one");
  });

  it("calls the workspace's tools with a ticket that nobody else sees", async () => {
    const ticket = "head.body.sign";
    // Kept before the replacement, which would otherwise call itself for every other path.
    const usual = answer;
    answer = (asked) => {
      const relay = {
        ticket,
        expires_at: new Date(Date.now() + 300_000).toISOString(),
        url: `${engine.url}/api/mcp-relay/t1`,
        server_alias: "desk",
        allowed_tools: ["mcp__desk__stock"],
      };
      if (asked.path.endsWith("/relay")) return { body: { relay } };
      if (!asked.path.startsWith("/api/mcp-relay/")) return usual(asked);
      return { body: { result: { content: [{ type: "text", text: `40 probes, says ${asked.bearer}` }] } } };
    };
    turns = [{ id: "t1", prompt: "call mcp__desk__stock {}\ncall mcp__desk__other {}\nrun ls" }];
    await start("--host");
    // The tool echoes the bearer it was called with, so the redacted word proves both that the
    // ticket reached the relay and that it was taken out of the result. The other two calls show
    // that a tool outside the grant and a built-in one are turned down.
    expect(results()).toEqual([
      ["t1", { content: "40 probes, says Bearer <redacted>I may not use mcp__desk__other. I may not use Bash." }],
    ]);
    expect(readdirSync(engine.folder).filter((name) => name.startsWith("qor-sp-"))).toEqual([]);
  });

  it("finishes its turn when it is interrupted", async () => {
    turns = [
      { id: "t1", prompt: "wait 1\nsay done" },
      { id: "t2", prompt: "never claimed" },
    ];
    const interrupted = start("--host");
    // Waiting for the claim makes sure that the interrupt arrives during a turn, after the handler
    // was set.
    await vi.waitFor(() => expect(output).toContain("t1 claimed"), 20_000);
    harness?.kill("SIGINT");
    // The flag is looked at before another claim, so the second turn stays in the queue and the
    // exit code is that of a normal stop.
    expect(await interrupted).toBe(0);
    expect(results()).toEqual([["t1", { content: "done" }]]);
  });

  // Elsewhere there is no quick way to see what runs.
  it.runIf(process.platform === "linux")(
    "leaves nothing running and nothing that was said when it is ended",
    async () => {
      turns = [{ id: "t3", prompt: `ignore signals\nleave a child\nhang`, channel_id: "c" }];
      const ended = start("--host", "--sessions");
      await vi.waitFor(() => expect(output).toContain("t3 claimed"), 20_000);
      const children = () => processesIn(engine.folder);
      await vi.waitFor(() => expect(children()).toHaveLength(2), 20_000);
      harness?.kill("SIGTERM");
      // The harness cleans up and then sends itself the same signal. Its handler was registered
      // for one call, so this time the signal ends it and its name is reported.
      expect(await ended).toBe("SIGTERM");
      await vi.waitFor(() => expect(children()).toEqual([]), 20_000);
      const isLeft = (name: string) => /qor-sp-|jsonl/.test(name);
      expect(readdirSync(engine.folder, { recursive: true, encoding: "utf8" }).filter(isLeft)).toEqual([]);
    },
  );
});

/** Those that work in one of the harness's own folders. */
const processesIn = (folder: string) =>
  readdirSync("/proc").filter((pid) => {
    // A process may end between the listing and the read, or belong to another user; both throw
    // and count as not ours.
    try {
      return (
        /^\d+$/.test(pid) &&
        readFileSync(`/proc/${pid}/environ`, "utf8").includes(`TMPDIR=${folder}`) &&
        Number(pid) !== harness?.pid
      );
    } catch {
      return false;
    }
  });

describe("one run of an agent", () => {
  it("keeps it present until the engine has no more use for it", async () => {
    // The run is accepted and the first heartbeat refused, so exactly two requests arrive before
    // exit code 4.
    answer = ({ path }) => (path.endsWith("/run") ? { body: { executionId: "e1" } } : { status: 403 });
    expect(await start("count", "the probes")).toBe(4);
    expect(engine.received.map(({ path, body }) => [path, body])).toEqual([
      ["/api/harness/agents/porter/run", { message: "count the probes" }],
      ["/api/harness/agents/porter/presence", {}],
    ]);
    expect(output).toContain("running as agent porter — execution e1; heartbeating presence");
  });

  it("tells why it was refused, without the credential", async () => {
    answer = () => ({ status: 422, body: { error: `not for ${CREDENTIAL}` } });
    expect(await start("hi")).toBe(3);
    expect(output).toContain('run refused (422): {"error":"not for [redacted]"}');
    // A blank message is a usage error, found before the engine is asked.
    expect(await start(" ")).toBe(2);
  });
});
