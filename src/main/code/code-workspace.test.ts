/*
 * Runs the workspace on real folders in a temporary directory and checks what its methods answer.
 * Each test gets a fresh tree and a desk that reads the variables below, so assigning to one of
 * them steers the next dialog, confirmation or user. A typical test binds the folder to project
 * p1, lists it to learn the entry ids, and then reads by id. Changes at a bad moment are made by
 * wrapping the desk's open function and moving files inside it. The last test asks through the
 * request registry instead, to see who gets an answer.
 */
import { execFileSync, spawn } from "node:child_process";
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  realpathSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import * as files from "node:fs/promises";
import { tmpdir } from "node:os";
import path, { join } from "node:path";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { RequestRegistry } from "../../shell/requests";
import { TestDesktop } from "../../shell/test-desktop";
import { type CodeWorkspace, createCodeWorkspace } from "./code-workspace";
import { hostDesk, type WorkspaceDesk } from "./code-workspace-desk";
import { launchPlan } from "./code-workspace-hand-off";
import { registerCodeWorkspaceIpc } from "./code-workspace-ipc";
import { resolveWithin } from "./resolve-within";

/** A real folder beside one that nobody may reach; only the desktop's dialogs and programs stand in. */
let top: string;
let root: string;
/**
 * Stands for the stored settings. Tests also write to it directly, to plant rows under
 * codeWorkspace.roots or to turn the feature off.
 */
let settings: Map<string, string>;
let desk: WorkspaceDesk;
let workspace: CodeWorkspace;
/**
 * Each start is noted before the process runs, so an empty list proves that nothing was launched.
 */
let started: [string, readonly string[], unknown][];
/**
 * What the folder dialog answers; null is a cancelled dialog.
 */
let chosen: string | null;
/**
 * Unknown instead of boolean, so that a test can answer "yes" or 1 and see that neither counts as
 * consent.
 */
let confirmed: unknown;
let questions: string[];
/**
 * Read on each call, so one workspace can be used by several users in turn; null is no user.
 */
let userId: string | null;

/**
 * Names start at the top folder, not at the project, so files can be laid beside it as well.
 * Missing parents are made: "proj/.git/x" also creates the folder .git.
 */
const put = (name: string, text: string | Buffer = "text") => {
  mkdirSync(path.dirname(join(top, name)), { recursive: true });
  writeFileSync(join(top, name), text);
};

beforeEach(() => {
  // The temporary directory may itself be reached through a link. Answers are compared with paths
  // built from this one, so it has to be the resolved path.
  top = realpathSync(mkdtempSync(join(tmpdir(), "code-workspace-")));
  root = join(top, "proj");
  put("proj/src/main.ts", "const a=1");
  put("proj/a.txt", "hello");
  put("outside/secret.txt", "SECRET");
  // These must exist, or binding them would be refused as missing and not as protected.
  for (const folder of ["home/.ssh", "home/.claude", "data"]) mkdirSync(join(top, folder), { recursive: true });
  settings = new Map([["codeWorkspace.enabled", "1"]]);
  started = [];
  questions = [];
  confirmed = true;
  chosen = root;
  userId = "ada";
  // The host's own file functions and path rules stay in force; the keys after the spread replace
  // the rest.
  desk = {
    ...hostDesk,
    env: {},
    home: () => join(top, "home"),
    userData: () => join(top, "data"),
    userId: () => userId,
    getSetting: (key) => settings.get(key) ?? null,
    setSetting: (key, value) => void settings.set(key, value),
    pickFolder: async () => chosen,
    confirm: async ({ title }) => {
      questions.push(title);
      return confirmed;
    },
    // Runs real processes, so the caller gets real events. "code" becomes a path that does not
    // exist and fails to start; any other program becomes Node printing its version, which starts
    // and soon ends.
    spawn(program, args = [], options) {
      started.push([program, args, options]);
      return spawn(program === "code" ? join(top, "no program") : process.execPath, ["--version"], { stdio: "ignore" });
    },
  };
  workspace = createCodeWorkspace(desk);
});
afterEach(() => rmSync(top, { recursive: true, force: true }));

/**
 * Binds whatever `chosen` holds. A cancelled dialog is an ok answer without a root, so both are
 * checked. A second call for the same project replaces the first binding.
 */
