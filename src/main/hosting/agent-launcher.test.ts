import { type ChildProcess, spawn } from "node:child_process";
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { hostStateDir, sessionsFileFor } from "../../shared/host-session-paths";
import { spawnSanitized } from "../egress/egress";
import { findSecretLeak } from "../egress/egress-guard";
import { createAgentLauncher, type LauncherDesk } from "./agent-launcher";
import { requestReset, sessionSummary, sweepSessions } from "./host-sessions";
import {
  createRegistry,
  isSameProcess,
  makeProbe,
  type Probe,
  parseProbeOutput,
  reapOrphans,
} from "./launcher-orphans";

/** Real child processes; the program that they run only writes down what it was given. */
let folder: string;
let desk: LauncherDesk;
let minted: string[];
let answers: { [token: string]: { status: number; body?: string } };
let tokens: { admin: string | null; user: string | null };
const left: ChildProcess[] = [];

const CREDENTIAL = "credential-of-a-launch";
const jwt = (role: string) => `x.${Buffer.from(JSON.stringify({ role })).toString("base64url")}.${role}`;
const given = () => {
  try {
    return JSON.parse(readFileSync(join(folder, "given.json"), "utf8"));
  } catch {
    return null;
  }
};

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "launcher-"));
  const program = join(folder, "program.mjs");
  const note = `{ args: process.argv.slice(2), env: process.env }`;
  writeFileSync(
    program,
    `import { writeFileSync } from "node:fs"; writeFileSync(${JSON.stringify(join(folder, "given.json"))}, JSON.stringify(${note})); setInterval(() => {}, 60000);`,
  );
  minted = [];
  tokens = { admin: "admin-token", user: null };
  answers = { "admin-token": { status: 201, body: JSON.stringify({ credential: CREDENTIAL }) } };
  desk = {
    apiBase: "https://engine.example",
    async netFetch(url, options) {
      const token = new Headers(options?.headers).get("authorization")?.replace("Bearer ", "") ?? "";
      if (String(url).endsWith("/launch-credential")) minted.push(token);
      const { status, body } = answers[token] ?? { status: 401 };
      return new Response(body, { status });
    },
    getToken: async () => tokens.admin,
    clearToken: async () => undefined,
    getUserToken: () => tokens.user,
    execPath: process.execPath,
    bundlePath: program,
    spawn(...args) {
      const child = spawnSanitized(...args);
      left.push(child);
      return child;
    },
    registry: createRegistry(join(folder, "launcher-children.json")),
    probe: async () => null,
    killPid: (pid) => void process.kill(pid),
    reapEnabled: true,
    bootTime: Date.now() - 1_000,
    sweepSessions() {},
  };
});
afterEach(() => {
  for (const child of left.splice(0)) child.kill("SIGKILL");
  rmSync(folder, { recursive: true, force: true });
});

