/*
 * Bundles the two storm scripts with Vite and forks either of them as a child process that takes
 * messages and can be killed. The build has to be finished before a start, since the fork runs the
 * bundle in dist/storm. Settings travel as one JSON argument, so they must survive JSON.stringify.
 */
import { type ChildProcess, fork } from "node:child_process";
import { fileURLToPath } from "node:url";
import { build } from "vite";

const at = (path: string) => fileURLToPath(new URL(path, import.meta.url));
const built = at("../dist/storm");

export type ProgramName = "storm-client" | "storm-engine";

export interface Program {
  process: ChildProcess;
  /** The latest of what it has written to its console. */
  output(): string;
  /** At once, with no chance to put anything in order. */
  kill(): Promise<void>;
}

export async function buildPrograms(): Promise<void> {
  const input = Object.fromEntries(["storm-client", "storm-engine"].map((name) => [name, at(`${name}.ts`)]));
  await build({
    configFile: false,
    root: at(".."),
    logLevel: "error",
    build: { ssr: true, target: "node20", outDir: built, emptyOutDir: true, rolldownOptions: { input } },
  });
}

export function startProgram(name: ProgramName, settings: object): Program {
  const child = fork(`${built}/${name}.js`, [JSON.stringify(settings)], { silent: true });
  let output = "";
  for (const stream of [child.stdout, child.stderr])
    stream?.on("data", (chunk) => {
      // Keeps the last 20,000 characters, which bounds the memory however long a storm lasts.
      output = (output + chunk).slice(-20_000);
    });
  // Listened for from the start: exit fires once, so a kill that comes after it would otherwise
  // wait for ever.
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
