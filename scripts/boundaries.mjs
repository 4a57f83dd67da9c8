// Who may import what: the folders of this project and what each may know. Exits with 1 and a line for each breach.
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { dirname, join, relative, resolve } from "node:path";
import { root } from "./setup.mjs";

const groups = ["channels", "agents", "work", "code", "apps", "personal", "console"];

/** For a folder, the folders it may import; a name with a file allows that file alone. */
const allowed = {
  "src/shared": [],
  "src/shell": ["src/shared"],
  "src/main": ["src/shared", "src/shell/index"],
  "src/harness": ["src/shared"],
  "ui/core": ["src/shared", ...groups.map((group) => `ui/${group}/index`)],
  ...Object.fromEntries(
    groups.map((group) => [
      `ui/${group}`,
      ["src/shared", "ui/core", ...groups.filter((other) => other !== group).map((other) => `ui/${other}/index`)],
    ]),
  ),
  "ui/static": [],
  engine: ["src/shared"],
};

const importPattern =
  /(?:^|[\s;}])(?:import|export)\s(?:[^"';]*?\sfrom\s)?\s*["']([^"']+)["']|\bimport\(\s*["']([^"']+)["']/g;

function* sourceFiles(folder) {
  if (!existsSync(join(root, folder))) return;
  for (const entry of readdirSync(join(root, folder), { withFileTypes: true })) {
    const path = `${folder}/${entry.name}`;
    if (entry.isDirectory()) yield* sourceFiles(path);
    else if (/\.tsx?$/.test(entry.name)) yield path;
  }
}

function target(file, specifier) {
  if (specifier.startsWith("@shared/")) return `src/shared/${specifier.slice(8)}`;
  if (specifier === "@core") return "ui/core/index";
  if (!specifier.startsWith(".")) return null;
  return relative(root, resolve(root, dirname(file), specifier)).replaceAll("\\", "/");
}

const breaches = [];
for (const [folder, may] of Object.entries(allowed))
  for (const file of sourceFiles(folder)) {
    // A test may look at whatever it needs to build its scene.
    if (/\.test\.tsx?$/.test(file)) continue;
    for (const match of readFileSync(join(root, file), "utf8").matchAll(importPattern)) {
      const to = target(file, match[1] ?? match[2]);
      if (!to || to.startsWith(`${folder}/`) || to === folder) continue;
      const fits = (rule) => to === rule || to.startsWith(`${rule}/`) || `${to}/index` === rule;
      if (!may.some(fits)) breaches.push(`${file} may not import ${to}`);
    }
  }
for (const breach of breaches) console.error(breach);
process.exit(breaches.length ? 1 : 0);
