import { realpathSync } from "node:fs";
import { posix, resolve, win32 } from "node:path";

export interface CanaryDecision {
  active: boolean;
  reason: "off" | "packaged" | "not-temp-profile" | "canary";
}

interface CanaryQuestion {
  env: NodeJS.ProcessEnv | undefined;
  isPackaged: boolean;
  userDataPath: string | undefined;
  tmpDir: string | undefined;
  platform?: NodeJS.Platform;
}

/**
 * An automated check may start the unpackaged application on a throw-away profile without touching the operator's
 * machine. The profile must lie in the temporary folder, so that the switch alone never changes how a real one starts.
 */
export function resolveCanaryProfile(question: CanaryQuestion): CanaryDecision {
  const { env, isPackaged, userDataPath, tmpDir, platform = process.platform } = question;
  if (env?.QOR_CANARY_PROFILE !== "1") return { active: false, reason: "off" };
  if (isPackaged) return { active: false, reason: "packaged" };
  if (!userDataPath || !tmpDir || !isStrictlyInside(userDataPath, tmpDir, platform))
    return { active: false, reason: "not-temp-profile" };
  return { active: true, reason: "canary" };
}

function isStrictlyInside(path: string, folder: string, platform: NodeJS.Platform): boolean {
  const { relative, isAbsolute } = platform === "win32" ? win32 : posix;
  const comparable = (raw: string) => (platform === "win32" ? realPath(raw).toLowerCase() : realPath(raw));
  const way = relative(comparable(folder), comparable(path));
  return way !== "" && !way.startsWith("..") && !isAbsolute(way);
}

function realPath(path: string): string {
  try {
    return realpathSync.native(path);
  } catch {
    return resolve(path);
  }
}
