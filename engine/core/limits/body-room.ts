import type { IncomingMessage } from "node:http";
import { Refusal } from "../refusal";

const shortBody = 64 * 1024;

/** How long a body is that begins to come in; one that does not tell may become as long as any. */
export const lengthOf = ({ headers }: IncomingMessage, largest: number): number =>
  headers["transfer-encoding"] ? largest : Math.min(largest, Number(headers["content-length"] ?? 0));

/**
 * Bodies lie in memory until they are dealt with, several times over while they are read. So only some of one person's come in
 * at once, however long that takes, and the others wait at their end of the connection.
 */
export class BodyRoom {
  private readonly held = new Map<string, number>();
  private readonly waiting = new Map<string, (() => void)[]>();

  constructor(private readonly most: number) {}

  hasRoom(personId: string, length: number): boolean {
    return (this.held.get(personId) ?? 0) + length <= this.most;
  }

  /** Keeps room until what it returns is called. */
  hold(personId: string, length: number): () => void {
    if (!this.hasRoom(personId, length)) throw new Refusal(429, "That was a lot at once. Try again in a moment.");
    return this.add(personId, length);
  }

  /** As `hold`, for what is there already. */
  add(personId: string, length: number): () => void {
    this.held.set(personId, (this.held.get(personId) ?? 0) + length);
    let own = length;
    return () => {
      const left = (this.held.get(personId) ?? 0) - own;
      own = 0;
      if (left > 0) this.held.set(personId, left);
      else this.held.delete(personId);
      const waiting = this.waiting.get(personId) ?? [];
      this.waiting.delete(personId);
      for (const lookAgain of waiting) lookAgain();
    };
  }

  /** As `hold`, once there is room. Files leave some of it to what is short. */
  async wait(personId: string, length: number): Promise<() => void> {
    const wanted = length > shortBody ? length + this.most / 4 : length;
    while (!this.hasRoom(personId, wanted))
      await new Promise<void>((lookAgain) => {
        const waiting = this.waiting.get(personId) ?? [];
        waiting.push(lookAgain);
        this.waiting.set(personId, waiting);
      });
    return this.hold(personId, length);
  }
}
