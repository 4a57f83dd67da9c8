/*
 * Each attempt runs from connect through a ticket to openSocket; from there the socket's own
 * events move the entry's status, and a loss goes to scheduleReconnect, whose timer calls connect
 * again. A new attempt gets a new entry, so work that waited or listens for an old one asks
 * isCurrent before it acts. The token in the shared session gates it all: once it is empty, no
 * ticket is asked for and no timer reconnects. Windows hear of changes by pushed messages, the
 * keeper of unread state by hooks.
 */
import type {
  ChannelCommand,
  ConnectionChange,
  ConnectionStates,
  MessagePicture,
  UnreadCounts,
} from "../../../shared/bridge";
import { NO_LONGER_MEMBER } from "../../../shared/close-reasons";
import { messageOf } from "../../../shared/message-of";
import type { Clock } from "../../clock";
import { openWebSocket, WS_OPEN } from "../../egress/egress";
import { log } from "../../egress/log";
import { unheardChanges } from "../../store/local-store";
import { pushToWindows } from "../../windows/push-to-windows";
import { reconnectDelay } from "../reconnect-backoff";
import { createStreamCursors } from "../stream-cursor";
import type { ListedChannel } from "./channel-lists";
import { replayQueue, type SendOutcome, sendOrQueue } from "./channel-sends";
import { type ChannelPoolEntry, cancelReconnect, stopSocketWork } from "./pool-entry";
import type { PoolSession } from "./pool-session";
import { answered, expectAnswer, keepPulse, limitOpening, noteSigns } from "./socket-pulse";
import { type Admission, SocketTickets } from "./socket-tickets";
import { maskWsUrl, socketUrl } from "./socket-url";
import { tellStranded } from "./stranded-messages";
import { isStop, keyedChange } from "./unheard-changes";

/**
 * After a close for flooding, an open socket must last this long before the backoff is forgotten.
 * Otherwise a channel that opens, floods and is closed again would start from the shortest delay
 * each time.
 */
const HEALTHY_AFTER_MS = 30_000;
/**
 * A floor under the computed delay: 2000 ms becomes 5000, while 8000 stays 8000.
 */
const RATE_LIMIT_CLOSE_MIN_MS = 5000;
/**
 * Added to the computed delay and not a floor under it: 2000 ms becomes 7000.
 */
const UPGRADE_SHED_MIN_MS = 5000;
const WS_CLOSE_RATE_LIMITED = 4029;
/** It ended without a word of the other side. */
const WS_CLOSE_LOST = 1006;
/**
 * These end the session for the whole pool, not just for the channel that was closed: the shared
 * token is emptied and no reconnect is planned.
 */
const AUTH_CLOSE_CODES = [1008, 4001];

/**
 * All are optional and run through callHook, so one that throws is logged and does not stop the
 * work on the socket.
 */
export interface UnreadHooks {
  onRead?(slug: string): void;
  /**
   * Only for an opening with no failed or lost attempt counted before it; otherwise onReconnect is
   * called instead, without a slug.
   */
  onConnect?(slug: string): void;
  onReconnect?(): void;
  onReset?(): void;
  /** The engine lets the user into the channel no more; nothing is heard of it from here on. */
  onStranger?(slug: string): void;
}

/**
 * Called only while the entry is current. What it throws is logged by the socket's event handler
 * and leaves the socket open.
 */
export type FrameReceiver = (entry: ChannelPoolEntry, text: string) => void;

/**
 * One socket for each channel, opened again whenever it is lost. What guards the engine against a flood of attempts
 * (exponents, marks, cursors, refusals) belongs to the pool and not to an entry, so that a pool that is emptied and
 * filled again starts no gentler than it ended.
 */
export class SocketPool {
  readonly entries = new Map<string, ChannelPoolEntry>();
  readonly cursors = createStreamCursors();
  readonly tickets: SocketTickets;
  /** Raised when all is disconnected: whatever began before must not connect anything after. */
  generation = 0;
  /**
   * Attempts by slug, a copy of each entry's reconnectAttempt that outlives the entry. After
   * disconnectAll there is no earlier entry to take the number from, so connect finds it here.
   */
  private readonly exponents = new Map<string, number>();
  /** Channels whose last socket was closed for flooding. */
  private readonly throttled = new Set<string>();
  private hooks: UnreadHooks = {};

  constructor(
    readonly session: PoolSession,
    readonly clock: Clock,
    private readonly receive: FrameReceiver,
  ) {
    this.tickets = new SocketTickets(session, clock);
  }

