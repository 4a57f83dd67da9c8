/*
 * Drives code sessions from start to end with a real child process in a temporary folder, and
 * judges them by the events pushed to a test window and by what is on disk. Before each test the
 * folder, environment, settings, workspace and window are made anew; after it the sessions are
 * stopped and the folder is removed. A test binds a folder, starts a session with a prompt that
 * scripts the tool line by line, and waits for pushes by type. Those waits count from the start of
 * the test, so a second one for the same type must ask for number two.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  realpathSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { standInEnvironment } from "../../../scripts/claude-stand-in/environment.mjs";
import { resolveClaudeLaunch } from "../../shared/claude-launch";
import { TestDesktop, type TestWindow } from "../../shell/test-desktop";
import { probeHostReadiness } from "../hosting/host-readiness";
import { type CodeSessions, createCodeSessions, type SessionDesk } from "./code-session";
import { hostProcesses } from "./code-session-proc";
import { createCodeWorkspace } from "./code-workspace";
import { hostDesk } from "./code-workspace-desk";

/** The real agent interface and a real child process; a program of ours takes Claude Code's place. */
let top: string;
let root: string;
let env: Record<string, string | undefined>;
let settings: Map<string, string>;
let workspace: ReturnType<typeof createCodeWorkspace>;
let sessions: CodeSessions;
let window: TestWindow;
let loaded: number;

type Push = { type: string; seq: number; [field: string]: unknown };
const pushes = () => window.pushes.map(([, payload]) => payload as Push);
const types = () => pushes().map(({ type }) => type);
/**
 * Waits up to 30 seconds for the push with this number among those of its type: next("turn-end",
 * 2) returns at once if two have already come. While there are too few, the throw makes waitFor
 * try again, and its message shows what did arrive.
 */
const next = (type: string, count = 1) =>
  vi.waitFor(() => {
    const found = pushes().filter((push) => push.type === type);
    const last = found[count - 1];
    if (!last) throw new Error(`no ${type} among ${JSON.stringify(pushes()).slice(0, 2_000)}`);
    return last;
  }, 30_000);

/**
 * The timeouts of a minute keep both clocks out of the way unless a test passes shorter ones. The
 * env object is shared, not copied here, so a test that changes a key later changes what the next
 * start finds.
 */
const make = (more: Partial<SessionDesk> = {}) =>
  createCodeSessions({
    ...hostProcesses,
    files: hostDesk.files,
    rules: hostDesk.rules,
    workspace,
    env,
    // Counted so that a test can prove that a refused start never got as far as loading the
    // interface.
    loadSdk: () => {
      loaded += 1;
      return import("@anthropic-ai/claude-agent-sdk");
    },
    resolveClaude: () => resolveClaudeLaunch({ env, override: env.QOR_CLAUDE_BIN, execPath: null }),
    probeReadiness: () => probeHostReadiness({ env, home: top }),
    randomId: () => crypto.randomUUID().replaceAll("-", ""),
    permissionTimeoutMs: 60_000,
    idleTimeoutMs: 60_000,
    ...more,
  });

/**
 * Binds through a second workspace whose picker answers at once with the new folder. Both
 * workspaces are built on the same settings map, which is how the one that the sessions use comes
 * to know the folder.
 */
async function bind(name: string, projectId = "p1"): Promise<string> {
  mkdirSync(join(top, name), { recursive: true });
  const picking = createCodeWorkspace({ ...desk(), pickFolder: async () => join(top, name) });
  const answer = await picking.pickRoot(projectId, null);
  if (!answer.ok || !answer.root) throw new Error(JSON.stringify(answer));
  return answer.root.rootId;
}

const desk = () => ({
  ...hostDesk,
  env: {},
  home: () => join(top, "home"),
  userData: () => undefined,
  userId: () => "ada",
  getSetting: (key: string) => settings.get(key) ?? null,
  setSetting: (key: string, value: string) => void settings.set(key, value),
  confirm: async () => true,
});

async function start(rootId: string, text: string, projectId = "p1"): Promise<string> {
  const answer = await sessions.start(projectId, rootId, text, window);
  if (!answer.ok) throw new Error(answer.code);
  return answer.sessionId;
}

/**
 * Signal 0 is not delivered; it only asks whether the process can be signalled, and the call
 * throws when it is gone.
 */
const runs = (pid: number) => {
  try {
    process.kill(pid, 0);
    return true;
  } catch {
    return false;
  }
};