describe("a launch", () => {
  it("gives the program its identity, and nobody else the credential", async () => {
    process.env.QOR_ADMIN_TOKEN = "not-for-children";
    const launcher = createAgentLauncher(desk);
    const answer = await launcher.launchAgentHere("porter", "--host", { persistSessions: true });
    delete process.env.QOR_ADMIN_TOKEN;
    expect(answer).toEqual({ ok: true, pid: expect.any(Number) });
    const { args, env } = await vi.waitFor(() => given() ?? Promise.reject(new Error("not started")), 20_000);
    expect(args).toEqual(["--host", "--sessions"]);
    expect(env).toMatchObject({
      QOR_AGENT_IDENTITY_CREDENTIAL: CREDENTIAL,
      QOR_ENGINE_URL: "https://engine.example",
      QOR_AGENT_ID: "porter",
    });
    expect(env.QOR_ADMIN_TOKEN).toBeUndefined();
    expect(findSecretLeak(`x ${CREDENTIAL}`)).toEqual({ label: expect.stringMatching(/^launch-credential/) });
    expect(desk.registry.list()).toMatchObject([{ agentId: "porter", ownerPid: process.pid }]);

    expect(launcher.localLaunchStatus("porter")).toMatchObject({ running: true, exitCode: null });
    expect(launcher.stopLocalLaunch("porter")).toEqual({ ok: true, stopped: true });
    await vi.waitFor(() => expect(launcher.localLaunchStatus("porter").running).toBe(false), 20_000);
    expect(desk.registry.list()).toEqual([]);
    expect(await launcher.launchAgentHere("porter", "count", { persistSessions: true })).toMatchObject({ ok: true });
    expect(launcher.stopAllLocalLaunches()).toEqual({ stopped: 1 });
    expect(desk.registry.list()).toEqual([]);
  });

  it("is one at a time for an agent, also when two are asked for at once", async () => {
    const launcher = createAgentLauncher(desk);
    const both = await Promise.all([launcher.launchAgentHere("a", "go"), launcher.launchAgentHere("a", "go")]);
    const busy = { ok: false, error: "an instance launched from this desktop is still running" };
    expect(both).toEqual([{ ok: true, pid: expect.any(Number) }, busy]);
    expect(await launcher.launchAgentHere("a", "go")).toEqual(busy);
    expect(minted).toHaveLength(1);
  });

  it.each<[string, Partial<typeof tokens>, typeof answers, string[], string | null]>([
    ["nobody is signed in", { admin: null }, {}, [], "launch-credential mint refused (no admin session)"],
    [
      "the session has expired, and the user is an administrator",
      { user: jwt("admin") },
      { [jwt("admin")]: { status: 201, body: `{"credential":"${CREDENTIAL}"}` } },
      ["admin-token", jwt("admin")],
      null,
    ],
    ["and the user is none", { user: jwt("member") }, {}, ["admin-token"], "launch-credential mint refused (HTTP 401)"],
    [
      "the engine refuses",
      { user: jwt("admin") },
      { "admin-token": { status: 403 } },
      ["admin-token"],
      "launch-credential mint refused (HTTP 403)",
    ],
    [
      "the answer holds nothing",
      {},
      { "admin-token": { status: 201, body: "{}" } },
      ["admin-token"],
      "launch-credential mint returned no credential",
    ],
  ])("asks for a credential when %s", async (_when, who, said, asked, error) => {
    Object.assign(tokens, who);
    answers = said;
    const answer = await createAgentLauncher(desk).launchAgentHere("a", "go");
    expect(minted).toEqual(asked);
    expect(answer).toEqual(error ? { ok: false, error } : { ok: true, pid: expect.any(Number) });
  });

  it("is refused without a program, and can be tried again when the program does not start", async () => {
    const missing = createAgentLauncher({ ...desk, bundlePath: join(folder, "none") });
    expect(await missing.launchAgentHere("a", "go")).toMatchObject({
      error: expect.stringMatching(/^harness bundle missing/),
    });
    expect(minted).toEqual([]);
    const launcher = createAgentLauncher({ ...desk, execPath: join(folder, "no-node") });
    expect(await launcher.launchAgentHere("a", "go")).toEqual({ ok: true, pid: null });
    await vi.waitFor(() => expect(launcher.localLaunchStatus("a")).toEqual({ running: false }));
  });
});