  /**
   * Compares the object and not the slug: after a reconnect the slug is still there, but with
   * another entry.
   */
  isCurrent(entry: ChannelPoolEntry): boolean {
    return this.entries.get(entry.slug) === entry;
  }

  /** True when connecting the channel now would not disturb a socket that works or is on its way. */
  isReplaceable(slug: string): boolean {
    const entry = this.entries.get(slug);
    if (!entry || entry.status === "unavailable") return true;
    // A disconnected entry whose timer still runs is left alone, so that a caller who asks here
    // cannot cut its backoff short.
    return entry.status === "disconnected" && entry.reconnectTimer === null;
  }

  /**
   * Takes over a slug from whatever holds it. The old socket's later events find another entry in
   * the map and are dropped, so its close plans no second reconnect.
   */
  connect({ slug, name, id, isDm }: ListedChannel): void {
    const before = this.entries.get(slug);
    if (before) this.release(before);
    // Unread count, missed questions and attempts carry over; status, timers, presence and
    // sessions start afresh. Once a channel was known as a direct message, a later listing cannot
    // undo that.
    const entry: ChannelPoolEntry = {
      slug,
      channelId: id,
      channelName: name,
      isDm: isDm || !!before?.isDm,
      status: "connecting",
      ws: null,
      resumeSince: null,
      gapResume: false,
      replay: null,
      presence: null,
      sessions: new Map(),
      unreadCount: before?.unreadCount ?? 0,
      missedQuestions: before?.missedQuestions ?? new Map(),
      reconnectAttempt: before?.reconnectAttempt ?? this.exponents.get(slug) ?? 0,
      reconnectTimer: null,
      healthyTimer: null,
      pulseTimer: null,
      answerTimer: null,
      lastPing: 0,
      timeToArrive: 0,
      heardAt: Number.NEGATIVE_INFINITY,
      upgradeStatus: null,
      retryAfterMs: null,
      minDelayMs: 0,
    };
    // Must come before start, which runs at once up to its first wait: admission asks isCurrent,
    // and an entry not yet in the map would count as superseded.
    this.entries.set(slug, entry);
    this.start(entry).catch((error) => {
      // Masked because the text of an error may contain the socket's address, and that carries the
      // ticket.
      log.error(`[ws-manager] Unexpected connect failure for #${slug}:`, maskWsUrl(messageOf(error)));
      if (this.isCurrent(entry)) this.scheduleReconnect(entry);
    });
  }

  reconnect({ slug, channelName, channelId, isDm }: ChannelPoolEntry): void {
    this.connect({ slug, name: channelName, id: channelId, isDm });
  }

  /**
   * Forgets the slug's backoff, refusals and cursor along with its entry, so a later connect
   * starts from nothing. The entry leaves the map before its socket is closed; the close event
   * then finds it no longer current and neither reconnects nor tells the windows.
   */
  disconnectChannel(slug: string): void {
    this.tickets.forgetRefusals(slug);
    this.exponents.delete(slug);
    this.throttled.delete(slug);
    this.cursors.clear(slug);
    const entry = this.entries.get(slug);
    this.entries.delete(slug);
    if (entry) this.release(entry);
  }

  disconnectAll(): void {
    this.generation++;
    this.session.token = "";
    // Copied because the map is emptied before the sockets are closed: their close events must
    // find no entry, or each would plan a reconnect.
    const entries = [...this.entries.values()];
    this.entries.clear();
    for (const entry of entries) this.release(entry);
  }

  /**
   * Clears what disconnectAll leaves standing: refusals, exponents, marks and cursors. Entries and
   * open sockets are not touched.
   */
  reset(): void {
    this.tickets.reset();
    this.exponents.clear();
    this.throttled.clear();
    this.cursors.clearAll();
    this.callHook((hooks) => hooks.onReset?.());
  }

  setHooks(hooks: UnreadHooks | null | undefined): void {
    // Anything but an object becomes an empty set of hooks, so callHook never has to check for
    // null.
    this.hooks = typeof hooks === "object" && hooks !== null ? hooks : {};
  }

  callHook(call: (hooks: UnreadHooks) => void): void {
    try {
      call(this.hooks);
    } catch (error) {
      log.warn("[ws-manager] An unread hook failed:", messageOf(error));
    }
  }

  states(): ConnectionStates {
    return Object.fromEntries([...this.entries].map(([slug, { status }]) => [slug, status]));
  }

