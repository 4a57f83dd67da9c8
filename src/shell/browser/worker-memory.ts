import { setTimeout as delay } from "node:timers/promises";
import type { DevToolsSession } from "./devtools";

/** Half of what a page and its workers have together for their objects. */
const MOST = 2_000_000_000;
const LOOK_EVERY_MS = 250;

/**
 * A worker that fills its memory ends the whole page, and a document of a few hundred bytes can have its reader do so in
 * seconds. What it is doing then is broken off. Goes on until the worker has ended, which fails the next look.
 */
export async function boundMemory(worker: DevToolsSession): Promise<never> {
  for (;;) {
    await delay(LOOK_EVERY_MS, undefined, { ref: false });
    const { usedSize } = await worker.send("Runtime.getHeapUsage");
    if (usedSize < MOST) continue;
    await worker.send("Runtime.terminateExecution");
    await worker.send("HeapProfiler.collectGarbage");
  }
}
