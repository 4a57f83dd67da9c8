// `npm start` and `npm run dev`: the local engine with its sample workspace, and the client.
import { fork } from "node:child_process";
import { mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { createServer as createPortFinder } from "node:net";
import { join } from "node:path";
import { buildAll } from "./build.mjs";
import { ensureBrowser, ensurePackages, root, stop } from "./setup.mjs";

const isDev = process.argv.includes("--dev");
await ensurePackages();
await buildAll({ pages: !isDev });
process.env.QOR_BROWSER = await ensureBrowser();

const home = join(root, ".tamberlyn");
mkdirSync(home, { recursive: true, mode: 0o700 });
const children = [];
let ending = false;
function end(code = 0) {
  if (ending) return;
  ending = true;
  for (const child of children) child.kill("SIGTERM");
  process.exitCode = code;
}
process.on("SIGINT", () => end());
process.on("SIGTERM", () => end());
// Ending npm alone would otherwise leave the engine and the client behind.
const parent = process.ppid;
setInterval(() => process.ppid === parent || end(), 1000).unref();

/** The engine of another start in this folder, when it still answers: two starts open one client. */
const runningFile = join(home, "running.json");
async function runningEngine() {
  try {
    const { url } = JSON.parse(readFileSync(runningFile, "utf8"));
    const answer = await fetch(`${url}/api/health`, { signal: AbortSignal.timeout(2000) });
    return answer.ok ? url : null;
  } catch {
    return null;
  }
}

function freePort() {
  return new Promise((resolve, reject) => {
    const finder = createPortFinder().on("error", reject);
    finder.listen(0, "127.0.0.1", () => {
      const { port } = finder.address();
      finder.close(() => resolve(port));
    });
  });
}

/** Starts one of the built programs; both tell their first news over the process channel. */
function startProgram(name, args, env) {
  const child = fork(join(root, "dist/node", `${name}.js`), args, { cwd: root, env: { ...process.env, ...env } });
  children.push(child);
  const ready = new Promise((resolve) => {
    child.once("message", resolve);
    child.once("exit", () => resolve(null));
  });
  return { child, ready };
}

let engineUrl = process.env.QOR_ENGINE_URL ?? (await runningEngine());
if (engineUrl && !process.env.QOR_ENGINE_URL) console.log("Tamberlyn runs already; its window comes to the front.");
if (!engineUrl) {
  const engine = startProgram("engine", ["--data", join(home, "engine")]);
  const news = await engine.ready;
  if (!news) stop("The local engine did not start; it says why above.");
  engineUrl = news.url;
  writeFileSync(runningFile, JSON.stringify({ url: engineUrl }));
  engine.child.on("exit", () => {
    rmSync(runningFile, { force: true });
    if (!ending) console.log("The local engine has ended; the client reconnects when it is back.");
  });
}

const env = {
  QOR_ENGINE_URL: engineUrl,
  QOR_USER_DATA: process.env.QOR_USER_DATA ?? join(home, "client"),
  QOR_KEYRING_FILE: process.env.QOR_KEYRING_FILE ?? join(home, "keyring"),
};
if (isDev) {
  const { createServer } = await import("vite");
  const server = await createServer({ configFile: join(root, "vite.config.ts") });
  await server.listen();
  env.QOR_PAGES_URL = server.resolvedUrls.local[0];
  console.log(`Pages reload on change: ${env.QOR_PAGES_URL}`);
}

const isHeadless =
  process.env.QOR_HEADLESS === "1" ||
  (process.platform === "linux" && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY);
if (isHeadless)
  Object.assign(env, { QOR_HEADLESS: "1", QOR_DEBUG_PORT: process.env.QOR_DEBUG_PORT ?? String(await freePort()) });

const client = startProgram(
  "host",
  process.argv.slice(2).filter((arg) => arg !== "--dev"),
  env,
);
client.child.on("exit", (code) => {
  end(code ?? 0);
  // The page server of development keeps the process alive otherwise.
  setTimeout(() => process.exit(), 1000).unref();
});

if (isHeadless) {
  const { takePicture } = await import("./picture.mjs");
  const file = join(home, "window.png");
  console.log("There is no display, so the client runs without a window.");
  takePicture(Number(env.QOR_DEBUG_PORT), file)
    .then(() => console.log(`A picture of its window: ${file}`))
    .catch((error) => ending || console.log(`No picture of its window could be taken: ${error.message}`));
}
