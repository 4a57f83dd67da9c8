import type { RefreshResult } from "../../../shared/bridge";
import { messageOf } from "../../../shared/message-of";
import type { Clock } from "../../clock";
import { discardBody } from "../../egress/discard-body";
import { readRecord, textOr } from "../../egress/engine-requests";
import { log } from "../../egress/log";
import { createLimiter, retryAfterFromResponse } from "../reconnect-backoff";
import { askEngine } from "./ask-engine";
import type { PoolSession } from "./pool-session";

const TICKET_MINT_CONCURRENCY = 3;
const MAX_TICKET_401_STREAK = 3;
const REFRESH_MIN_INTERVAL_MS = 60_000;

export type TicketMintResult =
  /** The ticket is good for this channel only, whichever has the slug by then. */
  | { ok: true; ticket: string; channelId: string | null }
  /** Status 0: no answer, or none that makes sense. */
  | { ok: false; status: number; retryAfterMs: number | null };

export type Admission =
  | TicketMintResult
  /** The channel's entry was replaced or removed while its ticket was on the way. */
  | "superseded"
  /** Another channel has learnt meanwhile that the session is over. */
  | "signed-out"
  /** The engine no longer renews the user's token. */
  | "expired"
  /** The token is good and yet no ticket comes, so often that the channel should stop asking. */
  | "parked";

const NOT_RENEWED: RefreshResult = { ok: false, invalid: false };

/** Gets the tickets that open sockets, and sees to it that a broken sign-in never turns into a storm of requests. */
export class SocketTickets {
  private readonly mints = createLimiter(TICKET_MINT_CONCURRENCY);
  private readonly refusals = new Map<string, number>();
  private refreshHandler: (() => Promise<RefreshResult>) | null = null;
  private refreshing: Promise<RefreshResult> | null = null;
  private lastRefreshAt = Number.NEGATIVE_INFINITY;

  constructor(
    private readonly session: PoolSession,
    private readonly clock: Clock,
  ) {}

  async admit(slug: string, isCurrent: () => boolean): Promise<Admission> {
    // Judged when the request's turn comes: behind a long queue the token may have been rotated or given up.
    const mint = () =>
      this.mints.run<TicketMintResult | "superseded" | "signed-out">(() => {
        if (!isCurrent()) return "superseded";
        return this.session.token ? this.mintWsTicket(slug, this.session.token) : "signed-out";
      });
    const first = await mint();
    if (!isCurrent()) return "superseded";
    if (typeof first === "string") return first;
    if (first.ok || first.status !== 401) return first;
    if (this.countRefusal(slug) >= MAX_TICKET_401_STREAK) return "parked";

    const refresh = this.mayRefresh() ? await this.refreshAuthOnce() : NOT_RENEWED;
    if (!isCurrent()) return "superseded";
    if (refresh.invalid) return "expired";
    if (!refresh.ok) return first;

    const second = await mint();
    if (!isCurrent()) return "superseded";
    if (typeof second === "string") return second;
    const isRefused = !second.ok && second.status === 401;
    return isRefused && this.countRefusal(slug) >= MAX_TICKET_401_STREAK ? "parked" : second;
  }

  async mintWsTicket(slug: string, token: string): Promise<TicketMintResult> {
    const nothing: TicketMintResult = { ok: false, status: 0, retryAfterMs: null };
    const read = async (response: Response): Promise<TicketMintResult> => {
      if (!response.ok) {
        discardBody(response);
        return { ok: false, status: response.status, retryAfterMs: retryAfterFromResponse(response) };
      }
      const { ticket, channelId } = await readRecord(response);
      return typeof ticket === "string" && ticket
        ? { ok: true, ticket, channelId: textOr(channelId, "") || null }
        : nothing;
    };
    try {
      const path = `/api/channels/${encodeURIComponent(slug)}/ws-ticket`;
      return await askEngine({ base: this.session.base, token }, this.clock, path, read, "POST");
    } catch (error) {
      log.warn(`[ws-manager] ws-ticket mint failed for #${slug}:`, messageOf(error));
      return nothing;
    }
  }

  /** Channels whose tickets are refused together share one renewal of the token. */
  refreshAuthOnce(): Promise<RefreshResult> {
    if (!this.refreshHandler) return Promise.resolve(NOT_RENEWED);
    if (!this.refreshing) {
      this.lastRefreshAt = this.clock.now();
      this.refreshing = Promise.resolve()
        .then(this.refreshHandler)
        .catch(() => NOT_RENEWED)
        .finally(() => {
          this.refreshing = null;
        });
    }
    return this.refreshing;
  }

  setRefreshHandler(handler: (() => Promise<RefreshResult>) | null): void {
    this.refreshHandler = typeof handler === "function" ? handler : null;
  }

  refusalsOf(slug: string): number {
    return this.refusals.get(slug) ?? 0;
  }

  forgetRefusals(slug: string): void {
    this.refusals.delete(slug);
  }

  reset(): void {
    this.refusals.clear();
    this.lastRefreshAt = Number.NEGATIVE_INFINITY;
  }

  private countRefusal(slug: string): number {
    const count = this.refusalsOf(slug) + 1;
    this.refusals.set(slug, count);
    return count;
  }

  private mayRefresh(): boolean {
    return !!this.refreshing || this.clock.now() - this.lastRefreshAt >= REFRESH_MIN_INTERVAL_MS;
  }
}
