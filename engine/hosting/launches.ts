import { elapsed } from "../core/clock";
import { newSecret } from "../core/ids";
import { hashOfKey } from "../core/passwords";
import { type Records, recordsOf } from "../core/records";
import { notAllowed, signedOut } from "../core/refusal";
import type { Store } from "../core/store";
import type { People } from "../people/people";

/** The program that an agent lives in, somewhere. There is one for each agent: a new one ends the one before. */
export interface Launch {
  /** The agent's id. */
  id: string;
  keyHash: string;
  startedBy: string | null;
  at: string;
}

/** How long each kind of program may be silent: one that takes turns asks every 7 seconds, the other every 30. */
const silenceMs = { hosting: 30_000, present: 100_000 };

interface Sign {
  kind: keyof typeof silenceMs;
  since: string;
  lastSeen: string;
  heardAt: number;
}

export class Launches {
  private readonly launches: Records<Launch>;
  private readonly signs = new Map<string, Sign>();
  private readonly begun = new Map<string, number>();

  constructor(
    store: Store,
    private readonly people: People,
  ) {
    this.launches = recordsOf(store, "agent_launch");
  }

  /** Gives the credential of a new launch, which nobody can ask for again. */
  begin(agentId: string, startedBy: string | null): string {
    const credential = newSecret();
    this.launches.put(agentId, {
      id: agentId,
      keyHash: hashOfKey(credential),
      startedBy,
      at: new Date().toISOString(),
    });
    this.signs.delete(agentId);
    this.begun.set(agentId, elapsed());
    return credential;
  }

  /** The launch that a request comes from. */
  check(agentId: string, credential: string): Launch {
    if (!credential) throw signedOut();
    const launch = this.launches.get(agentId);
    if (launch?.keyHash !== hashOfKey(credential) || !this.isWanted(agentId))
      throw notAllowed("This launch has ended.");
    return launch;
  }

  /** Whoever may launch no agent any more, doesn't go on reading what people write to one. */
  isWanted(agentId: string): boolean {
    const startedBy = this.launches.get(agentId)?.startedBy;
    const person = startedBy ? this.people.byId(startedBy) : null;
    return person === null || (person?.status === "active" && person.role === "admin");
  }

  hear(agentId: string, kind: Sign["kind"]): void {
    const now = new Date().toISOString();
    const since = this.isLive(agentId) ? this.signs.get(agentId)?.since : undefined;
    this.signs.set(agentId, { kind, since: since ?? now, lastSeen: now, heardAt: elapsed() });
  }

  isLive(agentId: string, kind?: Sign["kind"]): boolean {
    const sign = this.signs.get(agentId);
    if (!sign || (kind && sign.kind !== kind)) return false;
    return elapsed() - sign.heardAt <= silenceMs[sign.kind];
  }

  /** It has yet to ask for its first turn. */
  isStarting(agentId: string): boolean {
    return (
      !this.signs.has(agentId) && elapsed() - (this.begun.get(agentId) ?? Number.NEGATIVE_INFINITY) <= silenceMs.hosting
    );
  }

  presence(agentId: string) {
    const { since, lastSeen } = this.signs.get(agentId) ?? {};
    return { live: this.isLive(agentId), ...(since && { since, lastSeen }) };
  }
}
