/*
 * Checks which Windows tools are started to restrict a path, and how their failures are reported.
 * A recording runner replaces the real tools, so these cases run on other systems too; the last
 * test starts real processes.
 */
import { expect, it } from "vitest";
import { aclToolOutput } from "../../shared/windows-acl";
import { spawnSyncSanitized } from "../egress/egress";
import { createWindowsAcl } from "./windows-acl";

const SID = "S-1-5-21-11-22-33-1001";

function windows(...answers: string[]) {
  const runs: [string, string[]][] = [];
  const run = (tool: string, args: string[]) => {
    runs.push([tool, args]);
    // Each whoami run takes the next answer, so a second lookup can be given a different result.
    return tool === "whoami" ? (answers.shift() ?? "") : "";
  };
  return { runs, ...createWindowsAcl({ platform: "win32", run }) };
}

it("leaves a folder, what is made in it, and a file to the current user, whom it looks up once", () => {
  const { runs, restrictPath } = windows(`"desk\\mira-s-1","${SID}"\r\n`);
  expect(restrictPath("C:\\lock", { directory: true })).toBe(true);
  expect(restrictPath("C:\\lock\\owner")).toBe(true);
  // The inherited entries are removed and the user gets full access. For a folder, (OI)(CI) passes
  // that on to files and subfolders made inside.
  expect(runs).toEqual([
    ["whoami", ["/user", "/fo", "csv", "/nh"]],
    ["icacls", ["C:\\lock", "/inheritance:r", "/grant:r", `*${SID}:(OI)(CI)F`]],
    ["icacls", ["C:\\lock\\owner", "/inheritance:r", "/grant:r", `*${SID}:F`]],
  ]);
});

it("changes nothing for an unknown user, and asks again the next time", () => {
  // A failed lookup must not be remembered, or the second call would fail as well.
  const { runs, restrictPath } = windows("no such user", SID);
  expect(() => restrictPath("x")).toThrow(expect.objectContaining({ code: "WINDOWS_ACL_IDENTITY_UNAVAILABLE" }));
  expect(runs).toHaveLength(1);
  expect(restrictPath("x")).toBe(true);
});

it("starts nothing on other systems", () => {
  const run = () => expect.unreachable();
  expect(createWindowsAcl({ platform: "linux", run }).restrictPath("x")).toBe(false);
});

// The program cannot be started, exits with code 5 after printing a path, or outlasts its 200 ms.
// The error names just the tool in all three cases.
it.each<[string, string[], number?]>([
  ["a-tool-that-is-not-there", []],
  [process.execPath, ["-e", "console.log('C:/secret'); process.exit(5)"]],
  [process.execPath, ["-e", "setTimeout(() => {}, 60_000)"], 200],
])("a tool that fails is named without its words: %s %j", (program, args, timeout = 10_000) => {
  const run = spawnSyncSanitized(program, args, { encoding: "utf8", timeout });
  expect(() => aclToolOutput("icacls", run)).toThrow(
    expect.objectContaining({ message: "Windows ACL command failed: icacls", code: "WINDOWS_ACL_FAILED" }),
  );
});
