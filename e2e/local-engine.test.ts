import { type ChildProcess, fork } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { afterAll, expect, test } from "vitest";
import { type EngineAddresses, openEngine } from "../scripts/local-engine.mjs";
import { freePort } from "./client";

const home = mkdtempSync(join(tmpdir(), "tamberlyn-start-"));
const engines: ChildProcess[] = [];
let isEnding = false;
/** When the latest of them has started. */
let started: Promise<unknown>;

const program = {
  isEnding: () => isEnding,
  failed: () => {},
  start(args: string[]) {
    const child = fork(fileURLToPath(new URL("../dist/node/engine.js", import.meta.url)), args, { silent: true });
    engines.push(child);
    const ready = Promise.race([
      once(child, "message").then(([news]): EngineAddresses => news),
      once(child, "exit").then(() => null),
    ]);
    started = ready;
    return { child, ready };
  },
};

const isThere = (url = "") =>
  fetch(`${url}/api/health`).then(
    ({ ok }) => ok,
    () => false,
  );

afterAll(async () => {
  isEnding = true;
  const running = engines.filter(({ exitCode, signalCode }) => exitCode === null && signalCode === null);
  for (const engine of running) engine.kill();
  await Promise.all(running.map((engine) => once(engine, "exit")));
  rmSync(home, { recursive: true, force: true });
});

test("a crashed engine comes back at its address, and no other program is taken for it", async () => {
  // Whatever listens where the engine of this folder once did.
  const port = await freePort();
  const stranger = createServer((_request, response) => response.end("{}")).listen(port, "127.0.0.1");
  const address = `http://127.0.0.1:${port}`;
  writeFileSync(join(home, "running.json"), JSON.stringify({ url: address, httpsUrl: address }));

  const first = await openEngine(home, program);
  expect(first).toMatchObject({ wasRunning: false, url: expect.not.stringContaining(address) });
  stranger.close();
  expect(await openEngine(home, program)).toEqual({ ...first, wasRunning: true });

  // However often: a second start finds the client running and brings nothing back.
  for (const crash of [1, 2, 3, 4]) {
    engines.at(-1)?.kill("SIGKILL");
    await expect.poll(() => isThere(first?.url)).toBe(false);
    await expect.poll(() => isThere(first?.url)).toBe(true);
    expect(engines).toHaveLength(crash + 1);
    await started;
  }
  await expect.poll(() => readFileSync(join(home, "running.json"), "utf8")).toContain(first?.url);

  // The next start needn't wait for it: it comes where it was.
  isEnding = true;
  engines.at(-1)?.kill();
  await expect.poll(() => isThere(first?.url)).toBe(false);
  isEnding = false;
  expect(await openEngine(home, program)).toEqual(first);
  expect(await isThere(first?.url)).toBe(false);
  await expect.poll(() => isThere(first?.url)).toBe(true);
});
