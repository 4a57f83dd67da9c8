// The tools of the stand-in. Where they may reach is for whoever is asked, as with the real one.
import { exec } from "node:child_process";
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, relative, resolve } from "node:path";

/** "**" crosses folders, "*" does not. */
function matches(path, pattern) {
  const parts = pattern.split(/(\*\*\/|\*\*|\*)/).map((part) => {
    if (part === "**/") return "(?:.*/)?";
    if (part === "**") return ".*";
    return part === "*" ? "[^/]*" : part.replace(/[.+?^${}()|[\]\\]/g, "\\$&");
  });
  return new RegExp(`^${parts.join("")}$`, "i").test(path);
}

/**
 * Patterns are written from the working folder with forward slashes, so paths are brought into
 * that form on Windows too.
 */
const here = (path) => relative(process.cwd(), path).replaceAll("\\", "/");
const isHidden = (path, deny) =>
  deny.some((rule) => {
    // Only rules of the form "Read(pattern)" hide files; others are passed over here.
    const pattern = /^Read\((.*)\)$/.exec(rule)?.[1];
    return pattern !== undefined && matches(here(path), pattern);
  });

/**
 * A tool is refused by its bare name, and a read also by a pattern that fits its path. Searches
 * aren't refused for such a pattern but leave the hidden files out.
 */
export const isRefused = (tool, input, deny) =>
  deny.includes(tool) || (tool === "Read" && isHidden(resolve(String(input.file_path)), deny));

/** Like the real search, it follows no link. */
function filesBelow(folder, deny) {
  return readdirSync(folder, { withFileTypes: true }).flatMap((entry) => {
    const path = resolve(folder, entry.name);
    if (entry.isDirectory()) return filesBelow(path, deny);
    // A link counts as neither folder nor file here, so it drops out.
    return entry.isFile() && !isHidden(path, deny) ? [path] : [];
  });
}

const TOOLS = {
  Read: ({ file_path }) => readFileSync(resolve(file_path), "utf8"),
  Glob: ({ pattern, path = "." }, deny) =>
    filesBelow(resolve(path), deny)
      .filter((file) => matches(here(file), pattern))
      .join("\n"),
  Grep: ({ pattern, path = "." }, deny) =>
    filesBelow(resolve(path), deny)
      .flatMap((file) => {
        const lines = readFileSync(file, "utf8").split("\n");
        // Looks for the text as it stands, not for a regular expression.
        return lines.filter((line) => line.includes(pattern)).map((line) => `${file}: ${line}`);
      })
      .join("\n"),
  Write({ file_path, content }) {
    mkdirSync(dirname(resolve(file_path)), { recursive: true });
    writeFileSync(resolve(file_path), content);
    return `wrote ${resolve(file_path)}`;
  },
  Edit({ file_path, old_string, new_string }) {
    const before = readFileSync(resolve(file_path), "utf8");
    if (!before.includes(old_string)) throw new Error("The text to replace is not in the file.");
    // Replaces only the first occurrence. The function keeps signs such as "$&" in the new text
    // from being read as replacement patterns.
    writeFileSync(
      resolve(file_path),
      before.replace(old_string, () => new_string),
    );
    return `edited ${resolve(file_path)}`;
  },
  // A command that fails rejects with what it wrote to its error stream; one that succeeds shows
  // that stream only if its output is empty.
  Bash: ({ command }) =>
    new Promise((resolve, reject) =>
      exec(command, (error, out, err) => (error ? reject(new Error(err || error.message)) : resolve(out || err))),
    ),
};

/** The result as the conversation shows it. */
export async function runTool(tool, input, deny) {
  // Whatever a tool throws, an unknown name included, becomes an error result, so the turn can go
  // on.
  try {
    if (!TOOLS[tool]) throw new Error(`The stand-in has no tool ${tool}.`);
    return { content: [{ type: "text", text: await TOOLS[tool](input, deny) }] };
  } catch (error) {
    return { content: error.message, is_error: true };
  }
}
