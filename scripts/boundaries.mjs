// Who may import what, and whose look a style sheet may change: the folders of this project and what each may know.
// Exits with 1 and a line for each breach.
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { dirname, join, relative, resolve } from "node:path";
import { root } from "./setup.mjs";
import { findStrayStyles } from "./style-owners.mjs";

const groups = ["crewline", "channels", "agents", "work", "code", "apps", "personal", "console"];
const groupIndexes = (but) => groups.filter((group) => group !== but).map((group) => `ui/${group}/index`);

/** For a folder, the folders it may import; a name with a file allows that file alone. */
const allowed = {
  "src/shared": [],
  "src/shell": ["src/shared"],
  "src/main": ["src/shared", "src/shell/index"],
  "src/harness": ["src/shared"],
  "ui/core": ["src/shared"],
  ...Object.fromEntries(
    groups.map((group) => [`ui/${group}`, ["src/shared", "ui/core/index", ...groupIndexes(group)]]),
  ),
  "ui/app": ["src/shared", "ui/core/index", "ui/core/look/pieces-page", ...groupIndexes()],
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
/** For a group, the other groups that it imports, each with the file that does so first. */
const used = new Map(groups.map((group) => [group, new Map()]));
for (const [folder, may] of Object.entries(allowed))
  for (const file of sourceFiles(folder)) {
    // A test may look at whatever it needs to build its scene.
    if (/\.test\.tsx?$/.test(file)) continue;
    for (const match of readFileSync(join(root, file), "utf8").matchAll(importPattern)) {
      const to = target(file, match[1] ?? match[2]);
      if (!to || to.startsWith(`${folder}/`) || to === folder) continue;
      const fits = (rule) => to === rule || to.startsWith(`${rule}/`) || `${to}/index` === rule;
      if (!may.some(fits)) breaches.push(`${file} may not import ${to}`);
      const [from, other] = [folder, to].map((path) => path.split("/")[1]);
      if (folder.startsWith("ui/") && used.has(from) && used.has(other) && !used.get(from).has(other))
        used.get(from).set(other, file);
    }
  }

/** Groups that need each other can neither be read nor loaded apart. */
function findCircle(group, way = []) {
  if (way.includes(group)) return [...way.slice(way.indexOf(group)), group];
  for (const other of used.get(group).keys()) {
    const circle = findCircle(other, [...way, group]);
    if (circle) return circle;
  }
  return null;
}
for (const group of groups) {
  const circle = findCircle(group);
  if (!circle) continue;
  const steps = circle.slice(1).map((to, at) => `${used.get(circle[at]).get(to)} needs ui/${to}`);
  breaches.push(`a circle of groups: ${steps.join(", ")}`);
  break;
}
breaches.push(...findStrayStyles(root));
for (const breach of breaches) console.error(breach);
process.exit(breaches.length ? 1 : 0);
