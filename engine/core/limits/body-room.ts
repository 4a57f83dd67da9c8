import type { IncomingMessage } from "node:http";
import { Refusal } from "../refusal";

/** Room for a dozen of the largest files at once. */
const usualRoom = 128 * 1024 * 1024;

/** How long a body is that begins to come in; one that does not tell may become as long as any. */
export const lengthOf = ({ headers }: IncomingMessage, largest: number): number =>
  headers["transfer-encoding"] ? largest : Math.min(largest, Number(headers["content-length"] ?? 0));

/** Bodies lie in memory until their last byte has come, however long that takes. So one person's have a limit together. */
export class BodyRoom {
  private readonly held = new Map<string, number>();

  constructor(private readonly most = usualRoom) {}

  hasRoom(personId: string, length: number): boolean {
    return (this.held.get(personId) ?? 0) + length <= this.most;
  }

  /** Keeps room until what it returns is called. */
  hold(personId: string, length: number): () => void {
    if (!this.hasRoom(personId, length)) throw new Refusal(429, "That was a lot at once. Try again in a moment.");
    this.held.set(personId, (this.held.get(personId) ?? 0) + length);
    return () => {
      const left = (this.held.get(personId) ?? 0) - length;
      if (left > 0) this.held.set(personId, left);
      else this.held.delete(personId);
    };
  }
}
