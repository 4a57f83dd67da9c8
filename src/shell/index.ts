import { begin } from "./begin";
import type { ShellOptions } from "./shell-settings";
import type { Shell } from "./types";

export type { ShellOptions } from "./shell-settings";
export type * from "./types";

let current: Shell | null = null;

export async function startShell(options: ShellOptions): Promise<Shell> {
  const begun = begin(options);
  const { createShell } = await import("./create-shell");
  return createShell(options, begun);
}

/** The desktop under the host. It is given once, by the entry module or by a test, before anything asks for it. */
export function desktop(): Shell {
  if (!current) throw new Error("The desktop shell has not been started");
  return current;
}

export function installDesktop(shell: Shell): void {
  current = shell;
}
