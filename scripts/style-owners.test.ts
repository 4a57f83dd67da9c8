/*
 * Writes a small `ui` tree for each case, puts one selector into the report's sheet and looks at
 * the lines that findStrayStyles gives back. The other sheets raise no line themselves, so what
 * comes back is about that selector.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { findStrayStyles } from "./style-owners.mjs";

/** What is refused of a report's sheet, beside a kit with a button and another group with a task. */
function refusedOf(selector: string): string[] {
  const root = mkdtempSync(join(tmpdir(), "tamberlyn-styles-"));
  onTestFinished(() => rmSync(root, { recursive: true, force: true }));
  // The comment and the quoted ".btn {" must not be read as selectors. The component lies a folder
  // below its sheet and still counts, and its "tone-" is what lets .tone-loud pass.
  const files = {
    "ui/core/look.css": ".btn, .row > .btn { color: red }",
    "ui/agents/task/task.tsx": 'export const Task = () => <p className="task" />;',
    "ui/agents/task/task.css": ".task { color: red }",
    "ui/work/report/parts/report.tsx": `export const Report = () => <p className={"report task tone-" + tone} />;`,
    "ui/work/report/report.css": `/* .btn { } */ @media print { ${selector} { content: ".btn {" } }`,
  };
  for (const [file, text] of Object.entries(files)) {
    mkdirSync(dirname(join(root, file)), { recursive: true });
    writeFileSync(join(root, file), text);
  }
  return findStrayStyles(root);
}

test.each([
  ".report",
  ".report > .btn, .report:not(:hover, .row) .btn",
  ".classic .report",
  "button.tone-loud",
  ".report:is(.row *)",
])("a sheet may style its own: %s", (selector) => expect(refusedOf(selector)).toEqual([]));

test.each([
  [".btn", "the kit's"],
  [".report, .classic .btn", "the kit's"],
  [".row .report", "the kit's"],
  ["button", "has to begin with a class"],
  [".elsewhere", "has to begin with a class"],
  [".task", "ui/agents has"],
])("a sheet may not reach out: %s", (selector, why) => {
  // Exactly one line: of ".report, .classic .btn" only the second part is refused.
  expect(refusedOf(selector)).toEqual([expect.stringContaining(why)]);
});