  unreadCounts(): UnreadCounts {
    const counts = [...this.entries].map(([slug, { unreadCount }]) => [slug, unreadCount] as const);
    // Channels with a count of zero are left out; a slug that is missing here has nothing unread.
    return Object.fromEntries(counts.filter(([, count]) => count > 0));
  }

  /** For a view that opens on a channel whose socket has been open for long. */
  repeatNews(slug: string): void {
    const entry = this.entries.get(slug);
    if (entry?.status !== "connected" || !entry.presence) return;
    // The order matters to the reader: first who is there, then for each session its whole state
    // followed by the steps since.
    const told = [{ type: "connected", ...entry.presence }, ...[...entry.sessions.values()].flat()];
    // The slug comes last so that it wins over a field of the same name in the frame.
    for (const frame of told) pushToWindows("qor:channel-event", { ...frame, slug });
  }

  markRead(slug: string): void {
    const entry = this.entries.get(slug);
    if (entry) entry.unreadCount = 0;
    // Called even when the channel has no entry: it can be read without being connected.
    this.callHook((hooks) => hooks.onRead?.(slug));
  }

  sendToChannel(slug: string, command: ChannelCommand, pictures?: MessagePicture[]): SendOutcome {
    const entry = this.entries.get(slug);
    const isConnected = entry?.ws?.readyState === WS_OPEN;
    const change = keyedChange(slug, command, isConnected);
    // Must stand before the sending. For a text that takes time expectAnswer pings at once and
    // leaves its numbered ping to a microtask, which runs after this synchronous code: the line
    // carries ping, command, ping.
    if (entry && isConnected) expectAnswer(entry, this.clock, command);
    const { sent, queued } = sendOrQueue(entry, slug, change ?? command, pictures);
    // A change that did not go out is reported as queued even if sendOrQueue did not queue it.
    return { sent, queued: queued || (change !== null && !sent) };
  }

  /** Sends again what the engine has not acknowledged. */
  repeatChanges(entry: ChannelPoolEntry, isDue: (change: ChannelCommand) => boolean): void {
    const unheard = unheardChanges(entry.slug).filter(isDue);
    // One wait for the whole batch, so the time allowed is reckoned from all the changes together
    // and not from the last one.
    if (unheard.length) expectAnswer(entry, this.clock, unheard);
    for (const change of unheard) sendOrQueue(entry, entry.slug, change);
  }

  private async start(entry: ChannelPoolEntry): Promise<void> {
    if (!this.session.token) {
      // Without a timer, so isReplaceable lets a later connect take the slug.
      entry.status = "disconnected";
      return;
    }
    const admission = await this.tickets.admit(entry.slug, () => this.isCurrent(entry));
    // The slug belongs to another entry or to none by now, so nothing may be changed or told.
    if (admission === "superseded") return;
    if (admission === "signed-out") entry.status = "disconnected";
    else if (typeof admission === "object" && admission.ok) {
      entry.channelId = admission.channelId ?? entry.channelId;
      this.openSocket(entry, admission.ticket);
    } else this.onRefused(entry, admission);
  }

  private onRefused(
    entry: ChannelPoolEntry,
    refusal: Exclude<Admission, { ok: true } | "superseded" | "signed-out">,
  ): void {
    const { slug } = entry;
    if (refusal === "parked") {
      // One attempt can add two refusals: a 401, a renewal and another 401 make 2, which is backed
      // off below like any failure. The next attempt's first 401 makes 3 and parks the channel.
      const count = this.tickets.refusalsOf(slug);
      log.warn(
        `[ws-manager] #${slug} ws-ticket returned 401 ${count}x in a row despite JWT refresh; giving up (not signing out)`,
      );
      cancelReconnect(entry, this.clock);
      // The refusals stay counted, so a later connect that meets one more 401 goes from 3 to 4 and
      // is parked again at once. A socket that opens clears them.
      entry.status = "unavailable";
      this.pushChange({ slug, connected: false });
    } else if (refusal === "expired") {
      log.warn(`[ws-manager] #${slug} ws-ticket 401 and JWT refresh rejected; signalling auth-expired`);
      // The session is shared: tickets still queued for other channels come back as signed-out,
      // and their timers fire without reconnecting. Sockets already open are not closed here.
      this.session.token = "";
      entry.status = "disconnected";
      this.pushChange({ slug, connected: false });
      pushToWindows("qor:auth-expired", { code: 401 });
    } else if (refusal.status === 403 || refusal.status === 404) {
      this.stopAsStranger(entry, refusal.status);
    } else {
      log.warn(`[ws-manager] #${slug} ws-ticket unavailable (${refusal.status || "network"}); backing off`);
      entry.status = "disconnected";
      // Kept on the entry for scheduleReconnect, which uses it for one delay and then clears it.
      entry.retryAfterMs = refusal.retryAfterMs;
      this.pushChange({ slug, connected: false });
      this.scheduleReconnect(entry);
    }
  }

