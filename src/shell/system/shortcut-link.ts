import { spawnSync } from "node:child_process";
import type { ShortcutLink } from "../types";
import { childEnvironment } from "./child-environment";
import source from "./shortcut-link.cs?raw";

/** The fields travel as variables, so that no path can become part of the script. */
function runShortcutScript(call: string, fields: { [name: string]: string }): string | null {
  if (process.platform !== "win32") return null;
  const script = `$ErrorActionPreference = "Stop"; Add-Type -TypeDefinition $env:SHORTCUT_SOURCE; [TamberlynShortcut]::${call}`;
  const args = ["-NoProfile", "-NonInteractive", "-STA", "-Command", script];
  const env = childEnvironment({ ...fields, SHORTCUT_SOURCE: source });
  const { status, stdout } = spawnSync("powershell.exe", args, { env, encoding: "utf8", windowsHide: true });
  return status === 0 ? stdout.trim() : null;
}

export function readShortcutLink(path: string): ShortcutLink | null {
  const target = runShortcutScript("Target($env:SHORTCUT_PATH)", { SHORTCUT_PATH: path });
  return target ? { target } : null;
}

export function writeShortcutLink(path: string, link: ShortcutLink): boolean {
  const { target, args = "", cwd = "", icon = "", iconIndex = 0, appUserModelId = "", description = "" } = link;
  const fields = { path, target, args, cwd, icon, iconIndex: String(iconIndex), appUserModelId, description };
  const variable = (name: string) => `SHORTCUT_${name.toUpperCase()}`;
  // An empty variable does not exist on Windows and reads as null; together with a text it is one again.
  const values = Object.keys(fields).map((name) =>
    name === "iconIndex" ? `[int]$env:${variable(name)}` : `("" + $env:${variable(name)})`,
  );
  const environment = Object.fromEntries(Object.entries(fields).map(([name, value]) => [variable(name), value]));
  return runShortcutScript(`Write(${values.join(", ")})`, environment) !== null;
}
