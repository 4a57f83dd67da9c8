import type { ShellPage, ShellWindow } from "../src/shell";
import { standIn, TestDesktop } from "../src/shell/test-desktop";

export interface StormClientSettings {
  engineUrl: string;
  folder: string;
  token: string;
  user: Record<string, unknown>;
  /** How many times faster than life the client's timers run, so that its long time-outs fit into a short test. */
  speed: number;
}

export type StormRequest =
  | { kind: "send"; slug: string; content: string; clientRequestId: string }
  | { kind: "read"; slug: string }
  | { kind: "count" };

/** What a page would hear, or the badge's counts. */
export type StormReport = { push: string; payload: Record<string, unknown> } | { unread: Record<string, number> };

/**
 * The host's channel sockets, its store and its unread badge as a process of their own, without a desktop: what the host
 * pushes to its window goes to the test.
 */
const settings: StormClientSettings = JSON.parse(process.argv[2] ?? "");
const { engineUrl, folder, token, user, speed } = settings;
const report = (message: StormReport) => void process.send?.(message);

const page = standIn<ShellPage>({
  isDestroyed: () => false,
  send: (push, payload) => report({ push, payload: Object(payload) }),
});
const window = standIn<ShellWindow>({
  kind: "main",
  page,
  isDestroyed: () => false,
  isVisible: () => false,
  isFocused: () => false,
  flashFrame() {},
});
new TestDesktop({ windows: () => [window], notify: () => {} });

// The host's modules ask for the desktop as soon as they load.
const { migrateAtBoot } = await import("../src/main/session/admin-token");
const { createUnreadBadges } = await import("../src/main/notifications/unread-badges");
const { netFetch } = await import("../src/main/egress/egress");
const { initDb, setAuth } = await import("../src/main/store/local-store");
const { createTrayUnread } = await import("../src/main/notifications/unread-total");
const { createWsManager } = await import("../src/main/realtime/ws-manager");

const bytes = { isAvailable: () => true, encrypt: (text: string) => Buffer.from(text), decrypt: String };
initDb({ folder, keychain: bytes });
setAuth("jwt_token", token);
setAuth("user_data", JSON.stringify(user));
await migrateAtBoot();

const began = Date.now();
const pool = createWsManager({
  now: () => began + (Date.now() - began) * speed,
  setTimer: (callback, ms) => setTimeout(callback, ms / speed),
  clearTimer: (timer) => clearTimeout(timer ?? undefined),
});
const unread = createTrayUnread({
  request: netFetch,
  getAuth: pool.getAuthContext,
  getLocalCounts: pool.getUnreadCounts,
});
const badges = createUnreadBadges(unread, () => {});
pool.setUnreadHooks(badges);

process.on("message", async (request: StormRequest) => {
  if (request.kind === "send") {
    const { slug, content, clientRequestId } = request;
    pool.sendToChannel(slug, { type: "message", content, clientRequestId });
  } else if (request.kind === "read") {
    pool.markChannelRead(request.slug);
  } else {
    // As every half minute, and when the user comes back to the window.
    await unread.refresh();
    report({ unread: unread.counts() });
  }
});
await pool.initWsManager(token, engineUrl, () => window);
badges.start();