  private openSocket(entry: ChannelPoolEntry, ticket: string): void {
    const { slug } = entry;
    // Kept on the entry because onOpen tells the windows from it whether this socket resumes, and
    // the cursor may have moved by then.
    entry.resumeSince = this.cursors.sinceFor(slug);
    const url = socketUrl(this.session.base, slug, ticket, entry.resumeSince);
    try {
      entry.ws = openWebSocket(url);
    } catch (error) {
      log.error(`[ws-manager] Failed to create WS for ${slug}:`, maskWsUrl(messageOf(error)));
      entry.status = "disconnected";
      // No socket came into being, so no close event will follow to plan the next attempt.
      this.scheduleReconnect(entry);
      return;
    }
    log.info(`[ws-manager] Connecting: #${slug} -> ${maskWsUrl(url)}`);
    // Uses pulseTimer, which keepPulse clears and takes over at the opening, so the limit ends
    // there by itself.
    limitOpening(entry, entry.ws, this.clock);
    noteSigns(entry, entry.ws, this.clock);

    /** An event that nobody waits for any more does nothing, and none may end the host. */
    const handle =
      <Args extends unknown[]>(onEvent: (...args: Args) => void) =>
      (...args: Args) => {
        if (!this.isCurrent(entry)) return;
        try {
          onEvent(...args);
        } catch (error) {
          log.error(`[ws-manager] #${slug} socket event failed:`, messageOf(error));
        }
      };
    entry.ws.on(
      "open",
      handle(() => this.onOpen(entry)),
    );
    entry.ws.on(
      "message",
      handle((data: unknown) => this.receive(entry, String(data))),
    );
    entry.ws.on(
      "error",
      handle((error: Error) => this.onError(entry, error)),
    );
    entry.ws.on(
      "close",
      handle((code: number, reason: unknown) => this.onClose(entry, code, String(reason))),
    );
  }

  private onOpen(entry: ChannelPoolEntry): void {
    const { slug } = entry;
    entry.status = "connected";
    // Read before resetBackoff sets the attempts to 0, or each opening would look like a first
    // one.
    const isReconnect = entry.reconnectAttempt > 0;
    this.tickets.forgetRefusals(slug);
    // A throttled channel keeps its exponent for now. If the socket closes before the timer fires,
    // stopSocketWork clears the timer and the next delay goes on growing.
    if (this.throttled.has(slug)) {
      entry.healthyTimer = this.clock.setTimer(() => {
        if (this.isCurrent(entry) && entry.status === "connected") this.resetBackoff(entry);
      }, HEALTHY_AFTER_MS);
    } else this.resetBackoff(entry);
    keepPulse(entry, this.clock);
    this.callHook((hooks) => (isReconnect ? hooks.onReconnect?.() : hooks.onConnect?.(slug)));
    this.pushChange({ slug, connected: true, resuming: entry.resumeSince !== null });
    log.info(`[ws-manager] Connected: #${slug}`);
    const { session, clock } = this;
    this.repeatChanges(entry, (change) => !isStop(change));
    // Held on the entry so that stopSocketWork can stop it when the socket closes. Each text it
    // sends starts a wait for an answer, as a command from a page does.
    entry.replay = replayQueue(entry, {
      session,
      clock,
      onTransmit: (text) => expectAnswer(entry, clock, text),
      answered: () => answered(entry, clock),
    });
  }

  /**
   * Only takes notes. The close event that follows an error decides what happens next, and reads
   * upgradeStatus for it.
   */
  private onError(entry: ChannelPoolEntry, error: Error & { code?: string }): void {
    // The ws library gives the status of a refused upgrade in the message alone: "Unexpected
    // server response: 503" yields 503.
    const status = /^Unexpected server response: (\d{3})$/.exec(error.message)?.[1];
    if (status) entry.upgradeStatus = Number(status);
    log.warn(`[ws-manager] Error on #${entry.slug}:`, error.message, error.code ?? "");
  }

