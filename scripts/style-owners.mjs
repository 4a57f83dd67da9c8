// Whose class is whose. The kit's sheets lie in ui/core; a group's sheet begins each selector with a class that the
// components in the sheet's folder give, so that it changes nothing but its own.
import { readdirSync, readFileSync } from "node:fs";
import { dirname, join } from "node:path";

/** The parts of a text between the commas that stand in no brackets. */
function splitList(text) {
  let depth = 0;
  const parts = [""];
  for (const sign of text) {
    if ("([".includes(sign)) depth++;
    if (")]".includes(sign)) depth--;
    if (sign === "," && depth === 0) parts.push("");
    else parts[parts.length - 1] += sign;
  }
  return parts.map((part) => part.trim());
}

function selectorsOf(sheet) {
  const css = sheet.replace(/\/\*[\s\S]*?\*\/|"[^"]*"/g, "");
  return [...css.matchAll(/(?<=^|[{};])\s*([^{};@]+)\{/g)].flatMap(([, list]) => splitList(list));
}

const classesOf = (selector) => [...selector.matchAll(/\.([a-z][\w-]*)/gi)].map(([, name]) => name);

/** One line for each selector that reaches into what is not its own; `root` is the folder that holds `ui`. */
export function findStrayStyles(root) {
  const files = readdirSync(join(root, "ui"), { recursive: true })
    .map((file) => `ui/${file.replaceAll("\\", "/")}`)
    .filter((file) => /\.(?:css|tsx?)$/.test(file) && !/\.test\.tsx?$/.test(file))
    .map((file) => ({ file, text: readFileSync(join(root, file), "utf8") }));
  const isSheet = ({ file }) => file.endsWith(".css");
  const isKit = ({ file }) => file.startsWith("ui/core/");
  const sheets = files.filter(isSheet);
  const kit = new Set(sheets.filter(isKit).flatMap(({ text }) => selectorsOf(text).flatMap(classesOf)));

  const breaches = [];
  /** For a class, the group that defines it. */
  const owners = new Map();
  for (const sheet of sheets.filter((sheet) => !isKit(sheet))) {
    const folder = `${dirname(sheet.file)}/`;
    const group = sheet.file.split("/")[1];
    /** Words of the code beside it; of `tone-${name}` that is "tone-". */
    const given = new Set(
      files
        .filter((other) => !isSheet(other) && other.file.startsWith(folder))
        .flatMap(({ text }) => text.match(/[a-z][\w-]*/gi) ?? []),
    );
    for (const selector of selectorsOf(sheet.text)) {
      // The classic look is a state of the whole page, as a theme is.
      const [first] = classesOf(selector.replace(/^\.classic /, ""));
      const isGiven = given.has(first) || given.has(first?.replace(/[^-]+$/, ""));
      const owner = owners.get(first) ?? group;
      if (first && !kit.has(first) && isGiven && owner === group) owners.set(first, group);
      else if (isGiven && owner !== group)
        breaches.push(`${sheet.file} may not define .${first}, which ui/${owner} has`);
      else
        breaches.push(
          `${sheet.file} may not style "${selector}": it has to begin with a class that the components in ${folder} give` +
            (kit.has(first) ? `, and .${first} is the kit's` : ""),
        );
    }
  }
  return breaches;
}
