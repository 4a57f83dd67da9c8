import * as fs from "node:fs";
import { createSecretStore } from "./index";
import { TestKeychain } from "./test-keychain";

/** A process of its own that writes into a store, as the tests of several processes need it. */
export interface WriterTask {
  dir: string;
  secrets: Record<string, string>;
  lockTimeoutMs: number;
  lockStaleMs: number;
  /** Before this one of its file operations the process kills itself. */
  dieAt?: number;
  /** Before it first moves a new blob into place it stands still, as a blocked process does, until this file is there. */
  stopUntil?: string;
}

const task: WriterTask = JSON.parse(process.argv[2] ?? "");
const standStill = (ms: number) => Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, ms);
let operations = 0;

function beforeOperation(name: string | symbol, args: unknown[]): void {
  operations++;
  if (operations === task.dieAt) {
    process.kill(process.pid, "SIGKILL");
    standStill(60_000);
  }
  if (task.stopUntil && name === "renameSync" && String(args[1]).endsWith(".json") && /commit/.test(String(args[0]))) {
    process.stdout.write("stopped\n");
    while (!fs.existsSync(task.stopUntil)) standStill(10);
    task.stopUntil = undefined;
  }
}

const files = new Proxy(fs, {
  get(target, name) {
    const operation: unknown = Reflect.get(target, name);
    if (typeof operation !== "function") return operation;
    return (...args: unknown[]) => {
      beforeOperation(name, args);
      return operation(...args);
    };
  },
});

const { dir, lockTimeoutMs, lockStaleMs } = task;
const store = createSecretStore({ keychainService: new TestKeychain(), dir, files, lockTimeoutMs, lockStaleMs });
for (const [key, value] of Object.entries(task.secrets)) await store.setSecret(key, value);
process.stdout.write(`done after ${operations}\n`);
