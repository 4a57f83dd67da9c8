import type { UnreadCounts } from "../../shared/bridge";
import { systemClock } from "../clock";
import { discardBody } from "../egress/discard-body";

export const REFRESH_INTERVAL_MS = 30_000;
const MIN_REFRESH_GAP_MS = 1000;
const FETCH_TIMEOUT_MS = 8000;

export interface TrayUnreadOptions {
  request(url: string, options: RequestInit): Promise<Response>;
  getAuth(): { token: string; base: string } | null;
  /** What the channel sockets have counted since they were last read. */
  getLocalCounts(): UnreadCounts;
  /** Told the channels that an earlier answer of the engine did not name, with what is unread in them. */
  onNewChannels?(unreads: UnreadCounts): void;
  now?(): number;
}

export interface TrayUnread {
  /** True when an answer of the engine was taken over. */
  refresh(options?: { force?: boolean }): Promise<boolean>;
  /** Ends when the engine has answered all that was asked of it. */
  settled(): Promise<void>;
  /** True while a message that came during the last answer may count twice. */
  isDoubtful(): boolean;
  counts(): UnreadCounts;
  total(): number;
  markRead(slug: string): Promise<boolean>;
  reset(): void;
  /** Whether the engine's last answer did not name the channel. */
  isNew(slug: string): boolean;
  /** Whoever is put back into a channel before the engine is asked again hears of it as of a new one. */
  forget(slug: string): void;
  REFRESH_INTERVAL_MS: number;
}

/**
 * The number of unread messages over all channels. The engine's counts are the truth, since they know what was read
 * elsewhere; what the sockets have counted since its last answer is added on top.
 */
export function createTrayUnread({
  request,
  getAuth,
  getLocalCounts,
  onNewChannels,
  now = systemClock.now,
}: TrayUnreadOptions): TrayUnread {
  let serverCounts: Map<string, number> | null = null;
  let named: Set<string> | null = null;
  /** The local counts when the engine was asked: it has counted these messages too. */
  let baseline = new Map<string, number>();
  let inFlight: Promise<boolean> | null = null;
  let isAskedAgain = false;
  let lastStart = Number.NEGATIVE_INFINITY;
  /** Raised by each read and reset: an answer from before must not bring a cleared channel back. */
  let generation = 0;
  let isDoubtful = false;

  function refresh({ force = false } = {}): Promise<boolean> {
    if (inFlight) {
      isAskedAgain ||= force;
      return inFlight;
    }
    if (!force && now() - lastStart < MIN_REFRESH_GAP_MS) return Promise.resolve(false);
    const auth = getAuth();
    if (!auth?.token || !auth.base) return Promise.resolve(false);
    lastStart = now();
    const running = fetchCounts(auth).finally(() => {
      inFlight = null;
      if (!isAskedAgain) return;
      isAskedAgain = false;
      void refresh({ force: true });
    });
    inFlight = running;
    return running;
  }

  async function fetchCounts({ token, base }: { token: string; base: string }): Promise<boolean> {
    const startGeneration = generation;
    const snapshot = new Map(Object.entries(getLocalCounts()));
    try {
      const response = await request(`${base}/api/channels/me/channel-unreads`, {
        headers: { Authorization: `Bearer ${token}` },
        signal: AbortSignal.timeout(FETCH_TIMEOUT_MS),
      });
      if (!response.ok) {
        discardBody(response);
        return false;
      }
      const body: unknown = await response.json();
      const answer = parseServerCounts(body);
      if (generation !== startGeneration) return false;
      tellOfNew(entriesOf(body, "unreads").map(([slug]) => [slug, answer[slug] ?? 0]));
      serverCounts = new Map(Object.entries(answer));
      baseline = snapshot;
      isDoubtful = Object.entries(getLocalCounts()).some(([slug, count]) => count > (snapshot.get(slug) ?? 0));
      return true;
    } catch {
      // The last numbers stay in force until the engine answers again.
      return false;
    }
  }

  function tellOfNew(unreads: [slug: string, count: number][]): void {
    const before = named;
    named = new Set(unreads.map(([slug]) => slug));
    const added = before ? unreads.filter(([slug]) => !before.has(slug)) : [];
    if (added.length) onNewChannels?.(Object.fromEntries(added));
  }

  function counts(): UnreadCounts {
    const local = getLocalCounts() ?? {};
    if (!serverCounts) return { ...local };
    for (const slug of baseline.keys()) if (!Object.hasOwn(local, slug)) baseline.delete(slug);
    const merged = new Map(serverCounts);
    for (const [slug, count] of Object.entries(local)) {
      // A count below its baseline was read meanwhile and has begun anew.
      const counted = Math.min(baseline.get(slug) ?? 0, count);
      if (baseline.has(slug)) baseline.set(slug, counted);
      if (count > counted) merged.set(slug, (merged.get(slug) ?? 0) + count - counted);
    }
    return Object.fromEntries(merged);
  }

  return {
    refresh,
    async settled() {
      while (inFlight) await inFlight;
    },
    isDoubtful: () => isDoubtful,
    counts,
    total: () => Object.values(counts()).reduce((sum, count) => sum + count, 0),
    markRead(slug) {
      generation++;
      serverCounts?.delete(slug);
      baseline.delete(slug);
      return refresh({ force: true });
    },
    reset() {
      generation++;
      isDoubtful = false;
      serverCounts = null;
      named = null;
      baseline = new Map();
    },
    isNew: (slug) => named?.has(slug) === false,
    forget: (slug) => void named?.delete(slug),
    REFRESH_INTERVAL_MS,
  };
}

/** A channel that its user marked as unread counts at least one. */
export function parseServerCounts(body: unknown): UnreadCounts {
  const counts = new Map<string, number>();
  for (const [slug, value] of entriesOf(body, "unreads")) {
    const count = Math.floor(Number(value));
    if (Number.isFinite(count) && count > 0) counts.set(slug, count);
  }
  for (const [slug] of entriesOf(body, "markedUnread")) counts.set(slug, Math.max(1, counts.get(slug) ?? 0));
  return Object.fromEntries(counts);
}

function entriesOf(body: unknown, field: string): [string, unknown][] {
  const value: unknown = typeof body === "object" && body !== null ? Reflect.get(body, field) : null;
  return typeof value === "object" && value !== null ? Object.entries(value) : [];
}
