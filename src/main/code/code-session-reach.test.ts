/*
 * Searches the text of the TypeScript sources under src and ui, tests left out, for imports and
 * names that lead to code sessions, and fails when a file outside the short allowed lists has one.
 * Nothing is imported or run, so the spelling alone decides.
 */
import { readdirSync, readFileSync } from "node:fs";
import { fileURLToPath } from "node:url";
import { expect, it } from "vitest";

/** Nothing but the main window's requests may lead to a code session, so hardly any file may even name one. */
const top = fileURLToPath(new URL("../../..", import.meta.url));
const sources = ["src", "ui"].flatMap((folder) =>
  readdirSync(`${top}/${folder}`, { recursive: true, encoding: "utf8" })
    .map((file) => `${folder}/${file.replaceAll("\\", "/")}`)
    .filter((file) => /\.tsx?$/.test(file) && !/\.test\.tsx?$/.test(file)),
);
const naming = (pattern: RegExp) => sources.filter((file) => pattern.test(readFileSync(`${top}/${file}`, "utf8")));

it.each([
  [/from "[^"]*\/code-session"/, ["src/main/code/code-session-ipc.ts"]],
  [/from "[^"]*\/code-session-(?:options|proc|permissions)"/, ["src/main/code/code-session.ts"]],
  [/claude-agent-sdk/, ["src/main/code/code-session.ts"]],
])("%s stands only where it may", (pattern, allowed) => {
  // The lists must be equal, so a permitted file that drops its import fails as well.
  expect(naming(pattern)).toEqual(allowed);
});

it("is unknown to the program that hosts agents", () => {
  const harness = naming(/code.?(?:session|workspace)/i).filter((file) => file.startsWith("src/harness/"));
  expect(harness).toEqual([]);
});