async function bind(projectId = "p1"): Promise<string> {
  const answer = await workspace.pickRoot(projectId, null);
  if (!answer.ok || !answer.root) throw new Error(JSON.stringify(answer));
  return answer.root.rootId;
}

/**
 * Asks as project p1, so a root bound to another project throws here. Without an entry id it lists
 * the bound folder itself.
 */
async function list(rootId: string, entryId?: string) {
  const answer = await workspace.listDir("p1", rootId, entryId);
  if (!answer.ok) throw new Error(answer.code);
  return answer.entries;
}

/**
 * Finds names at the top level only. Listing is also what makes the id known to the workspace.
 */
const idOf = async (rootId: string, name: string) => {
  const entry = (await list(rootId)).find((each) => each.name === name);
  if (!entry) throw new Error(`${name} is not listed`);
  return entry.id;
};

describe("the way out of a folder", () => {
  it.each([
    ...["../outside/secret.txt", "src/../../outside/secret.txt", "..\\outside\\secret.txt", "/etc/passwd"],
    ...["C:\\Windows\\win.ini", "C:x", "\\\\server\\share\\x", "//server/share/x", "\\\\?\\C:\\x", "a.txt:hidden"],
    ...["a.txt::$DATA", "NUL", "src/con.txt", "COM1", "a.txt.", "a.txt ", "a\0.txt", "src//main.ts", "./a.txt"],
  ])("is no path: %j", async (rel) => {
    // The Windows spellings must fail on every platform. "C:x" is not absolute, so the
    // drive-letter pattern has to catch it. "src//main.ts" and "./a.txt" would lead to files
    // inside the folder and are refused all the same.
    expect(await resolveWithin(root, rel, desk)).toEqual({ err: "bad-path" });
  });

  it("is no link either, wherever it leads", async () => {
    put("proj/.env", "KEY=1");
    symlinkSync(join(top, "outside"), join(root, "link"));
    // The link's own name passes the check of the segments; only the second check, on the resolved
    // path, meets .env.
    symlinkSync(join(root, ".env"), join(root, "harmless.txt"));
    symlinkSync(join(root, "a.txt"), join(root, "same.txt"));
    // "src/.git/config" does not exist, yet it is denied and not reported as missing, because
    // names are judged before the disk is asked. The empty path is the folder itself.
    const answers = {
      link: { err: "outside-root" },
      "link/secret.txt": { err: "outside-root" },
      "harmless.txt": { err: "denied" },
      "src/.git/config": { err: "denied" },
      "nothing.txt": { err: "not-found" },
      "same.txt": { real: join(root, "a.txt") },
      "": { real: root },
    };
    for (const [rel, answer] of Object.entries(answers)) expect(await resolveWithin(root, rel, desk)).toEqual(answer);
    // The listing leaves out the links that lead outside or to a denied name, and keeps the one
    // that leads to a.txt.
    expect((await list(await bind())).map(({ name }) => name)).toEqual(["src", "a.txt", "same.txt"]);
  });

  it("is closed between the check and the opening", async () => {
    const rootId = await bind();
    const entryId = await idOf(rootId, "a.txt");
    // Puts a link to the outside file under a name that is already listed, and keeps the original
    // so that it can return.
    const swap = () => {
      renameSync(join(root, "a.txt"), join(root, "kept.txt"));
      symlinkSync(join(top, "outside/secret.txt"), join(root, "a.txt"));
    };
    const swapBack = () => {
      rmSync(join(root, "a.txt"));
      renameSync(join(root, "kept.txt"), join(root, "a.txt"));
    };
    // In the first round the link stays after the opening. In the second the original is back
    // before the caller gets the handle, so another look at the path would find nothing changed,
    // while the handle still belongs to the outside file.
    for (const after of [() => {}, swapBack]) {
      // Lets the opens of the listing through, then fires once. A second swap would rename the
      // link over kept.txt and lose the original.
      let isReady = false;
      const open: WorkspaceDesk["files"]["open"] = async (...args) => {
        if (!isReady) return files.open(...args);
        isReady = false;
        swap();
        const handle = await files.open(...args);
        after();
        return handle;
      };
      // The ids are the first workspace's, so the second one lists anew.
      const racing = createCodeWorkspace({ ...desk, files: { ...files, open } });
      const listed = await racing.listDir("p1", rootId);
      const id = listed.ok && listed.entries.find(({ name }) => name === "a.txt")?.id;
      isReady = true;
      expect(await racing.readFile("p1", rootId, id || "")).toEqual({ ok: false, code: "outside-root" });
      // The first round leaves the link in place; the second has already put the file back itself.
      if (existsSync(join(root, "kept.txt"))) swapBack();
    }
    // The same exchange without a race: the id is older than the link and must not lead through
    // it.
    swap();
    expect(await workspace.readFile("p1", rootId, entryId)).toEqual({ ok: false, code: "outside-root" });
  });

  it.runIf(process.platform === "linux")("stays closed while a link comes and goes", async () => {
    // Bears the same name as the file in src, so an open through the exchanged folder succeeds and
    // the refusal cannot come from a missing file.
    put("outside/main.ts", "SECRET");
    const rootId = await bind();
    let isSwapping = false;
    // Exchanges the parent folder, not the file, around every open while the flag is set. Between
    // two opens the disk looks as it should, so looking at paths before or after shows nothing.
    const open: WorkspaceDesk["files"]["open"] = async (...args) => {
      if (!isSwapping) return files.open(...args);
      renameSync(join(root, "src"), join(root, "kept"));
      symlinkSync(join(top, "outside"), join(root, "src"));
      const handle = await files.open(...args);
      rmSync(join(root, "src"));
      renameSync(join(root, "kept"), join(root, "src"));
      return handle;
    };
    const racing = createCodeWorkspace({ ...desk, files: { ...files, open } });
    const idIn = async (name: string, folder?: string) => {
      const listed = await racing.listDir("p1", rootId, folder);
      return (listed.ok && listed.entries.find((entry) => entry.name === name)?.id) || "";
    };
    const folder = await idIn("src");
    const file = await idIn("main.ts", folder);
    isSwapping = true;
    const refused = { ok: false, code: "outside-root" };
    expect(await racing.readFile("p1", rootId, file)).toEqual(refused);
    expect(await racing.listDir("p1", rootId, folder)).toEqual(refused);
  });

  it.runIf(process.platform !== "win32")("is not waited at when a pipe has taken the file's place", async () => {
    const rootId = await bind();
    const entryId = await idOf(rootId, "a.txt");
    rmSync(join(root, "a.txt"));
    // Opening a pipe for reading normally waits until someone writes to it. Nobody does here, so a
    // plain open would hang the test instead of answering.
    execFileSync("mkfifo", [join(root, "a.txt")]);
    expect(await workspace.readFile("p1", rootId, entryId)).toEqual({ ok: false, code: "not-a-file" });
  });
});

