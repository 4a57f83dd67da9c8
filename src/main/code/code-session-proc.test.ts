import { expect, it } from "vitest";
import { standIn } from "../../shell/test-desktop";
import { hostProcesses, killTree, killTreeSync, type ProcessDesk } from "./code-session-proc";

type Result = ReturnType<ProcessDesk["spawnSync"]>;

it.each<[string, Partial<Result> | null, boolean]>([
  ["an end", { status: 0, signal: null }, true],
  ["an error", { status: 1, signal: null }, false],
  ["a signal", { status: null, signal: "SIGTERM" }, false],
  ["a missing program", { status: null, signal: null, error: new Error("ENOENT") }, false],
  ["an exception", null, false],
])("at quit on Windows, %s of taskkill says whether the tree has gone", (_what, result, done) => {
  const killed: unknown[] = [];
  const calls: unknown[] = [];
  const spawnSync: ProcessDesk["spawnSync"] = (program, args) => {
    calls.push([program, args]);
    if (!result) throw new Error("refused");
    return standIn<Result>(result);
  };
  const child = { pid: 77, kill: (signal?: unknown) => killed.push(signal) > 0 };
  expect(killTreeSync(child, { ...hostProcesses, platform: "win32", spawnSync })).toBe(done);
  expect(calls).toEqual([["taskkill.exe", ["/PID", "77", "/T", "/F"]]]);
  expect(killed).toEqual(done ? [] : ["SIGKILL"]);
});

it("signals nothing without a process", async () => {
  const killGroup = () => {
    throw new Error("signalled");
  };
  for (const pid of [undefined, 0])
    expect(await killTree({ pid, kill: killGroup }, { ...hostProcesses, platform: "linux", killGroup })).toBe(false);
});
