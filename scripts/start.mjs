// `npm start` and `npm run dev`: the local engine with its sample workspace, and the client.
import { fork } from "node:child_process";
import { mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { buildOrKeepLast } from "./build.mjs";
import { standInEnvironment } from "./claude-stand-in/environment.mjs";
import { clientEnvironment, openEngine } from "./local-engine.mjs";
import { ensureBrowser, ensurePackages, root, takeTurn } from "./setup.mjs";
import { whenStarterEnds } from "./starter.mjs";

const isDev = process.argv.includes("--dev");
const hasStandIn = process.argv.includes("--claude-stand-in");
/** Started by a link: whoever opened that is gone at once, and the client's end is the end. */
const isAlone = process.argv.includes("--alone");

const children = [];
let ending = false;
function end(code = 0) {
  if (ending) return;
  ending = true;
  for (const child of children) child.kill("SIGTERM");
  process.exitCode = code;
}
const stopAll = (code) => (children.length ? end() : process.exit(code));
// Watched from the first moment: who it was can't be told any more once they have ended, and building takes a while.
const starters = isAlone ? [] : whenStarterEnds(() => stopAll());
process.on("SIGINT", () => stopAll(130));
process.on("SIGTERM", () => stopAll(143));

const home = join(root, ".tamberlyn");
const clientFolder = process.env.QOR_USER_DATA ?? join(home, "client");

/** A sentence where the person can do something about it, else all that is known. */
function explain(error) {
  if (/ENOSPC|EDQUOT|No space left/i.test(String(error))) return `The disk is full. Make room for ${root}.`;
  // The last is what Node.js answers for a folder that cannot be made on a disk that is only read.
  const isKept = /EACCES|EPERM|EROFS|Permission denied|Read-only file system|ENOENT.* mkdir/i.test(String(error));
  return isKept ? `Tamberlyn may not write in ${root}.` : error;
}

/**
 * A link starts the client in an environment that says nothing of the engine. It is to be the one with which the client was
 * started last; without a note that is the local one.
 */
function recallEngine() {
  const note = join(clientFolder, "engine.json");
  try {
    if (isAlone) Object.assign(process.env, JSON.parse(readFileSync(note, "utf8")));
    else if (process.env.QOR_ENGINE_URL) {
      const { QOR_ENGINE_URL, QOR_ENGINE_PLAIN_URL, NODE_EXTRA_CA_CERTS } = process.env;
      mkdirSync(clientFolder, { recursive: true, mode: 0o700 });
      writeFileSync(note, JSON.stringify({ QOR_ENGINE_URL, QOR_ENGINE_PLAIN_URL, NODE_EXTRA_CA_CERTS }));
    } else rmSync(note, { force: true });
  } catch {
    // There is no note, or no room for one, which only a link would miss.
  }
}

try {
  await ensurePackages();
  await buildOrKeepLast({ pages: !isDev, explain });
  process.env.QOR_BROWSER = await ensureBrowser();
  mkdirSync(home, { recursive: true, mode: 0o700 });
  recallEngine();
} catch (error) {
  console.error(explain(error));
  process.exit(1);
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

let engineEnvironment = {};
if (!process.env.QOR_ENGINE_URL) {
  // Whoever starts at the same moment finds this one's engine, once that has been noted.
  const endTurn = await takeTurn();
  const start = (args) => {
    const program = startProgram("engine", args);
    void program.ready.then(() => setImmediate(endTurn));
    return program;
  };
  const failed = () => {
    if (ending) return;
    console.error("The local engine did not start; it says why above.");
    end(1);
  };
  const engine = await openEngine(home, { start, isEnding: () => ending, failed, starters: await starters });
  if (!engine) process.exit(1);
  if (engine.wasRunning) {
    endTurn();
    console.log("Tamberlyn runs already; its window comes to the front.");
  }
  try {
    engineEnvironment = clientEnvironment(home, engine);
  } catch (error) {
    console.error(explain(error));
    end();
    process.exit(1);
  }
}

const env = {
  ...engineEnvironment,
  QOR_USER_DATA: clientFolder,
  QOR_KEYRING_FILE: process.env.QOR_KEYRING_FILE ?? join(home, "keyring"),
};
if (hasStandIn) Object.assign(env, standInEnvironment(join(home, "claude-stand-in")));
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
if (isHeadless) {
  console.log("There is no display, so the client runs without a window.");
  Object.assign(env, { QOR_HEADLESS: "1", QOR_PICTURE: join(home, "window.png") });
}

const client = startProgram(
  "host",
  process.argv.slice(2).filter((arg) => !["--dev", "--claude-stand-in", "--alone"].includes(arg)),
  env,
);
client.child.on("exit", (code) => {
  end(code ?? 0);
  // The page server of development keeps the process alive otherwise.
  setTimeout(() => process.exit(), 1000).unref();
});
