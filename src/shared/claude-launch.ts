/*
 * Works out which program to start for Claude Code and which arguments must come first, without
 * starting it. A bare name is looked up in the folders of PATH, a path is taken as it is. On
 * Windows the file found may be an npm shim, which is read as text and followed to the one program
 * it names, or a script, which is paired with a Node.js. Each refusal carries one text to show and
 * one for the log, so callers must look at ok before they use command.
 */
import { readFileSync, statSync } from "node:fs";
import path from "node:path";
import { messageOf } from "./message-of";
import type { Environment } from "./reserved-env-keys";

/** How Claude Code is started: always the program itself, never a command interpreter. */
export type ClaudeLaunch =
  | { ok: true; kind: "native-exe" | "node-script" | "posix-bin"; command: string; prefixArgs: string[] }
  | {
      ok: false;
      /** May be shown in a channel, so it names no path. */
      error: string;
      /** For this computer's log alone. */
      detail: string;
    };

export interface ClaudeLaunchOptions {
  platform?: string;
  env?: Environment;
  /** Runs Claude Code's script when no Node.js is found; null when the program that asks could not. */
  execPath?: string | null;
  /** A command or a path in place of "claude". */
  override?: string;
  isFile?(path: string): boolean;
  readFile?(path: string): string;
}

const MAX_SHIM_BYTES = 65_536;
const EXECUTABLE = /\.(?:exe|com)$/i;
const SCRIPT = /\.[cm]?js$/i;
const SHIM = /\.(?:cmd|bat)$/i;
/** Where a shim names a file beside itself. */
const SHIM_TARGET = /"(?:%~dp0|%dp0%)\\?([^"%\r\n]*)"/gi;

/**
 * Follows links. A folder named claude counts as no file, and so does a path that cannot be looked
 * at.
 */
function isRegularFile(file: string): boolean {
  try {
    return statSync(file).isFile();
  } catch {
    return false;
  }
}

const fail = (error: string, detail = error): ClaudeLaunch => ({ ok: false, error, detail });
const missing = (file: string) => fail("QOR_CLAUDE_BIN does not point at an existing file", `missing ${file}`);
const notFound = (names: string) =>
  fail(
    `Claude Code CLI not found (looked for ${names} on PATH) — install Claude Code or set QOR_CLAUDE_BIN to the claude executable`,
  );

/**
 * Takes PATH in any spelling, such as Path on Windows, and drops quotes and empty entries:
 * C:\a;"C:\b"; gives C:\a and C:\b. Without a PATH the list is empty.
 */
function searchPath(env: Environment, separator: string): string[] {
  const name = Object.keys(env).find((key) => key.toUpperCase() === "PATH");
  const folders = ((name && env[name]) || "").split(separator);
  return folders.map((folder) => folder.trim().replace(/^"(.*)"$/, "$1")).filter(Boolean);
}

