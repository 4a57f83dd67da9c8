import { type ChildProcess, fork } from "node:child_process";
import { fileURLToPath } from "node:url";

const runTypescript = fileURLToPath(new URL("run-typescript.mjs", import.meta.url));

export interface Program {
  process: ChildProcess;
  output(): string;
  /** At once, with no chance to put anything in order. */
  kill(): Promise<void>;
}

/** One of the storm's programs, run from its source. */
export function startProgram(file: string, settings: object): Program {
  const program = fileURLToPath(new URL(file, import.meta.url));
  const child = fork(runTypescript, [program, JSON.stringify(settings)], { silent: true });
  let output = "";
  for (const stream of [child.stdout, child.stderr])
    stream?.on("data", (chunk) => {
      output = (output + chunk).slice(-20_000);
    });
  const ended = new Promise<void>((resolve) => child.once("exit", () => resolve()));
  return {
    process: child,
    output: () => output,
    async kill() {
      child.kill("SIGKILL");
      await ended;
    },
  };
}

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && !Array.isArray(value);
