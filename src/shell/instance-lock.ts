import { createHash } from "node:crypto";
import { rmSync } from "node:fs";
import { connect, createServer, type Server } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import Database from "better-sqlite3";

const HAND_OVER_MS = 5_000;

export interface InstanceLock {
  /** From now on another launch waits for the lock instead of handing its arguments over. */
  stopListening(): void;
  release(): void;
}

function socketPath(folder: string): string {
  const name = `tamberlyn-${createHash("sha256").update(folder).digest("hex").slice(0, 16)}`;
  if (process.platform === "win32") return `\\\\.\\pipe\\${name}`;
  const path = join(folder, "instance.sock");
  // The system cuts longer socket paths off.
  return Buffer.byteLength(path) < 100 ? path : join(tmpdir(), `${name}.sock`);
}

/**
 * An open transaction holds the lock, because the operating system ends it with the process, however that ends: a crash
 * leaves nothing stale behind, and of two simultaneous starts exactly one gets it.
 */
function takeLock(folder: string): Database.Database | null {
  const path = join(folder, "instance.lock");
  const file = new Database(path, { timeout: 0 });
  try {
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
  const path = socketPath(folder);
  if (process.platform !== "win32") rmSync(path, { force: true });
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
  // It also keeps the process alive while no window is open.
  return server.listen(path);
}

function sendLaunch(folder: string, argv: string[]): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(socketPath(folder), () => socket.write(`${JSON.stringify(argv)}\n`));
    socket.on("data", () => resolve(true));
    socket.on("error", () => resolve(false));
    socket.on("close", () => resolve(false));
  });
}

/** Null when another instance runs on this folder; that one has then been given `argv`. */
export async function lockInstance(
  folder: string,
  argv: string[],
  onLaunch: (argv: string[]) => void,
): Promise<InstanceLock | null> {
  const end = Date.now() + HAND_OVER_MS;
  for (;;) {
    const file = takeLock(folder);
    if (file) {
      const server = listen(folder, onLaunch);
      return {
        stopListening: () => server.close(),
        release: () => {
          server.close();
          file.close();
        },
      };
    }
    // The other one may still be starting, or may be ending; in the second case the lock becomes free.
    if ((await sendLaunch(folder, argv)) || Date.now() > end) return null;
    await delay(100);
  }
}
