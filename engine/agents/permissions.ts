import { elapsed } from "../core/clock";
import { newId } from "../core/ids";
import { type Records, recordsOf } from "../core/records";
import { notAllowed } from "../core/refusal";
import type { Engine } from "../engine";
import type { Person } from "../people/people";
import type { Place } from "./channel-stage";
import type { LiveRun } from "./live-run";
import { Waiting } from "./waiting";

interface OpenPermission {
  id: string;
  channelId: string;
  /** Who set the agent to work, if a person did. */
  startedBy: string | null;
  agentSlug: string;
  toolName: string;
  description: string;
  /** The work in steps in which it was asked. */
  sessionId?: string;
  /** On the clock of this start of the engine, which nothing outlasts that is asked here. */
  askedAt: number;
}

/** The pages say no after five minutes. When nobody who may answer has one open, the agent shall not stand still for ever. */
const longestWaitMs = 6 * 60_000;

/** What coding agents ask before they run something. Only who set the agent to work, or a channel admin, may allow it. */
export class Permissions {
  private readonly waiting = new Waiting<boolean>();
  private readonly open: Records<OpenPermission>;

  constructor(private readonly engine: Engine) {
    this.open = recordsOf(engine.store, "permission");
  }

  async request(place: Place, toolName: string, description: string, run: LiveRun): Promise<boolean> {
    const { channel, agent, startedBy } = place;
    const { signal, sessionId } = run;
    const id = newId("perm");
    const asked = { agentSlug: agent.slug, toolName, description, startedBy, ...(sessionId && { sessionId }) };
    this.engine.store.write(() => {
      this.open.put(channel.id, { id, channelId: channel.id, ...asked, askedAt: elapsed() });
      this.engine.hub.publish(channel.id, { type: "claude_permission_request", requestId: id, ...asked });
    });
    const late = setTimeout(() => {
      this.cancel(id, channel.id);
      this.waiting.settle(id, false);
    }, longestWaitMs);
    try {
      return await this.waiting.wait(id, signal);
    } catch (error) {
      this.cancel(id, channel.id);
      throw error;
    } finally {
      clearTimeout(late);
    }
  }

  /** An answer to a question that is settled changes nothing. */
  answer(id: string, channelId: string, behavior: "allow" | "deny", person: Person): void {
    const permission = this.open.get(id);
    if (permission?.channelId !== channelId) return;
    const isAdmin = this.engine.channels.member(channelId, person.id)?.role === "admin";
    if (permission.startedBy !== person.id && !isAdmin)
      throw notAllowed("Only who started the agent, or a channel admin, can answer this.");
    this.engine.store.write(() => {
      this.open.remove(id);
      this.engine.hub.publish(channelId, {
        type: "claude_permission_resolved",
        requestId: id,
        behavior,
        resolvedBy: person.name,
      });
      this.engine.store.after(() => this.waiting.settle(id, behavior === "allow"));
    });
  }

  /** For pages that were not there when it was asked. */
  pendingIn(channelId: string) {
    return this.open.list(channelId).map(({ id, askedAt, channelId: _, ...asked }) => ({
      requestId: id,
      ...asked,
      waitedMs: elapsed() - askedAt,
    }));
  }

  private cancel(id: string, channelId: string): void {
    this.engine.store.write(() => {
      if (this.open.remove(id))
        this.engine.hub.publish(channelId, { type: "claude_permission_cancelled", requestId: id });
    });
  }

  /** Ends what an earlier start of the engine left open: nobody waits for the answer any more. */
  endInterrupted(): void {
    for (const { id, channelId } of this.open.list()) this.cancel(id, channelId);
  }
}
