import { getUserData, launchStore, numberOf, recordOf, textOf, windowStore } from "@core";
import type { ShellPlace } from "./shell-history";
import type { ActivityTab } from "./shell-view";

export interface ShownPlace extends ShellPlace {
  activityTab: ActivityTab | null;
  /** The session with Ossen that is on screen. */
  ossenId: string | null;
  ossenTitle: string;
  /** The conversation with another agent that is on screen, and its project. */
  conversationId: string | null;
  projectId: string | null;
}

interface Trace {
  /** When the page began. One that ends by itself takes it away, so only a crash leaves it. */
  since?: number;
  userId?: string;
  /** In the shell, whose places have no address. */
  shown?: ShownPlace;
}

/** Lies in the window's storage, for the page that takes the place of this one. */
const KEY = "qor:running";

/** For when the browser dies and takes the window's storage along. */
const KEPT = "qor:shown";

/** A page that crashes again this soon does so by what it has come back to. */
const AT_ONCE_MS = 30_000;

/** Undefined while nothing is followed: before the page has begun, and once it ends by itself. */
let since: number | undefined;
let lost: Trace | null = null;
/** No page was in this window since its browser began. */
let isFirst = false;

const write = (trace: Trace) => windowStore.set(KEY, JSON.stringify(trace));

/** Whatever page was here last may have left anything. */
function readTrace(left = windowStore.get(KEY)): Trace | null {
  try {
    const trace = recordOf(JSON.parse(left ?? "null"));
    const shown = recordOf(trace["shown"]);
    const isOdd = Object.values(shown).some((part) => typeof part === "object" && part !== null);
    if (isOdd || (trace["shown"] && !textOf(shown["view"]))) return null;
    return { ...trace, since: numberOf(trace["since"]) };
  } catch {
    return null;
  }
}

/** Before the first screen is drawn: a page that is loaded anew begins at the address at which it ended. */
export function followPage(): void {
  const now = Date.now();
  isFirst = windowStore.get(KEY) === null;
  lost = readTrace();
  if (lost?.since && now - lost.since < AT_ONCE_MS) {
    lost = null;
    window.location.replace("#/");
  }
  since = now;
  // Whoever loads it once more before the shell stands still comes back.
  write({ ...lost, since });
  window.addEventListener("pagehide", () => {
    since = undefined;
    // After a sign-out it says no more than that a page was here.
    write({ ...readTrace(), since });
  });
}

export function noteShown(shown: ShownPlace): void {
  if (!since) return;
  write({ since, userId: getUserData()?.id, shown });
  launchStore.set(KEPT, JSON.stringify({ since, shown }));
}

/** What the shell showed when the page ended; once, and only to the same user. */
export function takeLostPlace(): ShownPlace | null {
  const { userId, shown } = lost ?? {};
  lost = null;
  const kept = isFirst ? readTrace(launchStore.get(KEPT)) : null;
  isFirst = false;
  if (kept?.shown && Date.now() - (kept.since ?? 0) >= AT_ONCE_MS) return kept.shown;
  return (userId === getUserData()?.id && shown) || null;
}
