// What a fresh clone lacks, brought in by Node.js alone: nothing here may need a package.
import { spawn, spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import { existsSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { fileURLToPath, pathToFileURL } from "node:url";
import { takeTurn as takeTurnIn } from "./turn.mjs";

export const root = fileURLToPath(new URL("..", import.meta.url));

/** Runs a program to its end; its output is the user's to read. */
export function run(command, args, options = {}) {
  return new Promise((resolve, reject) => {
    // npm is a script on Windows, which only a shell starts; the arguments are all ours.
    const child = spawn(command, args, {
      cwd: root,
      stdio: "inherit",
      shell: process.platform === "win32",
      ...options,
    });
    child.on("error", reject);
    child.on("exit", (code, signal) => resolve(code ?? (signal ? 1 : 0)));
  });
}

/** Ends the program with a sentence for the person who started it. */
export function stop(sentence) {
  console.error(sentence);
  process.exit(1);
}

/** Waits until no other start in this folder is at work. Gives the way to let the next one go on. */
export const takeTurn = () => takeTurnIn(join(root, ".tamberlyn", "turns"));

/** Two starts at once would write into each other's files: the second one waits, and finds it done. */
export async function unlessDone(isDone, work) {
  if (isDone()) return;
  const endTurn = await takeTurn();
  try {
    if (!isDone()) await work();
  } finally {
    endTurn();
  }
}

export async function ensurePackages() {
  if (Number(process.versions.node.split(".")[0]) < 20)
    stop(`Tamberlyn needs Node.js 20 or later; this is ${process.version}.`);
  // What builds the pages takes the rest of the path for something else.
  if (/[#?]/.test(root)) stop(`Tamberlyn can't be built where a folder has # or ? in its name. Move it out of ${root}`);
  const digest = createHash("sha256")
    .update(readFileSync(join(root, "package-lock.json")))
    .digest("hex");
  // Native packages are made for one line of versions of Node.js.
  const lock = `${digest} ${process.versions.modules}`;
  const stamp = join(root, "node_modules", ".tamberlyn-lock");
  await unlessDone(
    () => existsSync(stamp) && readFileSync(stamp, "utf8") === lock,
    () => installPackages(stamp, lock),
  );
}

async function installPackages(stamp, lock) {
  console.log("Installing packages (a minute or two the first time)…");
  // A native package that finds no ready build compiles itself; the headers that came with Node.js save a download.
  const prefix = dirname(dirname(process.execPath));
  const headers = existsSync(join(prefix, "include", "node", "node.h")) ? { npm_config_nodedir: prefix } : {};
  // What is there already stays: only a fresh folder is filled anew.
  const verb = existsSync(join(root, "node_modules")) ? "install" : "ci";
  const options = { env: { ...headers, ...process.env } };
  const quiet = ["--no-audit", "--no-fund", "--loglevel=error"];
  // The program is built here, whatever the machine usually leaves out.
  const code = await run("npm", [verb, "--include=dev", ...quiet], options);
  if (code !== 0 || !(await ensureDatabase(quiet, options)))
    stop("The packages could not be installed; npm says why above.");
  writeFileSync(stamp, lock);
}

/** It may have been made for another version of Node.js, or not at all where no package may run scripts. */
async function ensureDatabase(quiet, options) {
  const folder = join(root, "node_modules", "better-sqlite3");
  const { default: Database } = await import(pathToFileURL(join(folder, "lib", "index.js")).href);
  try {
    new Database(":memory:").close();
    return true;
  } catch {
    // Programs that still run keep the old file; written over, it would end them.
    rmSync(join(folder, "build"), { recursive: true, force: true });
    return (await run("npm", ["rebuild", "better-sqlite3", "--ignore-scripts=false", ...quiet], options)) === 0;
  }
}

/** Gives the browser's path. Needs the built programs, since the shell knows where browsers live. */
export async function ensureBrowser() {
  const { findBrowser } = await import("../dist/node/find-browser.js");
  const found = findBrowser();
  if (found) return found;
  const isRootOnDebian = process.platform === "linux" && process.getuid?.() === 0 && existsSync("/etc/debian_version");
  if (isRootOnDebian) {
    console.log("Installing Chromium…");
    const quiet = { env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" } };
    spawnSync("apt-get", ["update", "-qq"], quiet);
    if (
      (await run("apt-get", ["install", "-y", "-qq", "chromium"], {
        ...quiet,
        stdio: ["ignore", "ignore", "inherit"],
      })) === 0
    ) {
      const installed = findBrowser();
      if (installed) return installed;
    }
  }
  return stop("Tamberlyn needs Chromium, Chrome, Edge or Brave: install one of them, or name yours in QOR_BROWSER.");
}
