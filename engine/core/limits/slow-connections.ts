import type { IncomingMessage, ServerResponse } from "node:http";
import type { Socket } from "node:net";

/**
 * A body lies in memory until its last byte has come, and an answer until it is read. Whoever is at the other end may
 * never get that far, and need not even sign in. So all of these have a limit together.
 */
export class SlowConnections {
  /** In the order in which they fell behind. */
  private readonly held = new Map<Socket, number>();
  /** A connection brings many messages, one after the other. */
  private readonly watched = new WeakSet<Socket>();
  private total = 0;

  private check: NodeJS.Timeout | undefined;

  /** What a whole crowd is told in one moment, each of them reads in the next: with some patience nobody ends for that. */
  constructor(
    private readonly most: number,
    private readonly patienceMs = 0,
  ) {}

  /** Counts a message that is on its way. */
  hold(socket: Socket, message: IncomingMessage | ServerResponse, length: number): void {
    if (socket.destroyed || !length) return;
    message.once("close", () => this.release(socket, length));
    this.add(socket, length);
  }

  /** When there is no more room, the connections that are longest behind end. */
  add(socket: Socket, length: number): void {
    if (!this.watched.has(socket)) socket.once("close", () => this.release(socket));
    this.watched.add(socket);
    this.held.set(socket, (this.held.get(socket) ?? 0) + length);
    this.total += length;
    if (!this.patienceMs) this.endLongest();
    else if (this.total > this.most)
      this.check ??= setTimeout(() => setImmediate(() => this.endLongest()), this.patienceMs).unref();
  }

  private endLongest(): void {
    this.check = undefined;
    for (const behind of this.held.keys()) {
      if (this.total <= this.most) return;
      this.release(behind);
      behind.destroy();
    }
  }

  release(socket: Socket, length = Number.POSITIVE_INFINITY): void {
    const held = this.held.get(socket) ?? 0;
    const done = Math.min(held, length);
    this.total -= done;
    if (held > done) this.held.set(socket, held - done);
    else this.held.delete(socket);
  }
}

/** What streams and sockets were told and have not read yet. Each may be some way behind, thousands may not. */
const unread = new SlowConnections(128 * 1024 * 1024, 300);

/** Counts what is sent until the returned function is called. */
export function holdUntilRead(socket: Socket, length: number): () => void {
  unread.add(socket, length);
  return () => unread.release(socket, length);
}
