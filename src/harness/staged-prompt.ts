import { lstatSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { HostedTurn } from "./host-loop";
import { type RelayGrant, relayMcpConfig } from "./relay-grant";

const SP_DIR_PREFIX = "qor-sp-";
const STALE_SP_DIR_MS = 60 * 60_000;

const DEFAULT_SYSTEM_PROMPT =
  "You are an assistant answering one message from a team channel. Reply directly and concisely with the answer only — do not describe your environment, tools, or working directory.";

export const systemPromptFor = ({ systemPrompt }: Pick<HostedTurn, "systemPrompt">): string =>
  systemPrompt?.trim() ? systemPrompt : DEFAULT_SYSTEM_PROMPT;

export interface StagedPrompt {
  dir: string;
  file: string;
  /** Holds the ticket for the workspace tools. */
  mcpConfigFile?: string;
}

/** Of attempts that still run. */
const staged = new Set<string>();

/** What Claude Code reads for one attempt, in a folder that only this user may open. */
export function stageSystemPrompt(
  turn: Pick<HostedTurn, "systemPrompt">,
  tempRoot: string,
  grant: RelayGrant | null,
  restrictDir?: (dir: string) => unknown,
): StagedPrompt {
  const dir = mkdtempSync(join(tempRoot, SP_DIR_PREFIX));
  staged.add(dir);
  const write = (name: string, text: string) => {
    writeFileSync(join(dir, name), text, { flag: "wx", mode: 0o600 });
    return join(dir, name);
  };
  try {
    if (grant) restrictDir?.(dir);
    const file = write("system-prompt.txt", systemPromptFor(turn));
    return { dir, file, ...(grant && { mcpConfigFile: write("mcp-config.json", relayMcpConfig(grant)) }) };
  } catch (error) {
    removeStaged(dir);
    throw error;
  }
}

export function removeStaged(dir: string): boolean {
  try {
    rmSync(dir, { recursive: true, force: true });
    staged.delete(dir);
    return true;
  } catch {
    return false;
  }
}

/** For a program that is ended in mid-turn: a ticket must not outlive it. */
export function removeAllStaged(): void {
  for (const dir of staged) removeStaged(dir);
}

/**
 * Removes what a killed program has left behind; gives how many folders that were. Other users share this place: in a folder
 * of theirs they could put a link to anything of this user's while it is emptied.
 */
export function sweepStaleSpDirs(root: string, maxAgeMs = STALE_SP_DIR_MS, now = Date.now()): number {
  let names: string[] = [];
  try {
    names = readdirSync(root).filter((name) => name.startsWith(SP_DIR_PREFIX));
  } catch {}
  const isStale = (path: string) => {
    const status = lstatSync(path, { throwIfNoEntry: false });
    const isOwn = process.getuid === undefined || status?.uid === process.getuid();
    return isOwn && status?.isDirectory() && now - status.mtimeMs >= maxAgeMs;
  };
  return names.map((name) => join(root, name)).filter((path) => isStale(path) && removeStaged(path)).length;
}