export function resolveClaudeLaunch(options: ClaudeLaunchOptions = {}): ClaudeLaunch {
  // Defaults replace only undefined, so an execPath of null stays null and takes away the last
  // resort in fromScript.
  const { platform = process.platform, env = process.env, execPath = process.execPath } = options;
  const { isFile = isRegularFile, readFile = (file) => readFileSync(file, "utf8") } = options;
  const requested = options.override?.trim() || "claude";
  const isWindows = platform === "win32";
  // Goes by the platform asked for, not the one this runs on.
  const rules = isWindows ? path.win32 : path.posix;
  const folders = searchPath(env, isWindows ? ";" : ":");
  const isPath = /[/\\]/.test(requested) || rules.isAbsolute(requested);

  if (!isWindows) {
    if (isPath) {
      const file = rules.resolve(requested);
      return isFile(file) ? { ok: true, kind: "posix-bin", command: file, prefixArgs: [] } : missing(file);
    }
    const found = folders.map((folder) => rules.join(folder, requested)).find(isFile);
    return found ? { ok: true, kind: "posix-bin", command: found, prefixArgs: [] } : notFound("claude");
  }

  if (isPath) return fromFile(rules.resolve(requested));
  // C:claude has no slash and so is not taken for a path; its colon ends it here, as a space or an
  // ampersand would.
  if (!/^[A-Za-z0-9._-]+$/.test(requested))
    return fail("QOR_CLAUDE_BIN is not a valid command name", `invalid ${requested}`);
  const names = /\.[A-Za-z0-9]+$/.test(requested) ? [requested] : [`${requested}.exe`, `${requested}.cmd`];
  // The folder counts before the extension: C:\a\claude.cmd is tried before C:\b\claude.exe.
  const candidates = folders.flatMap((folder) => names.map((name) => rules.join(folder, name)));
  // A broken first match is not passed over: a later one may be another program's.
  const first = candidates.find(isFile);
  return first ? fromFile(first) : notFound("claude.exe / claude.cmd");

  function fromFile(file: string): ClaudeLaunch {
    if (!isFile(file)) return missing(file);
    if (EXECUTABLE.test(file)) return { ok: true, kind: "native-exe", command: file, prefixArgs: [] };
    if (SCRIPT.test(file)) return fromScript(file, rules.dirname(file));
    if (SHIM.test(file)) return fromShim(file);
    return fail("QOR_CLAUDE_BIN must be claude.exe, a claude.cmd npm shim, or cli.js", `unsupported ${file}`);
  }

  function fromShim(shim: string): ClaudeLaunch {
    let text: string;
    try {
      text = readFile(shim);
    } catch (error) {
      return fail("the claude.cmd shim could not be read", `read ${shim}: ${messageOf(error)}`);
    }
    if (text.length > MAX_SHIM_BYTES)
      return fail("the claude.cmd shim is not a recognised npm shim", `oversized shim ${shim}`);
    const folder = rules.dirname(shim);
    const named = [...text.matchAll(SHIM_TARGET)].map(([, target = ""]) => target.trim());
    // Shims name their Node.js too, and left in it would count as a second target.
    const programs = named.filter(
      (target) => !/^node(?:\.exe)?$/i.test(rules.basename(target)) && (EXECUTABLE.test(target) || SCRIPT.test(target)),
    );
    // A shim may name its program in more than one branch; equal paths count once, so only
    // different programs make it ambiguous.
    const targets = [...new Set(programs.map((target) => rules.resolve(folder, target)))];
    const [target] = targets;
    if (!target || targets.length !== 1)
      return fail(
        "the claude.cmd shim is not a recognised npm shim — set QOR_CLAUDE_BIN to claude.exe",
        `shim ${shim}: ${targets.length} targets`,
      );
    // The separator keeps C:\ab\x.exe from passing as inside C:\a; a root such as C:\ ends in one
    // already. Case is ignored below, as Windows ignores it in names.
    const inside = folder.endsWith(rules.sep) ? folder : folder + rules.sep;
    if (!target.toLowerCase().startsWith(inside.toLowerCase()))
      return fail("the claude.cmd shim points outside its install directory", `shim ${shim} → ${target}`);
    if (!isFile(target))
      return fail("the claude.cmd shim target is missing — reinstall Claude Code", `shim ${shim} → missing ${target}`);
    if (EXECUTABLE.test(target)) return { ok: true, kind: "native-exe", command: target, prefixArgs: [] };
    return fromScript(target, folder);
  }

  // Prefers the node.exe in the given folder, which for a shim is the shim's own, then one on
  // PATH, then execPath, which is not looked up on the disk. The script leads prefixArgs because
  // Node.js runs the first file it is given.
  function fromScript(script: string, beside: string): ClaudeLaunch {
    const runtime = [beside, ...folders].map((folder) => rules.join(folder, "node.exe")).find(isFile) ?? execPath;
    if (runtime) return { ok: true, kind: "node-script", command: runtime, prefixArgs: [script] };
    return fail(
      "Node.js was not found to run Claude Code's cli.js — install Node.js or set QOR_CLAUDE_BIN to claude.exe",
      `no node for ${script}`,
    );
  }
}