describe("reading", () => {
  it("goes from folder to file by ids, and names no path", async () => {
    const rootId = await bind();
    // Relies on the order of the listing, folders before files.
    const [src, text] = await list(rootId);
    expect([src, text]).toMatchObject([
      { name: "src", kind: "dir", id: expect.stringMatching(/^[0-9a-f]{24}$/) },
      { name: "a.txt", kind: "file", size: 5 },
    ]);
    const [main] = await list(rootId, src?.id);
    const read = await workspace.readFile("p1", rootId, main?.id ?? "");
    expect(read).toEqual({ ok: true, kind: "text", name: "main.ts", size: 9, text: "const a=1" });
    const answers = [read, workspace.listRoots("p1"), workspace.listAllRoots(), await workspace.listDir("p1", rootId)];
    // No answer, whether of a listing or a read, may contain the real location on disk.
    expect(JSON.stringify(answers)).not.toContain(top);
    // An id that was never given out and the id of a folder get the same answer, so reading does
    // not tell them apart.
    for (const id of ["id999999", src?.id ?? ""])
      expect(await workspace.readFile("p1", rootId, id)).toEqual({ ok: false, code: "unknown-entry" });
    // Text that does not have the form of an id is a bad request; a file's id, tried below, is
    // well formed but names no folder to list.
    for (const id of ["../a.txt", "C:\\Windows\\win.ini", ""])
      expect(await workspace.listDir("p1", rootId, id)).toEqual({ ok: false, code: "bad-request" });
    expect(await workspace.listDir("p1", rootId, text?.id)).toEqual({ ok: false, code: "unknown-entry" });
  });

  it("shows no name that is denied, and no more than fits", async () => {
    // A name with a slash makes a folder, so denied folders are covered too. .gitignore only
    // begins like .git and stays visible.
    const denied = ".env .env.local id_rsa server.pem .npmrc prod.env x.tfstate CREDENTIALS .git/x .claude/x .ssh/x";
    for (const name of denied.split(" ")) put(`proj/${name}`);
    put("proj/.gitignore");
    const rootId = await bind();
    expect((await list(rootId)).map(({ name }) => name)).toEqual(["src", ".gitignore", "a.txt"]);
  });

  it("shows the first of very many files without asking about the others", async () => {
    for (let at = 0; at < 3_000; at++) writeFileSync(join(root, `n${at}`), "12");
    symlinkSync(join(root, "src/main.ts"), join(root, "link.ts"));
    const rootId = await bind();
    // Counts the questions put to the disk while the real function still answers.
    const lstat = vi.fn(files.lstat) as typeof files.lstat;
    const answer = await createCodeWorkspace({ ...desk, files: { ...files, lstat } }).listDir("p1", rootId);
    expect(answer).toMatchObject({ truncated: true, entries: { length: 2_000 } });
    // The cut comes after sorting, so a.txt and link.ts are kept ahead of the many n files. The
    // link shows 9, the size of main.ts behind it, not its own.
    expect(answer.ok && answer.entries.slice(0, 4)).toMatchObject([
      { name: "src", kind: "dir" },
      { name: "a.txt", size: 5 },
      { name: "link.ts", size: 9 },
      { name: "n0", size: 2 },
    ]);
    // The folder holds 3,003 entries. Asking about each of them before the cut would go past this
    // bound.
    expect(vi.mocked(lstat).mock.calls.length).toBeLessThanOrEqual(2_000);
  });

  it("reads up to a megabyte of text", async () => {
    // 1,048,576 bytes are 1024 times 1024 and still come as text; one byte more yields only name
    // and size. The last file has no ending, so only its bytes can show that it is not text.
    put("proj/most.txt", "x".repeat(1_048_576));
    put("proj/more.txt", "x".repeat(1_048_577));
    put("proj/picture", Buffer.from([0x50, 0, 3]));
    const rootId = await bind();
    const read = async (name: string) => workspace.readFile("p1", rootId, await idOf(rootId, name));
    expect(await read("most.txt")).toMatchObject({ kind: "text", text: expect.stringMatching(/^x{1048576}$/) });
    expect(await read("more.txt")).toEqual({ ok: true, kind: "too-large", name: "more.txt", size: 1_048_577 });
    expect(await read("picture")).toEqual({ ok: true, kind: "binary", name: "picture", size: 3 });
  });
});