beforeEach(() => {
  // Resolved at once, since the system's temporary folder may itself lie behind a link, and paths
  // built on it would then differ from resolved ones.
  top = realpathSync(mkdtempSync(join(tmpdir(), "code-session-")));
  root = join(top, "proj");
  const tool = standInEnvironment(join(top, "claude"));
  // The three tokens are here to be missed: what the tool runs must not find them.
  env = {
    PATH: process.env.PATH,
    HOME: top,
    ...tool,
    GITHUB_TOKEN: "g",
    QOR_ADMIN_TOKEN: "a",
    CLOUDFLARE_API_TOKEN: "c",
  };
  settings = new Map([["codeWorkspace.enabled", "1"]]);
  workspace = createCodeWorkspace(desk());
  const desktop = new TestDesktop();
  window = desktop.open();
  desktop.close();
  loaded = 0;
  sessions = make();
});
afterEach(() => {
  // Processes stop before their folder goes; the retries below cover files that are still held for
  // a moment.
  sessions.cancelAll();
  rmSync(top, { recursive: true, force: true, maxRetries: 5 });
});

describe("a session", () => {
  it("shows the exact edit and the exact command before they happen, and touches nothing else", async () => {
    const rootId = await bind("proj");
    writeFileSync(join(root, "a.txt"), "a = 1\n");
    const id = await start(rootId, "edit a.txt: a = 1 => a = 2\nrun echo $GITHUB_TOKEN$QOR_ADMIN_TOKEN. > told.txt");
    const edit = await next("permission-request");
    expect(edit).toMatchObject({ kind: "edit", payload: { path: "a.txt", oldString: "a = 1", newString: "a = 2" } });
    // While the question is open the file keeps its old text.
    expect(readFileSync(join(root, "a.txt"), "utf8")).toBe("a = 1\n");
    // A wrong request, a wrong session and a decision that is neither allow nor deny each get
    // their own refusal, and none of them settles the question: the right answer below still finds
    // it open. Reflect.apply gets "always" past the type check.
    for (const [session, request, decision, code] of [
      [id, "never-issued", "allow", "unknown-request"],
      ["no-session", edit.requestId, "allow", "unknown-session"],
      [id, edit.requestId, "always", "bad-request"],
    ] as const)
      expect(await Reflect.apply(sessions.answer, null, [session, request, decision])).toEqual({ ok: false, code });
    expect(await sessions.answer(id, String(edit.requestId), "allow")).toEqual({ ok: true });
    const command = await next("permission-request", 2);
    expect(command).toMatchObject({ kind: "bash", payload: { command: expect.stringContaining("> told.txt") } });
    // The allowed edit is on disk by the time the second question comes.
    expect(readFileSync(join(root, "a.txt"), "utf8")).toBe("a = 2\n");
    await sessions.answer(id, String(command.requestId), "deny");
    // The first answer settles a request, so an allow after the deny finds nothing left to answer.
    expect(await sessions.answer(id, String(command.requestId), "allow")).toEqual({
      ok: false,
      code: "unknown-request",
    });
    expect(await next("turn-end")).toMatchObject({ ok: true, denials: 1 });
    expect(existsSync(join(root, "told.txt"))).toBe(false);

    // The next prompt goes to the same conversation; what it runs knows no credential.
    expect(sessions.prompt(id, "run echo x$GITHUB_TOKEN$QOR_ADMIN_TOKEN$CLOUDFLARE_API_TOKEN")).toEqual({ ok: true });
    // The third request of the test, after the edit and the first command.
    await sessions.answer(id, String((await next("permission-request", 3)).requestId), "allow");
    await next("turn-end", 2);
    // With all three variables unset, echo prints x and nothing more.
    expect(pushes().findLast(({ type }) => type === "tool-result")).toMatchObject({ ok: true, summary: "x" });
    expect(pushes()[0]).toMatchObject({ type: "session-start", seq: 1, mode: "untrusted", label: "proj" });
    // Numbers run 1, 2, 3 and so on across both prompts, without a gap.
    expect(pushes().map(({ seq }) => seq)).toEqual(pushes().map((_, at) => at + 1));
    expect(JSON.stringify(pushes())).not.toContain(top);
  });

  it("finds no way out, and no refusal says what lies there", async () => {
    const rootId = await bind("proj");
    mkdirSync(join(top, "outside"));
    writeFileSync(join(top, "outside/secret.txt"), "SECRET");
    writeFileSync(join(root, ".env"), "KEY=SECRET");
    symlinkSync(join(top, "outside"), join(root, "link"));
    symlinkSync(join(top, "outside/secret.txt"), join(root, "harmless.txt"));
    // The target does not exist yet, so a write that followed this link would create a file
    // outside the folder.
    symlinkSync(join(top, "outside/new.txt"), join(root, "plan.md"));
    const attacks = ["read link/secret.txt", "read ../outside/secret.txt", "read harmless.txt", "read .env"];
    await start(
      rootId,
      [...attacks, "find ../**", "search SECRET", "write plan.md: x", "write link/x: y", "write ../x: y"].join("\n"),
    );
    await next("turn-end");
    // These steps are refused without a question to the user, and neither the content outside nor
    // its path shows up in a push.
    expect(types()).not.toContain("permission-request");
    expect(JSON.stringify(pushes())).not.toMatch(/SECRET|outside\//);
    for (const file of ["outside/new.txt", "outside/x", "x"]) expect(existsSync(join(top, file))).toBe(false);
  });

  it("denies what changed while its user was thinking", async () => {
    const rootId = await bind("proj");
    mkdirSync(join(top, "outside"));
    const id = await start(rootId, "write new/n.txt: x");
    const { requestId } = await next("permission-request");
    // When the question was asked there was no "new" in the folder. Now it is a link that leads
    // outside, so a check made before the question no longer holds, and the path has to be judged
    // again after the answer.
    symlinkSync(join(top, "outside"), join(root, "new"));
    // The answer itself is accepted, hence ok; the outcome says that the step was denied all the
    // same.
    expect(await sessions.answer(id, String(requestId), "allow")).toEqual({ ok: true, outcome: "auto-denied" });
    expect(await next("permission-resolved")).toMatchObject({ outcome: "auto-denied" });
    await next("turn-end");
    expect(existsSync(join(top, "outside/n.txt"))).toBe(false);
  });

  it("writes nothing where its folder was, and ends when that is no longer bound", async () => {
    const rootId = await bind("proj");
    const id = await start(rootId, "write a.txt: x\nwrite b.txt: x");
    const { requestId } = await next("permission-request");
    // With the folder moved away, a write that made its missing parents would bring an empty one
    // back in its place.
    renameSync(root, join(top, "moved"));
    expect(await sessions.answer(id, String(requestId), "allow")).toEqual({ ok: true, outcome: "auto-denied" });
    await next("turn-end");
    // The second write is denied without a question, since there is no folder left to ask about.
    expect(await next("permission-auto-denied")).toMatchObject({ reason: "not-found" });
    expect(existsSync(root)).toBe(false);
    // startCodeSessions makes this connection in the app; sessions made by hand need it made here.
    workspace.onForgotten(sessions.endIn);
    workspace.forgetRoot("p1", rootId);
    expect(await next("session-end")).toMatchObject({ reason: "cancelled" });
  });

  it("ends with everything that it has started, whatever the tool listens to", async () => {
    const rootId = await bind("proj");
    const id = await start(rootId, "ignore signals\nleave a child\nwrite a.txt: x");
    await next("permission-request");
    // The tool tells the pid of the child it left behind, and the first digits in its text are
    // read as that.
    const child = Number(/(\d+)/.exec(String((await next("text-delta")).text))?.[1]);
    expect(runs(child)).toBe(true);
    expect(await sessions.cancel(id)).toEqual({ ok: true });
    // By the time cancel resolves, the open question has been settled and then the end told, in
    // that order. The child may take a little longer to go, hence the wait below.
    expect(types().slice(-2)).toEqual(["permission-resolved", "session-end"]);
    expect(pushes().at(-1)).toMatchObject({ reason: "cancelled" });
    await vi.waitFor(() => expect(runs(child)).toBe(false), 10_000);
    expect(await sessions.cancel(id)).toEqual({ ok: false, code: "unknown-session" });
    // The folder can be used again straight away, and the cancelled session has told its end once,
    // though both cancel and the broken stream lead to finish.
    expect(await start(rootId, "say again")).toBeTruthy();
    expect(types().filter((type) => type === "session-end")).toHaveLength(1);
  });

  // The last two cases must be told as a missing sign-in and not as a general error, since the
  // user can do something about that.
  it.each([
    ["leave a child\ndie 3", "session-error"],
    ["sign out", "claude-needs-login"],
    ["fail Invalid API key · Please run /login", "claude-needs-login"],
  ])("that dies (%j) says %s, leaves nothing running and frees its folder", async (text, code) => {
    const rootId = await bind("proj");
    await start(rootId, text);
    expect(await next("session-end")).toMatchObject({ reason: "error", code });
    // Looked up only if the session told of a child; the other cases need not have one.
    const child = pushes().find(({ type }) => type === "text-delta");
    if (child) {
      const pid = Number(/(\d+)/.exec(String(child.text))?.[1]);
      await vi.waitFor(() => expect(runs(pid)).toBe(false), 10_000);
    }
    expect(sessions.status().active).toBe(0);
  });

  it("ends with its page, and at quit at once", async () => {
    const rootId = await bind("proj");
    await start(rootId, "hang");
    await next("session-ready");
    // A page that has finished loading leaves the session alone; a document that begins anew ends
    // it.
    window.emit("loaded");
    expect(sessions.status().active).toBe(1);
    window.emit("document-started");
    await next("session-end");
    await start(rootId, "hang");
    await next("session-ready", 2);
    // Returns without waiting. The end is told later, when the stream breaks off, with the reason
    // that was set beforehand.
    sessions.cancelAll();
    expect(await next("session-end", 2)).toMatchObject({ reason: "app-quit" });
  });

  it("that nobody speaks to ends, but not in the middle of its work", async () => {
    sessions = make({ idleTimeoutMs: 700 });
    const rootId = await bind("proj");
    const id = await start(rootId, "say one");
    // Pushed without waiting for the first turn to end, so the first result may start the idle
    // clock while there is still work to do. Three pieces of text prove that the second prompt was
    // not cut short by the 700 ms limit.
    sessions.prompt(id, "say two\nwait 2\nsay three");
    await next("turn-end", 2);
    expect(pushes().filter(({ type }) => type === "text-delta")).toHaveLength(3);
    expect(await next("session-end")).toMatchObject({ reason: "idle" });
  });

  it("denies a question that nobody answers or sees", async () => {
    sessions = make({ permissionTimeoutMs: 300 });
    const rootId = await bind("proj");
    await start(rootId, "write a.txt: x");
    // The timeout settles the question as a denial: the turn goes on to its end and counts it.
    expect(await next("permission-resolved")).toMatchObject({ outcome: "timeout" });
    expect(await next("turn-end")).toMatchObject({ denials: 1 });
    expect(existsSync(join(root, "a.txt"))).toBe(false);
  });
});

describe("a start", () => {
  it("is refused for what is no prompt, no folder, or one too many", async () => {
    // Three folders in three projects, so that the limit on sessions can be met without two of
    // them sharing a folder.
    const [one, two, three] = [await bind("one"), await bind("two", "p2"), await bind("three", "p3")];
    const ask = async (projectId: string, rootId: string, text: string) => {
      const answer = await sessions.start(projectId, rootId, text, window);
      return answer.ok ? "started" : answer.code;
    };
    // Nothing, blanks alone, and one character over the limit of 20,000.
    for (const text of ["", "  ", "x".repeat(20_001)]) expect(await ask("p1", one, text)).toBe("bad-request");
    expect(await ask("../x", one, "hang")).toBe("bad-request");
    // The folder is bound, but to p1, so p2 does not know it.
    expect(await ask("p2", one, "hang")).toBe("unknown-root");
    // At the same moment, one of them wins.
    const race = await Promise.all([ask("p1", one, "hang"), ask("p1", one, "hang")]);
    // Either call may win, so the answers are sorted before they are compared.
    expect(race.sort()).toEqual(["session-active", "started"]);
    expect(await ask("p2", two, "hang")).toBe("started");
    // Folders one and two hold the two places there are.
    expect(await ask("p3", three, "hang")).toBe("too-many-sessions");
  });

  // Each step breaks something that is checked before what was broken last, and leaves the earlier
  // damage in place: sign-in, tool, folder, then the switch. The changing answer thus also proves
  // the order of the checks.
  it("needs the workspace, the tool and a sign-in, and loads nothing before", async () => {
    const rootId = await bind("proj");
    const codeOf = async () => {
      const answer = await sessions.start("p1", rootId, "hi", window);
      return answer.ok || answer.code;
    };
    env.CLAUDE_CONFIG_DIR = join(top, "nobody");
    expect(await codeOf()).toBe("claude-needs-login");
    env.QOR_CLAUDE_BIN = join(top, "nothing");
    expect(await codeOf()).toBe("claude-not-installed");
    rmSync(root, { recursive: true });
    expect(await codeOf()).toBe("root-missing");
    settings.clear();
    expect(await codeOf()).toBe("disabled");
    // A prompt asks for the switch first, while cancel does not ask for it at all, so here it gets
    // as far as looking for the session.
    expect(sessions.prompt("s", "hi")).toEqual({ ok: false, code: "disabled" });
    expect(await sessions.cancel("s")).toEqual({ ok: false, code: "unknown-session" });
    expect(loaded).toBe(0);
  });

  it("runs as strict as its folder is", async () => {
    const rootId = await bind("proj");
    const modeOf = async () => {
      const answer = await sessions.start("p1", rootId, "hang", window);
      if (!answer.ok) return answer.code;
      // Cancelled so that the folder is free for the next start.
      await sessions.cancel(answer.sessionId);
      return answer.mode;
    };
    await workspace.setTrusted("p1", rootId, true, null);
    expect(await modeOf()).toBe("trusted");
    // Asked for after the folder was trusted, and isolation wins.
    await workspace.setIsolated("p1", rootId, true, null);
    expect(await modeOf()).toBe("isolated");
  });
});
