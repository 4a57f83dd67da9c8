import type { TimerHandle } from "../../clock";
import { assertMigrationSettled } from "../../session/admin-token";
import type { GetMainWindow } from "../../windows/main-window-rule";
import { reconnectDelay } from "../reconnect-backoff";
import { readChannelLists } from "./channel-lists";
import type { SocketPool } from "./socket-pool";
import { findStranded } from "./stranded-messages";

/** Channel views that are opened one after the other share what one of them has just learnt. */
const MOUNT_RESYNC_TTL_MS = 3000;

export interface InitOptions {
  /** Pause between one channel and the next. */
  staggerMs?: number;
}

export interface ResyncOptions {
  /** For whoever has just changed the lists. */
  force?: boolean;
  /** The channel that a view shows. */
  slug?: string;
}

/** Brings the pool in line with the engine's lists of channels and direct messages. It only ever adds. */
export class ChannelSync {
  private resync: Promise<void> | null = null;
  private lastResyncAt = Number.NEGATIVE_INFINITY;
  private runs = 0;
  private retryTimer: TimerHandle | null = null;

  constructor(private readonly pool: SocketPool) {}

  async init(token: string, base: string, getMainWindow: GetMainWindow, options: InitOptions = {}): Promise<void> {
    assertMigrationSettled();
    Object.assign(this.pool.session, { token, base, getMainWindow });
    await this.connectListed(options, 0);
  }

  refresh(token: string, base: string, getMainWindow: GetMainWindow, options: ResyncOptions = {}): Promise<void> {
    if (options.force !== true) {
      if (this.resync) return this.resync;
      const isFresh = this.pool.clock.now() - this.lastResyncAt < MOUNT_RESYNC_TTL_MS;
      if (options.slug && this.pool.entries.has(options.slug) && isFresh) return Promise.resolve();
    }
    return this.track(
      this.resync ? this.initAfter(this.resync, token, base, getMainWindow) : this.init(token, base, getMainWindow),
    );
  }

  /** Open sockets outlive the token that they were opened with; only what comes next needs the new one. */
  async rotate(token: string, base: string, getMainWindow: GetMainWindow): Promise<void> {
    const { session, entries } = this.pool;
    if (entries.size === 0 || !session.token)
      return this.init(token, base || session.base, getMainWindow || session.getMainWindow);
    session.token = token;
    if (base) session.base = base;
    if (getMainWindow) session.getMainWindow = getMainWindow;
    for (const entry of [...entries.values()]) if (entry.status === "unavailable") this.pool.reconnect(entry);
  }

  /** Nobody of the next session may wait for a run of this one. */
  endSession(): void {
    this.cancelRetry();
    this.resync = null;
  }

  /** By the time the other run has ended, the user may have signed out or their token may have been renewed. */
  private async initAfter(
    run: Promise<void>,
    token: string,
    base: string,
    getMainWindow: GetMainWindow,
  ): Promise<void> {
    const { pool } = this;
    const { generation } = pool;
    await run.catch(() => {});
    if (pool.generation === generation) await this.init(pool.session.token || token, base, getMainWindow);
  }

  private cancelRetry(): void {
    this.pool.clock.clearTimer(this.retryTimer);
    this.retryTimer = null;
  }

  private async connectListed(options: InitOptions, attempt: number): Promise<void> {
    const { pool } = this;
    const { generation } = pool;
    const run = ++this.runs;
    this.cancelRetry();
    const isOver = () => !pool.session.token || pool.generation !== generation;

    const { channels, isIncomplete } = await readChannelLists(pool.session, pool.clock);
    if (isOver()) return;
    if (isIncomplete && run === this.runs) this.retryLater(options, attempt);
    const listed = new Set(channels.map(({ slug }) => slug));
    if (!isIncomplete) findStranded((slug) => listed.has(slug) || pool.entries.has(slug));
    for (const channel of channels) {
      if (!pool.isReplaceable(channel.slug)) continue;
      pool.connect(channel);
      if (!options.staggerMs) continue;
      await this.pause(options.staggerMs);
      if (isOver()) return;
    }
  }

  /** A client that starts before its network would otherwise stay without channels. */
  private retryLater(options: InitOptions, attempt: number): void {
    this.retryTimer = this.pool.clock.setTimer(() => {
      this.retryTimer = null;
      if (this.pool.session.token) void this.connectListed(options, attempt + 1);
    }, reconnectDelay(attempt));
  }

  private track(resync: Promise<void>): Promise<void> {
    this.resync = resync;
    const settle = () => {
      this.lastResyncAt = this.pool.clock.now();
      if (this.resync === resync) this.resync = null;
    };
    resync.then(settle, settle);
    return resync;
  }

  private pause(ms: number): Promise<void> {
    return new Promise((resolve) => this.pool.clock.setTimer(resolve, ms));
  }
}