describe("a binding", () => {
  it.each([
    ["home", "root-contains-home"],
    [".", "root-contains-home"],
    ["home/.ssh", "root-protected"],
    ["data", "root-protected"],
    ["proj/a.txt", "not-a-directory"],
    ["gone", "root-missing"],
  ])("is refused for %s", async (folder, code) => {
    // "." is the top folder, which holds the home folder and is refused like the home folder
    // itself.
    chosen = join(top, folder);
    expect(await workspace.pickRoot("p1", null)).toEqual({ ok: false, code });
    expect(settings.has("codeWorkspace.roots")).toBe(false);
  });

  it("does not reach the home folder through a link by which the system knows it", async () => {
    symlinkSync(join(top, "home"), join(top, "profile"));
    chosen = join(top, "home");
    // The desk names home by the link while the dialog gives the real path. Comparing the two
    // spellings would find no match, so the link has to be resolved first.
    const linked = createCodeWorkspace({ ...desk, home: () => join(top, "profile") });
    expect(await linked.pickRoot("p1", null)).toEqual({ ok: false, code: "root-contains-home" });
  });

  it("is one a project: choosing again replaces it with its switches and its entries", async () => {
    const first = await bind();
    const entry = await idOf(first, "a.txt");
    // Trust is given to the first binding, so the false below shows that the second did not
    // inherit it, though the folder is the same.
    await workspace.setTrusted("p1", first, true, null);
    const second = await bind();
    expect(workspace.listRoots("p1")).toEqual({
      ok: true,
      roots: [{ rootId: second, label: "proj", isolated: false, trusted: false }],
    });
    expect(await workspace.readFile("p1", first, entry)).toEqual({ ok: false, code: "unknown-root" });
    expect(await workspace.listDir("p2", second)).toEqual({ ok: false, code: "unknown-root" });
    // Cancelling leaves the existing binding alone: the next line can still forget it.
    chosen = null;
    expect(await workspace.pickRoot("p1", null)).toEqual({ ok: true, cancelled: true });
    expect(workspace.forgetRoot("p1", second)).toEqual({ ok: true });
    expect(settings.get("codeWorkspace.roots")).toBe("{}");
  });

  it("is looked at anew on every call", async () => {
    const rootId = await bind();
    renameSync(root, join(top, "moved"));
    expect(await workspace.openRoot("p1", rootId)).toEqual({ ok: false, code: "root-missing" });
    // Something exists at the bound path again, but it resolves to another folder, which is a
    // different answer from a missing one.
    symlinkSync(join(top, "outside"), root);
    expect(await workspace.listDir("p1", rootId)).toEqual({ ok: false, code: "root-changed" });
    rmSync(root);
    put("proj", "a file now");
    for (const target of ["vscode", "folder", "terminal"])
      expect(await workspace.handOff("p1", rootId, target)).toEqual({ ok: false, code: "root-missing" });
    expect(started).toEqual([]);
    // The switch is text, and "true" does not count as on. The path is still a file here, so the
    // answer also shows that the switch is looked at before the folder.
    settings.set("codeWorkspace.enabled", "true");
    expect(await workspace.openRoot("p1", rootId)).toEqual({ ok: false, code: "disabled" });
  });

  it("is its user's own, whoever else uses this computer and the project", async () => {
    // A row that names no user. It is listed for ada at the end, but neither for ben nor for no
    // user.
    const old = { old: { projectId: "p2", path: root, label: "from before" } };
    settings.set("codeWorkspace.roots", JSON.stringify(old));
    const hers = await bind();
    const entry = await idOf(hers, "a.txt");
    for (const other of ["ben", null]) {
      userId = other;
      expect(workspace.listAllRoots()).toEqual({ ok: true, roots: [] });
      expect(workspace.listRoots("p1")).toEqual({ ok: true, roots: [] });
      // Another user's root gets the same answer as one that does not exist, so nobody learns of
      // it by trying ids.
      const refused = { ok: false, code: "unknown-root" };
      expect(await workspace.readFile("p1", hers, entry)).toEqual(refused);
      expect(await workspace.listDir("p2", "old")).toEqual(refused);
      expect(await workspace.setIsolated("p1", hers, true, null)).toEqual(refused);
      expect(workspace.forgetRoot("p1", hers)).toEqual(refused);
    }
    userId = "ben";
    // Both users bind the same project; his binding must not replace hers, as the last line
    // checks.
    const his = await bind();
    expect(workspace.listRoots("p1")).toMatchObject({ roots: [{ rootId: his }] });
    userId = "ada";
    expect(workspace.listAllRoots()).toMatchObject({ roots: [{ rootId: "old" }, { rootId: hers }] });
  });

  it("passes over rows that are none", () => {
    // Only d has a usable project id and a path. It lacks a label and gets the general one; the
    // bad rows beside it do not spoil the list.
    const rows = {
      a: null,
      b: { projectId: "p" },
      c: { projectId: "../x", path: "/x" },
      d: { projectId: "p", path: "/x" },
    };
    settings.set("codeWorkspace.roots", JSON.stringify(rows));
    const roots = [{ rootId: "d", projectId: "p", label: "Project folder" }];
    expect(workspace.listAllRoots()).toEqual({ ok: true, roots });
  });

  it("is widened only by its user's own word", async () => {
    const rootId = await bind();
    // Only the exact value true is consent; values that merely count as true are refused.
    for (const answer of [false, "yes", 1]) {
      confirmed = answer;
      expect(await workspace.setTrusted("p1", rootId, true, null)).toEqual({ ok: false, code: "not-confirmed" });
    }
    confirmed = true;
    expect(await workspace.setTrusted("p1", rootId, true, null)).toEqual({ ok: true, trusted: true });
    // Emptied so that the check below covers just the two steps that narrow access, isolation on
    // and trust off. They ask nothing, while the opposite steps do.
    questions = [];
    expect(await workspace.setIsolated("p1", rootId, true, null)).toEqual({ ok: true, isolated: true });
    expect(await workspace.openRoot("p1", rootId)).toMatchObject({ rootReal: root, isolated: true, trusted: true });
    expect(await workspace.setTrusted("p1", rootId, false, null)).toEqual({ ok: true, trusted: false });
    expect(questions).toEqual([]);
    confirmed = false;
    expect(await workspace.setIsolated("p1", rootId, false, null)).toEqual({ ok: false, code: "not-confirmed" });
    expect(questions).toEqual(["Turn off Isolated mode"]);
  });
});