  private onClose(entry: ChannelPoolEntry, code: number, reason: string): void {
    const { slug } = entry;
    // Set before the other sockets are checked below, so that the loop passes this one over.
    entry.status = "disconnected";
    stopSocketWork(entry, this.clock);
    this.pushChange({ slug, connected: false });
    // The line may have died under all of them.
    if (code === WS_CLOSE_LOST)
      for (const other of this.entries.values()) if (other.status === "connected") expectAnswer(other, this.clock);
    // Does not end the attempts by itself: the branches below still choose by status and code. If
    // one reconnects, the next ticket request shows whether the user is let in.
    if (reason === NO_LONGER_MEMBER) this.forgetMembership(entry);
    if (entry.upgradeStatus === 403) {
      this.stopAsStranger(entry, 403);
    } else if (AUTH_CLOSE_CODES.includes(code)) {
      log.warn(`[ws-manager] #${slug} closed with auth code ${code}; signalling auth-expired`);
      this.session.token = "";
      pushToWindows("qor:auth-expired", { code });
    } else {
      if (code === WS_CLOSE_RATE_LIMITED) {
        log.warn(`[ws-manager] #${slug} closed with 4029 (rate limited); backing off`);
        // The mark makes onOpen hold back the reset of the backoff, while the minimum on the next
        // line counts for the coming delay only.
        this.throttled.add(slug);
        entry.minDelayMs = RATE_LIMIT_CLOSE_MIN_MS;
      }
      this.scheduleReconnect(entry);
    }
  }

  /** The user is no member: the channel is forgotten until a list names it again. */
  private stopAsStranger(entry: ChannelPoolEntry, status: number): void {
    const { slug } = entry;
    log.warn(`[ws-manager] #${slug} refused (${status}); not a member — not reconnecting`);
    cancelReconnect(entry, this.clock);
    entry.status = "disconnected";
    // An entry that was replaced must not take its successor out of the map.
    if (this.isCurrent(entry)) this.entries.delete(slug);
    this.tickets.forgetRefusals(slug);
    this.exponents.delete(slug);
    this.forgetMembership(entry);
    this.pushChange({ slug, connected: false });
    tellStranded(slug);
  }

  /** Whoever is put back hears of the channel as of a new one: what they missed is no mere replay, which stays quiet. */
  private forgetMembership(entry: ChannelPoolEntry): void {
    entry.unreadCount = 0;
    this.cursors.clear(entry.slug);
    this.callHook((hooks) => hooks.onStranger?.(entry.slug));
  }

  private scheduleReconnect(entry: ChannelPoolEntry): void {
    // A second call while a timer runs changes nothing; otherwise one loss could count as two
    // attempts and leave a timer that nobody can cancel.
    if (entry.reconnectTimer !== null) return;
    const { slug, retryAfterMs, upgradeStatus, reconnectAttempt } = entry;
    // The jitter comes on top of the floor, or all clients of a busy server would return after the same five seconds.
    const isShed = retryAfterMs === null && (upgradeStatus === 429 || upgradeStatus === 503);
    // After a 503 without a wait named by the server, a computed 2000 ms becomes 7000. With such a
    // wait nothing is added, and reconnectDelay takes it into account.
    const delay = (isShed ? UPGRADE_SHED_MIN_MS : 0) + reconnectDelay(reconnectAttempt, { retryAfterMs });
    entry.reconnectTimer = this.clock.setTimer(
      () => {
        entry.reconnectTimer = null;
        // The user may have signed out while the timer ran. The entry then stays disconnected with
        // no timer, which isReplaceable accepts.
        if (this.session.token && this.isCurrent(entry)) this.reconnect(entry);
      },
      Math.max(delay, entry.minDelayMs),
    );
    entry.minDelayMs = 0;
    entry.retryAfterMs = null;
    // Raised after the delay was computed: the first loss uses 0, the next 1. The copy in the pool
    // must follow each time.
    entry.reconnectAttempt++;
    this.exponents.set(slug, entry.reconnectAttempt);
  }

  private resetBackoff(entry: ChannelPoolEntry): void {
    entry.reconnectAttempt = 0;
    this.exponents.delete(entry.slug);
    this.throttled.delete(entry.slug);
  }

  /**
   * Stops timers and replay and closes the socket, but leaves the map and the status alone:
   * callers first see to it that the entry is, or soon will be, no longer current.
   */
  private release(entry: ChannelPoolEntry): void {
    cancelReconnect(entry, this.clock);
    stopSocketWork(entry, this.clock);
    try {
      entry.ws?.close();
    } catch {
      // It has nothing left to close.
    }
  }

  private pushChange(change: ConnectionChange): void {
    pushToWindows("qor:connection-change", change);
  }
}
