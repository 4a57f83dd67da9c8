// Builds the pages (dist/pages) and the programs that Node.js runs (dist/node). A build that is still good is kept.
import { existsSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { root } from "./setup.mjs";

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
const stampFile = join(root, "dist", ".built");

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

export async function buildPrograms() {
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
      outDir: join(root, "dist/node"),
      emptyOutDir: true,
      sourcemap: true,
      rolldownOptions: {
        input: {
          host: join(root, "src/main/main.ts"),
          engine: join(root, "engine/main.ts"),
          "find-browser": join(root, "src/shell/find-browser.ts"),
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

export async function buildPages() {
  const { build } = await import("vite");
  await build({ configFile: join(root, "vite.config.ts"), logLevel: "warn" });
}

export async function buildAll({ pages = true } = {}) {
  const now = `${fingerprint()} ${pages}`;
  if (existsSync(stampFile) && readFileSync(stampFile, "utf8") === now) return;
  console.log("Building…");
  rmSync(stampFile, { force: true });
  const mode = process.env.NODE_ENV;
  await Promise.all([buildPrograms(), buildHarness(), pages && buildPages()]);
  // Building sets it to "production", which what runs after it would inherit.
  if (mode === undefined) delete process.env.NODE_ENV;
  else process.env.NODE_ENV = mode;
  writeFileSync(stampFile, now);
}

if (process.argv[1] === fileURLToPath(import.meta.url)) await buildAll();
