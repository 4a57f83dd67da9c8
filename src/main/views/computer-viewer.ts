import type { ComputerControlState, ViewAnswer } from "../../shared/bridge";
import { BRIDGE_SUBSCRIPTIONS, type PushChannel } from "../../shared/bridge-channels";
import { isRecord } from "../../shared/is-record";
import { messageOf } from "../../shared/message-of";
import type { HandlerRegistry, ShellPage, ShellWindow } from "../../shell";
import { endsAtQuit, endsAtSignOut } from "../boot/lifetimes";
import { discardBody } from "../egress/discard-body";
import { netFetch, openWebSocket, sendToRenderer, WS_OPEN, wsSend } from "../egress/egress";
import { readRecordOrNothing } from "../egress/engine-requests";
import { ENGINE_URL, toWsUrl } from "../egress/engine-url";
import { log } from "../egress/log";
import { answerPages } from "../ipc-handlers/answer-pages";
import { getAuth } from "../store/local-store";
import { type GetMainWindow, refuseOthers } from "../windows/main-window-rule";
import { type Frame, parseFrame } from "./computer-frame";
import { normalizeInput } from "./computer-input";

const LEASE_ID = /^[A-Za-z0-9_-]{1,64}$/;
const TICKET_TIMEOUT_MS = 10_000;
const MIN_FRAME_INTERVAL_MS = 33;
const PING_MS = 20_000;
const INPUT_WINDOW_MS = 1000;
const INPUTS_PER_WINDOW = 90;
const LONGEST_REASON = 80;
const REJECT_WHY = ["control-off", "stale-epoch", "stale-viewer"] as const;

const { onComputerFrame, onComputerState, onComputerStatus } = BRIDGE_SUBSCRIPTIONS;

export type ViewerSocket = Parameters<typeof wsSend>[0] & {
  readonly readyState: number;
  on(event: "open", listener: () => void): unknown;
  on(event: "message", listener: (data: unknown, isBinary: boolean) => void): unknown;
  on(event: "close", listener: (code: number, reason: unknown) => void): unknown;
  on(event: "error", listener: (error: Error) => void): unknown;
  close(code: number, reason: string): void;
};

export interface ViewerNeeds {
  apiBase: string;
  getToken(): string | null;
  /** False when the page is gone. */
  emit(channel: PushChannel, payload: unknown, page: ShellPage): boolean;
  request?: typeof netFetch;
  openSocket?(url: string): ViewerSocket;
}

interface Lease {
  id: string;
  ws: ViewerSocket;
  page: ShellPage;
  ping?: NodeJS.Timeout;
  inputs: { since: number; count: number };
  control: Pick<ComputerControlState, "owner" | "epoch"> | null;
  lastFrameAt: number;
  pendingFrame: Frame | null;
  pendingTimer?: NodeJS.Timeout;
}

type OpenAnswer = { ok: true } | { ok: false; error: string; status?: number };
type InputAnswer = { ok: true } | { ok: false; error: string };

/**
 * Relays the pictures of an agent's cloud browser to the page that watches it, and that page's clicks and keys back. No
 * remote content ever runs here, and the page learns neither token nor ticket.
 */
