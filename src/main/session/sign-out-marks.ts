import { readdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { messageOf } from "../../shared/message-of";
import { desktop } from "../../shell";
import { log } from "../egress/log";

/**
 * A sign-out that has begun leaves a mark until nothing of the session is on the disk any more: the program may end on the
 * way, and a full disk keeps what is deleted in the database. An empty file with a telling name needs no room.
 */
const PREFIX = "signed-out.";

const fileOf = (uid: string) => join(desktop().app.folder("userData"), PREFIX + uid);

/** False when the disk doesn't even take that. */
export function markSignOut(uid: string): boolean {
  try {
    writeFileSync(fileOf(uid), "");
    return true;
  } catch (error) {
    log.warn("[ipc] A sign-out was not marked:", messageOf(error));
    return false;
  }
}

export function unmarkSignOut(uid: string): void {
  try {
    rmSync(fileOf(uid), { force: true });
  } catch (error) {
    log.warn("[ipc] A sign-out is still marked:", messageOf(error));
  }
}

/** Whose sign-outs have not ended, by the user's part of their partitions' names. */
export function markedSignOuts(): string[] {
  try {
    const names = readdirSync(desktop().app.folder("userData")).filter((name) => name.startsWith(PREFIX));
    return names.map((name) => name.slice(PREFIX.length));
  } catch {
    return [];
  }
}
