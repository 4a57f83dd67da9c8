import type { Shell } from "./types";

export { createShell } from "./create-shell";
export type { ShellOptions } from "./shell-settings";
export type * from "./types";

let current: Shell | null = null;

/** The desktop under the host. It is given once, by the entry module or by a test, before anything asks for it. */
export function desktop(): Shell {
  if (!current) throw new Error("The desktop shell has not been started");
  return current;
}

export function installDesktop(shell: Shell): void {
  current = shell;
}
