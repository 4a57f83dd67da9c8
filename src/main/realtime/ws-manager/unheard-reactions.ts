import { randomUUID } from "node:crypto";
import type { ChannelCommand } from "../../../shared/bridge";
import type { UnknownRecord } from "../../../shared/is-record";

const MOST_IN_CHANNEL = 100;

/**
 * Reactions that the engine has not acknowledged. Whoever gave one has gone on, so each new socket of the channel brings it
 * again, in the order in which they were given.
 */
export class UnheardReactions {
  private readonly bySlug = new Map<string, Map<string, ChannelCommand>>();

  /** Gives the command as it is to be sent; null when it is no reaction. */
  keep(slug: string, command: ChannelCommand): ChannelCommand | null {
    if (command.type !== "react" && command.type !== "unreact") return null;
    const key = randomUUID();
    const keyed = { ...command, clientRequestId: key };
    const waiting = this.bySlug.get(slug) ?? new Map<string, ChannelCommand>();
    this.bySlug.set(slug, waiting.set(key, keyed));
    const [oldest] = waiting.keys();
    if (waiting.size > MOST_IN_CHANNEL && oldest) waiting.delete(oldest);
    return keyed;
  }

  of(slug: string): ChannelCommand[] {
    return [...(this.bySlug.get(slug)?.values() ?? [])];
  }

  settle(slug: string, { type, clientRequestId }: UnknownRecord): void {
    if (type === "command_ack") this.bySlug.get(slug)?.delete(String(clientRequestId));
  }

  clear(): void {
    this.bySlug.clear();
  }
}
