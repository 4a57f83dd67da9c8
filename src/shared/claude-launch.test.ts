/*
 * Checks how Claude Code is found and which variables its child gets, without touching a disk or
 * the real PATH. Each Windows row describes a disk as a map from path to text, which answers for
 * isFile and readFile, and names the part of the result that matters. The other cases cover the
 * search on Linux and the filter for the environment.
 */
import { expect, it } from "vitest";
import { buildClaudeEnv } from "./claude-env";
import { resolveClaudeLaunch } from "./claude-launch";

/**
 * Names node.exe as well as the target, as the resolver has to leave the first aside: of node.exe
 * and node_modules\cc\claude.exe only the second counts.
 */
const shim = (target: string) => `@ECHO off\r\nIF EXIST "%~dp0\\node.exe" (\r\n  "%dp0%\\${target}" %*\r\n)`;
const CLI = "node_modules\\cc\\cli.js";
const EXE = "node_modules\\cc\\claude.exe";

/** What lies on the disk, a shim with its text, and what is found then. */
it.each<[string, Record<string, string>, string | undefined, object]>([
  [
    "the program before the shim",
    { "C:\\b\\claude.exe": "", "C:\\b\\claude.cmd": "" },
    "",
    { command: "C:\\b\\claude.exe" },
  ],
  [
    "the program behind a shim",
    { "C:\\a\\claude.cmd": shim(EXE), [`C:\\a\\${EXE}`]: "" },
    "",
    { kind: "native-exe", command: `C:\\a\\${EXE}`, prefixArgs: [] },
  ],
  [
    "a script, with the Node.js beside its shim",
    { "C:\\a\\claude.cmd": shim(CLI), [`C:\\a\\${CLI}`]: "", "C:\\a\\node.exe": "", "C:\\b\\node.exe": "" },
    "",
    { kind: "node-script", command: "C:\\a\\node.exe", prefixArgs: [`C:\\a\\${CLI}`] },
  ],
  [
    "a script without any Node.js",
    { "C:\\x\\cli.js": "" },
    "C:\\x\\cli.js",
    { error: expect.stringContaining("Node.js was not found") },
  ],
  ["nothing", {}, "", { error: expect.stringContaining("looked for claude.exe / claude.cmd") }],
  [
    "a shim of something else, though a good program follows",
    { "C:\\a\\claude.cmd": "@other %*", "C:\\b\\claude.exe": "" },
    "",
    { error: expect.stringContaining("not a recognised npm shim") },
  ],
  [
    "a shim that leads out of its folder",
    { "C:\\a\\claude.cmd": shim("..\\evil.exe"), "C:\\evil.exe": "" },
    "",
    { error: "the claude.cmd shim points outside its install directory" },
  ],
  ["a shim of nothing", { "C:\\a\\claude.cmd": shim(EXE) }, "", { error: expect.stringContaining("reinstall") }],
  ["a command with more in it", {}, "claude & calc", { error: "QOR_CLAUDE_BIN is not a valid command name" }],
  ["a missing path", {}, "C:\\no.exe", { error: "QOR_CLAUDE_BIN does not point at an existing file" }],
])("finds on Windows: %s", (_what, disk, override, found) => {
  // The second folder is in quotes and a semicolon ends the list, so programs in C:\b are found
  // only if the quotes are stripped. With execPath null, a script with no node.exe in reach fails
  // instead of running on the test's own Node.js.
  const launch = resolveClaudeLaunch({
    platform: "win32",
    env: { Path: 'C:\\a;"C:\\b";' },
    execPath: null,
    override,
    // A file exists when the map has its key, since its text may be empty.
    isFile: (file) => Object.hasOwn(disk, file),
    readFile: (file) => disk[file] ?? "",
  });
  expect(launch).toMatchObject(found);
  // What a channel may be shown says nothing of this computer's folders.
  if (!launch.ok) expect(launch.error).not.toContain("C:\\");
});

it("finds elsewhere the first program of that name", () => {
  const options = { platform: "linux", env: { PATH: "/a:/b" }, isFile: (file: string) => file === "/b/claude" };
  expect(resolveClaudeLaunch(options)).toEqual({ ok: true, kind: "posix-bin", command: "/b/claude", prefixArgs: [] });
  // The slash makes it a path, so /b/claude is not tried although it exists.
  expect(resolveClaudeLaunch({ ...options, override: "/c/claude" })).toMatchObject({ ok: false });
});

it("hands a child what it needs to run, and no credential of anybody else's", () => {
  const passing = {
    Path: "/bin",
    HOME: "/home/ada",
    ANTHROPIC_API_KEY: "k",
    CLAUDE_CONFIG_DIR: "/c",
    CLAUDE_CODE_GIT_BASH_PATH: "/b",
    HTTPS_PROXY: "p",
    LC_ALL: "C",
  };
  // The prefix of qor_x is refused in lower case too, and LC_X=1 has a prefix that passes but an
  // equals sign that doesn't.
  const kept = ["QOR_ADMIN_TOKEN", "qor_x", "GITHUB_TOKEN", "AWS_SECRET_ACCESS_KEY", "TUNNEL_TOKEN", "=C:", "LC_X=1"];
  const parent = { ...passing, ...Object.fromEntries(kept.map((name) => [name, "secret"])), TMP: undefined };
  expect(buildClaudeEnv(parent)).toEqual(passing);
});
