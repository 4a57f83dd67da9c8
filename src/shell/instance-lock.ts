import { randomUUID } from "node:crypto";
import { readFileSync, rmSync, writeFileSync } from "node:fs";
import { createServer, type Server, Socket } from "node:net";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import Database from "better-sqlite3";

const HAND_OVER_MS = 5_000;

export type HeldLock = Database.Database;

export interface InstanceLock {
  /** From now on another launch waits for the lock instead of handing its arguments over. */
  stopListening(): void;
  release(): void;
}

const isWindows = process.platform === "win32";
/** The system cuts longer socket paths off. */
const LONGEST_PATH = 100;

const socketFile = (folder: string) => join(folder, "instance.sock");
/** Names the pipe of Windows, which lies in no folder. */
const noteFile = (folder: string) => join(folder, "instance.address");

/** Calls with the name by which the folder's socket can be reached. From within the folder that is short enough. */
function atSocket<Result>(folder: string, act: (name: string) => Result): Result {
  if (isWindows) return act(readFileSync(noteFile(folder), "utf8"));
  if (Buffer.byteLength(socketFile(folder)) < LONGEST_PATH) return act(socketFile(folder));
  const before = process.cwd();
  process.chdir(folder);
  try {
    return act("./instance.sock");
  } finally {
    process.chdir(before);
  }
}

/** A crash leaves the socket of its instance behind. */
function removeSocket(folder: string): void {
  try {
    rmSync(socketFile(folder), { force: true });
  } catch {
    // Without its folder it can't be reached either.
  }
}

function stop(folder: string, server: Server): void {
  try {
    // The system removes the file by the name that it was given.
    atSocket(folder, () => server.close());
  } catch {
    server.close();
  }
}

/**
 * An open transaction holds the lock, because the operating system ends it with the process, however that ends: a crash
 * leaves nothing stale behind, and of two simultaneous starts exactly one gets it.
 */
export function takeLock(folder: string): HeldLock | null {
  const path = join(folder, "instance.lock");
  const file = new Database(path, { timeout: 0 });
  try {
    // Nothing is ever written, so that a full disk does not matter.
    file.pragma("journal_mode = MEMORY");
    file.exec("BEGIN EXCLUSIVE");
    return file;
  } catch (error) {
    file.close();
    const code = error instanceof Database.SqliteError ? error.code : "";
    if (code.startsWith("SQLITE_BUSY")) return null;
    if (code !== "SQLITE_NOTADB") throw error;
    // The file was damaged; it holds nothing but the lock, and nobody can have taken that.
    rmSync(path);
    return takeLock(folder);
  }
}

function readArguments(text: string): string[] {
  try {
    const argv: unknown = JSON.parse(text);
    return Array.isArray(argv) ? argv.filter((arg) => typeof arg === "string") : [];
  } catch {
    return [];
  }
}

function listen(folder: string, onLaunch: (argv: string[]) => void): Server {
  removeSocket(folder);
  const server = createServer((socket) => {
    let text = "";
    socket.setEncoding("utf8");
    socket.on("error", () => {});
    socket.on("data", (part) => {
      text += part;
      if (!server.listening) socket.destroy();
      else if (text.endsWith("\n")) {
        socket.end("taken\n");
        onLaunch(readArguments(text));
      }
    });
  });
  // Without a socket, as on a full disk, a second launch cannot hand anything over; that is all.
  server.on("error", () => {});
  try {
    // A name that nobody can guess: whoever took it first would keep the program from starting.
    if (isWindows) writeFileSync(noteFile(folder), `\\\\.\\pipe\\tamberlyn-${randomUUID()}`, { mode: 0o600 });
    // It also keeps the process alive while no window is open.
    atSocket(folder, (name) => server.listen(name));
  } catch {
    // As above.
  }
  return server;
}

function sendLaunch(folder: string, argv: string[]): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = new Socket();
    socket.on("connect", () => socket.write(`${JSON.stringify(argv)}\n`));
    socket.on("data", () => resolve(true));
    socket.on("error", () => resolve(false));
    socket.on("close", () => resolve(false));
    // The other one may be held up, and hears of it later.
    socket.setTimeout(HAND_OVER_MS, () => socket.destroy());
    try {
      atSocket(folder, (name) => socket.connect(name));
    } catch {
      // The other one has not said yet where it listens.
      resolve(false);
    }
  });
}

/**
 * Null when another instance runs on this folder; that one has then been given `argv`. `held` is the folder's lock where
 * this process has it already.
 */
export async function lockInstance(
  folder: string,
  argv: string[],
  onLaunch: (argv: string[]) => void,
  held: HeldLock | null = null,
): Promise<InstanceLock | null> {
  const end = Date.now() + HAND_OVER_MS;
  for (;;) {
    const file = held ?? takeLock(folder);
    if (file) {
      const server = listen(folder, onLaunch);
      return {
        stopListening: () => stop(folder, server),
        release: () => {
          stop(folder, server);
          removeSocket(folder);
          file.close();
        },
      };
    }
    // The other one may still be starting, or may be ending; in the second case the lock becomes free.
    if ((await sendLaunch(folder, argv)) || Date.now() > end) return null;
    await delay(100);
  }
}
