/*
 * Writes the Start Menu shortcut on Windows. It first reads where an existing one leads, then
 * decides whether this build may replace it, and only then puts the new one together. A failure is
 * logged and does not stop the start.
 */
import { existsSync } from "node:fs";
import { dirname, join } from "node:path";
import { messageOf } from "../../shared/message-of";
import { desktop, type ShortcutLink } from "../../shell";
import { log } from "../egress/log";
import { APP_USER_MODEL_ID } from "../store/app-settings";

interface RunningBuild {
  isPackaged: boolean;
  execPath: string;
  appRoot: string;
  appId: string;
}

export function startMenuShortcutOptions({ isPackaged, execPath, appRoot, appId }: RunningBuild): ShortcutLink {
  const common = {
    target: execPath,
    iconIndex: 0,
    appUserModelId: appId,
    description: "Tamberlyn — Agent Platform",
  };
  // The system's file manager cannot read an icon that lies inside a packed application.
  if (isPackaged) return { ...common, cwd: dirname(execPath), icon: execPath };
  // An unpackaged run starts through a general runtime, which has to be told which application to
  // load. The quotes keep a folder with blanks in its path one argument.
  return { ...common, args: `"${appRoot}"`, icon: join(appRoot, "assets", "icon.ico") };
}

/** A development run takes over the shortcut of another development run, never one to an installed program. */
export function shouldWriteStartMenuShortcut(found: { isPackaged: boolean; existingTarget: string | null }): boolean {
  if (found.isPackaged || !found.existingTarget) return true;
  // The whole file name has to match, in any case: `C:\tools\NODE.EXE` may be replaced,
  // `C:\tools\not-node.exe` may not.
  return /(^|[\\/])node\.exe$/i.test(found.existingTarget);
}

export function ensureStartMenuShortcut(): void {
  if (process.platform !== "win32") return;
  const { app } = desktop();
  try {
    const path = join(app.folder("appData"), "Microsoft", "Windows", "Start Menu", "Programs", "Tamberlyn.lnk");
    if (!shouldWriteStartMenuShortcut({ isPackaged: app.isPackaged, existingTarget: shortcutTarget(path) })) {
      log.info("[qor-desktop] dev run: keeping the installed Start Menu shortcut");
      return;
    }
    const written = desktop().writeShortcutLink(
      path,
      startMenuShortcutOptions({
        isPackaged: app.isPackaged,
        execPath: process.execPath,
        appRoot: app.folder("appRoot"),
        appId: APP_USER_MODEL_ID,
      }),
    );
    // A refusal comes back as false rather than as an error, so it is thrown to reach the same log
    // line.
    if (!written) throw new Error("the system did not write it");
    log.info("[qor-desktop] Start Menu shortcut created:", path);
  } catch (error) {
    log.error("[qor-desktop] Failed to create Start Menu shortcut:", messageOf(error));
  }
}

/**
 * Null stands alike for a shortcut that is missing, cannot be read or names no target.
 * `shouldWriteStartMenuShortcut` then allows the writing in each build.
 */
function shortcutTarget(path: string): string | null {
  if (!existsSync(path)) return null;
  try {
    return desktop().readShortcutLink(path)?.target || null;
  } catch {
    return null;
  }
}
