import { getUserData, numberOf, recordOf, textOf, windowStore } from "@core";
import type { ShellPlace } from "./shell-history";

export interface ShownPlace extends ShellPlace {
  /** The session with Ossen that is on screen. */
  ossenId: string | null;
}

interface Trace {
  since: number;
  userId?: string;
  /** In the shell, whose places have no address. */
  shown?: ShownPlace;
}

/** Lies in the window's storage while a page runs. One that ends by itself takes it away, so only a crash leaves it. */
const KEY = "qor:running";

/** A page that crashes again this soon does so by what it has come back to. */
const AT_ONCE_MS = 30_000;

/** Null while no crash would matter: before the page has begun, and once it ends by itself. */
let since: number | null = null;
let lost: Trace | null = null;

function write(trace: Omit<Trace, "since">): void {
  if (since !== null) windowStore.set(KEY, JSON.stringify({ since, ...trace }));
}

/** Whatever page was here last may have left anything. */
function readTrace(): Trace | null {
  try {
    const trace = recordOf(JSON.parse(windowStore.get(KEY) ?? "null"));
    const since = numberOf(trace["since"]);
    const shown = recordOf(trace["shown"]);
    const isOdd = Object.values(shown).some((part) => typeof part === "object" && part !== null);
    if (since === undefined || isOdd || (trace["shown"] && !textOf(shown["view"]))) return null;
    return { ...trace, since };
  } catch {
    return null;
  }
}

/** Before the first screen is drawn: after a crash the page begins at the address at which it ended. */
export function followCrash(): void {
  since = Date.now();
  lost = readTrace();
  if (lost && since - lost.since < AT_ONCE_MS) {
    lost = null;
    window.location.replace("#/");
  }
  write({});
  window.addEventListener("pagehide", () => {
    since = null;
    windowStore.set(KEY, null);
  });
}

export const noteShown = (shown: ShownPlace) => write({ userId: getUserData()?.id, shown });

/** What the shell showed when the page crashed; once, and only to the same user. */
export function takeLostPlace(): ShownPlace | null {
  const { userId, shown } = lost ?? {};
  lost = null;
  return (userId === getUserData()?.id && shown) || null;
}