describe("opening the folder elsewhere", () => {
  it("starts a fixed program with the folder, and says when it did not start", async () => {
    // The platform is fixed, so the programs expected below do not depend on the machine that runs
    // the test.
    const linux = createCodeWorkspace({ ...desk, platform: "linux" });
    const rootId = await bind();
    // A target must be one of the known words as a whole; "vscode" followed by an option is not.
    for (const target of ["cmd", "", null, {}, "vscode --reuse-window", "https://x.example"])
      expect(await linux.handOff("p1", rootId, target)).toEqual({ ok: false, code: "bad-request" });
    expect(await linux.handOff("p1", rootId, "terminal")).toEqual({ ok: false, code: "unsupported" });
    expect(started).toEqual([]);
    expect(await linux.handOff("p1", rootId, "folder")).toEqual({ ok: true });
    expect(await linux.handOff("p1", rootId, "vscode")).toEqual({ ok: false, code: "launch-failed" });
    // Without a shell the folder travels as one argument, and no character in its name is read as
    // a command.
    const options = { shell: false, detached: true, stdio: "ignore", windowsHide: false };
    expect(started[0]).toEqual(["xdg-open", [root], options]);
  });

  // Windows Terminal reads a semicolon as the start of another command and Explorer splits its
  // arguments at commas, so such folders are refused and not quoted.
  it.each([
    ["folder", "D:\\a,b", { refused: "unsupported" }],
    ["terminal", "D:\\x; new-tab calc", { refused: "unsupported" }],
    ["terminal", "D:\\x", { program: "wt.exe", args: ["-d", "D:\\x"] }],
    ["vscode", "D:\\x", { program: "C:\\L\\Programs\\Microsoft VS Code\\Code.exe", args: ["D:\\x"] }],
  ] as const)("opens %s of %s on Windows", (target, folder, plan) => {
    const windows = { platform: "win32", env: { LOCALAPPDATA: "C:\\L", ProgramFiles: "C:\\P" } };
    // Only files under C:\L exist here, so the editor is found in the user's own programs. With
    // none existing, the plan is a refusal and not a guess.
    expect(launchPlan(target, folder, { ...windows, exists: (file) => file.startsWith("C:\\L") })).toEqual(plan);
    if (target === "vscode")
      expect(launchPlan(target, folder, { ...windows, exists: () => false })).toEqual({ refused: "vscode-not-found" });
  });
});

