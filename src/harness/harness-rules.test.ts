/*
 * Holds the harness to its rules: what it needs to start, when its loops give up, which relay
 * grants it takes, which paths it hides, and what it remembers or sweeps away. Network and waiting
 * are played by plain functions, so the loops run without delay. The session tests work on real
 * files in a fresh folder each time, with a clock that they move by hand. The last test reads a
 * schema by a relative path, so the run has to start in the folder that holds `docs`.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, utimesSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import {
  agentKey,
  resetRequestFileFor,
  sessionsFileFor,
  sweepAgentSessions,
  transcriptPathFor,
} from "../shared/host-session-paths";
import { isRecord } from "../shared/is-record";
import { workedMs } from "../shared/worked-ms";
import { type HostedTurnResult, runHostLoop } from "./host-loop";
import { parseLaunchEnv } from "./launch-contract";
import { runHeartbeatLoop } from "./presence";
import { redactWorkspacePath } from "./redact-paths";
import { parseRelayGrant } from "./relay-grant";
import { SessionStore } from "./session-store";
import { sweepStaleSpDirs } from "./staged-prompt";

/**
 * The slash and the space in the id show that it is encoded into the path, and "/base" that the
 * engine's own path is kept.
 */
const context = { engineUrl: "https://engine.example/base", agentId: "a/b c", identityCredential: "secret-credential" };
const identity = { QOR_ENGINE_URL: "https://e.example", QOR_AGENT_ID: "a", QOR_AGENT_IDENTITY_CREDENTIAL: " c" };

it("knows itself from its environment, or does not start", () => {
  // URL and id lose the blanks around them, and the URL its closing slashes. The credential keeps
  // its leading blank, as it has to be sent exactly as given.
  expect(parseLaunchEnv({ ...identity, QOR_ENGINE_URL: " HTTPS://e.example/base// ", QOR_AGENT_ID: " a " })).toEqual({
    engineUrl: "HTTPS://e.example/base",
    agentId: "a",
    identityCredential: " c",
  });
  // Id and credential are missing here too, so the URL has to be checked before them.
  for (const url of ["http://e.example", "https://me@e.example", "https://me:x@e.example/", "https://", "", undefined])
    expect(() => parseLaunchEnv({ QOR_ENGINE_URL: url })).toThrow("must be an https:// URL with no userinfo");
  expect(() => parseLaunchEnv({ ...identity, QOR_AGENT_ID: " " })).toThrow("QOR_AGENT_ID is required");
  expect(() => parseLaunchEnv({ ...identity, QOR_AGENT_IDENTITY_CREDENTIAL: " " })).toThrow("fail-closed");
});

