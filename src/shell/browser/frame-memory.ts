import { readFile } from "node:fs/promises";
import { setTimeout as delay } from "node:timers/promises";
import type { DevToolsSession } from "./devtools";
import { letFail, type SessionSetup } from "./live-page";

/** In kilobytes, beyond what the browser held before there were any frames. */
const MOST = 700_000;
const LOOK_EVERY_MS = 1000;
const BUSY_MS = 2000;

/** In kilobytes. */
async function heldBy(pid: number | null): Promise<number> {
  const status = await readFile(`/proc/${pid}/status`, "utf8");
  return [...status.matchAll(/^Vm(?:RSS|Swap):\s+(\d+)/gm)].reduce((sum, [, held]) => sum + Number(held), 0);
}

/**
 * The blobs and object URLs of a frame, and more, lie in the browser's own process, where none of the frame's limits counts
 * them. One that makes them without rest would fill the whole memory; it is ended.
 */
export function boundFrames(page: DevToolsSession, browser: { readonly pid: number | null }): SessionSetup {
  /** The newest first: it is the likeliest to have done it. */
  let frames: DevToolsSession[] = [];
  const watch = async () => {
    const before = await heldBy(browser.pid);
    const isTooMuch = async () => {
      await delay(LOOK_EVERY_MS, undefined, { ref: false });
      return (await heldBy(browser.pid)) - before > MOST;
    };
    while (frames.length) {
      if (await isTooMuch()) {
        // Much of it may have been dropped: for the frame itself it is so little that it sees no reason to clear up.
        const clearing = frames.map((frame) => frame.send("HeapProfiler.collectGarbage"));
        await Promise.race([Promise.allSettled(clearing), delay(BUSY_MS)]);
        if (await isTooMuch()) {
          const [likeliest, ...others] = frames;
          if (likeliest) {
            letFail(likeliest.send("Page.crash"));
            frames = [...others, likeliest];
          }
        }
      }
      const forget = (gone: DevToolsSession) => {
        frames = frames.filter((frame) => frame !== gone);
      };
      await Promise.all(frames.map((frame) => frame.send("Target.getTargetInfo").catch(() => forget(frame))));
    }
  };
  return async (session) => {
    // Other systems don't tell what a process holds.
    if (session === page || process.platform !== "linux") return;
    frames = [session, ...frames];
    if (frames.length === 1) letFail(watch());
  };
}