it("answers the main window's page alone, and never with an exception", async () => {
  const requests = new RequestRegistry();
  const desktop = new TestDesktop({ requests });
  const [main, popover] = [desktop.open(), desktop.open({ kind: "popover" })];
  registerCodeWorkspaceIpc(requests, () => main, {
    ...workspace,
    // The message holds a real path. The page must get the bare code "io" and nothing of the text.
    listAllRoots() {
      throw new Error(`cannot read ${root}`);
    },
  });
  // A fixed number, so a channel that is added or dropped shows up here.
  expect(requests.channels()).toHaveLength(10);
  // The argument is malformed on purpose: the answer is still "forbidden", so the sender is judged
  // before what it sent.
  for (const channel of requests.channels())
    expect(await requests.answer({ page: popover.page, window: popover }, channel, ["../x"])).toEqual({
      ok: false,
      code: "forbidden",
    });
  const ask = (channel: string, ...args: unknown[]) =>
    requests.answer({ page: main.page, window: main }, channel, args);
  expect(await ask("code:status")).toEqual({ enabled: true });
  expect(await ask("code:root-list-all")).toEqual({ ok: false, code: "io" });
  // Once the window is gone, even its own page is refused.
  main.destroy();
  expect(await ask("code:status")).toEqual({ ok: false, code: "forbidden" });
});
