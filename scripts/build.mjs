// Builds the pages (dist/pages) and the programs that Node.js runs (dist/node). A build that is still good is kept, and the
// last one stays until the next is whole.
import { cpSync, existsSync, readdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { root, unlessDone } from "./setup.mjs";

const sources = [
  "src",
  "engine",
  "ui",
  "assets",
  "package-lock.json",
  "vite.config.ts",
  "scripts/build.mjs",
  "scripts/emoji-font.ts",
  "scripts/main-screen.ts",
  "scripts/style-layers.ts",
];
const dist = join(root, "dist");
/** As far from the sources as `dist`, so that what refers to them is right in both. */
const next = join(root, "dist-next");
const last = join(root, "dist-last");
const stampOf = (folder) => join(folder, ".built");

/** Newest change and number of files: enough to see that something was edited, added or removed. */
function fingerprint() {
  let newest = 0;
  let count = 0;
  const visit = (path) => {
    const entry = statSync(path);
    if (entry.isDirectory()) for (const name of readdirSync(path)) visit(join(path, name));
    else {
      newest = Math.max(newest, entry.mtimeMs);
      count++;
    }
  };
  for (const source of sources) if (existsSync(join(root, source))) visit(join(root, source));
  return `${newest} ${count}`;
}

async function buildPrograms(outDir) {
  const { build } = await import("vite");
  await build({
    configFile: false,
    root,
    logLevel: "warn",
    // One file loads quicker than the hundreds that these consist of.
    ssr: { noExternal: ["zod", "ws"] },
    build: {
      ssr: true,
      target: "node20",
      outDir,
      emptyOutDir: true,
      sourcemap: true,
      rolldownOptions: {
        input: {
          host: join(root, "src/main/main.ts"),
          engine: join(root, "engine/main.ts"),
          "search-program": join(root, "engine/core/search-program.js"),
          "find-browser": join(root, "src/shell/find-browser.ts"),
          "can-serve": join(root, "engine/core/can-serve.ts"),
        },
        output: { entryFileNames: "[name].js", chunkFileNames: "chunks/[name]-[hash].js" },
      },
    },
  });
}

/** The program that hosts an agent: one file that needs nothing beside it. */
export async function buildHarness(outDir = join(root, "dist/harness")) {
  const { build } = await import("vite");
  await build({
    configFile: false,
    root,
    logLevel: "warn",
    ssr: { noExternal: true },
    build: {
      ssr: join(root, "src/harness/launch-agent.ts"),
      target: "node20",
      outDir,
      emptyOutDir: true,
      rolldownOptions: { output: { entryFileNames: "launch-agent.js" } },
    },
  });
}

async function buildPages(outDir) {
  const { build } = await import("vite");
  await build({ configFile: join(root, "vite.config.ts"), logLevel: "warn", build: { outDir } });
}

/** Whether `dist` is whole, with pages if they are wanted, and made from the sources as they were at `time`. */
function isBuilt(pages, time = "") {
  if (!existsSync(stampOf(dist))) return false;
  const stamp = readFileSync(stampOf(dist), "utf8");
  return stamp.startsWith(time) && (!pages || stamp.endsWith(" true"));
}

/** Whoever is killed in the middle of it leaves a whole one that only has the wrong name. */
function putInPlace() {
  rmSync(last, { recursive: true, force: true });
  if (existsSync(dist)) renameSync(dist, last);
  renameSync(next, dist);
  rmSync(last, { recursive: true, force: true });
}

async function buildAnew(pages, time) {
  console.log("Building…");
  rmSync(next, { recursive: true, force: true });
  const mode = process.env.NODE_ENV;
  const builds = await Promise.allSettled([
    buildPrograms(join(next, "node")),
    buildHarness(join(next, "harness")),
    pages && buildPages(join(next, "pages")),
  ]);
  // Building sets it to "production", which what runs after it would inherit.
  if (mode === undefined) delete process.env.NODE_ENV;
  else process.env.NODE_ENV = mode;
  try {
    for (const { reason } of builds) if (reason) throw reason;
    // A client that runs may still need them.
    if (!pages && existsSync(join(dist, "pages")))
      cpSync(join(dist, "pages"), join(next, "pages"), { recursive: true });
    writeFileSync(stampOf(next), `${time} ${pages}`);
  } catch (error) {
    rmSync(next, { recursive: true, force: true });
    throw error;
  }
  putInPlace();
}

export async function buildAll({ pages = true } = {}) {
  const time = fingerprint();
  await unlessDone(
    () => isBuilt(pages, `${time} `),
    async () => {
      if (existsSync(stampOf(next))) putInPlace();
      if (!isBuilt(pages, `${time} `)) await buildAnew(pages, time);
    },
  );
}

/** Builds, or says why that failed and leaves the last whole build in place; without one it fails. */
export async function buildOrKeepLast({ pages, explain }) {
  try {
    await buildAll({ pages });
  } catch (error) {
    if (!isBuilt(pages)) throw error;
    console.error(explain(error));
    console.error("So Tamberlyn could not be built anew and starts as it was before the last changes.");
  }
}

if (process.argv[1] === fileURLToPath(import.meta.url)) await buildAll();
