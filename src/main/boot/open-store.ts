/*
 * Opens the local store at start and turns a damaged or unusable one into the description of a
 * message box, which the caller keeps until a window can show it. `boot.ts` asks whether the store
 * is open when a second launch arrives, and tries the opening again if it is not.
 */
import { messageOf } from "../../shared/message-of";
import { desktop, type MessageBoxOptions } from "../../shell";
import { failureSentence } from "../egress/failure-sentence";
import { log } from "../egress/log";
import { getDb, openLocalStore } from "../store/local-store";

export function isStoreOpen(): boolean {
  try {
    // A throw counts as closed, so this can be asked even after the opening failed.
    return getDb().open;
  } catch {
    return false;
  }
}

/** Opens the store. Gives what its user has to be told once there is a window; the program starts in any case. */
export function openStoreAtBoot(): MessageBoxOptions | null {
  const box = { type: "warning" as const, title: "Tamberlyn", buttons: ["OK"], isForAnybody: true };
  try {
    // A result means that the store is open again and tells where the damaged file was put.
    const damaged = openLocalStore();
    if (!damaged) return null;
    log.warn("[qor-desktop] The database was damaged and lies now at", damaged);
    return {
      ...box,
      message: "What Tamberlyn keeps on this device was damaged.",
      detail: `All that could still be read is back. You may have to sign in again. The damaged file is kept:\n${damaged}`,
    };
  } catch (error) {
    log.error("[qor-desktop] DB init failed:", messageOf(error));
    return {
      ...box,
      message: "Tamberlyn cannot keep anything on this device, so nobody can sign in.",
      detail: `${failureSentence(error)}\n\nIts data belongs into this folder. Start Tamberlyn again when it can write there:\n${desktop().app.folder("userData")}`,
    };
  }
}
