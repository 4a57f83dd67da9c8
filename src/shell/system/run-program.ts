import { spawn } from "node:child_process";
import { childEnvironment } from "./child-environment";

/** Runs one of the system's own tools, never through a shell. Gives its output; null when it is missing or fails. */
export function runProgram(program: string, args: string[], input = "", timeout = 10_000): Promise<string | null> {
  return new Promise((resolve) => {
    const child = spawn(program, args, {
      env: childEnvironment(),
      stdio: ["pipe", "pipe", "ignore"],
      windowsHide: true,
      timeout,
    });
    let output = "";
    child.stdout.setEncoding("utf8").on("data", (part) => {
      output += part;
    });
    child.on("error", () => resolve(null));
    child.on("close", (code) => resolve(code === 0 ? output : null));
    child.stdin.on("error", () => {});
    child.stdin.end(input);
  });
}
