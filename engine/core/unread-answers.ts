import type { ServerResponse } from "node:http";
import type { Socket } from "node:net";

/** Answers lie in memory until they are read, and whoever asks may never do that. So those of all have a limit together. */
export class UnreadAnswers {
  /** In the order in which the connections fell behind. */
  private readonly held = new Map<Socket, number>();
  private readonly watched = new WeakSet<Socket>();
  private total = 0;

  constructor(private readonly most: number) {}

  /** Counts an answer that is about to be sent. When there is no more room, the connections that are longest behind end. */
  hold(socket: Socket, response: ServerResponse, length: number): void {
    if (socket.destroyed) return;
    // A connection that is kept alive may be behind and catch up many times.
    if (!this.watched.has(socket)) socket.once("close", () => this.release(socket));
    this.watched.add(socket);
    this.held.set(socket, (this.held.get(socket) ?? 0) + length);
    this.total += length;
    response.once("finish", () => this.release(socket, length));
    for (const behind of this.held.keys()) {
      if (this.total <= this.most) return;
      this.release(behind);
      behind.destroy();
    }
  }

  private release(socket: Socket, length = Number.POSITIVE_INFINITY): void {
    const held = this.held.get(socket) ?? 0;
    const read = Math.min(held, length);
    this.total -= read;
    if (held > read) this.held.set(socket, held - read);
    else this.held.delete(socket);
  }
}