export function createComputerViewer(needs: ViewerNeeds) {
  const { apiBase, getToken, request = netFetch, openSocket = openWebSocket } = needs;
  const leases = new Map<string, Lease>();
  /** The latest wish to watch each lease; one that was overtaken or taken back opens nothing. */
  const wishes = new Map<string, symbol>();

  const isCurrent = (lease: Lease) => leases.get(lease.id) === lease;

  function push(lease: Lease, channel: PushChannel, payload: object): void {
    if (!needs.emit(channel, { leaseId: lease.id, ...payload }, lease.page)) tearDown(lease.id, "closed");
  }
  const tell = (lease: Lease, status: object) => push(lease, onComputerStatus, status);

  function tearDown(id: string, why: string): void {
    const lease = leases.get(id);
    if (!lease) return;
    leases.delete(id);
    clearInterval(lease.ping);
    clearTimeout(lease.pendingTimer);
    lease.pendingFrame = null;
    try {
      lease.ws.close(1000, why);
    } catch {
      // It was on its way out already.
    }
  }

  async function open(id: string, page: ShellPage): Promise<OpenAnswer> {
    if (!LEASE_ID.test(id)) return { ok: false, error: "invalid lease" };
    const token = getToken();
    if (!token) return { ok: false, error: "not signed in", status: 401 };
    tearDown(id, "replaced");
    const wish = Symbol(id);
    wishes.set(id, wish);
    const ticket = await mintTicket(id, token);
    if (wishes.get(id) !== wish) return { ok: false, error: "open failed" };
    wishes.delete(id);
    if (typeof ticket !== "string") return ticket;
    let ws: ViewerSocket;
    try {
      ws = openSocket(`${toWsUrl(apiBase)}/api/computer/view/${id}?ticket=${encodeURIComponent(ticket)}`);
    } catch (error) {
      log.warn("[computer-viewer] open failed:", messageOf(error));
      return { ok: false, error: "open failed" };
    }
    const inputs = { since: 0, count: 0 };
    const lease: Lease = {
      id,
      ws,
      page,
      inputs,
      control: null,
      lastFrameAt: Number.NEGATIVE_INFINITY,
      pendingFrame: null,
    };
    leases.set(id, lease);
    listen(lease);
    return { ok: true };
  }

  async function mintTicket(id: string, token: string): Promise<string | Exclude<OpenAnswer, { ok: true }>> {
    try {
      const response = await request(`${apiBase}/api/user/computer/leases/${id}/view-ticket`, {
        method: "POST",
        headers: { Authorization: `Bearer ${token}`, Accept: "application/json" },
        redirect: "manual",
        signal: AbortSignal.timeout(TICKET_TIMEOUT_MS),
      });
      if (!response.ok) {
        discardBody(response);
        const { status } = response;
        return { ok: false, status, error: status === 404 ? "unavailable" : "ticket refused" };
      }
      const { ticket } = await readRecordOrNothing(response);
      return typeof ticket === "string" && ticket ? ticket : { ok: false, error: "ticket missing" };
    } catch (error) {
      log.warn("[computer-viewer] ticket mint failed:", messageOf(error));
      return { ok: false, status: 0, error: "network" };
    }
  }

  /** What an earlier socket of the lease still says is for nobody; its late errors need a listener all the same. */
  function listen(lease: Lease): void {
    const { id, ws } = lease;
    ws.on("open", () => {
      if (!isCurrent(lease)) return;
      lease.ping = setInterval(() => trySend(ws, { t: "ping" }), PING_MS);
      tell(lease, { state: "open" });
    });
    ws.on("message", (data, isBinary) => {
      if (!isCurrent(lease) || !Buffer.isBuffer(data)) return;
      if (!isBinary) {
        hear(lease, data.toString("utf8"));
        return;
      }
      const frame = parseFrame(data);
      if (frame) offerFrame(lease, frame);
    });
    ws.on("close", (code, reason) => {
      if (!isCurrent(lease)) return;
      tearDown(id, "closed");
      tell(lease, { state: "closed", code: code || 0, reason: String(reason ?? "").slice(0, LONGEST_REASON) });
    });
    ws.on("error", (error) => {
      if (!isCurrent(lease)) return;
      log.warn("[computer-viewer] socket error:", messageOf(error));
      tearDown(id, "error");
      tell(lease, { state: "error" });
    });
  }

  function hear(lease: Lease, text: string): void {
    let message: unknown;
    try {
      message = JSON.parse(text);
    } catch {
      return;
    }
    if (!isRecord(message)) return;
    const { t, owner, why } = message;
    const epoch = Number.isInteger(message.epoch) ? Number(message.epoch) : null;
    if ((t === "hello" || t === "state") && (owner === "agent" || owner === "human") && epoch !== null) {
      lease.control = { owner, epoch };
      push(lease, onComputerState, lease.control);
    } else if (t === "rejected" && REJECT_WHY.some((known) => known === why))
      tell(lease, { state: "rejected", why, ...(epoch !== null && { epoch }) });
  }

  /** At most some thirty a second; of those that come faster, the newest waits for its turn. */
  function offerFrame(lease: Lease, frame: Frame): void {
    const wait = lease.lastFrameAt + MIN_FRAME_INTERVAL_MS - performance.now();
    if (wait <= 0 && !lease.pendingTimer) {
      showFrame(lease, frame);
      return;
    }
    lease.pendingFrame = frame;
    lease.pendingTimer ??= setTimeout(
      () => {
        lease.pendingTimer = undefined;
        const { pendingFrame } = lease;
        lease.pendingFrame = null;
        if (pendingFrame && isCurrent(lease)) showFrame(lease, pendingFrame);
      },
      Math.max(wait, 1),
    );
  }

  function showFrame(lease: Lease, frame: Frame): void {
    lease.lastFrameAt = performance.now();
    push(lease, onComputerFrame, frame);
  }

  function trySend(ws: ViewerSocket, message: object): boolean {
    if (ws.readyState !== WS_OPEN) return false;
    try {
      wsSend(ws, JSON.stringify(message));
      return true;
    } catch {
      return false;
    }
  }

  function input(id: string, given: unknown): InputAnswer {
    const refuse = (error: string) => ({ ok: false, error }) as const;
    const lease = leases.get(id);
    if (lease?.ws.readyState !== WS_OPEN) return refuse("not connected");
    const message = normalizeInput(given);
    if (!message) return refuse("invalid input");
    if (lease.control?.owner !== "human") return refuse("control not granted");
    if (message.epoch !== lease.control.epoch) return refuse("stale epoch");
    const { inputs } = lease;
    if (performance.now() - inputs.since > INPUT_WINDOW_MS) {
      inputs.since = performance.now();
      inputs.count = 0;
    }
    inputs.count++;
    if (inputs.count > INPUTS_PER_WINDOW) return refuse("rate limited");
    return trySend(lease.ws, message) ? { ok: true } : refuse("send failed");
  }

  return {
    open,
    input,
    close(id: string): ViewAnswer {
      wishes.delete(id);
      tearDown(id, "closed");
      return { ok: true };
    },
    closeAll(): void {
      wishes.clear();
      for (const id of [...leases.keys()]) tearDown(id, "shutdown");
    },
  };
}

export function registerComputerViewer(registry: HandlerRegistry, getMainWindow: GetMainWindow): void {
  const viewer = createComputerViewer({
    apiBase: ENGINE_URL,
    getToken: () => getAuth("jwt_token") || null,
    emit: (channel, payload, page) => {
      sendToRenderer(page, channel, payload);
      return !page.isDestroyed();
    },
  });
  endsAtSignOut("viewers", "cloud browsers", viewer.closeAll);
  endsAtQuit("viewers", "cloud browsers", viewer.closeAll);
  const answer = answerPages(registry, refuseOthers(getMainWindow, { ok: false, error: "unauthorized sender" }));
  const watched = new WeakSet<ShellWindow>();
  answer("computerViewOpen", ({ page, window }, leaseId) => {
    // A page that loads anew knows nothing of what the one before it watched.
    if (window && !watched.has(window)) window.on("document-started", viewer.closeAll);
    if (window) watched.add(window);
    return viewer.open(leaseId, page);
  });
  answer("computerViewInput", (_event, leaseId, message) => viewer.input(leaseId, message));
  answer("computerViewClose", (_event, leaseId) => viewer.close(leaseId));
}