describe("what a crashed desktop has left", () => {
  const record = { agentId: "a", execPath: "C:\\T.exe", startedAt: 1_000_000 };
  const reap = (probes: { [pid: number]: { path: string; startTime: number } | Error }, bootTime = Infinity) => {
    const killed: number[] = [];
    const probe: Probe = async (pid) => {
      const found = probes[pid];
      if (found instanceof Error) throw found;
      return found ?? null;
    };
    const kill = (pid: number) => void killed.push(pid);
    return reapOrphans({ registry: desk.registry, probe, kill, log() {}, bootTime }).then((result) => ({
      result,
      killed,
    }));
  };

  it("is ended only where it is proven to be what it was", async () => {
    for (const pid of [1, 2, 3, 4]) desk.registry.add({ ...record, pid });
    const { result, killed } = await reap({
      1: { path: "c:\\t.EXE", startTime: 1_000_500 },
      2: { path: "C:\\other.exe", startTime: 1_000_500 },
      4: new Error("no answer"),
    });
    expect(killed).toEqual([1]);
    expect(result).toEqual({ checked: 4, killed: [1], kept: [] });
    expect(desk.registry.list()).toEqual([]);
    expect(isSameProcess(record, { path: record.execPath, startTime: 1_010_000 })).toBe(true);
    expect(isSameProcess(record, { path: record.execPath, startTime: 1_010_001 })).toBe(false);
  });

  it("is left alone while its desktop runs, and when it is younger than this one", async () => {
    const same = { path: record.execPath, startTime: 1_000_000 };
    desk.registry.add({ ...record, pid: 7, ownerPid: 6, ownerStartedAt: 900_000 });
    expect((await reap({ 6: { ...same, startTime: 900_200 }, 7: same })).result).toMatchObject({
      kept: [7],
      killed: [],
    });
    expect((await reap({ 6: same, 7: same }, 999_999)).killed).toEqual([]);
    expect(desk.registry.list()).toEqual([]);
    writeFileSync(join(folder, "launcher-children.json"), "{not json");
    expect(desk.registry.list()).toEqual([]);
  });

  it.runIf(process.platform === "linux")("is found again by what the system tells", async () => {
    const child = spawn(process.execPath, ["-e", "setInterval(() => {}, 60000)"]);
    const startedAt = Date.now();
    left.push(child);
    const { pid = 0 } = child;
    const probed = await makeProbe(spawnSanitized)(pid);
    expect(isSameProcess({ execPath: process.execPath, startedAt }, probed)).toBe(true);
    desk.registry.add({ agentId: "a", pid, execPath: process.execPath, startedAt });
    const ended = new Promise((resolve) => child.on("exit", resolve));
    const launcher = createAgentLauncher({ ...desk, probe: makeProbe(spawnSanitized), bootTime: Date.now() + 60_000 });
    await launcher.launchAgentHere("b", "go");
    await ended;
  });

  it("is read from what Windows prints", () => {
    const at = Date.parse("2026-09-24T10:00:00.123Z");
    expect(parseProbeOutput("C:\\T.exe\r\n2026-09-24T10:00:00.1234567Z\r\n")).toEqual({
      path: "C:\\T.exe",
      startTime: at,
    });
    for (const text of ["", "C:\\T.exe", "C:\\T.exe\nyesterday"]) expect(parseProbeOutput(text)).toBeNull();
  });
});

it("tells of an agent's conversations no more than counts and times", () => {
  const id = "../../evil";
  const state = hostStateDir(folder, id);
  expect(state.startsWith(join(folder, ".qor-desktop/host/h-"))).toBe(true);
  expect(sessionSummary(id, folder)).toEqual({ sessions: 0, turns: 0, lastUsedAt: null, idleMs: null });
  mkdirSync(state, { recursive: true });
  const sessionId = crypto.randomUUID();
  const sessions = [{ sessionId, key: "k", turns: 3, lastUsedAt: 4_000 }, { turns: "1", lastUsedAt: 6_000 }, null];
  writeFileSync(sessionsFileFor(state), JSON.stringify({ sessions }));
  expect(sessionSummary(id, folder, 10_000)).toEqual({ sessions: 2, turns: 4, lastUsedAt: 6_000, idleMs: 4_000 });
  expect(requestReset(id, folder, 42)).toEqual({ ok: true });
  expect(readFileSync(join(state, "reset-request.json"), "utf8")).toBe('{"all":true,"at":42}');
  expect(sweepSessions(id, folder, {})).toEqual({ ok: true, swept: 1 });
});
