import { Refusal } from "./refusal";

/** For one person: hundreds of channels on several computers. A program that opens more would soon leave none for others. */
const mostLines = 2000;

/**
 * Sockets and streams, which outlast the request that opened them. Each was let in by what its person might do then: when
 * that changes they all end, and whoever still may opens them again.
 */
export class OpenLines {
  /** What ends them, by person. */
  private readonly lines = new Map<string | null, Set<() => void>>();

  constructor(private readonly most = mostLines) {}

  /** To be asked before a line is opened. Nobody stands for the administrator's secret. */
  refuseTooMany(personId: string | null): void {
    if ((this.lines.get(personId)?.size ?? 0) >= this.most) throw new Refusal(429, "You have too many connections.");
  }

  /** Answers what to call once the line has ended. */
  add(personId: string | null, end: () => void = () => {}): () => void {
    const own = this.lines.get(personId) ?? new Set();
    this.lines.set(personId, own.add(end));
    return () => {
      own.delete(end);
      if (own.size === 0 && this.lines.get(personId) === own) this.lines.delete(personId);
    };
  }

  endOf(personId: string): void {
    for (const end of this.lines.get(personId) ?? []) end();
  }

  endAll(): void {
    for (const own of this.lines.values()) for (const end of own) end();
  }
}

/** "Service restart": an ordinary end, after which clients come back. */
export const comeBack = 1012;
