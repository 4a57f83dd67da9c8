/*
 * Starts real engine processes through `openEngine` and checks who starts, finds, revives and
 * shares them when engines crash, ports are taken or starts overlap. The callbacks in `program`
 * fork the built engine, add it to `engines` and keep the promise of its readiness in `started`;
 * `besides` and `visit` vary them. The tests run in order and share `home`, the ports and the flag
 * `isEnding`, so several await `started` first: an earlier engine may still be coming up. An
 * engine that ends while its opener's `isEnding` gives false is started again, so a test that
 * wants it down raises the flag first.
 */
import { type ChildProcess, fork, spawn } from "node:child_process";
import { createHash } from "node:crypto";
import { once } from "node:events";
import { cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { createServer, type Server } from "node:http";
import { createServer as createSecureServer } from "node:https";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { fileURLToPath } from "node:url";
import { afterAll, expect, onTestFinished, test } from "vitest";
import { readCertificate } from "../engine/core/certificate";
import { clientEnvironment, type EngineAddresses, openEngine } from "../scripts/local-engine.mjs";
import { forget, freePort, seesText, signIn, startClient } from "./client";
import { openChannel, write } from "./together-window";

const home = mkdtempSync(join(tmpdir(), "tamberlyn-start-"));
/** Not the usual ones: another engine of this machine would take them as soon as this one crashes. */
const ports = ["--port", String(await freePort()), "--https-port", String(await freePort())];
/**
 * In the order of their starts, ended ones included; tests count them to see how often an engine
 * was started.
 */
const engines: ChildProcess[] = [];
/** What they have printed. */
let output = "";
/**
 * Read through `program.isEnding` at each call, so a test can switch it while earlier openings are
 * still watching their engine.
 */
let isEnding = false;
/** When the latest of them has started. */
let started: Promise<unknown>;

const program = {
  isEnding: () => isEnding,
  failed: () => {},
  start(args: string[]) {
    // Arguments that already name a port are kept, so that an engine can come back where it was;
    // others get this file's ports.
    const all = args.includes("--port") ? args : [...args, ...ports];
    const child = fork(fileURLToPath(new URL("../dist/node/engine.js", import.meta.url)), all, { silent: true });
    engines.push(child);
    child.stdout?.on("data", (chunk) => (output += chunk));
    // An engine reports its addresses in its first message. If it exits before that, the result is
    // null instead of a promise that never settles.
    const ready = Promise.race([
      once(child, "message").then(([news]): EngineAddresses => news),
      once(child, "exit").then(() => null),
    ]);
    started = ready;
    return { child, ready };
  },
};

/** For an engine beside the one that holds the usual ports of this file. */
const besides = {
  ...program,
  start: (args: string[]) =>
    program.start(args.includes("--port") ? args : [...args, "--port", "0", "--https-port", "0"]),
};

/** Ends the latest of them, as a crash does or as its start would. */
async function endLatest(signal: NodeJS.Signals = "SIGTERM"): Promise<void> {
  // The latest has to be running still: for one that has already exited, the awaited event would
  // never come.
  const latest = engines.at(-1);
  latest?.kill(signal);
  if (latest) await once(latest, "exit");
}

/** For a start that ends at once: it would bring the engine back in the tests that follow. */
const visit = { ...program, isEnding: () => true };

/**
 * A refused connection counts as false, so that polls can wait for an engine to come or go.
 */
const isThere = (url = "") =>
  fetch(`${url}/api/health`).then(
    ({ ok }) => ok,
    () => false,
  );

afterAll(async () => {
  isEnding = true;
  // Only these can be waited for: one that has ended has an exit code or a signal, and emits no
  // further "exit".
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
  // The stranger answers `/api/health` with 200 as well, so such a reply alone mustn't pass for
  // the engine.
  writeFileSync(join(home, "running.json"), JSON.stringify({ url: address, httpsUrl: address }));

  const first = await openEngine(home, program);
  expect(first).toMatchObject({ wasRunning: false, url: expect.not.stringContaining(address) });
  stranger.close();
  expect(await openEngine(home, visit)).toEqual({ ...first, wasRunning: true });

  // However often: a second start finds the client running and brings nothing back.
  for (const crash of [1, 2, 3, 4]) {
    await endLatest("SIGKILL");
    await expect.poll(() => isThere(first?.url)).toBe(true);
    // One engine at first and one more for each crash: 2 after the first, 5 after the fourth. More
    // would mean that the second opening had revived one too.
    expect(engines).toHaveLength(crash + 1);
    // The next kill has to meet an engine that has fully started.
    await started;
  }
  await expect.poll(() => readFileSync(join(home, "running.json"), "utf8")).toContain(first?.url);

  // The next start needn't wait for it: it comes where it was.
  isEnding = true;
  await endLatest();
  isEnding = false;
  expect(await openEngine(home, program)).toEqual(first);
  // `openEngine` gave the old address before anything listened there; the poll then sees the
  // engine arrive.
  expect(await isThere(first?.url)).toBe(false);
  await expect.poll(() => isThere(first?.url)).toBe(true);
});

test("an engine that can't start again at once comes back later", async () => {
  await started;
  const { url } = JSON.parse(readFileSync(join(home, "running.json"), "utf8"));
  await endLatest("SIGKILL");
  // Takes the port before the replacement can, which then fails and exits with 1.
  const stranger = createServer().listen(Number(new URL(url).port), "127.0.0.1");
  await expect.poll(() => engines.at(-1)?.exitCode).toBe(1);
  stranger.close();
  await expect.poll(() => isThere(url)).toBe(true);
  await started;
});

test("a start that finds an engine running brings it back when that ends with its own start", async () => {
  await started;
  const before = engines.length;
  // The other start has ended, and its engine is about to.
  let hasEnded = false;
  const other = { ...besides, isEnding: () => hasEnded };
  const place = join(home, "other");
  const engine = await openEngine(place, other);
  expect(await openEngine(place, program)).toEqual({ ...engine, wasRunning: true });
  // From here on the first opener leaves the engine down, so only the second can revive it: one
  // engine from `besides` and one from `program` make `before + 2`.
  hasEnded = true;
  await endLatest("SIGKILL");
  await expect.poll(() => isThere(engine?.url), { timeout: 30_000 }).toBe(true);
  expect(engines).toHaveLength(before + 2);
  await started;
});

test("a start that finds one whose npm has ended waits until that is over", async () => {
  const place = join(home, "left");
  let hasEnded = false;
  const engine = await openEngine(place, { ...besides, isEnding: () => hasEnded });
  const other = spawn(process.execPath, ["-e", "setInterval(() => {}, 1000)"]);
  const note = join(place, "running.json");
  const noOne = 99_999_999;
  // The note now names a living process as the start, and as its starter a process number that
  // nobody has.
  writeFileSync(note, JSON.stringify({ ...engine, start: other.pid, starters: [noOne] }));
  const next = openEngine(place, program);
  // Half a second in which `openEngine` could settle for the running engine; `wasRunning: false`
  // below shows that it waited.
  await delay(500);
  hasEnded = true;
  await endLatest();
  other.kill();
  expect(await next).toEqual({ ...engine, wasRunning: false });
  await started;
});

test("whoever takes the ports of a crashed engine hears nothing from its client, which finds the engine again", async () => {
  const engine = await openEngine(home, visit);
  if (!engine) throw new Error(output);
  const [, email = "", password = ""] = /Sign in as (\S+) with the password (\S+)/.exec(output) ?? [];
  const env = clientEnvironment(home, engine);
  const client = await startClient({ engineUrl: engine.url, env });
  await signIn(client.page, email, password);
  await openChannel(client.page, "frost-alerts");

  isEnding = true;
  for (const one of engines) one.kill("SIGKILL");
  await expect.poll(() => isThere(engine.url)).toBe(false);
  const heard: string[] = [];
  let attempts = 0;
  const other = mkdtempSync(join(tmpdir(), "tamberlyn-other-"));
  const secure = createSecureServer(readCertificate(other));
  // The client breaks off the handshake when the certificate isn't the engine's, which the server
  // sees as this error.
  secure.on("tlsClientError", () => attempts++);
  const strangers: [Server | typeof secure, string][] = [
    [createServer(), engine.url],
    [secure, engine.httpsUrl],
  ];
  for (const [stranger, address] of strangers) {
    for (const event of ["request", "upgrade"])
      stranger.on(event, ({ url, headers }, answer) => {
        heard.push(`${url} ${headers.authorization}`);
        answer.end();
      });
    await once(stranger.listen(Number(new URL(address).port), "127.0.0.1"), "listening");
  }
  await client.page.reload();
  // Silence proves something only once the client has tried, so at least four contacts of either
  // kind come first.
  await expect.poll(() => attempts + heard.length, { timeout: 20_000 }).toBeGreaterThan(3);
  expect(heard).toEqual([]);

  for (const [stranger] of strangers) {
    stranger.close();
    // `close` only stops new connections; those still open are cut as well, before the engine
    // returns to these ports.
    stranger.closeAllConnections();
  }
  isEnding = false;
  await openEngine(home, program);
  await openChannel(client.page, "frost-alerts");
  await write(client.page, "Here again");
  await seesText(client.page, "Here again");
  await client.stop();
  forget(client);
  rmSync(other, { recursive: true });
});

test("an engine that runs is used, also when its address cannot be written down", async () => {
  const place = join(home, "full");
  // A directory by the name of the file makes writing the note fail.
  mkdirSync(join(place, "running.json"), { recursive: true });
  const engine = await openEngine(place, besides);
  expect(await isThere(engine?.url)).toBe(true);
  if (!engine) return;

  // Nor is anything written that stands there already.
  const { NODE_EXTRA_CA_CERTS: file } = clientEnvironment(place, engine, {});
  const before = statSync(file).mtimeMs;
  clientEnvironment(place, engine, {});
  expect(statSync(file).mtimeMs).toBe(before);
});

test("the engine outlives what fails in its background", async () => {
  // `--import` loads this before the engine. The throw is reported before the rejection, which
  // Node looks at only after the handler has ended, hence the order in the pattern below.
  const fails = 'process.once("message", () => { Promise.reject("a promise"); throw "a timer"; })';
  const data = join(home, "failing");
  const child = fork(
    fileURLToPath(new URL("../dist/node/engine.js", import.meta.url)),
    ["--data", data, "--port", "0", "--https-port", "0"],
    { silent: true, execArgv: ["--import", `data:text/javascript,${encodeURIComponent(fails)}`] },
  );
  engines.push(child);
  let printed = "";
  child.stderr?.on("data", (chunk) => (printed += chunk));
  const [{ url }] = await once(child, "message");
  child.send("fail");
  await expect.poll(() => printed).toMatch(/a timer.*a promise/s);
  expect(await isThere(url)).toBe(true);
});

test("no signal opens a debugger of the client or the engine, which all on this computer could use", async () => {
  const engine = engines.at(-1);
  const client = await startClient({ engineUrl: "http://127.0.0.1:9" });
  let printed = "";
  engine?.stderr?.on("data", (chunk) => (printed += chunk));
  engine?.kill("SIGUSR1");
  if (client.pid) process.kill(client.pid, "SIGUSR1");
  // Nothing announces the absence of a debugger, so half a second is left for Node's message to
  // appear.
  await new Promise((resolve) => setTimeout(resolve, 500));
  expect(printed + client.log()).not.toMatch(/debugger|inspector/i);
  await client.stop();
  forget(client);
});

test.each(["engine", "host"])("the %s ends when whoever started it is gone before it has begun", async (name) => {
  const folder = join(home, `left-${name}`);
  const env = { ...process.env, QOR_USER_DATA: folder, QOR_KEYRING_FILE: join(home, "keyring"), QOR_HEADLESS: "1" };
  const program = fileURLToPath(new URL(`../dist/node/${name}.js`, import.meta.url));
  const child = fork(program, name === "engine" ? ["--data", folder, "--port", "0", "--https-port", "0"] : [], {
    silent: true,
    env,
  });
  let printed = "";
  child.stderr?.on("data", (chunk) => (printed += chunk));
  // Closing the channel right after the fork shows the child that its starter is gone before its
  // own code has run.
  child.disconnect();
  onTestFinished(() => void child.kill("SIGKILL"));
  await once(child, "exit", { signal: AbortSignal.timeout(15_000) });
  expect([child.exitCode, printed]).toEqual([0, ""]);
});

test("two starts at the same moment share one engine", async () => {
  const folder = join(home, "twins");
  const { href: engine } = new URL("../dist/node/engine.js", import.meta.url);
  // A project folder just complete enough for the start script. The first part of the lock stamp
  // is the hash of the text in `package-lock.json`, so the two literals have to stay the same. The
  // host only prints the engine address it was given and stays alive, which is how the test learns
  // where each start led.
  const files = {
    "package.json": '{ "type": "module" }',
    "package-lock.json": "{}",
    "node_modules/.tamberlyn-lock": `${createHash("sha256").update("{}").digest("hex")} ${process.versions.modules}`,
    // There is nothing to build anew with.
    "dist/.built": "before true",
    "dist/node/engine.js": `import ${JSON.stringify(engine)};`,
    "dist/node/find-browser.js": "export const findBrowser = () => 'browser';",
    "dist/node/host.js": "console.log('client of', process.env.QOR_ENGINE_URL); setInterval(() => {}, 1000);",
  };
  for (const name of ["dist/node", "node_modules", "src", "engine", "ui", "assets"])
    mkdirSync(join(folder, name), { recursive: true });
  cpSync(fileURLToPath(new URL("../scripts", import.meta.url)), join(folder, "scripts"), { recursive: true });
  for (const [name, text] of Object.entries(files)) writeFileSync(join(folder, name), text);
  // An inherited address could make both clients agree without any engine being shared.
  const { QOR_ENGINE_URL: _, ...env } = process.env;
  const addresses = [1, 2].map(async () => {
    const child = fork(join(folder, "scripts/start.mjs"), [], { silent: true, env });
    engines.push(child);
    let printed = "";
    for (const stream of [child.stdout, child.stderr]) stream?.on("data", (chunk) => (printed += chunk));
    await expect.poll(() => printed, { timeout: 60_000 }).toMatch(/client of https:|did not start/);
    return /client of (.*)/.exec(printed)?.[1];
  });
  const [one, other] = await Promise.all(addresses);
  expect(one).toMatch(/^https:/);
  expect(other).toBe(one);
});

test("a client whose engine has to replace a damaged certificate knows the new one", async () => {
  const place = join(home, "damaged");
  const file = join(place, "engine", "certificate.json");
  const read = () => JSON.parse(readFileSync(file, "utf8"));
  let hasEnded = false;
  await openEngine(place, { ...besides, isEnding: () => hasEnded });
  hasEnded = true;
  await endLatest();
  // The key of another certificate breaks the pair, while the file stays readable JSON.
  writeFileSync(file, JSON.stringify({ ...read(), key: readCertificate(home).key }));

  const engine = await openEngine(place, besides);
  if (!engine) throw new Error(output);
  const { NODE_EXTRA_CA_CERTS: known = "" } = clientEnvironment(place, engine, {});
  // The engine may still be starting when the environment is made; a comparison before this could
  // read the old certificate.
  await started;
  expect(readFileSync(known, "utf8")).toBe(read().cert);
});