describe("what the engine answers", () => {
  /** Plays a list of statuses; 0 is a network failure. The last one stays. */
  function play(statuses: number[]) {
    const asked: string[] = [];
    const fetchImpl: typeof fetch = async (url) => {
      asked.push(String(url));
      // The request is already noted, so the first one reads index 0. Past the end the index stays
      // at the last entry: [409] answers 409 for ever.
      const status = statuses[Math.min(asked.length, statuses.length) - 1] ?? 0;
      if (status === 0) throw new TypeError("fetch failed");
      // A Response with status 204 may not have a body; the constructor throws if it gets one.
      return new Response(status === 204 ? null : "{}", { status });
    };
    const slept: number[] = [];
    // Notes the wait and returns at once, so that retries cost the test no time.
    const sleep = async (ms: number) => void slept.push(ms);
    const desk = { env: {}, log() {}, onSigint() {}, fetch: fetchImpl, sleep, now: Date.now };
    const runTurn = async (): Promise<HostedTurnResult> => ({ content: "" });
    return { asked, slept, desk: { ...desk, runTurn } };
  }

  // Four failures in a row are survived, the fifth ends the loop. The first row has two runs of
  // four with a 200 between them, which has to start the count again; the second has five after
  // its 200, so six requests in all. A refusal such as 403 or 409 ends it at once.
  it.each([
    [[200, 500, 0, 429, 500, 200, 500, 500, 0, 0, 403], { stopped: "refused", reason: "terminated_or_revoked" }, 11],
    [[200, 500, 500, 500, 500, 500], { stopped: "presence-lost" }, 6],
    [[409], { stopped: "refused", reason: "instance_conflict" }, 1],
    [[204, 401], { stopped: "refused", reason: "unauthorized" }, 2],
  ])("ends it after %j", async (statuses, end, count) => {
    // Both loops have to end alike, each with a list played from its start.
    for (const loop of [runHeartbeatLoop, runHostLoop]) {
      const { desk, asked, slept } = play(statuses);
      expect(await loop(context, desk, () => false)).toEqual(end);
      expect(asked).toHaveLength(count);
      expect(asked[0]).toMatch(/^https:\/\/engine\.example\/base\/api\/harness\/agents\/a%2Fb%20c\//);
      expect(Math.max(0, ...slept)).toBeLessThanOrEqual(250);
    }
  });

  it("does not keep it from stopping", async () => {
    const { desk, slept } = play([200]);
    // The engine goes on answering 200, so only the stop check, true after the third wait, can end
    // this.
    expect(await runHeartbeatLoop(context, desk, () => slept.length === 3)).toEqual({ stopped: "signal" });
  });
});

describe("a ticket for the workspace's tools", () => {
  const now = Date.parse("2026-05-04T10:00:00Z");
  // The endpoint lies at the engine's origin, without the "/base" of its URL, and carries the
  // turn's id "t/1" encoded. The tool named twice has to come out once, and the 100 turns are cut
  // to 16.
  const relay = {
    ticket: "a.b-1.c_2",
    expires_at: "2026-05-04T10:05:00Z",
    url: "https://engine.example/api/mcp-relay/t%2F1",
    server_alias: "desk",
    allowed_tools: ["mcp__desk__a", "mcp__desk__a", "mcp__desk__b.c"],
    max_turns: 100,
  };
  const read = (change: object) => parseRelayGrant({ relay: { ...relay, ...change } }, context, "t/1", now);

  it("is good for this turn and this engine", () => {
    expect(read({})).toMatchObject({
      kind: "granted",
      grant: { allowedTools: ["mcp__desk__a", "mcp__desk__b.c"], maxTurns: 16 },
    });
    // A limit that is no positive whole number does not spoil the grant; 8 takes its place.
    for (const max_turns of [0, 2.5, "3", undefined])
      expect(read({ max_turns })).toMatchObject({ grant: { maxTurns: 8 } });
  });

  // Each row spoils one field of a good grant. The long ticket has 4 + 4,093 = 4,097 characters.
  // Ten seconds before its end a ticket already counts as expired, and a single foreign tool
  // refuses the whole list.
  it.each([
    [{ ticket: "a.b" }, "the relay grant was malformed"],
    [{ ticket: `a.b.${"c".repeat(4_093)}` }, "the relay grant was malformed"],
    [{ expires_at: "soon" }, "the relay grant was malformed"],
    [{ expires_at: "2026-05-04T10:00:10Z" }, "the relay ticket had already expired"],
    [{ url: "https://evil.example/api/mcp-relay/t%2F1" }, "the relay endpoint did not match the engine"],
    [{ url: "https://engine.example/base/api/mcp-relay/t%2F1" }, "the relay endpoint did not match the engine"],
    [{ url: "https://engine.example/api/mcp-relay/t2" }, "the relay endpoint did not match the engine"],
    [{ server_alias: "a b" }, "the relay grant was malformed"],
    [{ allowed_tools: [] }, "the relay grant listed no usable tools"],
    [{ allowed_tools: ["mcp__other__a"] }, "the relay grant listed no usable tools"],
    [{ allowed_tools: ["mcp__desk__a", "Bash"] }, "the relay grant listed no usable tools"],
    [{ allowed_tools: Array.from({ length: 129 }, (_, at) => `mcp__desk__${at}`) }, "no usable tools"],
  ])("is not taken with %j", (change, reason) => {
    expect(read(change)).toEqual({ kind: "degraded", note: expect.stringContaining(reason) });
  });
});

// Folders match in any case and with either slash, even a doubled one. The second and third rows
// are hidden though the given folder is another, and a folder of "/" hides nothing. The long rows
// catch a pattern whose time grows much faster than its text.
it.each([
  ["see C:/USERS/ada\\\\work now", "C:\\Users\\Ada\\work\\", "see <workspace> now"],
  ["in /tmp/x/qor-host-aB3dE6/notes", "/srv/x", "in <workspace>/notes"],
  ['"~/.qor-desktop/host/h-12/workspace"', "/srv/x", '"<workspace>"'],
  ["/other/place", "/", "/other/place"],
  ["a/".repeat(40_000), "/srv/x", "a/".repeat(40_000)],
  ["/".repeat(40_000), "/srv/x", "/".repeat(40_000)],
])("hides this computer's folders within a second (%#)", (text, folder, redacted) => {
  const start = workedMs();
  expect(redactWorkspacePath(text, folder)).toBe(redacted);
  expect(workedMs() - start).toBeLessThan(1000);
});

describe("what is remembered", () => {
  let folder: string;
  let now: number;
  // A second store over the same folder knows only what the first one wrote to disk.
  const make = () =>
    new SessionStore({
      stateDir: join(folder, "state"),
      workspaceDir: join(folder, "state/workspace"),
      claudeConfigDir: join(folder, "claude"),
      log() {},
      now: () => now,
    });
  beforeEach(() => {
    folder = mkdtempSync(join(tmpdir(), "harness-rules-"));
    now = 1_000_000;
  });
  afterEach(() => rmSync(folder, { recursive: true }));

  const turn = (channelId: string | null, parentId: string | null = null) => ({ channelId, parentId });
  function take(store: SessionStore, channelId: string, prompt = "p") {
    const plan = store.begin(turn(channelId), prompt);
    if (!plan) throw new Error("no plan");
    store.finish(plan, "ok");
    return plan;
  }

  it("is one session a conversation, as long as nothing about it changes", () => {
    const store = make();
    expect(store.begin(turn(null), "p")).toBeNull();
    const first = take(store, "c");
    expect(take(make(), "c")).toMatchObject({ mode: "resume", sessionId: first.sessionId });
    // This turn stays open, so its conversation gives no second plan, while a thread in the same
    // channel has a session of its own.
    const busy = store.begin(turn("c"), "p");
    expect(store.begin(turn("c"), "p")).toBeNull();
    expect(store.begin(turn("c", "thread"), "p")).toMatchObject({ mode: "new" });
    // A session whose turn timed out is not resumed.
    if (busy) store.finish(busy, "timeout");
    expect(take(store, "c")).toMatchObject({ mode: "new" });
    expect(take(store, "c", "another prompt")).toMatchObject({ mode: "new" });
    // The new session above was turn 1; these 39 make 40, and the next one has to start afresh.
    for (let count = 1; count < 40; count++) expect(take(store, "c", "another prompt").mode).toBe("resume");
    expect(take(store, "c", "another prompt").mode).toBe("new");
    // One millisecond more than an hour of rest ends a session too.
    now += 60 * 60_000 + 1;
    expect(take(store, "c", "another prompt").mode).toBe("new");
  });

  it("is at most 24 conversations, and none after a reset", () => {
    const store = make();
    for (let at = 0; at < 25; at++) {
      // Each conversation gets a later time, so c0 is the one to go when the 25th comes.
      now += 1;
      take(store, `c${at}`);
    }
    expect(store.size()).toBe(24);
    expect(take(store, "c1").mode).toBe("resume");
    // The reset arrives while this turn is open. Finishing it afterwards must not bring its
    // session back.
    const during = store.begin(turn("c1"), "p");
    writeFileSync(resetRequestFileFor(join(folder, "state")), "{}");
    store.evictIdle();
    if (during) store.finish(during, "ok");
    expect(store.size()).toBe(0);
  });

  it("is swept by its own names alone", () => {
    const stateDir = join(folder, "state");
    expect(sweepAgentSessions(stateDir, join(folder, "claude"))).toBe(0);
    const { sessionId } = take(make(), "c");
    const transcript = transcriptPathFor(join(folder, "claude"), join(stateDir, "workspace"), sessionId);
    mkdirSync(join(transcript, ".."), { recursive: true });
    writeFileSync(transcript, "");
    writeFileSync(join(folder, "kept.jsonl"), "");
    const file: unknown = JSON.parse(readFileSync(sessionsFileFor(stateDir), "utf8"));
    const listed = isRecord(file) && Array.isArray(file.sessions) ? file.sessions : [];
    // A name that climbs out of the folder, one in capitals and an entry that is no record: none
    // may lead to a removal, so the count below stays at 1.
    const strange = [{ sessionId: "../../../kept" }, { sessionId: sessionId.toUpperCase() }, null];
    writeFileSync(sessionsFileFor(stateDir), JSON.stringify({ sessions: [...listed, ...strange] }));
    expect(sweepAgentSessions(stateDir, join(folder, "claude"))).toBe(1);
    expect(readFileSync(join(folder, "kept.jsonl"), "utf8")).toBe("");
    expect(() => readFileSync(transcript)).toThrow();
    // Ids that could leave the folder, are too long or are empty become a hash of fixed length.
    for (const id of ["../../evil", "a".repeat(65), ""]) expect(agentKey(id)).toMatch(/^h-[0-9a-f]{32}$/);
  });

  it("leaves no prompt of a killed program for longer than an hour", () => {
    const minutes = (count: number) => new Date(Date.now() - count * 60_000);
    for (const [name, age] of [
      ["qor-sp-old", 61],
      ["qor-sp-new", 59],
      ["other", 99],
    ] as const) {
      mkdirSync(join(folder, name));
      utimesSync(join(folder, name), minutes(age), minutes(age));
    }
    // The link has the right prefix but is no folder. It must not be counted, even by the last
    // sweep, for which everything is old enough.
    symlinkSync(join(folder, "other"), join(folder, "qor-sp-link"));
    const own = process.getuid?.() ?? 0;
    // Makes the folders look like another user's. It has to be undone before the next sweeps,
    // which would otherwise find nothing of their own.
    const whoAsks = vi.spyOn(process, "getuid").mockReturnValue(own + 1);
    expect(sweepStaleSpDirs(folder), "of another user").toBe(0);
    whoAsks.mockRestore();
    expect(sweepStaleSpDirs(folder, undefined, Date.now())).toBe(1);
    // With an age limit of 0 the 59-minute folder goes as well; "other" stays, as it lacks the
    // prefix.
    expect(sweepStaleSpDirs(folder, 0, Date.now() + 1)).toBe(1);
  });
});

it("can be written down without a secret", () => {
  const schema: unknown = JSON.parse(readFileSync("docs/contracts/cockpit-agent-launch-v1.schema.json", "utf8"));
  const names: string[] = [];
  // Gathers property names at every depth, through arrays as well, so that a nested secret is
  // found too.
  const visit = (value: unknown) => {
    if (Array.isArray(value)) value.forEach(visit);
    if (!isRecord(value)) return;
    if (isRecord(value.properties)) names.push(...Object.keys(value.properties));
    Object.values(value).forEach(visit);
  };
  visit(schema);
  // Without this, a walk that found no names at all would pass the check below.
  expect(names).toContain("lifecycle");
  expect(names.filter((name) => name !== "publicKey" && /credential|token|password|secret|key/i.test(name))).toEqual(
    [],
  );
});
