import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import * as files from "node:fs/promises";
import { tmpdir } from "node:os";
import path, { join } from "node:path";
import { afterAll, describe, expect, it } from "vitest";
import { decide } from "./code-session-policy";

const top = realpathSync(mkdtempSync(join(tmpdir(), "code-policy-")));
const root = join(top, "proj");
afterAll(() => rmSync(top, { recursive: true }));
for (const folder of ["proj/src", "outside/deep"]) mkdirSync(join(top, folder), { recursive: true });
for (const file of ["proj/src/a.txt", "outside/x.txt", "proj/.env"]) writeFileSync(join(top, file), "text");
symlinkSync(join(top, "outside"), join(root, "link"));
symlinkSync(join(top, "outside/deep"), join(root, "deep"));
symlinkSync(join(top, "outside/new.md"), join(root, "plan.md"));
symlinkSync(join(root, ".env"), join(root, "harmless"));
symlinkSync(join(top, "outside"), join(root, "\u00e9"));

const context = { rootReal: root, files, rules: path };
const judge = (tool: string, input: unknown) => decide(tool, input, context);

describe("a call that leads out of the folder is never offered", () => {
  it.each<[string, object, string]>([
    ["Read", { file_path: join(top, "outside/x.txt") }, "outside-root"],
    ["Read", { file_path: `${root}/../outside/x.txt` }, "outside-root"],
    ["Read", { file_path: "../outside/x.txt" }, "outside-root"],
    ["Read", { file_path: "link/x.txt" }, "outside-root"],
    // The system would open outside/x.txt here.
    ["Read", { file_path: "deep/../x.txt" }, "outside-root"],
    ["Write", { file_path: `${root}/deep/../new.txt`, content: "x" }, "outside-root"],
    ["Read", { file_path: "~/x" }, "outside-root"],
    ["Read", { file_path: "~" }, "outside-root"],
    ["Read", { file_path: "//server/share" }, "outside-root"],
    ["Read", { file_path: "\\\\?\\C:\\x" }, "outside-root"],
    ["Write", { file_path: "plan.md", content: "x" }, "outside-root"],
    ["Write", { file_path: "link/new/n.txt", content: "x" }, "outside-root"],
    ["Read", { file_path: ".env" }, "denied"],
    ["Read", { file_path: "harmless" }, "denied"],
    ["Write", { file_path: ".git/hooks/pre-commit", content: "x" }, "denied"],
    ["Edit", { file_path: ".claude/settings.json" }, "denied"],
    ["NotebookEdit", { notebook_path: "src/id_rsa" }, "denied"],
    ["Write", { file_path: "a:b", content: "x" }, "bad-path"],
    ["Write", { file_path: "nul.txt", content: "x" }, "bad-path"],
    ["Read", { file_path: "" }, "bad-path"],
    // Trimmed or composed by the tool, these lead elsewhere.
    ["Read", { file_path: `\t${top}/outside/x.txt` }, "bad-path"],
    ["Grep", { pattern: "x", path: "\ufeff~/x" }, "bad-path"],
    ["Read", { file_path: "e\u0301/x.txt" }, "outside-root"],
    ["Read", { file_path: "a\0b" }, "bad-path"],
    ["Read", { file_path: `x${"/x".repeat(2_100)}` }, "bad-path"],
    ["Read", { file_path: "n/".repeat(70) }, "bad-path"],
    ["Read", {}, "bad-path"],
    ["Grep", { pattern: "x", path: "../outside" }, "outside-root"],
    ["Grep", { pattern: "..", glob: "../*" }, "outside-root"],
    ["Glob", { pattern: "../**/*" }, "outside-root"],
    ["Glob", { pattern: "{..,x}/**/*" }, "outside-root"],
    ["Glob", { pattern: "{/etc,x}/*" }, "outside-root"],
    ["Glob", { pattern: "{x, C:\\y}/*", path: "src" }, "outside-root"],
    ["Glob", { pattern: "/etc/*" }, "outside-root"],
    ["Bash", { command: "  " }, "bad-command"],
    ["Bash", { command: "x".repeat(8_001) }, "command-too-long"],
  ])("%s %j", async (tool, input, reason) => {
    const verdict = await judge(tool, input);
    expect(verdict).toEqual({
      action: "deny",
      reason,
      message: `Denied by the code workspace policy (${reason}).`,
    });
  });
});

it("lets it look around inside", async () => {
  for (const [tool, input] of [
    ["Read", { file_path: join(root, "src/a.txt") }],
    ["Glob", { pattern: "**/*.ts" }],
    ["Grep", { pattern: "../etc", path: "src" }],
    ["Grep", { pattern: "x", path: "" }],
  ] as const)
    expect(await judge(tool, input)).toEqual({ action: "allow" });
});

it("asks for everything else, with all that will happen and no path of this computer", async () => {
  const long = "é".repeat(30_000);
  const cards: [string, unknown, object][] = [
    [
      "Bash",
      { command: "node -v" },
      { kind: "bash", payload: { command: "node -v", truncated: false, background: false } },
    ],
    [
      "Edit",
      { file_path: `${root}/src/a.txt`, old_string: "a = 1", new_string: "a = 2" },
      {
        kind: "edit",
        payload: { path: join("src", "a.txt"), oldString: "a = 1", newString: "a = 2", replaceAll: false },
      },
    ],
    [
      "Write",
      { file_path: "n.txt", content: long },
      { kind: "write", payload: { path: "n.txt", content: long.slice(0, 20_000), bytes: 60_000, truncated: true } },
    ],
    [
      "MultiEdit",
      { file_path: "src/a.txt", edits: Array(51).fill({ old_string: "a", new_string: "b" }) },
      { kind: "edit", payload: { truncated: true, edits: { length: 50 } } },
    ],
    [
      "NotebookEdit",
      { notebook_path: "n.ipynb", new_source: "x" },
      { kind: "edit", payload: { editMode: "replace", cellId: null, newSource: "x" } },
    ],
    ["mcp__x__do", { a: 1 }, { kind: "other", payload: { tool: "mcp__x__do", preview: '{"a":1}', truncated: false } }],
    ["WebFetch", null, { kind: "other", payload: { preview: "{}" } }],
  ];
  for (const [tool, input, card] of cards) {
    const verdict = await judge(tool, input);
    expect(verdict).toMatchObject({ action: "ask", ...card });
    expect(JSON.stringify(verdict)).not.toContain(top);
  }
});

it("looks again once its user has allowed it", async () => {
  const verdict = await judge("Write", { file_path: "newdir/n.txt", content: "x" });
  if (verdict.action !== "ask") throw new Error(verdict.action);
  expect(await verdict.recheck()).toBeNull();
  symlinkSync(join(top, "outside"), join(root, "newdir"));
  expect(await verdict.recheck()).toBe("outside-root");
});
